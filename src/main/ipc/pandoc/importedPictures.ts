import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname, isAbsolute, join, sep } from 'node:path'
import { unescape as decode } from 'node:querystring'
import { imageType } from '../../filesystem/pictures'
import { type ArchivedFile, filesIn } from './archive'
import { storeBelow } from './pictureFolder'
import { withPictureAddresses } from './pictures'
import { type DocumentTree, findAll } from './tree'

/** Pictures are packed already: what grows much more than this was made to fill the disk. */
const MOST_GROWTH = 4
const ALWAYS_ALLOWED = 64 * 1024 ** 2

interface Imported {
  readonly document: DocumentTree
  /** Addresses of pictures that were too large or damaged. */
  readonly refused: readonly string[]
}

/** Stores the pictures of a document that holds them below `imageFolder`, each once, whatever its names are. */
export async function withUnpackedPictures(
  document: DocumentTree,
  archive: Buffer,
  imageFolder: string,
): Promise<Imported> {
  // Documents give their pictures the same names: each gets a folder of its own.
  const digest = createHash('sha1').update(archive).digest('hex').slice(0, 12)
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the user's placeholder, for a document that has no name yet
  const folder = join(imageFolder.replaceAll('${filename}', ''), digest)
  const files = filesIn(archive)
  const addresses = new Map<string, string>()
  const refused: string[] = []
  let left = archive.length * MOST_GROWTH + ALWAYS_ALLOWED
  const store = async (address: string, file: ArchivedFile): Promise<string | undefined> => {
    const bytes = file.size <= left ? file.read() : null
    if (!bytes) refused.push(address)
    // Also what turned out to be damaged has taken its time.
    left -= file.size <= left ? file.size : 0
    const type = bytes && imageType(bytes)
    if (!type) return undefined
    await mkdir(folder, { recursive: true })
    return asAddress(join(folder, await storeBelow(folder, { address, type, bytes })))
  }
  const stored = new Map<string, string | undefined>()
  for (const address of addressesIn(document)) {
    const file = files.get(decode(address))
    if (!file) continue
    if (!stored.has(file.id)) stored.set(file.id, await store(address, file))
    const path = stored.get(file.id)
    if (path) addresses.set(address, path)
  }
  return { document: withPictureAddresses(document, addresses), refused }
}

/** A document without a file cannot name pictures by the way from its folder: those beside the source get whole paths. */
export function withPicturesBeside(document: DocumentTree, path: string): DocumentTree {
  const addresses = new Map<string, string>()
  for (const address of addressesIn(document)) {
    if (!address || isAbsolute(address)) continue
    const file = join(dirname(path), decode(address))
    if (existsSync(file)) addresses.set(address, asAddress(file))
  }
  return withPictureAddresses(document, addresses)
}

const addressesIn = (document: DocumentTree): ReadonlySet<string> =>
  new Set(findAll(document, 'Image').map(({ c }) => c[2][0]))

const asAddress = (path: string): string => path.split(sep).join('/').replace(/[%?#]/g, encodeURIComponent)
