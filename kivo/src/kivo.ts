import { applyAppearance, getContainer } from './appearance'
import type { Block } from './block/base/block'
import { TreeNode } from './block/base/treeNode'
import { findAnchor } from './block/documentAnchors'
import { getHeadingFoldState, type HeadingFoldState, setHeadingFoldState } from './block/folding'
import { replaceCurrentWordInlineUnsafe } from './block/formatting/word'
import { getTOC, type TocItem } from './block/tableOfContents'
import { loadHtmlConverter } from './clipboard/pastedMarkdown'
import { createTable, type TablePlace, type TableSize } from './commands/createTable'
import { format } from './commands/format'
import { insertImage } from './commands/insertImage'
import { keepingSelection } from './commands/keepingSelection'
import { resetToParagraph, updateParagraph } from './commands/updateParagraph'
import { deleteParagraph, duplicate, insertParagraph } from './commands/wholeBlocks'
import type { FormatType, ParagraphAction } from './config/actions'
import { CLASS_NAMES } from './config/classNames'
import type { LocaleDictionary } from './config/locale'
import { KIVO_DEFAULT_OPTIONS, type KivoDefaults, type KivoOptions } from './config/options'
import { type DocumentContent, Editor, type PausedTyping, type ShelvedDocument } from './editor/editor'
import { ReadingMode } from './editor/readingMode'
import type { BlockNode, Engine } from './engine'
import type { EngineEvent, EngineListener } from './event/engineEvents'
import { EventCenter } from './event/eventCenter'
import type { HistoryRecord } from './history/history'
import { I18n } from './i18n/i18n'
import { selectedReadingText } from './inline/readingSpans'
import { getBlock } from './page/getBlock'
import { readingSpansOf } from './search/readingMatches'
import type { Search, SearchOptions } from './search/search'
import { showCaret } from './selection/showCaret'
import {
  type IndexCursor,
  isEmptyParagraph,
  pointAtBlankLine,
  pointAtSource,
  type SourcePosition,
  sourceOfPoint,
} from './selection/sourcePosition'
import type { SelectionState, TextPoint } from './selection/types'
import type { BlockState } from './state/blockState'
import { ExportMarkdown } from './state/exportMarkdown'
import { Ui } from './ui/ui'
import { hasEmojiNames, loadEmojiNames } from './utils/emoji'

declare const KIVO_VERSION: string | undefined

/** A kind of floating tool. Every engine makes one of each when it starts. */
export interface PluginClass<Options extends object> {
  readonly pluginName: string
  new (kivo: Kivo, options: Options): PluginInstance
}

interface PluginInstance {
  destroy?(): void
}

/** A page that is never idle loads what the first screen does without after this long, in milliseconds. */
const LIBRARIES_WAIT = 200

/** Options that change how Markdown is read. */
const PARSE_AFFECTING_OPTIONS = new Set<string>([
  'texMathGfm',
  'texMathDollars',
  'footnote',
  'frontMatter',
  'trimUnnecessaryCodeBlockEmptyLines',
  'multilineBlockquote',
  'githubAlerts',
  'fancyLists',
] satisfies (keyof KivoDefaults)[])

/** The undo history of a document, with the document that its steps apply to. */
export interface DocumentHistory extends HistoryRecord {
  readonly document: ShelvedDocument
}

/**
 * The editor on an element of the page:
 *
 * ```ts
 * const kivo = new Kivo(element, { markdown: '# Hello' })
 * kivo.init()
 * kivo.on('json-change', () => save(kivo.getMarkdown()))
 * ```
 */
export class Kivo implements Engine {
  private static readonly plugins = new Map<string, (kivo: Kivo) => PluginInstance>()

  /** Registers a floating tool for the engines to come, in the place of one with the same name. */
  static use(Plugin: PluginClass<Record<never, never>>): void
  static use<Options extends object>(Plugin: PluginClass<Options>, options: Options): void
  static use(Plugin: PluginClass<object>, options: object = {}): void {
    Kivo.plugins.set(Plugin.pluginName, (kivo) => new Plugin(kivo, options))
  }

  readonly version = typeof KIVO_VERSION === 'string' ? KIVO_VERSION : 'dev'
  readonly options: KivoOptions
  readonly eventCenter = new EventCenter()
  readonly domNode: HTMLElement
  readonly editor: Editor
  readonly ui: Ui
  readonly i18n: I18n
  private readonly reading: ReadingMode
  private readonly tools = new Map<string, PluginInstance>()
  /** Document updates under way: while there are any, a read-only document may change. */
  private documentUpdates = 0

