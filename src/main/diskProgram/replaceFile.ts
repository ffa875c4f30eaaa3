import { execFile } from 'node:child_process'
import { existsSync, fchmod, fchown, fstat, realpathSync, type Stats } from 'node:fs'
import { type FileHandle, link, lstat, open, readlink, realpath, rename, rm } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { promisify } from 'node:util'
import { codedError, errorCode } from '../filesystem/errors'
import { writeAtomically, writeAtomicallySync } from './atomicWrite'
import { copyAttributes, rememberWithout } from './extendedAttributes'
import { underTemporaryName } from './temporary'
import { requireFree } from './transfer'

export interface ReplaceOptions {
  /** Where the path led when its document was opened: the only file that is written through a link. */
  readonly openedFile?: string | undefined
  /**
   * Awaited before the file is written in place, which a kill can leave half done: the time to make the content safe
   * elsewhere. When it fails, the file is not touched.
   */
  readonly beforeOverwrite?: () => Promise<void>
  /** Awaited at the last moment before the old content goes. When it fails, the file is not touched. */
  readonly beforeReplace?: () => Promise<void>
}

/** A new file would be open to other people than the old one. */
class OtherAccessError extends Error {}

/** The folder takes no new file, or the file is mounted there by itself. On Windows the same codes mean "in use". */
const IRREPLACEABLE_CODES = process.platform === 'win32' ? [] : ['EACCES', 'EPERM', 'EROFS', 'EBUSY', 'EXDEV']

/**
 * Gives a file of the user a new content. A new file takes its place, so that the path holds the old content or the new
 * one whatever happens. Where that would change who may read the file or which names it has, or is impossible, it is
 * written in place. A link is replaced itself: in a folder that others have made, it could lead to any file of the user.
 */
export async function replaceFile(
  path: string,
  content: string | Uint8Array,
  { openedFile, beforeOverwrite, beforeReplace }: ReplaceOptions = {},
): Promise<void> {
  const target = await writtenPath(path, openedFile)
  const bytes = typeof content === 'string' ? Buffer.from(content) : content
  const found = await lstat(target).catch(nullWhenMissing)
  const old = found?.isSymbolicLink() ? null : found
  if (old) await requireWritable(target, old)
  const replace = async (temporary: string) => {
    await beforeReplace?.()
    await rename(temporary, target)
  }
  const isReplaced = await underTemporaryName(dirname(target), async (temporary) => {
    if (old) return old.nlink <= 1 && tryToReplace(target, bytes, temporary, old, replace)
    const arrive = found ? replace : takeFreeName
    await writeAtomically(target, [bytes], { temporary, permissions: 0o666, arrive })
    return true
  })
  if (isReplaced) return
  await beforeOverwrite?.()
  await beforeReplace?.()
  await overwrite(target, bytes)
}

/** For the application's own stores, which have to be on disk before their caller goes on. */
export function replaceFileSync(path: string, content: string): void {
  writeAtomicallySync(existsSync(path) ? realpathSync(path) : resolve(path), [Buffer.from(content)])
}

/** The path whose file `replaceFile` writes. */
export async function writtenPath(path: string, openedFile?: string): Promise<string> {
  const absolute = resolve(path)
  return openedFile !== undefined && (await followLinks(absolute)) === openedFile ? openedFile : absolute
}

async function followLinks(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error
    // The file is new, or a link leads to a file that is not there yet.
    const link = await readlink(path).catch(() => null)
    return link === null ? path : followLinks(resolve(await realpath(dirname(path)), link))
  }
}

/** Whatever has appeared at the path meanwhile stays: then this fails with the code EEXIST. */
async function takeFreeName(temporary: string, path: string): Promise<void> {
  try {
    await link(temporary, path)
  } catch {
    // Some file systems have no second names.
    await requireFree(path)
    return rename(temporary, path)
  }
  await rm(temporary)
}

function nullWhenMissing(error: unknown): null {
  if (errorCode(error) === 'ENOENT') return null
  throw error
}

/** The final renaming asks for no permission on the file itself. */
async function requireWritable(target: string, old: Stats): Promise<void> {
  if (old.isDirectory()) throw codedError('EISDIR', `"${target}" is a folder`)
  if (!old.isFile()) throw codedError('ENXIO', `"${target}" is no ordinary file`)
  await (await open(target, 'r+')).close()
}

/** False when no new file can stand in for the old one, which is then as it was. */
async function tryToReplace(
  target: string,
  bytes: Uint8Array,
  temporary: string,
  old: Stats,
  arrive: (temporary: string) => Promise<void>,
): Promise<boolean> {
  let hasAttributes = true
  const prepare = async (descriptor: number) => {
    const attributes = copyAttributes(target, old, temporary)
    if (await hasAccessList([target, temporary])) throw new OtherAccessError()
    hasAttributes = await attributes
    await copyAccess(old, descriptor)
  }
  try {
    await writeAtomically(target, [bytes], { temporary, prepare, arrive })
    if (!hasAttributes) await rememberWithout(target)
    return true
  } catch (error) {
    if (error instanceof OtherAccessError || IRREPLACEABLE_CODES.includes(errorCode(error) ?? ''))
      return false
    throw error
  }
}

/** Only the system's administrator can give a file away, but its owner can keep it in a group of their own. */
async function copyAccess({ uid, gid, mode }: Stats, descriptor: number): Promise<void> {
  const created = await promisify(fstat)(descriptor)
  if (created.uid !== uid || created.gid !== gid) {
    await promisify(fchown)(descriptor, uid, gid).catch((cause) => {
      throw new OtherAccessError('The owner cannot be kept', { cause })
    })
  }
  // Some file systems have no permissions to change.
  await promisify(fchmod)(descriptor, mode & 0o7777).catch(() => {})
}

/**
 * Whether one of the files has an access control list; a new file gets one from a folder that hands them down. Node can
 * neither read nor copy such lists, but `ls` marks them: with "+" behind the permissions, on macOS with numbered lines.
 */
async function hasAccessList(paths: readonly string[]): Promise<boolean> {
  if (process.platform === 'win32') return false
  // On macOS, PATH may lead to another `ls`, which knows nothing of that system's lists.
  const [ls, options] = process.platform === 'darwin' ? ['/bin/ls', '-ldnqe'] : ['ls', '-ldnq']
  try {
    const { stdout } = await promisify(execFile)(ls, [options, ...paths])
    return /^\S{10}\+|^ +\d+: /m.test(stdout)
  } catch {
    // Writing in place keeps whatever there is.
    return true
  }
}

/** The file is never emptied first, so a full disk cannot take its room, and after a failure the old content goes back. */
async function overwrite(path: string, bytes: Uint8Array): Promise<void> {
  const file = await open(path, 'r+')
  try {
    const old = await file.readFile()
    await fill(file, bytes).catch(async (error) => {
      await fill(file, old).catch(() => {})
      throw error
    })
  } finally {
    await file.close()
  }
}

async function fill(file: FileHandle, bytes: Uint8Array): Promise<void> {
  let written = 0
  while (written < bytes.length) {
    written += (await file.write(bytes, written, bytes.length - written, written)).bytesWritten
  }
  await file.truncate(bytes.length)
  await file.sync()
}
