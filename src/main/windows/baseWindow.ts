import { TypedEmitter } from '@quirelle/primitives'
import type { DesktopWindow } from 'shell'
import type { Push } from '#common/channels'
import { pushTo } from '../channels'
import type { WindowServices } from './services'

/** Also the "type" that the window's page reads from its address. */
export const WindowType = { BASE: 'base', EDITOR: 'editor', SETTINGS: 'settings' } as const
export type WindowType = (typeof WindowType)[keyof typeof WindowType]

export const WindowLifecycle = {
  /** No native window yet. */
  NONE: 0,
  LOADING: 1,
  READY: 2,
  /** Closed or destroyed: nothing more is started for it. */
  QUITTED: 3,
} as const
export type WindowLifecycle = (typeof WindowLifecycle)[keyof typeof WindowLifecycle]

interface BaseWindowEvents {
  'window-focus': []
  'window-closed': []
}

/** What all windows of the application share. The id of the native window is the window's key everywhere. */
export class BaseWindow extends TypedEmitter<BaseWindowEvents> {
  id: number | null = null
  nativeWindow: DesktopWindow | null = null
  lifecycle: WindowLifecycle = WindowLifecycle.NONE
  readonly type: WindowType = WindowType.BASE
  protected readonly services: WindowServices

  constructor(services: WindowServices) {
    super()
    this.services = services
  }

  bringToFront(): void {
    const window = this.nativeWindow
    if (!window) return
    if (window.isMinimized) window.restore()
    if (!window.isVisible) window.show()
    window.focus()
    window.raise()
  }

  reload(): void {
    this.nativeWindow?.page.reload()
  }

  /** Closes without asking. A window that has gone by itself is cleared away in the same manner. */
  destroy(): void {
    if (this.lifecycle === WindowLifecycle.QUITTED) return
    this.lifecycle = WindowLifecycle.QUITTED
    const window = this.nativeWindow
    this.emit('window-closed')
    this.unsubscribeAll()
    this.nativeWindow = null
    this.id = null
    if (window && !window.isDestroyed) window.destroy()
  }

  protected pushToPage(...message: Push): void {
    pushTo(this.nativeWindow?.page, ...message)
  }
}
