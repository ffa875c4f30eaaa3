/** What a key does to the selected file or folder. */
export function commandOfKey(
  { key, metaKey }: Pick<KeyboardEvent, 'key' | 'metaKey'>,
  isMac: boolean,
): 'rename' | 'trash' | null {
  if (key === 'F2' || key === 'Enter') return 'rename'
  return key === 'Delete' || (isMac && metaKey && key === 'Backspace') ? 'trash' : null
}

/**
 * The key types a character that a word may begin with: a blank would only land in a title. On macOS, Option types
 * characters too; elsewhere AltGr does.
 */
export function isCharacter(event: KeyboardEvent, isMac: boolean): boolean {
  const { key, altKey, ctrlKey, metaKey } = event
  const isShortcut = ctrlKey || metaKey || (altKey && !isMac)
  return [...key].length === 1 && key !== ' ' && (!isShortcut || event.getModifierState('AltGraph'))
}

/** The key leads through a text. */
export const movesCaret = ({ key }: Pick<KeyboardEvent, 'key'>): boolean => /^(Arrow|Home|End|Page)/.test(key)

/**
 * Keeps keys from the text that would harm it, until somebody clicks or writes there: they are meant for its file, which was
 * clicked in the side bar of another window.
 */
export function spareText(isMac: boolean): void {
  const spared = new AbortController()
  const { signal } = spared
  const press = (event: KeyboardEvent) => {
    if (isComposing(event) || isCharacter(event, isMac) || movesCaret(event)) return spared.abort()
    const isInText = event.target instanceof HTMLElement && event.target.isContentEditable
    if (!isInText || !/^(?:Backspace|Delete|Enter|Tab| )$/.test(event.key)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('keydown', press, { signal, capture: true })
  for (const name of ['pointerdown', 'blur']) window.addEventListener(name, () => spared.abort(), { signal })
}

/** How much of a file's name is selected for renaming: all but its extension. */
export function renameSelectionEnd(name: string): number {
  const dot = name.lastIndexOf('.')
  return dot > 0 && dot < name.length - 1 ? dot : name.length
}

/** The key belongs to an input method. Some show that only in the key code. */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || event.keyCode === 229
}
