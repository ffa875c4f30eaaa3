/*
 * Turns open requests from application events and page messages into tabs, folders or windows.
 * File requests meet in `openFiles`, which waits for the paths, runs the opening through the
 * window manager's `openings` and holds the window's keys meanwhile. Folder requests meet in
 * `openFolder`. Preferences decide between the asking window and a new one.
 */
import type { OptionsByPath } from '../applicationState/startup/pathRequest'
import { mainEvents } from '../events'
import { disk, locateAtOnce } from '../filesystem'
import { refusalOf } from '../filesystem/refusal'
import type { Accessor } from './accessor'
import type { CreateEditorWindow } from './openPaths'

/** What menus, dialogs and pages want to open, beside or instead of what their window shows. */
export function registerOpenRequests(
  { desktop, preferences, sessionHost, windowManager }: Accessor,
  createWindow: CreateEditorWindow,
): void {
  const openFiles = async (windowId: number, found: Promise<string[]>, fileOptions: OptionsByPath = {}) => {
    // `openings.run` is reached only when the paths are known, so a slow search on disk does not
    // take place inside it.
    const opened = found.then((files) =>
      windowManager.openings.run(() => openInTurn(windowId, files, fileOptions)),
    )
    // What is typed next belongs in the first file.
    windowManager.getEditor(windowId)?.nativeWindow?.page.holdKeys(opened)
    await opened
  }
  const openInTurn = async (windowId: number, files: readonly string[], fileOptions: OptionsByPath) => {
    if (preferences.getItem('openFilesInNewWindow')) {
      // Files that are open already are shown where they are; the rest share one new window. Of
      // three files with one open, the other two go there together.
      const closed = await windowManager.showOpenFiles(files, fileOptions)
      if (closed.length > 0) createWindow({ files: closed, fileOptions })
      return
    }
    // Looked up only now, since the window may have closed while the files were being found; then
    // nothing is opened.
    const editor = windowManager.getEditor(windowId)
    if (editor) await windowManager.openFiles(editor, files, fileOptions)
  }
  const openFolder = (windowId: number, path: string, inSameWindow = false) => {
    const editor = windowManager.getEditor(windowId)
    // `inSameWindow` overrides the preference. If the window is gone, the folder gets a new one.
    if (editor && (inSameWindow || !preferences.getItem('openFolderInNewWindow'))) editor.openFolder(path)
    else createWindow({ rootDirectory: path })
  }

  const findFiles = async (paths: readonly string[]) => {
    const files: string[] = []
    // One path after the other, so files and notices keep the order of the request.
    for (const path of paths) {
      let failure: unknown
      const found = await disk.normalizeMarkdownPath(path).catch((error) => {
        failure = error
        return null
      })
      // Covers both a thrown error and a plain empty result; in the latter case `failure` is
      // undefined. The remaining paths are still tried.
      if (!found) sessionHost.notify(await refusalOf(path, failure))
      // Folders are passed over without a notice.
      if (found && !found.isDir) files.push(found.path)
    }
    return files
  }

  // The path is used unchanged as file and as key, so that the options are found under the same
  // name.
  mainEvents.on('app-open-file-by-id', (id, path, options = {}) =>
    openFiles(id, Promise.resolve([path]), { [path]: options }),
  )
  mainEvents.on('app-open-files-by-id', (id, paths) => openFiles(id, findFiles(paths)))
  mainEvents.on('app-open-directory-by-id', openFolder)
  mainEvents.on('app-open-markdown-by-id', (id, markdown) => {
    if (preferences.getItem('openFilesInNewWindow')) createWindow({ markdown: [markdown] })
    else windowManager.getEditor(id)?.openUntitledTab(true, markdown)
  })

  // The window id that a page sends is ignored: the sender's own window is used.
  desktop.messages.on('lv::open-file-by-window-id', (sender, _windowId: unknown, path: string) => {
    const found = locateAtOnce(path).then(({ canonicalPath }) => [canonicalPath])
    return openFiles(sender.window.id, found)
  })
  // `inSameWindow` is left out, so the preference decides here.
  desktop.messages.on('lv::open-directory-by-window-id', (sender, _windowId: unknown, path: string) => {
    openFolder(sender.window.id, path)
  })
}
