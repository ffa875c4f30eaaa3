import type { ImagePathEntry } from '#common/channels/images'

/** Those whose names are like `key`, the most similar first. */
export async function similarNames(
  entries: readonly ImagePathEntry[],
  key: string,
): Promise<readonly ImagePathEntry[]> {
  const { default: Fuse } = await import('fuse.js')
  return new Fuse(entries, { keys: ['file'] }).search(key).map(({ item }) => item)
}
