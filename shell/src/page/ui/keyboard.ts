/**
 * Lends the keyboard of a page to the shell's frames. The page stays unaware of it: its focused element, caret and
 * selection are as they were, and focus events are stopped before they reach it.
 */

import { heldKeys } from '../heldKeys'
import { withholdTyping } from '../withholding'
import { canFocus } from './dom'
import { followTyping } from './runningText'

export interface KeyboardHolder {
  readonly host: Element
  focus(): void
}

/** The last one has the keyboard. */
const holders: KeyboardHolder[] = []
let focusedByPage: Element | null = null
let isReturning = false
let windowIsBlurred = false
/** Keys that went down in a frame. When the frame closes meanwhile, their release must not reach the page. */
const keysDown = new Set<string>()

/**
 * To be called before any other script of the page runs: only the first listener receives an event before the others.
 */
export function guardPageFocus(): void {
  for (const type of ['blur', 'focusout', 'focus', 'focusin'] as const) {
    window.addEventListener(type, keepFromPage, true)
  }
  const keepRelease = (event: KeyboardEvent) => {
    if (!keysDown.delete(event.code)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('keyup', keepRelease, true)
}

export function takeKeyboard(holder: KeyboardHolder): void {
  if (holders.length === 0) {
    focusedByPage = focusedElement()
    windowIsBlurred = false
  }
  if (!holders.includes(holder)) holders.push(holder)
  holder.focus()
  heldKeys.framesChanged(holders.length)
}

export function giveKeyboardBack(holder: KeyboardHolder): void {
  const at = holders.indexOf(holder)
  if (at < 0) return
  if (holders.length === 1 && canFocus(focusedByPage)) {
    isReturning = true
    focusedByPage.focus({ preventScroll: true })
    isReturning = false
  }
  holders.splice(at, 1)
  holders.at(-1)?.focus()
  heldKeys.framesChanged(holders.length)
}

/**
 * Tracks what only the focused frame receives: which keys are down, and the window's focus changes, which the page must
 * still get.
 */
export function followFrame(frame: Window): void {
  frame.addEventListener('keydown', ({ code }) => keysDown.add(code), true)
  frame.addEventListener('keyup', ({ code }) => keysDown.delete(code), true)
  withholdTyping(frame)
  followTyping(frame)
  frame.addEventListener('blur', () => {
    if (document.hasFocus()) return
    keysDown.clear()
    windowIsBlurred = true
    window.dispatchEvent(new FocusEvent('blur'))
  })
  frame.addEventListener('focus', () => {
    if (!windowIsBlurred) return
    windowIsBlurred = false
    window.dispatchEvent(new FocusEvent('focus'))
  })
}

function keepFromPage(event: FocusEvent): void {
  const holder = holders.at(-1)
  if (!holder || !event.isTrusted) return
  event.stopImmediatePropagation()
  if (isReturning || event.type !== 'focus' || !(event.target instanceof Element)) return
  if (holders.some(({ host }) => host === event.target)) return
  // A script of the page moved the focus. The move is applied when the page gets the keyboard back.
  focusedByPage = event.target
  holder.focus()
}

function focusedElement(): Element | null {
  let focused = document.activeElement
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement
  return focused
}