  /** Takes the place of `element` in the page; nothing is shown before `init`. */
  constructor(element: HTMLElement, options: Partial<KivoOptions> = {}) {
    this.options = { ...KIVO_DEFAULT_OPTIONS, ...options }
    this.domNode = getContainer(element, this.options)
    // First of all: it keeps events of a reader from the other listeners.
    this.reading = new ReadingMode(this)
    this.editor = new Editor(this)
    this.ui = new Ui(this)
    this.i18n = new I18n(this.options.locale)
    this.eventCenter.attachDOMEvent(this.domNode, 'focus', () => this.eventCenter.emit('focus'))
    this.eventCenter.attachDOMEvent(this.domNode, 'blur', () => this.eventCenter.emit('blur'))
  }

  init({ focus = true } = {}): void {
    this.runDocumentUpdate(() => this.editor.init({ focus: focus && !this.isReadOnly }))
    this.refreshPresentation()
    this.startTools()
    const hadEmojiNames = hasEmojiNames()
    // Not in a frame: they would be read while the first screen is painted.
    requestIdleCallback(() => void this.loadLibraries(hadEmojiNames), { timeout: LIBRARIES_WAIT })
  }

  /** Builds the registered tools that this engine lacks: a host may load and register them after its first screen. */
  startTools(): void {
    for (const [name, create] of Kivo.plugins) if (!this.tools.has(name)) this.tools.set(name, create(this))
  }

  /** Removes the editor and its listeners. Edits that are not committed yet are lost: `flush` before, to keep them. */
  destroy(): void {
    this.ui.hideAllFloatTools()
    for (const tool of this.tools.values()) tool.destroy?.()
    this.reading.cancel()
    this.editor.destroy()
    this.eventCenter.detachAllDomEvents()
    this.eventCenter.unsubscribeAll()
    this.domNode.remove()
  }

  /** Returns what removes the listener again. */
  on<Name extends EngineEvent>(event: Name, listener: EngineListener<Name>): () => void {
    return this.eventCenter.on(event, listener)
  }

  off<Name extends EngineEvent>(event: Name, listener: EngineListener<Name>): void {
    this.eventCenter.off(event, listener)
  }

  once<Name extends EngineEvent>(event: Name, listener: EngineListener<Name>): () => void {
    return this.eventCenter.once(event, listener)
  }

  get isReadOnly(): boolean {
    return this.options.readOnly
  }

  /** The options by which Markdown is read. */
  get syntax(): Partial<KivoOptions> {
    return Object.fromEntries(
      Object.entries(this.options).filter(([name]) => PARSE_AFFECTING_OPTIONS.has(name)),
    )
  }

  get canMutate(): boolean {
    return !this.isReadOnly || this.documentUpdates > 0
  }

  runDocumentUpdate<T>(update: () => T): T {
    this.documentUpdates++
    try {
      return update()
    } finally {
      this.documentUpdates--
    }
  }

  isBlockInDocument(block: BlockNode | null | undefined): boolean {
    return block?.domNode != null && this.domNode.isConnected && this.domNode.contains(block.domNode)
  }

  /** Merges further options; with `forceRender` the whole document follows them at once. */
  setOptions(options: Partial<KivoOptions>, forceRender = false): void {
    const isReadAnew = forceRender && Object.keys(options).some((key) => PARSE_AFFECTING_OPTIONS.has(key))
    const typing = forceRender ? this.prepareRebuild() : null
    // What is still to be read of a long document belongs to the part that was read before.
    if (isReadAnew) this.editor.finishOpening()
    const written = isReadAnew ? this.editor.writtenBlock : null
    if (options.readOnly !== undefined) this.setReadOnly(options.readOnly)
    Object.assign(this.options, options)
    applyAppearance(this.domNode, options)
    if (!forceRender) return
    if (isReadAnew) this.editor.readAnew(written)
    this.renderAnew(typing)
  }

  setListIndentation(listIndentation: KivoOptions['listIndentation']): void {
    this.setOptions({ listIndentation }, true)
  }

  setFocusMode(focusMode: boolean): void {
    this.options.focusMode = focusMode
    this.domNode.classList.toggle(CLASS_NAMES.PK_FOCUS_MODE, focusMode)
  }

  /** Switches between editing and reading. A text selection stays when the editor has the focus. */
  setReadOnly(readOnly: boolean): void {
    if (readOnly === this.isReadOnly) return
    // A tool may have begun something in the text, which it can no longer take back then.
    this.hideAllFloatTools()
    this.editor.endTyping()
    this.flush()
    this.editor.selection.leaveObject()
    const selection = this.getSelectionState()
    const hadFocus = this.hasFocus()
    this.editor.activeContentBlock = null
    this.options.readOnly = readOnly
    this.hideAllFloatTools()
    this.refreshPresentation()
    this.editor.scrollPage?.renderAgain()
    if (hadFocus) this.setSelection(selection)
    this.eventCenter.emit('read-only-changed', readOnly)
  }

