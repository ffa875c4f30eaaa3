import {
  type Kivo,
  keepOutsideFocus,
  placeOf,
  pointAt,
  positionInLines,
  roomFor,
  type SelectionState,
  startOf,
  stepsOf,
  textSelectionOf,
} from 'kivo'
import {
  type BlockPlace,
  type DocumentViewState,
  type SourceSelection,
  STATE_LIMITS,
  type TextPlace,
} from '#common/applicationState/records'
import { adjustTrailingNewlines } from '#common/filesystem/markdownFile'
import { textHash } from '../../documentText/textHash'
import type { DocumentText } from '../../documentText/textPieces'
import type { IFileState } from '../../store/editor'
import { caretPlace, returnToCaret, showCaret } from './caret'
import { placeAt, returnToBlock, stepsTo, topBlockOf } from './keepPlace'
import { type ShownPlace, shownPlaceOf } from './shownPlace'

/** The plain-text view, as far as its place in the document is concerned. */
interface SourceView {
  documentId(): string | null
  /** The text that is shown; null while it has edits that nobody has asked for. */
  markdown(): string | null
  getSelection(): SourceSelection
  /** Where the caret is, by so much of the text on both sides. */
  getSurroundings(reach: number): TextPlace
  /** Ends that lie outside the text are clamped to it. */
  setSelection(selection: SourceSelection): void
  showCaret(): void
  getScrollTop(): number
  setScrollTop(top: number): void
}

interface RenderedView {
  documentId(): string | null
  /** The text that is shown; null while it has edits that nobody has asked for. */
  markdown(): string | null
  readonly engine: Kivo
  readonly container: HTMLElement
  /** Puts the caret in a new empty paragraph in front of a block. The document stays as it is stored. */
  makeRoom(index: number): boolean
}

interface Views {
  readonly source: SourceView | null
  readonly rendered: RenderedView | null
}

/** By so many characters on each side, a place is found again after its document has changed. */
const REACH = 100

let source: SourceView | null = null
let rendered: RenderedView | null = null
let onChange: (() => void) | null = null

/** A view registers while it is on the page; the returned function unregisters it. */
export function registerSourceViewState(view: SourceView): () => void {
  source = view
  return () => {
    if (source === view) source = null
  }
}

export function registerRenderedViewState(view: RenderedView): () => void {
  rendered = view
  return () => {
    if (rendered === view) rendered = null
  }
}

/** What the rendered view shows of a document; undefined when it shows another one. */
export function renderedPlaceOf(id: string): ShownPlace | undefined {
  return rendered?.documentId() === id ? shownPlaceOf(rendered.engine) : undefined
}

/** Sets the listener that is called when a view has loaded a document or moved in it. */
export function onDocumentViewChange(listener: (() => void) | null): void {
  onChange = listener
}

export function documentViewChanged(): void {
  onChange?.()
}

function viewsOf(id: string): Views {
  return {
    source: source?.documentId() === id ? source : null,
    rendered: rendered?.documentId() === id ? rendered : null,
  }
}

/** Whether a view shows exactly this text. */
export function isDocumentViewReady(
  id: string,
  markdown: string,
  trimTrailingNewline: IFileState['trimTrailingNewline'] = 2,
): boolean {
  const views = viewsOf(id)
  const shown = (views.source ?? views.rendered)?.markdown()
  return shown != null && isSameText(shown, markdown, trimTrailingNewline)
}

const isSameText = (a: string, b: string, mode: IFileState['trimTrailingNewline']) =>
  a === b || adjustTrailingNewlines(a, mode) === adjustTrailingNewlines(b, mode)

/** How the tab's document is viewed now. What only the hidden view knows stays as it was for the same text. */
export async function captureDocumentView(
  tab: Pick<IFileState, 'id' | 'text' | 'trimTrailingNewline' | 'tocCollapsedKeys' | 'viewState'>,
): Promise<DocumentViewState> {
  const { text, viewState: previous } = tab
  const views = viewsOf(tab.id)
  const isReady = isDocumentViewReady(tab.id, text.markdown, tab.trimTrailingNewline)
  const topBlock = views.rendered && !views.source ? topBlockOf(views.rendered.engine) : null
  const view = {
    sourceSelection: (isReady && views.source?.getSelection()) || null,
    sourceScrollTopPx: offset(views.source?.getScrollTop()),
    kivoSelection: views.source ? null : (views.rendered?.engine.getSelectionState() ?? null),
    renderedScrollTopPx: offset(views.rendered?.container.scrollTop),
    ...(topBlock && { renderedTopBlock: topBlock }),
    ...surroundings(views, topBlock),
    collapsedOutlineKeys: outlineKeys(tab.tocCollapsedKeys),
  }
  const contentSha256 = await textHash(text)
  if (previous?.contentSha256 !== contentSha256) return { ...view, contentSha256 }
  const { sourceSelection, sourceScrollTopPx, kivoSelection, renderedScrollTopPx, renderedTopBlock } =
    previous
  const kept = views.source
    ? { kivoSelection, renderedScrollTopPx, ...(renderedTopBlock && { renderedTopBlock }) }
    : { sourceSelection, sourceScrollTopPx }
  return { ...view, ...kept, contentSha256 }
}

