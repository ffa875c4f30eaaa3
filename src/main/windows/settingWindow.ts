import type { DesktopWindow } from 'shell'
import { mainEvents } from '../events'
import { log } from '../utils/logger'
import { BaseWindow, WindowLifecycle, WindowType } from './baseWindow'
import { windowAddress } from './windowAddress'
import { appearanceOptions, centerWindowOptions, preferencesWinOptions } from './windowOptions'

/** The preferences window. There is at most one. */
export class SettingWindow extends BaseWindow {
  override readonly type = WindowType.SETTINGS

  /** @param category the page of the preferences on which the window opens */
  createWindow(category: string | null = null): DesktopWindow {
    const { desktop, env, keybindings, menu, preferences } = this.accessor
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
    menu.addSettingMenu(window)
    window.on('readyToShow', () => {
      this.lifecycle = WindowLifecycle.READY
      this.emit('window-ready')
    })
    this.followFocus(window)
    window.on('close', (request) => {
      this.emit('window-close')
      request.refuse()
      mainEvents.emit('window-close-by-id', window.id)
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
}
