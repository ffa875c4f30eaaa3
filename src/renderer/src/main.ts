import './assets/styles/index.css'
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { RouterView } from 'vue-router'
import { insertSymbols } from './assets/symbolIcon'
import { bootstrapRenderer } from './bootstrap'
import { listenForLanguage } from './i18n'
import { createPageRouter } from './router'

const FIRST_FONTS = ['1em "Open Sans"', 'italic 1em "Open Sans"', '1em "DejaVu Sans Mono"']

bootstrapRenderer()
listenForLanguage()
insertSymbols()
const router = createPageRouter(window.quirelle.env.type)
const app = createApp(RouterView).use(createPinia()).use(router)
// Text that is laid out before its font is there would jump. The page's code loads meanwhile.
const fonts = Promise.allSettled(FIRST_FONTS.map((font) => document.fonts.load(font)))
openStorage()
// What was typed for this window before it was there waits for its page.
desktopBridge.holdKeys(fonts.then(() => app.mount('#app')).then(() => router.isReady()))

/** The first look into the storage waits for the browser. Later, the text would wait with it. */
function openStorage(): void {
  try {
    localStorage.getItem('')
  } catch {
    // Whoever needs it does without.
  }
}
