/*
 * Holds any blocks as children and converts them to and from a record by asking each child for its
 * own. A quote with many children reports itself as long.
 */
import type { Engine } from '../../engine'
import type { BlockQuoteState } from '../../state/blockState'
import { Block } from '../base/block'

/** From this many blocks on, the browser lays out only those near the window. */
const LONG_QUOTE = 200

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

  protected override get isLong(): boolean {
    // Counts direct children only: 199 are not long, 200 are.
    return this.length() >= LONG_QUOTE
  }

  override getState(): BlockQuoteState {
    const children = this.map((child) => child.getState())
    // Without `meta` the key is left out, not set to undefined.
    return { name: 'block-quote', ...(this.meta && { meta: this.meta }), children }
  }
}
