import { isAtxHeading } from '../block/base/nodeKinds'
import { atxHeadingBodyRange } from '../block/commonMark/headingLine'
import { sectionOf } from '../block/folding'
import type { Engine, ResolvedTextSelection, SelectionEndpoint } from '../engine'
import { contentPath, inOrder } from '../selection/state'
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
  const end = separate(start.records, behindSection(last))
  return { records: end.records, start: start.place, end: end.place }
}

/** On the screen, a folded heading and what it hides are one: whoever selects up to the end of its line selects both. */
function behindSection(end: SelectionEndpoint): SelectionEndpoint {
  const { parent: heading, text } = end.block
  const isWhole = end.offset >= atxHeadingBodyRange(text).end
  const last = isWhole && isAtxHeading(heading) ? sectionOf(heading).at(-1) : null
  const block = last?.isParent() ? last.lastContentInDescendant() : null
  return block ? { block, path: contentPath(block), offset: block.text.length } : end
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
