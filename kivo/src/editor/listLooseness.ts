import { type JSONOp, type } from 'ot-json1'
import { isItem } from '../clipboard/listItems'
import type { KivoOptions } from '../config/options'
import type { Path } from '../engine'
import { isUnwritten } from '../state/blockBoundaries'
import {
  type AnyListItemState,
  type AnyListState,
  type BlockState,
  childrenOf,
  isAnyListState,
  markdownListMarker,
} from '../state/blockState'
import { ExportMarkdown } from '../state/exportMarkdown'
import { MarkdownToState } from '../state/markdownToState'
import { recordChanges } from '../state/recordChanges'

/** Where a list stands among its siblings. */
interface Place {
  readonly siblings: readonly BlockState[]
  readonly index: number
  /** Of the siblings' list. */
  readonly path: Path
}

/** Of tight lists that became loose for what an item holds: nobody has meant their blank lines. */
const loosenedMetas = new WeakSet<AnyListState['meta']>()

/**
 * Markdown knows one looseness for a whole list, and adjacent lists with the same marker read as one. When an edit makes
 * one of them loose, or gives it something that only a loose list can hold, all of them become loose, for the latter only as
 * long as they hold it. No other list is ever made tight, since the writer may have meant its blank lines, but for a new one
 * with a single text: that has none, and follows those beside it.
 */
export function looseningOperation(
  before: readonly BlockState[],
  after: readonly BlockState[],
  options: KivoOptions,
): JSONOp {
  const lists = new Map<AnyListState, Place>()
  const made = new Set<BlockState>()
  collectLists(before, after, [], lists, made)

  let operation: JSONOp = null
  const visited = new Set<BlockState>()
  for (const [list, { siblings, index, path }] of lists) {
    if (visited.has(list)) continue
    const [start, run] = runOfLists(siblings, index, markdownListMarker(list))
    for (const member of run) visited.add(member)
    const follows = (member: AnyListState): boolean => made.has(member) && isSingleText(member)
    const deciding = run.every(follows) ? run : run.filter((member) => !follows(member))
    // What is more than a text or an item stays below the blank line where it was begun.
    if ([...made].some((state) => state.name !== 'paragraph' && !isAnyListState(state) && !isItem(state)))
      for (const { meta } of run) loosenedMetas.delete(meta)
    const isMeant = deciding.some(({ meta }) => meta.loose && !loosenedMetas.has(meta))
    const loose = isMeant || deciding.some((member) => needsLoose(member, options))
    for (const [offset, member] of run.entries()) {
      const { meta } = member
      if (meta.loose === loose || !(loose || follows(member) || loosenedMetas.has(meta))) continue
      const changed = { ...meta, loose }
      if (!isMeant && loose) loosenedMetas.add(changed)
      operation = type.compose(operation, [...path, start + offset, 'meta', { r: meta, i: changed }])
    }
  }
  return operation
}

const isSingleText = ({ children: [item, ...others] }: AnyListState): boolean =>
  others.length === 0 && item?.children.length === 1 && item.children[0]?.name === 'paragraph'

/**
 * Finds the lists next to changes of the layout, at every depth, and those that were `made` of other blocks; returns whether
 * there was such a change.
 */
function collectLists(
  before: readonly BlockState[],
  after: readonly BlockState[],
  path: Path,
  lists: Map<AnyListState, Place>,
  made: Set<BlockState>,
): boolean {
  let isChanged = false
  for (const { position, before: old, after: state } of recordChanges(before, after)) {
    const childPath = [...path, position, 'children']
    if (old && state && old.name === state.name) {
      const isChangedInside = collectLists(childrenOf(old), childrenOf(state), childPath, lists, made)
      if (!isChangedInside && !changesLayout(old, state)) continue
    } else if (state) {
      collectListsInside(childrenOf(state), childPath, lists)
    }
    isChanged = true
    if (state && state.name !== old?.name && !(old && isAnyListState(old))) made.add(state)
    for (const index of [position - 1, position, position + 1]) {
      const neighbour = after[index]
      if (neighbour && isAnyListState(neighbour)) lists.set(neighbour, { siblings: after, index, path })
    }
  }
  return isChanged
}

