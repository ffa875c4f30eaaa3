import type { KeyedTocNode } from './tocKeys'

/** An entry that no fold hides. */
export interface TocRow {
  readonly node: KeyedTocNode
  /** 0 at the top. */
  readonly depth: number
  /** Undefined for an entry without children. */
  readonly isOpen: boolean | undefined
}

export function visibleRows(nodes: readonly KeyedTocNode[], folded: ReadonlySet<string>): TocRow[] {
  const rows: TocRow[] = []
  const add = (node: KeyedTocNode, depth: number) => {
    const isOpen = node.children.length > 0 ? !folded.has(node.key) : undefined
    rows.push({ node, depth, isOpen })
    if (isOpen) for (const child of node.children) add(child, depth + 1)
  }
  for (const node of nodes) add(node, 0)
  return rows
}

/** For the slug of every heading, the index of the row that shows it, or that of the fold that hides it. */
export function rowIndexBySlug(rows: readonly TocRow[]): Map<string, number> {
  const indexes = new Map<string, number>()
  const hide = (node: KeyedTocNode, index: number) => {
    indexes.set(node.slug, index)
    for (const child of node.children) hide(child, index)
  }
  rows.forEach(({ node, isOpen }, index) => {
    if (isOpen) indexes.set(node.slug, index)
    else hide(node, index)
  })
  return indexes
}

/** The keys of all entries that can be folded, in the order of the document. */
export function branchKeys(nodes: readonly KeyedTocNode[]): string[] {
  return nodes.flatMap(({ key, children }) => (children.length > 0 ? [key, ...branchKeys(children)] : []))
}
