import { emptyStates, type FrontMatterState } from '../../state/blockState'
import { ExportMarkdown } from '../../state/exportMarkdown'
import { takeKey } from '../../utils/events'
import { getFrontMatterInfo } from '../../utils/markdown/frontMatter'
import { Block } from '../base/block'
import { blocksOf, replaceNeighbours } from '../base/blockMoves'
import { createBlock } from '../base/blockTypes'
import { isListBlock } from '../base/listBlock'
import type { Format } from '../content/formattedText'
import { caretIn, rememberDivided } from '../writing/takenBack'
import { lastLineOf } from '../writing/unusedClosers'
import { addFrom, typedBefore } from '../writing/writing'
import { expectReturn } from './textBelow'
import { isIndentedByHand, linesOfCode } from './typedMargin'
import { hasTypedMark, markOf } from './typedMarks'

const RULE = '---'
/** Nobody writes more before he ends it, and a rule far down in a document is just that. */
const MOST_BLOCKS = 50

/**
 * Enter behind "---" that was typed before all other text of a document makes a rule and an empty line of it: front matter may
 * follow there, and the text below stays as it was. False anywhere else.
 */
export function beginAboveText(content: Format, event: KeyboardEvent): boolean {
  const { kivo, text, block, firstPlace: start, outMostBlock: below } = content
  const caret = caretIn(content) ?? 0
  const isRule = text.slice(start, caret) === RULE && typedBefore(content, caret) !== null
  if (!isRule || !text.slice(caret).trim() || !below?.parent || content.previousContentInContext())
    return false
  takeKey(event)
  kivo.editor.history.markInputBoundary('insertParagraph', '\n')
  const state = block.getState()
  content.edit({ start, end: caret, insert: '' })
  const rule = createBlock(kivo, { name: 'thematic-break', text: RULE })
  const line = createBlock(kivo, emptyStates.paragraph)
  for (const made of [rule, line]) below.parent.insertBefore(made, below)
  line.content?.setCursor(0, 0, true)
  if (line.content && below === block) rememberDivided(line.content, [rule, line, block], state, caret)
  expectReturn(below)
  return true
}

/**
 * A rule has been typed, as a block or as the last line of code. If the document begins with another one, and lines such as
 * "title: My day" stand between the two, all of it is front matter. That is a step of its own: undoing it leaves the rule.
 */
export function completeFrontMatter(typed: Block): void {
  const { kivo } = typed
  const last = holderAtTop(typed)
  const place = last?.parent?.offset(last) ?? 0
  if (!kivo.options.frontMatter || !last?.parent || place < 2 || place > MOST_BLOCKS) return
  const blocks = blocksOf(last.parent).slice(0, place + 1)
  const [first, ...others] = blocks
  const lines = others.flatMap(linesOf)
  if (first?.blockName !== 'thematic-break' || linesOf(first)[0] !== RULE || lines.pop() !== RULE) return
  if (!lines.every(isLine)) return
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
    if (!content) return
    content.setCursor(content.text.length, content.text.length, true)
    addFrom(content, 0)
    kivo.editor.closers.set(content, [lastLineOf(content.text)])
  })
}

/** The block of the document that a rule ends, be it the last item of a list; null if more follows there. */
function holderAtTop(rule: Block): Block | null {
  const { parent } = rule
  if (parent?.isScrollPage) return rule
  return parent instanceof Block && !rule.next ? holderAtTop(parent) : null
}

/** The lines of a block as they were typed, without the marks that others would need. */
function linesOf(block: Block): readonly string[] {
  if (isListBlock(block) && blocksOf(block).every(hasTypedMark)) return blocksOf(block).flatMap(linesOfItem)
  const state = block.getState()
  if (isIndentedByHand(block) && 'text' in state) {
    // Enter has set the last line in like the one above.
    const code = state.text.replace(/\n +(?=---$)/, '\n')
    const isOutside = (line: string): boolean => line === RULE || isKey(line.trimStart())
    return linesOfCode(block, code, isOutside).filter((line) => line.trim())
  }
  const isText = state.name === 'paragraph' || state.name === 'atx-heading' || state.name === 'thematic-break'
  const text = isText ? state.text.trimEnd() : new ExportMarkdown().generate([state])
  return text.split('\n').filter((line) => line.trim())
}

/**
 * The lines of an item as they were typed. Behind the last item of "tags:", Enter has begun another one. If its author
 * types the next key there, such as "title:", that line has no marker; any other words are one more item.
 */
function linesOfItem(item: Block): readonly string[] {
  const [first = [], ...others] = blocksOf(item).map(linesOf)
  const isNext = first[0] !== undefined && !isLine(first[0])
  const mark = markOf(item) ?? (isNext && item.parent ? markOf(item.parent) : undefined)
  if (!mark) return [first, ...others].flat()
  const margin = ' '.repeat(mark.column ?? 0)
  const inside = margin + ' '.repeat(mark.mark.length + 1)
  const isList = blocksOf(item).map(isListBlock)
  return [
    `${margin}${mark.mark} ${first[0] ?? ''}`,
    ...others.flatMap((lines, place) => (isList[place + 1] ? lines : lines.map((line) => inside + line))),
  ]
}

/** Whether a line can be one of front matter: a key, or what belongs to one. */
const isLine = (line: string): boolean => /^(?:\s|[-#])/.test(line) || isKey(line)

const isKey = (line: string): boolean => getFrontMatterInfo([RULE, line, RULE, 'x'].join('\n')).token !== null
