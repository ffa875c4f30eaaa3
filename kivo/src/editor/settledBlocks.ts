import { createBlock } from '../block/base/blockTypes'
import { isListBlock, type ListBlock } from '../block/base/listBlock'
import type { Parent } from '../block/base/parent'
import { recordChanges } from '../block/base/recordChanges'
import { markerOf } from '../block/commonMark/listRecords'
import { blocksOf, isListItem, joinLists, moveBlocks } from '../block/content/blockMoves'
import { isInGap } from '../block/content/blockShortcuts'
import { Format } from '../block/content/format'
import { isReadAsWhole } from '../block/content/leftText'
import { convertToTask } from '../block/content/taskShortcut'
import { takeLastEdit } from '../block/content/writing'
import { Footnote } from '../block/extra/footnote'
import { alertWrittenIn } from '../block/gfm/githubAlertConversion'
import { keepingSelection } from '../commands/keepSelection'
import type { Path } from '../engine'
import { isBlankParagraph, isFancyList } from '../state/blockBoundaries'
import { type BlockState, childrenOf, isAnyListState, markdownListMarker } from '../state/blockState'
import { isOpenHtml } from '../utils/markdown/htmlBlocks'

type Records = readonly BlockState[]

/**
 * At the end of an edit, each text that it has changed makes its block the one that this is read as, whoever changed it.
 * `before` are the records from before the edit.
 */
export function settleTexts(root: Parent, before: Records, after: Records): void {
  const texts = changedTexts(before, after, []).map(({ path, text }) => ({
    node: root.queryBlock(path),
    text,
  }))
  for (const { node, text } of texts) {
    if (!node?.isContent() || !node.outMostBlock || node.isComposed) continue
    node.checkInlineUpdate(takeLastEdit(node, 'beheaded') ?? text)
  }
}

/** An item is a task when a text that begins with a box, such as "[ ] ", has come to stand first in it. */
export function settleTasks(root: Parent, before: Records, after: Records): void {
  const texts = textsOfNewItems(before, after, []).map((path) => root.queryBlock(path))
  for (const node of texts) if (node?.isContent()) convertToTask(node)
}

/**
 * What only a whole text tells, such as HTML, is decided when its author has left it. A new paragraph can hold a text that was
 * not decided yet, but seldom does: a long document that is pasted has just been read.
 */
export function awaitWholeTexts(
  root: Parent,
  before: Records,
  after: Records,
  isAnyWaiting = root.kivo.editor.undecidedText.isAnyWaiting || hasLeftPlace(before, after),
): void {
  const { undecidedText, activeContentBlock: written } = root.kivo.editor
  const isToAwait = (state: BlockState, isNew: boolean): boolean =>
    (!isNew || isAnyWaiting || isSource(state)) && isReadAsWhole(state)
  const texts = textsToAwait(before, after, [], isToAwait).map((path) => root.queryBlock(path))
  texts.push(...textsPushedFromBoxes(before, after, []).map((path) => root.queryBlock(path)))
  texts.push(...openHtmlAboveChanges(before, after, []).map((path) => root.queryBlock(path)))
  if (root.kivo.options.githubAlerts)
    texts.push(...markersOfNewAlerts(before, after).map((path) => root.queryBlock(path)))
  if (written instanceof Format) {
    // Undoing can lead back to an empty line in which somebody was about to write.
    if (isInGap(written)) undecidedText.wait(written)
    // Behind a paste, a new text can go on with one that has been there.
    if (isReadAsWhole(written.block.getState())) texts.push(written)
  }
  for (const node of texts) if (node?.isContent()) undecidedText.waitAsWhole(node)
}

const isSource = ({ name }: BlockState): boolean => name === 'html-block' || name === 'frontmatter'

/** Footnotes don't nest: one that has come to stand in another is text there. */
export function settleFootnotes(root: Parent, before: Records, after: Records): void {
  const notes = footnotesInOthers(before, after, []).map((path) => root.queryBlock(path))
  for (const note of notes) if (note instanceof Footnote) writeOut(note)
}

function writeOut(note: Footnote): void {
  const { kivo, parent, meta } = note
  if (!parent) return
  const label = `[^${meta.identifier}]:`
  const blocks = blocksOf(note)
  const text = blocks[0]?.blockName === 'paragraph' ? blocks[0].content : null
  if (!text) parent.insertBefore(createBlock(kivo, { name: 'paragraph', text: label }), note)
  keepingSelection(kivo, () => moveBlocks(blocks, parent, note))
  note.remove()
  if (!text) return
  const cursor = text.getCursor()
  const start = `${label} `
  text.edit({ start: 0, end: 0, insert: start })
  kivo.editor.undecidedText.waitAsWhole(text)
  if (cursor) text.setCursor(start.length + cursor.anchor.offset, start.length + cursor.focus.offset, true)
  else text.update()
}

/**
 * Whether an edit has made an alert, or taken away HTML that can have been open around others. HTML that comes or changes is
 * decided when its author has left it.
 */
