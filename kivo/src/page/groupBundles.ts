import { countBefore } from '@quirelle/primitives'
import { CLASS_NAMES } from '../config/classNames'

const BUNDLE_SIZE = 48
/** How far the browser looks for what it lays out in advance, in heights of the window. */
export const NEAR = 1.5
/** Further than that. */
export const FAR = 2

/** A new group, and the height in pixels that it will take. */
export interface SizedGroup {
  readonly group: HTMLElement
  readonly height: number
}

/**
 * In every frame the browser checks each group that it may skip, and a hit test goes through all of them: milliseconds in a
 * book. So the groups stand in bundles, which it skips as a whole. This adds groups before `next`, or at the end.
 */
export function bundleGroups(root: HTMLElement, groups: readonly SizedGroup[], next: Element | null): void {
  const before = next && bundleFrom(next)
  let bundle = before ? null : (bundlesOf(root).at(-1) ?? null)
  for (const { group, height } of groups) {
    if (!bundle || isOpen(bundle) || bundle.childElementCount >= BUNDLE_SIZE)
      bundle = root.insertBefore(createBundle(), before)
    close(bundle, Number.parseFloat(bundle.style.containIntrinsicHeight) + height)
    bundle.append(group)
  }
}

/** Adds a group that is being written in to the end of the document. */
export function appendGroup(root: HTMLElement, group: HTMLElement): void {
  const bundle = bundlesOf(root).at(-1) ?? root.appendChild(createBundle())
  bundle.append(group)
  openBundle(bundle)
}

/**
 * From now on the browser looks at each group of the bundle by itself, and the bundle is as high as they are. Whoever uses
 * or changes a group opens its bundle.
 */
export function openBundle(bundle: HTMLElement | null): void {
  if (bundle) bundle.style.contentVisibility = 'visible'
}

/** Lets the browser skip the bundles that the window and the selection have left. */
export function closeFarBundles(root: Element): void {
  const far = bundlesOf(root)
    .filter((bundle) => isOpen(bundle) && !holdsSelection(bundle))
    .map((bundle) => ({ bundle, box: bundle.getBoundingClientRect() }))
    .filter(({ box }) => box.bottom < -FAR * innerHeight || box.top > (1 + FAR) * innerHeight)
  for (const { bundle, box } of far) close(bundle, box.height)
}

export function lastGroupOf(root: Element): Element | null {
  return bundlesOf(root).at(-1)?.lastElementChild ?? null
}

/** The groups in the window or within `margin` of its heights. Only a few are measured. */
export function groupsInWindow(root: Element, margin = 0): HTMLElement[] {
  const isShown = ({ classList }: Element) => !classList.contains(CLASS_NAMES.PK_FOLDED_CONTENT)
  return inWindow(bundlesOf(root), margin).flatMap((bundle) =>
    inWindow(childrenOf(bundle).filter(isShown), margin),
  )
}

/**
 * The top of a top-level block in the window. Measuring it would have the browser lay out its bundle and its group: where
 * one of these does not reach the height `near`, its top stands for the block's.
 */
export function roughTopOf(block: Element, near: number): number {
  const group = block.parentElement
  for (const holder of [group?.parentElement, group]) {
    const box = holder?.getBoundingClientRect()
    if (box && (near < box.top || near > box.bottom)) return box.top
  }
  return block.getBoundingClientRect().top
}

/** The browser drops a selection whose element is moved. */
export function holdsSelection(element: Element): boolean {
  const selection = document.getSelection()
  return element.contains(selection?.anchorNode ?? null) || element.contains(selection?.focusNode ?? null)
}

/** Of elements that stand one below the other. */
export function inWindow(elements: readonly HTMLElement[], margin: number): HTMLElement[] {
  const isAbove = (element: Element): boolean =>
    element.getBoundingClientRect().bottom <= -margin * innerHeight
  const first = countBefore(elements, isAbove)
  const found: HTMLElement[] = []
  for (let element = elements[first]; element; element = elements[first + found.length]) {
    if (element.getBoundingClientRect().top >= (1 + margin) * innerHeight) break
    found.push(element)
  }
  return found
}

export const childrenOf = ({ children }: Element): HTMLElement[] =>
  [...children].filter((child) => child instanceof HTMLElement)

const bundlesOf = (root: Element): HTMLElement[] =>
  childrenOf(root).filter(({ className }) => className === 'pk-bundle')

/** The bundle that begins with the group: what stands before it there stays behind in its own. */
function bundleFrom(group: Element): HTMLElement | null {
  const bundle = group.parentElement
  const members = [...(bundle?.children ?? [])]
  const offset = members.indexOf(group)
  if (!bundle || offset === 0) return bundle
  const other = createBundle()
  if (members.slice(offset).some(holdsSelection)) {
    bundle.before(other)
    other.append(...members.slice(0, offset))
  } else {
    bundle.after(other)
    other.append(...members.slice(offset))
  }
  for (const half of [bundle, other]) openBundle(half)
  return group.parentElement
}

function createBundle(): HTMLElement {
  const bundle = document.createElement('div')
  bundle.className = 'pk-bundle'
  close(bundle, 0)
  return bundle
}

function close({ style }: HTMLElement, height: number): void {
  style.contentVisibility = 'auto'
  style.containIntrinsicHeight = `${height}px`
}

const isOpen = ({ style }: HTMLElement): boolean => style.contentVisibility === 'visible'
