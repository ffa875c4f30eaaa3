/*
 * Connects the page to the main side. It opens the channel, installs what reports events and keeps
 * the page in place, and finally hands the application's bridge a connection over the same
 * channel. Incoming settings go straight to the shortcuts and the window dragging, other messages
 * through the inbox, and requests to the page's services. Construction order matters: the file
 * paths need the channel, and the services need the file paths.
 */
import './closedPrototypes'
import { HOLD_BEGINS, HOLD_ENDS } from '../transport/heldInput'
import {
  GATE_PROOF,
  OWN,
  type PageReports,
  type PageSettings,
  SETTINGS_MESSAGE,
} from '../transport/pageReports'
import { reportColorScheme } from './colorScheme'
import type { ShellConnection } from './connection'
import { reportContextMenus } from './contextMenu'
import { passOnDrops } from './drops'
import { FilePaths } from './filePaths'
import { Inbox } from './inbox'
import { keepPage } from './keepPage'
import { Keys } from './keys'
import { openPageChannel } from './pageChannel'
import { pageServices } from './services'
import { WindowDragging } from './windowDragging'
import { reportZoomGestures } from './zoomGestures'

/** Defined by the wrapper that the main side puts around this script, for the application's bridge that follows it. */
declare const provideShell: (shell: ShellConnection) => void

export type Report = <Name extends keyof PageReports>(name: Name, ...values: PageReports[Name]) => void

const inbox = new Inbox()
const { channel, flush } = openPageChannel('shellPage', {
  onMessage: (name, values) => {
    if (name === SETTINGS_MESSAGE) useSettings(values[0] as unknown as PageSettings)
    else inbox.receive(name, values)
  },
  // `services` is declared further down, so this may run only once the script has got past that
  // line.
  onRequest: (name, values) => {
    const service: unknown = Reflect.get(services, name)
    if (typeof service !== 'function') throw new Error(`The page has no service "${name}"`)
    return service(...values)
  },
})
const report: Report = (name, ...values) => channel.send(OWN + name, values)

let holds = 0
const keys = new Keys(report)
const dragging = new WindowDragging(report)
const filePaths = new FilePaths(channel)
const services = pageServices(filePaths)

if (location.protocol === 'chrome-error:') {
  const reportFailure = () => report('loadFailed', document.querySelector('.error-code')?.textContent ?? '')
  window.addEventListener('load', reportFailure)
}
// Before anything else is asked for: of all files, the browser requests only fonts at once.
new FontFace('gate', `url(${GATE_PROOF})`).load().catch(() => {})
// Shares its `filePaths` with `pathOf` below, so a path learned for a drop can be read at once
// when the drop is raised again.
passOnDrops(filePaths)
keepPage()
reportColorScheme(report)
reportContextMenus(report, holdKeys)
reportZoomGestures(report)
window.addEventListener('focus', ({ target }) => target === window && report('focus'))
window.addEventListener('blur', ({ target }) => target === window && report('blur'))
window.addEventListener('resize', () => report('resize'))
// "mouseenter" does not bubble; capturing lets the document hear it for the elements inside it
// too.
for (const event of ['mouseenter', 'pointerdown'] as const) {
  document.addEventListener(event, ({ screenX, screenY }) => report('pointer', screenX, screenY), true)
}

provideShell({
  send: (name, ...values) => channel.send(name, values),
  request: (name, ...values) => channel.request(name, values),
  requestBlocking,
  on: (name, listener) => inbox.on(name, listener),
  pathOf: (file) => filePaths.of(file),
  pathsOfPasted: (files) => filePaths.learn(files),
  setZoomFactor: (factor) => report('zoom', factor),
  holdKeys,
  suspendShortcuts: () => keys.suspend(),
  expose: (name, value) => {
    // Neither writable nor configurable: exposing another value under the same name throws.
    Object.defineProperty(window, name, { value, enumerable: true })
  },
})

/** The keys wait in the overlay. */
function holdKeys(work: Promise<unknown>): void {
  // Begin and end must carry the same detail, since the overlay finds the hold by it. The first is
  // "page 1", a string that cannot equal the numbers the main side uses.
  const detail = `page ${++holds}`
  const end = () => window.dispatchEvent(new CustomEvent(HOLD_ENDS, { detail }))
  window.dispatchEvent(new CustomEvent(HOLD_BEGINS, { detail }))
  // Failed work ends its hold as well; otherwise the keys would wait until the time limit.
  work.then(end, end)
}

function useSettings(settings: PageSettings): void {
  keys.use(settings)
  dragging.use(settings)
}

/**
 * Blocks on a request to an address that does not exist. The main side replies once it has handled the message sent
 * before.
 */
function requestBlocking(name: string, ...values: unknown[]): unknown {
  const id = channel.requestBlocking(name, values)
  // The synchronous request below stops this thread, so the message has to leave before it.
  flush()
  const request = new XMLHttpRequest()
  request.open('POST', `https://shell.invalid/${id}`, false)
  request.send()
  return channel.readReply(request.responseText)
}
