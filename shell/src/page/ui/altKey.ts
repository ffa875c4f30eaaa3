let isAlone = false
let boundsAtPress = ''

/** The clicks by which a window manager moves and resizes windows while Alt is held do not reach the page. */
const windowBounds = () => [screenX, screenY, outerWidth, outerHeight].join()

/** To be called before any other script of the window runs, so that no shortcut with Alt is missed. */
export function watchAltKey(view: Window = window): void {
  const forget = () => {
    isAlone = false
  }
  const look = ({ key, repeat, ctrlKey, shiftKey, metaKey }: KeyboardEvent) => {
    isAlone = key === 'Alt' && !ctrlKey && !shiftKey && !metaKey
    if (isAlone && !repeat) boundsAtPress = windowBounds()
  }
  view.addEventListener('keydown', look, true)
  view.addEventListener('pointerdown', forget, true)
  view.addEventListener('blur', forget, true)
}

/** Whether Alt, when it is released, has been pressed for itself and not for another key or a click. */
export function wasAltAlone(): boolean {
  return isAlone && windowBounds() === boundsAtPress
}

/**
 * Runs for the keys that open a window's menu: F10, and Alt alone. The listeners are the document's, since the
 * application takes its shortcuts in those of the window, which come first.
 */
export function onMenuKey(run: () => void, signal?: AbortSignal): void {
  const options = { capture: true, signal }
  const keyDown = ({ key, ctrlKey, altKey, shiftKey, metaKey }: KeyboardEvent) => {
    if (key === 'F10' && !ctrlKey && !altKey && !shiftKey && !metaKey) run()
  }
  document.addEventListener('keydown', keyDown, options)
  document.addEventListener('keyup', ({ key }) => key === 'Alt' && wasAltAlone() && run(), options)
}
