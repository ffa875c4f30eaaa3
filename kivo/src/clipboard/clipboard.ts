import type { Block } from '../block/base/block'
import { takeLastEdit } from '../block/writing/writing'
import type { Engine } from '../engine'
import { markedText } from '../selection/markedText'
import { showCaret } from '../selection/showCaret'
import { createTextSelectionState, inOrder } from '../selection/state'
import { isCut } from '../utils/events'
import { toLines } from '../utils/range'
import { imageClipboardData, readClipboardImage } from './clipboardImage'
import { copyBlock, copySelection } from './copy'
import { cutSelection, isBeyondPage, typeText } from './cut'
import { deleteCells } from './cutCells'
import { LastCut } from './lastCut'
import { leaveNextBlock, pasteText, textForPaste } from './paste'
import { hasHtmlConverter, loadHtmlConverter, type PasteData, readPaste } from './pastedMarkdown'
import { hasPicturesInFiles, withStoredPictures } from './pastedPictures'
import { areImages, canInsertImage, insertImages, pasteOwnImage, readImageSources } from './pasteImage'
import { StoredImages } from './storedImages'
import { type ClipboardData, CopyType, OWN_FORMAT, PasteType } from './types'

/** Input that other handlers take care of. */
const FOREIGN_INPUT_TYPES = new Set([
  'deleteByCut',
  'deleteByDrag',
  'deleteCompositionText',
  'insertCompositionText',
  'insertFromDrop',
  'insertFromPaste',
  'insertFromPasteAsQuotation',
  'insertLineBreak',
  'insertParagraph',
])

/** What an input puts in the place of what is selected; null when it does not concern the selection. */
function replacementOf(inputType: string, data: string | null): string | null {
  if (FOREIGN_INPUT_TYPES.has(inputType)) return null
  if (inputType.startsWith('delete')) return ''
  return inputType.startsWith('insert') ? (data ?? '') : null
}

/**
 * Whether a key takes away what is selected, or puts something in its place. With Alt, a letter may be a shortcut of another
 * program: when it writes something, the input says so.
 */
function shouldCrossBlockCut({ key, metaKey, ctrlKey, altKey }: KeyboardEvent): boolean {
  if (metaKey || ctrlKey) return false
  return key === 'Backspace' || key === 'Delete' || key === 'Enter' || (!altKey && [...key].length === 1)
}

/**
 * The browser's clipboard events, as far as they are meant for this engine, and the keys that replace a
 * selection which the browser could only tear apart: one across blocks, an image or cells.
 */
export class Clipboard {
  copyType: CopyType = CopyType.NORMAL
  /** What a copy of a given text writes. */
  copyInfo = ''
  readonly images: StoredImages
  private readonly lastCut: LastCut
  /** The step that made room for the text that comes next: undoing takes back both at once. */
  private roomStep: number | undefined
  /** A key has just been pressed whose letter the browser itself puts in the place of what is selected. */
  private isLeftToBrowser = false

  constructor(readonly kivo: Engine) {
    this.images = new StoredImages(kivo)
    this.lastCut = new LastCut(kivo)
    const { eventCenter, domNode } = kivo
    eventCenter.attachDOMEvent(document, 'copy', (event: ClipboardEvent) => this.onCopyOrCut(event))
    eventCenter.attachDOMEvent(document, 'cut', (event: ClipboardEvent) => this.onCopyOrCut(event))
    for (const event of ['beforecopy', 'beforecut'] as const)
      eventCenter.attachDOMEvent(document, event, (question: ClipboardEvent) => this.offerCopy(question))
    eventCenter.attachDOMEvent(document, 'paste', (event: ClipboardEvent) => this.onPaste(event))
    eventCenter.attachDOMEvent(document, 'keydown', (event: KeyboardEvent) => this.press(event))
    eventCenter.attachDOMEvent(document, 'beforeinput', (event: InputEvent) => this.replace(event))
    eventCenter.attachDOMEvent(domNode, 'compositionstart', () => this.makeRoomForComposition(), true)
    for (const event of ['input', 'compositionend'] as const)
      eventCenter.attachDOMEvent(document, event, () => this.joinRoomStep())
  }

