let isAlone = false

/** To be called before any other script of the page runs, so that no shortcut with Alt is missed. */
export function watchAltKey(): void {
  const forget = () => {
    isAlone = false
  }
  const look = ({ key, ctrlKey, shiftKey, metaKey }: KeyboardEvent) => {
    isAlone = key === 'Alt' && !ctrlKey && !shiftKey && !metaKey
  }
  window.addEventListener('keydown', look, true)
  window.addEventListener('pointerdown', forget, true)
  window.addEventListener('blur', forget, true)
}

/** Whether Alt, when it is released, has been pressed for itself and not for another key or a click. */
export function wasAltAlone(): boolean {
  return isAlone
}
