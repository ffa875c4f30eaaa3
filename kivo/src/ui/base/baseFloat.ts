import {
  autoUpdate,
  computePosition,
  flip,
  type Middleware,
  offset,
  type Placement,
  platform,
  type Rect,
  type ReferenceElement,
  shift,
} from '@floating-ui/dom'
import type { InterfaceText } from '../../config/locale'
import type { BlockNode } from '../../engine'
import { element } from '../../inline/renderer/element'
import type { Kivo } from '../../kivo'
import { findScrollContainer, isRightToLeft } from '../../utils/dom'
import type { FloatingTool } from '../ui'
import { ClicksThrough } from './clicksThrough'
import type { PointerPlace } from './pointer'
import { closeWithBlock } from './servedBlock'

export interface FloatToolOptions {
  readonly placement?: Placement
  /** In pixels. */
  readonly offsetOptions?: { readonly mainAxis?: number; readonly crossAxis?: number }
}

/** For tools that name the keys of their actions. */
export interface ShortcutOptions extends FloatToolOptions {
  /** False leaves the tool's own keys out, for a host that has key bindings. */
  readonly keyboardShortcuts?: boolean
  /** The host's key for an action, as it is shown; nothing when there is none. */
  readonly getShortcut?: (action: string) => string | undefined
}

/** A host that names keys is the only one to name them: the tool's own would not work there. */
export const getShortcutHint = ({ getShortcut }: ShortcutOptions, action: string, fallback = ''): string =>
  getShortcut ? (getShortcut(action) ?? '') : fallback

/** A key that an input method takes chooses and closes nothing. Some of them show that only in the key code. */
export const isComposingKey = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229

/** Handles beside a block. They are not counted among the shown tools, and never take keys. */
const BUTTON_GROUP: ReadonlySet<string> = new Set(['pk-table-drag-bar', 'pk-front-button'])

/** Pixels that the document may scroll before a tool hides. */
const SCROLL_TOLERANCE = 50
/** Milliseconds in which a host may still scroll to keep the line in view that was typed in. */
const CARET_FOLLOWING = 250
export const EDGE_PADDING = 8

/** What a reference moves with. */
const anchorOf = (reference: ReferenceElement): Element | null =>
  reference instanceof Element ? reference : (reference.contextElement ?? null)

/** Moves a panel that has opened from a tool as far as it reaches out of the window. */
export function keepInWindow(panel: HTMLElement): void {
  panel.style.transform = ''
  const { left, right, top, bottom } = panel.getBoundingClientRect()
  const distance = (start: number, end: number, size: number): number =>
    Math.max(Math.min(size - EDGE_PADDING - end, 0), EDGE_PADDING - start)
  const [x, y] = [distance(left, right, innerWidth), distance(top, bottom, innerHeight)]
  panel.style.transform = `translate(${x}px, ${y}px)`
}

/** The part of the window that shows the document, in all its width: a toolbar can be wider than a narrow document. */
export function heightInView({ domNode }: Kivo): Rect {
  const { top, height } = findScrollContainer(domNode).getBoundingClientRect()
  return { x: 0, y: top, width: innerWidth, height }
}

/** A place in an element, which moves with it. */
export function pinnedTo(contextElement: Element, place: ReferenceElement): ReferenceElement {
  const { x, y, width, height } = place.getBoundingClientRect()
  const { left, top } = contextElement.getBoundingClientRect()
  return {
    contextElement,
    getBoundingClientRect: () => {
      const now = contextElement.getBoundingClientRect()
      return new DOMRect(x - left + now.left, y - top + now.top, width, height)
    },
  }
}

/** Reports when the document has scrolled away from where a tool was shown. */
export class ScrollWatch {
  private baseline: number | null = null
  private followed: Element | null = null
  private settlesAt = 0

  constructor(
    private readonly kivo: Kivo,
    onLeave: () => void,
  ) {
    const onScroll = (): void => {
      if (this.baseline === null) return
      if (performance.now() < this.settlesAt) this.baseline = this.position
      else if (Math.abs(this.position - this.baseline) > SCROLL_TOLERANCE) onLeave()
    }
    kivo.eventCenter.attachDOMEvent(document, 'scroll', onScroll, { capture: true, passive: true })
  }

