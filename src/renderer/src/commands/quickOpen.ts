import { foldCase, type MessageKey } from '#common/i18n'
import { t } from '../i18n'
import { request, send } from '../messages'
import { FileSearcher } from '../node/ripgrepSearcher'
import { notification } from '../notification'
import { delay } from '../util'
import { ListCommand } from './listCommand'
import type { PaletteCommand } from './paletteCommand'

/** The folders are searched once the typing pauses for this long. */
const SEARCH_DELAY_MS = 300
const FILE_RESULT_LIMIT = 30
/** A search reports files in any order, so the best of these are shown. */
const MOST_FOUND = 1000

interface Documents {
  readonly tabs: readonly { readonly pathname: string }[]
}

interface Folders {
  readonly availableRoots: readonly { readonly pathname: string }[]
  FILE_LABEL(pathname: string): string
}

/** A command whose rows are paths, some of them from the list of recently used documents. */
abstract class PathCommand extends ListCommand {
  get noResultsText(): string {
    return t('commandPalette.noRecentFiles')
  }

  removeItem(id: string): void {
    this.subcommands = this.subcommands.filter((row) => row.id !== id)
    send('lv::remove-recently-used-document', id)
  }
}

const recentDocuments = () => request('lv::get-recently-used-documents').catch(() => [])

/** Finds a document by its name: among the recent ones, the tabs, and the files in the window's folders. */
export class QuickOpenCommand extends PathCommand {
  readonly #editor: Documents
  readonly #project: Folders
  #recentFiles = new Set<string>()
  /** Changes with each query, so that the results of an earlier one are dropped. */
  #sequence = 0
  #pendingStep: { cancel(): void } | null = null

  constructor(editor: Documents, project: Folders) {
    super('file.quick-open', 'searchFileToOpen')
    this.#editor = editor
    this.#project = project
  }

  async run(): Promise<void> {
    const files = (await recentDocuments()).filter(({ isDirectory }) => !isDirectory)
    this.#recentFiles = new Set(files.map(({ pathname }) => pathname))
    if (files.length + this.#editor.tabs.length + this.#project.availableRoots.length === 0)
      throw new Error('There is no folder, tab or recent file to search.')
    this.subcommands = this.#knownRows('')
  }

  async search(query: string): Promise<readonly PaletteCommand[]> {
    const sequence = this.#supersede()
    if (!query) return this.#knownRows('')
    await this.#await(delay(SEARCH_DELAY_MS))
    const rows = await this.#doSearch(query, () => sequence === this.#sequence)
    return sequence === this.#sequence ? rows : Promise.reject()
  }

  executeSubcommand(id: string): void {
    send('lv::open-file-by-window-id', window.quirelle.env.windowId, id)
  }

  override removeItem(id: string): void {
    this.#recentFiles.delete(id)
    super.removeItem(id)
  }

  override unload(): void {
    this.#supersede()
    this.#recentFiles.clear()
    super.unload()
  }

  #supersede(): number {
    this.#pendingStep?.cancel()
    this.#pendingStep = null
    return ++this.#sequence
  }

  async #await(step: Promise<void> & { cancel(): void }): Promise<void> {
    this.#pendingStep = step
    try {
      await step
    } finally {
      if (this.#pendingStep === step) this.#pendingStep = null
    }
  }

