import { getReferenceDefinition } from '../../inline/references'
import { isBlankParagraph, isConflict } from '../../state/blockBoundaries'
import {
  type BlockState,
  emptyStates,
  type FrontMatterState,
  type HtmlBlockState,
  isAnyListState,
  type MathBlockState,
} from '../../state/blockState'
import { frontMatterToMarkdown, savedText, setextHeadingToMarkdown } from '../../state/leafMarkdown'
import { MarkdownToState } from '../../state/markdownToState'
import { asText } from '../../state/textLines'
import { mayBeginBlock } from '../../utils/markdown/blockLexer'
import { isOpenHtml } from '../../utils/markdown/htmlBlocks'
import { definitionsIn } from '../../utils/markdown/referenceDefinition'
import { FORMULA_END } from '../../utils/markdown/verbatimBlocks'
import { lineBounds } from '../../utils/range'
import { textChange } from '../../utils/textChange'
import { Block } from '../base/block'
import { replaceNeighbours } from '../base/blockMoves'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import { isFirstInTask } from '../base/nodeKinds'
import type { CodeBlockContent } from '../content/codeBlockContent'
import type { Format } from '../content/formattedText'
import { isAddedFrom, isKeptAsText } from '../writing/writing'
import { blockInLine } from './convertLines'
import { countsOn, isCounted } from './typedNumber'

// Some blocks are text as long as somebody writes in them: only the whole of it tells what it is, and what follows it.

const SOURCES: ReadonlySet<BlockState['name']> = new Set(['html-block', 'frontmatter', 'math-block'])

/** Whether only the whole of a text may tell what it is. */
export function isReadAsWhole(state: BlockState): boolean {
  if (state.name !== 'paragraph' && state.name !== 'setext-heading')
    return SOURCES.has(state.name) || isConflict(state)
  const text = savedText(state.text)
  return mayBeginBlock(text) || definitionsIn(text).length > 0
}

/** These are text while somebody writes in them, and so are link definitions and quotes between fences. */
const WHEN_LEFT: ReadonlySet<BlockState['name']> = new Set([
  'html-block',
  'footnote',
  'math-block',
  'table',
  'code-block',
  'diagram',
  'thematic-break',
])

const isDecidedWhenLeft = (state: BlockState): boolean =>
  WHEN_LEFT.has(state.name) ||
  (state.name === 'block-quote' && state.meta !== undefined) ||
  // Lines that count on are a list once an empty line stands above them. A single number may be a word.
  (isCounted(state) && state.children.length > 1 && countsOn(state)) ||
  labelIn(state) !== null

/** The label that a text defines. */
const labelIn = (state: BlockState): string | null =>
  state.name === 'paragraph' ? getReferenceDefinition(state).label : null

/** Makes a text the blocks of HTML, the link definitions and the footnote that it is read as. */
export function readAnew(content: Format): void {
  const states = blocksReadIn(content, content.block.getState())
  if (states) putBlocks(content.block, states)
}

