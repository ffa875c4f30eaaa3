/*
 * Connects events of the main process to the window manager and its watcher, so that whoever emits
 * them needs no reference to either. The listeners are not taken off again, so one call for each
 * manager is enough; a second would run every handler twice.
 */
import { mainEvents } from '../events'
import type { WindowManager } from './windowManager'

/** What other parts of the main process ask of the windows. */
export function registerWindowEvents(windows: WindowManager): void {
  // Read at once and not inside the handlers, so the manager must have made its watcher before it
  // calls this.
  const { watcher } = windows
  // An id whose window is gone, or is not an editor, is passed over.
  mainEvents.on('app-add-directory-by-id', (id, path) => windows.getEditor(id)?.addFolder(path))
  mainEvents.on('watcher-watch-file', (window, path) => watcher.watch(window, path, 'file'))
  mainEvents.on('watcher-report-file', (window, path) => watcher.reportFile(window, path))
  mainEvents.on('watcher-watch-directory', (window, path, root) => watcher.watch(window, path, 'dir', root))
  mainEvents.on('watcher-unwatch-file', (window, path) => watcher.unwatch(window, path, 'file'))
  mainEvents.on('watcher-unwatch-directory', (window, path) => watcher.unwatch(window, path, 'dir'))
  mainEvents.on('window-saves-file', (id, path, hash) => watcher.beginOwnSave(id, path, hash))
  mainEvents.on('window-save-ended', (id, path, isWritten) => watcher.endOwnSave(id, path, isWritten))
  mainEvents.on('window-close-by-id', (id) => windows.forceCloseById(id))
  mainEvents.on('window-reload-by-id', (id) => windows.get(id)?.reload())
  mainEvents.on('window-toggle-always-on-top', (window) => windows.toggleAlwaysOnTop(window))
  mainEvents.on('broadcast-preferences-changed', ({ titleBarStyle: _, ...changed }) => {
    // A window's frame is chosen when the window is made.
    if (Object.keys(changed).length > 0) windows.pushToAll('lv::user-preference', changed)
  })
  mainEvents.on('broadcast-user-data-changed', (changed) => {
    windows.pushToAll('lv::user-preference', changed)
  })
}
