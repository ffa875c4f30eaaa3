import { isolateHistory, redo, selectAll, undo } from '@codemirror/commands'
import { EditorSelection, type EditorState, type StateEffect, Transaction } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { placeInLines, positionInLines } from 'kivo'
import { watch } from 'vue'
import type { SourceSelection, TextPlace } from '#common/applicationState/records'
import { emitter, type FileChange, type ImagePlaceholder, subscribe } from '../../bus'
import {
  changeSettings,
  createSourceState,
  holdsFile,
  offsetOf,
  positionAt,
  type SourceSettings,
  withLineFeeds,
} from '../../codeMirror'
import { changedPart } from '../../documentText/changedPart'
import { documentText } from '../../documentText/textPieces'
import { t } from '../../i18n'
import { log } from '../../log'
import { TYPEWRITER_LINE, WRONG_GUESS } from '../../services/documentView/caret'
import {
  documentViewChanged,
  registerSourceViewState,
  renderedPlaceOf,
} from '../../services/documentView/documentViewState'
import { animatedScrollTo } from '../../services/documentView/scroll'
import { REACH, type ShownPlace } from '../../services/documentView/shownPlace'
import { type IFileState, useEditorStore } from '../../store/editor'
import {
  captureSourceHistory,
  leftSourceText,
  registerSourceView,
  restoreSourceHistory,
} from '../../store/editor/documentMode'
import { usePreferencesStore } from '../../store/preferences'
import { together } from '../../util'
import { focusedTextField } from '../../util/textFields'
import { drawnOptions } from './engineOptions'
import { SCROLL_PROBE } from './findActiveHeading'
import { SelectionOffer } from './selectedText'
import { isSameSelection } from './sourceCaret'
import { SourceOutline } from './sourceOutline'

/** Where a heading that is jumped to comes to stand below the upper edge of the view, in pixels. */
const HEADING_PLACE = 50
/** In milliseconds. */
const JUMP = 300
/** So many characters are seldom written twice. */
const DISTINCT = 20

/**
 * The source view: the current document as plain text. It takes the document from the rendered view when it begins, and
 * hands it back when it ends.
 *
 * As there, a key press reports to the store only that there was a change, and the text follows on
 * "flush-active-editor".
 */
