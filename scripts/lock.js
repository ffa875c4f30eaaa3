import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

const folder = join(import.meta.dirname, '..', '.set-up')

/**
 * Runs `work` while no other start or test run installs or builds here.
 *
 * @param {() => Promise<void>} work
 */
export async function withLock(work) {
  while (!take()) await wait(100)
  try {
    await work()
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

function take() {
  try {
    mkdirSync(folder)
    writeFileSync(join(folder, 'pid'), String(process.pid))
    return true
  } catch (error) {
    if (/** @type {NodeJS.ErrnoException} */ (error).code !== 'EEXIST') throw error
    if (!holderIsAlive()) rmSync(folder, { recursive: true, force: true })
    return false
  }
}

function holderIsAlive() {
  try {
    const pid = Number(readFileSync(join(folder, 'pid'), 'utf8'))
    // Between making the folder and writing the file there is no number yet.
    if (pid > 0) process.kill(pid, 0)
    return true
  } catch (error) {
    const { code } = /** @type {NodeJS.ErrnoException} */ (error)
    return code === 'ENOENT' || code === 'EPERM'
  }
}