/** The blocks as which the text of `host` is read, if `content` is left; null when that is just `host`. */
export function blocksReadIn(content: Format, host: BlockState): readonly BlockState[] | null {
  if (!('text' in host) || !isReadAsWhole(host)) return null
  const isHeading = host.name === 'setext-heading'
  const source = isHeading ? setextHeadingToMarkdown(host) : savedText(host.text)
  // Behind the box of a task stands no underlined heading: it is written below.
  const states = (isFirstInTask(content.block) && !isHeading ? blocksBehindBox : blocksIn)(content, source)
  const isSame = states.length === 1 && states[0]?.name === host.name && labelIn(states[0]) === labelIn(host)
  if (isSame || !states.some(isDecidedWhenLeft)) return null
  // Only a backslash keeps these from beginning HTML, a footnote or a formula when the document is read.
  return isKeptAsText(content)
    ? [{ ...host, text: asText(host.text).replace(/^ {0,3}(?=<[a-z/!?]|\[\^)/gim, '$&\\') }]
    : states
}

/** These blocks, where the caret is in a line that begins one when it is left; null elsewhere. */
export function blocksWithLine(content: Format, host: BlockState): readonly BlockState[] | null {
  if (!('text' in host)) return null
  const { text } = host
  const line = content.kivo.editor.undecidedText.lineIn(content)
  const typed = line === null ? null : blockInLine(content, line, text)
  // A box is no block: it changes the item around the line, and is text until then.
  if (!typed || typed.state.name === 'task-list-item') return null
  const { before, state, after, start, mark } = typed
  const paragraph = (lines: string): readonly BlockState[] =>
    lines ? [{ ...emptyStates.paragraph, text: lines }] : []
  // The text of an item may begin with the box of a task.
  const made =
    isAnyListState(state) && host.name === 'paragraph'
      ? blocksIn(content, `${mark} ${asText(text.slice(start, text.length - after.length))}`)
      : [state]
  return [...paragraph(before), ...made, ...paragraph(after)]
}

/** Makes of a source that its author has left what it is read as. */
export function readSourceAnew(content: CodeBlockContent): void {
  const { owner } = content
  const states = blocksReadInSource(content, owner.getState())
  const [first, ...others] = states ?? []
  if (first?.name === owner.blockName && others.length === 0 && 'text' in first) {
    content.edit(textChange(content.text, first.text))
    content.update()
  } else if (states) putBlocks(owner, states)
}

/** What HTML, front matter and a formula are read as, if `content` is left; null when that is just `source`. */
export function blocksReadInSource(
  content: CodeBlockContent,
  source: BlockState,
): readonly BlockState[] | null {
  if (source.name === 'frontmatter') return endedFrontMatter(content, source)
  if (source.name === 'math-block') return endedFormula(content, source)
  return source.name === 'html-block' ? endedHtml(content, source) : null
}

/** Behind the mark that ends a formula, its author has gone on, as with "$$ (1)": it stands in a text. */
function endedFormula(
  content: CodeBlockContent,
  { text, meta }: MathBlockState,
): readonly BlockState[] | null {
  const [lastLine] = lineBounds(text, text.length)
  const isEnded = !meta.mathStyle && isAddedFrom(content, lastLine) && FORMULA_END.test(text.slice(lastLine))
  if (!isEnded) return null
  const source = `$$\n${text}`
  const states = blocksIn(content, source)
  // A line of a text may be empty or begin a list, as "- b" does.
  return states.length > 1 ? blocksIn(content, source.replace(/\s*\n\s*/g, ' ')) : states
}

/** Front matter ends at the first line that can be its last one. */
function endedFrontMatter({ kivo }: CodeBlockContent, state: FrontMatterState): readonly BlockState[] | null {
  const open = frontMatterToMarkdown(state).replace(/.*$/, '')
  const states = new MarkdownToState(kivo.options).generate(open)
  return states[0]?.name === 'frontmatter' ? states : null
}

/** HTML ends at an empty line, and Markdown may follow. */
function endedHtml(content: CodeBlockContent, state: HtmlBlockState): readonly BlockState[] | null {
  const { text } = state
  if (isOpenHtml(text) && isLastShown(content.owner)) return null
  // Nobody has typed the empty line between the tags: it waited for their content.
  const [, opening, closing] = /^(<[^\n]*>\n)\n(<\/[a-z\d-]+>)$/i.exec(text) ?? []
  if (opening && closing) return [{ ...state, text: opening + closing }]
  const states = blocksIn(content, text)
  if (states.length === 0) return [emptyStates.paragraph]
  return states.length === 1 && states[0]?.name === 'html-block' ? null : states
}

/** Whether nothing but empty lines stands below a block. */
function isLastShown({ next }: Block): boolean {
  return !(next instanceof Block) || (isBlankParagraph(next.getState()) && isLastShown(next))
}

/** What a text is read as. HTML that lacks its end is text down to an empty line: it would take in all that follows. */
function blocksIn(content: Content, text: string): readonly BlockState[] {
  const { kivo } = content
  // Footnotes don't nest.
  const footnote = kivo.options.footnote && !content.closestBlock('footnote')
  const options = { ...kivo.options, frontMatter: false, githubAlerts: false, footnote }
  const states = new MarkdownToState(options).generate(text)
  const last = states.at(-1)
  if (last?.name !== 'html-block' || !isOpenHtml(last.text)) return states
  const gap = /\n[ \t]*\n/.exec(last.text)
  const above = { ...emptyStates.paragraph, text: last.text.slice(0, gap?.index) }
  const below = gap ? blocksIn(content, last.text.slice(gap.index + gap[0].length)) : []
  return [...states.slice(0, -1), above, ...below]
}

/** Behind the box of a task, a line is text whatever it begins with. */
function blocksBehindBox(content: Content, text: string): readonly BlockState[] {
  const [first, ...others] = blocksIn(content, `x${text}`)
  return first && 'text' in first ? [{ ...first, text: first.text.slice(1) }, ...others] : []
}

const putBlocks = (block: Block, states: readonly BlockState[]): void =>
  replaceNeighbours(
    [block],
    states.map((state) => createBlock(block.kivo, state)),
  )
