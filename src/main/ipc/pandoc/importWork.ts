import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { withRewritten } from './archive'
import { withPicturesBeside, withUnpackedPictures } from './importedPictures'
import { olderTree } from './olderTree'
import { withReadableParts } from './readableParts'
import { unwrappedOpenDocument, unwrappedPage, unwrappedWord } from './unwrapped'
import { withoutWrappers } from './withoutWrappers'

/** Archives with their text in files that pandoc does not read whole. */
const UNWRAPPED: Readonly<Record<string, readonly [path: RegExp, unwrap: (xml: string) => string]>> = {
  '.docx': [/^word\/document\d*\.xml$/, unwrappedWord],
  '.odt': [/^content\.xml$/, unwrappedOpenDocument],
  '.epub': [/\.x?html?$/i, unwrappedPage],
}

/** More would take too long; pandoc reads it as it is. */
const LONGEST_TEXT = 64 * 1024 ** 2

const readArchive = async (path: string): Promise<Buffer | null> =>
  extname(path).toLowerCase() in UNWRAPPED ? readFile(path) : null

/** The file with all its text where pandoc reads it; null for one that pandoc can read as it is. */
export async function readableText(path: string): Promise<Uint8Array | null> {
  const archive = await readArchive(path)
  const unwrapped = UNWRAPPED[extname(path).toLowerCase()]
  if (archive && unwrapped) return withRewritten(archive, ...unwrapped, LONGEST_TEXT)
  if (!/\.html$/i.test(path)) return null
  // Whatever its encoding is.
  const page = await readFile(path)
  return page.length > LONGEST_TEXT ? null : Buffer.from(unwrappedPage(page.toString('latin1')), 'latin1')
}

/** What pandoc has read of a file, as it is to write it, with the addresses of pictures that were refused. */
export async function importedTree(
  read: string,
  path: string,
  imageFolder: string,
): Promise<{ readonly tree: string; readonly refused: readonly string[] }> {
  const document = JSON.parse(read)
  const archive = await readArchive(path)
  const whole = archive
    ? await withUnpackedPictures(document, archive, imageFolder)
    : { document: withPicturesBeside(document, path), refused: [] }
  const tree = JSON.stringify(olderTree(withReadableParts(withoutWrappers(whole.document))))
  return { tree, refused: whole.refused }
}
