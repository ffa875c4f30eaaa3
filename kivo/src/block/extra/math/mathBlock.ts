/*
 * Pairs the source text of a formula with a preview that typesets it. Both start from the same
 * text, and `getState` turns the block back into the record it came from.
 */
import type { Engine } from '../../../engine'
import type { MathBlockState } from '../../../state/blockState'
import { PreviewedBlock } from '../../commonMark/code/previewedBlock'
import { MathPreview } from './mathPreview'

export class MathBlock extends PreviewedBlock {
  static readonly blockName = 'math-block'

  static create(kivo: Engine, state: MathBlockState): MathBlock {
    return new MathBlock(kivo, state)
  }

  readonly lang = 'latex'
  /**
   * Kept just as it was passed in, so that `getState` can hand it back.
   */
  readonly meta: MathBlockState['meta']

  constructor(kivo: Engine, { text, meta }: MathBlockState) {
    super(kivo, 'math', text, new MathPreview(kivo, text))
    this.meta = meta
  }

  override getState(): MathBlockState {
    return { name: 'math-block', text: this.text, meta: this.meta }
  }
}