export const mayDecideAlerts = (before: Records, after: Records): boolean =>
  [...recordChanges(before, after)].some(
    ({ before: old, after: state }) =>
      old?.name !== state?.name && (old?.name === 'html-block' || state?.name === 'github-alert'),
  )

/** Lists of one kind that have come to stand together go on as one, as they will when the saved document is read. */
export function settleLists(root: Parent, before: Records, after: Records): void {
  const lists = listsBesideChanges(before, after, []).map((path) => root.queryBlock(path))
  for (const list of lists.filter(isListBlock)) {
    const { prev } = list
    if (!isListBlock(prev)) continue
    if (areOneList(prev, list)) keepingSelection(list.kivo, () => joinLists(prev, list))
    countOnFrom(prev)
  }
}

/** Numbers go on from a list to one of another kind below it, such as tasks: to Markdown, the two are one. */
function countOnFrom(first: ListBlock): void {
  let list = first
  for (let { next } = list; isListBlock(next) && markerOf(next) === markerOf(list); { next } = list) {
    if (next.blockName === list.blockName || !('start' in list.meta && 'start' in next.meta)) return
    const start = list.meta.start + list.length()
    if (next.meta.start === start) return
    next.setStart(start)
    list = next
  }
}

/** In an item, a fancy list is only read as one if it counts from the start, or goes on with the list above it. */
export function settleFancyLists(root: Parent, before: Records, after: Records): void {
  if (!root.kivo.options.fancyLists) return
  const lists = fancyListsAtChanges(before, after, []).map((path) => root.queryBlock(path))
  for (const list of lists.filter(isListBlock)) {
    const { prev } = list
    const goesOn = isListBlock(prev) && prev.blockName !== list.blockName && markerOf(prev) === markerOf(list)
    if (goesOn || !isListItem(list.parent)) continue
    list.setStart(1)
    countOnFrom(list)
  }
}

interface ChangedText {
  readonly path: Path
  /** What it was; undefined for one that has come from elsewhere. */
  readonly text: string | undefined
}

function changedTexts(before: Records, after: Records, path: Path): ChangedText[] {
  return [...recordChanges(before, after)].flatMap(({ position, before: old, after: state }) => {
    if (!state) return []
    const same = old?.name === state.name ? old : undefined
    if (!('text' in state))
      return changedTexts(same ? childrenOf(same) : [], childrenOf(state), [...path, position, 'children'])
    const text = same && 'text' in same ? same.text : undefined
    const isSettled = text === undefined ? !hasLostMarks(state) : text === state.text
    return isSettled ? [] : [{ path: [...path, position, 'text'], text }]
  })
}

