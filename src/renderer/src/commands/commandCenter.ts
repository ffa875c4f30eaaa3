import { defineStore } from 'pinia'
import { shallowReactive, shallowRef } from 'vue'
import { isReadingCommandAllowed, type PaletteId } from '#common/commands'
import { subscribe } from '../bus'
import { log } from '../log'
import { send } from '../messages'
import { useEditorStore } from '../store/editor'
import { isMac } from '../util'
import { acceleratorToTokens } from '../util/accelerator'
import { describe, getCommandsWithDescriptions } from '.'
import { type PaletteCommand, RootCommand } from './paletteCommand'

/** Their code is loaded after the first screen; a shortcut can be quicker than that. */
const REGISTERED_LATER: ReadonlySet<string> = new Set<PaletteId>([
  'file.quick-open',
  'file.quick-open-recent',
  'file.change-encoding',
  'file.line-ending',
  'file.trailing-newline',
  'spellchecker.switch-language',
])

/** The commands of the palette, and the keys that are bound to them. */
export const useCommandCenterStore = defineStore('commandCenter', () => {
  const editor = useEditorStore()
  const rootCommand = shallowReactive(new RootCommand(getCommandsWithDescriptions()))
  /** Accelerators by command id. Replaced as a whole. */
  const activeKeybindings = shallowRef<Readonly<Record<string, string>>>({})
  const registered = new Map<string, PaletteCommand>()
  /** Asked for before they were registered. */
  const awaited = new Set<string>()

  function getAccelerator(id: string): string | undefined {
    return activeKeybindings.value[id]
  }

  function setEntries(entries: readonly PaletteCommand[], changed = entries): void {
    for (const entry of changed)
      entry.shortcut = acceleratorToTokens(String(getAccelerator(entry.id) ?? ''), isMac)
    rootCommand.subcommands = entries
  }

  function UPDATE_KEYBINDINGS(keybindings: Readonly<Record<string, string>>): void {
    activeKeybindings.value = { ...keybindings }
    setEntries([...rootCommand.subcommands])
  }

  /** Takes the place of the entry with the same id, or goes to the end. */
  function REGISTER_COMMAND(command: PaletteCommand): void {
    registered.set(command.id, command)
    const entries = rootCommand.subcommands
    const index = entries.findIndex(({ id }) => id === command.id)
    setEntries(index < 0 ? [...entries, command] : entries.with(index, command), [command])
    if (awaited.delete(command.id)) executeCommand(command.id)
  }

  function SORT_COMMANDS(): void {
    rootCommand.sort()
  }

  function describeCommands(): void {
    const table = getCommandsWithDescriptions().filter(({ id }) => !registered.has(id))
    setEntries([...table, ...[...registered.values()].map(describe)])
  }

  /** Throws for an id that is no entry of the root. */
  function executeCommand(id: string): void {
    if (editor.currentFile?.readOnly && !isReadingCommandAllowed(id)) return
    const command = rootCommand.subcommands.find((entry) => entry.id === id)
    if (command) command.execute?.()
    else if (REGISTERED_LATER.has(id)) awaited.add(id)
    else {
      const message = `Cannot execute command "${id}" because it's missing.`
      log.error(message)
      throw new Error(message)
    }
  }

  return {
    rootCommand,
    activeKeybindings,
    getAccelerator,
    executeCommand,
    UPDATE_KEYBINDINGS,
    REGISTER_COMMAND,
    SORT_COMMANDS,

    LISTEN_COMMAND_CENTER_BUS() {
      subscribe('lv::keybindings-response', UPDATE_KEYBINDINGS)
      send('lv::request-keybindings')
      subscribe('language-changed', () => {
        describeCommands()
        SORT_COMMANDS()
      })
      subscribe('cmd::sort-commands', SORT_COMMANDS)
      subscribe('cmd::register-command', REGISTER_COMMAND)
      subscribe('cmd::execute', executeCommand)
      subscribe('lv::execute-command-by-id', executeCommand)
      // Sorting takes a moment, which the first screen should not wait for.
      describeCommands()
    },
  }
})
