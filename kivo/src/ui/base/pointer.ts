import { countBefore } from '@quirelle/primitives'
import type { BlockNode, Engine } from '../../engine'
import type { Kivo } from '../../kivo'
import { getBlock } from '../../page/getBlock'

/** Milliseconds between two looks of a tool at what the pointer rests on. */
export const HOVER_INTERVAL = 300
/** Milliseconds for which a handle is held before it drags, unless the pointer moves. */
const HOLD_TIME = 300
/** Pixels that a hand may tremble while it clicks. */
export const TREMOR = 4

/** One place of the pointer. What lies at it and around it is looked up once, for all tools that ask. */
export class PointerPlace {
  readonly x: number
  readonly y: number
  readonly target: Element | null
  private readonly probed = new Map<string, Element | null>()

  constructor(
    readonly kivo: Engine,
    { clientX, clientY, target }: Pick<MouseEvent, 'clientX' | 'clientY' | 'target'>,
  ) {
    this.x = clientX
    this.y = clientY
    this.target = target instanceof Element ? target : null
  }

  isOver(element: Element): boolean {
    return element.contains(this.target)
  }

  /** Also where the element lets clicks through. */
  isWithin(element: Element): boolean {
    return holdsPoint(element, this.x, this.y)
  }

  /** The innermost block of a kind at the pointer, or at a distance from it. None while anything covers the document. */
  find<Found extends BlockNode>(
    isWanted: (block: BlockNode) => block is Found,
    dx = 0,
    dy = 0,
  ): Found | null {
    if (!this.isOver(this.kivo.domNode)) return null
    for (let element = this.elementAt(dx, dy); element; element = element.parentElement) {
      const block = getBlock(element)
      if (block && isWanted(block)) return block
    }
    return null
  }

  private elementAt(dx: number, dy: number): Element | null {
    if (dx === 0 && dy === 0) return this.target
    const key = `${dx} ${dy}`
    if (!this.probed.has(key)) this.probed.set(key, this.probe(this.x + dx, this.y + dy))
    return this.probed.get(key) ?? null
  }

  /** Most points lie in a block that the pointer is in, too. */
  private probe(x: number, y: number): Element | null {
    const page = this.kivo.editor.scrollPage?.domNode
    let around = this.target
    while (around && around !== page && !isPartAt(around, x, y)) around = around.parentElement
    const start = around ?? page
    return start ? innermostAt(start, x, y) : null
  }
}

/** Whether the element is a group or a block that holds others, and stands at the point. */
const isPartAt = (element: Element, x: number, y: number): boolean =>
  (element.matches('.pk-bundle, .pk-group, .pk-item-group') || getBlock(element)?.isParent() === true) &&
  holdsPoint(element, x, y)

function holdsPoint(element: Element, x: number, y: number): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect()
  return left <= x && x < right && top <= y && y < bottom
}

/** Up to this many siblings are checked one by one: some may stand side by side, or be folded away. */
const FEW = 20

/**
 * The innermost group or block at a point, found by their rectangles. `elementFromPoint` goes through all groups of the
 * document, which takes milliseconds in a book.
 */
function innermostAt(parent: Element, x: number, y: number): Element {
  for (const child of childrenNear(parent, y)) if (isPartAt(child, x, y)) return innermostAt(child, x, y)
  return parent
}

/** Of many children that stand one below the other, only the first that reaches down to `y`. */
function childrenNear(parent: Element, y: number): Iterable<Element> {
  const { children } = parent
  if (children.length <= FEW || parent instanceof HTMLTableRowElement) return children
  const found = children[countBefore(children, (child) => child.getBoundingClientRect().bottom <= y)]
  return found ? [found] : []
}

type PlaceListener = (place: PointerPlace) => void

interface PacedListener extends PlaceListener {
  /** Drops the place that is still to be reported. */
  cancel(): void
}

/** Reports the first place at once, and then the latest one at the end of each interval. */
export function paced(listener: PlaceListener, interval: number): PacedListener {
  let timer: number | undefined
  let waiting: PointerPlace | null = null
  const run = (): void => {
    const place = waiting
    waiting = null
    timer = place ? window.setTimeout(run, interval) : undefined
    if (place) listener(place)
  }
  const report = (place: PointerPlace): void => {
    waiting = place
    if (timer === undefined) run()
  }
  const cancel = (): void => {
    waiting = null
  }
  return Object.assign(report, { cancel })
}

const hoverListeners = new WeakMap<Kivo, PlaceListener[]>()

/** Reports every move of the pointer while no button is pressed, until the engine ends. */
export function onHover(kivo: Kivo, listener: PlaceListener): void {
  const known = hoverListeners.get(kivo)
  if (known) {
    known.push(listener)
    return
  }
  const listeners = [listener]
  hoverListeners.set(kivo, listeners)
  kivo.eventCenter.attachDOMEvent(document, 'mousemove', (event: MouseEvent) => {
    if (event.buttons !== 0) return
    const place = new PointerPlace(kivo, event)
    for (const each of listeners) each(place)
  })
}

/** What a handle drags. It ends with a drop or is cancelled. */
export interface Drag {
  move(event: MouseEvent): void
  drop(event: MouseEvent): void
  cancel(): void
}

/** A handle that is clicked when it is pressed briefly, and drags when it is held or pulled. */
export class HoldGesture {
  private timer: number | undefined
  private drag: Drag | null = null
  private wasHeld = false
  private listenerIds: string[] = []

  constructor(
    private readonly kivo: Kivo,
    handle: HTMLElement,
    private readonly actions: { click(): void; hold(press: MouseEvent): Drag | null },
  ) {
    handle.addEventListener('mousedown', (event) => this.press(event))
    handle.addEventListener('dragstart', (event) => event.preventDefault())
    handle.addEventListener('click', () => {
      if (!this.wasHeld && !kivo.isReadOnly) actions.click()
    })
    kivo.on('read-only-changed', () => this.cancel())
    // What is dragged may be gone, or stand somewhere else.
    kivo.on('json-change', () => {
      if (this.drag) this.cancel()
    })
  }

  cancel(): void {
    this.end()?.cancel()
  }

  private press(event: MouseEvent): void {
    event.preventDefault()
    event.stopPropagation()
    this.cancel()
    this.wasHeld = false
    if (this.kivo.isReadOnly || event.button !== 0) return
    this.timer = window.setTimeout(() => this.hold(event), HOLD_TIME)
    const { eventCenter } = this.kivo
    this.listenerIds = [
      eventCenter.attachDOMEvent(document, 'mousemove', (move: MouseEvent) => {
        const distance = Math.hypot(move.clientX - event.clientX, move.clientY - event.clientY)
        if (!this.wasHeld && distance > TREMOR) this.hold(event)
        this.drag?.move(move)
      }),
      eventCenter.attachDOMEvent(
        document,
        'mouseup',
        (release: MouseEvent) => this.end()?.drop(release),
        true,
      ),
      eventCenter.attachDOMEvent(document, 'keydown', (key: KeyboardEvent) => this.giveUp(key), true),
    ]
  }

  private hold(press: MouseEvent): void {
    clearTimeout(this.timer)
    this.drag = this.actions.hold(press)
    this.wasHeld = this.drag !== null
  }

  private giveUp(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !this.drag) return
    event.preventDefault()
    event.stopPropagation()
    this.cancel()
  }

  private end(): Drag | null {
    const { drag } = this
    clearTimeout(this.timer)
    for (const id of this.listenerIds.splice(0)) this.kivo.eventCenter.detachDOMEvent(id)
    this.drag = null
    return drag
  }
}
