/**
 * A box can open while somebody writes. What they type on is text and no answer, until they have stopped and had time to
 * see the box.
 */

/** In milliseconds. Whoever writes presses the next key sooner, as a rule. */
const PAUSE = 500

let typedAt = Number.NEGATIVE_INFINITY
/** Nothing was typed since the last command. An Enter then answers what the command asks, however soon it comes. */
let isBehindCommand = false

/** Follows what is typed in the page, and in each of the shell's frames. */
export function followTyping(view: Window): void {
  view.addEventListener('keydown', follow, true)
  view.addEventListener('pointerdown', () => (isBehindCommand = true), true)
}

function follow(event: KeyboardEvent): void {
  const { key, ctrlKey, altKey, metaKey } = event
  if ((ctrlKey || altKey || metaKey) && !event.getModifierState('AltGraph')) {
    isBehindCommand = true
  } else if (event.isComposing || key === 'Process' || key === 'Dead' || (key.length === 1 && key !== ' ')) {
    typedAt = performance.now()
    isBehindCommand = false
  }
}

/** Keeps running text from the controls of a box that has just opened. */
export function refuseRunningText(box: Document): void {
  const openedAt = performance.now()
  const refuse = (event: KeyboardEvent) => {
    const isAnswer = event.key === 'Escape' || (event.key === 'Enter' && isBehindCommand)
    if (isAnswer || performance.now() - Math.max(openedAt, typedAt) >= PAUSE) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  box.addEventListener('keydown', refuse, true)
}
