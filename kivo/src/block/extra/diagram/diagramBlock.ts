/*
 * Joins the source text of a diagram to its drawing: the constructor hands text and type to a
 * DiagramPreview, and getState pairs the current text with the meta it was created with.
 */
import type { Engine } from '../../../engine'
import type { DiagramState } from '../../../state/blockState'
import { PreviewedBlock } from '../../commonMark/code/previewedBlock'
import { DiagramPreview } from './diagramPreview'

export class DiagramBlock extends PreviewedBlock {
  static readonly blockName = 'diagram'

  static create(kivo: Engine, state: DiagramState): DiagramBlock {
    return new DiagramBlock(kivo, state)
  }

  readonly meta: DiagramState['meta']

  constructor(kivo: Engine, { text, meta }: DiagramState) {
    // The preview gets its type only here.
    super(kivo, 'diagram', text, new DiagramPreview(kivo, text, meta.type))
    this.meta = meta
  }

  /** Which grammar colours the source. */
  get lang(): string {
    return this.meta.lang
  }

  override getState(): DiagramState {
    return { name: 'diagram', text: this.text, meta: this.meta }
  }
}
