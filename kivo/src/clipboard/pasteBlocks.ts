import {
  asTitle,
  atxHeadingBody,
  atxHeadingPrefixLength,
  splitAtxHeading,
} from '../block/commonMark/headingLine'
import { isBlankParagraph } from '../state/blockBoundaries'
import { type BlockState, childrenOf, isAnyListState, isHeadingState } from '../state/blockState'
import { isReferenceDefinition } from '../utils/markdown/referenceDefinition'
import type { Edited } from './cutRange'
import { withoutLineEnd } from './listItems'
import { endsWithLine } from './pastedEdges'
import { pasteItems } from './pasteItems'
import { type Host, seat, sew } from './pasteSeam'
import {
  type Position,
  paragraph,
  type Records,
  recordAt,
  replaceAt,
  type TextRecord,
  textRecordAt,
  withText,
} from './recordTree'

/** A caret or a selection in one text, whose place a paste takes. */
interface Target {
  readonly at: Position
  readonly start: number
  readonly end: number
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
  const lines = host.head ? withoutLineEnd(blocks, 0) : blocks
  const place = isSection(host, pasted) ? belowOwner(records, at, host) : null
  if (place) return pasteBlocks(place.records, place.target, pasted)
  return pasteItems(records, at, host, blocks) ?? pasteBelow(records, at, host, lines)
}

/** What a quote holds, copied with it, is added to the quote in which the caret is. */
function withoutQuote(records: Records, at: Position, pasted: Records): Records {
  const [block, ...others] = pasted.filter((record) => !isBlankParagraph(record))
  const isInQuote = at.some((_, depth) => isQuote(recordAt(records, at.slice(0, depth))))
  const isQuoted = others.length === 0 && isQuote(block) && isInQuote
  return isQuoted ? pasted.flatMap((record) => (isQuote(record) ? childrenOf(record) : record)) : pasted
}

const isQuote = (record: BlockState | undefined): record is BlockState =>
  record?.name === 'block-quote' || record?.name === 'github-alert'

/** Whether a title stands above what is pasted behind all of a text. There it stays one. */
const isSection = ({ tail }: Host, [first, ...rest]: Records): boolean =>
  isHeadingState(first) && rest.length > 0 && !tail

/**
 * An empty line below the note in which a text stands, or below the list that ends with it; null elsewhere. A section is no part
 * of them.
 */
function belowOwner(
  records: Records,
  at: Position,
  { record, head }: Host,
): { readonly records: Records; readonly target: Target } | null {
  const [index = 0] = at
  const owner = records[index]
  /** How many blocks stand beside the one around the text at a depth, and that one. */
  const countAt = (depth: number): number => {
    const parent = recordAt(records, at.slice(0, depth))
    return parent ? childrenOf(parent).length : 0
  }
  const isLast = at.every((place, depth) => depth === 0 || countAt(depth) === place + 1)
  const isInList = owner !== undefined && isAnyListState(owner) && isLast
  if (owner?.name !== 'footnote' && !isInList) return null
  // The line that Enter has begun there goes, and so does the item that holds nothing else.
  const isEmptyItem = !head && isInList && countAt(at.length - 1) === 1
  if (isEmptyItem && countAt(at.length - 2) === 1) return null
  const left = head || (!isInList && countAt(1) === 1) ? [withText(record, head)] : []
  const kept = replaceAt(records, isEmptyItem ? at.slice(0, -1) : at, left)
  const all = kept.toSpliced(index + 1, 0, paragraph())
  return { records: all, target: { at: [index + 1], start: 0, end: 0 } }
}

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
      ? replaceAt(records, at, blocks)
      : replaceAt(records, at, [text, ...blocks])
  return seat(placed, seam, at, blocks.length)
}

/** What can go on in the line of the caret, and the blocks that follow it. */
function splitOpening(host: Host, pasted: Records): [opening: string | null, rest: Records] {
  const [first, ...rest] = pasted
  const text = first && !isSection(host, pasted) ? openingOf(first, host) : null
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

/** Items of tasks begin with a text beside their box. */
const isTextOfTask = (records: Records, at: Position): boolean =>
  at.at(-1) === 0 && recordAt(records, at.slice(0, -1))?.name === 'task-list-item'
