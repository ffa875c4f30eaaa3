import { shownName } from '@quirelle/primitives'
import type { Desktop, DesktopWindow, MenuItem } from 'shell'
import type { Push } from '#common/channels'
import { type CommandId, commandLabelKey } from '#common/commands'
import { pushTo } from '../../channels'
import type { CommandManager } from '../../commands/commandManager'
import { getCurrentLanguage, getTranslation } from '../../i18n'
import type { Keybindings } from '../../keyboard/keybindings'
import type { Preference } from '../../preferences'
import { itemIdOf } from '../itemIds'

/** What menus show, and what their items act on. */
export interface MenuSources {
  readonly desktop: Pick<Desktop, 'system'>
  readonly commandManager: Pick<CommandManager, 'execute'>
  readonly keybindings: Pick<Keybindings, 'getAccelerator'>
  readonly preferences: Pick<Preference, 'getItem'>
}

export const SEPARATOR: MenuItem = { type: 'separator' }

/** The label for a text that is not ours, such as a path: an "&" in it marks no access key. */
export function literal(text: string): string {
  return shownName(text).replaceAll('&', '&&')
}

/** What an item does in the window where it was chosen. */
export function inWindow(act: (window: DesktopWindow) => void): MenuItem['choose'] {
  return (_item, window) => window && act(window)
}

export function pushing(...push: Push): MenuItem['choose'] {
  return inWindow((window) => pushTo(window.page, ...push))
}

/** Makes the items that stand for commands, and tells templates what else they need. */
export class MenuItems {
  readonly isMac: boolean

  constructor(
    readonly sources: MenuSources,
    platform: string,
  ) {
    this.isMac = platform === 'darwin'
  }

  /** Unless the menu words it otherwise, the item has the label that the command has in the palette. */
  command(command: CommandId, label?: string): MenuItem {
    const { commandManager } = this.sources
    const choose: MenuItem['choose'] = (_item, window) => commandManager.execute(command, window ?? undefined)
    return { ...this.#shown(command, label), choose }
  }

  check(command: CommandId, label?: string): MenuItem {
    return { ...this.command(command, label), type: 'check' }
  }

  /** The desktop carries it out; of the command only label and key are shown. */
  role(command: CommandId, role: MenuItem['role']): MenuItem {
    return { ...this.#shown(command), role }
  }

  #shown(command: CommandId, label?: string): MenuItem {
    return {
      id: itemIdOf(command),
      label: label ?? getTranslation(commandLabelKey(command), getCurrentLanguage()),
      accelerator: this.sources.keybindings.getAccelerator(command) ?? '',
    }
  }
}
