import { randomUUID } from 'node:crypto'
import { mkdirSync, readdirSync } from 'node:fs'
import { readFile, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { log } from '../utils/logger'

/** Has a file for each temporary name in use, with its path, so that the next start finds what a kill left there. */
let notes: string | null = null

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
  const note = notes && join(notes, basename(temporary))
  if (note) await writeFile(note, temporary, { mode: 0o600 }).catch(() => {})
  try {
    return await write(temporary)
  } finally {
    if (note) await rm(note, { force: true }).catch(() => {})
  }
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
