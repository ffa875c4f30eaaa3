import {
  asTitle,
  atxHeadingBody,
  atxHeadingBodyRange,
  atxHeadingPrefixLength,
  splitAtxHeading,
} from '../block/commonMark/headingLine'
import { type BlockState, childrenOf, isAnyListState } from '../state/blockState'
import { isReferenceDefinition } from '../utils/markdown/referenceDefinition'
import type { Edited } from './cutRange'
import { isItem, isSameList, withMore, withoutEmptyMark, withoutLineEnd } from './listItems'
import { endsWithLine } from './pastedEdges'
import {
  edgeText,
  type Position,
  paragraph,
  positionOf,
  type Records,
  recordAt,
  replaceAt,
  type TextRecord,
  textRecordAt,
  withChildren,
  withText,
} from './recordTree'

/** A caret or a selection in one text, whose place a paste takes. */
interface Target {
  readonly at: Position
  readonly start: number
  readonly end: number
}

/** The text that receives a paste, around the place for it. */
interface Host {
  readonly record: TextRecord
  readonly head: string
  readonly tail: string
  /** What closes the line of a heading. */
  readonly suffix: string
  /** Something stands before the place, so that no new block can begin there. */
  readonly isInLine: boolean
}

/** Where pasted text ends and the text behind the caret goes on. */
interface Seam {
  readonly record: TextRecord
  readonly offset: number
}

/**
 * Puts blocks where the caret is. The first goes on with the text before the caret, if it can. The text behind the caret
 * goes on with the last, or gets a paragraph of its own below code, rules, formulas and tables. The caret comes to stand
 * between what was pasted and that text.
 */
export function pasteBlocks(records: Records, target: Target, pasted: Records): Edited {
  const { at } = target
  const host = hostAt(records, target)
  if (host.record.name === 'thematic-break') return pasteAroundRule(records, target, pasted)
  const blocks = withoutQuote(records, at, pasted)
  return pasteItems(records, at, host, blocks) ?? pasteBelow(records, at, host, blocks)
}

/** Paragraphs of a quote, copied with it, are added to the quote in which the caret is. */
function withoutQuote(records: Records, at: Position, pasted: Records): Records {
  const [quote, ...others] = pasted
  const isQuoted = others.length === 0 && isQuote(quote) && isQuote(recordAt(records, at.slice(0, -1)))
  return isQuoted ? childrenOf(quote) : pasted
}

const isQuote = (record: BlockState | undefined): record is BlockState =>
  record?.name === 'block-quote' || record?.name === 'github-alert'

function hostAt(records: Records, { at, start, end }: Target): Host {
  const record = textRecordAt(records, at)
  const { text } = record
  if (record.name !== 'atx-heading') {
    const isInLine = start > 0 || isTextOfTask(records, at)
    return { record, head: text.slice(0, start), tail: text.slice(end), suffix: '', isInLine }
  }
  // Nothing can stand before the marks, and they are out of sight.
  const first = start === end ? atxHeadingPrefixLength(text) : 0
  const split = splitAtxHeading(text, Math.max(first, start), Math.max(first, end))
  return { record, ...split, isInLine: split.head !== '' }
}

/** A rule takes in no text. */
function pasteAroundRule(records: Records, { at, start, end }: Target, pasted: Records): Edited {
  const rule = textRecordAt(records, at)
  const { blocks, seam } = sew(pasted, '')
  const isCut = start === 0 && end === rule.text.length
  const placed = isCut ? blocks : end === 0 ? [...blocks, rule] : [rule, ...blocks]
  return seat(replaceAt(records, at, placed), seam, at, blocks.length)
}

/** Puts blocks above a heading. The caret goes on to its title if they came with the end of their last line. */
export function pasteAbove(records: Records, at: Position, pasted: Records, source: string): Edited {
  const heading = textRecordAt(records, at)
  const copied = withoutQuote(records, at, pasted)
  const blocks = source.endsWith('\n') ? withoutLineEnd(copied) : copied
  const end = sew(blocks, '')
  const goesOn = !endsWithLine(source) && blocks === copied && end.blocks === blocks
  const title = { record: heading, offset: atxHeadingPrefixLength(heading.text) }
  return seat(replaceAt(records, at, [...blocks, heading]), goesOn ? end.seam : title, at, blocks.length)
}

function pasteBelow(records: Records, at: Position, host: Host, pasted: Records): Edited {
  const { record, head, tail, suffix } = host
  const [opening, rest] = splitOpening(host, pasted)
  // What is known of a pasted text holds for its record only, so that stays where nothing else stands beside it.
  const joined = (text: string): TextRecord => {
    const [first] = pasted
    const isWhole = first?.name === 'paragraph' && record.name === 'paragraph' && first.text === text
    return isWhole ? first : withText(record, text)
  }
  if (opening !== null && rest.length === 0) {
    const text = joined(head + opening + tail + suffix)
    return { records: replaceAt(records, at, [text]), caret: { at, offset: head.length + opening.length } }
  }
  const { blocks, seam } = sew(rest, tail)
  const text = joined(head + (opening ?? '') + suffix)
  const isEmpty = opening === null && !(record.name === 'atx-heading' ? atxHeadingBody(text.text) : head)
  const placed =
    isEmpty && !isTextOfTask(records, at)
      ? replaceEmpty(records, at, blocks)
      : replaceAt(records, at, [text, ...blocks])
  return seat(placed, seam, at, blocks.length)
}

