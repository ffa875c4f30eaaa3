import type { Engine } from '../../engine'
import { emptyStates } from '../../state/blockState'
import { takeKey } from '../../utils/events'
import { createBlock } from '../base/blockTypes'
import { Format } from './formattedText'

/** The marks of a rule. They are seen, and edited like text, while the caret is in them. */
export class ThematicBreakContent extends Format {
  constructor(kivo: Engine, text: string) {
    super(kivo, text, 'thematicbreak.content', 'pk-thematic-break-content')
  }

  /** Empty lines before the marks would part the rule from its item. */
  override fitText(text: string): string {
    return text.replace(/^(?:[ \t]*\n)+/, '')
  }

  protected override enterHandler(event: KeyboardEvent): void {
    const cursor = this.getCursor()
    if (cursor?.end.offset !== 0) {
      this.splitToParagraph(event, this.text, '')
      return
    }
    takeKey(event)
    this.kivo.editor.history.markInputBoundary('insertParagraph', '\n')
    this.block.parent?.insertBefore(createBlock(this.kivo, emptyStates.paragraph), this.block)
  }

  protected override backspaceHandler(event: KeyboardEvent): void {
    if (this.getCursor()?.end.offset !== 0) {
      super.backspaceHandler(event)
      return
    }
    event.preventDefault()
    this.kivo.editor.history.cutoff()
    this.edit({ start: 0, end: this.text.length, insert: '' })
    this.convertToParagraph()
  }

  /** The focus stays in the text. */
  protected override tabHandler(event: KeyboardEvent): void {
    event.preventDefault()
  }

  /** A rule takes in no text from below. */
  protected override deleteHandler(event: KeyboardEvent): void {
    const cursor = this.getCursor()
    if (cursor?.isCollapsed && cursor.end.offset === this.text.length) event.preventDefault()
    else super.deleteHandler(event)
  }
}