  /** Switches the language of the engine's own texts. */
  locale(dictionary: LocaleDictionary): void {
    const typing = this.editor.scrollPage ? this.prepareRebuild() : null
    this.i18n.locale(dictionary)
    if (this.editor.scrollPage) this.renderAnew(typing)
  }

  /** The keys behind the shortcuts have changed: open tools show the new ones. */
  refreshShortcutHints(): void {
    this.eventCenter.emit('shortcut-hints-change')
  }

  /**
   * Loads a document: the history and the search start anew, and no "json-change" is sent. A long document that has to go
   * is returned: given back, it is there at once. It holds much memory, and fits only until the options or the language
   * make the engine draw anew.
   */
  setContent(content: DocumentContent, autoFocus = false): ShelvedDocument | null {
    const replaced = this.runDocumentUpdate(() =>
      this.editor.setContent(content, autoFocus && !this.isReadOnly),
    )
    this.refreshPresentation()
    return replaced
  }

  /** Replaces the document as one undo step; false when it is the same already. */
  replaceContent(content: string | readonly BlockState[], recordSelection?: SelectionState | null): boolean {
    const typing = this.prepareRebuild()
    const written = this.editor.writtenBlock
    const operation = this.editor.jsonState.buildReplaceOp(content, written)
    if (operation) {
      const undoSelection = recordSelection === undefined ? this.getSelectionState() : recordSelection
      this.runDocumentUpdate(() => this.editor.replaceContents(operation, undoSelection, written))
    }
    if (typing) this.editor.resumeTyping(typing)
    return operation !== null
  }

  /** The Markdown of the committed document; `flush` before, to have everything in it. */
  getMarkdown(): string {
    return this.editor.jsonState.getMarkdownFromState(this.editor.storedState)
  }

  /**
   * The text that the host stores: what was not edited stands there as its author wrote it. It comes in pieces, of which an
   * edit changes few: for hosts that must not read a whole book after each.
   */
  getSourcePieces(): readonly string[] {
    return this.editor.jsonState.getSourcePieces(this.editor.storedState)
  }

  getState(): BlockState[] {
    return this.editor.jsonState.getState()
  }

  flush(): void {
    this.editor.finishDrop?.()
    this.editor.transactions.flush()
  }

  transact<T>(command: () => T): T {
    return this.editor.transact(() => {
      // The command may make another block of the line.
      this.editor.closers.leave()
      return command()
    }, true)
  }

  undo(): void {
    this.editor.undo()
  }

  redo(): void {
    this.editor.redo()
  }

  getHistory(): DocumentHistory {
    return { ...this.editor.history.getHistory(), document: this.editor.currentDocument }
  }

  /** Puts a document's history back, which fits no other document: elsewhere the history starts anew. */
  setHistory(history: DocumentHistory): void {
    this.editor.restoreHistory(history, history.document.records)
  }

  clearHistory(): void {
    this.editor.history.clear()
  }

  /** The outline: the top-level headings in order. */
  getTOC(): readonly TocItem[] {
    return getTOC(this)
  }

  /** Where a link within the document leads: to a heading, or to what has a name in the author's HTML. */
  findAnchor(anchor: string): Element | null {
    return findAnchor(this, anchor)
  }

  /** Runs `command` as one undo step; the selection stays in its text when that becomes another block. */
  withPreservedSelection(command: () => void): void {
    this.run(() => keepingSelection(this, command))
  }

  /** Makes what is selected another kind of block, or a paragraph again. */
  updateParagraph(type: ParagraphAction): void {
    this.run(() => updateParagraph(this, type))
  }

  resetToParagraph(block: Block): void {
    resetToParagraph(this, block)
  }

  /** Switches an inline format on or off in what is selected. */
  format(type: FormatType): void {
    this.editor.transact(() => format(this, type), true)
    this.showCaret()
  }

  duplicate(): void {
    this.run(() => duplicate(this))
  }

  insertParagraph(location?: 'before' | 'after', text?: string, outMost?: boolean): void {
    this.run(() => insertParagraph(this, location, text, outMost))
  }

  deleteParagraph(): void {
    this.run(() => deleteParagraph(this))
  }

  createTable(size: TableSize, place?: TablePlace): void {
    this.run(() => createTable(this, size, place))
  }

  insertImage(image: { readonly src?: string; readonly alt?: string }): void {
    this.run(() => insertImage(this, image))
  }

