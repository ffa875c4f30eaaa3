import { atxHeadingBody, atxHeadingBodyRange, atxHeadingPrefixLength } from '../block/commonMark/headingLine'
import { BREAK_TAG, onOneLine } from '../inline/oneLine'
import { type BlockState, childrenOf } from '../state/blockState'
import { beginsWithList, isItem, takeOut, takeOutJoined, withMore, withoutEmptyMark } from './listItems'
import {
  edgeText,
  isSamePosition,
  isTablePart,
  type Place,
  type Position,
  paragraph,
  positionOf,
  type Records,
  recordAt,
  replaceAt,
  type TextRecord,
  tableAround,
  textAfter,
  textRecordAt,
  withChildren,
  withText,
} from './recordTree'

/** A document after an edit, with the caret. */
export interface Edited {
  readonly records: Records
  readonly caret: Place
}

/** Formatted text. Only that joins when what stood in between is cut: prose does not become code, nor code prose. */
const PROSE = new Set<BlockState['name']>(['paragraph', 'atx-heading', 'setext-heading', 'table.cell'])

/**
 * Cuts from one text to a later one, however deep they stand. What is cut whole is gone whole; what is left of the second
 * text joins the first, or keeps its kind where nothing is left to join.
 */
export function cutRange(records: Records, start: Place, end: Place): Edited {
  if (coversDocument(records, start, end)) return { records: [paragraph()], caret: { at: [0], offset: 0 } }
  const from = startOfCut(records, start, end)
  if (isSamePosition(from.at, end.at)) return cutInOneBlock(records, from, end)

  const { at, head } = leftOfStart(records, from, end)
  // A copy, so that the place can be found again by its identity.
  const last = { ...textRecordAt(records, end.at) }
  const closed = closeGap(replaceAt(records, end.at, [last]), at, end.at)
  const to = positionNear(closed, last, at)
  const rest = leftOfEnd(closed, to, end)
  if (!head && rest) return keepEnd(closed, at, { ...end, at: to }, rest)

  const kept = head ?? paragraph()
  const caret = { at, offset: kept.text.length }
  const isOneTable = kept.name === 'table.cell' && isSamePosition(tableAround(at), tableAround(to))
  const isProse = PROSE.has(kept.name) && (isOneTable || last.name !== 'table.cell') && PROSE.has(last.name)
  // Between the starts of two lines stand whole ones.
  const joins = isProse && !(/\n[ \t]*$/.test(kept.text) && isAtStart(records, end))
  if (rest && !joins) return { records: replaceAt(replaceAt(closed, to, [rest]), at, [kept]), caret }

  const text = kept.text + (rest ? fitText(kept, wordsBehind(last, end.offset)) : '')
  const joined = replaceAt(closed, at, [withText(kept, text)])
  return { records: isOneTable ? emptyCell(joined, to) : takeOutEnd(joined, to), caret }
}

function coversDocument(records: Records, start: Place, end: Place): boolean {
  const [first, last] = [edgeText(records, 'first'), edgeText(records, 'last')]
  return (
    start.offset === 0 &&
    first !== null &&
    last !== null &&
    isSamePosition(start.at, first) &&
    isSamePosition(end.at, last) &&
    !end.isLanguage &&
    end.offset === textRecordAt(records, last).text.length
  )
}

/**
 * Where the cut really begins. A rule is cut only when the cut begins before it. The marks of a heading, which are out of sight,
 * go with all of its title: otherwise the next text would become the heading.
 */
function startOfCut(records: Records, start: Place, end: Place): Place {
  const { name } = textRecordAt(records, start.at)
  if (name === 'atx-heading' && isAtStart(records, start) && !isSamePosition(start.at, end.at))
    return { ...start, offset: 0 }
  const isKept = start.offset > 0 && name === 'thematic-break'
  const next = isKept ? textAfter(records, start.at) : null
  return next ? { at: next, offset: 0 } : start
}

function isAtStart(records: Records, { at, offset }: Place): boolean {
  const { name, text } = textRecordAt(records, at)
  return offset <= (name === 'atx-heading' ? atxHeadingPrefixLength(text) : 0)
}

/** Cuts from the language of a code block into its code, or from the start of any text. */
function cutInOneBlock(records: Records, start: Place, end: Place): Edited {
  const record = textRecordAt(records, start.at)
  const left = leftOfEnd(records, start.at, end)
  if (!start.isLanguage || record.name !== 'code-block' || record.meta.type !== 'fenced') {
    // Without its only cell, a table is gone.
    const at = !left && record.name === 'table.cell' ? tableAround(start.at) : start.at
    return { records: replaceAt(records, at, [left ?? paragraph()]), caret: { ...start, at } }
  }
  const meta = { ...record.meta, lang: record.meta.lang.slice(0, start.offset) }
  const code = { ...record, meta, text: record.text.slice(end.offset) }
  return { records: replaceAt(records, start.at, [code]), caret: start }
}

