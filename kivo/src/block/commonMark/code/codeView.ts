import { CLASS_NAMES } from '../../../config/classNames'
import type { SearchHighlight } from '../../../engine'
import { keepSelection } from '../../../inline/keepSelection'
import { offsetAt, type PagePosition } from '../../../inline/pagePosition'
import { caretPlace } from '../../../inline/renderer/caretPlace'
import { element } from '../../../inline/renderer/element'
import { NEAR } from '../../../page/groupBundles'
import { ColouredCode, type ColourStep, type LineChange } from '../../../utils/highlight/colouredCode'
import { LANGUAGES } from '../../../utils/highlight/languages'
import { readColours } from '../../../utils/highlight/readColours'
import { namespace } from '../../../utils/logger'
import { codeLineElement } from './codeLineElement'
import { CodePiece, FAR_PIECE_LINES, type LineSource, numberLines, PIECE_LINES } from './codePiece'

const log = namespace('codeblock:')

/** A page that is never idle, as while a long document opens, shows colours after this many milliseconds. */
const LONGEST_WAIT = 50

/** In pixels, of a small font. */
const LINE_HEIGHT = 20

/** Some neighbouring lines of a piece: the number of the first, from 0, and of the one behind them. */
interface Lines {
  readonly first: number
  readonly end: number
}

/**
 * Shows code in its content element. What a change costs must not grow with the code: the element holds it in pieces, of
 * which the browser skips those out of sight, and the colours come when there is time for them.
 */
export class CodeView implements LineSource {
  private code = new ColouredCode('')
  private pieces: readonly CodePiece[] = []
  private highlights: readonly SearchHighlight[] = []
  private language = ''
  /** The empty line behind a last line feed. */
  private readonly lastLine = element('span', `pk-code-line ${CLASS_NAMES.PK_TRAILING_BREAK}`)
  private isColouring = false
  /** How many lines are drawn at once: few of code that comes into view, as the window may end there. */
  private drawnAtOnce = PIECE_LINES + 1
  /** Lines in which the browser has typed: their letters may be in elements of another colour. */
  private readonly typedLines = new Set<Element>()

  constructor(
    private readonly content: HTMLElement,
    private readonly isComposing: () => boolean,
  ) {
    content.replaceChildren()
    // Its number stands beside it, as those of the other lines do.
    this.lastLine.style.position = 'relative'
    content.addEventListener('contentvisibilityautostatechange', (event) => {
      const piece = this.pieces.find(({ element }) => element === event.target)
      if (piece && event instanceof ContentVisibilityAutoStateChangeEvent) this.move(piece, !event.skipped)
    })
  }

  draw(text: string, language: string, highlights: readonly SearchHighlight[]): void {
    const isMarked = highlights.length + this.highlights.length > 0
    const looksDifferent = this.pieces.length > 0 && (isMarked || language !== this.language)
    this.highlights = highlights
    if (language !== this.language) this.code = new ColouredCode(this.code.text)
    this.language = language
    if (text !== this.code.text) {
      this.placeLines(this.code.replaceText(text))
      this.drawnAtOnce = linesNearTop()
    }
    if (looksDifferent) for (const piece of this.pieces) if (piece.isNear) piece.redraw()
    const active = highlights.find((match) => match.active)
    if (active) this.drawPieceAt(active.start)
    this.colour()
  }

  /** Out of sight, matches have no marks; that of the active one has to be there, since the page is scrolled to it. */
  private drawPieceAt(offset: number): void {
    const line = this.code.lineAt(offset)
    const piece = this.pieces.findLast(({ first }) => first <= line)
    if (piece && !piece.isNear) this.move(piece, true)
  }

  /** Takes back what the browser has written into the element by itself. */
  restore(): void {
    const { content, pieces, lastLine } = this
    lastLine.replaceChildren(caretPlace())
    const wanted = [...pieces.map((piece) => piece.element), ...(this.endsWithEmptyLine ? [lastLine] : [])]
    const shown = [...content.childNodes]
    if (shown.length !== wanted.length || shown.some((node, index) => node !== wanted[index]))
      content.replaceChildren(...wanted)
    for (const piece of pieces) piece.restore()
  }

