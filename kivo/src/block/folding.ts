import { CLASS_NAMES } from '../config/classNames'
import type { Engine, Path } from '../engine'
import { getBlock } from '../page/getBlock'
import { openBundle } from '../page/groupBundles'
import { isAtxHeading, isHeadingBlock } from './base/nodeKinds'
import type { Parent } from './base/parent'
import type { TreeNode } from './base/treeNode'
import type { AtxHeading } from './commonMark/atxHeading'

const FOLDED = CLASS_NAMES.PK_FOLDED_CONTENT

/**
 * Folded headings hide the blocks below them, up to the next heading of their rank. That concerns only the view: no
 * record knows it. A section keeps its end while the document changes: what is added inside is hidden with the rest,
 * what is added behind it stays in view.
 */
interface FoldedSections {
  /** The blocks that each folded heading hides. */
  readonly sections: Map<AtxHeading, readonly TreeNode[]>
  /** All of these, once each. */
  hidden: ReadonlySet<TreeNode>
}

/** By the block whose children are folded away. */
const foldedIn = new WeakMap<Parent, FoldedSections>()

/** A heading to fold, and the last block that its section may have; by default that is the last of all. */
interface Fold {
  readonly heading: AtxHeading
  readonly last?: TreeNode | null
}

/** Hides the sections of headings. A caret in one of them comes to the heading. */
export function fold(folds: readonly Fold[]): void {
  const parents = new Set<Parent>()
  for (const { heading, last } of folds) {
    const { parent } = heading
    if (!parent) continue
    const folded = foldedIn.get(parent) ?? { sections: new Map(), hidden: new Set() }
    foldedIn.set(parent, folded)
    folded.sections.set(heading, blocksBelow(heading, parent, last ?? parent.lastChild))
    heading.showFolded(true)
    parents.add(parent)
  }
  for (const parent of parents) showSections(parent)
  const [first] = folds
  if (first) bringCaretOut(first.heading.kivo)
}

export function unfold(headings: readonly AtxHeading[]): void {
  for (const heading of headings) {
    heading.showFolded(false)
    if (heading.parent) foldedIn.get(heading.parent)?.sections.delete(heading)
  }
  for (const parent of new Set(headings.map((heading) => heading.parent))) if (parent) showSections(parent)
}

function bringCaretOut(kivo: Engine): void {
  const selection = kivo.isReadOnly ? null : kivo.editor.selection.getTextSelection()
  const hidden = selection && [selection.anchor.block, selection.focus.block].find(isHiddenByFold)
  const content = hidden && getContainingFoldedHeadings(hidden).at(-1)?.content
  content?.setCursor(content.text.length, content.text.length, true)
}

/** The blocks of a folded heading's section. */
export const sectionOf = (heading: AtxHeading): readonly TreeNode[] =>
  (heading.parent && foldedIn.get(heading.parent)?.sections.get(heading)) ?? []

/** What follows a block on the screen: a folded heading hides its section, where a block would vanish. */
export const shownBelow = (block: TreeNode): TreeNode | null =>
  ((isAtxHeading(block) && sectionOf(block).at(-1)) || block).next

/** Remembers which of these neighbours are folded, and folds others, such as their copies, in the same way. */
export function foldsAmong(neighbours: readonly TreeNode[]): (others: readonly TreeNode[]) => void {
  const folds = neighbours.flatMap((heading, start) =>
    isAtxHeading(heading) && heading.folded ? { start, end: start + sectionOf(heading).length } : [],
  )
  return (others) =>
    fold(
      folds.flatMap(({ start, end }) => {
        const heading = others[start] ?? null
        return isAtxHeading(heading) ? { heading, last: others[end] } : []
      }),
    )
}

function blocksBelow(heading: AtxHeading, parent: Parent, last?: TreeNode | null): TreeNode[] {
  const start = parent.offset(heading) + 1
  const blocks = parent.children.slice(start, last ? parent.offset(last) + 1 : start)
  const next = blocks.findIndex((block) => isHeadingBlock(block) && block.meta.level <= heading.meta.level)
  return next < 0 ? blocks : blocks.slice(0, next)
}

/** Brings what is hidden among the children of `parent` up to date after one of them has come or gone. */
export function refreshFoldVisibility(parent: Parent): void {
  const folded = foldedIn.get(parent)
  if (!folded) return
  const { sections } = folded
  let hasChanged = false
  for (const [heading, blocks] of sections) {
    if (isWhole(heading, blocks, parent)) continue
    hasChanged = true
    if (heading.parent === parent) {
      const last = blocks.findLast((block) => block.parent === parent)
      sections.set(heading, blocksBelow(heading, parent, last))
    } else {
      // Wherever it is put now, its section has stayed here.
      sections.delete(heading)
      heading.showFolded(false)
    }
  }
  if (hasChanged) showSections(parent)
  else hideEmptyGroups(parent, endsOf(sections))
}

