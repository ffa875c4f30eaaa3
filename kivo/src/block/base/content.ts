import type { TextOp } from 'ot-text-unicode'
import { EVENT_KEYS } from '../../config/constants'
import type {
  BlockCursor,
  Engine,
  Path,
  ResolvedTextSelection,
  SearchHighlight,
  TextBlock,
} from '../../engine'
import { keepSelection } from '../../inline/keepSelection'
import { offsetAt, type PagePosition } from '../../inline/pagePosition'
import { caretPlace } from '../../inline/renderer/caretPlace'
import type { InlineToken, SourceRange } from '../../inline/token'
import { getBlock } from '../../page/getBlock'
import { keepOutsideFocus } from '../../selection/outsideFocus'
import { createTextSelectionState } from '../../selection/state'
import type { BlockState } from '../../state/blockState'
import { textEdit } from '../../state/textEdits'
import {
  changedText,
  type EditedText,
  edited,
  narrowed,
  placeAfter,
  type TextChange,
  textChange,
} from '../../utils/textChange'
import { offerLineBelow } from '../writing/offeredLine'
import { wrapSelectionWithAutoPair } from '../writing/surroundedText'
import { followEdit } from '../writing/writing'
import { arrowHandler } from './arrowKeys'
import type { ContentName } from './blockName'
import type { Parent } from './parent'
import { TreeNode } from './treeNode'

/** The selection while it lies in one content block: `start` and `end` in order, `anchor` and `focus` as it was made. */
export interface ContentCursor extends BlockCursor, ResolvedTextSelection {}

/**
 * Editable text: the only kind of node that holds the caret. Its element holds every character of the text, once and in
 * order: as plain text until the block comes near the window, then as `render` draws it. The editor core calls the
 * handlers, each event inside one edit transaction.
 */
export abstract class Content extends TreeNode implements TextBlock {
  /** An input method is composing in this block. */
  isComposed = false
  private source: string
  /** The revision of the view that the element shows; none while the text stands there plain. */
  private renderedRevision = -1

  constructor(
    kivo: Engine,
    text: string,
    private readonly name: ContentName,
    className: string,
  ) {
    super(kivo, 'span', `pk-content ${className}`)
    this.source = text
  }

  override get blockName(): ContentName {
    return this.name
  }

  get path(): Path {
    return [...(this.parent?.path ?? []), 'text']
  }

  get text(): string {
    return this.source
  }

  /** Changes the text, as an edit of the document. The element stays as it is until `update`. */
  edit(change: TextChange | readonly TextChange[]): void {
    this.change([change].flat())
  }

  /** Makes the text what it has become by some steps. */
  take({ text, steps }: Pick<EditedText, 'text' | 'steps'>): void {
    for (const [index, changes] of steps.entries())
      this.change(changes, index === steps.length - 1 ? text : undefined)
  }

  private change(all: readonly TextChange[], after?: string): void {
    const { source: before } = this
    const changes = all
      .map((change) => narrowed(before, change))
      .filter(({ start, end, insert }) => start < end || insert)
    if (changes.length === 0 || !this.kivo.canMutate) return
    this.transactions.captureSelection()
    this.source = after ?? changedText(before, changes)
    followEdit(this, before, () => changes)
    this.record(textEdit(before, changes, this.source))
  }

  /** Changes the text beside what is selected, which stays selected. */
  editBeside(changes: readonly TextChange[]): void {
    const selected = this.kivo.editor.selection.getTextSelection()
    this.edit(changes)
    this.update()
    const [anchor, focus] = [selected?.anchor, selected?.focus].map((end) =>
      end?.block === this ? { block: this, offset: placeAfter(changes, end.offset) } : end,
    )
    if (!anchor || !focus || (anchor.block !== this && focus.block !== this)) return
    if (anchor.block === focus.block) this.setCursor(anchor.offset, focus.offset, true)
    else this.kivo.editor.selection.setSelection(createTextSelectionState(anchor, focus))
  }

  /** A character is its author's from now on: for the document that is an edit, though the text stays the same. */
  retype(offset: number): void {
    const change = { start: offset, end: offset + 1, insert: this.source.charAt(offset) }
    if (this.kivo.canMutate) this.record(textEdit(this.source, [change]))
  }

  protected record(edit: TextOp): void {
    this.transactions.editOperation(this.path, edit)
  }

  /** Where the caret goes when no offset is given. */
  get firstPlace(): number {
    return 0
  }

  /** Converts text from another block into the form that this one can hold. */
  fitText(text: string): string {
    return text
  }

  /** What goes when the text of a range is taken away. */
  rangeToCut(range: SourceRange): SourceRange {
    return range
  }

  /** A part of the text, as it means the same elsewhere. */
  partOf({ start, end }: SourceRange): string {
    return this.text.slice(start, end)
  }

