import { keepLaidOut } from '../page/keepLaidOut'
import type { Stretch } from './divideText'
import { InlineView } from './inlineView'
import { keepSelection } from './keepSelection'
import type { Drawing } from './renderer/drawing'
import { element } from './renderer/element'
import { hideEnd } from './renderer/hiddenEnd'

/** How many characters a line may have, to guess a height. */
const LINE = 90

/**
 * A part of a long text in an element that the browser skips while it is out of sight. It is drawn near the window only;
 * elsewhere its source stands there plain.
 */
export class Passage {
  readonly element = element('span', 'pk-passage')
  private view: InlineView | null = null
  /** The source that stands there plain; null when it is drawn, or the page has changed it. */
  private plain: string | null = null

  constructor(
    public stretch: Stretch,
    private isNear: boolean,
  ) {
    if (isNear) keepLaidOut(this.element)
    else this.element.style.contentVisibility = 'auto'
  }

  /** Records a change that the page has made. */
  notice(edit: MutationRecord): void {
    this.plain = null
    this.view?.notice(edit)
  }

  move(isNear: boolean, drawing: Drawing): void {
    this.isNear = isNear
    // There it is drawn wherever it is, and an input method may be writing.
    if (!isPointedAt(this.stretch, drawing)) this.draw(drawing)
  }

  draw(drawing: Drawing): void {
    const { start, end, tokens } = this.stretch
    const { text } = drawing.settings
    const isLast = end === text.length
    const isPointed = isPointedAt(this.stretch, drawing)
    if (this.isNear || isPointed) {
      const isPlain = !isPointed && drawing.matchesIn(this.stretch).length === 0
      if (isPlain && this.view?.shows(tokens, drawing, !isLast)) return
      this.view ??= new InlineView(this.element)
      this.plain = null
      this.view.draw(tokens, drawing, !isLast)
      return
    }
    const source = text.slice(start, end)
    if (this.plain === source) return
    this.view = null
    this.plain = source
    this.element.style.containIntrinsicSize = `auto none auto ${linesOf(source)}lh`
    keepSelection(this.element, () => {
      const shown = document.createTextNode(source)
      this.element.replaceChildren(shown, ...(isLast ? [] : hideEnd([shown])))
    })
  }
}

const linesOf = (source: string): number =>
  source.split(/\n|<br/).reduce((sum, { length }) => sum + Math.max(1, Math.ceil(length / LINE)), 0)

/** Whether the caret, or the search match to which the page is scrolled, stands in a stretch of the text. */
const isPointedAt = ({ start, end }: Stretch, { settings }: Drawing): boolean =>
  settings.caret.some((offset) => start <= offset && offset <= end) ||
  settings.highlights.some((match) => match.active && match.start < end && start < match.end)
