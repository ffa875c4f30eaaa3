/*
 * Builds the concrete objects behind the container's services, so that the choice of class is made
 * in one place. The functions depend on one another through the container: the keybindings take
 * its command manager, and the menu takes its keybindings, so these have to be available in that
 * order.
 */
import type { ContextMenuRequest, DesktopWindow } from 'shell'
import { toPlatform } from '../../common/keyboard/accelerator'
import { KeyboardMapper } from '../../common/keyboard/keyboardMapper'
import { SessionHost as StoredSessionHost } from '../applicationState/sessionHost'
import { createCommands } from '../commands'
import type { CommandManager } from '../commands/commandManager'
import { Keybindings } from '../keyboard/keybindings'
import { followKeyboardLayout } from '../keyboard/keyboardLayout'
import { WindowShortcuts } from '../keyboard/windowShortcuts'
import type { Accessor } from './accessor'
import { MinimalMenu } from './minimalMenus'
import type { AppMenu, ManagedFileActionsOf, SessionHost } from './services'

// Who stands behind the services that start-up and windows use. Each receives the container as far as it is built.

export function createCommandManager(
  { desktop }: Accessor,
  managedActions: ManagedFileActionsOf,
): CommandManager {
  return createCommands(desktop, managedActions)
}

/**
 * One mapper is shared by the layout follower, the window shortcuts and the keybindings, so what
 * the follower changes in it holds for the other two. A second mapper here would not follow the
 * keyboard layout.
 */
export function createKeybindings({ desktop, commandManager, paths }: Accessor): Keybindings {
  const mapper = new KeyboardMapper(toPlatform(process.platform))
  followKeyboardLayout(desktop, mapper)
  const shortcuts = new WindowShortcuts(desktop, mapper.platform)
  return new Keybindings(desktop, commandManager, shortcuts, mapper, paths.userDataPath)
}

export function createAppMenu({ keybindings }: Accessor): AppMenu {
  return new MinimalMenu(keybindings)
}

export function createSessionHost(accessor: Accessor): SessionHost {
  // The class goes by another name here because the interface that is returned is also called
  // `SessionHost`.
  return new StoredSessionHost(accessor)
}

export function showEditorContextMenu(
  _accessor: Accessor,
  _window: DesktopWindow,
  _request: ContextMenuRequest,
  _spellcheckerEnabled: boolean,
): void {}
