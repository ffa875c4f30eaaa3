import type { OpenFileOptions } from '../applicationState/protocol'

// A page acts on its own window, whichever `windowId` it names.

export interface Requests {
  'lv::win::is-maximized'(): boolean
  'lv::win::is-fullscreen'(): boolean
}

export interface Messages {
  'lv::win::minimize'(): void
  'lv::win::maximize'(): void
  'lv::win::unmaximize'(): void
  'lv::win::toggle-maximize'(): void
  'lv::win::close'(): void
  'lv::win::set-fullscreen'(isOn: boolean): void
  'lv::win::toggle-fullscreen'(): void
  'lv::window-toggle-always-on-top'(): void
  'lv::open-file'(path: string, options?: OpenFileOptions): void
  'lv::open-file-by-window-id'(windowId: number, path: string): void
  'lv::open-directory-by-window-id'(windowId: number, path: string): void
  'lv::cancel-pending-preview'(requestId: number): void
  'lv::window-tab-closed'(path: string): void
}

export interface Pushes {
  'lv::window-active-status'(state: { readonly status: boolean }): void
  'lv::window-maximize'(): void
  'lv::window-unmaximize'(): void
  'lv::window-enter-full-screen'(): void
  'lv::window-leave-full-screen'(): void
  /** What the side bar has asked for is done, has failed or was declined: a tab that has not arrived by now never will. */
  'lv::side-bar-open-ended'(requestId: number): void
  'lv::window-zoom'(factor: number): void
}
