/*
 * Fills the menu interface without building menus: adding an editor menu registers that window's
 * keyboard shortcuts, and the other updates do nothing.
 */
import type { DesktopWindow } from 'shell'
import type { Keybindings } from '../keyboard/keybindings'
import type { AppMenu } from './services'

/** Stands where the menus will be: windows have none, and their shortcuts all the same. */
export class MinimalMenu implements AppMenu {
  constructor(private readonly keybindings: Keybindings) {}

  /**
   * True for whatever is asked, since no menu is kept that could be looked up.
   */
  has(): boolean {
    return true
  }

  addDefaultMenu(): void {}

  addEditorMenu(window: DesktopWindow): void {
    this.keybindings.registerEditorKeyHandlers(window)
  }

  addSettingMenu(): void {}
  setActiveWindow(): void {}
  removeWindowMenu(): void {}
  updateAlwaysOnTopMenu(): void {}
  updateLineEndingMenu(): void {}
  updateDocumentMode(): void {}
  viewLayoutChanged(): void {}
  updateKeybindings(): void {}
  addRecentlyUsedDocument(): void {}
  relocateRecentlyUsedDocuments(): void {}
}