/** What stays of the text where the cut starts; null when nothing does. A table goes whole when it is cut from its start. */
function leftOfStart(
  records: Records,
  { at, offset, isLanguage }: Place,
  end: Place,
): { readonly at: Position; readonly head: TextRecord | null } {
  const record = textRecordAt(records, at)
  if (isLanguage && record.name === 'code-block')
    return { at, head: offset > 0 ? paragraph(record.meta.lang.slice(0, offset)) : null }
  if (record.name === 'table.cell') {
    const table = tableAround(at)
    const isFirst = offset === 0 && at.slice(-2).every((index) => index === 0)
    const endsBehind = !isSamePosition(table, end.at.slice(0, table.length))
    if (isFirst && endsBehind) return { at: table, head: null }
  } else if (offset === 0) {
    return { at, head: null }
  }
  return { at, head: withText(record, record.text.slice(0, offset)) }
}

/** What stays of the text where the cut ends, in its own kind; null when nothing does. */
function leftOfEnd(records: Records, at: Position, { offset, isLanguage }: Place): TextRecord | null {
  const record = textRecordAt(records, at)
  const text = record.text.slice(offset)
  switch (record.name) {
    case 'code-block':
      if (isLanguage && record.meta.type === 'fenced')
        return { ...record, meta: { ...record.meta, lang: record.meta.lang.slice(offset) } }
      break
    case 'thematic-break':
      return offset === 0 ? { ...record } : null
    case 'atx-heading': {
      const marks = atxHeadingPrefixLength(record.text)
      const rest = record.text.slice(0, marks) + record.text.slice(Math.max(marks, offset))
      return offset <= marks || atxHeadingBody(rest) ? withText(record, rest) : null
    }
    case 'table.cell': {
      const table = recordAt(records, tableAround(at))
      const isLast = table ? isSamePosition(edgeText([table], 'last') ?? [], [0, ...at.slice(-2)]) : false
      return text || !isLast ? withText(record, text) : null
    }
  }
  return text || offset === 0 ? withText(record, text) : null
}

/** Takes out everything between two texts. */
function closeGap(records: Records, [first = 0, ...start]: Position, [last = 0, ...end]: Position): Records {
  const [from, to] = [records[first], records[last]]
  if (!from || !to) throw new Error('A cut leads out of the document')
  if (first === last) return records.with(first, withChildren(from, closeGap(childrenOf(from), start, end)))

  const [head, tail] = [clearAfter(from, start), clearBefore(to, end)]
  const between = emptied(records.slice(first + 1, last))
  // What is left of an item without its text stays at its depth, below the item before.
  const isBelow = isItem(head) && isItem(tail) && beginsWithList(tail) && !beginsWithList(to)
  const kept = isBelow ? [withMore(head, tail.children)] : [head, ...between, ...lifted(tail, end)]
  return records.slice(0, first).concat(kept, records.slice(last + 1))
}

function clearAfter(record: BlockState, [index, ...below]: Position): BlockState {
  const children = childrenOf(record)
  const child = index === undefined ? undefined : children[index]
  if (index === undefined || !child) return record
  return withChildren(record, [
    ...children.slice(0, index),
    clearAfter(child, below),
    ...emptied(children.slice(index + 1)),
  ])
}

function clearBefore(record: BlockState, [index, ...below]: Position): BlockState {
  const children = childrenOf(record)
  const child = index === undefined ? undefined : children[index]
  if (index === undefined || !child) return record
  return withChildren(record, [
    ...emptied(children.slice(0, index)),
    ...lifted(clearBefore(child, below), below),
    ...children.slice(index + 1),
  ])
}

/** An item that has lost its text, unless that was the one at which the cut ends. */
const lifted = (record: BlockState, [index = 0]: Position): Records =>
  index > 0 && isItem(record) ? withoutEmptyMark(record) : [record]

/** What cut records leave behind: nothing, but for the rows and cells of a table, which are only emptied. */
function emptied(records: Records): Records {
  return records
    .filter(isTablePart)
    .map((part) => ('text' in part ? withText(part, '') : withChildren(part, emptied(childrenOf(part)))))
}

/** Where a record stands that follows a position. */
const positionNear = (records: Records, record: BlockState, [top = 0]: Position): Position =>
  positionOf(records, record, top - 1, top + 1)

/** Takes out the text where the cut started, of which nothing is left. */
function keepEnd(records: Records, start: Position, end: Place, rest: TextRecord): Edited {
  const left = takeOut(replaceAt(records, end.at, [rest]), start)
  const offset = rest.name === 'atx-heading' ? atxHeadingPrefixLength(rest.text) : 0
  return { records: left, caret: { ...end, at: positionNear(left, rest, start), offset } }
}

/** What a text brings to the one that it joins: of a heading only the title. */
function wordsBehind({ name, text }: TextRecord, offset: number): string {
  if (name !== 'atx-heading') return text.slice(offset)
  const title = atxHeadingBodyRange(text)
  return text.slice(Math.max(title.start, offset), title.end)
}

/** Text as a record can hold it: titles with marks and cells are one line. */
function fitText({ name }: TextRecord, text: string): string {
  if (name === 'atx-heading') return onOneLine(text, ' ')
  return name === 'table.cell' ? onOneLine(text, BREAK_TAG) : text
}

const emptyCell = (records: Records, at: Position): Records =>
  replaceAt(records, at, [withText(textRecordAt(records, at), '')])

const takeOutEnd = (records: Records, at: Position): Records =>
  textRecordAt(records, at).name === 'table.cell'
    ? replaceAt(records, tableAround(at), [])
    : takeOutJoined(records, at)
