import type { ProjectRootEntry, ProjectTreeFolder, ProjectTreeNode } from '../../store/project'

/** Of every row of the tree and of the opened files, in pixels. */
export const ROW_HEIGHT = 28

/** A root, a folder or a file. */
export interface ItemRow {
  readonly kind: 'item'
  readonly root: ProjectRootEntry
  readonly node: ProjectTreeNode
  /** 0 for what lies directly in a root, -1 for the root itself. */
  readonly depth: number
  /** Among its siblings, from 1. A screen reader cannot count rows that are not in the page. */
  readonly position: number
  readonly siblingCount: number
}

/** What stands among the items: a root's status, its invitation while it is empty, or the input for a new entry. */
export interface NoteRow {
  readonly kind: 'status' | 'empty' | 'new-entry'
  readonly root: ProjectRootEntry
  readonly node?: undefined
  readonly depth: number
}

export type TreeRow = ItemRow | NoteRow

/** The rows that are not folded away, top to bottom. `newEntryFolder` is where a new entry is being named. */
export function listRows(roots: readonly ProjectRootEntry[], newEntryFolder: string | undefined): TreeRow[] {
  const rows: TreeRow[] = []

  function listContents(
    root: ProjectRootEntry,
    { pathname, folders, files }: ProjectTreeFolder,
    depth: number,
  ) {
    const siblingCount = folders.length + files.length
    let position = 0
    for (const node of folders) {
      rows.push({ kind: 'item', root, node, depth, position: ++position, siblingCount })
      if (!node.isCollapsed) listContents(root, node, depth + 1)
    }
    if (pathname === newEntryFolder) rows.push({ kind: 'new-entry', root, depth })
    for (const node of files)
      rows.push({ kind: 'item', root, node, depth, position: ++position, siblingCount })
  }

  for (const [index, root] of roots.entries()) {
    rows.push({
      kind: 'item',
      root,
      node: root.tree,
      depth: -1,
      position: index + 1,
      siblingCount: roots.length,
    })
    if (root.tree.isCollapsed) continue
    if (root.status !== 'ready') rows.push({ kind: 'status', root, depth: 0 })
    listContents(root, root.tree, 0)
    if (rows.at(-1)?.node === root.tree) rows.push({ kind: 'empty', root, depth: 0 })
  }
  return rows
}

export function keyOfRow(row: TreeRow): string {
  return row.kind === 'item' ? row.node.id : `${row.kind} ${row.root.key}`
}

export function indentOf(depth: number): string {
  return `${15 + 6 * depth}px`
}
