import { pathToFileURL } from 'node:url'
import type { DesktopWindow } from 'shell'
import { pageFile } from '../places'
import type { WindowServices } from './services'

/**
 * The address of a window's page. Its query carries what the page needs before it can ask; preferences are those of the
 * moment in which the window is made.
 */
export function windowAddress(
  { env, preferences }: Pick<WindowServices, 'env' | 'preferences'>,
  window: DesktopWindow,
  type: string,
): string {
  const address = pathToFileURL(pageFile)
  address.search = new URLSearchParams({
    udp: env.paths.userDataPath,
    debug: flag(env.debug),
    wid: String(window.id),
    type,
    cff: preferences.getItem('codeFontFamily'),
    cfs: String(preferences.getItem('codeFontSize')),
    hsb: flag(preferences.getItem('hideScrollbar')),
    theme: preferences.getItem('theme'),
    // Where the system's frame could not be removed the page must not draw a second title bar.
    tbs: window.hasFrame ? 'native' : preferences.getItem('titleBarStyle'),
  }).toString()
  return address.href
}

function flag(on: boolean): string {
  return on ? '1' : '0'
}
