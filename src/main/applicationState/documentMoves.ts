/*
 * Moves files and folders while the open documents of a window follow them, and records what
 * happened to an open file on disk. Renames and sidebar moves both end in `#move`. With no open
 * document at or below the source it just runs the disk operation; otherwise `#moveOpen` blocks
 * writes, begins a journal note, moves, and points each document to its new path. The note must
 * come before the move and the documents after it, so that the gap between the two is covered.
 * `#move` expects its caller to be inside `window.operations.run` already.
 */
import { copyFile, open, rename, rm } from 'node:fs/promises'
import path, { basename, dirname, resolve } from 'node:path'
import type { DocumentSnapshot, FileLocation } from '../../common/applicationState/records'
import { containsPath } from '../../common/filesystem/paths'
import type { FileRecord } from '../../common/filesystem/watchRecords'
import type { SidebarMove, SidebarMoveResult } from '../app/services'
import { errorCode } from '../filesystem/errors'
import { exists } from '../filesystem/files'
import { isSameFile } from '../filesystem/paths'
import { confirmAndMoveSidebarItem } from '../filesystem/sidebarMove'
import { temporaryName } from '../filesystem/temporary'
import { t } from '../i18n'
import { documentOnDisk } from './documentFiles'
import { askToReplace } from './documentFileWriting'
import { documentWrites } from './documentWrites'
import { createFileLocation } from './identity'
import type { ManagedWindow } from './managedWindow'
import type { MoveJournal } from './moveJournal'
import type { PageCheckpoints } from './pageCheckpoints'
import { movedPath, type ResourceMove } from './resourceMove'
import type { RunningSession } from './runningSession'
import { inWords, storageFailure } from './sessionFailure'

/** Lets open documents follow their files: moved from here, or changed by another program. */
export class DocumentMoves {
  constructor(
    private readonly session: RunningSession,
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
    const relocation = { source: createFileLocation(source), destination: createFileLocation(destination) }
    return window.operations.run(() => this.#move(window, relocation, move))
  }

  async #move(window: ManagedWindow, relocation: ResourceMove, move: () => Promise<void>): Promise<void> {
    // A function, because it is evaluated twice: awaiting the checkpoint leaves time for documents
    // to be opened, closed or relocated, and the second reading is the one acted on.
    const affected = () => affectedDocuments(this.session.snapshot(window.id).documents, relocation)
    if (affected().length === 0) {
      await move()
    } else {
      await this.checkpoints.request(window)
      await this.#moveOpen(window, affected(), relocation, move)
    }
    // Reached only when the move succeeded; an error leaves the recently used entries as they
    // were.
    this.session.services.menu.relocateRecentlyUsedDocuments({
      source: relocation.source.path,
      destination: relocation.destination.path,
    })
  }

