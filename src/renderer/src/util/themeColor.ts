import { dark } from '../assets/themes/dark'

/**
 * "light" is what the style sheets of page and engine say by themselves; two of the engine's colours follow the page's, and
 * so does the width of the text: it must not wrap anew when the theme changes at dusk.
 */
const light = `:root {
  --editor-area-width: var(--editorAreaWidth);
  --link-color: var(--linkColor);
  --blockquote-border-color: var(--blockquoteBorderColor);
}`

/** The sheets of the themes by their ids. Further themes are added here. */
const SHEETS: Readonly<Record<string, string>> = { light, dark }

/** The style sheet of a theme; null when there is none of that name. */
export function themeSheet(theme: string): string | null {
  return Object.hasOwn(SHEETS, theme) ? (SHEETS[theme] ?? null) : null
}
