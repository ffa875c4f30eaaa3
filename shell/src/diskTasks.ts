import { readFile, stat } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { isEndlessFile } from '@quirelle/drawings'
import {
  completePath,
  createFolder,
  FolderReader,
  interpretPath,
  isFolder,
  readDetails,
  startAt,
} from './dialogs/folderReader'
import type { FolderPart, OpenedFolder } from './overlay/drawn'

export const LARGEST_DRAWING = 20_000_000

/** Whether a drawing would stop the window. For a large one that takes a second or two. */
type JudgeDrawing = (drawing: Uint8Array) => Promise<boolean>

/** One for each chooser that is open, by the name of its channel. */
const readers = new Map<string, FolderReader>()

/**
 * What dialogs and pages do with the user's disks. An application that must not wait for one can carry these out in another
 * process: see `DesktopOptions.diskTasks`.
 */
export const diskTasks = {
  async openFolder(chooser: string, path: string): Promise<OpenedFolder> {
    const reader = readers.get(chooser) ?? new FolderReader()
    readers.set(chooser, reader)
    return reader.open(path)
  },

  async nextPart(chooser: string): Promise<FolderPart> {
    return readers.get(chooser)?.next() ?? { entries: [], isLast: true }
  },

  async closeFolder(chooser: string): Promise<void> {
    await readers.get(chooser)?.close()
    readers.delete(chooser)
  },

  completePath,
  createFolder,
  interpretPath,
  isFolder,
  readDetails,
  startAt,

  /**
   * How many bytes a page gets for a file that its document names. 0 for what must not be shown: what is no file, and
   * drawings that would stop the window. Files of the system itself count as empty too, and some of them have no end.
   */
  async shownSize(address: string, isEndless: JudgeDrawing = judgeAtOnce): Promise<number> {
    try {
      const path = fileURLToPath(address)
      const stats = await stat(path)
      const { size } = stats
      if (!stats.isFile() || size === 0) return 0
      const isDrawing = /\.svgz?$/i.test(path)
      return isDrawing && (size > LARGEST_DRAWING || (await isEndless(await readFile(path)))) ? 0 : size
    } catch {
      return 0
    }
  },

  isEndless: judgeAtOnce,
}

async function judgeAtOnce(drawing: Uint8Array): Promise<boolean> {
  return isEndlessFile(drawing)
}

export type DiskTasks = typeof diskTasks

let current: DiskTasks = diskTasks

export function carryOutDiskTasksWith(tasks: DiskTasks): void {
  current = tasks
}

export function onDisk(): DiskTasks {
  return current
}
