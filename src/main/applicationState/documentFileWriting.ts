import { readFile, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { DocumentSnapshot } from '../../common/applicationState/records'
import { mainEvents } from '../events'
import { contentSha256 } from '../filesystem/contentHash'
import { errorCode } from '../filesystem/errors'
import { encodeMarkdown } from '../filesystem/markdown'
import { writeFile } from '../filesystem/writeFile'
import { t } from '../i18n'
import type { WrittenDocument } from './checkpointService'
import type { SaveCapture } from './documentRegistry'
import { documentWrites } from './documentWrites'
import { createFileLocation } from './identity'
import type { ManagedWindow } from './managedWindow'
import type { RunningSession } from './runningSession'
import { SerialQueue } from './serialQueue'

/** Puts the text of a document on disk, and asks before it replaces anything that the text does not come from. */
export class DocumentFileWriting {
  /** Two windows that save to one path do it one after the other, so that the second notices the first. */
  readonly #paths = new Map<string, SerialQueue>()

  constructor(private readonly session: RunningSession) {}

  /** Null when the user thought better of it. */
  async write(window: ManagedWindow, capture: SaveCapture, saveAs: boolean): Promise<WrittenDocument | null> {
    const { snapshot, markdown, baseline } = capture
    const owner = window.nativeWindow.id
    const epoch = documentWrites.capture(owner, snapshot.id)
    if (epoch === null) throw new Error('Document is read-only')
    const bytes = encodeMarkdown(markdown, snapshot.saveFormat)

    const own = snapshot.resource.kind === 'file' ? snapshot.resource.location : null
    const isChosen = saveAs || !own
    const path = isChosen ? await this.#choosePath(window, snapshot) : own.path
    if (!path) return null
    const location = createFileLocation(path)
    if (isChosen) this.session.claimPath(snapshot.id, location.key)
    const known = baseline?.exists && own ? versionOf(baseline.rawSha256, own.key) : null
    const write = async () => {
      const isWritten = await documentWrites.write(owner, snapshot.id, epoch, async () => {
        await writeFile(path, bytes, snapshot.id)
        return true
      })
      if (!isWritten) throw new Error('Document became read-only before the save completed')
    }
    // The dialog has asked about what is there already.
    if (!(await this.#replace(window, path, isChosen ? await versionAt(path) : known, write))) return null

    const rawSha256 = contentSha256(bytes)
    mainEvents.emit('window-file-saved', owner, path, rawSha256)
    const { mtimeMs } = await stat(path)
    return {
      snapshot: {
        ...snapshot,
        title: basename(path),
        resource: { kind: 'file', location, pendingCreation: false },
        content: {
          kind: 'disk',
          // Of what was written, not of what is there by now: that may be another program's.
          baseline: { exists: true, sizeBytes: bytes.length, mtimeMs, rawSha256 },
        },
      },
      markdown,
    }
  }

  #choosePath(window: ManagedWindow, { title, resource }: DocumentSnapshot): Promise<string | null> {
    const { desktop } = this.session.services
    const defaultPath =
      resource.kind === 'file' ? resource.location.path : join(desktop.folder('documents'), `${title}.md`)
    return desktop.dialogs.showSave(window.nativeWindow, { defaultPath })
  }

  /** Writes when the path is free or holds the `known` version, else asks. False when the answer is no. */
  async #replace(
    window: ManagedWindow,
    path: string,
    known: string | null,
    write: () => Promise<void>,
  ): Promise<boolean> {
    const queue = this.#paths.get(path) ?? new SerialQueue()
    this.#paths.set(path, queue)
    const other = await queue.run(async () => {
      const present = await versionAt(path)
      if (present !== null && present !== known) return present
      await write()
      return null
    })
    if (other === null) return true
    return (await askToReplace(this.session, window, path)) && this.#replace(window, path, other, write)
  }
}

export async function askToReplace(
  { services }: RunningSession,
  window: ManagedWindow,
  path: string,
): Promise<boolean> {
  const { button } = await services.desktop.dialogs.showMessage(window.nativeWindow, {
    type: 'warning',
    message: t('dialog.fileExists', { filename: path }),
    buttons: [t('dialog.replace'), t('dialog.cancel')],
    defaultButton: 1,
    cancelButton: 1,
  })
  return button === 0
}

/** What tells one version of a file from another: its bytes, and where links lead to. */
function versionOf(rawSha256: string, locationKey: string): string {
  return `${rawSha256} ${locationKey}`
}

async function versionAt(path: string): Promise<string | null> {
  try {
    return versionOf(contentSha256(await readFile(path)), createFileLocation(path).key)
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return null
    throw error
  }
}
