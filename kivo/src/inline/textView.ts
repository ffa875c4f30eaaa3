import { countBefore } from '@quirelle/primitives'
import type { TextBlock } from '../engine'
import { childrenOf, inWindow } from '../page/groupBundles'
import { isLeftOut, keepLaidOut } from '../page/keepLaidOut'
import { divideText, followPlaces, partBetween, type Stretch, shownInCell } from './divideText'
import { InlineView } from './inlineView'
import { keepSelection } from './keepSelection'
import { lineToMove } from './lineEnds'
import { getTextContent, offsetAt, type PagePosition } from './pagePosition'
import { isPointedAt, Passage } from './passage'
import { arrangePassages, isBundle } from './passageBundles'
import { Drawing, type DrawingSettings } from './renderer/drawing'
import { type InlineToken, isBreakTag } from './token'

/** So many characters from the start on may be in the window of a text that is yet to come into the page. */
const FIRST = 6000
/** So many are drawn at once of one that stands there, and then what the window shows. */
const FIRST_SHOWN = 1500
/** Where passages are drawn and have to meet without a trace: nearly as far as a page key leads. */
const AROUND_WINDOW = { rootMargin: '75% 0px', scrollMargin: '75% 0px' }
/** What is drawn at once reaches so many heights of the window beyond it: a change may take some lines away. */
const BESIDE = 0.1
/** While the user types, only what a turn of the wheel can bring into the window has to be drawn. */
const WHILE_TYPING = 0.25
/** So many milliseconds of a frame may go to the ends of lines: hundreds of formulas are laid out anew for them. */
const FITTING = 100
const BESIDE_WINDOW = { rootMargin: '20% 0px', scrollMargin: '20% 0px' }

/**
 * The inline view of a text. A long one stands in passages, since the browser lays out and walks through all of a block at
 * each key.
 */
export class TextView {
  /** How it was drawn last. */
  drawing: Drawing | null = null
  /** All of it in one view, or the passages of a long text. */
  private shown: InlineView | readonly Passage[] = []
  private tokens: readonly InlineToken[] = []
  private inWindow: IntersectionObserver | null = null
  /** Passages that may no longer end where a line does. */
  private readonly unfit = new Set<Passage>()
  private willFit = false
  /** Tells when the window comes near one of those that are spared. */
  private besideWindow: IntersectionObserver | null = null
  /** More has been drawn than what typing needs. */
  private canSpare = true
  /** The window has not moved since the text was changed. */
  private isWindowStill = false
  /** The browser has added or removed passages by itself. */
  private isRearranged = false

  /** `drawLate` is called when the window has moved, or lines have. */
  constructor(
    private readonly element: HTMLElement,
    private readonly content: TextBlock,
    private readonly drawLate: (draw: () => void) => void,
  ) {}

  /** Records a change that the browser has made. */
  notice(edit: MutationRecord): void {
    if (this.shown instanceof InlineView) {
      this.shown.notice(edit)
      return
    }
    if (edit.target === this.element || isBundle(edit.target)) this.isRearranged = true
    this.passages[this.indexOfPassage(edit.target)]?.notice(edit)
  }

  private get passages(): readonly Passage[] {
    return this.shown instanceof InlineView ? [] : this.shown
  }

  /** The place of the passage that holds a node, or -1. */
  private indexOfPassage(inner: Node): number {
    let node: Node | null = this.passages.length > 0 ? inner : null
    while (node && !isBundle(node.parentNode)) node = node.parentNode
    return node ? this.passages.findIndex(({ element }) => element === node) : -1
  }

  /**
   * The text as it stands in the page, where the browser may have written. Reading all of a long one takes
   * milliseconds.
   */
  get shownText(): string {
    const { passages, drawing } = this
    if (!drawing || passages.length === 0 || this.isRearranged) return getTextContent(this.element)
    const { text } = drawing.settings
    const first = passages.findIndex(({ isChanged }) => isChanged)
    const last = passages.findLastIndex(({ isChanged }) => isChanged)
    const changed = passages.slice(first, last + 1)
    const [start, end] = [changed[0]?.stretch.start, changed.at(-1)?.stretch.end]
    if (start === undefined || end === undefined) return text
    return (
      text.slice(0, start) + changed.map(({ element }) => getTextContent(element)).join('') + text.slice(end)
    )
  }

