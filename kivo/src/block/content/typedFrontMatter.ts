import type { BlockState, FrontMatterState } from '../../state/blockState'
import { ExportMarkdown } from '../../state/exportMarkdown'
import { getFrontMatterInfo } from '../../utils/markdown/frontMatter'
import type { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import { blocksOf, replaceNeighbours } from './blockMoves'
import { lastLineOf } from './typedEnds'

const RULE = '---'
/** Nobody writes more before he ends it, and a rule far down in a document is just that. */
const MOST_BLOCKS = 50

/**
 * A rule has been typed. If the document begins with another one, and lines such as "title: My day" stand between the two, all
 * of it is front matter. That is a step of its own: taken back, the rule is one.
 */
export function completeFrontMatter(rule: Block): void {
  const { kivo, parent } = rule
  const place = parent?.offset(rule) ?? 0
  if (!kivo.options.frontMatter || !parent?.isScrollPage || place < 2 || place > MOST_BLOCKS) return
  const blocks = blocksOf(parent).slice(0, place + 1)
  const [first, ...others] = blocks.map((block) => block.getState())
  const lines = others.slice(0, -1).flatMap(linesOf)
  if (!isRule(first) || !isRule(others.at(-1)) || !lines.every(isLine)) return
  const { token } = getFrontMatterInfo([RULE, ...lines, RULE, ''].join('\n'))
  if (!token) return
  const state: FrontMatterState = {
    name: 'frontmatter',
    meta: { lang: 'yaml', style: '-' },
    text: [...lines, RULE].join('\n'),
  }
  kivo.editor.transactions.thenConvert(() => {
    const frontMatter = createBlock(kivo, state)
    replaceNeighbours(blocks, [frontMatter])
    const { content } = frontMatter
    content?.setCursor(content.text.length, content.text.length, true)
    if (content) kivo.editor.closers.set(content, [lastLineOf(content.text)])
  })
}

const isRule = (state: BlockState | undefined): boolean =>
  state?.name === 'thematic-break' && state.text.trimEnd() === RULE

/** The lines of a block as they were typed, without the marks that others would need. */
const linesOf = (state: BlockState): readonly string[] =>
  (state.name === 'paragraph' || state.name === 'atx-heading'
    ? state.text
    : new ExportMarkdown().generate([state])
  )
    .split('\n')
    .filter((line) => line.trim())

/** Whether a line can be one of front matter: a key, or what belongs to one. */
const isLine = (line: string): boolean =>
  /^(?:\s|[-#])/.test(line) || getFrontMatterInfo([RULE, line, RULE, 'x'].join('\n')).token !== null
