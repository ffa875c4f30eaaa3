import type { Engine, ResolvedTextSelection, SelectionEndpoint } from '../engine'
import { inOrder } from '../selection/state'
import { type Place, placeOf, type Records, replaceAt, textRecordAt, withText } from './recordTree'

/**
 * The document with the ends of a selection across its blocks. A format that goes on across an end is made two there, so
 * that the texts can be cut as they are.
 */
export function selectedRange(
  kivo: Engine,
  ends: ResolvedTextSelection,
): { readonly records: Records; readonly start: Place; readonly end: Place } {
  const [first, last] = inOrder(ends)
  const start = separate(kivo.editor.transactions.candidateState, first)
  const end = separate(start.records, last)
  return { records: end.records, start: start.place, end: end.place }
}

function separate(
  records: Records,
  endpoint: SelectionEndpoint,
): { readonly records: Records; readonly place: Place } {
  const place = placeOf(endpoint)
  if (place.isLanguage) return { records, place }
  const record = textRecordAt(records, place.at)
  const { head, tail } = endpoint.block.textAround({ start: place.offset, end: place.offset })
  const isWhole = head + tail === record.text
  return {
    records: isWhole ? records : replaceAt(records, place.at, [withText(record, head + tail)]),
    place: { ...place, offset: head.length },
  }
}
