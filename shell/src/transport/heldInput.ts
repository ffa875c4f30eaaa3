import type { KeyPress } from '../windows'

type Modifiers = Pick<KeyPress, 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey'>

export type HeldKey = Modifiers &
  Pick<KeyPress, 'key' | 'code' | 'repeat' | 'altGraph'> & {
    readonly type: 'key'
    readonly keyCode: number
  }

export type HeldMouse = Modifiers & {
  readonly type: 'mousePressed' | 'mouseMoved' | 'mouseReleased'
  readonly x: number
  readonly y: number
  readonly button: number
  readonly buttons: number
  readonly clickCount: number
}

/** What an input method or dictation inserts in one piece. */
export type HeldText = { readonly type: 'text'; readonly text: string }

/** Input that had to wait in a page. */
export type HeldInput = HeldKey | HeldMouse | HeldText | { readonly type: 'lastEditCommand' }

export const isMouse = (input: HeldInput): input is HeldMouse => 'button' in input

/** Marks a replayed key. Among real keys, only modifiers have the location "left". */
export const REPEATED_KEY_LOCATION = 1
/** Marks a replayed mouse event. Among real pointers, only a pen has a twist. */
export const REPEATED_MOUSE_TWIST = 1

/** In milliseconds: input is never held for longer. */
export const LONGEST_HOLD = 10_000

/**
 * The events by which the page's world reports a hold to the overlay, synchronously. Their detail is the hold's name.
 */
export const HOLD_BEGINS = 'shell:hold-begins'
export const HOLD_ENDS = 'shell:hold-ends'

/** The events by which the overlay reports a held composition to both worlds. */
export const COMPOSITION_BEGINS = 'shell:composition-begins'
export const COMPOSITION_ENDS = 'shell:composition-ends'
