import { countBefore } from '@quirelle/primitives'
import { containsPath } from '#common/filesystem/paths'
import type { TreeRecord, WatchedFile } from '#common/filesystem/watchRecords'
import { getUniqueId } from '../../util'

export interface ProjectTreeFolder {
  readonly id: string
  readonly pathname: string
  readonly name: string
  isCollapsed: boolean
  readonly isDirectory: true
  readonly isFile: false
  readonly isMarkdown: false
  /** In the order of their names. */
  readonly folders: ProjectTreeFolder[]
  /** In the order that the user has chosen, which need not be that of their names. */
  files: ProjectTreeFile[]
  readonly filesByName: Map<string, ProjectTreeFile>
}

export interface ProjectTreeFile extends WatchedFile {
  readonly id: string
}

export type ProjectTreeNode = ProjectTreeFolder | ProjectTreeFile

type FileComparator = (a: ProjectTreeFile, b: ProjectTreeFile) => number

let collator: Intl.Collator | undefined

/**
 * "note2" comes before "note10"; capitals and accents make no difference. For the first two names the browser loads its
 * tables, for which no start should wait.
 */
function naturalCompare(one: string, other: string): number {
  collator ??= new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })
  return collator.compare(one, other)
}

const finite = (time: number) => (Number.isFinite(time) ? time : 0)
const byName = (a: { readonly name: string }, b: { readonly name: string }) => naturalCompare(a.name, b.name)

const SORT_KEYS: Readonly<Record<string, FileComparator>> = {
  created: (a, b) => finite(a.birthTime) - finite(b.birthTime),
  modified: (a, b) => finite(a.mtimeMs) - finite(b.mtimeMs),
}

/** Files that tie stand in the ascending order of their names, also under "desc". */
export function makeFileComparator(sortBy: string, sortOrder: string): FileComparator {
  const primary = SORT_KEYS[sortBy] ?? byName
  const direction = sortOrder === 'desc' ? -1 : 1
  return (a, b) => direction * primary(a, b) || byName(a, b) || a.pathname.localeCompare(b.pathname)
}

export function createProjectRoot(pathname: string): ProjectTreeFolder {
  const normalized = path.normalize(pathname)
  return createFolder(normalized, path.basename(normalized) || normalized)
}

function createFolder(pathname: string, name: string): ProjectTreeFolder {
  return {
    id: getUniqueId(),
    pathname,
    name,
    isCollapsed: true,
    isDirectory: true,
    isFile: false,
    isMarkdown: false,
    folders: [],
    files: [],
    filesByName: new Map(),
  }
}

/** What the paths in a folder begin with. That of a file system's root ends with its separator already. */
function pathPrefix(folder: string): string {
  return folder.endsWith(path.sep) ? folder : folder + path.sep
}

/** The names that lead from the root to a path, outermost first; null for a path that is not in the root. */
export function getSubdirectoriesFromRoot(root: string, pathname: string): string[] | null {
  // The watcher's paths need no resolving, which would cost more than their insertion.
  const prefix = pathPrefix(root)
  if (pathname.startsWith(prefix)) {
    const names = pathname.slice(prefix.length).split(path.sep)
    if (names.every((name) => name !== '' && name !== '.' && name !== '..' && !name.includes('/')))
      return names
  }
  if (!path.isAbsolute(pathname) || !containsPath(path, root, pathname)) return null
  return path.relative(root, pathname).split(path.sep).filter(Boolean)
}

export function findTreeNode(tree: ProjectTreeFolder, pathname: string): ProjectTreeNode | undefined {
  return findWay(tree, pathname)?.at(-1)
}

/** The folders between the root and a path, outermost first; null when the tree does not hold the path. */
export function findAncestors(tree: ProjectTreeFolder, pathname: string): ProjectTreeFolder[] | null {
  const way = findWay(tree, pathname)
  return way && way.length > 1 ? way.slice(1, -1).filter((node) => node.isDirectory) : null
}

/** The nodes from the root to the path, both included. */
function findWay(tree: ProjectTreeFolder, pathname: string): ProjectTreeNode[] | null {
  const names = getSubdirectoriesFromRoot(tree.pathname, pathname)
  if (!names) return null
  const way: ProjectTreeNode[] = [tree]
  for (const name of names) {
    const parent = way.at(-1)
    const child = parent?.isDirectory ? findChild(parent, name) : undefined
    if (!child) return null
    way.push(child)
  }
  return way
}

function findChild(parent: ProjectTreeFolder, name: string): ProjectTreeNode | undefined {
  // On some file systems the name in other capitals is the same file.
  const isSame = (node: ProjectTreeNode) =>
    node.name.length === name.length &&
    node.name.toLowerCase() === name.toLowerCase() &&
    fileUtils.isSamePathSync(node.pathname, pathPrefix(parent.pathname) + name)
  return (
    parent.filesByName.get(name) ??
    parent.folders[indexOfFolder(parent, name)] ??
    parent.files.find(isSame) ??
    parent.folders.find(isSame)
  )
}