function surroundings(
  { source, rendered }: Views,
  topBlock: BlockPlace | null,
): Pick<DocumentViewState, 'aroundCaret' | 'aroundTopBlock'> {
  if (source) return { aroundCaret: source.getSurroundings(REACH) }
  if (!rendered) return {}
  const { engine } = rendered
  const records = engine.editor.shownState
  const selection = engine.getSelectionState()
  const caret = selection && textSelectionOf(selection, records).focus
  const top = topBlock && startOf(records, stepsTo(topBlock))
  const [aroundCaret, aroundTopBlock] = [caret, top].map((point) => point && placeOf(records, point, REACH))
  return { ...(aroundCaret && { aroundCaret }), ...(aroundTopBlock && { aroundTopBlock }) }
}

/** The stored view of a text that has changed since: caret and top block are where their words are now. */
function followText(
  engine: Kivo,
  { kivoSelection, aroundCaret, aroundTopBlock, renderedTopBlock }: DocumentViewState,
) {
  const records = engine.editor.committedState
  const caret = aroundCaret && pointAt(records, aroundCaret)
  const top = aroundTopBlock && pointAt(records, aroundTopBlock, true)
  const isInTopBlock = kivoSelection?.kind === 'text' && kivoSelection.focus.path.length === 2
  return {
    selection: caret ? ({ kind: 'text', anchor: caret, focus: caret } as const) : null,
    room: aroundCaret && isInTopBlock ? roomFor(records, aroundCaret) : null,
    topBlock:
      top &&
      renderedTopBlock &&
      placeAt(stepsOf(top.path).slice(0, stepsTo(renderedTopBlock).length), renderedTopBlock),
  }
}

/** Whether the caret is in the same text as before. There may have been empty paragraphs, which are not written. */
function isInSameText(views: Views, before: TextPlace | undefined): boolean {
  const now = surroundings(views, null).aroundCaret
  return !before || (now?.before === before.before && endOfText(now) === endOfText(before))
}

const endOfText = ({ after }: TextPlace): string | undefined => after.split('\0', 1)[0]

/**
 * Puts a stored view back, unless `isCurrent` says that it comes too late. Returns the folded outline entries that fit
 * the text. The focus stays where it is.
 */
export async function restoreDocumentView(
  id: string,
  text: DocumentText,
  state: DocumentViewState | null,
  isCurrent: () => boolean,
  preserveCaret = false,
): Promise<string[]> {
  const isSame = state !== null && state.contentSha256 === (await textHash(text))
  if (!isCurrent()) return []
  const views = viewsOf(id)
  // Of a document that was left in the other view, only the words around the caret are known here.
  const isKnown = isSame && state.sourceSelection !== null
  if (views.source && !isKnown && !preserveCaret && state?.aroundCaret) {
    const caret = positionInLines(text.markdown, state.aroundCaret)
    views.source.setSelection({ anchor: caret, focus: caret })
    views.source.showCaret()
  } else if (views.source) {
    const start = { line: 0, ch: 0 }
    const selection = state?.sourceSelection ?? { anchor: start, focus: start }
    if (!preserveCaret) views.source.setSelection(selection)
    views.source.setScrollTop(offset(state?.sourceScrollTopPx))
  } else if (views.rendered) {
    const { engine, container, makeRoom } = views.rendered
    const stored: SelectionState | null = isSame ? JSON.parse(JSON.stringify(state.kivoSelection)) : null
    keepOutsideFocus(container, () => {
      let isSelected =
        stored !== null &&
        !preserveCaret &&
        engine.setSelection(stored) &&
        isInSameText(views, state?.aroundCaret)
      const followed = state && (!isSame || (stored && !isSelected)) ? followText(engine, state) : null
      if (followed?.selection && !preserveCaret)
        isSelected =
          followed.room === null ? engine.setSelection(followed.selection) : makeRoom(followed.room)
      const topBlock = followed?.topBlock ?? (isSame ? state.renderedTopBlock : null)
      container.scrollTop = offset(state?.renderedScrollTopPx)
      if (topBlock) returnToBlock(engine, topBlock)
      // At the start of the document, much may have come in above the caret.
      else if (isSelected && !isSame && (caretPlace(container) ?? 0) > container.clientHeight)
        return showCaret(container)
      else if (isSelected) returnToCaret(container)
    })
  }
  return isSame ? outlineKeys(state.collapsedOutlineKeys) : []
}

function offset(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? Math.max(0, value) : 0
}

function outlineKeys(keys: readonly string[]): string[] {
  return [...new Set(keys)].slice(0, STATE_LIMITS.collapsedOutlineKeysPerDocument)
}
