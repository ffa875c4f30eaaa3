import { inWindow, NEAR } from '../page/groupBundles'
import { divideText, followPlaces, type Stretch } from './divideText'
import { InlineView } from './inlineView'
import { keepSelection } from './keepSelection'
import { Passage } from './passage'
import { Drawing, type DrawingSettings } from './renderer/drawing'
import type { InlineToken } from './token'

/** The first passages may be in the window before the browser tells what is near. */
const FIRST = 2
/** So far from the window, in its heights, the browser has long ceased to lay out a block. */
const GONE = 3

/**
 * The inline view of a text. A long one stands in passages, since the browser lays out and walks through all of a block at
 * each key.
 */
export class TextView {
  /** How it was drawn last. */
  drawing: Drawing | null = null
  private whole: InlineView | null = null
  private passages: readonly Passage[] = []
  private isListening = false

  /** `drawLate` is called for a passage that comes near the window, or leaves it. */
  constructor(
    private readonly element: HTMLElement,
    private readonly canBeDivided: boolean,
    private readonly drawLate: (draw: () => void) => void,
  ) {}

  /** Records a change that the page has made. */
  notice(edit: MutationRecord): void {
    this.whole?.notice(edit)
    let node: Node | null = this.passages.length > 0 ? edit.target : null
    while (node && node.parentNode !== this.element) node = node.parentNode
    if (node) this.passages.find(({ element }) => element === node)?.notice(edit)
  }

  draw(tokens: readonly InlineToken[], settings: DrawingSettings): void {
    const known = this.passagesIn(settings.text)
    const seams = [...known.keys()].filter((start) => start > 0)
    const drawing = new Drawing(settings)
    this.drawing = drawing
    const stretches = this.canBeDivided ? divideText(settings.text, tokens, seams) : []
    if (stretches.length > 1) {
      this.drawPassages(stretches, known, drawing)
    } else {
      this.passages = []
      this.whole ??= new InlineView(this.element)
      this.whole.draw(tokens, drawing)
    }
  }

  /** The passages that still stand there, by the places where they start in a changed text. */
  private passagesIn(text: string): ReadonlyMap<number, Passage> {
    const { passages, drawing, element } = this
    const known = new Map<number, Passage>()
    if (passages.length === 0) return known
    const placeAfter = followPlaces(drawing?.settings.text ?? '', text)
    for (const passage of passages) {
      const start = passage.element.parentNode === element ? placeAfter(passage.stretch.start) : null
      if (start !== null) known.set(start, passage)
    }
    return known
  }

  private drawPassages(
    stretches: readonly Stretch[],
    known: ReadonlyMap<number, Passage>,
    drawing: Drawing,
  ): void {
    this.whole = null
    this.listen()
    const passages = stretches.map((stretch, index) => {
      const passage = known.get(stretch.start) ?? new Passage(stretch, known.size > 0 || index < FIRST)
      passage.stretch = stretch
      return passage
    })
    this.passages = passages
    const { childNodes } = this.element
    const areInPlace =
      childNodes.length === passages.length &&
      passages.every((passage, index) => passage.element === childNodes[index])
    const draw = (): void => {
      this.drawParts(drawing)
      if (!areInPlace) this.arrange()
    }
    if (areInPlace) draw()
    else keepSelection(this.element, draw)
  }

  /** Puts the passages into the element. The page drops a selection whose element is moved: those that stand there stay. */
  private arrange(): void {
    const wanted = new Set<Node>(this.passages.map((passage) => passage.element))
    for (const node of [...this.element.childNodes]) if (!wanted.has(node)) node.remove()
    let next = this.element.firstChild
    for (const node of wanted)
      if (node === next) next = node.nextSibling
      else this.element.insertBefore(node, next)
  }

  private drawParts(drawing: Drawing): void {
    const { passages } = this
    for (const [index, passage] of passages.entries())
      passage.draw(drawing, passages[index - 1], passages[index + 1])
  }

  /** The browser tells when a passage in a block of its own comes near the window. */
  private listen(): void {
    if (this.isListening) return
    this.isListening = true
    this.element.addEventListener('contentvisibilityautostatechange', (event) => {
      const passage = this.passages.find(({ element }) => element === event.target)
      const { drawing } = this
      if (!passage || !drawing || !(event instanceof ContentVisibilityAutoStateChangeEvent)) return
      this.drawLate(() => {
        if (this.followWindow(event.skipped ? null : passage)) this.drawParts(drawing)
      })
    })
  }

  /** Takes the passages that the window has left out of its flow of lines, and others in. Returns whether there were any. */
  private followWindow(reported: Passage | null): boolean {
    const { passages } = this
    const near = passages.filter(({ isNear }) => isNear)
    for (const passage of near.slice(1)) passage.keepIndent()
    const boxes = near.map(({ element }) => element.getBoundingClientRect())
    // One that has left and comes back within a frame is not reported.
    const elements = passages.map(({ element }) => element)
    const shown = new Set<HTMLElement | undefined>([...inWindow(elements, NEAR), reported?.element])

    let hasChanged = false
    for (const [index, passage] of near.entries()) {
      const { top = 0, bottom = 0 } = boxes[index] ?? {}
      if (bottom > -GONE * innerHeight && top < (1 + GONE) * innerHeight) continue
      passage.leave((boxes[index + 1]?.top ?? bottom) - top)
      hasChanged = true
    }
    for (const passage of passages) {
      if (passage.isNear || !shown.has(passage.element)) continue
      passage.isNear = true
      hasChanged = true
    }
    return hasChanged
  }
}
