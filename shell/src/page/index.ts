import {
  KEY_REQUEST,
  OWN,
  type PageReports,
  type PageSettings,
  SETTINGS_MESSAGE,
} from '../transport/pageReports'
import { reportColorScheme } from './colorScheme'
import type { ShellConnection } from './connection'
import { reportContextMenus } from './contextMenu'
import { FilePaths } from './filePaths'
import { HeldKeys } from './heldKeys'
import { keepPage } from './keepPage'
import { Keys } from './keys'
import { openPageChannel, runSafely } from './pageChannel'
import { pageServices } from './services'
import { WindowDragging } from './windowDragging'
import { reportZoomGestures } from './zoomGestures'

/** Given by the script into which the main side wraps this one, for the application's bridge that follows it. */
declare const provideShell: (shell: ShellConnection) => void

export type Report = <Name extends keyof PageReports>(name: Name, ...values: PageReports[Name]) => void

type Listener = (...values: unknown[]) => void

const listeners = new Map<string, Set<Listener>>()
const { channel, flush } = openPageChannel('shellPage', {
  hear: (name, values) => {
    if (name === SETTINGS_MESSAGE) useSettings(values[0] as unknown as PageSettings)
    else for (const listener of [...(listeners.get(name) ?? [])]) runSafely(() => listener(...values))
  },
  answer: (name, values) => {
    const service: unknown = Reflect.get(services, name)
    if (typeof service !== 'function') throw new Error(`The page has no service "${name}"`)
    return service(...values)
  },
})
const report: Report = (name, ...values) => channel.send(OWN + name, values)

const heldKeys = new HeldKeys((key) => channel.request(KEY_REQUEST, [key]))
const keys = new Keys(report, heldKeys)
const dragging = new WindowDragging(report)
const filePaths = new FilePaths(channel)
const services = pageServices(filePaths)

if (location.protocol === 'chrome-error:') {
  const reportFailure = () => report('loadFailed', document.querySelector('.error-code')?.textContent ?? '')
  window.addEventListener('load', reportFailure)
}
keepPage()
reportColorScheme(report)
reportContextMenus(report)
reportZoomGestures(report)
window.addEventListener('focus', ({ target }) => target === window && report('focus'))
window.addEventListener('blur', ({ target }) => target === window && report('blur'))
window.addEventListener('resize', () => report('resize'))
for (const event of ['mouseenter', 'pointerdown'] as const) {
  document.addEventListener(event, ({ screenX, screenY }) => report('pointer', screenX, screenY), true)
}

provideShell({
  send: (name, ...values) => channel.send(name, values),
  request: (name, ...values) => channel.request(name, values),
  requestBlocking,
  on: (name, listener) => {
    const own: Listener = (...values) => listener(...values)
    listeners.set(name, (listeners.get(name) ?? new Set()).add(own))
    return () => listeners.get(name)?.delete(own)
  },
  pathOf: (file) => filePaths.of(file),
  setZoomFactor: (factor) => report('zoom', factor),
  holdKeys: (work) => heldKeys.holdUntil(work),
  suspendShortcuts: () => keys.suspend(),
  expose: (name, value) => {
    Object.defineProperty(window, name, { value, enumerable: true })
  },
})

function useSettings(settings: PageSettings): void {
  keys.use(settings)
  dragging.use(settings)
}

/** The main side answers this request to an address that does not exist, once it has the message that came before it. */
function requestBlocking(name: string, ...values: unknown[]): unknown {
  const id = channel.requestBlocking(name, values)
  flush()
  const request = new XMLHttpRequest()
  request.open('POST', `https://shell.invalid/${id}`, false)
  request.send()
  return channel.readAnswer(request.responseText)
}
