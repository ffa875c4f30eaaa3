import { isRightToLeft } from '../utils/dom'
import type { Stretch } from './divideText'
import { InlineView } from './inlineView'
import { keepSelection } from './keepSelection'
import type { Drawing } from './renderer/drawing'
import { element } from './renderer/element'
import { hideEnd } from './renderer/hiddenEnd'

/** How many characters a line may have, to guess a height. */
const LINE = 90

/**
 * A part of a long text. Near the window it is drawn, and the passages there are one flow of lines. Elsewhere its source
 * stands plain in a block of its own, which the browser skips.
 */
export class Passage {
  readonly element = element('span', 'pk-passage')
  private view: InlineView | null = null
  /** The source that stands there plain; null when it is drawn, or the page has changed it. */
  private plain: string | null = null
  /** Where its first line began in the flow, in percent of the width. */
  private indent = 0

  constructor(
    public stretch: Stretch,
    public isNear: boolean,
  ) {}

  /** Records a change that the page has made. */
  notice(edit: MutationRecord): void {
    this.plain = null
    this.view?.notice(edit)
  }

  /** Leaves the flow, and takes the room that it took there. */
  leave(height: number): void {
    this.isNear = false
    this.element.style.height = `${height}px`
  }

  /** Notes where it begins, so that its lines stay as they are when the passage before it leaves the flow. */
  keepIndent(): void {
    const [line] = this.element.getClientRects()
    const lines = this.element.parentElement?.getBoundingClientRect()
    if (!line || !lines) return
    const distance = isRightToLeft(this.element) ? lines.right - line.right : line.left - lines.left
    this.indent = (100 * distance) / lines.width
  }

  /** `before` and `next` are its neighbours in the text. */
  draw(drawing: Drawing, before: Passage | undefined, next: Passage | undefined): void {
    const { start, end, tokens } = this.stretch
    const { style } = this.element
    const { text } = drawing.settings
    const isPointed = isPointedAt(this.stretch, drawing)
    const endsLines = next !== undefined && !(this.isNear && next.isNear)
    if (this.isNear) style.contentVisibility = ''
    else style.contentVisibility ||= 'auto'
    if (this.isNear && before?.isNear === false) style.setProperty('--pk-indent', `${this.indent}%`)
    else style.removeProperty('--pk-indent')
    if (this.isNear || isPointed) {
      const isPlain = !isPointed && drawing.matchesIn(this.stretch).length === 0
      if (isPlain && this.view?.shows(tokens, drawing, endsLines)) return
      this.view ??= new InlineView(this.element)
      this.plain = null
      this.view.draw(tokens, drawing, endsLines)
      return
    }
    const source = text.slice(start, end)
    if (this.plain === source) return
    this.view = null
    this.plain = source
    style.containIntrinsicHeight = `${linesOf(source)}lh`
    keepSelection(this.element, () => {
      const shown = document.createTextNode(source)
      this.element.replaceChildren(shown, ...(next ? hideEnd([shown]) : []))
    })
  }
}

const linesOf = (source: string): number =>
  source.split(/\n|<br/).reduce((sum, { length }) => sum + Math.max(1, Math.ceil(length / LINE)), 0)

/** Whether the caret, or the search match to which the page is scrolled, stands in a stretch of the text. */
const isPointedAt = ({ start, end }: Stretch, { settings }: Drawing): boolean =>
  settings.caret.some((offset) => start <= offset && offset <= end) ||
  settings.highlights.some((match) => match.active && match.start < end && start < match.end)
