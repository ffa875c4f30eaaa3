import { crc32, deflateRawSync, inflateRawSync } from 'node:zlib'

const ENTRY = Buffer.from('PK\x01\x02')
const END_OF_LIST = Buffer.from('PK\x05\x06')
const ENTRY_LENGTH = 46
const HEADER = Buffer.from('PK\x03\x04')
const HEADER_LENGTH = 30
/** The way of packing, behind two bytes of flags. */
const DEFLATED = 8 << 16
const LARGEST_TEXT = 256 * 1024 * 1024

const MOST_FOLDERS = 10

export interface ArchivedFile {
  /** The checksum and lengths of its content: the same for equal files. */
  readonly id: string
  /** In bytes, when it is unpacked. */
  readonly size: number
  /** Null when the file is damaged, or holds more than its size. */
  read(): Buffer | null
}

/** Bytes that came from another thread or process. */
export const asBuffer = ({ buffer, byteOffset, length }: Uint8Array): Buffer =>
  Buffer.from(buffer, byteOffset, length)

/** The files of a ZIP archive by their paths, and by the ends of these. There are none in a damaged one. */
export function filesIn(archive: Buffer): ReadonlyMap<string, ArchivedFile> {
  const files = new Map<string, ArchivedFile>()
  const ends = new Map<string, ArchivedFile>()
  try {
    for (const entry of entriesOf(archive)) {
      const file: ArchivedFile = {
        id: archive.toString('hex', entry.at + 16, entry.at + 28),
        size: entry.size,
        read() {
          try {
            return unpack(archive, entry)
          } catch {
            return null
          }
        },
      }
      files.set(entry.name, file)
      const parts = entry.name.split('/', MOST_FOLDERS)
      for (const start of parts.keys()) {
        const end = parts.slice(start).join('/')
        if (!ends.has(end)) ends.set(end, file)
      }
    }
  } catch {
    // Lengths that lead out of the archive.
  }
  return new Map([...ends, ...files])
}

/**
 * The archive with other texts in the files whose paths match. One that is damaged, or has more than `most` bytes in all
 * such files, stays as it is.
 */
export function withRewritten(
  archive: Buffer,
  path: RegExp,
  rewrite: (text: string) => string,
  most = LARGEST_TEXT,
): Buffer {
  try {
    const end = archive.lastIndexOf(END_OF_LIST)
    const listStart = archive.readUInt32LE(end + 16)
    const list = Buffer.from(archive.subarray(listStart))
    // The new files come after the others, in whose place the list then points to them.
    const added: Buffer[] = []
    let position = listStart
    const done = new Set<string>()
    let left = most
    for (const entry of entriesOf(archive)) {
      if (!path.test(entry.name) || done.has(entry.name)) continue
      done.add(entry.name)
      left -= entry.size
      if (left < 0) return archive
      const content = Buffer.from(rewrite(unpack(archive, entry).toString('utf8')))
      const packed = deflateRawSync(content)
      const name = Buffer.from(entry.name)
      const header = Buffer.alloc(HEADER_LENGTH)
      HEADER.copy(header)
      header.writeUInt16LE(name.length, 26)
      const listed = list.subarray(entry.at - listStart)
      listed.writeUInt32LE(position, 42)
      // Both say how it is packed, its checksum and its lengths.
      for (const [notes, start] of [
        [header, 6],
        [listed, 8],
      ] as const) {
        notes.writeUInt32LE(DEFLATED, start)
        notes.writeUInt32LE(crc32(content), start + 8)
        notes.writeUInt32LE(packed.length, start + 12)
        notes.writeUInt32LE(content.length, start + 16)
      }
      added.push(header, name, packed)
      position += header.length + name.length + packed.length
    }
    list.writeUInt32LE(position, end - listStart + 16)
    return Buffer.concat([archive.subarray(0, listStart), ...added, list])
  } catch {
    return archive
  }
}

type Entry = ReturnType<typeof entriesOf> extends Generator<infer Each> ? Each : never

/** What unpacks to more than the archive says of it is damaged, or made to fill the memory. */
function unpack(archive: Buffer, { header, length, size, isDeflated }: Entry): Buffer {
  // Before the content the name stands again, with notes of another length than in the list.
  const start = header + HEADER_LENGTH + archive.readUInt16LE(header + 26) + archive.readUInt16LE(header + 28)
  const content = archive.subarray(start, start + length)
  return isDeflated ? inflateRawSync(content, { maxOutputLength: Math.max(size, 1) }) : content
}

/** What the list at the end of the archive says. */
function* entriesOf(archive: Buffer) {
  let at = archive.readUInt32LE(archive.lastIndexOf(END_OF_LIST) + 16)
  while (archive.subarray(at, at + 4).equals(ENTRY)) {
    const nameEnd = at + ENTRY_LENGTH + archive.readUInt16LE(at + 28)
    yield {
      at,
      name: archive.toString('utf8', at + ENTRY_LENGTH, nameEnd),
      isDeflated: archive.readUInt16LE(at + 10) !== 0,
      length: archive.readUInt32LE(at + 20),
      size: archive.readUInt32LE(at + 24),
      header: archive.readUInt32LE(at + 42),
    }
    at = nameEnd + archive.readUInt16LE(at + 30) + archive.readUInt16LE(at + 32)
  }
}
