/*
 * Connects the commands for files, folders and windows with the system's dialogs, and passes on
 * what was chosen as events on `mainEvents`. A command receives its window as the first value and
 * a page's request brings the sender's window, so both share the same functions. A path of unknown
 * kind goes through `openFileOrFolder`, which looks at the disk before it decides on the event.
 */
import { errorMessage } from '@quirelle/primitives'
import type { Desktop, DesktopWindow, Page } from 'shell'
import { COMMANDS } from '#common/commands'
import type { ExportFormat } from '#common/exports'
import { MARKDOWN_EXTENSIONS } from '#common/filesystem/paths'
import { mainEvents } from '../events'
import { disk } from '../filesystem'
import { t } from '../i18n'
import { log } from '../utils/logger'
import type { CommandManager } from './commandManager'

/** Renaming and moving the documents of the window whose page sent a command. */
export interface ManagedFileActions {
  rename(documentId: string, path: string): Promise<void>
  move(documentId: string): Promise<void>
}

/**
 * With null for a sender, the request to rename or move is answered with undefined and nothing
 * happens.
 */
export type ManagedFileActionsOf = (sender: Page) => ManagedFileActions | null

/** Commands that open and close, and the same requests when a page makes them for its own window. */
export function loadFileCommands(
  commands: CommandManager,
  desktop: Desktop,
  managedActions: ManagedFileActionsOf,
  lastFolder: () => string | undefined,
): void {
  const { messages } = desktop
  // Ids of the windows whose dialog for adding a folder is open. It keeps a second request from
  // opening another dialog over the first.
  const windowsChoosingFolder = new Set<number>()

  const newEditorWindow = () => mainEvents.emit('app-create-editor-window')

  const openFile = async (window?: DesktopWindow) => {
    // A command can be run while there is no window, and the dialog needs one to belong to.
    if (!window) return
    const paths = await desktop.dialogs.showOpen(window, {
      choose: 'files',
      filters: [{ name: 'Markdown document', extensions: MARKDOWN_EXTENSIONS }],
      ...startingIn(lastFolder()),
    })
    if (paths.length > 0) mainEvents.emit('app-open-files-by-id', window.id, paths)
  }

  const openFolder = async (window?: DesktopWindow) => {
    if (!window) return
    // A cancelled dialog gives an empty list, which leaves `folder` undefined.
    const [folder] = await desktop.dialogs.showOpen(window, { choose: 'folder', canCreateFolder: true })
    if (folder) await openFileOrFolder(window, folder)
  }

  const addFolder = async (window?: DesktopWindow) => {
    if (!window || windowsChoosingFolder.has(window.id)) return
    const title = t('commands.file.addFolder')
    // Must come before the first await: a request that arrives while the dialog is open has to
    // find the id here.
    windowsChoosingFolder.add(window.id)
    try {
      const [folder] = await desktop.dialogs.showOpen(window, {
        title,
        choose: 'folder',
        canCreateFolder: true,
      })
      // The window may have been closed while the dialog was open, and its id would then lead to
      // nothing.
      if (folder && !window.isDestroyed) mainEvents.emit('app-add-directory-by-id', window.id, folder)
    } catch (error) {
      log.error('Unable to choose a project folder:', error)
      window.page.push('lv::show-notification', { title, type: 'error', message: errorMessage(error) })
    } finally {
      // Runs after a choice, a cancel and an error alike. If the id stayed, this window could not
      // add a folder again.
      windowsChoosingFolder.delete(window.id)
    }
  }

  const closeWindow = (window?: DesktopWindow) => window?.close()

  commands.add(COMMANDS.FILE_NEW_FILE, newEditorWindow)
  commands.add(COMMANDS.FILE_OPEN_FILE, openFile)
  commands.add(COMMANDS.FILE_OPEN_FOLDER, openFolder)
  commands.add(COMMANDS.FILE_ADD_FOLDER, addFolder)
  commands.add(COMMANDS.FILE_EXPORT_FILE, (window: DesktopWindow | undefined, type: ExportFormat) =>
    window?.page.push('lv::show-export-dialog', type),
  )
  commands.add(COMMANDS.FILE_CLOSE_WINDOW, closeWindow)
  commands.add(COMMANDS.FILE_QUIT, () => desktop.quit())

  messages.on('lv::cmd-open-file', ({ window }) => openFile(window))
  messages.on('lv::cmd-open-folder', ({ window }) => openFolder(window))
  messages.on('lv::cmd-add-folder', ({ window }) => addFolder(window))
  messages.on('lv::cmd-new-editor-window', newEditorWindow)
  messages.on('lv::cmd-close-window', ({ window }) => closeWindow(window))
  // The actions are looked up for each request by the sending page, so a document is renamed or
  // moved on behalf of its own window.
  messages.handle('lv::rename', (page, { id, newPathname }) => managedActions(page)?.rename(id, newPathname))
  messages.handle('lv::response-file-move-to', (page, { id }) => managedActions(page)?.move(id))
}

/** The first time, a dialog begins where it sees fit. */
export const startingIn = (defaultPath: string | undefined): { defaultPath?: string } =>
  defaultPath ? { defaultPath } : {}

/** Opens what the path leads to: a file as a tab of the window, a folder as its project. */
export async function openFileOrFolder(
  window: DesktopWindow,
  pathname: string,
  options: { anchor?: string; readOnly?: boolean } = {},
): Promise<void> {
  // Started but not yet awaited, because `holdKeys` needs the pending promise. Awaiting first
  // would let keys through while the disk is being read.
  const search = find(pathname)
  // What is typed next belongs in the file.
  window.page.holdKeys(search)
  const { path, kind } = await search
  // Anchor and read-only mode go along for a file only; a folder drops them. A path that is
  // neither is logged, and no event is sent.
  if (kind === 'file') mainEvents.emit('app-open-file-by-id', window.id, path, options)
  else if (kind === 'folder') mainEvents.emit('app-open-directory-by-id', window.id, path)
  else log.error(`[ERROR] Cannot open unknown file: "${path}"`)
}

/**
 * Resolves the path before testing it, so the event carries the resolved path and not the one that
 * was given. A missing path ends with the kind null.
 */
async function find(pathname: string): Promise<{ path: string; kind: 'file' | 'folder' | null }> {
  const path = await disk.normalizeAndResolvePath(pathname)
  if (await disk.isFile2(path)) return { path, kind: 'file' }
  return { path, kind: (await disk.isDirectory2(path)) ? 'folder' : null }
}