  /** `followed` is what the tool stands at. When text comes above it, the document scrolls, and it stays where it is. */
  start(followed: Element | null, { isTyped = false } = {}): void {
    this.followed = followed
    this.settlesAt = isTyped ? performance.now() + CARET_FOLLOWING : 0
    this.baseline = this.position
  }

  stop(): void {
    this.baseline = null
  }

  private get position(): number {
    if (this.followed?.isConnected) return this.followed.getBoundingClientRect().top
    return findScrollContainer(this.kivo.domNode).scrollTop + window.scrollY
  }
}

/**
 * A box that floats at a reference and follows it. It is built once and parked out of sight while it is hidden. A click
 * elsewhere, Escape and scrolling hide it; a press on it leaves caret and selection where they are.
 */
export abstract class BaseFloat implements FloatingTool {
  /** True while the tool is shown. */
  status = false
  readonly capturesContentKeydown: boolean = false
  readonly floatBox: HTMLElement
  readonly container: HTMLElement
  protected readonly opensByTyping: boolean = false
  /** For a tool that shows unasked: it keeps clear of the tabs and the title. A menu may need all of the window. */
  protected readonly staysInDocument: boolean = false
  /** For a menu of the pointer, which has no keys of its own: whoever goes on with the keyboard is back in the text. */
  protected readonly closesAtKeys: boolean = false
  protected options: Required<FloatToolOptions>
  private readonly clicksThrough: ClicksThrough
  private readonly scrollWatch: ScrollWatch
  private reference: ReferenceElement | null = null
  private servedBlock: BlockNode | null = null
  private stopFollowing: (() => void) | null = null
  private keyListenerIds: readonly string[] = []

  constructor(
    protected readonly kivo: Kivo,
    readonly name: string,
    options: FloatToolOptions,
  ) {
    this.options = { placement: 'bottom-start', offsetOptions: { mainAxis: 10 }, ...options }
    this.container = element('div', `${name} pk-float-container`)
    this.floatBox = element('div', 'pk-float-wrapper', [this.container])
    this.clicksThrough = new ClicksThrough(this.floatBox)
    this.clicksThrough.keepClicksTogether(kivo)
    this.park()
    document.body.append(this.floatBox)

    this.scrollWatch = new ScrollWatch(kivo, () => this.hide())
    kivo.eventCenter.attachDOMEvent(document, 'click', () => this.hide())
    closeWithBlock(
      kivo,
      () => this.servedBlock,
      () => this.leaveBlock(),
    )
    this.floatBox.addEventListener('keydown', (event) => this.hideAtEscape(event))
    this.floatBox.addEventListener('mousedown', (event) => {
      if (!(event.target instanceof HTMLInputElement)) event.preventDefault()
    })
    this.floatBox.addEventListener('click', (event) => {
      event.preventDefault()
      event.stopPropagation()
    })
  }

  /**
   * Shows the tool at the reference, or moves it there. It stays with the block that it works on, and closes when that is
   * gone.
   */
  show(reference: ReferenceElement, served: BlockNode | null = null): void {
    if (!this.mayShow) return
    this.stopFollowing?.()
    if (this.opensUnderPointer && reference !== this.reference) this.clicksThrough.begin()
    this.reference = reference
    this.servedBlock = served
    this.status = true
    this.floatBox.inert = false
    const { eventCenter, domNode } = this.kivo
    if (this.keyListenerIds.length === 0)
      this.keyListenerIds = [
        eventCenter.attachDOMEvent(domNode, 'keydown', (event) => this.pressInText(event)),
        eventCenter.attachDOMEvent(document, 'keydown', (event) => this.pressElsewhere(event), true),
      ]
    const isFollowing = reference instanceof Element || reference.contextElement !== undefined
    const place = isFollowing || !served?.domNode ? reference : pinnedTo(served.domNode, reference)
    this.scrollWatch.start(anchorOf(place), { isTyped: this.opensByTyping })
    this.follow(place)
    this.report()
  }

