import { asBuffer } from './archive'
import { harmless } from './harmless'
import { olderTree } from './olderTree'
import { addressesOfPictures, type LoadedPictures, withLoadedPictures } from './pictures'
import { finished, forTarget } from './targets'
import type { DocumentTree } from './tree'

/** A document as pandoc can write it in a format, but for its pictures, whose addresses stand beside it. */
export function exportedTree(
  document: DocumentTree,
  target: string,
  isRightToLeft: boolean,
): { readonly tree: string; readonly addresses: readonly string[] } {
  const ready = forTarget(harmless(document, target), target, isRightToLeft)
  return { tree: JSON.stringify(ready), addresses: addressesOfPictures(ready) }
}

export const withPictures = (tree: string, pictures: LoadedPictures, cover: string): string =>
  JSON.stringify(olderTree(withLoadedPictures(JSON.parse(tree), pictures, cover)))

/** The file that pandoc has written, with what it cannot write itself. */
export const finishedFile = (written: Uint8Array, target: string, isRightToLeft: boolean): Uint8Array =>
  finished(asBuffer(written), target, isRightToLeft)
