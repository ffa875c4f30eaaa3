/** In the order in which they are offered. Their names are the same in every language. */
export type ThemeList = readonly (readonly [name: string, id: string])[]

export const LIGHT_THEMES: ThemeList = [
  ['Ayu Light', 'ayu-light'],
  ['Zorazev Light', 'light'],
  ['Catppuccin Latte', 'catppuccin-latte'],
  ['Everforest Light', 'everforest-light'],
  ['Graphite Light', 'graphite'],
  ['Gruvbox Light', 'gruvbox-light'],
  ['Rosé Pine Dawn', 'rose-pine-dawn'],
  ['Solarized Light', 'solarized-light'],
  ['Tokyo Night Light', 'tokyo-night-light'],
  ['Ulysses Light', 'ulysses'],
]

export const DARK_THEMES: ThemeList = [
  ['Ayu Dark', 'ayu-dark'],
  ['Ayu Mirage', 'ayu-mirage'],
  ['Zorazev Dark', 'dark'],
  ['Catppuccin Mocha', 'catppuccin-mocha'],
  ['cyberdream', 'cyberdream'],
  ['Dracula', 'dracula'],
  ['Everforest Dark', 'everforest-dark'],
  ['Gruvbox Dark', 'gruvbox-dark'],
  ['Horizon Dark', 'horizon-dark'],
  ['Kanagawa', 'kanagawa'],
  ['Material Dark', 'material-dark'],
  ['Monokai Pro', 'monokai-pro'],
  ['Nightfox', 'nightfox'],
  ['Nord', 'nord'],
  ['One Dark', 'one-dark'],
  ['Oxocarbon Dark', 'oxocarbon-dark'],
  ['Palenight', 'palenight'],
  ['Rosé Pine', 'rose-pine'],
  ['Rosé Pine Moon', 'rose-pine-moon'],
  ['Solarized Dark', 'solarized-dark'],
  ["Synthwave '84", 'synthwave-84'],
  ['Tokyo Night', 'tokyo-night'],
  ['Tokyo Night Storm', 'tokyo-night-storm'],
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

export function themeName(theme: string): string | undefined {
  return [...LIGHT_THEMES, ...DARK_THEMES].find(([, id]) => id === theme)?.[0]
}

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