/** Shows blocks that have left `parent`: where they come next, no heading may hide them. */
export function showDetached(parent: Parent, blocks: readonly TreeNode[]): void {
  if (!foldedIn.has(parent)) return
  for (const block of blocks) if (block.hasElement) block.domNode.classList.remove(FOLDED)
}

/** Whether a section's blocks still stand below the heading, with nothing new in between. */
function isWhole(heading: AtxHeading, blocks: readonly TreeNode[], parent: Parent): boolean {
  const last = blocks.at(-1) ?? heading
  const isThere = heading.parent === parent && last.parent === parent
  return isThere && parent.offset(last) - parent.offset(heading) === blocks.length
}

/** Hides what lies in any of the sections, and shows what no longer does. */
function showSections(parent: Parent): void {
  const folded = foldedIn.get(parent)
  if (!folded) return
  const before = folded.hidden
  const hidden = new Set([...folded.sections.values()].flat())
  const changed = [...before, ...hidden].filter((block) => before.has(block) !== hidden.has(block))
  for (const block of changed) block.domNode.classList.toggle(FOLDED, hidden.has(block))
  hideEmptyGroups(parent, [...changed, ...endsOf(folded.sections)])
  folded.hidden = hidden
  if (folded.sections.size === 0) foldedIn.delete(parent)
}

/**
 * Far from the window, a group of top-level blocks keeps its height, though none of them is shown. Groups merge where
 * blocks leave, so those at the ends of the sections may have other members than before.
 */
function hideEmptyGroups(parent: Parent, blocks: readonly TreeNode[]): void {
  let comeBack = false
  for (const group of new Set(blocks.map(({ domNode }) => domNode.parentElement))) {
    if (!group || group === parent.domNode) continue
    const isEmpty = !group.querySelector(`:scope > :not(.${FOLDED})`)
    if (isEmpty === group.classList.contains(FOLDED)) continue
    comeBack ||= !isEmpty
    group.classList.toggle(FOLDED, isEmpty)
    openBundle(group.parentElement)
  }
  // Without a layout in between, the browser does not report a group that comes near because the caret is put into it.
  if (comeBack) parent.domNode.getBoundingClientRect()
}

const endsOf = (sections: FoldedSections['sections']): TreeNode[] =>
  [...sections.values()].flatMap((blocks) => [...blocks.slice(0, 1), ...blocks.slice(-1)])

/** True when the block lies in the section of a folded heading. */
export function isHiddenByFold(block: TreeNode): boolean {
  return block.domNode.closest(`.${FOLDED}`) !== null
}

/** The folded headings that hide a block, the nearest first. */
function getContainingFoldedHeadings(block: TreeNode): AtxHeading[] {
  const headings: AtxHeading[] = []
  for (let node = block; node.parent; node = node.parent)
    for (const [heading, blocks] of foldedIn.get(node.parent)?.sections ?? [])
      if (blocks.includes(node)) headings.push(heading)
  return headings
}

/** Unfolds the headings that hide the block, and only these. */
export function revealBlock(block: TreeNode): void {
  if (isHiddenByFold(block)) unfold(getContainingFoldedHeadings(block))
}

/** The folded headings below a block, in the order of the document. */
function foldedHeadings(root: Parent): AtxHeading[] {
  return [...root.domNode.querySelectorAll(`.pk-atx-heading.${CLASS_NAMES.PK_FOLDED}`)].flatMap((element) => {
    const block = getBlock(element)
    return block?.isParent() && isAtxHeading(block) ? block : []
  })
}

export function unfoldAllSections(root: Parent): void {
  unfold(foldedHeadings(root))
}

/** The folded headings of a document, with the offset of the last block that each hides. */
export type HeadingFoldState = { readonly path: Path; readonly end: number }[]

export function getHeadingFoldState(root: Parent): HeadingFoldState {
  return foldedHeadings(root).map((heading) => ({
    path: heading.path,
    end: heading.parent?.offset(sectionOf(heading).at(-1) ?? heading) ?? -1,
  }))
}

/** Folds headings as they were in the same document; what does not fit it is left out. */
export function setHeadingFoldState(root: Parent, state: HeadingFoldState): void {
  unfoldAllSections(root)
  fold(
    state.flatMap(({ path, end }) => {
      const heading = root.queryBlock(path)
      return isAtxHeading(heading) ? { heading, last: heading.parent?.find(end) ?? null } : []
    }),
  )
}
