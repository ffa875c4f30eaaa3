/*
 * Builds the Theme menu, whose radio items and "follow" check mirror the stored preferences at the
 * time of building and send each choice back as a `set-user-preference` event.
 */
import type { MenuItem } from 'shell'
import { DARK_THEMES, LIGHT_THEMES, type ThemeList } from '#common/theme'
import { mainEvents } from '../../events'
import { t } from '../../i18n'
import { type MenuItems, SEPARATOR } from './items'

export function theme({ sources: { preferences } }: MenuItems): MenuItem {
  // Used for the light and the dark list alike. Both compare with the same stored `theme`, so a
  // list that does not contain it shows no mark.
  const choices = (themes: ThemeList): MenuItem[] =>
    themes.map(([name, id]) => ({
      id,
      label: name,
      type: 'radio',
      checked: id === preferences.getItem('theme'),
      // While the system is followed, its next change would take the choice back.
      choose: () => mainEvents.emit('set-user-preference', { theme: id, followSystemTheme: false }),
    }))
  return {
    id: 'themeMenu',
    label: t('menu.theme.theme'),
    submenu: [
      {
        id: 'follow-system-theme',
        label: t('preferences.theme.followSystemTheme'),
        type: 'check',
        checked: preferences.getItem('followSystemTheme'),
        // Changes the flag alone; the stored `theme` is not part of this patch.
        choose: ({ checked }) => mainEvents.emit('set-user-preference', { followSystemTheme: checked }),
      },
      SEPARATOR,
      { label: t('menu.theme.lightThemes'), submenu: choices(LIGHT_THEMES) },
      { label: t('menu.theme.darkThemes'), submenu: choices(DARK_THEMES) },
    ],
  }
}
