import { mkdir, readdir, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { Messages } from 'shell'
import type { FileStatus } from '../../common/bridge/pageGlobals'
import type { FileOperations, SidebarMove } from '../app/services'
import { decode } from '../filesystem/codec'
import { copyFileWithContentHash } from '../filesystem/contentHash'
import { errorCode } from '../filesystem/errors'
import { exists, isDirectory, isExecutableFile, isFile, isImageFile } from '../filesystem/files'
import { isSamePathSync } from '../filesystem/paths'
import { replaceFile } from '../filesystem/replaceFile'
import { copyWithoutReplacing, moveWithoutReplacing } from '../filesystem/transfer'
import { writeFile } from '../filesystem/writeFile'
import { t } from '../i18n'

type Data = string | Uint8Array

/** The file operations of pages. A failure reaches the page as the system's message. */
export function registerFsHandlers(messages: Messages, operations: FileOperations): void {
  messages.handle('lv::fs::is-file', (_, path: string) => isFile(path))
  messages.handle('lv::fs::is-directory', (_, path: string) => isDirectory(path))
  messages.handle('lv::fs::is-executable', (_, path: string) => isExecutableFile(path))
  messages.handle('lv::fs::path-exists', (_, path: string) => exists(path))
  messages.handle('lv::fs::stat', (_, path: string) => readStatus(path))
  messages.handle('lv::fs::readdir', (_, path: string) => readdir(path))
  messages.handle('lv::fs::read-file', async (_, path: string, encoding?: string) => {
    const bytes = await readFile(path)
    return encoding ? decode(bytes, encoding) : bytes
  })
  messages.handle('lv::fs::write-file', (_, path: string, data: Data) => replaceFile(path, data))
  messages.handle('lv::fs::output-file', (_, path: string, data: Data) => writeFile(path, data))
  messages.handle('lv::fs::ensure-dir', async (_, path: string) => {
    await mkdir(path, { recursive: true })
  })
  messages.handle('lv::fs::empty-dir', (_, path: string) => emptyFolder(path))
  messages.handle('lv::fs::unlink', (_, path: string) => rm(path))
  messages.handle('lv::fs::copy', (_, source: string, destination: string) =>
    explainConflict(copyWithoutReplacing(source, destination)),
  )
  messages.handle('lv::fs::copy-with-content-hash', (_, source: string, folder: string) =>
    copyFileWithContentHash(source, folder),
  )
  messages.handle('lv::fs::move', (sender, source: string, destination: string) =>
    explainConflict(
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

/** Nothing is ever replaced by moving or copying. Why it was refused is said in the user's language. */
async function explainConflict(transfer: Promise<void>): Promise<void> {
  try {
    await transfer
  } catch (error) {
    throw errorCode(error) === 'EEXIST' ? new Error(t('sideBar.move.conflict')) : error
  }
}
