import { constants } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { buffer } from 'node:stream/consumers'
import { codedError } from '../filesystem/errors'

/** In bytes. More would take the memory of the process that also saves. */
const LARGEST_FILE = 1024 ** 3

/** For reading. A pipe would keep its reader waiting, and a device may have no end: these are refused. */
export async function openOrdinaryFile(path: string): Promise<FileHandle> {
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0))
  const stats = await file.stat()
  if (stats.isFile() && (stats.size > 0 || (await isEmpty(file)))) return file
  await file.close()
  throw stats.isDirectory() ? codedError('EISDIR', `"${path}" is a folder`) : notOrdinary(path)
}

/** Files of the system itself only claim to be, and some of them have no end. They are read in units of eight bytes. */
const isEmpty = (file: FileHandle): Promise<boolean> =>
  file.read(Buffer.alloc(8), 0, 8, 0).then(
    ({ bytesRead }) => bytesRead === 0,
    () => false,
  )

/** Rejects for what no program could read to its end. */
export async function requireOrdinaryFile(path: string): Promise<void> {
  await (await openOrdinaryFile(path)).close()
}

/** The bytes and the time of one and the same file, also when another takes its place meanwhile. */
export async function readWholeFile(
  path: string,
  largest = LARGEST_FILE,
): Promise<{ readonly bytes: Buffer; readonly mtimeMs: number }> {
  const tooLarge = () => codedError('EFBIG', `"${path}" is too large`)
  const file = await open(path)
  try {
    const stats = await file.stat()
    if (stats.isCharacterDevice()) throw notOrdinary(path)
    if (stats.size > largest) throw tooLarge()
    // Files of the system itself count as empty, and some of them have no end.
    const bytes = await buffer(file.createReadStream({ end: largest, autoClose: false }))
    if (bytes.length > largest) throw tooLarge()
    return { bytes, mtimeMs: (await file.stat()).mtimeMs }
  } finally {
    await file.close()
  }
}

const notOrdinary = (path: string): Error => codedError('ENXIO', `"${path}" is no ordinary file`)
