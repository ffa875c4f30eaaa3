import { createHash } from 'node:crypto'
import { lstat, readFile, rm, rmdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { codedError } from '../filesystem/errors'
import { writeAtomically } from './atomicWrite'
import { makeFolder } from './folders'

/**
 * A place for the end markers of recovery records while the settings folder cannot be written. What lies there outlasts a
 * restart of the computer. Everybody may put files there, so the markers have a folder that only its user can open.
 */
export function folderElsewhere(userDataPath: string): string {
  const place = process.platform === 'win32' ? tmpdir() : '/var/tmp'
  const name = createHash('sha256').update(`${process.getuid?.()} ${userDataPath}`).digest('hex')
  return join(place, `quirelle-${name.slice(0, 16)}`)
}

export async function writeMarker(userDataPath: string, documentId: string, marker: string): Promise<void> {
  const folder = folderElsewhere(userDataPath)
  await makeFolder(folder, 0o700)
  await requireOwn(folder)
  await writeAtomically(join(folder, documentId), [Buffer.from(marker)])
}

/** Null when there is none. */
export async function readMarker(userDataPath: string, documentId: string): Promise<string | null> {
  const folder = folderElsewhere(userDataPath)
  try {
    await requireOwn(folder)
    return await readFile(join(folder, documentId), 'utf8')
  } catch {
    return null
  }
}

/** The last one to go takes the folder along. */
export async function removeMarker(userDataPath: string, documentId: string): Promise<void> {
  const folder = folderElsewhere(userDataPath)
  await rm(join(folder, documentId), { force: true })
  await rmdir(folder).catch(() => {})
}

/** Somebody else may have taken its name. */
async function requireOwn(folder: string): Promise<void> {
  if (process.platform === 'win32') return
  const stats = await lstat(folder)
  const isOwn = stats.isDirectory() && stats.uid === process.getuid?.() && (stats.mode & 0o077) === 0
  if (!isOwn) throw codedError('EACCES', `"${folder}" belongs to somebody else`)
}