export class SourceEditor {
  readonly view: EditorView
  readonly #store = useEditorStore()
  readonly #preferences = usePreferencesStore()
  readonly #outline = new SourceOutline(() => this.#markdown())
  readonly #offer = new SelectionOffer(() => {
    const { from, to } = this.view.state.selection.main
    return this.view.hasFocus ? this.view.state.sliceDoc(from, to) : ''
  })
  readonly #stop: () => void
  /** Images that were stored while this view was on. Their placeholders may stand in any tab. */
  readonly #storedImages: ImagePlaceholder[] = []
  #tab: IFileState
  /** The text in one piece; null after an edit, until somebody asks for it. */
  #text: string | null = null
  /** The text has changed since the store got it. */
  #hasUnreportedChange = false
  /** A caret that was not moved here is not handed to the rendered view. */
  #isMoved = false
  /** The caret stands in a paragraph that the source lacks, and the text had this length then. */
  #newParagraph: { readonly from: number; readonly length: number } | null = null

  constructor(parent: HTMLElement, tab: IFileState) {
    const focused = document.activeElement
    const takesFocus = focused === document.body || parent.parentElement?.contains(focused)
    const shownPlace = renderedPlaceOf(tab.id)
    emitter.emit('source-takeover')
    this.#tab = tab
    const { state, scroll } = this.#open(tab, shownPlace)
    this.view = new EditorView({
      parent,
      state,
      scrollTo: scroll,
      dispatchTransactions: (transactions) => this.#apply(transactions),
    })
    // Only now are the lines around the place measured.
    measured(this.view).dispatch({ effects: scroll })
    this.view.scrollDOM.addEventListener('scroll', () => this.#scrolled(), { passive: true })
    this.#stop = together([...this.#listen(), this.#registerView()])
    registerSourceView(() => this.flush())
    if (takesFocus) this.view.focus()
    this.#opened()
  }

  destroy(): void {
    const shownPlace = this.#shownPlace()
    this.#leave()
    this.#offer.cancel()
    this.#stop()
    this.#outline.stop()
    registerSourceView(null)
    this.#store.SET_SELECTION_WORD_COUNT(null)
    this.view.destroy()
    const { id, markdown, kivoIndexCursor } = this.#tab
    const handoff = { reason: 'source-handoff', id, markdown, kivoIndexCursor, shownPlace } as const
    emitter.emit('file-changed', handoff)
  }

  /** Gives the store the text as it is now. */
  flush(): void {
    this.#setApart()
    if (!this.#hasUnreportedChange) return
    this.#hasUnreportedChange = false
    this.#store.LISTEN_FOR_CONTENT_CHANGE({ id: this.#tab.id, text: documentText([this.#markdown()]) })
  }

  #listen(): (() => void)[] {
    const { view } = this
    return [
      subscribe('flush-active-editor', () => this.flush()),
      subscribe('file-changed', (change) => this.#follow(change)),
      subscribe('image-stored', (image) => {
        this.#storedImages.push(image)
        this.#replacePlaceholders()
      }),
      subscribe('undo', () => undo(view)),
      subscribe('redo', () => redo(view)),
      subscribe('selectAll', () => (view.hasFocus ? selectAll(view) : focusedTextField()?.select())),
      subscribe('pasteAsPlainText', () => desktopBridge.holdKeys(this.#paste().catch(log.error))),
      subscribe('editor-focus', () => view.focus()),
      subscribe('editor-blur', () => view.contentDOM.blur()),
      subscribe('scroll-to-header', (wanted) =>
        this.#jump(this.#outline.find(({ slug }) => slug === wanted)),
      ),
      subscribe('scroll-to-anchor', (anchor) => this.#jump(this.#outline.findAnchor(anchor))),
      watch(
        () => this.#settings(),
        (settings) => view.dispatch({ effects: changeSettings(view.state, settings) }),
      ),
      watch(
        () => drawnOptions(this.#preferences),
        () => this.#outline.read(),
      ),
    ]
  }

  #registerView(): () => void {
    const { view } = this
    return registerSourceViewState({
      documentId: () => this.#tab.id,
      markdown: () => (this.#hasUnreportedChange ? null : this.#markdown()),
      getSelection: () => selectionOf(view.state),
      getSurroundings: (reach) => surroundings(view.state, view.state.selection.main.head, reach),
      setSelection: (selection) => view.dispatch({ selection: rangeOf(view.state, selection) }),
      showCaret: () => this.#showCaret(),
      getScrollTop: () => measured(view).scrollDOM.scrollTop,
      setScrollTop: (top) => this.#scrollTo(top),
    })
  }

  #settings(): SourceSettings {
    const { texMathDollars, texMathGfm, texMathSingleBackslash, texMathDoubleBackslash } = this.#preferences
    const { sourceCodeLineNumbers, tabSize, textDirection } = this.#preferences
    const math = { texMathDollars, texMathGfm, texMathSingleBackslash, texMathDoubleBackslash }
    return {
      ...math,
      sourceCodeLineNumbers,
      tabSize,
      textDirection,
      label: t('commands.view.sourceCodeMode'),
    }
  }

  #markdown(): string {
    this.#text ??= this.view.state.doc.toString()
    return this.#text
  }

  #apply(transactions: readonly Transaction[]): void {
    const edits = transactions.filter(({ docChanged }) => docChanged)
    // A tab that is switching to reading mode has taken its final text already.
    if (edits.length > 0 && (this.#tab.readOnly || this.#tab.modeChanging)) return
    this.view.update(transactions)
    if (edits.length > 0) {
      this.#text = null
      this.#hasUnreportedChange = true
      this.#store.MARK_EDITED(this.#tab.id)
      for (const { changes } of edits) this.#outline.edited(changes.desc)
    }
    for (const effect of transactions.flatMap(({ effects }) => effects)) {
      if (!effect.is(holdsFile)) continue
      if (effect.value) this.#store.CATCH_UP_WITH_FILE()
      else this.#store.FALL_BEHIND_FILE()
    }
    if (edits.length === 0 && !transactions.some(({ selection }) => selection)) return
    this.#isMoved = true
    this.#moved()
    this.#offer.renew()
    this.#followParagraph(edits)
  }

  /** A new paragraph that somebody leaves as it was, or that is changed elsewhere, is none. */
  #followParagraph(edits: readonly Transaction[]): void {
    if (!this.#newParagraph) return
    const { from, length } = this.#newParagraph
    const isWritten = edits.every(({ changes, startState }) =>
      changes.touchesRange(from, from + startState.doc.length - length),
    )
    if (isWritten) this.#setApart()
    const { doc, selection } = this.view.state
    if (!isWritten || selection.main.head < from || selection.main.head > from + doc.length - length)
      this.#newParagraph = null
  }

  /** What is written in a new paragraph gets blank lines around it, as soon as an input method has done with it. */
  #setApart(): void {
    if (!this.#newParagraph || this.view.composing) return
    const { from, length } = this.#newParagraph
    const { doc, selection } = this.view.state
    const to = from + doc.length - length
    const written = doc.sliceString(from, to)
    if (!written.trim()) return
    this.#newParagraph = null
    const above = `${doc.sliceString(Math.max(0, from - 2), from)}${/^\s*/.exec(written)}`
    const lineEndsAbove = /\n*$/.exec(above)?.[0].length ?? 0
    const lineEndsBelow = /^\n*/.exec(doc.sliceString(to, to + 2))?.[0].length ?? 0
    const changes = this.view.state.changes([
      { from, insert: from > 0 ? '\n'.repeat(Math.max(0, 2 - lineEndsAbove)) : '' },
      { from: to, insert: doc.sliceString(to).trim() ? '\n'.repeat(2 - lineEndsBelow) : '' },
    ])
    const { anchor, head } = selection.main
    // A part of the same step to undo.
    this.view.dispatch({
      changes,
      selection: { anchor: changes.mapPos(anchor), head: changes.mapPos(head) },
      userEvent: 'input.type',
    })
  }

  #moved(): void {
    const { state } = this.view
    const { empty, from, to, head } = state.selection.main
    this.#store.SET_SELECTION_WORD_COUNT(empty ? null : () => state.sliceDoc(from, to))
    this.#tab.searchMatches.selectedText =
      !empty && state.doc.lineAt(from).to >= to ? state.sliceDoc(from, to) : ''
    this.#outline.moveTo(head)
    documentViewChanged()
  }

  #scrolled(): void {
    const { view } = this
    const probe = view.scrollDOM.scrollTop - view.documentPadding.top + SCROLL_PROBE
    this.#outline.moveTo(view.lineBlockAtHeight(probe).from)
    documentViewChanged()
  }

  #follow({ id, markdown, kivoIndexCursor, isReload }: FileChange): void {
    const tab = this.#store.findTab(id ?? this.#tab.id)
    if (!tab) return
    if (markdown !== undefined && tab.id !== this.#tab.id) this.#switchTo(tab)
    else if (markdown !== undefined && isReload) this.#reload(markdown)
    else if (kivoIndexCursor) {
      const selection = rangeOf(this.view.state, kivoIndexCursor)
      this.view.dispatch({ selection })
      this.#showCaret()
      this.view.focus()
    }
  }

  #showCaret(): void {
    const { head } = this.view.state.selection.main
    this.view.dispatch({ effects: EditorView.scrollIntoView(head, { y: 'center' }) })
    finishScrolling(this.view)
  }

  #switchTo(tab: IFileState): void {
    this.#leave()
    this.#offer.cancel()
    this.#outline.forget()
    this.#tab = tab
    const { markdown } = tab
    const left = leftSourceText(tab.id)
    const before = left ?? markdown
    // The other view tells where its caret is by the words around it.
    const around = left === undefined ? tab.viewState?.aroundCaret : undefined
    const place = around && positionInLines(markdown, around)
    const kivoIndexCursor = tab.kivoIndexCursor ?? (place ? { anchor: place, focus: place } : null)
    const { state, scroll } = this.#open({ id: tab.id, markdown: before, kivoIndexCursor })
    animatedScrollTo(this.view.scrollDOM, 0, 0)
    this.view.setState(state)
    measured(this.view).dispatch({ effects: scroll })
    if (before !== markdown) this.#reload(markdown)
    if (document.activeElement === document.body) this.view.focus()
    this.#store.UPDATE_TOC(null)
    this.#opened()
    this.#replacePlaceholders()
  }

  #replacePlaceholders(): void {
    for (const { placeholder, markdown: insert } of this.#storedImages) {
      const from = this.#markdown().indexOf(placeholder)
      if (from < 0) continue
      const changes = { from, to: from + placeholder.length, insert }
      this.view.dispatch({ changes, annotations: Transaction.addToHistory.of(false) })
    }
  }

  /** The tab as it was left here, if its text is still the same. A caret that was set elsewhere since is shown. */
  #open(
    { id, markdown, kivoIndexCursor: cursor }: Pick<IFileState, 'id' | 'markdown' | 'kivoIndexCursor'>,
    shownPlace?: ShownPlace,
  ) {
    const left = restoreSourceHistory(id, markdown)
    const settings = this.#settings()
    let state = left?.state.update({ effects: changeSettings(left.state, settings) }).state
    this.#text = state ? null : markdown
    state ??= createSourceState(markdown, settings)
    const isAsLeft = left && (!cursor || isSameSelection(cursor, selectionOf(state)))
    if (cursor && !isAsLeft) state = state.update({ selection: rangeOf(state, cursor) }).state
    if (shownPlace !== undefined) return { state, scroll: scrollTo(state, shownPlace) }
    if (isAsLeft) return { state, scroll: left.scroll }
    return { state, scroll: scrollTo(state, { caretPx: Math.min(TYPEWRITER_LINE, innerHeight / 2) }) }
  }

  #shownPlace(): ShownPlace {
    const view = measured(this.view)
    const { scrollTop, clientHeight } = view.scrollDOM
    const { top } = view.scrollDOM.getBoundingClientRect()
    const caretPx = (view.coordsAtPos(view.state.selection.main.head)?.top ?? top - 1) - top
    if (caretPx >= 0 && caretPx < clientHeight) return { caretPx }
    if (scrollTop === 0) return null
    const first = view.posAtCoords({ x: view.contentDOM.getBoundingClientRect().left, y: top + 1 }, false)
    const topPx = (view.coordsAtPos(first)?.top ?? top) - top
    return { top: surroundings(view.state, first, REACH), topPx }
  }

  #opened(): void {
    finishScrolling(this.view)
    this.#isMoved = false
    const { doc, selection } = this.view.state
    this.#newParagraph = this.#tab.kivoIndexCursor?.isInEmptyParagraph
      ? { from: selection.main.head, length: doc.length }
      : null
    this.#outline.reset()
    this.#moved()
  }

  #leave(): void {
    this.flush()
    const { state } = this.view
    const { id, markdown: canonicalMarkdown } = this.#tab
    if (this.#isMoved) this.#tab.kivoIndexCursor = selectionOf(state)
    if (this.#store.findTab(id))
      captureSourceHistory(id, { state, scroll: measured(this.view).scrollSnapshot(), canonicalMarkdown })
  }

  /** The file's new text, as a step that can be undone. The caret and the view stay with their text. */
  #reload(markdown: string): void {
    const view = measured(this.view)
    const { from, to, text: insert } = changedPart(this.#markdown(), markdown)
    const changes = view.state.changes({ from, to, insert })
    const after = changes.apply(view.state.doc)
    const moved = (offset: number) =>
      offset > from && offset <= to
        ? offsetOf(after, positionInLines(markdown, surroundings(view.state, offset, REACH)))
        : changes.mapPos(offset)
    const { anchor, head } = view.state.selection.main
    const scrolled = view.scrollDOM.scrollTop - view.documentPadding.top
    const first = view.lineBlockAtHeight(scrolled)
    view.update([
      view.state.update({
        changes,
        selection: EditorSelection.range(moved(anchor), moved(head)),
        effects: [
          EditorView.scrollIntoView(moved(first.from), { y: 'start', yMargin: first.top - scrolled }),
          holdsFile.of(true),
        ],
        annotations: isolateHistory.of('full'),
      }),
    ])
    this.#text = markdown
    this.#hasUnreportedChange = false
    this.#isMoved = true
    finishScrolling(view)
    this.#outline.edited(changes.desc)
    this.#moved()
  }

  /** The heights of lines that were never shown are guesses: a caret that is just out of the view was in it. */
  #scrollTo(top: number): void {
    const { view } = this
    const { clientHeight } = view.scrollDOM
    const scrolled = top - view.documentPadding.top
    const caret = view.lineBlockAt(view.state.selection.main.head)
    const place = caret.top - scrolled
    const slack = WRONG_GUESS * top
    const isNear = place >= -slack && place <= clientHeight + slack
    const line = isNear ? caret : view.lineBlockAtHeight(scrolled)
    const isOut = isNear && (place < 0 || place > clientHeight - view.defaultLineHeight)
    const yMargin = isOut ? clientHeight / 2 : line.top - scrolled
    view.dispatch({ effects: EditorView.scrollIntoView(line.from, { y: 'start', yMargin }) })
    finishScrolling(view)
  }

  #jump(offset: number | null): void {
    const { view } = this
    if (offset === null) return
    const { from } = view.state.doc.lineAt(offset)
    view.dispatch({ selection: { anchor: from } })
    const { state } = view
    const top = view.lineBlockAt(from).top + view.documentPadding.top - HEADING_PLACE
    animatedScrollTo(view.scrollDOM, top, JUMP, () => {
      // Only now are the lines around it measured.
      if (view.state.doc === state.doc)
        view.dispatch({ effects: EditorView.scrollIntoView(from, { y: 'start', yMargin: HEADING_PLACE }) })
    })
  }

  async #paste(): Promise<void> {
    const { view } = this
    const tab = this.#tab
    const text = view.hasFocus ? await desktopBridge.clipboard.readText() : ''
    if (text && tab === this.#tab && view.dom.isConnected)
      view.dispatch(view.state.replaceSelection(withLineFeeds(text)), { scrollIntoView: true })
  }
}

