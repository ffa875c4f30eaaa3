import type { DesktopWindow } from 'shell'
import { mainEvents } from '../events'
import { log } from '../utils/logger'
import { BaseWindow, WindowLifecycle, WindowType } from './baseWindow'
import { windowAddress } from './windowAddress'
import { appearanceOptions, centerWindowOptions, preferencesWinOptions } from './windowOptions'

/** A page that has crashed or hangs does not keep its window open for longer. */
const LAST_EDITS_TIMEOUT_MS = 2000

/** The preferences window. There is at most one. */
export class SettingWindow extends BaseWindow {
  override readonly type = WindowType.SETTINGS
  #isClosing = false

  /** @param category the page of the preferences on which the window opens */
  createWindow(category: string | null = null): DesktopWindow {
    const { desktop, env, keybindings, menu, preferences } = this.services
    const window = desktop.createWindow({
      ...centerWindowOptions(desktop, preferencesWinOptions),
      ...appearanceOptions(preferences),
    })
    this.nativeWindow = window
    this.id = window.id
    window.page.on('loadFailed', ({ code, text, address }) => {
      log.error(`did-fail-load ${code} ${text} @ ${address}`)
    })
    window.page.on('gone', ({ reason, exitCode }) =>
      log.error(`render-process-gone: ${reason} (${exitCode})`),
    )
    window.page.on('emptied', () => mainEvents.emit('window-close-by-id', window.id))
    window.page.on('unresponsive', () => window.close())
    menu.addSettingMenu(window)
    window.on('readyToShow', () => {
      this.lifecycle = WindowLifecycle.READY
    })
    window.on('focus', () => this.emit('window-focus'))
    window.on('close', (request) => {
      request.refuse()
      this.#closeAfterLastEdits(window)
    })
    window.on('closed', () => this.destroy())
    this.lifecycle = WindowLifecycle.LOADING
    const type = category ? `${this.type}/${category}` : this.type
    window.page.load(windowAddress({ env, preferences }, window, type))
    const developerTools = env.debug && keybindings.getAccelerator('view.toggle-dev-tools')
    if (developerTools) {
      keybindings.registerAccelerator(window, developerTools, () => window.page.toggleDevTools())
    }
    return window
  }

  /** A text field holds its edit back for a moment: the page gets the time to send it. */
  #closeAfterLastEdits(window: DesktopWindow): void {
    if (this.#isClosing) return
    this.#isClosing = true
    const close = () => {
      clearTimeout(timer)
      stopListening()
      mainEvents.emit('window-close-by-id', window.id)
    }
    const timer = setTimeout(close, this.lifecycle === WindowLifecycle.READY ? LAST_EDITS_TIMEOUT_MS : 0)
    const stopListening = this.services.desktop.messages.on('lv::settings-may-close', (sender) => {
      if (sender.window.id === window.id) close()
    })
    this.pushToPage('settings::before-close')
  }
}
