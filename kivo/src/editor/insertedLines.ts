import type { Content } from '../block/base/content'
import { typeText } from '../clipboard/cut'
import type { Engine } from '../engine'
import { toLines } from '../utils/range'
import { textChange } from '../utils/textChange'

/** A text as it was when the browser began to write into it. */
interface Insertion {
  readonly block: Content
  readonly text: string
  readonly start: number
  readonly end: number
  /** What a script has inserted so far; the browser reports it line by line. */
  lines: string
  step?: number | undefined
}

/**
 * Input of several lines that cannot be prevented: from an input method, or from a script. At each line feed
 * the browser tears the text's element in two, so what it shows then is of no use, and the text is put
 * together from what was inserted.
 */
export class InsertedLines {
  private composition: Insertion | null = null
  private scripted: Insertion | null = null

  constructor(private readonly kivo: Engine) {}

  startComposition(block: Content | null): void {
    const cursor = block?.getCursor()
    this.composition = block && cursor ? insertion(block, cursor.start.offset, cursor.end.offset) : null
  }

  /** True when the composed text had lines, and is in the document now. */
  endComposition({ data }: CompositionEvent): boolean {
    const { composition } = this
    this.composition = null
    if (!composition || !/[\r\n]/.test(data)) return false
    composition.block.forgetComposition()
    this.apply(composition, data)
    return true
  }

  /** Does the same for an input that no "beforeinput" has announced. One without data is a line feed. */
  takeScripted({ inputType, data }: InputEvent): boolean {
    const scripted = inputType === 'insertText' ? (this.scripted ?? this.startScripted()) : null
    if (!scripted) return false
    const { history } = this.kivo.editor
    if (scripted.lines) scripted.step ??= history.lastStep
    scripted.lines += data ?? '\n'
    if (!scripted.lines.includes('\n')) return false
    this.apply(scripted, scripted.lines)
    history.joinLastStep(scripted.step)
    return true
  }

  private startScripted(): Insertion | null {
    const { anchorBlock, anchor, focus, isSelectionInSameBlock } = this.kivo.editor.selection
    if (!anchorBlock || !anchor || !focus || !isSelectionInSameBlock) return null
    const offsets = [anchor.offset, focus.offset]
    this.scripted = insertion(anchorBlock, Math.min(...offsets), Math.max(...offsets))
    queueMicrotask(() => {
      this.scripted = null
    })
    return this.scripted
  }

  private apply({ block, text, start, end }: Insertion, lines: string): void {
    if (!this.kivo.isBlockInDocument(block)) return
    this.kivo.transact(() => {
      block.discardPageEdits()
      block.edit(textChange(block.text, text))
      typeText({ block, start, end }, toLines(lines))
    })
  }
}

const insertion = (block: Content, start: number, end: number): Insertion => ({
  block,
  text: block.text,
  start,
  end,
  lines: '',
})
