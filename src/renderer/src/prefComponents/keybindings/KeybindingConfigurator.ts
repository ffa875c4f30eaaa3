import type { KeybindingMap } from '#common/channels/keyboard'
import type { CommandId } from '#common/commands'
import { commandDescription } from '../../commands/descriptions'
import { i18n } from '../../i18n'
import { request } from '../../messages'
import { isMac } from '../../util'
import { keyboardMapper } from './keyboard'

export const SHORTCUT_TYPE_DEFAULT = 0
export const SHORTCUT_TYPE_USER = 1

export interface UiKeybinding {
  readonly id: CommandId
  readonly description: string
  /** Empty while the command has no key. */
  readonly accelerator: string
  readonly defaultAccelerator: string
  readonly type: typeof SHORTCUT_TYPE_DEFAULT | typeof SHORTCUT_TYPE_USER
}

function getShortcutDescriptionById(id: string): string {
  return commandDescription(id) || id
}

/**
 * The platform's keybindings and the user's own as one list of rows. Rows and list are replaced, never changed, so an
 * earlier list is all it takes to go back.
 */
export class KeybindingConfigurator {
  keybindingList: readonly UiKeybinding[]
  /** There are edits that the main process has not acknowledged. */
  isDirty = false

  constructor(
    readonly defaultKeybindings: KeybindingMap,
    userKeybindings: KeybindingMap,
  ) {
    this.keybindingList = this.#rows(userKeybindings)
  }

  /** Describes and sorts the rows anew, in the current language. */
  rebuildKeybindingList(): readonly UiKeybinding[] {
    this.keybindingList = this.#rows(this.#userKeybindings())
    return this.keybindingList
  }

  /** False for an unknown command, and for a combination that another one has. Saves nothing. */
  change(id: CommandId, accelerator: string): boolean {
    const index = this.keybindingList.findIndex((row) => row.id === id)
    if (index < 0 || this.getConflicts(id, accelerator).length > 0) return false
    this.keybindingList = this.keybindingList.with(index, this.#row(id, accelerator))
    this.isDirty = true
    return true
  }

  resetAll(): Promise<boolean> {
    this.keybindingList = this.#rows(new Map())
    this.isDirty = true
    return this.save()
  }

  getDefaultAccelerator(id: CommandId): string | undefined {
    return this.defaultKeybindings.get(id)
  }

  /** The other commands that have this combination. */
  getConflicts(id: string, accelerator: string): UiKeybinding[] {
    if (!accelerator) return []
    return this.keybindingList.filter((row) => row.id !== id && isSameKey(row.accelerator, accelerator))
  }

  async save(): Promise<boolean> {
    if (this.isDirty && (await request('lv::keybinding-save-user-keybindings', this.#userKeybindings()))) {
      this.isDirty = false
    }
    return !this.isDirty
  }

  #userKeybindings(): KeybindingMap {
    const chosen = this.keybindingList.filter(({ type }) => type === SHORTCUT_TYPE_USER)
    return new Map(chosen.map(({ id, accelerator }) => [id, accelerator]))
  }

  #rows(userKeybindings: KeybindingMap): UiKeybinding[] {
    const { compare } = new Intl.Collator(i18n.locale, { numeric: true })
    // The commands under "lv." are those of the application menu that only macOS has.
    return [...this.defaultKeybindings]
      .filter(([id]) => isMac || !id.startsWith('lv.'))
      .map(([id, accelerator]) => this.#row(id, userKeybindings.get(id) ?? accelerator))
      .sort((a, b) => compare(a.description, b.description))
  }

  #row(id: CommandId, accelerator: string): UiKeybinding {
    const defaultAccelerator = this.getDefaultAccelerator(id) ?? ''
    const isDefault = isSameKey(defaultAccelerator, accelerator)
    return {
      id,
      description: getShortcutDescriptionById(id),
      accelerator: isDefault ? defaultAccelerator : accelerator,
      defaultAccelerator,
      type: isDefault ? SHORTCUT_TYPE_DEFAULT : SHORTCUT_TYPE_USER,
    }
  }
}

function isSameKey(a: string, b: string): boolean {
  return a && b ? keyboardMapper.isEqualAccelerator(a, b) : a === b
}
