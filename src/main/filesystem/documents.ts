import { readFile, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { SerialQueue } from 'primitives'
import type { FileLocation } from '#common/applicationState/records'
import type { LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { contentSha256, versionOf } from './contentHash'
import { codedError, errorCode } from './errors'
import { exists, isTaken } from './files'
import { locate } from './location'
import { loadCliMarkdownFile, loadMarkdownFile, type MarkdownReading } from './markdown'
import { writtenPath } from './replaceFile'
import { writeFile } from './writeFile'

interface DocumentReading extends MarkdownReading {
  /** A file that is not there yet gives an empty document in this encoding. */
  readonly newFileEncoding?: string
}

export interface DocumentWriting {
  readonly path: string
  /** See `ReplaceOptions`. */
  readonly openedFile?: string | undefined
  readonly bytes: Uint8Array
  /** The version that may be replaced unasked; null when the path has to be free. */
  readonly known: string | null
  /** A file that is gone is made again. */
  readonly mayCreate: boolean
  /** The text is safe elsewhere, so the file may be written in place. */
  readonly mayOverwrite: boolean
}

type WritingResult =
  | { readonly status: 'written'; readonly location: FileLocation; readonly mtimeMs: number }
  /** The file holds this other version, and still does. */
  | { readonly status: 'other-version'; readonly version: string }
  | { readonly status: 'gone' }
  /** No new file can take the old one's place, and `mayOverwrite` was not set. */
  | { readonly status: 'needs-overwrite'; readonly known: string | null }

/** Two windows that save to one file do it one after the other, so that the second notices the first. */
const writings = new Map<string, SerialQueue>()

/** By path, the device on which a document was seen last. */
const devices = new Map<string, number>()

export async function readDocument(
  path: string,
  { newFileEncoding, ...reading }: DocumentReading,
): Promise<{ readonly file: LoadedMarkdownFile; readonly location: FileLocation }> {
  const file = newFileEncoding
    ? await loadCliMarkdownFile(path, newFileEncoding, reading)
    : await loadMarkdownFile(path, reading)
  const location = await locate(path)
  await noteDevice(location.path)
  return { file, location }
}

/** Puts the text of a document on disk, and replaces nothing that the text does not come from. */
export async function writeDocument(writing: DocumentWriting): Promise<WritingResult> {
  const { key } = await locate(writing.path)
  const queue = writings.get(key) ?? new SerialQueue()
  writings.set(key, queue)
  return queue.run(() => write(writing))
}

async function write({
  path,
  openedFile,
  bytes,
  known,
  mayCreate,
  mayOverwrite,
}: DocumentWriting): Promise<WritingResult> {
  const requireKnown = async () => {
    const version = await versionAt(path, openedFile)
    if (version !== null && version !== known) throw new OtherVersionError(version)
  }
  const isThere = await exists(path)
  if (!isThere && !mayCreate) return { status: 'gone' }
  if (!isThere) await requireDisk(path)
  try {
    // Making the new file takes a while, in which another program may write the old one.
    await requireKnown()
    await writeFile(path, bytes, {
      openedFile,
      beforeReplace: requireKnown,
      beforeOverwrite: async () => {
        if (!mayOverwrite) throw new NeedsOverwriteError()
      },
    })
  } catch (error) {
    if (error instanceof OtherVersionError) return { status: 'other-version', version: error.version }
    if (error instanceof NeedsOverwriteError) return { status: 'needs-overwrite', known }
    const appeared = errorCode(error) === 'EEXIST' && (await versionAt(path, openedFile))
    if (appeared) return { status: 'other-version', version: appeared }
    throw error
  }
  const { mtimeMs, dev } = await stat(path)
  devices.set(path, dev)
  return { status: 'written', location: await locate(path), mtimeMs }
}

class OtherVersionError extends Error {
  constructor(readonly version: string) {
    super('The file holds another version')
  }
}

class NeedsOverwriteError extends Error {}

/** Null when a document can be written there without losing anything. */
export async function versionAt(path: string, openedFile?: string): Promise<string | null> {
  try {
    return versionOf(contentSha256(await readFile(path)), (await locate(path)).key)
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error
    const isLink = await isTaken(await writtenPath(path, openedFile))
    return isLink ? versionOf('', (await locate(path)).key) : null
  }
}

async function noteDevice(path: string): Promise<void> {
  const status = await stat(path).catch(() => null)
  if (status) devices.set(path, status.dev)
}

/** Where a disk was mounted stands an empty folder now. What is written there is out of sight when the disk is back. */
async function requireDisk(path: string): Promise<void> {
  const device = devices.get(path)
  if (device === undefined) return
  for (let folder = dirname(path); ; folder = dirname(folder)) {
    const status = await stat(folder).catch(() => null)
    if (status && status.dev !== device) throw codedError('ENODEV', `The disk of "${path}" is not there`)
    if (status || folder === dirname(folder)) return
  }
}
