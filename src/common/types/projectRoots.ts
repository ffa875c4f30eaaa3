/** A folder that an editor window shows in its side bar. */
export type ProjectRoot = {
  /** The folder's real path. Two roots with one key are the same folder. */
  readonly key: string
  /** The folder as it was opened, links and all. */
  readonly pathname: string
  /** See `FolderLocation`. */
  readonly needsDisk?: boolean
  /** New for every attempt to watch the folder; reports of older watches are dropped by it. */
  readonly watchToken: string
  readonly status: 'loading' | 'ready' | 'unavailable'
  readonly error?: string
}

export type ProjectRootsSnapshot = {
  /** Grows with every change; an older snapshot is never applied over a newer one. */
  readonly revision: number
  readonly reason: 'add' | 'replace' | 'reveal' | 'remove' | 'status' | 'restore'
  readonly targetKey?: string
  readonly roots: readonly ProjectRoot[]
}
