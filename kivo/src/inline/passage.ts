import { keepLaidOut } from '../page/keepLaidOut'
import type { Stretch } from './divideText'
import { InlineView } from './inlineView'
import { keepSelection } from './keepSelection'
import type { Drawing } from './renderer/drawing'
import { element } from './renderer/element'
import { withHiddenEnd } from './renderer/hiddenEnd'
import type { SourceRange } from './token'

const WITHOUT_MARKS = 'pk-without-marks'
/** How many characters a line may have, to guess a height. */
const LINE = 90

/**
 * A part of a long text in an element that the browser skips while it is out of sight. It is drawn when the window comes
 * near, and until the browser skips it; elsewhere its source stands there plain.
 */
export class Passage {
  readonly element = element('span', `pk-passage ${WITHOUT_MARKS}`)
  /** What stands there: the drawn tokens, or the plain source. Null when it has to be replaced in any case. */
  private shown: InlineView | string | null = null

  /** How many it will take, roughly. */
  readonly lines: number

  /** In the window or right beside it. What the browser lays out reaches much further, and each format there costs time at each key. */
  isInWindow: boolean

  /** It is not drawn although it is in the window or beside it. */
  private isSpared = false

  /** `isNear` tells whether the browser lays it out. */
  constructor(
    public stretch: Stretch,
    public isNear: boolean,
    text: string,
  ) {
    this.isInWindow = isNear
    this.lines = linesOf(text.slice(stretch.start, stretch.end))
    // In one go: a long text has hundreds of passages.
    this.element.style.cssText = `content-visibility: auto; contain-intrinsic-size: ${reserved(this.lines)}`
    if (isNear) keepLaidOut(this.element)
  }

  /** Records a change that the browser has made. */
  notice(edit: MutationRecord): void {
    if (this.shown instanceof InlineView) this.shown.notice(edit)
    else this.shown = null
  }

  /** The browser has written there since it was drawn. */
  get isChanged(): boolean {
    return this.shown instanceof InlineView ? this.shown.isChanged : this.shown === null
  }

  /** The window has moved. */
  move(drawing: Drawing): void {
    // There it is drawn wherever it is, and an input method may be writing.
    if (!isPointedAt(this.stretch, drawing)) this.draw(drawing)
  }

  /** It is in the window, which the browser has yet to report. */
  show(drawing: Drawing): void {
    this.isNear = true
    this.isInWindow = true
    this.isSpared = false
    this.draw(drawing)
  }

  /**
   * Whether marks that take no room are left out of the layout. At each key the browser walks through those that are not. The
   * caret needs them where it can get to with one step: what is left out is no place for it.
   */
  set leavesOutMarks(leavesOut: boolean) {
    this.element.classList.toggle(WITHOUT_MARKS, leavesOut)
  }

  get isDrawn(): boolean {
    return this.shown instanceof InlineView
  }

  /** While the user types beside it, the browser gets less of it to walk through: its source, in the height that it has. */
  spare(height: number): void {
    this.isSpared = true
    if (!this.isDrawn) return
    this.shown = null
    this.setHeight(`${height}px`)
  }

  endSparing(): void {
    this.isSpared = false
  }

  /** An empty one is that of what stands there. */
  setHeight(height: string): void {
    const { style } = this.element
    if (style.height === height) return
    style.height = height
    // Also in a frame in which the browser may not skip it.
    style.overflow = height && 'clip'
    style.overflowClipMargin = height && '0px'
  }

  /** Returns whether its lines may have changed. */
  draw(drawing: Drawing): boolean {
    const { start, end, tokens } = this.stretch
    const { text } = drawing.settings
    const isLast = end === text.length
    const isPointed = isPointedAt(this.stretch, drawing)
    if (isPointed) this.isSpared = false
    if (isPointed || (!this.isSpared && (this.isInWindow || (this.isNear && this.isDrawn)))) {
      const isPlain = !isPointed && drawing.matchesIn(this.stretch).length === 0
      const view = this.shown instanceof InlineView ? this.shown : new InlineView(this.element)
      if (view.shows(tokens, drawing, { endsPassage: !isLast, isPlain })) return false
      this.setHeight('')
      this.shown = view
      view.draw(tokens, drawing, !isLast)
      return true
    }
    const source = text.slice(start, end)
    if (this.shown === source) return false
    if (typeof this.shown === 'string') this.setHeight('')
    this.shown = source
    const fill = (): void => this.element.replaceChildren(...(isLast ? [source] : withHiddenEnd(source)))
    if (this.element.hasChildNodes()) keepSelection(this.element, fill)
    else fill()
    return false
  }
}

/** The height of an element until it has been laid out: from then on, the browser knows better. */
export function reserveLines({ style }: HTMLElement, lines: number): void {
  style.containIntrinsicSize = reserved(lines)
}

const reserved = (lines: number): string => `auto none auto ${lines}lh`

const linesOf = (source: string): number =>
  source.split(/\n|<br/).reduce((sum, { length }) => sum + Math.max(1, Math.ceil(length / LINE)), 0)

/** Whether the caret, or the search match to which the page is scrolled, stands in a stretch of the text. */
export const isPointedAt = ({ start, end }: SourceRange, { settings }: Drawing): boolean =>
  settings.caret.some((offset) => start <= offset && offset <= end) ||
  settings.highlights.some((match) => match.active && match.start < end && start < match.end)
