import { type Ref, watch } from 'vue'
import { useEditorStore } from '../store/editor'
import { avoidsMotion } from '../util'

type Direction = 'horizontal' | 'vertical'
type ElementRef = Readonly<Ref<HTMLElement | null | undefined>>

/** A press that travels no further stays a click. */
const DRAG_THRESHOLD_PX = 5
const SLIDE_MS = 150
const PLACEHOLDER_OPACITY = '0.3'
/** This near to its ends the list scrolls by itself. */
const EDGE_PX = 20
/** It scrolls by this much in a frame at most. */
const EDGE_SPEED_PX = 6

const AXES = {
  horizontal: { pointer: 'clientX', start: 'left', end: 'right', scroll: 'scrollLeft' },
  vertical: { pointer: 'clientY', start: 'top', end: 'bottom', scroll: 'scrollTop' },
} as const

/**
 * Lets the user reorder the window's tabs by dragging the rows of `list`, which carry the document's id as "data-id".
 * A copy with the class "dragging" follows the pointer, and the row itself, faded, shows where it would land. No element
 * changes its place in the page: a drop asks the store.
 */
export function useTabReorder(list: ElementRef, scroller: ElementRef, direction: Direction): void {
  const editor = useEditorStore()
  watch(
    [list, scroller],
    ([listElement, scrollerElement], _, onCleanup) => {
      if (!listElement || !scrollerElement) return
      let drag: RowDrag | undefined
      const press = (event: PointerEvent) => {
        const row = grabbedRow(listElement, event)
        if (!row) return
        drag?.end()
        drag = new RowDrag(row, event, scrollerElement, direction, editor.EXCHANGE_TABS_BY_ID)
      }
      listElement.addEventListener('pointerdown', press)
      onCleanup(() => {
        listElement.removeEventListener('pointerdown', press)
        drag?.end()
      })
    },
    { flush: 'post', immediate: true },
  )
}

/** A row whose document was closed may still be fading out. */
function rowsOf(list: Element | null): HTMLElement[] {
  return [...(list?.querySelectorAll<HTMLElement>(':scope > [data-id]:not([class*="-leave-"])') ?? [])]
}

function grabbedRow(list: Element, { button, isPrimary, target }: PointerEvent): HTMLElement | undefined {
  if (button !== 0 || !isPrimary || !(target instanceof Element)) return undefined
  const row = rowsOf(list).find((candidate) => candidate.contains(target))
  const control = target.closest('button')
  return control && control !== row && row?.contains(control) ? undefined : row
}

/** Where a row stood when the drag began, along the list and whatever is scrolled. */
interface Place {
  readonly row: HTMLElement
  readonly start: number
  readonly end: number
}

/** One press on a row, until its release. */
class RowDrag {
  readonly #axis: (typeof AXES)[Direction]
  readonly #listeners = new AbortController()
  readonly #grabbedAt: number
  #pointer: PointerEvent
  /** Empty while the press may still be a click. */
  #places: readonly Place[] = []
  /** Before which row a release would put the dragged one; null at the end. */
  #next: HTMLElement | null = null
  #copy: HTMLElement | undefined
  #frame = 0

