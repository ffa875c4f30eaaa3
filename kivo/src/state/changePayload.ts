import type { JSONOp } from 'ot-json1'
import type { ChangeSource } from '../config/constants'
import type { SelectionState } from '../selection/types'
import { deepClone } from '../utils/clone'
import type { BlockState } from './blockState'

type Records = readonly BlockState[]

/** What listeners of "json-change" receive. */
export interface ChangePayload {
  readonly op: JSONOp
  readonly source: ChangeSource
  /** Copies that a listener may write to, made when they are first read. */
  readonly prevDoc: BlockState[]
  readonly doc: BlockState[]
}

/** What only the undo history reads. */
interface RecordingNotes {
  readonly previous: Records
  readonly selection: SelectionState | null
  readonly isSuppressed: boolean
}

const notes = new WeakMap<ChangePayload, RecordingNotes>()

function lazyCopy(records: Records): () => BlockState[] {
  let copy: BlockState[] | undefined
  return () => {
    copy ??= deepClone([...records])
    return copy
  }
}

export function createChangePayload(
  op: JSONOp,
  source: ChangeSource,
  before: Records,
  after: Records,
  recordHistory = true,
  recordSelection: SelectionState | null = null,
): ChangePayload {
  const copyBefore = lazyCopy(before)
  const copyAfter = lazyCopy(after)
  const payload: ChangePayload = {
    op,
    source,
    get prevDoc() {
      return copyBefore()
    },
    get doc() {
      return copyAfter()
    },
  }
  notes.set(payload, { previous: before, selection: recordSelection, isSuppressed: !recordHistory })
  return payload
}

/** The records before the change, shared with the document. */
export const getPreviousDoc = (payload: ChangePayload): Records =>
  notes.get(payload)?.previous ?? payload.prevDoc

/** The selection to restore when the change is undone. */
export const getRecordSelection = (payload: ChangePayload): SelectionState | null =>
  notes.get(payload)?.selection ?? null

/** Whether the change is a step of the history itself, or recorded there already. */
export const isHistorySuppressed = (payload: ChangePayload): boolean =>
  notes.get(payload)?.isSuppressed ?? false
