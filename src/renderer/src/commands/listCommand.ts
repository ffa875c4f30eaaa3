import type { PaletteId } from '#common/commands'
import { emitter } from '../bus'
import { t } from '../i18n'
import { commandDescription } from './descriptions'
import type { PaletteCommand } from './paletteCommand'

/** A command that opens the palette on itself. Its rows live from `run` until the palette unloads it. */
export abstract class ListCommand implements PaletteCommand {
  description: string
  subcommands: readonly PaletteCommand[] = []
  subcommandSelectedIndex = -1
  readonly #placeholderKey: string

  constructor(
    readonly id: PaletteId,
    placeholder: 'selectOption' | 'selectLanguage' | 'searchFileToOpen' | 'searchRecentFilesAndFolders',
  ) {
    this.description = commandDescription(id)
    this.#placeholderKey = `commandPalette.placeholders.${placeholder}`
  }

  get placeholder(): string {
    return t(this.#placeholderKey)
  }

  abstract run(): Promise<void>

  execute(): void {
    emitter.emit('show-command-palette', this)
  }

  unload(): void {
    this.subcommands = []
  }
}