  /** The offset that a position stands for. What comes before its passage need not be looked at. */
  offsetAt(position: PagePosition): number {
    const { passages, element } = this
    const index = this.isRearranged ? -1 : this.indexOfPassage(position.node)
    const passage = passages[index]
    if (!passage || passages.slice(0, index).some(({ isChanged }) => isChanged))
      return offsetAt(element, position)
    return passage.stretch.start + offsetAt(passage.element, position)
  }

  draw(tokens: readonly InlineToken[], settings: DrawingSettings): void {
    const isSame = tokens === this.tokens && settings.text === this.drawing?.settings.text
    if (isSame && this.passages.length > 0 && !this.isRearranged) {
      // The caret has moved in it.
      this.drawing = new Drawing(settings, true)
      this.drawParts(this.drawing)
      return
    }
    // Each key comes here twice: when it has written, and when it is released.
    if (isSame && this.shown instanceof InlineView && this.shown.shows(tokens, new Drawing(settings))) return
    this.drawAll(tokens, settings)
  }

  private drawAll(tokens: readonly InlineToken[], settings: DrawingSettings): void {
    const known = this.passagesIn(settings.text)
    this.tokens = tokens
    // A cell is as wide as what it shows, also where that is out of sight.
    const isCell = this.content.blockName === 'table.cell.content'
    const stretches = isCell ? [] : divideText(settings.text, tokens, known)
    const drawing = new Drawing(settings, stretches.length > 1)
    this.drawing = drawing
    if (drawing.isDivided) {
      this.drawPassages(stretches, known, drawing)
    } else {
      const whole = this.shown instanceof InlineView ? this.shown : new InlineView(this.element)
      this.shown = whole
      whole.draw(isCell ? shownInCell(tokens, settings.text) : tokens, drawing)
    }
  }

  /** The passages that still stand there, by the places where they start in a changed text. */
  private passagesIn(text: string): ReadonlyMap<number, Passage> {
    const { passages, drawing, element } = this
    const known = new Map<number, Passage>()
    if (passages.length === 0) return known
    const placeAfter = followPlaces(drawing?.settings.text ?? '', text)
    for (const passage of passages) {
      const start = element.contains(passage.element) ? placeAfter(passage.stretch.start) : null
      if (start !== null) known.set(start, passage)
    }
    return known
  }

  private drawPassages(
    stretches: readonly Stretch[],
    known: ReadonlyMap<number, Passage>,
    drawing: Drawing,
  ): void {
    this.watch()
    // So may those beside what stands there already, where a text has come in.
    const places = [0, ...known.keys()]
    const isShown = this.element.isConnected
    const reach = isShown ? FIRST_SHOWN : FIRST
    const mayBeNear = ({ start }: Stretch): boolean => {
      const place = places[countBefore(places, (one) => one < start - reach)]
      return place !== undefined && place < start + reach
    }
    const passages = stretches.map((stretch) => {
      const passage =
        known.get(stretch.start) ?? new Passage(stretch, mayBeNear(stretch), drawing.settings.text)
      passage.stretch = stretch
      return passage
    })
    const [before, now] = [new Set(this.passages), new Set(passages)]
    for (const passage of before) if (!now.has(passage)) this.inWindow?.unobserve(passage.element)
    for (const passage of now) if (!before.has(passage)) this.inWindow?.observe(passage.element)
    const areInPlace =
      !this.isRearranged &&
      passages.length === this.passages.length &&
      passages.every((passage, index) => passage === this.passages[index])
    this.shown = passages
    this.isRearranged = false
    const draw = (): void => {
      if (this.canSpare) this.sparePassages(drawing)
      this.drawParts(drawing)
      if (!areInPlace) arrangePassages(this.element, passages)
    }
    this.isWindowStill = true
    if (areInPlace) {
      draw()
      return
    }
    keepSelection(this.element, draw, [this.element], (end) => this.passageKeeping(end))
    if (isShown) this.drawWindow(WHILE_TYPING, (show) => show())
  }

