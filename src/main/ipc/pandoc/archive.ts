import { inflateRawSync } from 'node:zlib'

const ENTRY = Buffer.from('PK\x01\x02')
const END_OF_LIST = Buffer.from('PK\x05\x06')
const ENTRY_LENGTH = 46
const LARGEST_FILE = 256 * 1024 * 1024

/** Reads a file of a ZIP archive, by its path or the end of that. Null when it is not there, or damaged. */
export function readArchived(archive: Buffer, path: string): Buffer | null {
  try {
    for (const { name, isDeflated, length, header } of entriesOf(archive)) {
      if (name !== path && !name.endsWith(`/${path}`)) continue
      // Before the content the name stands again, with notes of another length than in the list.
      const start = header + 30 + archive.readUInt16LE(header + 26) + archive.readUInt16LE(header + 28)
      const content = archive.subarray(start, start + length)
      return isDeflated ? inflateRawSync(content, { maxOutputLength: LARGEST_FILE }) : content
    }
  } catch {
    // Lengths that lead out of the archive, or content that cannot be unpacked.
  }
  return null
}

/** What the list at the end of the archive says. */
function* entriesOf(archive: Buffer) {
  let at = archive.readUInt32LE(archive.lastIndexOf(END_OF_LIST) + 16)
  while (archive.subarray(at, at + 4).equals(ENTRY)) {
    const nameEnd = at + ENTRY_LENGTH + archive.readUInt16LE(at + 28)
    yield {
      name: archive.toString('utf8', at + ENTRY_LENGTH, nameEnd),
      isDeflated: archive.readUInt16LE(at + 10) !== 0,
      length: archive.readUInt32LE(at + 20),
      header: archive.readUInt32LE(at + 42),
    }
    at = nameEnd + archive.readUInt16LE(at + 30) + archive.readUInt16LE(at + 32)
  }
}
