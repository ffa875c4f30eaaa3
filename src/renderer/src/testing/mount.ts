import { getActivePinia } from 'pinia'
import { onTestFinished } from 'vitest'
import { type Component, createApp } from 'vue'

/** Shows a component with the page's stores until the test ends, in an element with the given style. */
export function mount(component: Component, style = ''): HTMLElement {
  const host = document.body.appendChild(document.createElement('div'))
  host.style.cssText = style
  const app = createApp(component)
  const pinia = getActivePinia()
  if (pinia) app.use(pinia)
  app.mount(host)
  onTestFinished(() => {
    app.unmount()
    host.remove()
  })
  return host
}