  constructor(
    private readonly row: HTMLElement,
    private readonly press: PointerEvent,
    private readonly scroller: HTMLElement,
    private readonly direction: Direction,
    private readonly move: (order: { fromId: string; toId?: string }) => void,
  ) {
    this.#axis = AXES[direction]
    this.#pointer = press
    this.#grabbedAt = this.#position
    const options = { capture: true, signal: this.#listeners.signal }
    window.addEventListener('pointermove', (event) => this.#follow(event), options)
    window.addEventListener('pointerup', (event) => this.#release(event), options)
    window.addEventListener('pointercancel', () => this.end(), options)
    window.addEventListener('keydown', ({ key }) => key === 'Escape' && this.end(), options)
  }

  /** Puts every row back. */
  end(): void {
    this.#listeners.abort()
    cancelAnimationFrame(this.#frame)
    this.#copy?.remove()
    for (const { row } of this.#places)
      Object.assign(row.style, { transition: '', translate: '', opacity: '' })
    this.#places = []
  }

  get #position(): number {
    return this.#pointer[this.#axis.pointer] + this.scroller[this.#axis.scroll]
  }

  get #isInside(): boolean {
    const { left, right, top, bottom } = this.scroller.getBoundingClientRect()
    const { clientX, clientY } = this.#pointer
    return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom
  }

  #follow(event: PointerEvent): void {
    this.#pointer = event
    const travel = [event.clientX - this.press.clientX, event.clientY - this.press.clientY]
    if (this.#places.length === 0) {
      if (travel.every((distance) => Math.abs(distance) <= DRAG_THRESHOLD_PX)) return
      this.#begin()
    }
    if (this.#copy) this.#copy.style.translate = travel.map((distance) => `${distance}px`).join(' ')
    this.#arrange()
  }

  #begin(): void {
    const scrolled = this.scroller[this.#axis.scroll]
    this.#places = rowsOf(this.row.parentElement).map((row) => {
      const box = row.getBoundingClientRect()
      return { row, start: box[this.#axis.start] + scrolled, end: box[this.#axis.end] + scrolled }
    })
    const slides = !avoidsMotion()
    for (const { row } of this.#places)
      row.style.transition = slides && row !== this.row ? `translate ${SLIDE_MS}ms ease-out` : 'none'
    this.#copy = floatingCopy(this.row)
    this.row.style.opacity = PLACEHOLDER_OPACITY
    this.#scrollAtEdge()
  }

  /** A row whose middle the copy has passed changes places with the dragged one. */
  #arrange(): void {
    const places = this.#places
    const own = places.find(({ row }) => row === this.row)
    const [first, last] = [places[0], places.at(-1)]
    if (!own || !first || !last) return
    const travel = this.#position - this.#grabbedAt
    const offset = Math.min(last.end - own.end, Math.max(first.start - own.start, travel))
    const size = own.end - own.start
    let ownShift = 0
    this.#next = null
    for (const { row, start, end } of places) {
      if (row === this.row) continue
      const wasBehind = start > own.start
      const isBehind = (start + end) / 2 > offset + (wasBehind ? own.end : own.start)
      if (isBehind) this.#next ??= row
      const step = Number(isBehind) - Number(wasBehind)
      this.#shift(row, size * step)
      ownShift -= (end - start) * step
    }
    this.#shift(this.row, ownShift)
  }

  #shift(row: HTMLElement, distance: number): void {
    row.style.translate = this.direction === 'horizontal' ? `${distance}px` : `0 ${distance}px`
  }

  #scrollAtEdge(): void {
    this.#frame = requestAnimationFrame(() => this.#scrollAtEdge())
    if (!this.#isInside) return
    const box = this.scroller.getBoundingClientRect()
    const at = this.#pointer[this.#axis.pointer]
    const speed = (distance: number) => Math.ceil(EDGE_SPEED_PX * Math.max(0, 1 - distance / EDGE_PX))
    const step = speed(box[this.#axis.end] - at) - speed(at - box[this.#axis.start])
    if (step === 0) return
    this.scroller[this.#axis.scroll] += step
    this.#arrange()
  }

  #release(event: PointerEvent): void {
    this.#pointer = event
    const wasDragged = this.#places.length > 0
    this.end()
    if (!wasDragged) return
    swallowClick()
    const fromId = this.row.dataset.id
    if (fromId && this.#isInside) this.move({ fromId, toId: this.#next?.dataset.id })
  }
}

/** A copy that lies over the row, outside the list's flow. */
function floatingCopy(row: HTMLElement): HTMLElement {
  const { left, top, width, height } = row.getBoundingClientRect()
  const copy = document.importNode(row, true)
  copy.removeAttribute('data-id')
  copy.classList.add('dragging')
  copy.inert = true
  copy.style.cssText = `position: fixed; z-index: 9999; box-sizing: border-box; margin: 0; transition: none;
    left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px`
  row.parentElement?.append(copy)
  return copy
}

/** The click that the browser makes of a drag's release, if it makes one. */
function swallowClick(): void {
  const swallow = (event: Event) => event.stopPropagation()
  window.addEventListener('click', swallow, true)
  setTimeout(() => window.removeEventListener('click', swallow, true))
}
