import type { FileDetails, FolderEntry } from '../../overlay/drawn'

export interface ListedFile extends FolderEntry {
  /** Plain comparison of these keys gives the order that people expect: "Note 9" before "note 10", "é" beside "e". */
  readonly sortKey: string
  /** Absent until it has been asked for. */
  details?: FileDetails
}

export type Column = 'name' | 'size' | 'modified'

export interface Order {
  readonly column: Column
  readonly descending: boolean
}

export function listFile(entry: FolderEntry): ListedFile {
  return { ...entry, sortKey: sortKeyOf(entry.name) }
}

export const withoutAccents = (name: string): string => name.normalize('NFD').replace(/\p{M}+/gu, '')

/** Comparing with a collator costs seconds for 100,000 names; keys made once cost next to nothing. */
function sortKeyOf(name: string): string {
  return withoutAccents(name)
    .toLowerCase()
    .replace(/\d+/g, (digits) => digits.padStart(16, '0'))
}

/** Folders come first, whatever the column and its direction. */
export function compareFiles({ column, descending }: Order): (a: ListedFile, b: ListedFile) => number {
  const direction = descending ? -1 : 1
  return (a, b) => {
    if (a.isFolder !== b.isFolder) return a.isFolder ? -1 : 1
    const difference = column === 'name' ? 0 : columnValue(a, column) - columnValue(b, column)
    return direction * (difference || compareNames(a, b))
  }
}

function columnValue({ isFolder, details }: ListedFile, column: 'size' | 'modified'): number {
  if (column === 'size' && isFolder) return 0
  return details?.[column] ?? -1
}

function compareNames(a: ListedFile, b: ListedFile): number {
  if (a.sortKey !== b.sortKey) return a.sortKey < b.sortKey ? -1 : 1
  return a.name < b.name ? -1 : a.name > b.name ? 1 : 0
}

/** Joins two lists that are in order into one. */
export function merge<Item>(
  one: readonly Item[],
  other: readonly Item[],
  compare: (a: Item, b: Item) => number,
): Item[] {
  const merged: Item[] = []
  let at = 0
  for (const item of one) {
    for (let next = other[at]; next !== undefined && compare(next, item) < 0; next = other[++at])
      merged.push(next)
    merged.push(item)
  }
  for (; at < other.length; at++) merged.push(other[at] as Item)
  return merged
}

export interface FileFilter {
  /** Without dots; "*" for every file. */
  readonly extensions: readonly string[]
}

export function passesFilter({ name, isFolder }: FolderEntry, filter: FileFilter | null): boolean {
  if (isFolder || !filter || filter.extensions.includes('*')) return true
  const lower = name.toLowerCase()
  return filter.extensions.some((extension) => lower.endsWith(`.${extension.toLowerCase()}`))
}