  getClipboardData(isCut = false): ClipboardData {
    return this.copyType === CopyType.COPY_CODE_CONTENT
      ? { html: '', text: this.copyInfo }
      : copySelection(this.kivo, this.copyType, isCut)
  }

  copyAsMarkdown(): void {
    this.copy(CopyType.COPY_AS_MARKDOWN)
  }

  copyAsHtml(): void {
    this.copy(CopyType.COPY_AS_HTML)
  }

  copyAsRich(): void {
    this.copy(CopyType.COPY_AS_RICH)
  }

  /** Lets the browser copy; its event comes before this returns. */
  copy(type: CopyType, text = ''): void {
    this.copyType = type
    this.copyInfo = text
    document.execCommand('copy')
    this.copyType = CopyType.NORMAL
  }

  /** Copies a whole block; false when the page may not write to the clipboard. */
  async copyBlockAs(block: Block, type: CopyType): Promise<boolean> {
    const { html, text } = copyBlock(block, type)
    const formats = { 'text/plain': text, ...(html && { 'text/html': html }) }
    const blobs = Object.entries(formats).map(([format, data]) => [
      format,
      new Blob([data], { type: format }),
    ])
    return navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))]).then(
      () => true,
      () => false,
    )
  }

  /** Pastes the text of the clipboard alone, which is still read as Markdown. */
  async pasteAsPlainText(): Promise<void> {
    const text = await this.keepPlace(this.readText())
    if (text)
      pasteText(this.kivo, {
        text: toLines(text),
        html: '',
        pasteType: PasteType.PASTE_AS_PLAIN_TEXT,
        imageFiles: [],
      })
  }

  async pasteImage(src: string): Promise<void> {
    if (src && this.kivo.canMutate && canInsertImage(this.kivo))
      await insertImages(this.kivo, this.images, [src])
  }

  copyHandler(event: ClipboardEvent): boolean {
    const { clipboardData, type } = event
    const image = this.kivo.editor.selection.image
    const { html, text, isWords, source } = image
      ? this.copyImage(image.imageInfo.token.raw)
      : this.getClipboardData(type === 'cut')
    // Without anything to copy, the clipboard keeps what it has.
    if (!clipboardData || !text) return false
    clipboardData.setData('text/html', html)
    clipboardData.setData('text/plain', text)
    clipboardData.setData(OWN_FORMAT, [isWords ? 'words' : 'blocks', ...(source ? [source] : [])].join('\n'))
    return true
  }

  cutHandler(): void {
    const { kivo } = this
    if (!kivo.canMutate) return
    this.edit(() => {
      cutSelection(kivo, true)
      // The clipboard has the formats too: unlike those of a deleted text, they don't come back with the next letter.
      const { activeContentBlock } = kivo.editor
      if (activeContentBlock) takeLastEdit(activeContentBlock, 'emptied')
    })
  }

  async pasteHandler(event: ClipboardEvent): Promise<void> {
    if (!event.clipboardData || !this.kivo.canMutate) return
    const data = readPaste(event.clipboardData)
    if (!this.lastCut.putBack(data.text)) await this.paste(data)
  }

  /** Nothing waits, unless an image has to be read, or HTML comes just after the start. */
  async paste(data: PasteData): Promise<void> {
    const { kivo } = this
    if (data.html && !hasHtmlConverter() && (await this.keepPlace(loadHtmlConverter())) === null) return
    const image = readClipboardImage(data.html, data.text)
    if (!canInsertImage(kivo)) {
      pasteText(kivo, image ? { ...data, html: '' } : data)
    } else if (image) {
      await pasteOwnImage(kivo, image)
    } else if (hasPicturesInFiles(data) && !(areImages(data) && data.imageFiles.length > 0)) {
      const html = await this.keepPlace(withStoredPictures(kivo, data.html))
      if (html !== null) pasteText(kivo, { ...data, html })
    } else if (!areImages(data) || !(data.imageFiles.length > 0 || kivo.options.clipboardFilePaths)) {
      pasteText(kivo, data)
    } else {
      const sources = await this.keepPlace(readImageSources(kivo, data.imageFiles))
      if (sources === null) return
      if (sources.length > 0) await insertImages(kivo, this.images, sources)
      else pasteText(kivo, data)
    }
  }

  /** Whether an event is meant for this engine. In reading mode only the selection shows that. */
  get isAddressed(): boolean {
    const { kivo } = this
    if (kivo.hasFocus() || this.copyType !== CopyType.NORMAL) return true
    const focused = document.activeElement
    const isInField =
      focused instanceof HTMLElement && focused.matches('input, textarea, [contenteditable="true"]')
    return kivo.isReadOnly && !isInField && kivo.domNode.contains(document.getSelection()?.anchorNode ?? null)
  }

  /** The browser asks whether something can be copied or cut; by itself it knows only of selected text. */
  private offerCopy(event: Event): void {
    const { selection } = this.kivo.editor
    if ((selection.tableContext || selection.image) && this.isAddressed) event.preventDefault()
  }

  private onPaste(event: ClipboardEvent): void {
    if (event.defaultPrevented || !this.isAddressed || !event.clipboardData) return
    event.preventDefault()
    event.stopPropagation()
    void this.pasteHandler(event)
  }

  /**
   * Waits for what is to be pasted, and selects again what was selected before. After an edit those offsets mean other
   * characters, so the selection stays as it is then. Null when the paste has lost its place, as in another document.
   */
  private async keepPlace<Result>(wait: Promise<Result>): Promise<Result | null> {
    const { kivo } = this
    const { selection, transactions } = kivo.editor
    const [text, place, records] = [
      textForPaste(kivo),
      selection.getSelectionState(),
      transactions.candidateState,
    ]
    kivo.options.holdInput?.(wait)
    const result = await wait
    if (!kivo.canMutate || !kivo.isBlockInDocument(text)) return null
    if (transactions.candidateState === records) selection.setSelection(place)
    return textForPaste(kivo) === text ? result : null
  }

  private async readText(): Promise<string> {
    const { clipboardText } = this.kivo.options
    return (clipboardText ? clipboardText() : navigator.clipboard.readText()).catch(() => '')
  }

  private onCopyOrCut(event: ClipboardEvent): void {
    if (event.defaultPrevented || !this.isAddressed) return
    const isCut = event.type === 'cut'
    if (isCut && this.kivo.isReadOnly) {
      event.preventDefault()
      return
    }
    // Empty cells give nothing to copy, and are cut all the same.
    if (!this.copyHandler(event) && !(isCut && this.kivo.editor.selection.tableContext)) return
    event.preventDefault()
    event.stopPropagation()
    if (isCut && this.selectMarked())
      this.lastCut.remember(event.clipboardData ? readPaste(event.clipboardData).text : '', () =>
        this.cutHandler(),
      )
  }

  /** Selects what is to be cut. Words that only a preview shows can be copied, but not taken away: false. */
  private selectMarked(): boolean {
    const marked = markedText(this.kivo)
    if (!marked) return true
    if ('range' in marked) return false
    const { anchor, focus } = marked.ends
    return this.kivo.editor.selection.setSelection(createTextSelectionState(anchor, focus))
  }

  /** A copied image is text for editors of text, and a picture for all others. */
  private copyImage(text: string): ClipboardData {
    const data = this.copyType === CopyType.NORMAL ? imageClipboardData(this.kivo) : null
    const { clipboardWriteImage } = this.kivo.options
    // The host adds the picture itself once the event has written the rest.
    if (data && clipboardWriteImage) setTimeout(() => clipboardWriteImage(data).catch(() => {}))
    return { html: data?.html ?? '', text }
  }

  private press(event: KeyboardEvent): void {
    const { kivo } = this
    const { selection } = kivo.editor
    const { key, metaKey, shiftKey } = event
    this.isLeftToBrowser = false
    if (event.defaultPrevented || event.isComposing || kivo.isReadOnly || !kivo.hasFocus() || isCut(event))
      return
    this.roomStep = undefined
    const { tableContext } = selection
    if (tableContext) {
      if (metaKey || (key !== 'Backspace' && key !== 'Delete')) return
      event.preventDefault()
      this.edit(() => deleteCells(kivo, tableContext))
      return
    }
    if (!shouldCrossBlockCut(event)) return
    const isLetter = [...key].length === 1
    if (!isBeyondPage(kivo)) {
      this.isLeftToBrowser = isLetter
      return
    }
    if (isLetter) {
      this.makeRoom()
      return
    }
    event.preventDefault()
    this.edit(() => {
      if (key === 'Enter') leaveNextBlock(kivo)
      cutSelection(kivo)
      if (key === 'Enter' && !shiftKey) kivo.editor.activeContentBlock?.keydownHandler(event)
    })
  }

  /** Input that no key press has announced: deleted words, corrections, dictation, emoji. */
  private replace(event: InputEvent): void {
    const { kivo, isLeftToBrowser } = this
    this.isLeftToBrowser = false
    const { selection } = kivo.editor
    const data = event.data ?? event.dataTransfer?.getData('text/plain') ?? null
    const text = replacementOf(event.inputType, data)
    if (kivo.isReadOnly || !kivo.hasFocus() || !event.cancelable || text === null) return
    const isCut = !isLeftToBrowser && isBeyondPage(kivo)
    const isForCell = selection.tableContext !== null && text !== ''
    // At a line feed, the browser would tear the text's element in two.
    const hasLines = !event.defaultPrevented && /[\r\n]/.test(text)
    if (!(isCut || isForCell || (hasLines && selection.getTextSelection()))) return
    event.preventDefault()
    this.edit(() => {
      if (text) leaveNextBlock(kivo)
      if (isCut) cutSelection(kivo)
      if (isForCell) selection.table.selectText()
      const left = selection.getTextSelection()
      if (!left || !text) return
      const [{ block, offset: start }, { offset: end }] = inOrder(left)
      typeText({ block, start, end }, toLines(text))
    })
  }

  /** A step of the history that ends with the caret in sight: the browser scrolls only for its own edits. */
  private edit(command: () => void): void {
    const { editor } = this.kivo
    // Within a text, what is left of it still knows its closing marks.
    if (editor.selection.getTextSelection()?.isSelectionInSameBlock) editor.transact(command, true)
    else this.kivo.transact(command)
    const { activeContentBlock } = editor
    if (activeContentBlock) showCaret(activeContentBlock)
  }

  /** An input method writes where the caret is when it begins. */
  private makeRoomForComposition(): void {
    if (!this.kivo.isReadOnly && isBeyondPage(this.kivo)) this.makeRoom()
  }

  /** Takes away what is selected. The browser then writes where that leaves the caret. */
  private makeRoom(): void {
    const { editor } = this.kivo
    const before = editor.jsonState.rawState
    editor.transact(() => {
      editor.history.markInputBoundary('insertText', null)
      // The text in which closing marks wait is about to lose its block.
      if (editor.selection.getTextSelection()?.isSelectionInSameBlock === false) editor.closers.leave()
      leaveNextBlock(this.kivo)
      cutSelection(this.kivo)
    })
    // Between the end of one text and the start of the next there may be nothing to take away.
    if (editor.jsonState.rawState !== before) this.roomStep = editor.history.lastStep
  }

  private joinRoomStep(): void {
    const { history, isComposing } = this.kivo.editor
    if (this.roomStep === undefined || isComposing) return
    history.joinLastStep(this.roomStep)
    this.roomStep = undefined
  }
}