/** Puts blocks in the place of an empty text. A list also takes the place of the item, which would be a mark alone. */
function replaceEmpty(records: Records, at: Position, blocks: Records): Records {
  const itemAt = at.slice(0, -1)
  const listAt = itemAt.slice(0, -1)
  const [item, list, first] = [recordAt(records, itemAt), recordAt(records, listAt), blocks[0]]
  if (!isItem(item) || item.children.length > 1 || !list || !first || !isAnyListState(first))
    return replaceAt(records, at, blocks)
  return childrenOf(list).length === 1
    ? replaceAt(records, listAt, blocks)
    : replaceAt(records, itemAt, withoutEmptyMark(withChildren(item, blocks)))
}

/** What can go on in the line of the caret, and the blocks that follow it. */
function splitOpening(host: Host, pasted: Records): [opening: string | null, rest: Records] {
  const [first, ...rest] = pasted
  const text = first ? openingOf(first, host) : null
  if (text === null) return [null, pasted]
  if (host.record.name !== 'atx-heading') return [text, rest]
  const [line = '', ...lines] = text.split('\n')
  const title = host.tail || host.suffix ? line : asTitle(line)
  return [title, lines.length > 0 ? [paragraph(lines.join('\n')), ...rest] : rest]
}

/** The text of a block that can stand behind other text. Headings and definitions need a line of their own. */
function openingOf(block: BlockState, { isInLine, tail }: Host): string | null {
  switch (block.name) {
    case 'paragraph':
      return (isInLine || tail) && isReferenceDefinition(block.text) ? null : block.text
    case 'atx-heading':
      // Marks alone are no heading beside other text.
      return isInLine ? atxHeadingBody(block.text) || block.text.trimEnd() : null
    case 'setext-heading':
      return isInLine ? block.text : null
    default:
      return null
  }
}

/** Lets text follow pasted blocks. */
function sew(pasted: Records, tail: string): { readonly blocks: Records; readonly seam: Seam } {
  const at = edgeText(pasted, 'last')
  const last = at && textRecordAt(pasted, at)
  if (at && last) {
    const isOpen =
      last.name === 'paragraph' && !isReferenceDefinition(last.text) && pasted.at(-1)?.name !== 'footnote'
    const offset = last.name === 'atx-heading' ? atxHeadingBodyRange(last.text).end : last.text.length
    if (!tail && last.name !== 'thematic-break') return { blocks: pasted, seam: { record: last, offset } }
    if (isOpen) {
      const record = withText(last, last.text + tail)
      return { blocks: replaceAt(pasted, at, [record]), seam: { record, offset } }
    }
  }
  const record = paragraph(tail)
  return { blocks: [...pasted, record], seam: { record, offset: 0 } }
}

/** Items of tasks begin with a text beside their box. */
const isTextOfTask = (records: Records, at: Position): boolean =>
  at.at(-1) === 0 && recordAt(records, at.slice(0, -1))?.name === 'task-list-item'

/** The caret comes to the seam, which lies in one of the top-level records that were changed. */
function seat(records: Records, { record, offset }: Seam, [top = 0]: Position, added: number): Edited {
  return { records, caret: { at: positionOf(records, record, top, top + added), offset } }
}

/** Adds the items of a pasted list to the list in which the caret is, if the two read as one. */
function pasteItems(
  records: Records,
  at: Position,
  { record, head, tail }: Host,
  pasted: Records,
): Edited | null {
  const itemAt = at.slice(0, -1)
  const listAt = itemAt.slice(0, -1)
  const [item, list, first] = [recordAt(records, itemAt), recordAt(records, listAt), pasted[0]]
  if (record.name !== 'paragraph' || !isItem(item) || !list || !isAnyListState(list)) return null
  if (!first || !isSameList(list, first)) return null

  const { blocks, seam } = sew(pasted, tail)
  const [added, ...below] = blocks
  const [firstItem, ...items] = added && isAnyListState(added) ? added.children : []
  if (!added || !isAnyListState(added) || !firstItem) return null
  const [opening, ...others] = firstItem.children
  const joins = firstItem.name === 'list-item' && opening?.name === 'paragraph'
  const text = withText(record, head + (joins ? opening.text : ''))
  const current = withChildren(item, item.children.with(at.at(-1) ?? 0, text))
  const isEmpty = !joins && !head && item.children.length === 1

  const siblings: Records = list.children
  const index = itemAt.at(-1) ?? 0
  const children = siblings
    .slice(0, index)
    .concat(isEmpty ? [] : joins ? withMore(current, others) : current)
    .concat(joins ? items : [firstItem, ...items], siblings.slice(index + 1))
  const meta = { ...list.meta, loose: list.meta.loose || added.meta.loose }
  const joined = withChildren(Object.assign({}, list, { meta }), children)
  const place = seam.record === opening && joins ? { record: text, offset: head.length + seam.offset } : seam
  return seat(replaceAt(records, listAt, [joined, ...below]), place, at, below.length)
}
