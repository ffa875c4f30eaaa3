import type { PandocTarget } from '#common/pandocFormats'
import { asBuffer } from './archive'
import { harmless } from './harmless'
import { withLinksOfPictures } from './mediawiki'
import { olderTree } from './olderTree'
import { withFileNames } from './org'
import { addressesOfPictures, type LoadedPictures, withLoadedPictures } from './pictures'
import { finished, forTarget } from './targets'
import type { DocumentTree } from './tree'

/** What becomes of pictures and files once they have their addresses. */
const WITH_ADDRESSES: Readonly<Record<string, (document: DocumentTree) => DocumentTree>> = {
  mediawiki: withLinksOfPictures,
  org: withFileNames,
}

/** A document as pandoc can write it in a format, but for its pictures, whose addresses stand beside it. */
export function exportedTree(
  document: DocumentTree,
  target: PandocTarget,
  isRightToLeft: boolean,
): { readonly tree: string; readonly addresses: readonly string[] } {
  const ready = forTarget(harmless(document, target), target, isRightToLeft)
  return { tree: JSON.stringify(ready), addresses: addressesOfPictures(ready) }
}

export function withPictures(tree: string, pictures: LoadedPictures, cover: string, target: string): string {
  const document = withLoadedPictures(JSON.parse(tree), pictures, cover)
  return JSON.stringify(olderTree(WITH_ADDRESSES[target]?.(document) ?? document))
}

/** The file that pandoc has written, with what it cannot write itself. */
export const finishedFile = (written: Uint8Array, target: string, isRightToLeft: boolean): Uint8Array =>
  finished(asBuffer(written), target, isRightToLeft)