  /** Corrects the word at the caret; false when another one stands there by now. */
  replaceCurrentWordInlineUnsafe(word: string, replacement: string): boolean {
    const content = this.canMutate ? this.editor.activeContentBlock : null
    if (!content) return false
    return this.editor.transact(() => replaceCurrentWordInlineUnsafe(content, word, replacement), true)
  }

  /** What is selected, with the blocks, formats and rectangles around it. */
  getSelection(): ReturnType<Editor['selection']['getSelection']> {
    return this.editor.selection.getSelection()
  }

  getSelectionState(): SelectionState | null {
    return this.editor.selection.getSelectionState()
  }

  setSelection(selection: SelectionState | null): boolean {
    const isSelected = this.editor.selection.setSelection(selection)
    const { activeContentBlock } = this.editor
    const cursor = this.isReadOnly ? null : activeContentBlock?.getCursor()
    // Before marks that are out of sight, the next letter would go behind them.
    if (cursor) activeContentBlock?.setCursor(cursor.anchor.offset, cursor.focus.offset, true)
    return isSelected
  }

  getSelectedText(): string {
    return this.editor.selection.getSelectedText()
  }

  /** Selects the text around the caret; called again, all of the document. */
  selectAll(): void {
    this.editor.selection.selectAll()
  }

  /** The text to look for when a search begins: what is selected, if it lies in one block; for a reader, as it is seen. */
  getSearchSelection(): string {
    const selection = this.editor.selection.getTextSelection()
    if (!selection?.isSelectionInSameBlock) return ''
    if (!this.isReadOnly) return this.getSelectedText()
    const { anchor, focus } = selection
    const [start = 0, end = 0] = [anchor.offset, focus.offset].sort((a, b) => a - b)
    return selectedReadingText(readingSpansOf(this, anchor.block), start, end)
  }

  search(value: string, options: Partial<SearchOptions> = {}): Search {
    return this.editor.searchModule.search(value, options)
  }

  find(action: 'next' | 'previous'): Search {
    return this.editor.searchModule.find(action)
  }

  /** Shows or hides the matches; the search itself stays. */
  setSearchVisible(isVisible: boolean): Search {
    return this.editor.searchModule.setVisible(isVisible)
  }

  replace(replacement: string, options: Parameters<Search['replace']>[1] = {}): Search | undefined {
    return this.canMutate ? this.editor.searchModule.replace(replacement, options) : undefined
  }

  copyAsMarkdown(): void {
    this.editor.clipboard.copyAsMarkdown()
  }

  copyAsHtml(): void {
    this.editor.clipboard.copyAsHtml()
  }

  copyAsRich(): void {
    this.editor.clipboard.copyAsRich()
  }

  async pasteAsPlainText(): Promise<void> {
    if (this.canMutate) await this.editor.clipboard.pasteAsPlainText()
  }

  async pasteImage(src: string): Promise<void> {
    if (this.canMutate) await this.editor.clipboard.pasteImage(src)
  }

  /** Reloads images whose files have changed. */
  invalidateImageCache(): void {
    this.editor.inlineEngine.invalidateImageCache()
  }

  getHeadingFoldState(): HeadingFoldState {
    const { scrollPage } = this.editor
    return scrollPage ? getHeadingFoldState(scrollPage) : []
  }

  /** Folds headings again in the document that they were folded in. */
  setHeadingFoldState(state: HeadingFoldState): void {
    const { scrollPage } = this.editor
    if (scrollPage) setHeadingFoldState(scrollPage, state)
  }

  /**
   * Unfolds the headings that hide an element of the document, so that it can be scrolled to, and puts the caret at the start
   * of its text: whoever goes there goes on there.
   */
  goToElement(element: Element): void {
    if (!this.domNode.contains(element)) return
    for (let owner: Element | null = element; owner; owner = owner.parentElement) {
      const block = getBlock(owner)
      if (!(block instanceof TreeNode)) continue
      block.reveal()
      const text = block.isContent() ? block : block.isParent() && block.firstContentInDescendant()
      if (text && !this.isReadOnly) text.setCursor(text.firstPlace, text.firstPlace, true)
      return
    }
  }

  /** The selection's place in the document's Markdown, for an editor of the source. `markdown` as for `setCursorByOffset`. */
  getCursorOffset(markdown?: string): IndexCursor | null {
    const { shownState, selection } = this.editor
    const ends = selection.getTextSelection()
    if (!ends) return null
    const write = (records: readonly BlockState[]): string =>
      new ExportMarkdown(this.options).generate(records)
    const anchor = sourceOfPoint(shownState, ends.anchor, write, markdown)
    const focus = ends.isCollapsed ? anchor : sourceOfPoint(shownState, ends.focus, write, markdown)
    const isApart = ends.isCollapsed && isEmptyParagraph(shownState, ends.anchor.path)
    return anchor && focus && { anchor, focus, ...(isApart && { isInEmptyParagraph: true }) }
  }

