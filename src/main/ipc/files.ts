/*
 * Lets pages read, write and move files through messages. Reading goes straight to the disk
 * service, while the `lv::fs` handlers that write or remove pass through `changing`, which first
 * checks each path against the application's own data folder. Moves are handed on to
 * `FileOperations`, which receives the sending page as well. Around most changes `failingInWords`
 * turns a failure into a text for the user.
 */
import type { Desktop, Messages, Page } from 'shell'
import type { NamedBytes } from '#common/bridge/pageGlobals'
import type { SidebarMove, SidebarMoveResult } from '#common/channels/project'
import type { FolderTraps } from '../diskProgram/folderWatch'
import { disk, patientDisk, unhurriedDisk } from '../filesystem'
import { decode } from '../filesystem/codec'
import { failingInWords } from '../filesystem/failureWords'
import { requireForeign } from '../filesystem/ownData'

/** How the file service moves what a page wants moved. */
export interface FileOperations {
  /** See `Watcher.trapsIn`. */
  trapsIn(folder: string): FolderTraps | null
  moveInProject(sender: Page, request: SidebarMove): Promise<SidebarMoveResult>
  /**
   * `write` does the actual move on the disk. The handler that passes it moves nothing itself, so
   * it is up to the implementation to call it.
   */
  move(sender: Page, source: string, destination: string, write: () => Promise<void>): Promise<void>
}

type Data = string | Uint8Array

/** The file operations of pages. Where the user sees a failure, it is put into plain words. */
export function registerFsHandlers(
  desktop: Pick<Desktop, 'messages' | 'folder'>,
  operations: FileOperations,
): void {
  const { messages } = desktop
  /** Runs `change`, which writes or removes what stands at the paths, unless that is the application's own. */
  const changing = async <Result>(
    paths: readonly string[],
    change: () => Promise<Result>,
  ): Promise<Result> => {
    // The canonical path is checked, so a link that leads into the data folder is recognised as
    // well. All paths are gone through before `change` runs: one refusal means that nothing has
    // been changed.
    for (const path of paths)
      requireForeign(desktop.folder('userData'), (await disk.locate(path)).canonicalPath)
    return change()
  }
  messages.handle('lv::fs::is-file', (_, path: string) => disk.isFile(path))
  messages.handle('lv::fs::is-directory', (_, path: string) => disk.isDirectory(path))
  messages.handle('lv::fs::is-executable', (_, path: string) => disk.isExecutableFile(path))
  // Pages ask whether a name is free.
  messages.handle('lv::fs::path-exists', (_, path: string) => disk.isTaken(path))
  messages.handle('lv::fs::stat', (_, path: string) => disk.readStatus(path))
  messages.handle('lv::fs::readdir', (_, path: string) => disk.readNames(path))
  messages.handle('lv::fs::read-file', async (_, path: string, encoding?: string) => {
    const bytes = await unhurriedDisk.readBytes(path)
    // Without an encoding the page gets the raw bytes, with one the decoded text.
    return encoding ? decode(Buffer.from(bytes), encoding) : bytes
  })
  messages.handle('lv::fs::write-file', (_, path: string, data: Data) =>
    failingInWords(changing([path], () => unhurriedDisk.replaceFile(path, data))),
  )
  messages.handle('lv::fs::output-file', (_, path: string, data: Data) =>
    failingInWords(changing([path], () => unhurriedDisk.writeFile(path, data))),
  )
  messages.handle('lv::fs::ensure-dir', async (_, path: string) => {
    // Awaited without a return, so the page learns that the folder is there but gets no value.
    await failingInWords(changing([path], () => disk.makeFolder(path)))
  })
  messages.handle('lv::fs::empty-dir', (_, path: string) => changing([path], () => disk.emptyFolder(path)))
  messages.handle('lv::fs::unlink', (_, path: string) => changing([path], () => disk.removeFile(path)))
  // Only the destination is checked, since copying leaves the source as it is.
  messages.handle('lv::fs::copy', (_, source: string, destination: string) =>
    failingInWords(changing([destination], () => patientDisk().copyWithoutReplacing(source, destination))),
  )
  // The source may be bytes with a name instead of a path, and the page names only a folder to put
  // them in, so that folder is what gets checked.
  messages.handle('lv::fs::copy-with-content-hash', (_, source: string | NamedBytes, folder: string) =>
    failingInWords(changing([folder], () => patientDisk().copyFileWithContentHash(source, folder))),
  )
  // Both ends are checked, because a move also removes the source. The disk's part is passed along
  // as a function and has not begun when `operations.move` is called.
  messages.handle('lv::fs::move', (sender, source: string, destination: string) =>
    failingInWords(
      changing([source, destination], () =>
        operations.move(sender, source, destination, () =>
          patientDisk().moveWithoutReplacing(source, destination),
        ),
      ),
    ),
  )
  messages.handle('lv::project-move-item', (sender, request: SidebarMove) =>
    operations.moveInProject(sender, request),
  )
}

export function registerPathHandlers(messages: Messages): void {
  messages.handle('lv::paths::is-image', (_, path: string) => disk.isImageFile(path))
  // Blocking, unlike its neighbour, which has to ask the disk and therefore answers later.
  messages.handleBlocking('lv::paths::is-same-sync', (_, a: string, b: string) => isSameName(a, b))
}

/** A page waits for the reply, so no disk is asked: where the system ignores letter case, its disks usually do. */
function isSameName(a: string, b: string): boolean {
  // `A.md` and `a.md` are the same on Windows and macOS but differ on Linux. An empty path equals
  // nothing, not even another empty one, so two unsaved documents are not taken for one file.
  return a !== '' && (a === b || (process.platform !== 'linux' && a.toLowerCase() === b.toLowerCase()))
}
