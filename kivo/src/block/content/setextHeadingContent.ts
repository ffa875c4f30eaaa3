import type { Engine } from '../../engine'
import { takeKey } from '../../utils/events'
import { HeadingContent } from './headingContent'

/** The lines of a heading above its underline. */
export class SetextHeadingContent extends HeadingContent {
  static readonly blockName = 'setextheading.content'

  constructor(kivo: Engine, text: string) {
    super(kivo, text, 'pk-setextheading-content')
  }

  /** An empty line would end the heading. */
  override fitText(text: string): string {
    return text.replace(/\n(?:[ \t]*\n)+/g, '\n')
  }

  protected override enterHandler(event: KeyboardEvent): void {
    this.kivo.editor.closers.leave()
    if (event.shiftKey && !this.dropSoftBreakBeforeCursor()) {
      this.shiftEnterHandler(event)
      return
    }
    if (!this.text) {
      this.becomeParagraph(event)
    } else if (this.getCursor()?.end.offset === 0) {
      this.insertParagraphAbove(event)
    } else {
      super.enterHandler(event)
      if (!this.text.trim()) this.convertToParagraph(true)
    }
  }

  protected override backspaceHandler(event: KeyboardEvent): void {
    if (this.getCursor()?.end.offset === 0) this.becomeParagraph(event)
    else super.backspaceHandler(event)
  }

  private becomeParagraph(event: KeyboardEvent): void {
    takeKey(event)
    this.kivo.editor.history.cutoff()
    this.convertToParagraph(true)
  }
}