  #row(pathname: string, groupKey: MessageKey): PaletteCommand {
    return {
      id: pathname,
      title: pathname,
      description: this.#project.FILE_LABEL(pathname),
      group: t(groupKey),
      removable: this.#recentFiles.has(pathname),
    }
  }

  /** The recent files and the tabs that match; those that match by their name come first. */
  #knownRows(query: string): PaletteCommand[] {
    const matches = matcherOf(query)
    const tabs = this.#editor.tabs.map(({ pathname }) => pathname).filter(Boolean)
    const found = [...this.#recentFiles, ...tabs].filter(matches)
    const byName = /[/\\]/.test(query) ? [] : found.filter((pathname) => matches(path.basename(pathname)))
    return [...new Set([...byName, ...found])].map((pathname) =>
      this.#row(pathname, 'commandPalette.recentlyOpened'),
    )
  }

  async #doSearch(query: string, isCurrent: () => boolean): Promise<PaletteCommand[]> {
    const rows = this.#knownRows(query)
    const folders = this.#project.availableRoots.map(({ pathname }) => pathname)
    if (folders.length === 0 || !isCurrent()) return rows
    const found: string[] = []
    const search = FileSearcher.search(folders, '', {
      inclusions: inclusionsOf(query),
      didMatch: (pathname) => found.push(pathname),
      didSearchPaths: (count) => count > MOST_FOUND && search.cancel(),
    })
    let failure: unknown = null
    try {
      await this.#await(search)
    } catch (error) {
      failure = error
    }
    if (!isCurrent()) return []
    const known = new Set(rows.map(({ id }) => id))
    const others = inOrderOfNames(query, found).filter((pathname) => !known.has(pathname))
    for (const pathname of others.slice(0, FILE_RESULT_LIMIT))
      rows.push(this.#row(pathname, 'commandPalette.fileResults'))
    if (failure && rows.length === 0) throw failure
    if (failure) this.#notify('warning', t('sideBar.search.partialSearch'))
    else if (others.length > FILE_RESULT_LIMIT)
      this.#notify('info', t('search.searchLimited', { count: FILE_RESULT_LIMIT }))
    return rows
  }

  #notify(type: 'info' | 'warning', message: string): void {
    void notification.notify({ title: this.description, type, message })
  }
}

/**
 * "*" stands for any text, and braces repeat; a query that is no valid pattern is plain text.
 */
function matcherOf(query: string): (text: string) => boolean {
  try {
    const pattern = new RegExp(
      foldCase(query)
        .replace(/[[\]\\^$.|?+()/]/g, '\\$&')
        .replace(/\*+/g, '.*'),
      'i',
    )
    return (text) => pattern.test(foldCase(text))
  } catch {
    return (text) => foldCase(text).includes(foldCase(query))
  }
}

/** First the names that begin with the query, so that the one that is no longer than it is the very first. */
function inOrderOfNames(query: string, paths: readonly string[]): string[] {
  const names = paths.map((pathname) => {
    const name = path.basename(pathname, path.extname(pathname))
    return { pathname, name, isLater: !foldCase(name).startsWith(foldCase(query)) }
  })
  const { compare } = new Intl.Collator(undefined, { numeric: true })
  return names
    .sort(
      (a, b) =>
        Number(a.isLater) - Number(b.isLater) || compare(a.name, b.name) || compare(a.pathname, b.pathname),
    )
    .map(({ pathname }) => pathname)
}

/** The main process takes them literally, but for "*": nothing is escaped. */
function inclusionsOf(query: string): string[] {
  if (fileUtils.hasMarkdownExtension(query)) return [`*${query}`]
  return fileUtils.MARKDOWN_INCLUSIONS.map((glob) => `*${query}${glob}`)
}

/** Lists the recently used folders and files. */
export class QuickOpenRecentCommand extends PathCommand {
  constructor() {
    super('file.quick-open-recent', 'searchRecentFilesAndFolders')
  }

  async run(): Promise<void> {
    const documents = await recentDocuments()
    this.subcommands = documents
      .toSorted((a, b) => Number(b.isDirectory) - Number(a.isDirectory))
      .map(({ pathname, isDirectory }) => ({
        id: pathname,
        title: pathname,
        description: path.basename(pathname) || pathname,
        detail: path.dirname(pathname),
        group: t(isDirectory ? 'commandPalette.folders' : 'commandPalette.files'),
        removable: true,
        isDirectory,
        value: isDirectory,
      }))
    this.subcommandSelectedIndex = documents.length > 0 ? 0 : -1
  }

  async search(query: string): Promise<readonly PaletteCommand[]> {
    const wanted = foldCase(query.trim())
    return this.subcommands.filter(({ id }) => foldCase(id).includes(wanted))
  }

  executeSubcommand(id: string, isDirectory: boolean): void {
    const { windowId } = window.quirelle.env
    send(isDirectory ? 'lv::open-directory-by-window-id' : 'lv::open-file-by-window-id', windowId, id)
  }
}
