import { isDarkThemeId, oneDarkThemes, railscastsThemes } from '#common/theme'
import { COMMON_STYLE_ID, DEFAULT_CODE_FONT_FAMILY, THEME_STYLE_ID } from '../../config'
import { isLinux } from '../../util'
import { themeSheet } from './themeSheet'

const EDITOR_WIDTH_STYLE_ID = 'editor-width'
const CUSTOM_STYLE_ID = 'custom-styles'

/** Where two of these say different things, the later one holds, whichever came first. */
const ORDER: readonly string[] = [THEME_STYLE_ID, COMMON_STYLE_ID, EDITOR_WIDTH_STYLE_ID, CUSTOM_STYLE_ID]

const SOURCE_EDITOR_CLASSES = ['cm-s-default', 'cm-s-one-dark', 'cm-s-railscasts']

interface CommonStyle {
  readonly codeFontFamily?: string
  /** In pixels. */
  readonly codeFontSize: number
  readonly hideScrollbar?: boolean
}

/** An element of a document may have the same id, but is never a style sheet. */
const styleElement = (id: string) => document.querySelector(`style#${id}`)

function setStyle(id: string, css: string): void {
  let element = styleElement(id)
  if (!element) {
    element = document.createElement('style')
    element.id = id
    const next = ORDER.slice(ORDER.indexOf(id) + 1)
      .map((later) => styleElement(later))
      .find(Boolean)
    if (next) next.before(element)
    // Not in the head: the sheets of code that is loaded later are added there, and must not win.
    else document.body.append(element)
  }
  element.textContent = css
}

/** Rules for the screen only. */
function patchTheme(css: string): string {
  return `@media not print {\n${css}\n}`
}

export function addThemeStyle(theme: string): void {
  const sheet = themeSheet(theme)
  const old = styleElement(THEME_STYLE_ID)?.textContent ?? ''
  setStyle(THEME_STYLE_ID, sheet === null ? old : patchTheme(sheet))
  const isDark = isDarkThemeId(theme)
  document.body.classList.toggle('dark', isDark)
  // For the desktop's menus and dialogs: while the system is followed, a theme of the other mode can still be chosen.
  document.documentElement.dataset.colorScheme = isDark ? 'dark' : 'light'
  const sourceEditor = document.querySelector('.source-code:not(.pk-editor *)')
  sourceEditor?.classList.remove(...SOURCE_EDITOR_CLASSES)
  sourceEditor?.classList.add(sourceEditorClass(theme))
}

/** The colours of the source view that go with a theme. */
export function sourceEditorClass(theme: string): string {
  if (oneDarkThemes.includes(theme)) return 'cm-s-one-dark'
  return railscastsThemes.includes(theme) ? 'cm-s-railscasts' : 'cm-s-default'
}

/** The greatest width of the text, as a number with its unit; the usual one for anything else. */
export function setEditorWidth(value: string): void {
  const width = `calc(100px + ${value})`
  const isWidth = /^[0-9]+(?:ch|px|%)$/.test(value)
  setStyle(
    EDITOR_WIDTH_STYLE_ID,
    isWidth ? `:root { --editorAreaWidth: ${width}; --editor-area-width: ${width}; }` : '',
  )
}

export function addCommonStyle({ codeFontFamily, codeFontSize, hideScrollbar }: CommonStyle): void {
  const wanted = `${codeFontFamily}, ${DEFAULT_CODE_FONT_FAMILY}`
  // A name that holds more than a font would be a rule of its own.
  const fonts = codeFontFamily && CSS.supports('font-family', wanted) ? wanted : DEFAULT_CODE_FONT_FAMILY
  setStyle(
    COMMON_STYLE_ID,
    `${hideScrollbar ? '::-webkit-scrollbar {display: none;}' : ''}
.source-code .cm-scroller {
  font-family: ${fonts};
  font-size: ${codeFontSize}px;
}

${getEmojiPickerPatch()}
`,
  )
}

/** The user's own rules, as they were written. */
export function addCustomStyle({ customCss = '' }: { readonly customCss?: string }): void {
  if (customCss) setStyle(CUSTOM_STYLE_ID, customCss)
  else styleElement(CUSTOM_STYLE_ID)?.remove()
}

/** Linux has no colours for emoji in its usual fonts. */
function getEmojiPickerPatch(): string {
  return isLinux
    ? '.pk-emoji-picker section .emoji-wrapper .item span { font-family: sans-serif, "Noto Color Emoji"; }'
    : ''
}
