import { createHash } from 'node:crypto'
import { unescape as decode } from 'node:querystring'
import { imageType } from '../../filesystem/imageType'
import { type ArchivedFile, asBuffer, filesIn } from './archive'
import { withLinkedPictures } from './linkedPictures'
import { addressesOfPictures } from './pictures'

/** Pictures are packed already: what grows much more than this was made to fill the disk. */
const MOST_GROWTH = 4
const ALWAYS_ALLOWED = 64 * 1024 ** 2

interface UnpackedPicture {
  /** The document may name it in several ways. */
  readonly addresses: readonly [string, ...string[]]
  /** The extension for what is in it. */
  readonly type: string
  readonly bytes: Uint8Array
}

interface UnpackedPictures {
  /** Documents give their pictures the same names: each gets a folder of its own. */
  readonly folder: string
  readonly pictures: readonly UnpackedPicture[]
  /** Addresses of pictures that were too large or damaged. */
  readonly refused: readonly string[]
  /** Addresses of those that are not in the file. */
  readonly linked: readonly string[]
}

/** The pictures that a document holds, each once, whatever its names are. */
export function unpackedPictures(read: string, file: Uint8Array): UnpackedPictures {
  const archive = asBuffer(file)
  const files = filesIn(archive)
  const refused: string[] = []
  let left = archive.length * MOST_GROWTH + ALWAYS_ALLOWED
  const unpack = (address: string, file: ArchivedFile) => {
    const bytes = file.size <= left ? file.read() : null
    if (!bytes) refused.push(address)
    // Also what turned out to be damaged has taken its time.
    left -= file.size <= left ? file.size : 0
    const type = bytes && imageType(bytes)
    return type ? { addresses: [address] as [string, ...string[]], type, bytes } : null
  }
  const unpacked = new Map<string, ReturnType<typeof unpack>>()
  const linked: string[] = []
  for (const address of picturesIn(read)) {
    const file = files.get(decode(address))
    if (!file) {
      linked.push(address)
      continue
    }
    if (unpacked.has(file.id)) unpacked.get(file.id)?.addresses.push(address)
    else unpacked.set(file.id, unpack(address, file))
  }
  return {
    folder: createHash('sha1').update(archive).digest('hex').slice(0, 12),
    pictures: [...unpacked.values()].filter((picture) => picture !== null),
    refused,
    linked,
  }
}

/** Their addresses in a document that pandoc has read. */
export const picturesIn = (read: string): readonly string[] =>
  addressesOfPictures(withLinkedPictures(JSON.parse(read)))
