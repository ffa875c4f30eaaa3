import { Marked, type Token } from 'marked'
import { KIVO_DEFAULT_OPTIONS, type SyntaxOptions } from '../../config/options'
import { blockSyntax } from './blockSyntax'
import { splitDocument } from './frontMatter'
import { BlockLexer } from './lexer'
import { compatibleTaskList } from './taskLists'
import { walkBlocks, walkTokens } from './walkTokens'

/** The blocks of a Markdown text. What stands in them stays source: the engine reads it with `parseInline`. */
export function lexBlock(src: string, options: Partial<SyntaxOptions> = {}): Token[] {
  const syntax = { ...KIVO_DEFAULT_OPTIONS, ...options }
  const { frontMatter, text } = splitDocument(src, syntax)
  const marked = new Marked(...blockSyntax(syntax, text))
  const tokens = new BlockLexer(marked.defaults, syntax).blockTokens(text, [])
  const document = compatibleTaskList(frontMatter ? [frontMatter, ...tokens] : tokens)
  walkBlocks(document, walkTokens(syntax))
  return document
}
