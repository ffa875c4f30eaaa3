import { divideText, followPlaces, type Stretch } from './divideText'
import { InlineView } from './inlineView'
import { keepSelection } from './keepSelection'
import { Passage } from './passage'
import { Drawing, type DrawingSettings } from './renderer/drawing'
import type { InlineToken } from './token'

/** The first passages may be in the window before the browser tells what is near. */
const FIRST = 2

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
      for (const passage of passages) passage.draw(drawing)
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

  private listen(): void {
    if (this.isListening) return
    this.isListening = true
    this.element.addEventListener('contentvisibilityautostatechange', (event) => {
      const passage = this.passages.find(({ element }) => element === event.target)
      const { drawing } = this
      if (!passage || !drawing || !(event instanceof ContentVisibilityAutoStateChangeEvent)) return
      this.drawLate(() => passage.move(!event.skipped, drawing))
    })
  }
}