  /** The text without a part of it, with the caret where that was. */
  textWithout({ start, end }: SourceRange): EditedText {
    return edited(this, [{ start, end, insert: '' }], start)
  }

  /** The texts before and behind a part of it, as they mean the same by themselves. */
  textAround({ start, end }: SourceRange): { readonly head: string; readonly tail: string } {
    return { head: this.text.slice(0, start), tail: this.text.slice(end) }
  }

  /** The text with another in the place of a part of it, which is selected. */
  textWith({ start, end }: SourceRange, added: string): EditedText {
    return { ...edited(this, [{ start, end, insert: added }], start), end: start + added.length }
  }

  /** Adds text of another block at the end, and returns where it begins. */
  append(text: string): number {
    const { length: end } = this.text
    this.edit({ start: end, end, insert: this.fitText(text) })
    return end
  }

  /** Which rules of automatic pairs hold here: those of formatted text, or those of code. */
  get autoPairType(): string {
    return this.blockName
  }

  override isContent(): this is Content {
    return true
  }

  /** The inline syntax that the text would have; null in code. */
  syntaxOf(_text: string): readonly InlineToken[] | null {
    return null
  }

  /** Turns the block into the one whose syntax its text holds now. */
  checkInlineUpdate(_before?: string): void {}

  /** Decides what a line is that was left to its author while the caret was in it. */
  leaveLine(_line: number): void {}

  /** Decides what the text is as a whole, once the caret has left it. */
  leaveText(): void {}

  /** What this will make of some records, one of which holds the text: the same ones when it stays. */
  recordsWhenLeft(records: readonly BlockState[], index: number): readonly BlockState[] {
    const state = records[index]
    const blocks = state && this.blocksWhenLeft(state)
    return blocks ? records.toSpliced(index, 1, ...blocks) : records
  }

  /** The blocks that the one with the text becomes then; null when it stays. */
  protected blocksWhenLeft(_state: BlockState): readonly BlockState[] | null {
    return null
  }

  /** The block that floating tools for this text are attached to. */
  getAnchor(): TreeNode | null {
    return null
  }

  /** The host block and its ancestors, the root included. */
  getAncestors(): Parent[] {
    const ancestors: Parent[] = []
    for (let node = this.parent; node; node = node.parent) ancestors.push(node)
    return ancestors
  }

  /** The offset into the text that a position in the element stands for. */
  offsetAt(position: PagePosition): number {
    return offsetAt(this.domNode, position)
  }

  /** Takes over a text that the document already holds, without recording it. */
  replaceText(text: string): void {
    const { source: before } = this
    this.source = text
    followEdit(this, before, () => [textChange(before, text)])
    this.showText()
  }

  /** Draws a new text, or leaves that until it comes near the window: thousands may have changed. */
  showText(): void {
    if (this.hasElement) this.update()
  }

  /** Shows the text plain until it comes near the window. */
  protected showPlain(): void {
    this.renderedRevision = -1
    if (!this.hasElement) return
    const { firstChild: text, lastChild } = this.domNode
    keepSelection(this.domNode, () => {
      if (text instanceof Text && text === lastChild) text.data = this.source
      else this.domNode.textContent = this.source
    })
  }

  /** Draws the text anew, with the marks of the syntax around the cursor. */
  update(cursor?: BlockCursor | null, highlights?: readonly SearchHighlight[]): void {
    this.renderedRevision = this.viewRevision
    this.render(cursor, highlights)
  }

  /** Draws the text if it still stands there plain, or as it was drawn under other options. */
  override ensureRendered(): void {
    if (this.renderedRevision !== this.viewRevision) this.renderAgain()
  }

  /**
   * Draws the text anew and keeps the caret in it. The focus stays where it is, also outside the editor. A running
   * composition draws the text when it ends.
   */
  renderAgain(): void {
    if (this.isComposed) return
    const { editor, domNode } = this.kivo
    const cursor = editor.activeContentBlock === this ? this.getCursor() : null
    if (cursor)
      keepOutsideFocus(domNode, () => this.setCursor(cursor.anchor.offset, cursor.focus.offset, true))
    else this.update()
  }

  protected override fillElement(element: HTMLElement): void {
    element.textContent = this.source
  }

  /** Fills the element: every character of the text, once and in order. */
  protected abstract render(cursor?: BlockCursor | null, highlights?: readonly SearchHighlight[]): void

  /** The text selection when it lies wholly in this block. */
  getCursor(): ContentCursor | null {
    const selection = this.kivo.editor.selection.getTextSelection()
    if (!selection || selection.anchor.block !== this || selection.focus.block !== this) return null
    const { anchor, focus } = selection
    const [start, end] = anchor.offset <= focus.offset ? [anchor, focus] : [focus, anchor]
    return { ...selection, start: { offset: start.offset }, end: { offset: end.offset } }
  }