  hide(): void {
    if (!this.status) return
    this.status = false
    this.reference = null
    this.servedBlock = null
    this.stopFollowing?.()
    this.scrollWatch.stop()
    for (const id of this.keyListenerIds) this.kivo.eventCenter.detachDOMEvent(id)
    this.keyListenerIds = []
    // Whoever hides the tool may be in the middle of changing the document.
    if (this.floatBox.contains(document.activeElement)) queueMicrotask(() => this.giveFocusBack())
    this.park()
    this.report()
  }

  destroy(): void {
    this.stopFollowing?.()
    this.floatBox.remove()
  }

  /** The block that the tool works on is gone, or holds something else. */
  protected leaveBlock(): void {
    this.hide()
  }

  /** Whether the tool comes to where the pointer is, which may be about to click: it takes no click before it could be seen. */
  protected get opensUnderPointer(): boolean {
    return false
  }

  protected get mayShow(): boolean {
    const { isReadOnly, editor } = this.kivo
    return !isReadOnly && !editor.textDrag?.isDragging && this.floatBox.isConnected
  }

  /** Whether the pointer is on the tool, even where its clicks still go through. */
  protected isUnder(place: PointerPlace): boolean {
    return this.status && place.isWithin(this.floatBox)
  }

  /** A key in the document while the tool is shown. A hidden tool costs a key nothing. */
  protected pressInText(event: KeyboardEvent): void {
    if (this.closesAtKeys && !isComposingKey(event)) this.hide()
    else this.hideAtEscape(event)
  }

  protected getPositionMiddleware(): Middleware[] {
    const boundary = this.staysInDocument ? heightInView(this.kivo) : 'clippingAncestors'
    return [
      offset(this.options.offsetOptions),
      flip({ boundary }),
      shift({ boundary, padding: EDGE_PADDING, crossAxis: true }),
    ]
  }

  /** Looks up a text of the tool. */
  protected t(key: InterfaceText): string {
    return this.kivo.i18n.t(key)
  }

  /** A click on a tool leaves the focus where it is, such as in a list beside the document. */
  private pressElsewhere(event: KeyboardEvent): void {
    const isHere = [this.kivo.domNode, this.floatBox].some((place) => event.composedPath().includes(place))
    if (!isHere) this.hideAtEscape(event)
  }

  private hideAtEscape(event: KeyboardEvent): void {
    if (event.key === 'Escape' && !isComposingKey(event)) this.hide()
  }

  private follow(reference: ReferenceElement): void {
    const { floatBox } = this
    const anchor = anchorOf(reference)
    const isRTL = (): boolean => isRightToLeft(anchor ?? this.kivo.domNode)
    let isCurrent = true
    const place = async (): Promise<void> => {
      const { x, y, middlewareData } = await computePosition(reference, floatBox, {
        placement: this.options.placement,
        middleware: this.getPositionMiddleware(),
        platform: { ...platform, isRTL },
      })
      if (!isCurrent) return
      const isGone = anchor?.isConnected === false
      if (isGone || middlewareData.hide?.referenceHidden) this.hide()
      else
        Object.assign(floatBox.style, { left: `${Math.round(x)}px`, top: `${Math.round(y)}px`, opacity: '1' })
    }
    const stop = autoUpdate(reference, floatBox, place)
    this.stopFollowing = () => {
      isCurrent = false
      stop()
      this.stopFollowing = null
    }
  }

  /** Out of sight, and out of reach for Tab and for a screen reader. */
  private park(): void {
    Object.assign(this.floatBox.style, { left: '-9999px', top: '-9999px', opacity: '0' })
    this.floatBox.inert = true
  }

  private giveFocusBack(): void {
    const focused = document.activeElement
    const isLost = focused === document.body || this.floatBox.contains(focused)
    const { kivo } = this
    const selection = isLost && !this.status && kivo.domNode.isConnected ? kivo.getSelectionState() : null
    if (!selection) return
    kivo.domNode.focus({ preventScroll: true })
    kivo.setSelection(selection)
  }

  private report(): void {
    const event = BUTTON_GROUP.has(this.name) ? 'kivo-float-button' : 'kivo-float'
    this.kivo.eventCenter.emit(event, this, this.status)
  }
}
