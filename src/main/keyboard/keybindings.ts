/*
 * Holds the key of each command and keeps the user's changes in a JSON file. Loading lays the
 * file's entries over the platform's defaults and takes a key away from the command that had it. A
 * change is first merged with what the file holds now, then saved, and only after that loaded
 * again and registered in the given windows. An empty string means that a command has no key, a
 * missing user entry that its default applies. One flag remembers that the file was not accepted;
 * such a file is copied aside instead of merged.
 */
import { copyFileSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { join } from 'node:path'
import type { Desktop, DesktopWindow } from 'shell'
import type { KeybindingMap } from '#common/channels/keyboard'
import type { CommandId } from '#common/commands'
import { isValidAccelerator } from '#common/keyboard/accelerator'
import type { KeyboardMapper } from '#common/keyboard/keyboardMapper'
import type { CommandManager } from '../commands/commandManager'
import { replaceFile } from '../diskProgram/replaceFile'
import { QUIRELLE_SAFE_MODE } from '../utils/flags'
import { log } from '../utils/logger'
import { defaultKeybindings } from './defaultKeybindings'
import type { WindowShortcuts } from './windowShortcuts'

/** The content of the file when it is opened for the first time. */
const EMPTY_FILE = '{\n\n\n}\n'

/** Which key runs which command: the platform's table with the user's own entries laid over it. */
export class Keybindings {
  keys: KeybindingMap
  #userKeybindings: KeybindingMap = new Map()
  readonly #defaults: KeybindingMap
  readonly #configPath: string
  /** What stands in the file was not taken over; it is kept when new keybindings replace it. */
  #isFileRefused = QUIRELLE_SAFE_MODE

  constructor(
    private readonly desktop: Pick<Desktop, 'system'>,
    private readonly commands: CommandManager,
    private readonly shortcuts: WindowShortcuts,
    private readonly mapper: KeyboardMapper,
    userDataPath: string,
  ) {
    this.#configPath = join(userDataPath, 'keybindings.json')
    this.#defaults = defaultKeybindings(mapper.platform)
    this.keys = this.#defaults
    this.#load()
  }

  get isFileDamaged(): boolean {
    // In safe mode the file is merely unread, which says nothing about its content.
    return this.#isFileRefused && !QUIRELLE_SAFE_MODE
  }

  getAccelerator(commandId: CommandId): string | null {
    return this.keys.get(commandId) || null
  }

  getDefaultKeybindings(): KeybindingMap {
    return this.#defaults
  }

  getUserKeybindings(): KeybindingMap {
    return this.#userKeybindings
  }

  async setUserKeybindings(
    keybindings: KeybindingMap,
    windows: readonly DesktopWindow[] = [],
  ): Promise<boolean> {
    const merged = this.#withEditsOfFile(keybindings)
    if (!(await this.#save(merged))) return false
    // Set here because loading leaves this map alone when the file has no entries, as after the
    // last one was removed.
    this.#userKeybindings = merged
    const previous = this.keys
    // Loading builds on the current table. Without this reset a key whose entry has been removed
    // would stay in force.
    this.keys = this.#defaults
    this.#load()
    for (const window of windows) {
      if (window.isDestroyed) continue
      // Unregistering goes by key, so it has to come before the new registration; afterwards it
      // would also remove new shortcuts on the same keys.
      for (const accelerator of previous.values()) {
        if (accelerator.length > 1) this.shortcuts.unregister(window, accelerator)
      }
      this.registerEditorKeyHandlers(window)
    }
    return true
  }

  openConfigInFileManager(): void {
    // The text is valid JSON without entries, so it loads as no changes and not as a damaged file.
    if (!existsSync(this.#configPath)) writeFileSync(this.#configPath, EMPTY_FILE)
    this.desktop.system.openPath(this.#configPath).catch((error) => log.error(error))
  }

  registerAccelerator(
    window: DesktopWindow,
    accelerator: string,
    callback: (window: DesktopWindow) => void,
  ): void {
    if (!accelerator) throw new Error(`addKeyHandler: invalid arguments (accelerator="${accelerator}").`)
    this.shortcuts.register(window, accelerator, () => callback(window))
  }

  /** A key without modifier stays typing, whatever the file says. */
  registerEditorKeyHandlers(window: DesktopWindow): void {
    for (const [id, accelerator] of this.keys) {
      // An empty entry is passed over here too; registering it would throw.
      if (accelerator.length <= 1) continue
      this.registerAccelerator(window, accelerator, () => this.commands.execute(id, window))
    }
  }

  #load(): void {
    if (QUIRELLE_SAFE_MODE || !existsSync(this.#configPath)) return
    const entries = this.#readEntries()
    // Only null counts as refused; a readable file without entries is accepted.
    this.#isFileRefused = entries === null
    if (!entries || entries.size === 0) return
    // A copy, since the table is the defaults map itself at this point.
    const keys = new Map(this.keys)
    // Runs over a snapshot, because the loop adds entries to the same map.
    for (const [id, accelerator] of [...entries]) {
      // With `{"format.inline-code":"Ctrl+S"}` on Linux, saving holds that key by default. It
      // loses it in the table and gets an empty user entry, unless the file has an entry for it. A
      // command given the key it already has finds itself here and is set again below.
      const taken = accelerator && this.#commandOf(accelerator, keys)
      if (taken) {
        keys.set(taken, '')
        if (!entries.has(taken)) entries.set(taken, '')
      }
      keys.set(id, accelerator)
    }
    this.keys = keys
    this.#userKeybindings = entries
  }

  /** The file's entries for known commands; null when the whole file cannot be taken over. */
  #readEntries(): Map<CommandId, string> | null {
    let content: unknown
    try {
      content = JSON.parse(readFileSync(this.#configPath, 'utf8'))
    } catch {
      content = null
    }
    if (typeof content !== 'object' || content === null) {
      log.warn('Invalid keybinding configuration: failed to load or parse file.')
      return null
    }
    const entries = new Map<CommandId, string>()
    for (const [id, accelerator] of Object.entries(content)) {
      if (!this.#isBindable(id) || typeof accelerator !== 'string') continue
      if (accelerator && !isValidAccelerator(accelerator, this.mapper.platform)) {
        log.error(`[WARNING] "${accelerator}" is not a valid accelerator.`)
        continue
      }
      // Empty entries may repeat. Of the others, two that the mapper holds equal refuse the whole
      // file, not just the second.
      const other = accelerator && this.#commandOf(accelerator, entries)
      if (other) {
        const message = `Invalid keybindings.json configuration: Duplicate value for "${other}" and "${id}"!`
        console.log(message)
        log.error(message)
        return null
      }
      entries.set(id, accelerator)
    }
    return entries
  }

  /** What has changed since the file was read, laid over what somebody has written into it meanwhile. */
  #withEditsOfFile(keybindings: KeybindingMap): KeybindingMap {
    const inFile = this.#isFileRefused || !existsSync(this.#configPath) ? null : this.#readEntries()
    if (!inFile) return new Map(keybindings)
    // Both maps are walked, as an entry that the caller removed is found only in the old one.
    for (const id of new Set([...this.#userKeybindings.keys(), ...keybindings.keys()])) {
      const accelerator = keybindings.get(id)
      // Not changed by the caller, so whatever the file says now stands.
      if (accelerator === this.#userKeybindings.get(id)) continue
      const taken = accelerator && this.#commandOf(accelerator, inFile)
      if (taken) inFile.set(taken, '')
      // Undefined gives the command its default back, which an empty string would not.
      if (accelerator === undefined) inFile.delete(id)
      else inFile.set(id, accelerator)
    }
    return inFile
  }

  #isBindable(id: string): id is CommandId {
    // The defaults serve as the list of bindable commands, so a command must stand there even if
    // it has no key.
    const known: ReadonlyMap<string, string> = this.#defaults
    return known.has(id)
  }

  #commandOf(accelerator: string, keys: KeybindingMap): CommandId | undefined {
    for (const [id, other] of keys) {
      if (other && this.mapper.isEqualAccelerator(other, accelerator)) return id
    }
    return undefined
  }

  async #save(keybindings: KeybindingMap): Promise<boolean> {
    try {
      // Copied before the replacement, which would destroy what the user wrote. A failing copy
      // ends in the catch, with the file as it was.
      if (this.#isFileRefused && existsSync(this.#configPath)) {
        copyFileSync(this.#configPath, `${this.#configPath}.old`)
      }
      // People keep their settings elsewhere and link to them.
      const openedFile = await realpath(this.#configPath).catch(() => undefined)
      await replaceFile(this.#configPath, JSON.stringify(Object.fromEntries(keybindings), null, 2), {
        openedFile,
      })
      // Cleared only after a successful write. Left set, the flag would make the next save
      // overwrite the `.old` copy with this new content.
      this.#isFileRefused = false
      return true
    } catch (error) {
      log.error('The keybindings could not be written:', error)
      return false
    }
  }
}
