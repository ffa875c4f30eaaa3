import type { Engine } from '../../engine'
import type { BlockState } from '../../state/blockState'
import type { Block, BlockClass } from './block'
import type { BlockName } from './blockName'

/** One table for all engines of the page. */
const classes = new Map<BlockName, BlockClass>()

export function register(blockClass: BlockClass): void {
  classes.set(blockClass.blockName, blockClass)
}

function loadBlock(name: BlockName): BlockClass {
  const blockClass = classes.get(name)
  if (!blockClass) throw new Error(`No block is registered for "${name}"`)
  return blockClass
}

/** The block of a record, with everything below it, in no tree yet. */
export function createBlock(kivo: Engine, state: BlockState): Block {
  return loadBlock(state.name).create(kivo, state)
}
