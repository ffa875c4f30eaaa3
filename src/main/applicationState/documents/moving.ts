/*
 * Carries out renames and moves so that open documents keep pointing at their files, and records
 * outside changes to those files. Requests are located on disk first, then `#move` either runs the
 * disk operation alone or, when documents of the window are affected, lets `#moveOpen` surround it
 * with a write barrier and a journal note. Each document is then relocated by where its file is
 * found after the move, which matters for links. Path claims, held from before the question of
 * replacing until the end, keep the target reserved for the renamed document.
 */
import path, { basename, resolve } from 'node:path'
import type { DocumentSnapshot, FileLocation } from '#common/applicationState/records'
import type { SidebarMove, SidebarMoveResult } from '#common/channels/project'
import { containsPath } from '#common/filesystem/paths'
import type { FileRecord } from '#common/filesystem/watchRecords'
import { disk } from '../../filesystem'
import { confirmAndMoveSidebarItem } from '../../filesystem/sidebarMove'
import { t } from '../../i18n'
import type { HostContext } from '../hostContext'
import { storageFailure, withFailureTitle } from '../sessionFailure'
import type { MoveJournal } from '../storage/moveJournal'
import type { ManagedWindow } from '../windows/managedWindow'
import type { PageCheckpoints } from '../windows/pageCheckpoints'
import { askToReplace } from './fileWriter'
import { documentOnDisk } from './reading'
import { movedPath, type ResourceMove } from './resourceMove'
import { documentWrites } from './writeCoordinator'

/** Lets open documents follow their files: moved from here, or changed by another program. */
export class DocumentMoves {
  constructor(
    private readonly host: HostContext,
    private readonly checkpoints: PageCheckpoints,
    private readonly journal: MoveJournal,
  ) {}

