/*
 * Connects the messages of pages to the window manager. A handler finds its editor or window
 * through the sender, so a page names no window itself, and most requests come to nothing or
 * answer false when the sender has no editor. Opening a file is the longest path: it may end in
 * another window or in a tab of the sender's own.
 */
import type { Messages, Page } from 'shell'
import type { OpenFileOptions } from '#common/applicationState/protocol'
import { locateAtOnce } from '../filesystem'
import { log } from '../utils/logger'
import type { WindowManager } from './windowManager'

/** What pages ask for their own window. The window is the one whose page sent the message. */
export function registerWindowRequests(messages: Messages, windows: WindowManager): void {
  messages.on('lv::open-file', (sender, path: string, options: OpenFileOptions = {}) => {
    const found = windows.openings.run(() => openFile(sender, path, options))
    // What is typed next belongs in the file. `openTab` holds it only when no other window has the file.
    if (options.requestId === undefined) sender.holdKeys(found)
  })
  // Nothing waits for the tab here, so the promise given to `holdKeys` can settle before `openTab`
  // is done.
  const openFile = async (sender: Page, path: string, options: OpenFileOptions) => {
    const editor = windows.getEditorForPage(sender)
    if (!editor) return log.error(`Cannot find window id "${sender.window.id}" to open file.`)
    const { requestId, preview: _, ...others } = options
    const forAnyWindow = { ...others, isFromSideBar: requestId !== undefined }
    // The sender's own editor is asked first: a file that it has already goes to its `openTab` and
    // is never offered to other windows. An empty result means that no path is left to open here.
    const isShownElsewhere =
      !editor.hasOpen(await locateAtOnce(path)) &&
      (await windows.showOpenFiles([path], { [path]: forAnyWindow })).length === 0
    const opened = isShownElsewhere ? Promise.resolve() : editor.openTab(path, options)
    // The side bar is told by its own request id, also when another window shows the file.
    if (requestId !== undefined) void opened.then(() => sender.push('lv::side-bar-open-ended', requestId))
  }
  messages.on('lv::cancel-pending-preview', (sender, requestId: number) => {
    windows.getEditorForPage(sender)?.cancelPendingPreview(requestId)
  })
  messages.on('lv::window-tab-closed', (sender, path: string) => {
    windows.getEditorForPage(sender)?.removeFromOpenedFiles(path)
  })
  messages.on('lv::window-toggle-always-on-top', (sender) => windows.toggleAlwaysOnTop(sender.window))
  messages.handle('lv::read-file-as', async (sender, path: string, encoding: string) => {
    // A page can have only those files read again that its own editor lists as open; for other
    // paths the answer is false.
    const isOpen = windows.getEditorForPage(sender)?.openedFiles.includes(path) ?? false
    return isOpen && windows.watcher.readAs(sender.window, path, encoding)
  })
  messages.handle('lv::project-remove-root', (sender, key: string) => {
    return windows.getEditorForPage(sender)?.removeRoot(key) ?? false
  })
  messages.handle('lv::project-retry-root', (sender, key: string) => {
    return windows.getEditorForPage(sender)?.projectRoots.retry(key) ?? false
  })
  messages.on('lv::project-renderer-ready', (sender) => {
    windows.getEditorForPage(sender)?.projectRoots.startRestored()
  })
}