  /** The offset that a position in one of the pieces stands for: what comes before the piece need not be looked at. */
  offsetAt(position: PagePosition): number | null {
    const piece = this.pieces.find(({ element }) => element.contains(position.node))
    return piece ? this.code.offsetOf(piece.first) + offsetAt(piece.element, position) : null
  }

  drawLines(first: number, count: number): DocumentFragment {
    const { code, highlights } = this
    const drawn = document.createDocumentFragment()
    let start = code.offsetOf(first)
    for (const { length, runs } of code.lines.slice(first, first + count)) {
      drawn.append(codeLineElement(code.text.slice(start, start + length), runs, start, highlights))
      start += length
    }
    return drawn
  }

  textOfLines(first: number, count: number): string {
    const { code } = this
    return code.text.slice(code.offsetOf(first), code.offsetOf(first + count))
  }

  private get endsWithEmptyLine(): boolean {
    return this.code.text.endsWith('\n')
  }

  /** Brings the pieces in line with changed lines. */
  private placeLines({ first, removed, added }: LineChange): void {
    const { pieces } = this
    const typedLine = removed === 1 && added === 1 ? this.shownLine(first) : null
    if (typedLine?.textContent === this.textOfLines(first, 1)) {
      this.typedLines.add(typedLine)
      return
    }
    const start = Math.max(
      0,
      pieces.findLastIndex((piece) => piece.first <= first),
    )
    const behind = pieces.findIndex((piece, index) => index > start && piece.first >= first + removed)
    const end = behind < 0 ? pieces.length : behind
    const lines = pieces.slice(start, end).reduce((sum, piece) => sum + piece.lines, 0) - removed + added

    const [piece] = pieces.slice(start, end)
    if (piece?.isNear && end === start + 1 && lines > 0 && lines <= 2 * PIECE_LINES) {
      // The last line of a piece is not drawn like the others.
      const before = first + removed === piece.end && first > piece.first ? 1 : 0
      piece.lines = lines
      piece.replaceLines(first - before, removed + before, added + before)
    } else {
      this.replacePieces(start, end, lines, { first: 0, end: piece?.isNear === false ? 0 : this.drawnAtOnce })
    }
    if (added !== removed) this.numberLines()
    this.placeLastLine()
  }

  /** The caret may stand in the empty last line, so it moves only when it must. */
  private placeLastLine(): void {
    const { content, lastLine } = this
    if (!this.endsWithEmptyLine) {
      // An input method writes only where the caret stands in a text.
      if (lastLine.parentNode) keepSelection(content, () => lastLine.remove())
    } else if (content.lastChild !== lastLine) {
      lastLine.replaceChildren(caretPlace())
      content.append(lastLine)
    }
  }

  private shownLine(line: number): Element | null {
    const piece = this.pieces.find(({ isNear, first, end }) => isNear && line >= first && line < end)
    return piece?.element.children[line - piece.first] ?? null
  }

  /**
   * Puts as many pieces as the lines need in place of others, the first of which stays near or far: the browser reports only
   * changes. `near` are the lines that are drawn at once, since that report comes after the first frame.
   */
  private replacePieces(start: number, end: number, lines: number, near: Lines): void {
    const old = this.pieces.slice(start, end)
    const [kept] = old
    const next = this.pieces[end]?.element ?? (this.lastLine.parentNode ? this.lastLine : null)
    const placed: CodePiece[] = []
    for (let line = 0; line < lines; line += placed.at(-1)?.lines ?? lines) {
      const isNear = (line === 0 && kept?.isNear) || (line >= near.first && line < near.end)
      const most = isNear ? PIECE_LINES : line < near.first ? near.first - line : FAR_PIECE_LINES
      const count = Math.min(lines - line, most, FAR_PIECE_LINES)
      const piece = (line === 0 && kept) || new CodePiece(this, count, isNear)
      piece.first = (kept?.first ?? 0) + line
      piece.lines = count
      piece.isNear = isNear
      piece.draw()
      placed.push(piece)
    }
    this.pieces = [...this.pieces.slice(0, start), ...placed, ...this.pieces.slice(end)]
    for (const piece of old) if (!placed.includes(piece)) piece.element.remove()
    const made = document.createDocumentFragment()
    made.append(...placed.filter((piece) => piece !== kept).map(({ element }) => element))
    this.content.insertBefore(made, next)
  }