  /**
   * Selects what is selected in the document's Markdown; false when it has no such place. `markdown` is the text that the
   * document was read from, where its author writes it in another way than the engine.
   */
  setCursorByOffset({ anchor, focus }: Partial<IndexCursor>, markdown = this.getMarkdown()): boolean {
    const { jsonState, scrollPage } = this.editor
    if (!scrollPage || !anchor || !focus) return false
    const find = (position: SourcePosition): TextPoint | null =>
      pointAtSource(markdown, position, jsonState.rawState, (text) => jsonState.markdownToState(text))
    const start = find(anchor)
    const end = anchor.line === focus.line && anchor.ch === focus.ch ? start : find(focus)
    return start !== null && end !== null && this.setSelection({ kind: 'text', anchor: start, focus: end })
  }

  /**
   * Puts the caret where a blank line of the Markdown is seen; false between two texts, where it is not. Below all texts that
   * is an empty paragraph, which is made if need be. It is no step of the history.
   */
  setCursorOnBlankLine(line: number, markdown = this.getMarkdown()): boolean {
    const { jsonState } = this.editor
    const records = jsonState.rawState
    const point = pointAtBlankLine(markdown, line, records, (text) => jsonState.markdownToState(text))
    if (!point) return false
    if (point.path[0] === records.length) return this.makeRoom(records.length)
    return this.setSelection({ kind: 'text', anchor: point, focus: point })
  }

  /** Puts the caret in a new empty paragraph in front of a block. It is no step of the history. */
  makeRoom(index: number): boolean {
    const { transactions } = this.editor
    transactions.absorb(() => transactions.apply([index, { i: { name: 'paragraph', text: '' } }]))
    const caret = { path: [index, 'text'], offset: 0 }
    return this.setSelection({ kind: 'text', anchor: caret, focus: caret })
  }

  hasFocus(): boolean {
    return this.domNode.contains(document.activeElement)
  }

  focus(): void {
    if (this.isReadOnly) this.domNode.focus({ preventScroll: true })
    else this.editor.focus()
  }

  blur(removeAllRanges = false, unSelect = false): void {
    if (unSelect) this.editor.selection.clearImage()
    if (removeAllRanges) document.getSelection()?.removeAllRanges()
    this.editor.activeContentBlock = null
    this.hideAllFloatTools()
    this.domNode.blur()
  }

  hideAllFloatTools(): void {
    this.ui.hideAllFloatTools()
  }

  /** What the first screen does without. */
  private async loadLibraries(hadEmojiNames: boolean): Promise<void> {
    await Promise.all([loadEmojiNames(), loadHtmlConverter()])
    if (hadEmojiNames || !this.domNode.isConnected) return
    this.editor.scrollPage?.renderAgain(({ text }) => text.includes(':'))
    this.eventCenter.emit('emoji-loaded')
  }

  /** Runs a command of the host as one undo step and shows where the caret is then. */
  private run(command: () => void): void {
    this.transact(command)
    this.showCaret()
  }

  private showCaret(): void {
    const { activeContentBlock } = this.editor
    if (activeContentBlock) showCaret(activeContentBlock)
  }

  /** Returns what was being typed, to go on with it afterwards. */
  private prepareRebuild(): PausedTyping | null {
    this.editor.transactions.assertStandalone()
    const typing = this.editor.endTyping()
    this.flush()
    return typing
  }

  /** Builds every block anew, for what blocks read only when they are made. */
  private renderAnew(typing: PausedTyping | null): void {
    const selection = this.getSelectionState()
    this.editor.rebuild()
    if (!this.setSelection(selection)) this.setSelection(null)
    if (typing) this.editor.resumeTyping(typing)
    this.refreshPresentation()
  }

  /** Shows the root as what it is now: a text box to write in, or a document to read. */
  private refreshPresentation(): void {
    const { domNode, isReadOnly } = this
    domNode.setAttribute('contenteditable', String(!isReadOnly))
    domNode.classList.toggle('pk-read-only', isReadOnly)
    domNode.tabIndex = 0
    domNode.role = isReadOnly ? 'document' : 'textbox'
    domNode.ariaLabel = this.i18n.t(isReadOnly ? 'Read-only document' : 'Document')
    this.editor.searchModule.refresh()
  }
}
