import {
  closeSync,
  existsSync,
  fsyncSync,
  openSync,
  realpathSync,
  renameSync,
  rmSync,
  type Stats,
  writeFileSync,
} from 'node:fs'
import { type FileHandle, open, readlink, realpath, rename, rm, stat } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { codedError, errorCode } from './errors'
import { namingFinalPath, temporaryName } from './temporary'

/**
 * Replaces a file as a whole: whatever happens on the way, the path holds either the old content or the new one. Links
 * are followed, permissions are kept, and so is the owner where the system lets us. Who gives what is written an `id` can
 * find what is left of it when the process was killed (`removeLeftover`).
 */
export async function replaceFile(path: string, content: string | Uint8Array, id?: string): Promise<void> {
  const target = await followLinks(resolve(path))
  const old = await stat(target).catch(nullWhenMissing)
  if (old) await requireWritable(target, old)
  const temporary = temporaryName(dirname(target), id)
  try {
    if (id) await rm(temporary, { force: true })
    await writeNewFile(temporary, content, old)
    await rename(temporary, target)
  } catch (error) {
    await rm(temporary, { force: true })
    throw namingFinalPath(error, temporary, target)
  }
}

/** Removes what a killed process had written of the content `id` of this file. */
export async function removeLeftover(path: string, id: string): Promise<void> {
  await rm(temporaryName(dirname(await followLinks(resolve(path))), id), { force: true })
}

/** With the owner and the permissions of `old`. */
async function writeNewFile(path: string, content: string | Uint8Array, old: Stats | null): Promise<void> {
  const permissions = old ? old.mode & 0o7777 : 0o666
  const handle = await open(path, 'wx', permissions)
  try {
    // Goes on until every byte is there; a single write would stop short on a full disk and call that success.
    await handle.writeFile(content)
    if (old) await keepOwner(handle, old)
    // Some file systems have no permissions to change.
    if (old) await handle.chmod(permissions).catch(() => {})
    await handle.sync()
  } finally {
    await handle.close()
  }
}

/** The same for the application's own stores, which have to be on disk before their caller goes on. */
export function replaceFileSync(path: string, content: string, permissions = 0o600): void {
  const target = existsSync(path) ? realpathSync(path) : resolve(path)
  const temporary = temporaryName(dirname(target))
  const descriptor = openSync(temporary, 'wx', permissions)
  try {
    try {
      writeFileSync(descriptor, content)
      fsyncSync(descriptor)
    } finally {
      closeSync(descriptor)
    }
    renameSync(temporary, target)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw error
  }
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

function nullWhenMissing(error: unknown): null {
  if (errorCode(error) === 'ENOENT') return null
  throw error
}

/** The final renaming asks for no permission on the file itself. */
async function requireWritable(target: string, old: Stats): Promise<void> {
  if (old.isDirectory()) throw codedError('EISDIR', `"${target}" is a folder`)
  if (!old.isFile()) throw codedError('EINVAL', `"${target}" is no ordinary file`)
  await (await open(target, 'r+')).close()
}

/** Only the system's administrator can give a file away, but its owner can keep it in a group. */
async function keepOwner(handle: FileHandle, old: Stats): Promise<void> {
  const created = await handle.stat()
  if (created.uid === old.uid && created.gid === old.gid) return
  await handle
    .chown(old.uid, old.gid)
    .catch(() => handle.chown(created.uid, old.gid))
    .catch(() => {})
}
