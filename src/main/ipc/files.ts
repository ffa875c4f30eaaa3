import { mkdir, readdir, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { Messages, Page } from 'shell'
import type { FileStatus, NamedBytes } from '#common/bridge/pageGlobals'
import type { SidebarMove, SidebarMoveResult } from '#common/channels/project'
import { decode } from '../filesystem/codec'
import { copyFileWithContentHash } from '../filesystem/contentHash'
import { failingInWords } from '../filesystem/failureWords'
import { isDirectory, isExecutableFile, isFile, isImageFile, isTaken } from '../filesystem/files'
import type { FolderTraps } from '../filesystem/folderWatch'
import { isSamePathSync } from '../filesystem/paths'
import { replaceFile } from '../filesystem/replaceFile'
import { copyWithoutReplacing, moveWithoutReplacing } from '../filesystem/transfer'
import { writeFile } from '../filesystem/writeFile'

/** How the file service moves what a page wants moved. */
export interface FileOperations {
  /** See `Watcher.trapsIn`. */
  trapsIn(folder: string): FolderTraps | null
  moveInProject(sender: Page, request: SidebarMove): Promise<SidebarMoveResult>
  move(sender: Page, source: string, destination: string, write: () => Promise<void>): Promise<void>
}

type Data = string | Uint8Array

/** The file operations of pages. Where the user sees a failure, it is put into plain words. */
export function registerFsHandlers(messages: Messages, operations: FileOperations): void {
  messages.handle('lv::fs::is-file', (_, path: string) => isFile(path))
  messages.handle('lv::fs::is-directory', (_, path: string) => isDirectory(path))
  messages.handle('lv::fs::is-executable', (_, path: string) => isExecutableFile(path))
  messages.handle('lv::fs::path-exists', (_, path: string) => isTaken(path))
  messages.handle('lv::fs::stat', (_, path: string) => readStatus(path))
  messages.handle('lv::fs::readdir', (_, path: string) => readdir(path))
  messages.handle('lv::fs::read-file', async (_, path: string, encoding?: string) => {
    const bytes = await readFile(path)
    return encoding ? decode(bytes, encoding) : bytes
  })
  messages.handle('lv::fs::write-file', (_, path: string, data: Data) =>
    failingInWords(replaceFile(path, data)),
  )
  messages.handle('lv::fs::output-file', (_, path: string, data: Data) =>
    failingInWords(writeFile(path, data)),
  )
  messages.handle('lv::fs::ensure-dir', async (_, path: string) => {
    await failingInWords(mkdir(path, { recursive: true }))
  })
  messages.handle('lv::fs::empty-dir', (_, path: string) => emptyFolder(path))
  messages.handle('lv::fs::unlink', (_, path: string) => rm(path))
  messages.handle('lv::fs::copy', (_, source: string, destination: string) =>
    failingInWords(copyWithoutReplacing(source, destination)),
  )
  messages.handle('lv::fs::copy-with-content-hash', (_, source: string | NamedBytes, folder: string) =>
    failingInWords(copyFileWithContentHash(source, folder)),
  )
  messages.handle('lv::fs::move', (sender, source: string, destination: string) =>
    failingInWords(
      operations.move(sender, source, destination, () => moveWithoutReplacing(source, destination)),
    ),
  )
  messages.handle('lv::project-move-item', (sender, request: SidebarMove) =>
    operations.moveInProject(sender, request),
  )
}

export function registerPathHandlers(messages: Messages): void {
  messages.handle('lv::paths::is-image', (_, path: string) => isImageFile(path))
  messages.handleBlocking('lv::paths::is-same-sync', (_, a: string, b: string) => isSamePathSync(a, b, true))
}

async function readStatus(path: string): Promise<FileStatus> {
  const stats = await stat(path)
  const { size, birthtimeMs, mtimeMs, ctimeMs } = stats
  return {
    size,
    birthtimeMs,
    mtimeMs,
    ctimeMs,
    isFile: stats.isFile(),
    isDirectory: stats.isDirectory(),
    isSymbolicLink: stats.isSymbolicLink(),
  }
}

async function emptyFolder(path: string): Promise<void> {
  await mkdir(path, { recursive: true })
  for (const name of await readdir(path)) await rm(join(path, name), { recursive: true })
}
