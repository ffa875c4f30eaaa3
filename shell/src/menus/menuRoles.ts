/*
 * Looks up the work for a menu role in a table and runs it: editing commands go to the page of the
 * given window, hide, unhide and front go through the desktop's windows, and the rest act on the
 * given window or quit the desktop.
 */
import type { Desktop } from '../desktop'
import type { EditCommand } from '../pages'
import type { DesktopWindow } from '../windows'
import type { MenuRole } from './menus'

type Work = (desktop: Desktop, window: DesktopWindow | null) => void

const edit = (command: EditCommand): Work => {
  // Without a window the command is dropped.
  return (_desktop, window) => window?.page.edit(command)
}

/** What the shell does for an item with a role. */
const WORK: Partial<Record<MenuRole, Work>> = {
  undo: edit('undo'),
  redo: edit('redo'),
  cut: edit('cut'),
  copy: edit('copy'),
  paste: edit('paste'),
  pasteAsPlainText: edit('pasteAsPlainText'),
  delete: edit('delete'),
  selectAll: edit('selectAll'),
  minimize: (_desktop, window) => window?.minimize(),
  close: (_desktop, window) => window?.close(),
  quit: (desktop) => desktop.quit(),
  toggleFullScreen: (_desktop, window) => {
    if (window) window.fullScreen = !window.fullScreen
  },
  hide: (desktop) => {
    for (const window of desktop.windows) window.hide()
  },
  unhide: (desktop) => {
    for (const window of desktop.windows) window.show()
  },
  front: (desktop) => {
    for (const window of desktop.windows) window.raise()
  },
}

export function performRole(role: MenuRole, desktop: Desktop, window: DesktopWindow | null): void {
  // Roles without an entry, such as 'services' or 'help', do nothing.
  WORK[role]?.(desktop, window)
}
