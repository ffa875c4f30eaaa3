import { keepSelection } from '../../../inline/keepSelection'
import { caretPlace } from '../../../inline/renderer/caretPlace'
import { element } from '../../../inline/renderer/element'

/** How many lines the browser gets in one element near the window, and elsewhere. */
export const PIECE_LINES = 20
export const FAR_PIECE_LINES = 400

/** What a piece takes its lines from, by their numbers in the whole code. */
export interface LineSource {
  drawLines(first: number, count: number): DocumentFragment
  textOfLines(first: number, count: number): string
}

/**
 * Some lines of code in an element of their own, which the browser skips while it is out of sight. Only near the window
 * the lines have elements and colours; elsewhere they are plain text.
 */
export class CodePiece {
  readonly element = element('span', 'pk-code-piece')
  private firstLine = 0

  constructor(
    private readonly source: LineSource,
    public lines: number,
    /** Whether the lines have their elements and colours. */
    public isNear: boolean,
  ) {
    this.element.style.display = 'block'
    // A skippable element stays skipped until the next frame, and until then neither pointer nor caret can enter it.
    if (isNear) requestAnimationFrame(() => this.allowSkipping())
    else this.allowSkipping()
  }

  /** The number of the first line, from 0. */
  get first(): number {
    return this.firstLine
  }

  set first(line: number) {
    this.firstLine = line
    if (this.isNear) numberLines(this.element.children, line)
  }

  /** The number of the first line behind it. */
  get end(): number {
    return this.first + this.lines
  }

  /** Fills the element anew; the selection in it stays where it is. */
  redraw(): void {
    keepSelection(this.element, () => this.draw())
  }

  draw(): void {
    const { element, source, first, lines } = this
    element.style.containIntrinsicSize = `auto none auto ${lines}lh`
    if (this.isNear) {
      element.replaceChildren(this.drawLines(first, lines))
    } else {
      const text = source.textOfLines(first, lines)
      const endsWithFeed = text.endsWith('\n')
      element.textContent = endsWithFeed ? text.slice(0, -1) : text
      if (endsWithFeed) element.append(...hiddenFeed(text))
    }
  }

  /** Draws lines in place of `removed` others. */
  replaceLines(line: number, removed: number, added: number): void {
    // The browser may have typed beside a line instead of into it.
    for (const node of [...this.element.childNodes]) if (node instanceof Text) node.remove()
    const position = line - this.first
    const shown = [...this.element.children].slice(position, position + removed + 1)
    const next = shown[removed] ?? null
    for (const old of shown.slice(0, removed)) old.remove()
    this.element.insertBefore(this.drawLines(line, added), next)
  }

  /** Draws those of the lines anew that do not look as they should. */
  redrawLines(lines: readonly number[]): void {
    for (const line of lines) {
      const shown = this.element.children[line - this.first]
      const [drawn] = this.drawLines(line, 1).children
      if (drawn && !shown?.isEqualNode(drawn)) shown?.replaceWith(drawn)
    }
  }

  /** Takes back what the browser has written into the element by itself. */
  restore(): void {
    if (this.element.textContent !== this.source.textOfLines(this.first, this.lines)) this.draw()
  }

  private allowSkipping(): void {
    this.element.style.contentVisibility = 'auto'
  }

  private drawLines(first: number, count: number): DocumentFragment {
    const drawn = this.source.drawLines(first, count)
    numberLines(drawn.children, first)
    const last = drawn.lastElementChild
    if (last && first + count === this.end) hideLastFeed(last)
    return drawn
  }
}

/**
 * Style sheets show the numbers. They do not count by themselves: whenever something that shows a counter comes or goes,
 * the browser counts through the whole document.
 */
export function numberLines(lines: Iterable<Element>, before: number): void {
  let number = before
  for (const line of lines) {
    number += 1
    if (line.getAttribute('line') !== String(number)) line.setAttribute('line', String(number))
  }
}

function hideLastFeed(line: Element): void {
  const text = line.textContent
  let last: Node = line
  while (last.lastChild) last = last.lastChild
  if (!text.endsWith('\n') || !(last instanceof Text)) return
  last.deleteData(last.length - 1, 1)
  line.append(...hiddenFeed(text))
}

/**
 * What ends a text in place of its last line feed. Moving up, the browser cannot find the last line of a
 * block that ends with a line feed, so that one is out of its sight.
 */
function hiddenFeed(text: string): HTMLElement[] {
  const feed = element('span', '', ['\n'])
  feed.style.display = 'none'
  return text === '\n' || text.endsWith('\n\n') ? [caretPlace(), feed] : [feed]
}
