import { isDarkThemeId, oneDarkThemes, railscastsThemes } from '../../../common/theme'
import { COMMON_STYLE_ID, DEFAULT_CODE_FONT_FAMILY, THEME_STYLE_ID } from '../config'
import { isLinux } from '.'
import { themeSheet } from './themeColor'

const EDITOR_WIDTH_STYLE_ID = 'editor-width'
const CUSTOM_STYLE_ID = 'custom-styles'

/** Where two of these say different things, the later one holds, whichever came first. */
const ORDER: readonly string[] = [THEME_STYLE_ID, COMMON_STYLE_ID, EDITOR_WIDTH_STYLE_ID, CUSTOM_STYLE_ID]

const SOURCE_EDITOR_CLASSES = ['cm-s-default', 'cm-s-one-dark', 'cm-s-railscasts']

export interface CommonStyle {
  readonly codeFontFamily?: string
  /** In pixels. */
  readonly codeFontSize: number
  readonly hideScrollbar?: boolean
}

function setStyle(id: string, css: string): void {
  let element = document.getElementById(id)
  if (!element) {
    element = document.createElement('style')
    element.id = id
    const next = ORDER.slice(ORDER.indexOf(id) + 1)
      .map((later) => document.getElementById(later))
      .find(Boolean)
    if (next) next.before(element)
    else document.head.append(element)
  }
  element.textContent = css
}

/** Rules for the screen only. */
export function patchTheme(css: string): string {
  return `@media not print {\n${css}\n}`
}

export function addThemeStyle(theme: string): void {
  const sheet = themeSheet(theme)
  const old = document.getElementById(THEME_STYLE_ID)?.textContent ?? ''
  setStyle(THEME_STYLE_ID, sheet === null ? old : patchTheme(sheet))
  document.body.classList.toggle('dark', isDarkThemeId(theme))
  const sourceEditor = document.querySelector('.source-code')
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
  else document.getElementById(CUSTOM_STYLE_ID)?.remove()
}

export function addStyles({ theme, ...common }: CommonStyle & { readonly theme: string }): void {
  addThemeStyle(theme)
  addCommonStyle(common)
}

/** Linux has no colours for emoji in its usual fonts. */
export function getEmojiPickerPatch(): string {
  return isLinux
    ? '.pk-emoji-picker section .emoji-wrapper .item span { font-family: sans-serif, "Noto Color Emoji"; }'
    : ''
}
