/*
 * Puts together the menu bars of the editor windows and of the preferences window as plain
 * templates. Each top-level menu is a function that takes the shared `MenuItems` and returns one
 * item with a submenu; some come from neighbouring modules, the rest are below. Choosing an item
 * runs a command, pushes a message to the page of the window, emits on `mainEvents` or opens an
 * address. Platform, debug flag and updatability are looked at during building, so optional items
 * are either left out or marked invisible at that point.
 */
import type { MenuItem } from 'shell'
import { PRODUCT_ADDRESSES, type ProductPage } from '#common/addresses'
import { mainEvents } from '../../events'
import { t } from '../../i18n'
import { isUpdatable } from '../../ipc/bootInfo'
import { applicationFolder } from '../../places'
import { QUIRELLE_DEBUG } from '../../utils/flags'
import { log } from '../../utils/logger'
import { edit, format, paragraph, prefEdit } from './editing'
import { file } from './file'
import { type MenuItems, pushing, SEPARATOR } from './items'
import { theme } from './theme'

/** The menu of an editor window. What depends on its page is checked and enabled by `showMenuState`. */
export function editorMenu(items: MenuItems, recentPaths: readonly string[]): MenuItem[] {
  // Nine menus on macOS, eight elsewhere: spreading an empty array adds no entry, whereas a
  // conditional value would leave a hole in the list.
  return [
    ...(items.isMac ? [quirelle(items)] : []),
    file(items, recentPaths),
    edit(items),
    paragraph(items),
    format(items),
    window(items),
    theme(items),
    view(items),
    help(items),
  ]
}

/** The menu of the preferences window, which has one on macOS only. */
export function configSettingMenu(items: MenuItems): MenuItem[] {
  // `isMac` is not checked here, so the caller has to ask for this menu on the right platform
  // only.
  return [quirelle(items), prefEdit(items), help(items)]
}

function quirelle(items: MenuItems): MenuItem {
  return {
    label: t('menu.quirelle.title'),
    submenu: [
      { label: t('menu.quirelle.about'), choose: pushing('lv::about-dialog') },
      items.command('file.check-update', t('menu.quirelle.checkUpdates')),
      items.command('file.preferences'),
      SEPARATOR,
      { label: t('menu.quirelle.services'), role: 'services', submenu: [] },
      SEPARATOR,
      items.command('lv.hide'),
      { ...items.command('lv.hide-others'), enabled: false },
      { label: t('menu.quirelle.showAll'), role: 'unhide' },
      SEPARATOR,
      items.command('file.quit', t('menu.quirelle.quit')),
    ],
  }
}

function window(items: MenuItems): MenuItem {
  return {
    label: t('menu.window.title'),
    role: 'window',
    submenu: [
      items.command('window.minimize'),
      items.check('window.toggle-always-on-top', t('menu.window.alwaysOnTop')),
      SEPARATOR,
      items.command('window.zoomIn'),
      items.command('window.zoomOut'),
      items.command('window.resetZoom'),
      SEPARATOR,
      items.command('window.toggle-full-screen', t('menu.window.fullScreen')),
      { label: t('menu.window.bringAllToFront'), role: 'front', visible: items.isMac },
    ],
  }
}

function view(items: MenuItems): MenuItem {
  // Built on every call but spread into the submenu only under `QUIRELLE_DEBUG`. The separator
  // belongs to the group, so that without the flag none is left dangling at the end.
  const forDevelopers = [
    SEPARATOR,
    items.command('view.toggle-dev-tools', t('menu.view.showDeveloperTools')),
    items.command('view.dev-reload', t('menu.view.reloadWindow')),
  ]
  return {
    label: t('menu.view.view'),
    submenu: [
      items.command('view.command-palette'),
      SEPARATOR,
      items.check('view.read-only-mode'),
      items.check('view.source-code-mode'),
      items.check('view.typewriter-mode'),
      items.check('view.focus-mode'),
      SEPARATOR,
      items.check('view.toggle-sidebar', t('menu.view.toggleSidebar')),
      items.check('view.toggle-tabbar', t('menu.view.toggleTabbar')),
      items.check('view.toggle-toc', t('menu.view.toggleTableOfContents')),
      items.command('view.reload-images'),
      ...(QUIRELLE_DEBUG ? forDevelopers : []),
    ],
  }
}

/**
 * Both optional groups at the end bring their own separator. "About" is left out on macOS because
 * the application menu already has it.
 */
function help(items: MenuItems): MenuItem {
  // The page name serves twice, as the end of the translation key and as the key of the address:
  // `changelog` takes its label from `menu.help.changelog` and its target from
  // `PRODUCT_ADDRESSES.changelog`.
  const link = (page: ProductPage): MenuItem => {
    const label = t(`menu.help.${page}`)
    const address = PRODUCT_ADDRESSES[page]
    // A page without an address keeps its place in the menu but cannot be chosen.
    if (!address) return { label, enabled: false }
    // Nobody awaits this promise, so a failure has to be caught here; otherwise it would become an
    // unhandled rejection.
    return { label, choose: () => items.sources.desktop.system.openAddress(address).catch(log.error) }
  }
  return {
    label: t('menu.help.help'),
    role: 'help',
    submenu: [
      {
        label: t('menu.help.markdownReference'),
        // Emitted whether or not a window is given, unlike `pushing`, which does nothing without
        // one.
        choose: () => mainEvents.emit('app-open-guide', 'markdown-syntax'),
      },
      link('changelog'),
      SEPARATOR,
      link('followUs'),
      link('support'),
      SEPARATOR,
      link('askQuestion'),
      link('reportBug'),
      link('viewSource'),
      SEPARATOR,
      link('license'),
      ...(isUpdatable(applicationFolder) ? [SEPARATOR, items.command('file.check-update')] : []),
      ...(items.isMac
        ? []
        : [SEPARATOR, { label: t('menu.help.about'), choose: pushing('lv::about-dialog') }]),
    ],
  }
}
