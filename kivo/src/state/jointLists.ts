import { isUnwritten } from './blockBoundaries'
import { type AnyListState, type BlockState, childrenOf, isAnyListState } from './blockState'

interface PlacedList {
  readonly index: number
  readonly list: AnyListState
}

/** Each list has the same loose form every time, so that what was written of that is found again by its identity. */
const loosenedLists = new WeakMap<AnyListState, AnyListState>()

/**
 * A tight list below a loose one of the same marker is read back as a part of that, and is loose then. So it is written
 * like that from the first time.
 */
export function withJointLists(
  states: readonly BlockState[],
  areReadAsOne: (previous: AnyListState, next: AnyListState) => boolean,
  isTight: (list: AnyListState) => boolean,
): readonly BlockState[] {
  let joined: BlockState[] | undefined
  for (const run of runsOfLists(states, areReadAsOne)) {
    if (run.every(({ list }) => isTight(list))) continue
    joined ??= [...states]
    for (const { index, list } of run) joined[index] = loosened(list)
  }
  return joined ?? states
}

/** Lists with nothing between them that are read as one; a single list is no run. */
function* runsOfLists(
  states: readonly BlockState[],
  areReadAsOne: (previous: AnyListState, next: AnyListState) => boolean,
): Generator<readonly PlacedList[]> {
  let run: PlacedList[] = []
  let last: AnyListState | null = null
  for (let index = 0; index < states.length; index += 1) {
    const state = states[index]
    if (!state || (last && isUnwritten(state))) continue
    const list = isAnyListState(state) ? state : null
    if (last && list && areReadAsOne(last, list)) {
      if (run.length === 0) run.push({ index: states.lastIndexOf(last, index), list: last })
      run.push({ index, list })
    } else if (run.length > 0) {
      yield run
      run = []
    }
    last = list
  }
  if (run.length > 0) yield run
}

/** The same blocks, but a list that holds a loose one is loose itself. */
export const withLooseAround = (states: readonly BlockState[]): readonly BlockState[] =>
  states.map((state) => {
    if (!('children' in state)) return state
    const children = withLooseAround(state.children)
    const isAround = children.some((item) =>
      childrenOf(item).some((child) => isAnyListState(child) && child.meta.loose),
    )
    const own = isAround && isAnyListState(state) ? loosened(state) : state
    // The children are of the same kinds as those that they replace.
    return { ...own, children } as BlockState
  })

/**
 * The same blocks, but lists of a single item are loose. It makes no difference to them, as there are no items to be parted
 * by blank lines.
 */
export const withLooseItems = (states: readonly BlockState[]): readonly BlockState[] =>
  states.map((state, index) => {
    if (!('children' in state)) return state
    const isBesideList = [states[index - 1], states[index + 1]].some((next) => next && isAnyListState(next))
    const isAlone = isAnyListState(state) && state.children.length === 1 && !isBesideList
    const own = isAlone ? loosened(state) : state
    // The children are of the same kinds as those that they replace.
    return { ...own, children: withLooseItems(state.children) } as BlockState
  })

function loosened(list: AnyListState): AnyListState {
  if (list.meta.loose) return list
  const loose = loosenedLists.get(list) ?? withLooseMeta(list)
  loosenedLists.set(list, loose)
  return loose
}

function withLooseMeta(list: AnyListState): AnyListState {
  // Written out for each kind: only so the compiler knows that the meta still fits its list.
  if (list.name === 'order-list') return { ...list, meta: { ...list.meta, loose: true } }
  if (list.name === 'task-list') return { ...list, meta: { ...list.meta, loose: true } }
  return { ...list, meta: { ...list.meta, loose: true } }
}
