import type { Block } from '../block/base/block'
import { blocksOf, replaceNeighbours } from '../block/base/blockMoves'
import { createBlock } from '../block/base/blockTypes'
import { isListBlock, type ListBlock } from '../block/base/listBlock'
import { ownNumberOf } from '../block/commonMark/ownNumber'
import { alertAsQuote } from '../block/gfm/githubAlertConversion'
import { type ListName, type ListOptions, newList } from '../block/transforms/newList'
import { ChangeSource } from '../config/constants'
import type { KivoOptions } from '../config/options'
import { type BlockState, emptyStates } from '../state/blockState'
import { ExportMarkdown } from '../state/exportMarkdown'

/**
 * Puts the blocks of a quote, or of a list's items, in its place. They stay the same blocks, so that a selection in them
 * can be put back.
 */
export function unwrap(holder: Block): void {
  if (isListBlock(holder)) keepOwnNumber(holder)
  const body = isListBlock(holder) ? blocksOf(holder).flatMap(blocksOf) : blocksOf(holder)
  if (holder.parent && body.length > 0) replaceNeighbours([holder], takeOut(body))
}

/** The number of a list of one item may be a word, as in a date. */
function keepOwnNumber(list: ListBlock): void {
  const number = ownNumberOf(list)
  if (number) list.firstContentInDescendant()?.edit({ start: 0, end: 0, insert: number })
}

/** Makes a list of another kind, with the same blocks in its items. */
export function convertList(list: ListBlock, name: ListName, options: ListOptions = list.kivo.options): void {
  const { kivo, meta } = list
  if (name !== 'order-list') keepOwnNumber(list)
  const bodies = blocksOf(list).map(blocksOf)
  const emptyItems = bodies.map(() => [])
  const made = createBlock(kivo, newList(name, emptyItems, options, meta.loose))
  for (const [index, item] of blocksOf(made).entries()) item.append(...takeOut(bodies[index] ?? []))
  list.replaceWith(made)
}

/** The holder is removed as a whole: nothing else has to be recorded. */
const takeOut = (blocks: readonly Block[]): Block[] => blocks.map((block) => block.remove(ChangeSource.Api))

type WrapperName = ListName | 'block-quote' | 'code-block'

/** Puts neighbouring blocks into a new one: each as an item of a list, all into a quote, or their Markdown into code. */
export function wrap(blocks: readonly Block[], name: WrapperName): Block | null {
  const [first] = blocks
  if (!first?.parent) return null
  const { kivo } = first
  const states = blocks.map((block) => block.getState())
  const wrapper = createBlock(kivo, wrapperState(name, states, kivo.options))
  replaceNeighbours(blocks, [wrapper])
  return wrapper
}

function wrapperState(name: WrapperName, states: readonly BlockState[], options: KivoOptions): BlockState {
  switch (name) {
    case 'code-block':
      return {
        ...emptyStates[name],
        text: new ExportMarkdown(options).generate(states).replace(/(?<!\n)\n+$/, ''),
      }
    case 'block-quote':
      return { name, children: states.map(alertAsQuote) }
    default:
      return newList(
        name,
        states.map((state) => [alertAsQuote(state)]),
        options,
      )
  }
}
