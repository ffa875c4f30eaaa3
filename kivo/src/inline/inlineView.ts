import { CLASS_NAMES } from '../config/classNames'
import { hasStackedMarks } from '../utils/stackedMarks'
import { findCounterparts } from './counterparts'
import { keepSelection } from './keepSelection'
import { reconcile } from './reconcile'
import { caretPlace, needsCaretPlace, needsCaretPlaceBehind } from './renderer/caretPlace'
import type { Drawing, DrawingSettings } from './renderer/drawing'
import { hideEnd } from './renderer/hiddenEnd'
import { render } from './renderer/render'
import type { InlineToken } from './token'

/** Letters of Hebrew, Arabic and their relatives. */
const FROM_RIGHT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

/** A top-level token as it stands in the page. */
interface Piece {
  readonly token: InlineToken
  /** The caret or a search match touches it. */
  readonly isTouched: boolean
  /** A place for the caret stands before it, or behind it. */
  readonly placeBefore: boolean
  readonly placeBehind: boolean
  /** The text goes on in another element. */
  readonly endsPassage: boolean
  /** None until it is drawn. */
  nodes: readonly ChildNode[]
}

/**
 * The inline view of one text, or of a passage of a long one. It is drawn from its tokens, and what a change leaves as it
 * was stays untouched: the cost of a key press must not grow with the paragraph, and the caret, a spelling mark or an image
 * would suffer.
 */
export class InlineView {
  private drawing: Drawing | null = null
  private pieces: readonly Piece[] = []
  /** Nodes near which the browser has changed something by itself. */
  private readonly touched = new Set<Node>()

  constructor(private readonly element: HTMLElement) {}

  /** Records a change that the browser has made. */
  notice({ target, addedNodes, removedNodes, previousSibling, nextSibling }: MutationRecord): void {
    let node: Node | null = target
    while (node && node !== this.element && node.parentNode !== this.element) node = node.parentNode
    const nodes =
      node === this.element ? [...addedNodes, ...removedNodes, previousSibling, nextSibling] : [node]
    for (const touched of nodes) if (touched) this.touched.add(touched)
  }

  /** The browser has written there since it was drawn. */
  get isChanged(): boolean {
    return this.touched.size > 0
  }

  /** Whether the element shows the tokens already. `isPlain` says that the caret and search matches touch none of them. */
  shows(
    tokens: readonly InlineToken[],
    { settings }: Drawing,
    { endsPassage = false, isPlain = false } = {},
  ): boolean {
    const { pieces } = this
    const isUnmoved = this.isUnmoved(settings)
    return (
      (isPlain || isUnmoved) &&
      !this.isChanged &&
      this.looksAsBefore(settings) &&
      !this.hasFailedPicture &&
      tokens.length === pieces.length &&
      pieces.at(-1)?.endsPassage === endsPassage &&
      pieces.every(
        ({ token, isTouched }, index) => (isUnmoved || !isTouched) && isSameToken(token, tokens[index]),
      )
    )
  }

  /** Whether the caret is where it was, as when a key is released, and nothing else is marked in the text. */
  private isUnmoved({ text, caret, highlights, selectedImage }: DrawingSettings): boolean {
    const before = this.drawing?.settings
    return (
      before?.text === text &&
      before.caret.join() === caret.join() &&
      !before.selectedImage &&
      !selectedImage &&
      before.highlights.length + highlights.length === 0
    )
  }

  draw(tokens: readonly InlineToken[], drawing: Drawing, endsPassage = false): void {
    const pieces = this.matchPieces(tokens, drawing, endsPassage)
    this.pieces = pieces
    this.drawing = drawing
    this.touched.clear()
    const source = tokens.map(({ raw }) => raw).join('')
    this.element.classList.toggle('pk-stacked-marks', hasStackedMarks(source))
    this.element.classList.toggle('pk-from-right', FROM_RIGHT.test(source))
    keepSelection(this.element, () => this.place(pieces, drawing))
  }

