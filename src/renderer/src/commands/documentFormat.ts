/*
 * Lets the palette change the encoding, the line ending and the trailing newlines of the current
 * document. Each `run` reads the current file at that moment, builds the rows and has `offer` mark
 * the one in use; without a file no row is marked. A choice is only announced on the bus, and
 * nothing here changes the document itself.
 */
import type { PaletteId } from '#common/commands'
import { ENCODING_NAME_MAP, getEncodingName } from '#common/encoding'
import { emitter } from '../bus'
import type { IFileState } from '../store/editor'
import { ListCommand } from './listCommand'
import type { PaletteCommand } from './paletteCommand'

/** Chooses one of the ways in which the current document is written to its file. */
abstract class FormatCommand extends ListCommand {
  constructor(
    id: PaletteId,
    protected readonly editor: { readonly currentFile: IFileState | null },
  ) {
    super(id, 'selectOption')
  }

  /** Marks and preselects the row at `current`; none for -1. */
  protected offer(rows: readonly PaletteCommand[], current: number): void {
    // The marked row is a copy, so the constant tables keep their plain descriptions from one run
    // to the next.
    this.subcommandSelectedIndex = current
    this.subcommands = rows.map((row, index) =>
      index === current ? { ...row, description: `${row.description} - current` } : row,
    )
  }
}

const BOM_SUFFIX = '-bom'

export class FileEncodingCommand extends FormatCommand {
  constructor(editor: FormatCommand['editor']) {
    super('file.change-encoding', editor)
  }

  async run(): Promise<void> {
    const rows = Object.entries(ENCODING_NAME_MAP).map(([id, description]) => ({ id, description }))
    const current = this.editor.currentFile?.encoding
    if (!current) return this.offer(rows, -1)
    // The current encoding goes first, and a row with the same id drops out of the rest. With a
    // BOM, `utf8` becomes `utf8-bom`, so a plain `utf8` row stays on offer.
    const id = current.isBom ? `${current.encoding}${BOM_SUFFIX}` : current.encoding
    this.offer([{ id, description: getEncodingName(current) }, ...rows.filter((row) => row.id !== id)], 0)
  }

  executeSubcommand(id: string): void {
    // The suffixed row stands for what the file already has, so choosing it emits nothing.
    if (!id.endsWith(BOM_SUFFIX)) emitter.emit('lv::set-file-encoding', id)
  }
}

/**
 * `run` refers to these rows by position: 0 is CRLF, 1 is LF.
 */
const LINE_ENDINGS = [
  { id: 'file.line-ending-crlf', description: 'Carriage return and line feed (CRLF)', value: 'crlf' },
  { id: 'file.line-ending-lf', description: 'Line feed (LF)', value: 'lf' },
] as const

export class LineEndingCommand extends FormatCommand {
  constructor(editor: FormatCommand['editor']) {
    super('file.line-ending', editor)
  }

  async run(): Promise<void> {
    const { currentFile } = this.editor
    const current = currentFile?.lineEnding === 'crlf' ? 0 : 1
    this.offer(LINE_ENDINGS, currentFile ? current : -1)
  }

  executeSubcommand(_id: string, lineEnding: 'crlf' | 'lf'): void {
    emitter.emit('lv::set-line-ending', lineEnding)
  }
}

/**
 * The order matters: modes 0 and 1 are their own index, and `Math.min(3, 2)` puts mode 3 on the
 * last row.
 */
const TRAILING_NEWLINES = [
  { id: 'file.trailing-newline-trim', description: 'Trim all trailing newlines', value: 0 },
  { id: 'file.trailing-newline-single', description: 'Ensure single newline', value: 1 },
  { id: 'file.trailing-newline-disabled', description: 'Disabled', value: 3 },
] as const

export class TrailingNewlineCommand extends FormatCommand {
  constructor(editor: FormatCommand['editor']) {
    super('file.trailing-newline', editor)
  }

  async run(): Promise<void> {
    const mode = this.editor.currentFile?.trimTrailingNewline
    // Mode 2, which keeps what the file had, has no row of its own.
    this.offer(TRAILING_NEWLINES, mode === undefined ? -1 : Math.min(mode, 2))
  }

  executeSubcommand(_id: string, mode: 0 | 1 | 3): void {
    emitter.emit('lv::set-final-newline', mode)
  }
}
