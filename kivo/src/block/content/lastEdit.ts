import type { FormatType } from '../../config/actions'
import type { Selected } from '../../inline/formats/caretFormat'
import type { AddedCloser } from '../../selection/types'
import type { BlockState } from '../../state/blockState'
import type { Block } from '../base/block'
import type { Content } from '../base/content'
import type { ListBlock } from '../base/listBlock'

/** A text with a place in it. */
export interface Writing {
  readonly text: string
  readonly place: number
}

/** A text in which somebody was writing, with what waited to be typed over. */
export interface InterruptedText extends Writing {
  readonly closers: readonly AddedCloser[]
}

interface Edits {
  /** Enter has taken the text apart, and left of it the head here and the tail below. */
  split: InterruptedText & {
    readonly head: string
    readonly tail: string
    /** The lists around it without blank lines, which a second paragraph in an item needs. */
    readonly tightLists: readonly ListBlock[]
  }
  /** Enter is about to take the text apart where it had a line break, and has taken that away. */
  lostBreak: Writing & { readonly left: string }
  /** A line break has been written. It may have taken a format apart, or a backslash for its own. */
  break: { readonly before: InterruptedText; readonly after: Writing }
  /** The text has become another block, or several. */
  divided: {
    readonly state: BlockState
    /** Where the caret stood in it. */
    readonly place: number
    /** The blocks in its place, with their texts. */
    readonly parts: ReadonlyMap<Block, string | undefined>
    /** Where it stands now. */
    readonly caret: number | undefined
    /** Enter has brought the text here from the middle of a line. */
    readonly isMoved: boolean
  }
  /** A selection that began in another text has taken away what stood before a line: this is the text with that. */
  beheaded: { readonly text: string; readonly left: string }
  /** A marker was typed before the text, which is an item now. */
  item: { readonly text: string; readonly marker: string }
  /** A command has switched a format at the caret. */
  switched: {
    readonly type: FormatType
    readonly before: Selected
    readonly after: Selected
    /** The marks that waited to be typed over before it. */
    readonly closers: readonly AddedCloser[]
  }
  /** A format has lost its text with its marks, or its first word with its place: a letter goes between head and tail. */
  emptied: Writing & {
    readonly head: string
    readonly tail: string
    /** How long the text was that went. */
    readonly lost: number
    /** What waited to be typed over then, if that is known. */
    readonly closers: readonly AddedCloser[] | null
  }
}

export type Edit<Kind extends keyof Edits> = Edits[Kind]

/** What the last key or command has made of each text, for the next one that takes it back or goes on with it: one of them. */
const lastEdits = new WeakMap<Content, Partial<Edits>>()

export function remember(content: Content, edit: Partial<Edits>): void {
  lastEdits.set(content, edit)
}

/** The last edit of a text, if it was of this kind. Whether the text is still as that left it, the caller has to see. */
export const lastEdit = <Kind extends keyof Edits>(content: Content, kind: Kind): Partial<Edits>[Kind] =>
  lastEdits.get(content)?.[kind]

/** The same for one that counts for a single key. */
export function takeLastEdit<Kind extends keyof Edits>(content: Content, kind: Kind): Partial<Edits>[Kind] {
  const edit = lastEdit(content, kind)
  if (edit) lastEdits.delete(content)
  return edit
}
