import type { Edge, PageSettings } from '../transport/pageReports'
import type { Report } from './index'

/** How near to an edge, in pixels, the pointer takes hold of it. */
const REACH = 4
/** A scroll bar that lies at the edge keeps all but this much of its width, in pixels. */
const REACH_OVER_SCROLL_BAR = 1
/** A corner is easier to hit. */
const CORNER = 12
/** The pointer may move this far, in pixels, during a click. */
const SLACK = 4
/** In milliseconds. A drag that takes longer is handed over to the window manager; a quick one would end meanwhile. */
const QUICK = 150
/** In milliseconds. A manager that has not taken the pointer by then leaves the drag to us. */
const HANDOVER_TIMEOUT = 500

const CURSORS: Readonly<Record<Edge, string>> = {
  n: 'ns-resize',
  s: 'ns-resize',
  e: 'ew-resize',
  w: 'ew-resize',
  ne: 'nesw-resize',
  sw: 'nesw-resize',
  nw: 'nwse-resize',
  se: 'nwse-resize',
}

/** Covers the window's edges: a scroll bar that lies there would keep the press and every move to itself. */
const RIM = `@media screen { html::after {
  content: ''; position: fixed; inset: 0; z-index: 2147483647;
  clip-path: polygon(evenodd, 0 0, 100% 0, 100% 100%, 0 100%, 0 0, ${REACH}px ${REACH}px, calc(100% - ${REACH}px) ${REACH}px,
    calc(100% - ${REACH}px) calc(100% - ${REACH}px), ${REACH}px calc(100% - ${REACH}px), ${REACH}px ${REACH}px);
} }`

/**
 * Moves a window without a frame by the regions that the page marks with `app-region: drag`, and resizes it at its edges.
 */
export class WindowDragging {
  readonly #report: Report
  readonly #cursor = new CSSStyleSheet()
  #moves = false
  #resizes = false
  #edge: Edge | null = null
  #start: { x: number; y: number; time: number } | null = null
  #hasMoved = false
  #handsOver = false
  /** What comes next of the click that the main side feigns, so that the browser lets go of the pointer. */
  #feigned: 'press' | 'release' | 'done' | null = null
  /** Meanwhile the window manager takes over. */
  #waitsUntil = 0

  constructor(report: Report) {
    this.#report = report
  }

  use({ movesWindow, resizesWindow, handsDragsOver }: PageSettings): void {
    if (movesWindow && !this.#moves) this.#listen()
    this.#moves = movesWindow
    this.#resizes = resizesWindow
    this.#handsOver = handsDragsOver
    if (!resizesWindow) this.#pointAt(null)
  }

  #listen(): void {
    document.adoptedStyleSheets.push(this.#cursor)
    window.addEventListener('mousedown', (event) => this.#press(event), true)
    window.addEventListener('mousemove', (event) => this.#move(event), true)
    window.addEventListener('mouseup', (event) => this.#release(event), true)
    window.addEventListener('dblclick', (event) => {
      if (event.button === 0 && isHandle(event.target)) this.#report('toggleMaximized')
    })
  }

  #press(event: MouseEvent): void {
    // During a drag, the button is down already.
    if (this.#feigned === 'press' || (this.#start && !this.#feigned)) {
      this.#feigned = 'release'
      event.preventDefault()
      event.stopImmediatePropagation()
      return
    }
    if (event.button !== 0 || !(this.#edge || isHandle(event.target))) return
    // The page learns of the press, so that what is open closes, but it selects and drags nothing.
    event.preventDefault()
    if (this.#edge) event.stopImmediatePropagation()
    this.#start = { x: event.screenX, y: event.screenY, time: event.timeStamp }
    this.#hasMoved = false
    this.#feigned = null
    this.#waitsUntil = 0
    this.#report('dragWindow', this.#edge, 'start', event.clientX, event.clientY)
  }

  #move(event: MouseEvent): void {
    // The button may have been released outside the window, without an event.
    if (event.buttons !== 1) this.#start = this.#feigned = null
    if (this.#start) {
      const x = event.screenX - this.#start.x
      const y = event.screenY - this.#start.y
      this.#hasMoved ||= Math.hypot(x, y) > SLACK
      if (this.#hasMoved && event.timeStamp > this.#waitsUntil)
        this.#report('dragWindow', this.#edge, 'move', x, y)
      const isQuick = event.timeStamp < this.#start.time + QUICK
      if (this.#hasMoved && this.#handsOver && !this.#feigned && !isQuick) {
        this.#feigned = 'press'
        this.#report('dragWindow', this.#edge, 'letGo', x, y)
      }
      event.stopImmediatePropagation()
    } else if (this.#resizes) this.#pointAt(event.buttons === 0 ? edgeAt(event.clientX, event.clientY) : null)
  }

  #release(event: MouseEvent): void {
    if (this.#feigned === 'release') {
      this.#feigned = 'done'
      event.stopImmediatePropagation()
      this.#waitsUntil = event.timeStamp + HANDOVER_TIMEOUT
      if (this.#start) this.#report('dragWindow', this.#edge, 'handOver', 0, 0)
      return
    }
    // A manager that had the pointer in time would have kept the release to itself.
    if (this.#start && this.#feigned === 'done') {
      const { x, y } = this.#start
      this.#report('dragWindow', this.#edge, 'takeBack', event.screenX - x, event.screenY - y)
    }
    this.#start = null
  }

  #pointAt(edge: Edge | null): void {
    if (edge === this.#edge) return
    this.#edge = edge
    this.#cursor.replaceSync(edge ? `* { cursor: ${CURSORS[edge]} !important } ${RIM}` : '')
  }
}

function edgeAt(x: number, y: number): Edge | null {
  const right = innerWidth - 1 - x
  const bottom = innerHeight - 1 - y
  if (Math.min(x, y, right, bottom) >= REACH) return null
  const isBeside = Math.min(y, bottom) >= REACH
  if (isBeside && Math.min(x, right) >= REACH_OVER_SCROLL_BAR && isOverScrollBar(x, y)) return null
  const vertical = y < CORNER ? 'n' : bottom < CORNER ? 's' : ''
  const horizontal = x < CORNER ? 'w' : right < CORNER ? 'e' : ''
  if (vertical && horizontal) return `${vertical}${horizontal}`
  return vertical || horizontal || null
}

function isOverScrollBar(x: number, y: number): boolean {
  // The rim belongs to the root.
  const [element] = document.elementsFromPoint(x, y).filter((each) => each !== document.documentElement)
  if (!element || element.scrollHeight <= element.clientHeight) return false
  const start = element.getBoundingClientRect().left + element.clientLeft
  return x < start || x >= start + element.clientWidth
}

/** The nearest element that says whether it moves the window decides. */
function isHandle(target: EventTarget | null): boolean {
  for (let element = target; element instanceof Element; element = element.parentElement) {
    const region = getComputedStyle(element).getPropertyValue('-webkit-app-region')
    if (region === 'drag' || region === 'no-drag') return region === 'drag'
  }
  return false
}
