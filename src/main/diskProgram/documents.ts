import { stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { SerialQueue } from '@quirelle/primitives'
import type { FileLocation } from '#common/applicationState/records'
import type { LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { contentSha256, versionOf } from '../filesystem/contentHash'
import { codedError, errorCode } from '../filesystem/errors'
import type { MarkdownReading } from '../filesystem/markdown'
import { exists, isTaken } from './files'
import { loadCliMarkdownFile, loadMarkdownFile } from './loadMarkdownFile'
import { locate } from './location'
import { readWholeFile } from './ordinaryFile'
import { writtenPath } from './replaceFile'
import { trustServerOf } from './servers'
import { writeFile } from './writeFile'

interface DocumentReading extends MarkdownReading {
  /** A file that is not there yet gives an empty document in this encoding. */
  readonly newFileEncoding?: string
  /** See `DocumentWriting`. A file that is missing without it is not gone. */
  readonly mountPoint?: string | undefined
}

export interface DocumentWriting {
  readonly path: string
  /** See `ReplaceOptions`. */
  readonly openedFile?: string | undefined
  readonly bytes: Uint8Array
  /** The version that may be replaced unasked; null when the path has to be free. */
  readonly known: string | null
  /** Of the disk on which the file was seen last: nothing is made there while that is not mounted. */
  readonly mountPoint?: string | undefined
  /** A file that is gone is made again. */
  readonly mayCreate: boolean
  /** So is its folder. */
  readonly mayCreateFolder: boolean
  /** The text is safe elsewhere, so the file may be written in place. */
  readonly mayOverwrite: boolean
}

type WritingResult =
  | {
      readonly status: 'written'
      readonly location: FileLocation
      readonly mtimeMs: number
      readonly mountPoint: string
    }
  /** The file holds this other version, and still does. */
  | { readonly status: 'other-version'; readonly version: string }
  | { readonly status: 'gone' }
  /** The folder has been moved or removed, and `mayCreateFolder` was not set. */
  | { readonly status: 'folder-gone' }
  /** No new file can take the old one's place, and `mayOverwrite` was not set. */
  | { readonly status: 'needs-overwrite'; readonly known: string | null }

/**
 * Two windows that save to one file do it one after the other, so that the second notices the first. Whoever has mounted a disk
 * anew, since it had fallen silent, does not wait for what was to be written then.
 */
const writings = new Map<string, SerialQueue>()

export async function readDocument(
  path: string,
  { newFileEncoding, mountPoint, ...reading }: DocumentReading,
): Promise<{ readonly file: LoadedMarkdownFile; readonly location: FileLocation }> {
  trustServerOf(path)
  if (mountPoint !== undefined && !(await exists(path))) await requireMounted(mountPoint)
  const file = newFileEncoding
    ? await loadCliMarkdownFile(path, newFileEncoding, reading)
    : await loadMarkdownFile(path, reading)
  const location = await locate(path)
  const { rawBaseline } = file
  if (!rawBaseline.exists) return { file, location }
  const mountedAt = await mountPointOf(location)
  return { file: { ...file, rawBaseline: { ...rawBaseline, mountPoint: mountedAt } }, location }
}

/** Puts the text of a document on disk, and replaces nothing that the text does not come from. */
export async function writeDocument(writing: DocumentWriting): Promise<WritingResult> {
  const { key } = await locate(writing.path)
  const disk = await stat(dirname(writing.path)).catch(() => null)
  const place = `${disk?.dev} ${key}`
  const queue = writings.get(place) ?? new SerialQueue()
  writings.set(place, queue)
  return queue.run(() => write(writing))
}

async function write({
  path,
  openedFile,
  bytes,
  known,
  mountPoint,
  mayCreate,
  mayCreateFolder,
  mayOverwrite,
}: DocumentWriting): Promise<WritingResult> {
  const requireKnown = async () => {
    const version = await versionAt(path, openedFile)
    // An earlier save may have put this text there after all, as when a silent disk answers again.
    const isReplaceable = version === null || version === known || version.startsWith(contentSha256(bytes))
    if (!isReplaceable) throw new OtherVersionError(version)
  }
  const isThere = await exists(path)
  if (!isThere && !mayCreate) return { status: 'gone' }
  // Where a disk was mounted stands an empty folder now. What is written there is out of sight when the disk is back.
  if (!isThere && mountPoint !== undefined) await requireMounted(mountPoint)
  if (!isThere && !mayCreateFolder && !(await exists(dirname(path)))) return { status: 'folder-gone' }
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
  const { mtimeMs } = await stat(path)
  const location = await locate(path)
  return { status: 'written', location, mtimeMs, mountPoint: await mountPointOf(location) }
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
    const { bytes } = await readWholeFile(path)
    return versionOf(contentSha256(bytes), (await locate(path)).key)
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error
    const isLink = await isTaken(await writtenPath(path, openedFile))
    return isLink ? versionOf('', (await locate(path)).key) : null
  }
}

/** The folder at which the disk of a file is mounted. */
async function mountPointOf({ canonicalPath }: FileLocation): Promise<string> {
  let folder = dirname(canonicalPath)
  while (!(await isMountPoint(folder))) folder = dirname(folder)
  return folder
}

async function requireMounted(folder: string): Promise<void> {
  if (!(await isMountPoint(folder))) throw codedError('ENODEV', `Nothing is mounted at "${folder}"`)
}

/** A folder that is mounted from another place on the same disk is not told from an ordinary one. */
export async function isMountPoint(folder: string): Promise<boolean> {
  const parent = dirname(folder)
  if (parent === folder) return true
  try {
    const [own, above] = await Promise.all([stat(folder), stat(parent)])
    return own.dev !== above.dev
  } catch {
    return false
  }
}
