import { CLASS_NAMES } from './config/classNames'
import type { KivoOptions } from './config/options'

/** The editor's root element. It takes the place of the host's element, with that element's attributes. */
export function getContainer(element: HTMLElement, options: KivoOptions): HTMLElement {
  const container = document.createElement('div')
  for (const { name, value } of element.attributes) container.setAttribute(name, value)
  container.classList.toggle(CLASS_NAMES.PK_FOCUS_MODE, options.focusMode)
  container.classList.add(CLASS_NAMES.PK_EDITOR)
  container.setAttribute('contenteditable', String(!options.readOnly))
  container.setAttribute('autocorrect', 'false')
  container.setAttribute('autocomplete', 'off')
  element.replaceWith(container)
  applyAppearance(container, options)
  return container
}

/** Writes what the style sheet reads from the root: only the options given change anything. */
export function applyAppearance(element: HTMLElement, options: Partial<KivoOptions>): void {
  const { fontSize, lineHeight, editorFontFamily, codeFontSize, codeFontFamily } = options
  const setProperty = (name: string, value: string | false | undefined): void => {
    if (value) element.style.setProperty(name, value)
  }
  setProperty('--pk-font-size', fontSize !== undefined && `${fontSize}px`)
  setProperty('--pk-line-height', lineHeight !== undefined && String(lineHeight))
  setProperty('--pk-font-family', editorFontFamily)
  setProperty('--pk-code-font-size', codeFontSize !== undefined && `${codeFontSize}px`)
  setProperty('--pk-code-font-family', codeFontFamily)

  const toggleClass = (name: string, isSet: boolean | undefined): void => {
    if (isSet !== undefined) element.classList.toggle(name, isSet)
  }
  toggleClass(CLASS_NAMES.PK_CODE_WRAP, options.wrapCodeBlocks)
  toggleClass(CLASS_NAMES.PK_HIDE_SPELLING_MARKS, options.spellcheckHideMarks)
  toggleClass(
    CLASS_NAMES.PK_SHOW_QUICK_INSERT_HINT,
    options.hideQuickInsertHint === undefined ? undefined : !options.hideQuickInsertHint,
  )
  // The browser checks by default, unless the host has a checker of its own: "true" would have it do so there too.
  if (options.spellcheckEnabled) element.removeAttribute('spellcheck')
  else if (options.spellcheckEnabled === false) element.setAttribute('spellcheck', 'false')
}
