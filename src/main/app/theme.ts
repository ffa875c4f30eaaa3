/*
 * Decides which colour scheme pages are shown and which theme is stored. `followTheme` brings both
 * up to date once and then listens to changed preferences and to the system's scheme. A new theme
 * is requested through `mainEvents`, not written here, and its announcement leads back to the
 * scheme of the pages.
 */
import type { Desktop } from 'shell'
import { isDarkThemeId } from '#common/theme'
import { mainEvents } from '../events'
import type { Preference } from '../preferences'
import { log } from '../utils/logger'

type NativeThemeSource = Desktop['colorScheme']

/**
 * Following the system wins over the theme. Otherwise an id that is not known as dark gives
 * `light`.
 */
export function getNativeThemeSource({
  followSystemTheme,
  theme,
}: {
  readonly followSystemTheme: boolean
  readonly theme: string
}): NativeThemeSource {
  if (followSystemTheme) return 'system'
  return isDarkThemeId(theme) ? 'dark' : 'light'
}

function selectTheme(theme: string): void {
  mainEvents.emit('set-user-preference', { theme })
}

/**
 * Keeps what pages see in step with the theme and, while the user wants it, the theme in step with the system. The theme
 * is stored only when it changes: storing it is announced, and the announcement comes back here.
 */
export function followTheme(
  desktop: Pick<Desktop, 'colorScheme' | 'systemColorScheme' | 'on'>,
  preferences: Preference,
): void {
  const applyNativeTheme = () => {
    const source = getNativeThemeSource(preferences.getAll())
    // Compared first, because an assignment may itself be announced as a change of scheme.
    if (desktop.colorScheme !== source) desktop.colorScheme = source
  }
  const applySystemTheme = (reason: (theme: string) => string) => {
    if (!preferences.getItem('followSystemTheme')) return
    // The name of the preference is put together from the scheme: `dark` reads `darkModeTheme`.
    const theme = preferences.getItem(`${desktop.systemColorScheme}ModeTheme`)
    if (theme === preferences.getItem('theme')) return
    log.info(reason(theme))
    selectTheme(theme)
  }
  const system = () => `(system ${desktop.systemColorScheme})`

  applyNativeTheme()
  const isDark = isDarkThemeId(preferences.getItem('theme'))
  // At start only a mismatch in brightness counts. With a light system, a light theme that differs
  // from `lightModeTheme` is kept.
  if (isDark !== (desktop.systemColorScheme === 'dark')) {
    applySystemTheme((theme) => `Following system theme at startup: ${theme} ${system()}`)
  }
  mainEvents.on('broadcast-preferences-changed', (changed) => {
    applyNativeTheme()
    // True only when following was switched on. Switching it off needs no new theme, just the
    // scheme applied above.
    if (changed.followSystemTheme) {
      applySystemTheme((theme) => `followSystemTheme enabled, switching to: ${theme} ${system()}`)
    } else if (changed.lightModeTheme || changed.darkModeTheme) {
      // Also runs when the theme for the other scheme has changed; the comparison with the current
      // theme then ends it.
      applySystemTheme((theme) => `Theme preference changed, applying: ${theme}`)
    }
  })
  desktop.on('colorSchemeChanged', () => {
    applySystemTheme((theme) => `System theme changed, switching to: ${theme} ${system()}`)
  })
}