  private numberLines(): void {
    let line = 0
    for (const piece of this.pieces) {
      piece.first = line
      line = piece.end
    }
    numberLines([this.lastLine], line)
  }

  private move(piece: CodePiece, isNear: boolean): void {
    const selection = document.getSelection()
    const holdsSelection = [selection?.anchorNode, selection?.focusNode].some(
      (node) => node && piece.element.contains(node),
    )
    if (isNear === piece.isNear || (holdsSelection && (!isNear || this.isComposing()))) return
    piece.isNear = isNear
    if (isNear && piece.lines > 2 * PIECE_LINES) {
      const index = this.pieces.indexOf(piece)
      const split = (near: Lines): void => this.replacePieces(index, index + 1, piece.lines, near)
      // The lines around the caret have to be drawn wherever it is.
      if (holdsSelection) keepSelection(this.content, () => split({ first: 0, end: piece.lines }))
      else split(linesNearWindow(piece))
    } else {
      piece.redraw()
    }
    this.colour()
  }

  /** Has the lines near the window read step by step, and shows their colours when the page has time. */
  private async colour(): Promise<void> {
    if (this.isColouring) return
    this.isColouring = true
    try {
      let step = this.nextStep()
      do {
        const { code, language } = this
        const read = step && (await readColours(step.code, language))
        await new Promise((resolve) => requestIdleCallback(resolve, { timeout: LONGEST_WAIT }))
        if (this.isComposing() || !this.content.isConnected) return
        const changed = step ? code.takeColours(step, read) : []
        step = this.nextStep()
        this.redrawLines(step ? changed : [...changed, ...this.takeTypedLines()])
      } while (step)
    } catch (error) {
      log.warn(`Code in ${this.language} could not be coloured:`, error)
    } finally {
      this.isColouring = false
    }
  }

  private nextStep(): ColourStep | null {
    const end = this.pieces.findLast((piece) => piece.isNear)?.end ?? 0
    return LANGUAGES.has(this.language) ? this.code.nextStep(end) : null
  }

  private redrawLines(changed: readonly number[]): void {
    for (const piece of this.pieces) {
      const lines = piece.isNear ? changed.filter((line) => line >= piece.first && line < piece.end) : []
      if (lines.length > 0) keepSelection(piece.element, () => piece.redrawLines(lines))
    }
  }

  /** The numbers of the lines in which the browser has typed. */
  private takeTypedLines(): number[] {
    const lines = this.pieces.flatMap((piece) =>
      piece.isNear
        ? [...piece.element.children].flatMap((line, index) =>
            this.typedLines.has(line) ? [piece.first + index] : [],
          )
        : [],
    )
    this.typedLines.clear()
    return lines
  }
}

/**
 * How many lines are near the window when the first of them stands at its top. They fill their pieces: one that reaches
 * further would be drawn, read on for its last colours, and left again.
 */
const linesNearTop = (): number =>
  PIECE_LINES * Math.max(1, Math.floor(((1 + NEAR) * innerHeight) / LINE_HEIGHT / PIECE_LINES))

/** The lines of a long piece that are near the window; all of them where another reason brings it near, as a search does. */
function linesNearWindow({ element, lines }: CodePiece): Lines {
  const { top, height } = element.getBoundingClientRect()
  const lineAt = (y: number): number => ((y - top) / height) * lines
  const first = Math.max(0, Math.floor(lineAt(-NEAR * innerHeight) / PIECE_LINES) * PIECE_LINES)
  const end = Math.min(lines, lineAt((1 + NEAR) * innerHeight))
  return first < end ? { first, end } : { first: 0, end: lines }
}
