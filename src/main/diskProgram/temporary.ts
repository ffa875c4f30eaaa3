import { randomUUID } from 'node:crypto'
import { mkdirSync, readdirSync } from 'node:fs'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { log } from '../utils/logger'
import { makeFolder } from './folders'

/** Has a file for each temporary name in use, with its path, so that the next start finds what a kill left there. */
let notes: string | null = null
let areNotesSilent = false
const PATIENCE_MS = 1000

/** Hidden, never used before, and short: the name of the final file may be as long as the system allows. */
export function temporaryName(folder: string): string {
  return join(folder, `.${randomUUID()}.tmp`)
}

/** A file that is being written under such a name is not shown yet. */
export function isTemporaryName(name: string): boolean {
  return /^\.[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\.tmp$/.test(name)
}

/** Runs `write` with a temporary name in a folder of the user. What a kill leaves there is removed at the next start. */
export async function underTemporaryName<Result>(
  folder: string,
  write: (temporary: string) => Promise<Result>,
): Promise<Result> {
  const temporary = temporaryName(folder)
  await note(temporary)
  try {
    return await write(temporary)
  } finally {
    await removeNote(temporary)
  }
}

/** Makes a folder under such a name, for another program to work in. It stands until it is removed, or the next start. */
export async function makeTemporaryFolder(parent: string): Promise<string> {
  const temporary = temporaryName(parent)
  await note(temporary)
  try {
    await makeFolder(parent)
    await mkdir(temporary, { mode: 0o700 })
    return temporary
  } catch (error) {
    await removeNote(temporary)
    throw error
  }
}

export async function removeTemporaryFolder(temporary: string): Promise<void> {
  await rm(temporary, { recursive: true, force: true, maxRetries: 3 })
  await removeNote(temporary)
}

/** A file is written also when the disk of the notes does not respond: then a kill leaves something behind. */
async function note(temporary: string): Promise<void> {
  await keepNotes((folder) => writeFile(join(folder, basename(temporary)), temporary, { mode: 0o600 }))
}

async function removeNote(temporary: string): Promise<void> {
  await keepNotes((folder) => rm(join(folder, basename(temporary)), { force: true }))
}

async function keepNotes(change: (folder: string) => Promise<void>): Promise<void> {
  if (!notes || areNotesSilent) return
  const changed = change(notes).catch(() => {})
  const late = wait(PATIENCE_MS, true, { ref: false })
  areNotesSilent = await Promise.race([changed.then(() => false), late])
  void changed.then(() => {
    areNotesSilent = false
  })
}

/** From now on this process notes its temporary names. */
export function noteTemporariesIn(userDataPath: string): void {
  notes = join(userDataPath, 'temporary')
  mkdirSync(notes, { recursive: true, mode: 0o700 })
}

/** Removes what a killed process left under temporary names. To be called before this one uses any. */
export async function clearLeftovers(): Promise<void> {
  if (!notes) return
  const folder = notes
  // Read at once: later there are notes of this process too.
  const left = readdirSync(folder).map((name) => join(folder, name))
  for (const note of left) await clearNoted(note).catch((error) => log.warn('A leftover remains', error))
}

async function clearNoted(note: string): Promise<void> {
  const temporary = await readFile(note, 'utf8')
  if (isTemporaryName(basename(temporary))) await rm(temporary, { recursive: true, force: true })
  await rm(note)
}

/** The failure in terms of the path that the user knows. */
export function namingFinalPath(error: unknown, temporary: string, final: string): unknown {
  if (error instanceof Error) error.message = error.message.replaceAll(temporary, final)
  return error
}
