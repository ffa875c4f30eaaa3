import type { Menus, OverlayHost } from '../overlay/overlay'
import type { DesktopWindow } from '../windows'
import { MenuPresenter } from './menuPresenter'

/**
 * An item whose action the shell provides. The last three mark submenus that some systems treat specially; here they
 * are ordinary ones.
 */
export type MenuRole =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAsPlainText'
  | 'delete'
  | 'selectAll'
  | 'minimize'
  | 'close'
  | 'quit'
  | 'toggleFullScreen'
  | 'hide'
  | 'unhide'
  | 'front'
  | 'services'
  | 'window'
  | 'help'

export interface MenuItem {
  readonly id?: string
  readonly type?: 'normal' | 'check' | 'radio' | 'separator' | 'submenu'
  /** "&" stands before the item's access key. */
  readonly label?: string
  /** Shown beside the label; it triggers nothing by itself. */
  readonly accelerator?: string
  readonly role?: MenuRole
  readonly enabled?: boolean
  readonly visible?: boolean
  readonly checked?: boolean
  readonly submenu?: readonly MenuItem[]
  /** Receives the item (a check item is already toggled) and the window that the menu was opened in. */
  readonly choose?: (item: LiveMenuItem, window: DesktopWindow | null) => void
}

/** An item of a built menu: changes show at once, also in an open menu. */
export interface LiveMenuItem {
  readonly id: string | undefined
  readonly type: NonNullable<MenuItem['type']>
  readonly submenu: Menu | null
  label: string
  accelerator: string
  enabled: boolean
  visible: boolean
  /** Checking a radio item unchecks its neighbours up to the next separator. */
  checked: boolean
}

export interface Menu {
  readonly items: readonly LiveMenuItem[]
  /** Finds an item at any depth. */
  item(id: string): LiveMenuItem | null
  /** Resolves when the menu has closed; the chosen item's `choose` has run by then. */
  popUp(window: DesktopWindow, position?: { x: number; y: number }): Promise<void>
  close(): void
}

/** The menus of the desktop, drawn by the overlay of the window that they belong to. */
export function createMenus(host: OverlayHost): Menus {
  return new MenuPresenter(host)
}