  /** The pieces for the tokens; those that can stay as they are have their nodes. */
  private matchPieces(tokens: readonly InlineToken[], drawing: Drawing, endsPassage: boolean): Piece[] {
    const wanted = tokens.map((token, index): Piece => {
      const isLast = index === tokens.length - 1
      return {
        token,
        isTouched: drawing.isRevealed(token.range) || drawing.matchesIn(token.range).length > 0,
        placeBefore: needsCaretPlace(tokens[index - 1], token, drawing),
        placeBehind: isLast && !endsPassage && needsCaretPlaceBehind(token, drawing),
        endsPassage: isLast && endsPassage,
        nodes: [],
      }
    })
    const shown = this.looksAsBefore(drawing.settings) ? this.pieces : []
    const { hasFailedPicture } = this
    for (const [index, counterpart] of findCounterparts(shown, wanted, isSameText).entries()) {
      const piece = wanted[index]
      if (!piece || !counterpart || !this.isStillRight(counterpart, piece)) continue
      if (!hasFailedPicture || !counterpart.nodes.some(holdsFailedPicture)) piece.nodes = counterpart.nodes
    }
    return wanted
  }

  /** Whether nothing has changed that bears on the whole text. */
  private looksAsBefore(settings: DrawingSettings): boolean {
    const before = this.drawing?.settings
    const all = [
      'isReading',
      'softNewlineAsSpace',
      'customCss',
      'isDisplayMath',
      'references',
      'hasEmojiNames',
    ] as const
    return all.every((name) => before?.[name] === settings[name])
  }

  private isStillRight(shown: Piece, wanted: Piece): boolean {
    return (
      !shown.isTouched &&
      !wanted.isTouched &&
      shown.placeBefore === wanted.placeBefore &&
      shown.placeBehind === wanted.placeBehind &&
      shown.endsPassage === wanted.endsPassage &&
      !shown.nodes.some((node) => this.touched.has(node))
    )
  }

  private get hasFailedPicture(): boolean {
    return this.element.getElementsByClassName(CLASS_NAMES.PK_IMAGE_FAIL).length > 0
  }

  /** Draws the pieces that have no nodes yet, between those that stay. */
  private place(pieces: readonly Piece[], drawing: Drawing): void {
    let missing: Piece[] = []
    let next = this.element.firstChild
    for (const piece of pieces) {
      const [first] = piece.nodes
      if (!first) {
        missing.push(piece)
        continue
      }
      this.fill(missing, next, first, drawing)
      missing = []
      next = piece.nodes.at(-1)?.nextSibling ?? null
    }
    this.fill(missing, next, null, drawing)
  }

  /** Puts pieces in the place of whatever stands from `start` up to `end`. */
  private fill(
    pieces: readonly Piece[],
    start: ChildNode | null,
    end: ChildNode | null,
    drawing: Drawing,
  ): void {
    if (pieces.length === 0 && start === end) return
    const shown: ChildNode[] = []
    for (let node = start; node && node !== end; node = node.nextSibling) shown.push(node)
    const drawn = pieces.map((piece) => draw(piece, drawing))
    const placed = reconcile(this.element, shown, drawn.flat(), end)
    let position = 0
    for (const [index, piece] of pieces.entries()) {
      const count = drawn[index]?.length ?? 0
      piece.nodes = placed.slice(position, position + count)
      position += count
    }
  }
}

/** It is tried again with each drawing of its text. */
const holdsFailedPicture = (node: ChildNode): boolean =>
  node instanceof Element &&
  (node.classList.contains(CLASS_NAMES.PK_IMAGE_FAIL) ||
    node.querySelector(`.${CLASS_NAMES.PK_IMAGE_FAIL}`) !== null)

function draw({ token, placeBefore, placeBehind, endsPassage }: Piece, drawing: Drawing): ChildNode[] {
  const drawn = render(token, drawing)
  return [
    ...(placeBefore ? [caretPlace()] : []),
    ...drawn,
    ...(endsPassage ? hideEnd(drawn) : []),
    ...(placeBehind ? [caretPlace()] : []),
  ]
}

/** Whether two pieces stand for the same text and read it in the same way. */
const isSameText = (a: Piece, b: Piece): boolean => isSameToken(a.token, b.token)

function isSameToken(a: InlineToken, b: InlineToken | undefined): boolean {
  if (a.type !== b?.type || a.raw !== b.raw) return false
  return a.type !== 'text' || b.type !== 'text' || a.content === b.content
}
