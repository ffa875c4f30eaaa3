/*
 * Gathers the documents of a window before that window exists, and returns them with its snapshot,
 * their texts and the notices for the user. A request comes in as a startup plan, or as a folder,
 * files and texts. Files that are asked for or remembered with a workspace go through one reader,
 * which turns failures into notices, while a stored window is restored document by document.
 * Whatever yields a window ends in the same assembly step, which fills in defaults and, where
 * nothing could be opened, a blank document. Restoring then puts the stored identity back over
 * that result.
 */
import { basename } from 'node:path'
import type { OpenFileOptions, SessionNotification } from '#common/applicationState/protocol'
import type {
  ApplicationState,
  DocumentSnapshot,
  WindowLayout,
  WindowSnapshot,
  WorkspaceDescriptor,
} from '#common/applicationState/records'
import { locateAtOnce, withDisk } from '../../filesystem'
import { errorCode, isMissing } from '../../filesystem/errors'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import type { DocumentContent } from '../checkpoints/checkpointService'
import {
  blankDocument,
  isData,
  lossyNotice,
  openingFailure,
  type ReadDocument,
  readDocument,
} from '../documents/reading'
import { idAmong } from '../records/codec'
import { createStateId, createWorkspaceDescriptor } from '../records/identity'
import type { RecoveryRecord } from '../records/recoveryRecord'
import type { SessionServices } from '../services'
import type { RecoveryStore } from '../storage/stores'
import { type RestoredDocument, restoreDocument, type SilentDocument } from './documentRestoration'
import type { OptionsByPath } from './pathRequest'
import {
  buildWorkspacePlan,
  defaultLayout,
  type RestorePlan,
  type StartupPlan,
  type StartupTarget,
} from './startupPlan'

/** A window that is ready to join the session. */
export interface PreparedWindow {
  readonly snapshot: WindowSnapshot
  /**
   * One text for each document of the snapshot, in the same order and tied to it by `documentId`.
   */
  readonly contents: readonly DocumentContent[]
  /**
   * False unless a stored window is restored by a plan that asks for it: the bounds of any other
   * window are mere defaults.
   */
  readonly restoreGeometry: boolean
  /** For the list of recent documents. */
  readonly rememberPaths: readonly string[]
  /** Stored documents whose disks do not respond yet. */
  readonly silentDocuments?: readonly SilentDocument[]
  /** Files that were asked for, whose disks do not respond yet. */
  readonly lateFiles?: readonly LateFile[]
  /** What the user should know about its documents. */
  readonly notices: readonly SessionNotification[]
}

/**
 * Keeps the path as it was asked for together with its options, so that a later attempt can open
 * the file in the same way.
 */
export interface LateFile {
  readonly path: string
  readonly options: OpenFileOptions
}

interface OpenedFiles {
  readonly documents: readonly RestoredDocument[]
  readonly lateFiles: readonly LateFile[]
  readonly notices: readonly SessionNotification[]
  /** That others are not there. Shown only for files that the user asked for. */
  readonly missing: readonly SessionNotification[]
}

/** Turns plans into windows: reads their files and puts unsaved text back. */
export class WindowPreparation {
  /** `state` returns the session's state; before the session has started, the stored one. */
  constructor(
    private readonly preferences: SessionServices['preferences'],
    private readonly state: () => Promise<ApplicationState>,
    private readonly recovery: Pick<RecoveryStore, 'findFailure'>,
  ) {}

