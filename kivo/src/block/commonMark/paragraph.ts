/*
 * Shows a paragraph state as a `p` block whose text is in a single content child. The text is read
 * from that child whenever the state is asked for, so the block keeps no copy.
 */
import type { Engine } from '../../engine'
import type { ParagraphState } from '../../state/blockState'
import { Block } from '../base/block'
import { ParagraphContent } from '../content/paragraphContent'

export class Paragraph extends Block<ParagraphContent> {
  static readonly blockName = 'paragraph'

  private meta: ParagraphState['meta']

  static create(kivo: Engine, state: ParagraphState): Paragraph {
    const paragraph = new Paragraph(kivo, 'p', 'pk-paragraph')
    // Set after construction, as the constructor takes no `meta`.
    paragraph.meta = state.meta
    paragraph.append(new ParagraphContent(kivo, state.text))
    return paragraph
  }

  protected override fillElement(element: HTMLElement): void {
    // Named, because the browser takes a paragraph that holds but one block for mere layout.
    element.role = 'paragraph'
    super.fillElement(element)
  }

  override getState(): ParagraphState {
    // Without a content child the text is empty.
    return { name: 'paragraph', text: this.firstChild?.text ?? '', ...(this.meta && { meta: this.meta }) }
  }
}
