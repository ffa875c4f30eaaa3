import type { Engine } from '../../engine'
import type { BlockQuoteState } from '../../state/blockState'
import { Block } from '../base/block'

export class BlockQuote extends Block<Block> {
  static readonly blockName = 'block-quote'

  static create(kivo: Engine, state: BlockQuoteState): BlockQuote {
    const quote = new BlockQuote(kivo, state.meta)
    quote.loadChildren(state.children)
    return quote
  }

  constructor(
    kivo: Engine,
    readonly meta?: BlockQuoteState['meta'],
  ) {
    super(kivo, 'blockquote', 'pk-block-quote')
  }

  override getState(): BlockQuoteState {
    const children = this.map((child) => child.getState())
    return { name: 'block-quote', ...(this.meta && { meta: this.meta }), children }
  }
}
