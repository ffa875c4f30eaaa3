import { constants } from 'node:fs'
import { access, mkdir, opendir, readdir, realpath, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { codedError } from '../filesystem/errors'
import { isDirectory2 } from './files'
import { openOrdinaryFile, readWholeFile } from './ordinaryFile'

/** The real path of a folder that can be read; rejects for everything else. */
export async function resolveRoot(pathname: string): Promise<string> {
  const real = await realpath(pathname)
  if (!(await stat(real)).isDirectory()) throw codedError('ENOTDIR', 'Not a directory')
  await access(real, constants.R_OK | constants.X_OK)
  await (await opendir(real)).close()
  return real
}

export async function readNames(path: string): Promise<string[]> {
  return readdir(path)
}

export async function readBytes(path: string): Promise<Uint8Array> {
  return (await readWholeFile(path)).bytes
}

/** The first bytes of a file, at most so many. */
export async function readStart(path: string, length: number): Promise<Uint8Array> {
  return buffer((await openOrdinaryFile(path)).createReadStream({ end: length - 1 }))
}

/**
 * Makes a folder, and those on the way to it. With its option for that, Node's own `mkdir` says of a full or read-only disk
 * that the folder is missing.
 */
export async function makeFolder(path: string, mode?: number): Promise<void> {
  if (await isDirectory2(path)) return
  if (dirname(path) !== path) await makeFolder(dirname(path), mode)
  await mkdir(path, { mode }).catch(async (error) => {
    // Somebody else may have made it meanwhile.
    if (!(await isDirectory2(path))) throw error
  })
}

export async function emptyFolder(path: string): Promise<void> {
  await makeFolder(path)
  for (const name of await readdir(path)) await rm(join(path, name), { recursive: true })
}

export async function removeFile(path: string): Promise<void> {
  await rm(path)
}
