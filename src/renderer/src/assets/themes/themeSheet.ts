import { isDarkThemeId } from '#common/theme'
import graphite from './classic/graphite.css?raw'
import materialDark from './classic/material-dark.css?raw'
import oneDark from './classic/one-dark.css?raw'
import oneDarkCode from './classic/one-dark-code.css?raw'
import squareTaskBox from './classic/squareTaskBox.css?raw'
import ulysses from './classic/ulysses.css?raw'
import codePalettes from './codePalettes.json'
import { baseCodeSheet, codeSheet, PAPER_DIFF } from './codeSheet'
import pagePalettes from './pagePalettes.json'
import { ENGINE_ALIASES, paletteSheet } from './paletteSheet'

/**
 * "light" is what the style sheets of page and engine say by themselves. Two of the engine's colours follow the page's, and so
 * does the width of the text: it must not wrap anew when the theme changes at dusk. What is mixed elsewhere, so that it can be
 * read in every theme, is pure here.
 */
const light = `:root {
  --errorTextColor: var(--deleteColor);
  --labelInk: var(--editorColor);
  --editor-area-width: var(--editorAreaWidth);
  --link-color: var(--linkColor);
  --blockquote-border-color: var(--blockquoteBorderColor);
}`

/** "dark" draws its text in a white that lets the background through. */
const DARK_EXCEPTIONS = {
  editorColor: 'rgba(255, 255, 255, 0.7)',
  headingColor: 'rgba(255, 255, 255, 0.8)',
  strongColor: 'rgba(255, 255, 255, 0.8)',
  blockquoteTextColor: 'rgba(255, 255, 255, 0.5)',
  hrColor: 'rgba(255, 255, 255, 0.1)',
  floatBgColor: '#3f3f3f',
}

const ONE_DARK_CODE = {
  codeTextColor: '#abb2bf',
  codeBackgroundColor: '#3a3f4b',
  commentColor: '#5c6370',
  punctuationColor: '#abb2bf',
}

const hasPalette = (theme: string): theme is keyof typeof pagePalettes => Object.hasOwn(pagePalettes, theme)

/** The style sheet of a theme, for the page and then for highlighted code; null when there is none of that name. */
export function themeSheet(theme: string): string | null {
  return sheetsOf(theme)?.join('\n') ?? null
}

function sheetsOf(theme: string): string[] | null {
  switch (theme) {
    case 'light':
      return [light]
    case 'graphite':
      return [graphite, ENGINE_ALIASES, squareTaskBox, codeSheet(codePalettes.graphite)]
    case 'material-dark':
      return [materialDark, ENGINE_ALIASES, codeSheet(codePalettes.dark), PAPER_DIFF]
    case 'one-dark':
      return [oneDark, ENGINE_ALIASES, squareTaskBox, baseCodeSheet(ONE_DARK_CODE), oneDarkCode]
    case 'ulysses':
      return [ulysses, ENGINE_ALIASES, squareTaskBox, codeSheet(codePalettes.ulysses)]
  }
  if (!hasPalette(theme)) return null
  const code = codeSheet(codePalettes[theme])
  return theme === 'dark'
    ? [paletteSheet(pagePalettes.dark, true, DARK_EXCEPTIONS), code, PAPER_DIFF]
    : [paletteSheet(pagePalettes[theme], isDarkThemeId(theme)), code]
}
