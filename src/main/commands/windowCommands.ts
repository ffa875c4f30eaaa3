/*
 * Registers the handlers for editing, window state, zoom and developer tools with the command
 * manager. Those written out here that act on one window take it as an optional argument and do
 * nothing without it. Some change the window or its page directly, while others emit on
 * `mainEvents` and leave the work to whoever listens there.
 */
import type { Desktop, DesktopWindow } from 'shell'
import { COMMANDS } from '#common/commands'
import { mainEvents } from '../events'
import { QUIRELLE_DEBUG } from '../utils/flags'
import { resetZoom, zoomIn, zoomOut } from '../windows/zoom'
import type { CommandManager } from './commandManager'

/** Commands that act on the window itself or through the system's own editing. */
export function loadWindowCommands(commands: CommandManager, desktop: Pick<Desktop, 'windows'>): void {
  commands.add(COMMANDS.EDIT_CUT, (window?: DesktopWindow) => window?.page.edit('cut'))
  commands.add(COMMANDS.EDIT_COPY, (window?: DesktopWindow) => window?.page.edit('copy'))
  commands.add(COMMANDS.EDIT_PASTE, (window?: DesktopWindow) => window?.page.edit('paste'))
  commands.add(COMMANDS.EDIT_SCREENSHOT, (window?: DesktopWindow) => {
    if (window) mainEvents.emit('screen-capture', window)
  })
  // Emitted without a category, unlike the editor's context menu, which passes 'editor'.
  commands.add(COMMANDS.FILE_PREFERENCES, () => mainEvents.emit('app-create-settings-window'))
  commands.add(COMMANDS.LV_HIDE, () => {
    // Hides each window of the application on macOS; elsewhere the command stays registered and
    // has no effect.
    if (process.platform === 'darwin') for (const window of desktop.windows) window.hide()
  })
  // The desktop does not reach the windows of other applications.
  commands.add(COMMANDS.LV_HIDE_OTHERS, () => {})
  commands.add(COMMANDS.WINDOW_MINIMIZE, (window?: DesktopWindow) => window?.minimize())
  commands.add(COMMANDS.WINDOW_TOGGLE_ALWAYS_ON_TOP, (window?: DesktopWindow) => {
    if (window) mainEvents.emit('window-toggle-always-on-top', window)
  })
  commands.add(COMMANDS.WINDOW_TOGGLE_FULL_SCREEN, (window?: DesktopWindow) => {
    if (window) window.fullScreen = !window.fullScreen
  })
  commands.add(COMMANDS.WINDOW_ZOOM_IN, zoomIn)
  commands.add(COMMANDS.WINDOW_ZOOM_OUT, zoomOut)
  commands.add(COMMANDS.WINDOW_ZOOM_RESET, resetZoom)
  commands.add(COMMANDS.VIEW_TOGGLE_DEV_TOOLS, (window?: DesktopWindow) => {
    // The flag is read when the command runs, so the command exists without debugging too, and
    // then does nothing.
    if (QUIRELLE_DEBUG) window?.page.toggleDevTools()
  })
  commands.add(COMMANDS.VIEW_DEV_RELOAD, (window?: DesktopWindow) => {
    if (QUIRELLE_DEBUG && window) mainEvents.emit('window-reload-by-id', window.id)
  })
}
