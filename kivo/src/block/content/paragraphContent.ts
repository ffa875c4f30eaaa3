/*
 * Puts the behaviour of paragraphs on top of what Format does with typing and keys. Input goes
 * through Format and is then announced as a content-change event, while Enter, Tab and a Backspace
 * at the very start go to helper functions. For Enter and Tab, entryAt may name another target
 * than this text. The public split gives access to Format's own Enter without passing through the
 * override here.
 */
import type { Engine } from '../../engine'
import type { BlockState } from '../../state/blockState'
import { backspaceAtStart } from '../keys/backspaceInParagraph'
import { insertEmptyAbove } from '../keys/emptyAbove'
import { enterInParagraph } from '../keys/enterInParagraph'
import { tabInParagraph } from '../keys/tabInParagraph'
import { putTailBelow } from '../typed/textBelow'
import { entryAt } from '../typed/typedDate'
import { joinTable, noteLine, tableAbove, withRow } from '../typed/typedRows'
import { clearSurrounded } from '../writing/surroundedText'
import { Format } from './formattedText'

export class ParagraphContent extends Format {
  constructor(kivo: Engine, text: string) {
    super(kivo, text, 'paragraph.content', 'pk-paragraph-content')
  }

  protected override fillElement(element: HTMLElement): void {
    super.fillElement(element)
    element.setAttribute('empty-hint', this.kivo.i18n.t('Type / to insert...'))
  }

  override inputHandler(event: InputEvent | CompositionEvent): void {
    // Has to come before Format handles the input, so that it gets the text as it was before the
    // change.
    noteLine(this, this.text)
    super.inputHandler(event)
    this.announceChange()
    if (tableAbove(this)) this.kivo.editor.undecidedText.waitAsWhole(this)
  }

  override leaveText(): void {
    if (!joinTable(this)) super.leaveText()
  }

  override recordsWhenLeft(records: readonly BlockState[], index: number): readonly BlockState[] {
    return tableAbove(this) ? withRow(records, index) : super.recordsWhenLeft(records, index)
  }

  protected override enterHandler(event: KeyboardEvent): void {
    clearSurrounded(this)
    this.kivo.editor.closers.leave()
    if (!event.shiftKey) putTailBelow(this)
    // Shift+Enter writes a line break unless dropSoftBreakBeforeCursor returns true; then it goes
    // on to enterInParagraph like Enter, but without putTailBelow.
    if (event.shiftKey && !this.dropSoftBreakBeforeCursor()) this.shiftEnterHandler(event)
    else enterInParagraph(entryAt(this) ?? this, event)
  }

  /** Leaves the text before the selection here and starts a new paragraph with what follows it. */
  split(event: KeyboardEvent): void {
    if (insertEmptyAbove(this, event)) return
    // this.enterHandler would lead into enterInParagraph again, so the inherited one is called
    // directly.
    super.enterHandler(event)
  }

  protected override backspaceHandler(event: KeyboardEvent): void {
    // With its end at 0, a selection is empty; one that merely begins at 0 goes to Format.
    if (this.getCursor()?.end.offset === 0) {
      event.preventDefault()
      backspaceAtStart(this, event)
    } else {
      super.backspaceHandler(event)
      this.announceChange()
    }
  }

  protected override tabHandler(event: KeyboardEvent): void {
    event.preventDefault()
    tabInParagraph(entryAt(this) ?? this, event)
  }

  /** The menus that open while somebody types listen to this. */
  private announceChange(): void {
    this.kivo.eventCenter.emit('content-change', { block: this })
  }
}
