import { atxHeadingBodyRange } from '../block/commonMark/headingLine'
import { childrenOf } from '../state/blockState'
import { isItem, withoutEmptyMark } from './listItems'
import { type Place, type Records, type TextRecord, withChildren, withText } from './recordTree'

/**
 * What lies between two texts, as a document of its own. Blocks that are selected in part keep their kind and whatever is
 * around them, so lists stay lists and quotes stay quotes; only a table is never torn apart.
 */
export function sliceRange(records: Records, start: Place, end: Place): Records {
  const slice = sliceList(records, start, end)
  const [alert] = slice
  // Some paragraphs of an alert are no alert.
  const isPartOfAlert = slice.length === 1 && alert?.name === 'github-alert' && !records.includes(alert)
  return isPartOfAlert ? alert.children : slice
}

/** Where nothing is cut off, the records are the same objects as before. */
function sliceList(records: Records, start: Place | null, end: Place | null): Records {
  const [first, last] = [start?.at[0] ?? 0, end?.at[0] ?? records.length - 1]
  return records.slice(first, last + 1).flatMap((record, index) => {
    const from = start && index === 0 ? { ...start, at: start.at.slice(1) } : null
    const to = end && first + index === last ? { ...end, at: end.at.slice(1) } : null
    if (record.name === 'table' || (!from && !to)) return record
    return 'text' in record ? sliceText(record, from, to) : sliceContainer(record, from, to)
  })
}

function sliceContainer(record: Records[number], start: Place | null, end: Place | null): Records {
  const [before, after] = [childrenOf(record), sliceList(childrenOf(record), start, end)]
  if (after.length === before.length && after.every((child, index) => child === before[index]))
    return [record]
  if (after.length === 0) return []
  const left = withChildren(record, after)
  return isItem(left) ? withoutEmptyMark(left) : [left]
}

function sliceText(record: TextRecord, start: Place | null, end: Place | null): Records {
  if (start?.isLanguage || end?.isLanguage) return [record]
  const { text } = record
  const [from, to] = [start?.offset ?? 0, end?.offset ?? text.length]
  if (record.name === 'thematic-break') return from < text.length && to > 0 ? [record] : []
  if (record.name === 'atx-heading') {
    const title = atxHeadingBodyRange(text)
    if (to <= title.start && to < text.length) return []
    // From the first letter on it is the heading; its marks are out of sight.
    if (from > title.start) {
      const part = text.slice(from, Math.min(to, title.end))
      return part ? [{ name: 'paragraph', text: part }] : []
    }
    return [to < text.length ? withText(record, text.slice(0, to)) : record]
  }
  if (from === 0 && to === text.length) return [record]
  return from < to ? [withText(record, text.slice(from, to))] : []
}