  /** The element of the passage that holds a position and will go on holding the character there. */
  private passageKeeping(position: PagePosition): Element | null {
    const passage = this.passages[this.indexOfPassage(position.node)]
    if (!passage) return null
    const { start, end } = passage.stretch
    const left = end - start - offsetAt(passage.element, position)
    return left > 0 || (left === 0 && passage === this.passages.at(-1)) ? passage.element : null
  }

  private drawParts(drawing: Drawing): void {
    const { passages } = this
    for (const [index, passage] of passages.entries()) {
      const around = {
        start: passages[index - 1]?.stretch.start ?? 0,
        end: (passages[index + 1] ?? passage).stretch.end,
      }
      passage.leavesOutMarks = !isPointedAt(around, drawing)
      if (passage.draw(drawing)) this.fitSoon(passage)
    }
  }

  /** Each format near the caret costs the browser time at each key, also those that are out of sight. */
  private sparePassages(drawing: Drawing): void {
    const drawn = this.passages
      .filter(({ isDrawn }) => isDrawn)
      .map((passage) => ({
        passage,
        box: passage.element.getBoundingClientRect(),
        isPointed: isPointedAt(passage.stretch, drawing),
      }))
    // Otherwise the page is about to scroll back to the caret.
    if (!drawn.some(({ box, isPointed }) => isPointed && !isOutside(box, 0))) return
    this.canSpare = false
    const spared = drawn.filter(({ box, isPointed }) => !isPointed && isOutside(box, WHILE_TYPING))
    if (spared.length === 0) return
    for (const { passage, box } of spared) this.spare(passage, box)
  }

