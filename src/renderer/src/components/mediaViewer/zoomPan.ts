/** The content is moved by `x` and `y` pixels, then scaled about its own centre. */
interface ZoomState {
  readonly scale: number
  readonly x: number
  readonly y: number
}

interface Size {
  readonly width: number
  readonly height: number
}

export const IDENTITY: ZoomState = { scale: 1, x: 0, y: 0 }

const MIN_SCALE = 0.1
const MAX_SCALE = 16
const WHEEL_ZOOM_PER_PIXEL = 0.001
/** A pinch on a touchpad arrives as small turns of the wheel with Ctrl held. */
const PINCH_ZOOM_BOOST = 3

const clampScale = (scale: number): number => Math.min(MAX_SCALE, Math.max(MIN_SCALE, scale))

/** What is under the point (px, py) stays there. (cx, cy) is the centre of the viewport. */
export function zoomAt(
  state: ZoomState,
  factor: number,
  px: number,
  py: number,
  cx: number,
  cy: number,
): ZoomState {
  const scale = clampScale(state.scale * factor)
  const k = scale / state.scale
  if (k === 1) return state
  return { scale, x: (px - cx) * (1 - k) + k * state.x, y: (py - cy) * (1 - k) + k * state.y }
}

/** Exponential, so that it does not matter into how many events a turn of the wheel is split. */
export const wheelZoomFactor = ({ deltaY, ctrlKey }: Pick<WheelEvent, 'deltaY' | 'ctrlKey'>): number =>
  Math.exp(-deltaY * WHEEL_ZOOM_PER_PIXEL * (ctrlKey ? PINCH_ZOOM_BOOST : 1))

/** Fitting never enlarges. */
export function fitScale(content: Size, viewport: Size): number {
  if (content.width <= 0 || content.height <= 0) return 1
  return clampScale(Math.min(1, viewport.width / content.width, viewport.height / content.height))
}

const pan = (state: ZoomState, dx: number, dy: number): ZoomState => ({
  ...state,
  x: state.x + dx,
  y: state.y + dy,
})

const toTransform = ({ scale, x, y }: ZoomState): string => `translate(${x}px, ${y}px) scale(${scale})`

/** Zooms and moves content that stands in the middle of its viewport. It writes one transform, and lays nothing out. */
export class ZoomPanController {
  readonly #viewport: HTMLElement
  readonly #content: HTMLElement
  readonly #onChange: ((state: ZoomState) => void) | undefined
  readonly #listening = new AbortController()
  #state = IDENTITY
  /** Where the pointer was last seen during a drag. */
  #grip: { readonly clientX: number; readonly clientY: number } | null = null

  constructor(
    viewport: HTMLElement,
    content: HTMLElement,
    {
      wheelSurface = viewport,
      onChange,
    }: { wheelSurface?: HTMLElement; onChange?(state: ZoomState): void } = {},
  ) {
    this.#viewport = viewport
    this.#content = content
    this.#onChange = onChange
    content.style.transformOrigin = 'center'
    const { signal } = this.#listening
    wheelSurface.addEventListener('wheel', (event) => this.#turn(event), { signal, passive: false })
    viewport.addEventListener('mousedown', (event) => this.#startDrag(event), { signal })
    document.addEventListener('mousemove', (event) => this.#drag(event), { signal })
    document.addEventListener('mouseup', () => this.#endDrag(), { signal })
  }

  zoomBy(factor: number): void {
    this.#apply(zoomAt(this.#state, factor, 0, 0, 0, 0))
  }

  panBy(dx: number, dy: number): void {
    this.#apply(pan(this.#state, dx, dy))
  }

  fit(): void {
    const content = { width: this.#content.offsetWidth, height: this.#content.offsetHeight }
    const viewport = { width: this.#viewport.clientWidth, height: this.#viewport.clientHeight }
    this.#apply({ ...IDENTITY, scale: fitScale(content, viewport) })
  }

  actualSize(): void {
    this.#apply(IDENTITY)
  }

  destroy(): void {
    this.#endDrag()
    this.#listening.abort()
  }

  #turn(event: WheelEvent): void {
    event.preventDefault()
    const { left, top, width, height } = this.#viewport.getBoundingClientRect()
    const { clientX, clientY } = event
    this.#apply(
      zoomAt(this.#state, wheelZoomFactor(event), clientX, clientY, left + width / 2, top + height / 2),
    )
  }

  #startDrag(event: MouseEvent): void {
    if (event.button !== 0) return
    event.preventDefault()
    this.#grip = event
    this.#viewport.style.cursor = 'grabbing'
  }

  #drag(event: MouseEvent): void {
    if (!this.#grip) return
    this.panBy(event.clientX - this.#grip.clientX, event.clientY - this.#grip.clientY)
    this.#grip = event
  }

  #endDrag(): void {
    this.#grip = null
    this.#viewport.style.cursor = 'grab'
  }

  #apply(state: ZoomState): void {
    this.#state = state
    this.#content.style.transform = toTransform(state)
    this.#onChange?.(state)
  }
}
