import { randomUUID } from 'node:crypto'
import { join } from 'node:path'

/** Hidden, never used before, and short: the name of the final file may be as long as the system allows. */
export function temporaryName(folder: string, id: string = randomUUID()): string {
  return join(folder, `.${id}.tmp`)
}

/** A file that is being written under such a name is not shown yet. */
export function isTemporaryName(name: string): boolean {
  return /^\.[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\.tmp$/.test(name)
}

/** The failure in terms of the path that the user knows. */
export function namingFinalPath(error: unknown, temporary: string, final: string): unknown {
  if (error instanceof Error) error.message = error.message.replaceAll(temporary, final)
  return error
}
