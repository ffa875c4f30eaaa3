/*
 * Joins the source text of an HTML block to its rendered preview. Both start from the same text,
 * and the saved state holds that text beside the block name, so a preview can be built anew from
 * it.
 */
import { CLASS_NAMES } from '../../../config/classNames'
import type { Engine } from '../../../engine'
import type { HtmlBlockState } from '../../../state/blockState'
import { PreviewedBlock } from '../code/previewedBlock'
import { HtmlPreview } from './htmlPreview'

export class HtmlBlock extends PreviewedBlock {
  static readonly blockName = 'html-block'

  static create(kivo: Engine, state: HtmlBlockState): HtmlBlock {
    return new HtmlBlock(kivo, state)
  }

  readonly lang = 'markup'

  constructor(kivo: Engine, { text }: HtmlBlockState) {
    super(kivo, 'html', text, new HtmlPreview(kivo, text))
    // The class follows the option as it stands when the block is made, while the preview reads it
    // at each render.
    this.domNode.classList.toggle(CLASS_NAMES.PK_DISABLE_HTML_RENDER, kivo.options.disableHtml)
  }

  override getState(): HtmlBlockState {
    return { name: 'html-block', text: this.text }
  }
}
