import { reactive } from 'vue'
import { subscribe } from '../../bus'
import { isMac } from '../../util'

/**
 * Whether the page draws the window's buttons itself. It goes by the frame that the window was created with: the
 * preference may have changed since, and not every desktop lets a frame be removed.
 */
export function drawsWindowControls(): boolean {
  return !isMac && window.quirelle.initialState.titleBarStyle === 'custom'
}

/** Follows the state of the page's window for as long as the calling component lives. */
export function useWindowState() {
  const { windowControl } = desktopBridge
  const state = reactive({
    isFullScreen: false,
    isMaximized: false,
    toggleMaximized() {
      if (state.isFullScreen) windowControl.setFullScreen(false)
      else if (state.isMaximized) windowControl.unmaximize()
      else windowControl.maximize()
    },
  })
  const set = (change: Partial<typeof state>) => Object.assign(state, change)

  Promise.all([windowControl.isFullScreen(), windowControl.isMaximized()]).then(
    ([isFullScreen, isMaximized]) => set({ isFullScreen, isMaximized }),
    // The next push brings the state.
    () => {},
  )
  subscribe('lv::window-maximize', () => set({ isMaximized: true }))
  subscribe('lv::window-unmaximize', () => set({ isMaximized: false }))
  subscribe('lv::window-enter-full-screen', () => set({ isFullScreen: true }))
  subscribe('lv::window-leave-full-screen', () => set({ isFullScreen: false }))
  return state
}
