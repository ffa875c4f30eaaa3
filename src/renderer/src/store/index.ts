import { defineStore } from 'pinia'
import { ref } from 'vue'
import { subscribe } from '../bus'

/** What holds for the window as a whole. */
export const useMainStore = defineStore('main', () => {
  const platform = ref(desktopBridge.process.platform)
  const appVersion = ref(desktopBridge.process.env.QUIRELLE_VERSION_STRING ?? '')
  const windowActive = ref(true)
  /** The window session has given the page its documents. */
  const init = ref(false)

  return {
    platform,
    appVersion,
    windowActive,
    init,
    SET_INITIALIZED() {
      init.value = true
    },
    LISTEN_WIN_STATUS() {
      subscribe('lv::window-active-status', ({ status }) => {
        windowActive.value = Boolean(status)
      })
    },
  }
})
