import { emptyStates } from '../../state/blockState'
import { takeKey } from '../../utils/events'
import { createBlock } from '../base/blockTypes'
import { Format } from './formattedText'

/** What the texts of both kinds of heading have in common. */
export abstract class HeadingContent extends Format {
  /** A heading has nothing to indent, and the focus stays in the text. */
  protected override tabHandler(event: KeyboardEvent): void {
    event.preventDefault()
  }

  /** Makes room above the heading; the caret stays in it. */
  protected insertParagraphAbove(event: KeyboardEvent): void {
    takeKey(event)
    const caret = this.getCursor()?.start.offset ?? 0
    this.kivo.editor.history.markInputBoundary('insertParagraph', '\n')
    this.block.parent?.insertBefore(createBlock(this.kivo, emptyStates.paragraph), this.block)
    this.setCursor(caret, caret, true)
  }
}
