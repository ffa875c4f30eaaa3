import { readFile, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { SerialQueue } from 'primitives'
import type { SaveKind } from '#common/applicationState/protocol'
import type { DocumentSnapshot } from '#common/applicationState/records'
import { mainEvents } from '../../events'
import { contentSha256 } from '../../filesystem/contentHash'
import { errorCode } from '../../filesystem/errors'
import { exists, isTaken } from '../../filesystem/files'
import { encodeMarkdown } from '../../filesystem/markdown'
import { writtenPath } from '../../filesystem/replaceFile'
import { writeFile } from '../../filesystem/writeFile'
import { t } from '../../i18n'
import type { WrittenDocument } from '../checkpoints/checkpointService'
import type { SaveCapture } from '../checkpoints/documentRegistry'
import { isNew } from '../checkpoints/openDocument'
import type { HostContext } from '../hostContext'
import { createEntryLocation, createFileLocation } from '../records/identity'
import type { ManagedWindow } from '../windows/managedWindow'
import { documentWrites } from './writeCoordinator'

/** Puts the text of a document on disk, and replaces nothing unasked that the text does not come from. */
export class DocumentFileWriter {
  /** Two windows that save to one file do it one after the other, so that the second notices the first. */
  readonly #files = new Map<string, SerialQueue>()

  constructor(private readonly host: HostContext) {}

  /** Null when the user cancels, and when the file on disk is not the one that could be saved automatically. */
  async write(window: ManagedWindow, capture: SaveCapture, kind: SaveKind): Promise<WrittenDocument | null> {
    const { snapshot, markdown, baseline } = capture
    const owner = window.nativeWindow.id
    const epoch = documentWrites.capture(owner, snapshot.id)
    if (epoch === null) throw new Error('Document is read-only')
    const bytes = encodeMarkdown(markdown, snapshot.saveFormat)

    const own = snapshot.resource.kind === 'file' ? snapshot.resource.location : null
    const isChosen = kind === 'save-as' || !own
    const path = isChosen ? await this.#choosePath(window, snapshot) : own.path
    if (!path) return null
    const openedFile = path === own?.path ? own.canonicalPath : undefined
    const claimed = openedFile ? createFileLocation(path) : createEntryLocation(path)
    if (isChosen) this.host.claimPath(snapshot.id, claimed.key)
    const known = baseline?.exists && own ? versionOf(baseline.rawSha256, own.key) : null
    const beforeOverwrite = async () => {
      const isSafe = await this.host.service.beginOverwrite(window.id, snapshot.id)
      if (!isSafe) throw new Error(t('fileFailure.noSafetyCopy'))
    }
    const rawSha256 = contentSha256(bytes)
    const mayCreate = kind !== 'auto-save' || isNew(snapshot)
    let isGone = false
    const write = async () => {
      isGone = !mayCreate && !(await exists(path))
      if (isGone) return
      const isWritten = await documentWrites.write(owner, snapshot.id, epoch, async () => {
        // Announced before the write: on a slow disk the watcher sees the new text long before it is flushed.
        mainEvents.emit('window-saves-file', owner, path, rawSha256)
        await writeFile(path, bytes, { openedFile, beforeOverwrite })
        mainEvents.emit('window-file-saved', owner, path)
        return true
      })
      if (!isWritten) throw new Error('Document became read-only before the save completed')
    }
    // The dialog has asked about what is there already.
    const mayReplace = () =>
      kind === 'auto-save' ? showChange(window, path) : askToReplace(this.host, window, path)
    const version = () => versionAt(path, openedFile)
    const isDone = await this.#replace(path, isChosen ? await version() : known, version, write, mayReplace)
    if (!isDone || isGone) return null

    const { mtimeMs } = await stat(path)
    return {
      snapshot: {
        ...snapshot,
        title: basename(path),
        resource: { kind: 'file', location: createFileLocation(path), pendingCreation: false },
        content: {
          kind: 'disk',
          // The version of what was written; the file may have been changed by another program since.
          baseline: { exists: true, sizeBytes: bytes.length, mtimeMs, rawSha256 },
        },
      },
      markdown,
    }
  }

  #choosePath(window: ManagedWindow, { title, resource }: DocumentSnapshot): Promise<string | null> {
    const { desktop } = this.host.services
    const defaultPath =
      resource.kind === 'file' ? resource.location.path : join(desktop.folder('documents'), `${title}.md`)
    return desktop.dialogs.showSave(window.dialogParent, { defaultPath })
  }

  /** Writes when the path is free or holds the `known` version, or when what is there may be replaced. */
  async #replace(
    path: string,
    known: string | null,
    version: () => Promise<string | null>,
    write: () => Promise<void>,
    mayReplace: () => Promise<boolean>,
  ): Promise<boolean> {
    const { key } = createFileLocation(path)
    const queue = this.#files.get(key) ?? new SerialQueue()
    this.#files.set(key, queue)
    const other = await queue.run(async () => {
      const present = await version()
      if (present !== null && present !== known) return present
      await write()
      return null
    })
    if (other === null) return true
    return (await mayReplace()) && this.#replace(path, other, version, write, mayReplace)
  }
}

/** Nobody is asked in mid-sentence: the page says that the file has changed. */
async function showChange(window: ManagedWindow, path: string): Promise<false> {
  window.editor.addToOpenedFiles(path)
  mainEvents.emit('watcher-report-file', window.nativeWindow, path)
  return false
}

export async function askToReplace(
  { services }: HostContext,
  window: ManagedWindow,
  path: string,
): Promise<boolean> {
  const { button } = await services.desktop.dialogs.showMessage(window.dialogParent, {
    type: 'warning',
    message: t('dialog.fileExists', { filename: path }),
    buttons: [t('dialog.replace'), t('dialog.cancel')],
    defaultButton: 1,
    cancelButton: 1,
  })
  return button === 0
}

/** What identifies a version of a file: its bytes, and the target of its links. */
function versionOf(rawSha256: string, locationKey: string): string {
  return `${rawSha256} ${locationKey}`
}

/** Null when a document can be written there without losing anything. */
async function versionAt(path: string, openedFile?: string): Promise<string | null> {
  try {
    return versionOf(contentSha256(await readFile(path)), createFileLocation(path).key)
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error
    const isLink = await isTaken(await writtenPath(path, openedFile))
    return isLink ? versionOf('', createFileLocation(path).key) : null
  }
}