  private spare(passage: Passage, { height }: DOMRectReadOnly): void {
    passage.spare(height)
    this.besideWindow ??= new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) this.showWindow()
    }, BESIDE_WINDOW)
    this.besideWindow.observe(passage.element)
  }

  /** Draws what the window shows. After a jump the browser reports that some frames too late. */
  showWindow(): void {
    if (this.passages.length === 0) return
    this.endSparing()
    this.drawWindow()
  }

  /** What is drawn is higher or lower than its source, which may bring more into the window. */
  private drawWindow(margin = BESIDE, drawLate = this.drawLate): void {
    const { drawing, element } = this
    // Out of the page, everything has the same place.
    if (!drawing || !element.isConnected) return
    const find = (): Passage[] => this.plainInWindow(drawing, margin)
    for (let plain = find(); plain.length > 0; plain = find()) {
      this.canSpare = true
      drawLate(() => {
        for (const passage of plain) {
          keepLaidOut(passage.element)
          passage.show(drawing)
        }
      })
      for (const passage of plain) {
        this.fitSoon(passage)
        // It may be gone again before the browser has seen it there, and is to be reported in any case.
        this.inWindow?.unobserve(passage.element)
        this.inWindow?.observe(passage.element)
        this.besideWindow?.unobserve(passage.element)
      }
    }
  }

  private plainInWindow(drawing: Drawing, margin: number): Passage[] {
    const bundles = inWindow(childrenOf(this.element), margin)
    for (const bundle of bundles) if (isLeftOut(bundle)) keepLaidOut(bundle)
    const seen = new Set(bundles.flatMap((bundle) => inWindow(childrenOf(bundle), margin)))
    return this.passages.filter(
      ({ element, isDrawn, stretch }) => !isDrawn && seen.has(element) && !isPointedAt(stretch, drawing),
    )
  }

  /** Draws what was spared while the user typed, as the window moves. */
  private endSparing(): void {
    this.isWindowStill = false
    const { drawing, besideWindow } = this
    if (!besideWindow || !drawing) return
    besideWindow.disconnect()
    this.besideWindow = null
    this.canSpare = true
    this.drawLate(() => {
      for (const passage of this.passages) {
        passage.endSparing()
        passage.move(drawing)
      }
    })
    for (const passage of this.passages) this.fitSoon(passage)
  }

  /** Whether a passage need not be drawn before the user has done typing. */
  private canWait({ isDrawn }: Passage, box: DOMRectReadOnly): boolean {
    const isTypedIn = this.isWindowStill && (this.drawing?.settings.caret.length ?? 0) > 0
    return isTypedIn && !isDrawn && isOutside(box, WHILE_TYPING)
  }

  private watch(): void {
    if (this.inWindow) return
    const follow = (target: EventTarget | null, change: (passage: Passage) => void): void => {
      const passage = this.passages.find(({ element }) => element === target)
      const { drawing } = this
      if (!passage || !drawing) return
      change(passage)
      this.canSpare = true
      this.drawLate(() => passage.move(drawing))
      this.fitSoon(passage)
    }
    this.inWindow = new IntersectionObserver((entries) => {
      for (const { target, isIntersecting, boundingClientRect } of entries)
        follow(target, (passage) => {
          passage.isInWindow = isIntersecting
          if (isIntersecting && this.canWait(passage, boundingClientRect))
            this.spare(passage, boundingClientRect)
        })
      if (entries.some(({ isIntersecting }) => isIntersecting)) this.drawWindow()
    }, AROUND_WINDOW)
    let width = 0
    new ResizeObserver(([entry]) => {
      const before = width
      width = entry?.contentRect.width || before
      // It is out of the page, or not shown.
      if (entry?.contentRect.width === 0) return
      for (const passage of this.passages) this.fitSoon(passage)
      if (before === 0 || width === before) return
      requestAnimationFrame(() => {
        for (const passage of this.passages) passage.setHeight('')
        this.showWindow()
      })
    }).observe(this.element)
    this.element.addEventListener('contentvisibilityautostatechange', (event) => {
      if (event instanceof ContentVisibilityAutoStateChangeEvent)
        follow(event.target, (passage) => {
          passage.isNear = !event.skipped
        })
    })
  }

  /** Where lines end is known with the next frame. */
  private fitSoon(passage: Passage): void {
    this.unfit.add(passage)
    if (this.willFit) return
    this.willFit = true
    requestAnimationFrame(() => {
      this.willFit = false
      if (!this.content.isComposed) this.drawLate(() => this.fitLines())
    })
  }

  /** Has the passages in the window end where a line of the whole text does. */
  private fitLines(): void {
    const unfit = new Set(this.unfit)
    this.unfit.clear()
    const end = performance.now() + FITTING
    for (let index = 1; index < this.passages.length; index++) {
      if (performance.now() > end) {
        for (const passage of this.passages.slice(index - 1)) if (unfit.has(passage)) this.fitSoon(passage)
        return
      }
      const [passage, next] = [this.passages[index - 1], this.passages[index]]
      const { drawing } = this
      if (!drawing || !passage?.isInWindow || !next?.isInWindow) continue
      if (!passage.isDrawn || !next.isDrawn) continue
      if (!(unfit.has(passage) || unfit.has(next)) || endsLine(passage.stretch, drawing)) continue
      const seam = lineToMove(passage, next, drawing.settings.text)
      if (seam === null) continue
      unfit.add(next)
      next.stretch = partBetween(this.tokens, seam, next.stretch.end)
      const { start } = passage.stretch
      if (seam === start) {
        // Nothing is left of the passage. Dividing the text anew could bring it back, and so on without end.
        this.shown = this.passages.filter((one) => one !== passage)
        this.inWindow?.unobserve(passage.element)
        keepSelection(this.element, () => {
          next.draw(drawing)
          arrangePassages(this.element, this.passages)
        })
        index--
        continue
      }
      passage.stretch = partBetween(this.tokens, start, seam)
      const draw = (): void => {
        passage.draw(drawing)
        next.draw(drawing)
      }
      // Letters are counted from the start of the element.
      const { parentElement: bundle } = passage.element
      const around = bundle?.contains(next.element) ? bundle : this.element
      keepSelection(around, draw, [passage.element, next.element])
    }
    this.unfit.clear()
  }
}

/** Whether something is further from the window than so many of its heights. */
const isOutside = ({ top, bottom }: DOMRectReadOnly, margin: number): boolean =>
  bottom < -margin * innerHeight || top > (1 + margin) * innerHeight

/** Whether the line ends there in any window. */
function endsLine({ tokens }: Stretch, { settings }: Drawing): boolean {
  const last = tokens.at(-1)
  if (last?.type === 'soft_line_break') return !settings.softNewlineAsSpace
  return last?.type === 'hard_line_break' || (last !== undefined && isBreakTag(last))
}