/** A heading or a rule can come from elsewhere and be written in by the same edit. */
const hasLostMarks = (state: BlockState): boolean =>
  (state.name === 'atx-heading' && !/^ {0,3}#{1,6}(?:[ \t]|$)/.test(state.text)) ||
  (state.name === 'thematic-break' && !/^ {0,3}([-*_])(?:[ \t]*\1){2,}[ \t]*$/.test(state.text))

/**
 * What was text in a footnote, as these don't nest, or behind the box of a task, can be another block outside of it. So can
 * the rest of a text of which a part has become another block.
 */
const hasLeftPlace = (before: Records, after: Records): boolean =>
  [...recordChanges(before, after)].some(({ before: old, after: state }) => {
    if (!old) return false
    if (old.name === state?.name) return hasLeftPlace(childrenOf(old), childrenOf(state))
    return 'text' in old ? old.text.trim() !== '' : HOLDERS.has(old.name)
  })

const HOLDERS: ReadonlySet<BlockState['name']> = new Set(['footnote', 'task-list', 'task-list-item'])

function textsToAwait(
  before: Records,
  after: Records,
  path: Path,
  isToAwait: (state: BlockState, isNew: boolean) => boolean,
): Path[] {
  return [...recordChanges(before, after)].flatMap(({ position, before: old, after: state }) => {
    if (!state) return []
    if ('text' in state) return isToAwait(state, !old) ? [[...path, position, 'text']] : []
    const others = old?.name === state.name ? childrenOf(old) : []
    return textsToAwait(others, childrenOf(state), [...path, position, 'children'], isToAwait)
  })
}

/** Behind the box of a task, all is text. These texts stand further down now. */
function textsPushedFromBoxes(before: Records, after: Records, path: Path): Path[] {
  return [...recordChanges(before, after)].flatMap(({ position, before: old, after: state }) => {
    if (!old || old.name !== state?.name) return []
    const children = [...path, position, 'children']
    const inside = textsPushedFromBoxes(childrenOf(old), childrenOf(state), children)
    const [first] = childrenOf(old)
    if (!first || state.name !== 'task-list-item' || !isReadAsWhole(first)) return inside
    const place = childrenOf(state).indexOf(first)
    const [begin] = childrenOf(state)
    // A quote or a list may have been put around it.
    if (place < 0 && begin && 'children' in begin) return [firstTextIn(begin, [...children, 0]), ...inside]
    return place > 0 ? [[...children, place, 'text'], ...inside] : inside
  })
}

/** HTML that lacks its end would take in what has come to stand below it, so there it is text. */
function openHtmlAboveChanges(before: Records, after: Records, path: Path): Path[] {
  return [...recordChanges(before, after)].flatMap(({ position, before: old, after: state }) => {
    if (!state || isBlankParagraph(state)) return []
    const others = old?.name === state.name ? childrenOf(old) : []
    const inside = openHtmlAboveChanges(others, childrenOf(state), [...path, position, 'children'])
    const isOpen = (index: number): boolean => {
      const record = after[index]
      return (
        record?.name === 'html-block' &&
        after[besideBlanks(after, index, 1)] !== undefined &&
        isOpenHtml(record.text)
      )
    }
    const open = [besideBlanks(after, position, -1), position].filter(isOpen)
    return [...open.map((index) => [...path, index, 'text']), ...inside]
  })
}

/** The place of the next record in a direction that is more than an empty line. */
function besideBlanks(records: Records, index: number, step: 1 | -1): number {
  let next = index + step
  while (isBlankParagraph(records[next])) next += step
  return next
}

function firstTextIn(state: BlockState, path: Path): Path {
  const [first] = childrenOf(state)
  return first ? firstTextIn(first, [...path, 'children', 0]) : [...path, 'text']
}

/** Where quotes that have come to be read as alerts begin. */
const markersOfNewAlerts = (before: Records, after: Records): Path[] =>
  [...recordChanges(before, after)].flatMap(({ position, before: old, after: state }) => {
    const alert = alertWrittenIn(state)
    return alert && !alertWrittenIn(old) ? [[position, 'children', alert.position, 'text']] : []
  })

/** The first texts of items that are new, or that have lost what stood before these. */
function textsOfNewItems(before: Records, after: Records, path: Path): Path[] {
  return [...recordChanges(before, after)].flatMap(({ position, before: old, after: state }) => {
    if (!state || 'text' in state) return []
    const children = [...path, position, 'children']
    const others = old?.name === state.name ? childrenOf(old) : []
    const inside = textsOfNewItems(others, childrenOf(state), children)
    const [first] = childrenOf(state)
    const isFirst = first?.name === 'paragraph' && (others.length === 0 || others.indexOf(first) > 0)
    return state.name === 'list-item' && isFirst ? [[...children, 0, 'text'], ...inside] : inside
  })
}

/** From the inside out. */
function footnotesInOthers(before: Records, after: Records, path: Path, isInNote = false): Path[] {
  return [...recordChanges(before, after)].flatMap(({ position, before: old, after: state }) => {
    if (!state || 'text' in state) return []
    const isNote = state.name === 'footnote'
    const others = old?.name === state.name ? childrenOf(old) : []
    const children = [...path, position, 'children']
    const inside = footnotesInOthers(others, childrenOf(state), children, isInNote || isNote)
    return isNote && isInNote ? [...inside, [...path, position]] : inside
  })
}

/** The lists below another list, where either has come, or is of another length or kind now. */
function listsBesideChanges(before: Records, after: Records, path: Path): Path[] {
  return [...recordChanges(before, after)].flatMap(({ position, before: old, after: state }) => {
    const inside =
      state && 'children' in state
        ? listsBesideChanges(old ? childrenOf(old) : [], state.children, [...path, position, 'children'])
        : []
    const isSameKind = old && state && kindOf(old) === kindOf(state)
    if (isSameKind && childrenOf(old).length === childrenOf(state).length) return inside
    const beside = [position, position + 1].filter(
      (index) => isList(after[index]) && isList(after[index - 1]),
    )
    return [...inside, ...beside.map((index) => [...path, index])]
  })
}

/** The fancy lists that have changed, or have got another block above them. */
function fancyListsAtChanges(before: Records, after: Records, path: Path): Path[] {
  return [...recordChanges(before, after)].flatMap(({ position, before: old, after: state }) => {
    const inside =
      state && 'children' in state
        ? fancyListsAtChanges(old ? childrenOf(old) : [], state.children, [...path, position, 'children'])
        : []
    const lists = [position, position + 1].filter((index) => isFancyList(after[index]))
    return [...inside, ...lists.map((index) => [...path, index])]
  })
}

/** Documents with fancy lists keep numbered ones apart. */
const areOneList = (list: ListBlock, next: ListBlock): boolean =>
  list.blockName === next.blockName &&
  markerOf(list) === markerOf(next) &&
  !(list.kivo.options.fancyLists && 'delimiter' in list.meta)

const isList = (state: BlockState | undefined): boolean => state !== undefined && isAnyListState(state)

const kindOf = (state: BlockState): string =>
  isAnyListState(state) ? `${state.name} ${markdownListMarker(state)}` : ''
