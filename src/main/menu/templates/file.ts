import type { MenuItem } from 'shell'
import { PANDOC_EXPORT_FORMATS } from '#common/pandocFormats'
import { openFileOrFolder } from '../../commands/fileCommands'
import { exportWithPandoc } from '../../commands/pandocCommands'
import { mainEvents } from '../../events'
import { t } from '../../i18n'
import type { MenuItemId } from '../itemIds'
import { inWindow, literal, type MenuItems, pushing, SEPARATOR } from './items'

/** The others are reached through "Search Recent...". */
export const MENU_RECENT_DOCUMENTS_LIMIT = 12

export function file(items: MenuItems, recentPaths: readonly string[]): MenuItem {
  const { preferences } = items.sources
  const visible = !items.isMac
  return {
    label: t('menu.file.file'),
    submenu: [
      items.command('menu.file.newTab', 'file.new-tab'),
      items.command('menu.file.newWindow', 'file.new-window'),
      SEPARATOR,
      items.command('menu.file.openFile', 'file.open-file'),
      items.command('menu.file.openFolder', 'file.open-folder'),
      items.command('menu.file.addFolder', 'file.add-folder'),
      openRecent(items, recentPaths),
      SEPARATOR,
      items.command('menu.file.save', 'file.save'),
      items.command('menu.file.saveAs', 'file.save-as'),
      {
        id: 'autoSaveMenuItem',
        label: t('menu.file.autoSave'),
        type: 'check',
        checked: preferences.getItem('autoSave'),
        choose: ({ checked }) => mainEvents.emit('set-user-preference', { autoSave: checked }),
      },
      SEPARATOR,
      items.command('menu.file.moveTo', 'file.move-file'),
      items.command('menu.file.rename', 'file.rename-file'),
      SEPARATOR,
      items.command('menu.file.import', 'file.import-file'),
      {
        id: 'exportMenuItem' satisfies MenuItemId,
        label: t('menu.file.export'),
        submenu: [
          { label: t('menu.file.exportHtml'), choose: pushing('lv::show-export-dialog', 'styledHtml') },
          items.command('menu.file.exportPdf', 'file.export-file.pdf'),
        ],
      },
      {
        id: 'convertWithPandocMenuItem' satisfies MenuItemId,
        label: t('menu.file.convertWithPandoc'),
        visible: preferences.getItem('showPandocConvert'),
        submenu: PANDOC_EXPORT_FORMATS.map(({ id, label }) => ({
          label,
          choose: inWindow((window) => exportWithPandoc(window, id)),
        })),
      },
      items.command('menu.file.print', 'file.print'),
      { ...SEPARATOR, visible },
      { ...items.command('menu.file.preferences', 'file.preferences'), visible },
      SEPARATOR,
      items.command('menu.file.closeTab', 'file.close-tab'),
      items.command('menu.file.closeWindow', 'file.close-window'),
      { ...SEPARATOR, visible },
      { ...items.command('menu.file.quit', 'file.quit'), visible },
    ],
  }
}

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
      items.command('menu.file.openRecentMore', 'file.quick-open-recent'),
      { ...SEPARATOR, visible: hasAny },
      {
        label: t('menu.file.clearRecentlyUsed'),
        enabled: hasAny,
        choose: () => mainEvents.emit('menu-clear-recently-used'),
      },
    ],
  }
}