function collectListsInside(
  states: readonly BlockState[],
  path: Path,
  lists: Map<AnyListState, Place>,
): void {
  for (const [index, state] of states.entries()) {
    if (isAnyListState(state)) lists.set(state, { siblings: states, index, path })
    const children = childrenOf(state)
    // Most blocks hold texts only.
    if (children.some((child) => 'children' in child))
      collectListsInside(children, [...path, index, 'children'], lists)
  }
}

/** Whether a changed block may now need, or no longer need, blank lines around it. */
function changesLayout(before: BlockState, after: BlockState): boolean {
  if (after.name === 'task-list-item') return false
  if (metaOf(before) !== metaOf(after)) return true
  if (!('text' in before) || !('text' in after)) return false
  if (after.name === 'paragraph') return isBlank(before.text) !== isBlank(after.text)
  return after.name === 'html-block' || after.name === 'thematic-break'
}

const metaOf = (state: BlockState): unknown => ('meta' in state ? state.meta : undefined)

const isBlank = (text: string): boolean => !/[^ \t\r\n]/.test(text)

/** The adjacent lists that read as one with the list at `index`, and where they start. */
function runOfLists(
  siblings: readonly BlockState[],
  index: number,
  marker: string,
): [number, AnyListState[]] {
  const isMember = (state: BlockState | undefined): state is AnyListState =>
    state !== undefined && isAnyListState(state) && markdownListMarker(state) === marker
  let start = index
  while (isMember(siblings[start - 1])) start--
  const run: AnyListState[] = []
  for (let state = siblings[start]; isMember(state); state = siblings[start + run.length]) run.push(state)
  return [start, run]
}

const itemsThatNeedLoose = new WeakMap<AnyListItemState, boolean>()

/** Whether some item holds blocks that read back right only in a loose list. Each item is tried out once. */
function needsLoose(list: AnyListState, options: KivoOptions): boolean {
  return list.children.some((item) => {
    if (item.children.length < 2) return false
    const known = itemsThatNeedLoose.get(item)
    if (known !== undefined) return known
    const alone: BlockState = {
      name: 'bullet-list',
      meta: { marker: '-', loose: false },
      children: [{ name: 'list-item', children: withoutBlanks(item.children) }],
    }
    const markdown = new ExportMarkdown(options).generate([alone])
    const isNeeded = new MarkdownToState(options)
      .generate(markdown)
      .some((state) => isAnyListState(state) && state.meta.loose)
    itemsThatNeedLoose.set(item, isNeeded)
    return isNeeded
  })
}

/**
 * Empty paragraphs count only once something is written in them. Where there is nothing else, a letter takes their place:
 * "-" with nothing behind it would read as a heading's underline.
 */
function withoutBlanks(states: readonly BlockState[]): BlockState[] {
  const filled = states.filter((state) => !isUnwritten(state))
  if (filled.length === 0) return [{ name: 'paragraph', text: 'x' }]
  return filled.map((state) =>
    'children' in state
      ? // The mapped records are of the same kinds as those they replace.
        ({ ...state, children: withoutBlanks(decidingChildren(state)) } as BlockState)
      : state,
  )
}

/** An item in the middle of a list that holds nothing but a text changes nothing, and there may be thousands. */
function decidingChildren(state: BlockState): readonly BlockState[] {
  const children = childrenOf(state)
  if (!isAnyListState(state)) return children
  return children.filter((item, index) => {
    const [text, ...others] = childrenOf(item)
    return index === 0 || index === children.length - 1 || text?.name !== 'paragraph' || others.length > 0
  })
}