  /** Runs `move`, which moves a file or folder, while the open documents below `source` follow it. */
  moveResource(
    window: ManagedWindow,
    source: string,
    destination: string,
    move: () => Promise<void>,
  ): Promise<void> {
    // What a link leads to does not move with it.
    return window.operations.run(async () => {
      // For a link, the source is the place of the link itself and not of the file it leads to.
      // Both are located before the move, while the source is still there.
      const relocation = {
        source: await disk.locateEntry(source),
        destination: await disk.locate(destination),
      }
      // The checks sit inside the callback so that they run after the checkpoint and the barrier,
      // directly before the disk is touched. If one throws, nothing has been moved.
      await this.#move(window, relocation, () => {
        this.#requireNotOpenElsewhere(window, relocation)
        this.#requireNoDocumentAt(relocation)
        return move()
      })
    })
  }

  /** The document of another window would stay behind, and its next save would make a second copy. */
  #requireNotOpenElsewhere(window: ManagedWindow, relocation: ResourceMove): void {
    const isLeftBehind = ({ windowId, location }: { windowId: string; location: FileLocation }) =>
      windowId !== window.id && movedPath(location, relocation) !== null
    if (this.host.openFiles().some(isLeftBehind)) throw new Error(t('sideBar.move.openElsewhere'))
  }

  /** A document whose file is missing still owns its path: saving it would replace whatever was moved there. */
  #requireNoDocumentAt(relocation: ResourceMove): void {
    // With `/n/b.md` open but missing on disk, moving `/n/a.md` there is refused. The second
    // condition exempts documents that move themselves, such as the one whose name only changes in
    // letter case.
    const isInTheWay = ({ location }: { readonly location: FileLocation }) =>
      containsPath(path, relocation.destination.canonicalPath, location.canonicalPath) &&
      movedPath(location, relocation) === null
    if (this.host.openFiles().some(isInTheWay)) throw new Error(t('sideBar.move.destinationOpen'))
  }

  async #move(window: ManagedWindow, relocation: ResourceMove, move: () => Promise<void>): Promise<void> {
    // Evaluated once to see whether a checkpoint is needed and again after it, because the open
    // documents can change during the wait.
    const affected = () => affectedDocuments(this.host.snapshot(window.id).documents, relocation)
    if (affected().length === 0) {
      await move()
    } else {
      await this.checkpoints.request(window)
      await this.#moveOpen(window, affected(), relocation, move)
    }
    // Not reached when the move throws, so the menu keeps the old paths for files that stayed.
    this.host.services.menu.relocateRecentlyUsedDocuments(relocation)
  }

  async #moveOpen(
    window: ManagedWindow,
    documents: readonly OpenFileDocument[],
    relocation: ResourceMove,
    move: () => Promise<void>,
  ): Promise<void> {
    const { service, services } = this.host
    const { nativeWindow } = window
    const ids = documents.map(({ id }) => id)
    const requireNoSave = () => {
      if (ids.some((id) => service.hasPendingSave(id))) throw new Error('Cannot move a document while saving')
    }
    // Refuses early, without raising the barrier. The same check inside catches a save that began
    // while the barrier was going up.
    requireNoSave()
    const oldPaths = documents.flatMap(({ location: { path: own, canonicalPath } }) => [own, canonicalPath])
    await documentWrites.withBlockedWrites(nativeWindow.id, ids, async () => {
      requireNoSave()
      // Begun before the file moves, so a stop between the move and the storing of the documents
      // leaves a note of it.
      await this.journal.begin(window.id, relocation)
      let isNoteNeeded = false
      try {
        await services.windowManager.withIgnoredFileDeletions(nativeWindow, oldPaths, async () => {
          await move()
          for (const document of documents) {
            // The call comes before the flag is set, so every document gets its turn even after
            // one could not be stored.
            if (!(await this.#relocate(window, document, relocation))) isNoteNeeded = true
          }
        })
      } finally {
        // Kept only when a relocation was not stored. A `move` that throws leaves the flag false,
        // and the note goes.
        if (!isNoteNeeded) await this.journal.end(window.id)
      }
    })
  }

  /** The file has moved, so its document must follow, whatever else goes on. False when that could not be stored. */
  async #relocate(
    window: ManagedWindow,
    document: OpenFileDocument,
    relocation: ResourceMove,
  ): Promise<boolean> {
    const { service } = this.host
    const { id, location } = document
    const moved = movedPath(location, relocation) ?? relocation.destination.path
    // A link that was moved may lead elsewhere now, and saving through it would replace another file.
    const { canonicalPath } = location
    // True for a document opened through a link whose old file is still in place while the moved
    // path no longer leads to it. A relative link `/n/link.md` to `../t.md` means `/t.md`; moved
    // to `/n/sub/link.md` it means `/n/t.md`, so the document stays with `/t.md`. A real file that
    // moved has equal paths here and skips the disk checks.
    const isLinkAstray =
      location.path !== canonicalPath &&
      (await disk.exists(canonicalPath)) &&
      !(await disk.isSameFile(canonicalPath, moved))
    const path = isLinkAstray ? canonicalPath : moved
    // A save that began meanwhile is refused by the surrounding barrier, so it ends soon.
    while (service.hasPendingSave(id)) await service.settlePendingSaves([id])
    // Located only now, because the new canonical path can be read from disk only once the file
    // has arrived.
    const arrived = await disk.locate(path)
    const result = await service.relocateDocument(window.id, id, arrived, basename(path))
    // Done whatever the result says: the old path is out of date even if the new one could not be
    // stored.
    window.editor.changeOpenedFilePath(arrived, location.path)
    window.push('lv::state::document-relocated', service.getDocument(id), service.getState().revision)
    if (result.status === 'persisted') return true
    this.host.report(storageFailure(), window.id)
    return false
  }

  /** Gives a document's file another name or place. */
  async renameDocument(window: ManagedWindow, documentId: string, destination: string): Promise<void> {
    // The new name has not been through a save dialog, so an existing file must be asked about
    // here.
    await this.#rename(window, documentId, destination, (target) => askToReplace(this.host, window, target))
  }

  async moveDocument(window: ManagedWindow, documentId: string): Promise<void> {
    const document = this.host.snapshot(window.id).documents.find(({ id }) => id === documentId)
    if (document?.resource.kind !== 'file') return
    const destination = await this.host.services.desktop.dialogs.showSave(window.nativeWindow, {
      title: t('menu.file.moveTo'),
      buttonLabel: t('menu.file.moveTo'),
      defaultPath: document.resource.location.path,
    })
    // The dialog has asked about a file that is there already.
    if (destination) await this.#rename(window, documentId, destination, async () => true)
  }

  async #rename(
    window: ManagedWindow,
    documentId: string,
    destination: string,
    mayReplace: (target: string) => Promise<boolean>,
  ): Promise<void> {
    // Taken before the lookup, so that the source path comes from the state after the checkpoint.
    const { documents } = await this.checkpoints.request(window)
    const resource = documents.find(({ id }) => id === documentId)?.resource
    // A document with `pendingCreation` is left alone along with untitled ones. The `typeof` test
    // guards against a value that does not keep to its declared type.
    if (resource?.kind !== 'file' || resource.pendingCreation || typeof destination !== 'string') return
    const source = resource.location.path
    const target = resolve(destination)
    if (source === target) return
    await withFailureTitle(t('session.renameFailed', { name: basename(source) }), async () => {
      try {
        const { key } = await disk.locate(target)
        // Claimed before the user is asked and once more right before the move, with the same key.
        // `finally` releases it after a refusal or an error too.
        this.host.claimPath(documentId, key)
        // The same file in another letter case is not replaced.
        const mustReplace = (await disk.isTaken(target)) && !(await disk.isSamePath(source, target))
        // A link that replaced the file it leads to would leave no text at all.
        if (mustReplace && (await disk.isSameFile(source, target)))
          throw new Error(t('sideBar.move.conflict'))
        // Comes after the link check, so nobody is asked to approve a replacement that would then
        // be refused. For a mere change of letter case `mustReplace` is false and both are
        // skipped.
        if (mustReplace && !(await mayReplace(target))) return
        await this.moveResource(window, source, target, async () => {
          // A file may have been opened there since.
          this.host.claimPath(documentId, key)
          await disk.moveFile(source, target)
        })
        this.host.services.menu.addRecentlyUsedDocument(target)
      } finally {
        this.host.releasePath(documentId)
      }
    })
  }

  moveSidebarItem(window: ManagedWindow, request: SidebarMove): Promise<SidebarMoveResult> {
    return window.operations.run(async () => {
      const readyRoot = () =>
        window.editor.projectRoots.roots.find(
          ({ key, status }) => key === request.rootKey && status === 'ready',
        )
      const root = readyRoot()
      if (!root) return { status: 'failed', message: t('sideBar.move.invalidTarget') }
      const { dialogs } = this.host.services.desktop
      const moved = confirmAndMoveSidebarItem(dialogs, window.nativeWindow, request, {
        root: root.pathname,
        // Reads the roots and open files afresh at each call. A document below the source is
        // accepted in this window because it follows the move; one below the destination is
        // refused in any window.
        checkAvailable: (source, destination) => {
          if (!readyRoot()) throw new Error(t('sideBar.move.invalidTarget'))
          for (const { windowId, location } of this.host.openFiles()) {
            const lies = (folder: string) => containsPath(path, folder, location.canonicalPath)
            if (windowId !== window.id && lies(source)) throw new Error(t('sideBar.move.openElsewhere'))
            if (lies(destination)) throw new Error(t('sideBar.move.destinationOpen'))
          }
        },
        move: async (_source, destination, write) => {
          const source = await disk.locate(request.source)
          // Goes to `#move` directly, being inside `window.operations.run` already, and `write`
          // does the work on disk.
          await this.#move(window, { source, destination: await disk.locate(destination) }, write)
        },
      })
      // Set as soon as the promise exists and without awaiting it, so the window holds it while
      // the move is still being confirmed.
      window.asked = moved
      return moved
    })
  }

  /** Records what another program did to an open file. */
  async observeFile(window: ManagedWindow, { type, change }: FileRecord): Promise<void> {
    const pathname = resolve(change.pathname)
    const { documents } = this.host.snapshot(window.id)
    for (const { id, resource } of documents) {
      if (resource.kind !== 'file') continue
      const { location } = resource
      // The event may name the path the document was opened by or the file a link leads to, so
      // either counts.
      if (![location.path, location.canonicalPath].some((own) => resolve(own) === pathname)) continue
      const { service } = this.host
      const result =
        type === 'unlink'
          ? await service.observeDisk(window.id, id, null)
          : await service.observeDisk(
              window.id,
              id,
              documentOnDisk(id, change.data, location),
              change.data.markdown,
            )
      if (result.status === 'failed') this.host.report(storageFailure(), window.id)
      // Only the first matching document is told; the search ends there whether or not the change
      // could be stored.
      return
    }
  }
}

interface OpenFileDocument {
  readonly id: string
  readonly location: FileLocation
}

/** The open files at or below what is moved. */
function affectedDocuments(
  documents: readonly DocumentSnapshot[],
  relocation: ResourceMove,
): readonly OpenFileDocument[] {
  // Untitled documents and files outside the move give an empty array and vanish, so callers need
  // not check for a location again.
  return documents.flatMap(({ id, resource }) =>
    resource.kind === 'file' && movedPath(resource.location, relocation) !== null
      ? [{ id, location: resource.location }]
      : [],
  )
}
