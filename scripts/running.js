import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildFolder } from './changes.js'

/** Holds an empty file for each process that runs from the build, named by its id. */
const notes = join(buildFolder, 'running')

/** To be called by a process that is about to run from the build. */
export function noteRunning() {
  try {
    mkdirSync(notes, { recursive: true })
    writeFileSync(join(notes, `${process.pid}`), '')
  } catch {
    // Whoever cannot write there cannot build either.
  }
}

/** Whether another process still uses the build. What ended ones have left is cleared away. */
export function isBuildInUse() {
  mkdirSync(notes, { recursive: true })
  const ids = readdirSync(notes).filter((id) => {
    if (id !== `${process.pid}` && isAlive(Number(id))) return true
    rmSync(join(notes, id), { force: true })
    return false
  })
  return ids.length > 0
}

/** @param {number} id */
function isAlive(id) {
  try {
    process.kill(id, 0)
    return true
  } catch (error) {
    return error instanceof Error && 'code' in error && error.code === 'EPERM'
  }
}