  setCursor(begin: number, end: number, render = false): void {
    const anchor = this.clamp(begin)
    const focus = this.clamp(end)
    if (render)
      this.update({ start: { offset: Math.min(anchor, focus) }, end: { offset: Math.max(anchor, focus) } })
    this.kivo.editor.activeContentBlock = this
    this.kivo.editor.selection.setSelection(
      createTextSelectionState({ block: this, offset: anchor }, { block: this, offset: focus }),
    )
  }

  keydownHandler(event: KeyboardEvent): void {
    if (this.beforeKeydown(event)) return
    if (this.kivo.ui.handleContentKeydown(event)) return
    if (wrapSelectionWithAutoPair(this, event)) return
    if (this.isComposed) return
    switch (event.key) {
      case EVENT_KEYS.Backspace:
        this.backspaceHandler(event)
        break
      case EVENT_KEYS.Delete:
        this.deleteHandler(event)
        break
      case EVENT_KEYS.Enter:
        offerLineBelow(this, () => this.enterHandler(event))
        break
      case EVENT_KEYS.Tab:
        this.tabHandler(event)
        break
      case EVENT_KEYS.ArrowUp:
      case EVENT_KEYS.ArrowDown:
      case EVENT_KEYS.ArrowLeft:
      case EVENT_KEYS.ArrowRight:
        this.arrowHandler(event)
    }
  }

  /** Takes the key before anything else does when it returns true. */
  protected beforeKeydown(_event: KeyboardEvent): boolean {
    return false
  }

  protected enterHandler(_event: KeyboardEvent): void {}

  protected backspaceHandler(_event: KeyboardEvent): void {}

  /** At the end of the text, where the browser would join the next element to this one. */
  protected deleteHandler(event: KeyboardEvent): void {
    const cursor = this.getCursor()
    if (cursor?.isCollapsed && cursor.end.offset === this.text.length) event.preventDefault()
  }

  protected tabHandler(_event: KeyboardEvent): void {}

  protected arrowHandler(event: KeyboardEvent): void {
    arrowHandler(this, event)
  }

  keyupHandler(_event: KeyboardEvent): void {}

  /** Reads back what the browser wrote into the element. */
  inputHandler(_event: InputEvent | CompositionEvent): void {}

  composeHandler(event: CompositionEvent): void {
    if (event.type === 'compositionstart') {
      this.isComposed = true
      this.makeRoomForComposition()
    } else if (event.type === 'compositionend') {
      this.forgetComposition()
      this.inputHandler(event)
    }
  }

  /** Over a selected picture, or a formula's mark, the browser would not compose at all. */
  private makeRoomForComposition(): void {
    const cursor = this.getCursor()
    if (!cursor || cursor.isCollapsed) return
    const selection = document.getSelection()
    selection?.deleteFromDocument()
    const { text } = this
    if (cursor.end.offset < text.length || !/(?:\n|<br *\/?>)$/i.test(text.slice(0, cursor.start.offset)))
      return
    // Nothing is left there to compose in.
    const place = caretPlace()
    this.domNode.append(place)
    selection?.collapse(place, 0)
  }

  /** What the browser has written is of no use, and is gone when the text is drawn next. */
  discardPageEdits(): void {
    for (const text of this.domNode.closest('.pk-group')?.querySelectorAll('.pk-content') ?? []) {
      if (getBlock(text)) continue
      // The browser copies the elements around a text too, up to a list item.
      let copy = text
      while (
        copy.parentElement &&
        !getBlock(copy.parentElement) &&
        !copy.parentElement.contains(this.domNode)
      )
        copy = copy.parentElement
      copy.remove()
    }
  }

  /** The composition that was running here has ended without an event. */
  forgetComposition(): void {
    this.isComposed = false
  }

  /** After a click the browser's caret settles with the next frame; the block then becomes the active one. */
  clickHandler(event: MouseEvent): void {
    const { kivo } = this
    const hadFocus = kivo.hasFocus()
    const { shiftKey } = event
    requestAnimationFrame(() => {
      if (hadFocus && !kivo.hasFocus()) return
      if (shiftKey && kivo.editor.selection.anchorBlock !== this) return
      const cursor = this.getCursor()
      if (cursor) this.setCursor(cursor.anchor.offset, cursor.focus.offset)
    })
  }

  focusHandler(): void {
    this.scrollPage?.handleFocusFromContent(this)
  }

  blurHandler(): void {
    this.scrollPage?.handleBlurFromContent(this)
  }

  private get viewRevision(): number {
    return this.scrollPage?.viewRevision ?? 0
  }

  private clamp(offset: number): number {
    return Math.max(0, Math.min(offset, this.text.length))
  }
}
