/** An entry of the command palette, at its root or inside another command. */
export interface PaletteCommand {
  readonly id: string
  description?: string
  /** Of the input, while this command is shown. */
  readonly placeholder?: string
  /** Hover text. */
  readonly title?: string
  /** Dimmed text behind the description. */
  readonly detail?: string
  /** A header stands where the group changes. */
  readonly group?: string
  /** Key caps; the command centre sets them. */
  shortcut?: readonly string[]
  readonly removable?: boolean
  readonly value?: unknown
  readonly isDirectory?: boolean
  /** Shown when nothing is listed and nothing is typed. */
  readonly noResultsText?: string
  readonly subcommands?: readonly PaletteCommand[]
  /** -1 for none. */
  readonly subcommandSelectedIndex?: number
  /** Prepares `subcommands` before the command is shown. When it rejects, the palette does not open. */
  run?(): Promise<void>
  /** Takes the place of the palette's own filter. A query that a newer one superseded rejects without a reason. */
  search?(query: string): Promise<readonly PaletteCommand[]>
  execute?(): unknown
  /** One of this command's rows was chosen. */
  executeSubcommand?(id: string, value: unknown): unknown
  removeItem?(id: string): void
  /** The palette no longer shows this command. */
  unload?(): void
}

export class RootCommand implements PaletteCommand {
  readonly id = '#'
  readonly description = '#'
  readonly subcommandSelectedIndex = -1

  constructor(public subcommands: readonly PaletteCommand[] = []) {}

  sort(): void {
    this.subcommands = this.subcommands.toSorted((a, b) =>
      (a.description ?? '').localeCompare(b.description ?? ''),
    )
  }

  async run(): Promise<void> {
    this.sort()
  }

  async execute(): Promise<never> {
    throw new Error('Root command.')
  }
}