/** CodeMirror scrolls with the next frame. Asking it about the layout makes it do so now. */
function measured(view: EditorView): EditorView {
  view.lineBlockAtHeight(0)
  return view
}

/** In a long text CodeMirror's first round of measuring may stop short of a far place; a second one gets there. */
function finishScrolling(view: EditorView): void {
  measured(view).requestMeasure()
}

/** Shows the place of the other view. */
function scrollTo({ doc, selection }: EditorState, place: ShownPlace): StateEffect<unknown> {
  if (!place) return EditorView.scrollIntoView(0, { y: 'start', yMargin: innerHeight })
  if ('caretPx' in place)
    return EditorView.scrollIntoView(selection.main.head, { y: 'start', yMargin: place.caretPx })
  const text = doc.toString()
  const first = onlyPlaceOf(place.top, text) ?? offsetOf(doc, positionInLines(text, placeInLines(place.top)))
  return EditorView.scrollIntoView(first, { y: 'start', yMargin: place.topPx })
}

/** Where the words behind a place stand, if they do so once. Comparing all letters of a book takes a second. */
function onlyPlaceOf({ after }: TextPlace, text: string): number | null {
  const words = /^[^\0\n]*/.exec(after)?.[0] ?? ''
  const offset = words.length < DISTINCT ? -1 : text.indexOf(words)
  return offset >= 0 && text.indexOf(words, offset + 1) < 0 ? offset : null
}

function surroundings(state: EditorState, offset: number, reach: number): TextPlace {
  const before = state.sliceDoc(Math.max(0, offset - reach), offset)
  return placeInLines({ before, after: state.sliceDoc(offset, offset + reach) })
}

function selectionOf({ doc, selection: { main } }: EditorState): SourceSelection {
  return { anchor: positionAt(doc, main.anchor), focus: positionAt(doc, main.head) }
}

const rangeOf = ({ doc }: EditorState, { anchor, focus }: SourceSelection) =>
  EditorSelection.range(offsetOf(doc, anchor), offsetOf(doc, focus))