  /** A window for a folder, for files or for texts, and without any of them with a blank document. */
  async prepareNewWindow(
    root: string | null,
    files: readonly string[] = [],
    texts: readonly string[] = [],
    options: OptionsByPath = {},
    layout?: WindowLayout,
  ): Promise<PreparedWindow> {
    // With a root, the workspace plan supplies the layout, and `texts` and `layout` play no part.
    const workspace = createWorkspaceDescriptor(root === null ? [] : [await locateAtOnce(root)])
    if (workspace) return this.#prepareWorkspace(workspace, files, options)
    const { documents, notices, missing, lateFiles } = await this.#read(files, options)
    // The numbers go on after the files that could be read: two open files and two texts give
    // Untitled-3 and Untitled-4.
    const untitled = texts.map((markdown, index) =>
      this.#blank(`Untitled-${documents.length + index + 1}`, markdown),
    )
    // `layout` is left out when it is not given, because a key with the value undefined would
    // overwrite the default layout in `#window`.
    return this.#window([...documents, ...untitled], {
      ...(layout && { layout }),
      rememberPaths: files,
      lateFiles,
      notices: [...notices, ...missing],
    })
  }

  /** Null when nothing is left of the window. */
  async preparePlan(
    plan: StartupPlan,
    options: OptionsByPath,
    records: readonly RecoveryRecord[],
  ): Promise<PreparedWindow | null> {
    switch (plan.kind) {
      case 'explicit':
        return this.#prepareTargets(plan.targets, options)
      case 'empty':
        return this.prepareNewWindow(null, [], [], {}, plan.layout)
      case 'workspace':
        // The later key replaces the folder paths that `#prepareWorkspace` lists, so this kind of
        // start adds nothing to the recent documents.
        return { ...(await this.#prepareWorkspace(plan.workspace, [], {})), rememberPaths: [] }
      case 'restore':
        return this.#restore(plan, records)
    }
  }

  /**
   * All targets share one window: folder A, file b.md and folder C give a workspace of A and C in
   * which b.md is opened. Without a folder, the files get a window of their own.
   */
  #prepareTargets(targets: readonly StartupTarget[], options: OptionsByPath): Promise<PreparedWindow> {
    const files = targets.flatMap((target) => (target.kind === 'file' ? [target.pathname] : []))
    const folders = targets.flatMap((target) => (target.kind === 'folder' ? target.workspace.roots : []))
    const workspace = createWorkspaceDescriptor(folders.map(({ location }) => location))
    return workspace
      ? this.#prepareWorkspace(workspace, files, options)
      : this.prepareNewWindow(null, files, [], options)
  }

  /** A workspace with the files that it had last, and with those that are asked for. */
  async #prepareWorkspace(
    workspace: WorkspaceDescriptor,
    files: readonly string[],
    options: OptionsByPath,
  ): Promise<PreparedWindow> {
    const plan = buildWorkspacePlan(workspace, await this.state(), this.preferences.getAll())
    const locations = await Promise.all(files.map(locateAtOnce))
    // Keyed by location, so that a file is recognised when its path is written differently from
    // the remembered one. The map keeps the order of the request, which decides below which
    // document becomes active.
    const askedFor = new Map(locations.map(({ key }, index) => [key, options[files[index] ?? '']]))
    // What the request says about `readOnly` wins over what was remembered, even when it says
    // false; only an absent value falls back.
    const known = await this.#read(
      plan.files.map(({ location }) => location.path),
      Object.fromEntries(
        plan.files.map(({ location, readOnly }) => [
          location.path,
          { readOnly: askedFor.get(location.key)?.readOnly ?? readOnly },
        ]),
      ),
    )
    // Views are matched by key, not by position: files that fail or occur twice drop out of the
    // reading, so its result need not line up with the plan.
    const views = new Map(plan.files.map(({ location, view }) => [location.key, view]))
    const remembered = known.documents.map((restored) => ({
      ...restored,
      document: { ...restored.document, view: views.get(keyOf(restored)) ?? null },
    }))
    const rememberedKeys = new Set(remembered.map(keyOf))
    // A remembered file that could not be read is still among these if it was asked for. It is
    // tried again, and that is how its absence reaches the user.
    const others = files.filter((_, index) => !rememberedKeys.has(locations[index]?.key ?? ''))
    const asked = await this.#read(others, options)
    const documents = [...remembered, ...asked.documents]
    const openKeys = new Set(documents.map(keyOf))
    // The last file of the request that did open becomes active. When a, b and c are asked for and
    // c cannot be read, that is b; when none of them opened, it is the file that was active
    // before.
    const activeKey = [...askedFor.keys()].filter((key) => openKeys.has(key)).at(-1) ?? plan.activeFileKey
    // `known.missing` is left out on purpose of the notices: a remembered file that has gone is
    // passed over in silence, one that was asked for is not.
    return this.#window(documents, {
      workspace,
      layout: plan.layout,
      projectView: plan.projectView,
      activeDocumentId: documents.find((restored) => keyOf(restored) === activeKey)?.document.id ?? null,
      rememberPaths: [...workspace.roots.map(({ location }) => location.path), ...files],
      lateFiles: [...known.lateFiles, ...asked.lateFiles],
      notices: [...known.notices, ...asked.notices, ...asked.missing],
    })
  }

  /**
   * Unlike the other ways to a window, this one keeps the stored id and can end with null.
   */
  async #restore(plan: RestorePlan, records: readonly RecoveryRecord[]): Promise<PreparedWindow | null> {
    const { snapshot, restoreGeometry } = plan
    const findFailure = (documentId: string) => this.recovery.findFailure(snapshot.id, documentId)
    const restorations = await Promise.all(
      snapshot.documents.map((document) => restoreDocument(this.preferences, document, records, findFailure)),
    )
    const documents = restorations.flatMap(({ restored }) => restored ?? [])
    const notices = restorations.flatMap(({ notice }) => notice ?? [])
    // Notices alone keep the window alive, since they would be lost with it. It then opens with a
    // blank document.
    if (documents.length === 0 && !snapshot.workspace && notices.length === 0) return null
    const { workspace, layout, projectView } = snapshot
    // `restorations` has one entry for each stored document, in the same order, so the position
    // finds the active one even if its id has changed. Without a match the index is -1, and the
    // result is null.
    const active = snapshot.documents.findIndex(({ id }) => id === snapshot.activeDocumentId)
    const activeDocumentId = restorations[active]?.restored?.document.id ?? null
    const parts = { workspace, layout, projectView, activeDocumentId, rememberPaths: [], notices }
    const prepared = await this.#window(documents, parts)
    const { id, lastActivatedAtMs, geometry } = snapshot
    // `#window` has made a new id and default geometry, which the stored ones must replace:
    // failures of recovery are looked up by this id. `updatedAtMs` stays new.
    return {
      ...prepared,
      silentDocuments: restorations.flatMap(({ silent }) => silent ?? []),
      restoreGeometry,
      snapshot: { ...prepared.snapshot, id, lastActivatedAtMs, geometry },
    }
  }

  /** A document of a file that was asked for. No window is there yet in which to ask about data. */
  async #readText(path: string, options: OptionsByPath): Promise<ReadDocument> {
    const file = await readDocument(this.preferences, path, options[path])
    // Thrown rather than returned, so that `#read` handles it like any file that cannot be opened:
    // with a notice and without a document.
    if (isData(file.markdown)) throw new Error(t('dialog.holdsData', { name: basename(path) }))
    return file
  }

  /** The files that can be read, each once. */
  async #read(paths: readonly string[], options: OptionsByPath): Promise<OpenedFiles> {
    const failures: SessionNotification[] = []
    const missing: SessionNotification[] = []
    const lateFiles: LateFile[] = []
    // Each failure is caught for its own file, because a single rejection would otherwise make
    // `Promise.all` reject and lose the other documents.
    const read = await Promise.all(
      paths.map((path) =>
        this.#readText(path, options).catch((error) => {
          log.warn(`Cannot open "${path}"`, error)
          const notices = isMissing(error) ? missing : failures
          notices.push(openingFailure(basename(path), error))
          // Such a file gets its notice as well as its place in this list.
          if (errorCode(error) === 'ESILENT') lateFiles.push({ path, options: options[path] ?? {} })
          return null
        }),
      ),
    )
    const byKey = new Map<string, ReadDocument>()
    // Several paths can lead to one file, which shows only in the key of the document that was
    // read. The first path wins, together with its options; `Promise.all` keeps the order of
    // `paths` whichever reading ends first.
    for (const file of read) if (file && !byKey.has(keyOf(file))) byKey.set(keyOf(file), file)
    const files = [...byKey.values()]
    return {
      documents: files.map(({ document, markdown }) => ({
        document,
        content: { documentId: document.id, markdown },
      })),
      notices: [...files.flatMap((file) => (file.isLossy ? [lossyNotice(file.document)] : [])), ...failures],
      missing,
      lateFiles,
    }
  }

  #blank(title?: string, markdown = ''): RestoredDocument {
    const document = blankDocument(this.preferences, title, markdown)
    return { document, content: { documentId: document.id, markdown } }
  }

  /** A window always has a document to write in. */
  async #window(given: readonly RestoredDocument[], parts: WindowParts): Promise<PreparedWindow> {
    // What remains in `changes` is spread over the defaults in the snapshot, so a part that is not
    // known has to be absent. `workspace` is taken out because its descriptor is built anew from
    // its roots.
    const { rememberPaths, notices, lateFiles = [], activeDocumentId = null, workspace, ...changes } = parts
    const folders = workspace?.roots.map(({ location }) => withDisk(location)) ?? []
    // The blank document joins before the snapshot and the contents are made from this list, so
    // both include it.
    const all = given.length > 0 ? given : [this.#blank()]
    const documents = all.map(({ document }) => document)
    const now = Date.now()
    return {
      snapshot: {
        id: createStateId(),
        updatedAtMs: now,
        lastActivatedAtMs: now,
        workspace: createWorkspaceDescriptor(await Promise.all(folders)),
        layout: defaultLayout(this.preferences.getAll()),
        projectView: { roots: [] },
        geometry: {
          normalBounds: { x: 0, y: 0, width: 1200, height: 800 },
          maximized: false,
          displayId: null,
        },
        ...changes,
        documents,
        activeDocumentId: idAmong(documents, activeDocumentId),
      },
      contents: all.map(({ content }) => content),
      restoreGeometry: false,
      rememberPaths,
      lateFiles,
      notices,
    }
  }
}

/**
 * `rememberPaths` and `notices` have no default: each caller has to decide what is remembered and
 * what is told.
 */
type WindowParts = Pick<PreparedWindow, 'rememberPaths' | 'lateFiles' | 'notices'> &
  Partial<Pick<WindowSnapshot, 'workspace' | 'layout' | 'projectView' | 'activeDocumentId'>>

/**
 * Documents without a file go by their own id, so that they are not taken for one another when
 * duplicates are dropped.
 */
function keyOf({ document }: { readonly document: DocumentSnapshot }): string {
  return document.resource.kind === 'file' ? document.resource.location.key : document.id
}
