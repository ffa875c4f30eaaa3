/*
 * Lets a page steer its own window and open menus by messages. The window is taken from the sender
 * of a message, not from its values, so a page reaches no window but its own here. Menu templates
 * arrive as plain data and are turned into native items; a choice goes back as the item's id
 * together with the window's.
 */
import type { Desktop, MenuItem, Page } from 'shell'
import type { Point, PopupMenuItem } from '#common/bridge/pageGlobals'
import { literal } from '../menu/templates/items'
import { log } from '../utils/logger'

/** What pages do with their own window. */
export function registerWindowHandlers(desktop: Desktop): void {
  const { messages } = desktop
  messages.on('lv::win::minimize', ({ window }) => window.minimize())
  messages.on('lv::win::maximize', ({ window }) => window.maximize())
  messages.on('lv::win::unmaximize', ({ window }) => window.unmaximize())
  messages.on('lv::win::toggle-maximize', ({ window }) =>
    window.isMaximized ? window.unmaximize() : window.maximize(),
  )
  messages.on('lv::win::close', ({ window }) => window.close())
  messages.on('lv::win::toggle-fullscreen', ({ window }) => {
    window.fullScreen = !window.fullScreen
  })
  messages.on('lv::win::set-fullscreen', ({ window }, isOn: boolean) => {
    // The value comes from a page and its type is not checked at run time, hence the conversion.
    window.fullScreen = Boolean(isOn)
  })
  messages.handle('lv::win::is-maximized', ({ window }) => window.isMaximized)
  messages.handle('lv::win::is-fullscreen', ({ window }) => window.fullScreen)

  messages.on('lv::menu::popup', async (page, template: readonly PopupMenuItem[], position?: Point) => {
    try {
      await desktop.createMenu(menuItems(template, page)).popUp(page.window, position)
    } catch (error) {
      log.error('menu popup failed:', error)
    } finally {
      // Sent after a failure too, so a page can count on it for every popup.
      page.push('lv::menu::closed', { windowId: page.window.id })
    }
  })
  messages.on('lv::menu::popup-application', async ({ window }, position?: Point) => {
    try {
      // A window without a menu of its own falls back to the application's; with neither, nothing
      // opens.
      await (window.menu ?? desktop.applicationMenu)?.popUp(window, position)
    } catch (error) {
      log.error('application menu popup failed:', error)
    }
  })
}

/** The page keeps what its items do; it is sent which one was chosen. */
function menuItems(template: readonly PopupMenuItem[] = [], page: Page): MenuItem[] {
  return template.map(({ id, label, type, accelerator, enabled, checked, submenu }) => {
    if (type === 'separator') return { type }
    // `enabled` counts as true when it is left out, `checked` as false.
    return {
      type: type === 'checkbox' ? 'check' : type,
      label: label && literal(label),
      accelerator,
      enabled: enabled !== false,
      checked: Boolean(checked),
      ...(submenu ? { submenu: menuItems(submenu, page) } : {}),
      choose: () => page.push('lv::menu::click', { windowId: page.window.id, id }),
    }
  })
}
