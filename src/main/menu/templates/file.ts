/*
 * Builds the File menu of an editor window from the recent paths passed in and the sources carried
 * by `items`. Items that stand for commands get label, key and action from `items.command`; the
 * others emit on `mainEvents` or act in the window where they were chosen. Preferences are read
 * while the template is built, so the tick of auto save and the visibility of the Pandoc submenu
 * are those of that moment.
 */
import type { MenuItem } from 'shell'
import type { ExportFormat } from '#common/exports'
import { PANDOC_EXPORT_FORMATS } from '#common/pandocFormats'
import { openFileOrFolder } from '../../commands/fileCommands'
import { exportWithPandoc } from '../../commands/pandocCommands'
import { mainEvents } from '../../events'
import { t } from '../../i18n'
import { itemIdOf, type MenuEntryId } from '../itemIds'
import { inWindow, literal, type MenuItems, pushing, SEPARATOR } from './items'

/** The others are reached through "Search Recent...". */
export const MENU_RECENT_DOCUMENTS_LIMIT = 12

export function file(items: MenuItems, recentPaths: readonly string[]): MenuItem {
  const { preferences } = items.sources
  // On macOS the application menu in `index.ts` holds preferences and quit, so both are hidden
  // here together with the separators before them. The flag is set on copies, because `SEPARATOR`
  // is one object shared by the templates.
  const visible = !items.isMac
  return {
    label: t('menu.file.file'),
    submenu: [
      items.command('file.new-tab'),
      items.command('file.new-window'),
      SEPARATOR,
      items.command('file.open-file', t('menu.file.openFile')),
      items.command('file.open-folder', t('menu.file.openFolder')),
      items.command('file.add-folder'),
      openRecent(items, recentPaths),
      SEPARATOR,
      items.command('file.save'),
      items.command('file.save-as', t('menu.file.saveAs')),
      {
        id: 'autoSaveMenuItem',
        label: t('menu.file.autoSave'),
        type: 'check',
        checked: preferences.getItem('autoSave'),
        // `Preference` listens for this event, then stores the patch and announces it; nothing is
        // written from here.
        choose: ({ checked }) => mainEvents.emit('set-user-preference', { autoSave: checked }),
      },
      SEPARATOR,
      items.command('file.move-file', t('menu.file.moveTo')),
      items.command('file.rename-file', t('menu.file.rename')),
      SEPARATOR,
      items.command('file.import-file', t('menu.file.import')),
      {
        id: itemIdOf('file.export-file'),
        label: t('menu.file.export'),
        submenu: Object.values<MenuItem>({
          styledHtml: {
            label: t('menu.file.exportHtml'),
            choose: pushing('lv::show-export-dialog', 'styledHtml'),
          },
          pdf: items.command('file.export-file.pdf'),
        } satisfies Record<ExportFormat, MenuItem>),
      },
      {
        id: 'convertWithPandocMenuItem' satisfies MenuEntryId,
        label: t('menu.file.convertWithPandoc'),
        visible: preferences.getItem('showPandocConvert'),
        submenu: PANDOC_EXPORT_FORMATS.map(({ id, label }) => ({
          label,
          choose: inWindow((window) => exportWithPandoc(window, id)),
        })),
      },
      items.command('file.print'),
      { ...SEPARATOR, visible },
      { ...items.command('file.preferences'), visible },
      SEPARATOR,
      items.command('file.close-tab'),
      items.command('file.close-window'),
      { ...SEPARATOR, visible },
      { ...items.command('file.quit'), visible },
    ],
  }
}

/**
 * Keeps the order it is given: of 15 paths the first 12 become items. With no paths both
 * separators are hidden and clearing is disabled, but the search item stays. Labels pass through
 * `literal`, so a path with `R&D` is handed over as `R&&D` and shows its ampersand, while the
 * action still opens the unchanged path.
 */
function openRecent(items: MenuItems, paths: readonly string[]): MenuItem {
  const hasAny = paths.length > 0
  return {
    label: t('menu.file.openRecent'),
    submenu: [
      ...paths.slice(0, MENU_RECENT_DOCUMENTS_LIMIT).map((path) => ({
        label: literal(path),
        choose: inWindow((window) => openFileOrFolder(window, path)),
      })),
      { ...SEPARATOR, visible: hasAny },
      items.command('file.quick-open-recent', t('menu.file.openRecentMore')),
      { ...SEPARATOR, visible: hasAny },
      {
        label: t('menu.file.clearRecentlyUsed'),
        enabled: hasAny,
        choose: () => mainEvents.emit('menu-clear-recently-used'),
      },
    ],
  }
}
