import type { KeyIn } from './i18n'

/** In the order in which they are offered. The key of a label stands below "menu.theme". */
export type ThemeList = readonly (readonly [labelKey: KeyIn<'menu.theme'>, id: string])[]

export const LIGHT_THEMES: ThemeList = [
  ['ayuLight', 'ayu-light'],
  ['zorazevLight', 'light'],
  ['catppuccinLatte', 'catppuccin-latte'],
  ['everforestLight', 'everforest-light'],
  ['graphiteLight', 'graphite'],
  ['gruvboxLight', 'gruvbox-light'],
  ['rosePineDawn', 'rose-pine-dawn'],
  ['solarizedLight', 'solarized-light'],
  ['tokyoNightLight', 'tokyo-night-light'],
  ['ulyssesLight', 'ulysses'],
]

export const DARK_THEMES: ThemeList = [
  ['ayuDark', 'ayu-dark'],
  ['ayuMirage', 'ayu-mirage'],
  ['zorazevDark', 'dark'],
  ['catppuccinMocha', 'catppuccin-mocha'],
  ['cyberdream', 'cyberdream'],
  ['dracula', 'dracula'],
  ['everforestDark', 'everforest-dark'],
  ['gruvboxDark', 'gruvbox-dark'],
  ['horizonDark', 'horizon-dark'],
  ['kanagawa', 'kanagawa'],
  ['materialDark', 'material-dark'],
  ['monokaiPro', 'monokai-pro'],
  ['nightfox', 'nightfox'],
  ['nord', 'nord'],
  ['oneDark', 'one-dark'],
  ['oxocarbonDark', 'oxocarbon-dark'],
  ['palenight', 'palenight'],
  ['rosePine', 'rose-pine'],
  ['rosePineMoon', 'rose-pine-moon'],
  ['solarizedDark', 'solarized-dark'],
  ['synthwave84', 'synthwave-84'],
  ['tokyoNight', 'tokyo-night'],
  ['tokyoNightStorm', 'tokyo-night-storm'],
]

/** Dark themes whose source code is shown in the colours "one-dark". */
export const oneDarkThemes: readonly string[] = Object.freeze(['one-dark'])

/** All others: their source code is shown in the colours "railscasts". */
export const railscastsThemes: readonly string[] = Object.freeze(
  DARK_THEMES.map(([, id]) => id).filter((id) => !oneDarkThemes.includes(id)),
)

/** The editor background of each theme, painted before its page is there. */
const themeBackgroundColors: Readonly<Record<string, string>> = {
  'ayu-light': '#fafafa',
  'catppuccin-latte': '#eff1f5',
  'everforest-light': '#fdf6e3',
  graphite: '#f7f7f7',
  'gruvbox-light': '#fbf1c7',
  'rose-pine-dawn': '#faf4ed',
  'solarized-light': '#fdf6e3',
  'tokyo-night-light': '#d5d6db',
  ulysses: '#f3f3f3',
  'ayu-dark': '#0a0e14',
  'ayu-mirage': '#1f2430',
  dark: '#282828',
  'catppuccin-mocha': '#1e1e2e',
  cyberdream: '#16181a',
  dracula: '#282a36',
  'everforest-dark': '#2d353b',
  'gruvbox-dark': '#282828',
  'horizon-dark': '#1c1e26',
  kanagawa: '#1f1f28',
  'material-dark': '#34393f',
  'monokai-pro': '#2d2a2e',
  nightfox: '#192330',
  nord: '#2e3440',
  'one-dark': '#282c34',
  'oxocarbon-dark': '#161616',
  palenight: '#292d3e',
  'rose-pine': '#191724',
  'rose-pine-moon': '#232136',
  'solarized-dark': '#002b36',
  'synthwave-84': '#262335',
  'tokyo-night': '#1a1b26',
  'tokyo-night-storm': '#24283b',
}
const DARK_FALLBACK_BACKGROUND = '#282828'
const LIGHT_FALLBACK_BACKGROUND = '#ffffff'

/** False for light themes and for whatever names no theme. */
export function isDarkThemeId(theme: unknown): boolean {
  return DARK_THEMES.some(([, id]) => id === theme)
}

export function getThemeBackgroundColor(theme: unknown): string {
  if (typeof theme === 'string' && Object.hasOwn(themeBackgroundColors, theme)) {
    return themeBackgroundColors[theme] ?? LIGHT_FALLBACK_BACKGROUND
  }
  return isDarkThemeId(theme) ? DARK_FALLBACK_BACKGROUND : LIGHT_FALLBACK_BACKGROUND
}

/** The theme in which Mermaid draws beside a theme of the application. */
export function resolveMermaidTheme<Theme>(theme: unknown, lightTheme: Theme, darkTheme: Theme): Theme {
  return isDarkThemeId(theme) ? darkTheme : lightTheme
}
