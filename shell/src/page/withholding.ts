/** Takes input out of a document while `heldKeys` holds. The listeners have to be the first of their window. */

import { type HeldMouse, REPEATED_KEY_LOCATION, REPEATED_MOUSE_TWIST } from '../transport/heldInput'
import { withholdCompositions } from './heldComposition'
import { heldKeys } from './heldKeys'

const MODIFIERS = /^(Shift|Control|Alt|AltGraph|Meta|CapsLock|NumLock|Dead)$/

const MOUSE_STEPS = { mousedown: 'mousePressed', mousemove: 'mouseMoved', mouseup: 'mouseReleased' } as const

/** The codes of held keys that are still down. Their release is withheld too: the replay has its own. */
const takenKeys = new Set<string>()

export function withholdTyping(view: Window): void {
  view.addEventListener('keydown', takeKey, true)
  view.addEventListener('keyup', takeRelease, true)
  view.addEventListener('beforeinput', takeText, true)
  withholdCompositions(view)
}

/** A press waits with its drag and its release; one that began before the hold goes on undisturbed. */
export function withholdClicks(): void {
  let isPressHeld = false
  /** When a pointer event is withheld, so are the mouse events that the browser derives from it. */
  let isTaken = false
  const decide = (event: PointerEvent): void => {
    if (!event.isTrusted) return
    isTaken = false
    if (event.pointerType !== 'mouse' || event.twist === REPEATED_MOUSE_TWIST) return
    isPressHeld = (isPressHeld || event.type === 'pointerdown') && heldKeys.isHolding
    isTaken = isPressHeld
    if (event.type === 'pointerup') isPressHeld = false
    // Not prevented: no mouse event would follow, and only those count the clicks.
    if (isTaken) event.stopImmediatePropagation()
  }
  for (const type of ['pointerdown', 'pointermove', 'pointerup'] as const) {
    window.addEventListener(type, decide, true)
  }
  for (const type of ['mousedown', 'mousemove', 'mouseup'] as const) {
    const take = (event: MouseEvent): void => {
      if (!isTaken || !event.isTrusted) return
      withhold(event)
      heldKeys.add(describeMouse(MOUSE_STEPS[type], event))
    }
    window.addEventListener(type, take, true)
  }
  for (const type of ['click', 'auxclick', 'dblclick', 'contextmenu'] as const) {
    window.addEventListener(type, (event) => isTaken && event.isTrusted && withhold(event), true)
  }
  // A key can click too, and open a context menu.
  window.addEventListener('keydown', () => (isTaken = false), true)
}

/** Children of a document's body, such as a dialog: what the last press hit, and what the one before. */
let pressed: Element | null = null
let pressedBefore: Element | null = null
let isMisled = false

/**
 * The second and the third click are meant for what the first one hit. What has opened there since does not get them, nor
 * what stood behind a menu or a dialog that has closed. A click beside a menu hits nothing: those after it go where they hit.
 */
export function keepClicksTogether(view: Window): void {
  // Menus leave no other event of a press.
  const press = ({ target }: PointerEvent): void => {
    pressedBefore = pressed
    pressed = (target as Element).closest('body > *')
  }
  const decide = (event: MouseEvent): void => {
    if (event.type === 'mousedown')
      isMisled = event.detail > 1 && pressedBefore !== null && pressed !== pressedBefore
    if (!isMisled || event.detail < 2) return
    pressed = pressedBefore
    withhold(event)
  }
  view.addEventListener('pointerdown', press, true)
  for (const type of ['mousedown', 'click', 'dblclick'] as const) view.addEventListener(type, decide, true)
}

function takeKey(event: KeyboardEvent): void {
  const { key, code, keyCode, ctrlKey, altKey, shiftKey, metaKey, repeat } = event
  const { composition, repeating } = heldKeys
  // A key event without a key carries an editing command.
  const isCommand = event.isTrusted && !key && !code
  if (composition && event.isTrusted && (isCommand || !isNew(event)) && !MODIFIERS.test(key)) {
    // This key was being replayed when the composition began, and has to wait again.
    withhold(event)
    heldKeys.putFirst([!isCommand && repeating ? repeating : { type: 'lastEditCommand' }])
    return
  }
  if (!isNew(event) || isCommand) return
  takenKeys.delete(code)
  if (!heldKeys.isHolding) return
  if (keyCode === 229) {
    // The input method has had this key already.
    event.stopImmediatePropagation()
    return
  }
  if (MODIFIERS.test(key)) return
  composition?.end()
  withhold(event)
  takenKeys.add(code)
  const altGraph = event.getModifierState('AltGraph')
  heldKeys.add({ type: 'key', key, code, keyCode, ctrlKey, altKey, shiftKey, metaKey, repeat, altGraph })
}

function takeRelease(event: KeyboardEvent): void {
  if (isNew(event) && takenKeys.delete(event.code)) withhold(event)
}

const isNew = ({ isTrusted, location }: KeyboardEvent) => isTrusted && location !== REPEATED_KEY_LOCATION

function takeText(event: InputEvent): void {
  const { inputType, data: text } = event
  if (!event.isTrusted || !heldKeys.isHolding || inputType !== 'insertText' || !text || heldKeys.composition)
    return
  const { repeating } = heldKeys
  if (
    repeating?.type === 'key' ? repeating.key === text : repeating?.type === 'text' && repeating.text === text
  )
    return
  withhold(event)
  heldKeys.add({ type: 'text', text })
}

function withhold(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

function describeMouse(type: HeldMouse['type'], event: MouseEvent): HeldMouse {
  const { clientX: x, clientY: y, button, buttons, detail, ctrlKey, altKey, shiftKey, metaKey } = event
  return { type, x, y, button, buttons, clickCount: detail, ctrlKey, altKey, shiftKey, metaKey }
}
