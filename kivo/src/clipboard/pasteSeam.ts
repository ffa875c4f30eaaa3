import { atxHeadingBodyRange } from '../block/commonMark/headingLine'
import { isReferenceDefinition } from '../utils/markdown/referenceDefinition'
import type { Edited } from './cutRange'
import {
  edgeText,
  type Position,
  paragraph,
  positionOf,
  type Records,
  replaceAt,
  type TextRecord,
  textRecordAt,
  withText,
} from './recordTree'

/** The text that receives a paste, around the place for it. */
export interface Host {
  readonly record: TextRecord
  readonly head: string
  readonly tail: string
  /** What closes the line of a heading. */
  readonly suffix: string
  /** Something stands before the place, so that no new block can begin there. */
  readonly isInLine: boolean
}

/** Where pasted text ends and the text behind the caret goes on. */
export interface Seam {
  readonly record: TextRecord
  readonly offset: number
}

/** Lets text follow pasted blocks. */
export function sew(pasted: Records, tail: string): { readonly blocks: Records; readonly seam: Seam } {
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

/** The caret comes to the seam, which lies in one of the top-level records that were changed. */
export function seat(records: Records, { record, offset }: Seam, [top = 0]: Position, added: number): Edited {
  return { records, caret: { at: positionOf(records, record, top, top + added), offset } }
}
