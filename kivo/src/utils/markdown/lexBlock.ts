import { KIVO_DEFAULT_OPTIONS } from '../../config/options'
import type { SyntaxOptions } from '../../config/syntaxOptions'
import { BlockLexer } from './blockLexer'
import { splitDocument } from './frontMatter'
import { readGithubAlerts } from './githubAlerts'
import { compatibleTaskList } from './lists'
import type { BlockToken } from './tokens'

export interface LexOptions extends Partial<SyntaxOptions> {
  /** Lines that begin with a date are items of a list, as for other readers. */
  readonly countsDates?: boolean
}

/** The blocks of a Markdown text. What stands in them stays source: the engine reads it with `parseInline`. */
export function lexBlock(
  src: string,
  { countsDates, ...options }: LexOptions = {},
  htmlParents: string[] = [],
): BlockToken[] {
  const syntax = { ...KIVO_DEFAULT_OPTIONS, ...options }
  const { frontMatter, text } = splitDocument(src, syntax)
  const reader = new BlockLexer(text, syntax)
  const blocks = reader.tokens()
  const tokens = syntax.githubAlerts ? readGithubAlerts(blocks, reader.textBlock, htmlParents) : blocks
  return compatibleTaskList(frontMatter ? [frontMatter, ...tokens] : tokens, countsDates)
}