  async #moveOpen(
    window: ManagedWindow,
    documents: readonly OpenFileDocument[],
    relocation: ResourceMove,
    move: () => Promise<void>,
  ): Promise<void> {
    const { service, services } = this.session
    const { nativeWindow } = window
    const ids = documents.map(({ id }) => id)
    const requireNoSave = () => {
      if (ids.some((id) => service.hasPendingSave(id))) throw new Error('Cannot move a document while saving')
    }
    // Checked before the barrier to fail early, and again inside it because a save can begin while
    // the barrier is being set up.
    requireNoSave()
    // A document opened through a link has two differing paths, and its deletion may be reported
    // under either, just as `observeFile` matches either.
    const oldPaths = documents.flatMap(({ location: { path: own, canonicalPath } }) => [own, canonicalPath])
    await documentWrites.withBlockedWrites(nativeWindow.id, ids, async () => {
      requireNoSave()
      // From here until the note is ended, the file may be in its new place while the stored
      // documents still name the old one.
      await this.journal.begin(window.id, relocation)
      let isNoteNeeded = false
      try {
        await services.windowManager.withIgnoredFileDeletions(nativeWindow, oldPaths, async () => {
          await move()
          for (const document of documents) {
            // One failure does not stop the loop. With three documents of which the second returns
            // false, the third is still relocated and the journal note stays.
            if (!(await this.#relocate(window, document, relocation))) isNoteNeeded = true
          }
        })
      } finally {
        // When `move` itself throws, the flag is still false, so the note is removed and the error
        // goes on to the caller.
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
    const { service } = this.session
    const { id, location } = document
    // `affectedDocuments` has let through only locations for which `movedPath` gave a path, so the
    // destination is merely a fallback that satisfies the type.
    const path = movedPath(location, relocation) ?? relocation.destination.path
    // A save that began meanwhile is refused by the barrier around this, and so soon over.
    while (service.hasPendingSave(id)) await service.settlePendingSaves([id])
    const result = await service.relocateDocument(window.id, id, createFileLocation(path), basename(path))
    // Editor and page are told before the result is looked at, since the file is at its new path
    // whether or not that could be stored.
    window.editor.changeOpenedFilePath(path, location.path)
    window.push('lv::state::document-relocated', service.getDocument(id), service.getState().revision)
    if (result.status === 'persisted') return true
    this.session.report(storageFailure(), window.id)
    return false
  }

  /** Gives a document's file another name or place. */
  async renameDocument(window: ManagedWindow, documentId: string, destination: string): Promise<void> {
    await this.#rename(window, documentId, destination, (target) =>
      askToReplace(this.session, window, target),
    )
  }

  async moveDocument(window: ManagedWindow, documentId: string): Promise<void> {
    const document = this.session.snapshot(window.id).documents.find(({ id }) => id === documentId)
    // An untitled document has no file to move, so nothing is asked.
    if (document?.resource.kind !== 'file') return
    const destination = await this.session.services.desktop.dialogs.showSave(window.nativeWindow, {
      buttonLabel: 'Move to',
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
    // The checkpoint comes first and the document is looked up in its answer, so the path used
    // below is not one from before the wait.
    const { documents } = await this.checkpoints.request(window)
    const resource = documents.find(({ id }) => id === documentId)?.resource
    if (resource?.kind !== 'file' || resource.pendingCreation || typeof destination !== 'string') return
    const source = resource.location.path
    // Makes the path absolute and removes detours: `/n/x/../a.md` becomes `/n/a.md`, and if that
    // is the source, there is nothing to do.
    const target = resolve(destination)
    if (source === target) return
    await inWords(`Unable to rename "${basename(source)}"`, async () => {
      try {
        const { key } = createFileLocation(target)
        // The target is claimed before the user is asked, and `finally` releases it on every way
        // out: success, refusal or error.
        this.session.claimPath(documentId, key)
        // The same file in other letters is nothing to replace.
        const isTaken = (await exists(target)) && !isSameFile(source, target)
        if (isTaken && !(await mayReplace(target))) return
        // The document being renamed is itself an open file at `source`, so it is relocated by the
        // same path as documents in a moved folder.
        await this.moveResource(window, source, target, async () => {
          // A file may have been opened there since.
          this.session.claimPath(documentId, key)
          await moveFile(source, target)
        })
        this.session.services.menu.addRecentlyUsedDocument(target)
      } finally {
        this.session.releasePath(documentId)
      }
    })
  }

  moveSidebarItem(window: ManagedWindow, request: SidebarMove): Promise<SidebarMoveResult> {
    return window.operations.run(async () => {
      // A function, so that `checkAvailable` sees the roots as they are when it is called and not
      // as they were when the request came in.
      const readyRoot = () =>
        window.editor.projectRoots.roots.find(
          ({ key, status }) => key === request.rootKey && status === 'ready',
        )
      const root = readyRoot()
      if (!root) return { status: 'failed', message: t('sideBar.move.invalidTarget') }
      return confirmAndMoveSidebarItem(this.session.services.desktop.dialogs, window.nativeWindow, request, {
        root: root.pathname,
        checkAvailable: (source, destination) => {
          if (!readyRoot()) throw new Error(t('sideBar.move.invalidTarget'))
          for (const { windowId, location } of this.session.openFiles()) {
            // Say `/p/a` moves to `/p/b`. An open `/p/a/n.md` is accepted in this window, where it
            // follows, but refused in another, where it would not. An open `/p/b/n.md` is refused
            // in whichever window it is.
            const lies = (folder: string) => containsPath(path, folder, location.canonicalPath)
            if (windowId !== window.id && lies(source)) throw new Error(t('sideBar.move.openElsewhere'))
            if (lies(destination)) throw new Error(t('sideBar.move.destinationOpen'))
          }
        },
        move: (_source, destination, write) => {
          const source = createFileLocation(request.source)
          // Calls `#move` and not `moveResource`, as this already runs inside
          // `window.operations.run`.
          return this.#move(window, { source, destination: createFileLocation(destination) }, write)
        },
      })
    })
  }

  /** Takes note of what another program did to an open file. */
  async observeFile(window: ManagedWindow, { type, change }: FileRecord): Promise<void> {
    const pathname = resolve(change.pathname)
    const { documents } = this.session.snapshot(window.id)
    // Both sides are resolved, so differences such as `.` segments do not hide a match. Changes to
    // files that are not open end here.
    const document = documents.find(
      ({ resource }) =>
        resource.kind === 'file' &&
        [resource.location.path, resource.location.canonicalPath].some((own) => resolve(own) === pathname),
    )
    if (!document) return
    const { service } = this.session
    const { id } = document
    // Null stands for a deleted file; other changes bring the new state together with its text.
    const result =
      type === 'unlink'
        ? await service.observeDisk(window.id, id, null)
        : await service.observeDisk(window.id, id, documentOnDisk(id, change.data), change.data.markdown)
    if (result.status === 'failed') this.session.report(storageFailure(), window.id)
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
  // An empty array drops the document, so this filters and narrows at once: what remains is known
  // to have a location, in the original order.
  return documents.flatMap(({ id, resource }) =>
    resource.kind === 'file' && movedPath(resource.location, relocation) !== null
      ? [{ id, location: resource.location }]
      : [],
  )
}

/** Renames a file, replacing its target. To another disk it is copied, flushed, and only then removed here. */
async function moveFile(source: string, target: string): Promise<void> {
  try {
    await rename(source, target)
  } catch (error) {
    // EXDEV means that source and target are on different file systems, where a rename is
    // impossible. Other errors, such as missing permission, would not be cured by copying.
    if (errorCode(error) !== 'EXDEV') throw error
    // The copy is made beside the target, so the final rename stays on one file system and a
    // half-written copy does not appear under the target's name.
    const temporary = temporaryName(dirname(target))
    try {
      await copyFile(source, temporary)
      // Opened for writing although nothing is written, because some platforms refuse to flush a
      // handle that is read-only.
      const file = await open(temporary, 'r+')
      await file.sync().finally(() => file.close())
      await rename(temporary, target)
    } catch (failure) {
      // With `force` a temporary file that was not created is no error, so the caller gets the
      // original failure.
      await rm(temporary, { force: true })
      throw failure
    }
    // Last, so that an interruption before this leaves two copies and not none.
    await rm(source)
  }
}
