import { basename, dirname, join } from 'node:path'
import type { SaveKind } from '#common/applicationState/protocol'
import type { DocumentSnapshot, FileLocation } from '#common/applicationState/records'
import { mainEvents } from '../../events'
import { patientDisk } from '../../filesystem'
import { contentSha256, versionOf } from '../../filesystem/contentHash'
import { encodeMarkdown } from '../../filesystem/markdown'
import { requireForeign } from '../../filesystem/ownData'
import { requireOrdinary } from '../../filesystem/refusal'
import type { Silence } from '../../filesystem/silence'
import { getCurrentLanguage, t } from '../../i18n'
import { confirm } from '../../utils/confirm'
import type { WrittenDocument } from '../checkpoints/checkpointService'
import type { SaveCapture } from '../checkpoints/documentRegistry'
import { isNew } from '../checkpoints/openDocument'
import type { HostContext } from '../hostContext'
import type { ManagedWindow } from '../windows/managedWindow'
import { documentWrites } from './writeCoordinator'

/** Puts the text of a document on disk, and replaces nothing unasked that the text does not come from. */
export class DocumentFileWriter {
  constructor(private readonly host: HostContext) {}

  /** Null when the user cancels, and when the file on disk is not the one that could be saved automatically. */
  async write(
    window: ManagedWindow,
    { snapshot, markdown, baseline, changedAtMs }: SaveCapture,
    kind: SaveKind,
    silence: Silence,
  ): Promise<WrittenDocument | null> {
    const owner = window.nativeWindow.id
    const epoch = documentWrites.capture(owner, snapshot.id)
    if (epoch === null) throw new Error('Document is read-only')
    const bytes = encodeMarkdown(markdown, snapshot.saveFormat)

    const own = snapshot.resource.kind === 'file' ? snapshot.resource.location : null
    const isChosen = kind === 'save-as' || !own
    const path = isChosen ? await this.#choosePath(window, snapshot) : own.path
    if (!path) return null
    const isOwnFile = path === own?.path
    const openedFile = isOwnFile ? own.canonicalPath : undefined
    const mountPoint = isOwnFile && baseline?.exists ? baseline.mountPoint : undefined
    // A page can open any path by itself; only the user's choice in the dialog can be trusted.
    if (!isChosen) requireForeign(this.host.services.paths.userDataPath, own.canonicalPath)
    const disk = patientDisk(silence.begin)
    if (isChosen) {
      const status = await disk.readStatus(path).catch(() => null)
      if (status) requireOrdinary(status)
      const { key } = openedFile ? await disk.locate(path) : await disk.locateEntry(path)
      this.host.claimPath(snapshot.id, key)
    }
    const rawSha256 = contentSha256(bytes)
    let mayCreateFolder = false
    const write = async (known: string | null, mayOverwrite: boolean) => {
      const written = await documentWrites.write(
        owner,
        snapshot.id,
        epoch,
        async () => {
          // Announced before the write: on a slow disk the watcher sees the new text long before it is flushed.
          mainEvents.emit('window-saves-file', owner, path, rawSha256)
          const mayCreate = kind !== 'auto-save' || isNew(snapshot)
          let isWritten = false
          try {
            const result = await disk.writeDocument({
              path,
              openedFile,
              bytes,
              known,
              mountPoint,
              mayCreate,
              mayCreateFolder,
              mayOverwrite,
            })
            isWritten = result.status === 'written'
            return result
          } finally {
            mainEvents.emit('window-save-ended', owner, path, isWritten)
          }
        },
        silence,
      )
      if (!written) throw new Error('Document became read-only before the save completed')
      return written
    }

    // The dialog has asked about what is there already.
    const known = isChosen
      ? await disk.versionAt(path, openedFile)
      : baseline?.exists
        ? versionOf(baseline.rawSha256, own.key)
        : null
    let result = await write(known, false)
    while (result.status !== 'written') {
      if (result.status === 'gone') return null
      if (result.status === 'folder-gone') {
        // Nobody is asked in mid-sentence.
        if (kind === 'auto-save' || !(await askToCreateFolder(this.host, window, path))) return null
        mayCreateFolder = true
        result = await write(known, false)
        continue
      }
      if (result.status === 'other-version') {
        const { version } = result
        const mayReplace =
          kind === 'auto-save'
            ? showChange(window, await disk.locate(path))
            : askToReplace(this.host, window, path, await compareAges(path, changedAtMs))
        if (!(await mayReplace)) return null
        result = await write(version, false)
      } else {
        const isSafe = await this.host.service.beginOverwrite(window.id, snapshot.id)
        if (!isSafe) throw new Error(t('fileFailure.noSafetyCopy'))
        result = await write(result.known, true)
      }
    }
    const { location, mtimeMs, mountPoint: savedAt } = result
    return {
      snapshot: {
        ...snapshot,
        title: basename(path),
        resource: { kind: 'file', location, pendingCreation: false },
        content: {
          kind: 'disk',
          // The version of what was written; the file may have been changed by another program since.
          baseline: { exists: true, sizeBytes: bytes.length, mtimeMs, rawSha256, mountPoint: savedAt },
        },
      },
      markdown,
    }
  }

  #choosePath(window: ManagedWindow, { id, title, resource }: DocumentSnapshot): Promise<string | null> {
    const { desktop } = this.host.services
    const defaultPath =
      resource.kind === 'file' ? resource.location.path : join(desktop.folder('documents'), `${title}.md`)
    return window.askAbout(id, () => desktop.dialogs.showSave(window.dialogParent, { defaultPath }))
  }
}

/** Nobody is asked in mid-sentence: the page says that the file has changed. */
async function showChange(window: ManagedWindow, location: FileLocation): Promise<false> {
  window.editor.addToOpenedFiles(location)
  mainEvents.emit('watcher-report-file', window.nativeWindow, location.path)
  return false
}

/** Where another program has renamed the folder, there would be two, one with the old text and one with the new. */
function askToCreateFolder({ services }: HostContext, window: ManagedWindow, path: string): Promise<boolean> {
  return confirm(services.desktop.dialogs, window.dialogParent, {
    type: 'warning',
    message: t('session.folderGone', { folder: dirname(path) }),
    detail: t('session.folderGoneDetail', { name: basename(path) }),
    action: t('session.makeFolder'),
  })
}

/** Who has written the file is not known: it may have been this application, before its last start. */
async function compareAges(path: string, changedAtMs: number): Promise<string> {
  const file = await patientDisk()
    .readStatus(path)
    .catch(() => null)
  if (!file) return ''
  const inWords = (time: number) =>
    new Date(time).toLocaleString(getCurrentLanguage(), { dateStyle: 'medium', timeStyle: 'medium' })
  const key = file.mtimeMs > changedAtMs ? 'dialog.fileWrittenLater' : 'dialog.fileWrittenEarlier'
  return t(key, { written: inWords(file.mtimeMs), changed: inWords(changedAtMs) })
}

export function askToReplace(
  { services }: HostContext,
  window: ManagedWindow,
  path: string,
  detail = '',
): Promise<boolean> {
  return confirm(services.desktop.dialogs, window.dialogParent, {
    type: 'warning',
    message: t('dialog.fileExists', { filename: path }),
    detail,
    action: t('dialog.replace'),
  })
}