/**
 * Applies the watcher's records, in their order; those from outside the tree are dropped. Returns the folders that are
 * new, outermost first.
 */
export function applyRecords(
  tree: ProjectTreeFolder,
  records: readonly TreeRecord[],
  compare: FileComparator,
): ProjectTreeFolder[] {
  const batch = new TreeBatch(tree)
  for (const { type, change } of records) {
    const names = getSubdirectoriesFromRoot(tree.pathname, change.pathname) ?? []
    const name = names.pop()
    if (name === undefined) continue
    if (type === 'add') batch.addFile(names, change)
    else if (type === 'addDir') batch.addDirectory([...names, name])
    else if (type === 'change') batch.updateFileMtime(names, name, change.mtimeMs)
    else if (type === 'unlink') batch.unlinkFile(names, name)
    else batch.unlinkDirectory(names, name)
  }
  batch.placeFiles(compare)
  return batch.createdFolders
}

/**
 * Changes to a tree, whose folders are given by the names that lead to them. Files take their places together at the
 * end: one at a time, each would shift the thousands behind it.
 */
class TreeBatch {
  readonly createdFolders: ProjectTreeFolder[] = []
  readonly #changes = new Map<ProjectTreeFolder, Record<'arrived' | 'left', Set<ProjectTreeFile>>>()

  constructor(private readonly tree: ProjectTreeFolder) {}

  /** Also adds the folders that are missing above it. */
  addDirectory(names: readonly string[]): ProjectTreeFolder {
    let folder = this.tree
    for (const name of names) {
      let child = folder.folders[indexOfFolder(folder, name)]
      if (!child) {
        child = createFolder(pathPrefix(folder.pathname) + name, name)
        folder.folders.splice(insertionPoint(folder.folders, child, byName), 0, child)
        this.createdFolders.push(child)
      }
      folder = child
    }
    return folder
  }

  unlinkDirectory(names: readonly string[], name: string): void {
    const parent = this.#find(names)
    const index = parent ? indexOfFolder(parent, name) : -1
    if (index >= 0) parent?.folders.splice(index, 1)
  }

  addFile(names: readonly string[], record: WatchedFile, id = getUniqueId()): void {
    const folder = this.addDirectory(names)
    if (folder.filesByName.has(record.name)) return
    const file = { ...record, id }
    folder.filesByName.set(file.name, file)
    this.#changesOf(folder).arrived.add(file)
  }

  unlinkFile(names: readonly string[], name: string): ProjectTreeFile | undefined {
    const folder = this.#find(names)
    const file = folder?.filesByName.get(name)
    if (!folder || !file) return undefined
    folder.filesByName.delete(name)
    const { arrived, left } = this.#changesOf(folder)
    if (!arrived.delete(file)) left.add(file)
    return file
  }

  updateFileMtime(names: readonly string[], name: string, mtimeMs: number): void {
    const file = this.unlinkFile(names, name)
    if (file) this.addFile(names, { ...file, mtimeMs }, file.id)
  }

  placeFiles(compare: FileComparator): void {
    for (const [folder, { arrived, left }] of this.#changes) {
      const staying = left.size > 0 ? folder.files.filter((file) => !left.has(file)) : folder.files
      folder.files = merge(staying, [...arrived].sort(compare), compare)
    }
  }

  #find(names: readonly string[]): ProjectTreeFolder | undefined {
    let folder: ProjectTreeFolder | undefined = this.tree
    for (const name of names) folder = folder?.folders[indexOfFolder(folder, name)]
    return folder
  }

  #changesOf(folder: ProjectTreeFolder) {
    const changes = this.#changes.get(folder) ?? { arrived: new Set(), left: new Set() }
    this.#changes.set(folder, changes)
    return changes
  }
}

export function resortTree(tree: ProjectTreeFolder, compare: FileComparator): void {
  tree.files.sort(compare)
  for (const folder of tree.folders) resortTree(folder, compare)
}

function indexOfFolder({ folders }: ProjectTreeFolder, name: string): number {
  // "Notes" and "notes" compare equal, and stand side by side.
  for (let index = insertionPoint(folders, { name }, byName) - 1; index >= 0; index -= 1) {
    const other = folders[index]?.name ?? ''
    if (other === name) return index
    if (naturalCompare(other, name) !== 0) break
  }
  return -1
}

/** Of two sorted lists; only the few are compared, each with a handful of the many. */
function merge<Item>(
  many: readonly Item[],
  few: readonly Item[],
  compare: (a: Item, b: Item) => number,
): Item[] {
  const merged: Item[] = []
  let taken = 0
  const takeUpTo = (end: number) => {
    for (const item of many.slice(taken, end)) merged.push(item)
    taken = end
  }
  for (const item of few) {
    takeUpTo(insertionPoint(many, item, compare))
    merged.push(item)
  }
  takeUpTo(many.length)
  return merged
}

/** The index behind all that do not come after `item`. */
function insertionPoint<Item>(
  sorted: readonly Item[],
  item: Item,
  compare: (a: Item, b: Item) => number,
): number {
  return countBefore(sorted, (other) => compare(other, item) <= 0)
}
