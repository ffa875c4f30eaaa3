/*
 * Serves as the base of commands that show a list of their own in the palette. `execute` only asks
 * for the palette to be shown; `run` fills the rows, and `unload` drops them again.
 */
import type { PaletteId } from '#common/commands'
import type { KeyIn } from '#common/i18n'
import { emitter } from '../bus'
import { t } from '../i18n'
import { commandDescription } from './descriptions'
import type { PaletteCommand } from './paletteCommand'

/** A command that opens the palette on itself. Its rows live from `run` until the palette unloads it. */
export abstract class ListCommand implements PaletteCommand {
  /**
   * Not readonly, since a change of language writes a new text here; the placeholder is looked up
   * on each read instead.
   */
  description: string
  subcommands: readonly PaletteCommand[] = []
  subcommandSelectedIndex = -1
  readonly #placeholder: KeyIn<'commandPalette.placeholders'>

  constructor(
    readonly id: PaletteId,
    placeholder: KeyIn<'commandPalette.placeholders'>,
  ) {
    this.description = commandDescription(id)
    this.#placeholder = placeholder
  }

  get placeholder(): string {
    return t(`commandPalette.placeholders.${this.#placeholder}`)
  }

  abstract run(): Promise<void>

  execute(): void {
    emitter.emit('show-command-palette', this)
  }

  unload(): void {
    this.subcommands = []
  }
}
