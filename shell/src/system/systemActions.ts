import { spawn } from 'node:child_process'
import { lstat, mkdtemp, rmdir } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { System } from '../desktop'

/** A program that hands something over either fails within this time, in milliseconds, or has done its work. */
const TIMEOUT = 1500

/**
 * Hands files and addresses to the system. No list of recent documents is kept: Linux has none for an application to
 * fill, and elsewhere only native programs can reach it.
 */
export class SystemActions implements System {
  async openAddress(address: string): Promise<void> {
    await openWithDefault(address)
  }

  async openPath(path: string): Promise<void> {
    await lstat(path)
    await openWithDefault(resolve(path))
  }

  async showInFolder(path: string): Promise<void> {
    await lstat(path)
    const full = resolve(path)
    if (process.platform === 'darwin') return run('open', ['-R', full])
    // The explorer ends with 1 also when it has done what it was asked for.
    if (process.platform === 'win32') return run('explorer.exe', [`/select,${full}`]).catch(() => {})
    await run('dbus-send', showItems(full)).catch(() => openWithDefault(dirname(full)))
  }

  async moveToTrash(path: string): Promise<void> {
    // A missing file would otherwise be reported as moved.
    await lstat(path)
    const { default: trash } = await import('trash')
    await trash(path, { glob: false }).catch(async (error) => {
      // Of a full or read-only disk it says that a folder is missing. Making one beside the file fails for the true reason.
      await rmdir(await mkdtemp(join(dirname(path), '.trash-')))
      throw error
    })
  }

  addRecentDocument(): void {}

  clearRecentDocuments(): void {}

  beep(): void {
    process.stderr.write('\u0007')
  }
}

async function openWithDefault(target: string): Promise<void> {
  const { default: open } = await import('open')
  await outcomeOf(await open(target), target)
}

function run(program: string, parameters: readonly string[]): Promise<void> {
  return outcomeOf(spawn(program, parameters, { stdio: 'ignore' }), program)
}

function outcomeOf(child: ReturnType<typeof spawn>, subject: string): Promise<void> {
  return new Promise((resolve, reject) => {
    child.once('error', reject)
    child.once('exit', (code) => {
      if (code) reject(new Error(`The system could not open ${subject}`))
      else resolve()
    })
    setTimeout(resolve, TIMEOUT).unref()
  })
}

/** Linux file managers share one D-Bus call, which takes comma-separated lists. */
function showItems(path: string): string[] {
  const address = pathToFileURL(path).href.replaceAll(',', '%2C')
  return [
    '--session',
    '--print-reply',
    '--dest=org.freedesktop.FileManager1',
    '/org/freedesktop/FileManager1',
    'org.freedesktop.FileManager1.ShowItems',
    `array:string:${address}`,
    'string:',
  ]
}
