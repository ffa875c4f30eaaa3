import { DARK_THEMES, isDarkThemeId, LIGHT_THEMES } from '#common/theme'
import baseSheet from '../../assets/styles/variables.css?raw'
import { themeSheet } from '../../assets/themes/themeSheet'

export type ThemeMode = 'all' | 'light' | 'dark'

/** In the order of the picker: the light themes, then the dark ones. */
const themes: readonly string[] = [...LIGHT_THEMES, ...DARK_THEMES].map(([, id]) => id)

const PREVIEW_COLORS = /--(editorBgColor|editorColor|themeColor|codeBgColor)\s*:\s*([^;]*);/g

const previewStyles = new Map<string, Readonly<Record<string, string>>>()

export function themeLabel(id: string): string {
  return id
    .split('-')
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')
}

/** The themes of a mode whose label holds the search text. */
export function findThemes(mode: ThemeMode, search: string): string[] {
  const wanted = search.trim().toLocaleLowerCase()
  return themes.filter(
    (id) =>
      (mode === 'all' || isDarkThemeId(id) === (mode === 'dark')) &&
      themeLabel(id).toLocaleLowerCase().includes(wanted),
  )
}

/** The inline style that shows a theme's colours on a page in another theme. */
export function themePreviewStyle(id: string): Readonly<Record<string, string>> {
  const style = previewStyles.get(id) ?? readPreviewStyle(id)
  previewStyles.set(id, style)
  return style
}

function readPreviewStyle(id: string): Record<string, string> {
  const declarations = `${baseSheet}\n${themeSheet(id) ?? ''}`.matchAll(PREVIEW_COLORS)
  const colors = new Map([...declarations].map(([, name, value]) => [name, value?.trim()]))
  return {
    background: colors.get('editorBgColor') ?? 'transparent',
    color: colors.get('editorColor') ?? 'inherit',
    '--preview-link': colors.get('themeColor') ?? 'currentColor',
    '--preview-code': colors.get('codeBgColor') ?? 'transparent',
  }
}
