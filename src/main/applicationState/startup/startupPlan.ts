import { createDefaultLayout, type LayoutPreferences } from '#common/applicationState/defaults'
import type {
  ApplicationState,
  DocumentSnapshot,
  ProjectViewState,
  RecentFile,
  WindowLayout,
  WindowSnapshot,
  WorkspaceDescriptor,
} from '#common/applicationState/records'
import type { RecoveryPreferences } from '#common/types/preferences'
import { idAmong } from '../records/codec'
import type { RecoveryRecord } from '../records/recoveryRecord'
import { getActiveSessionWindow } from '../records/sessionTransitions'

export type PlanPreferences = RecoveryPreferences &
  LayoutPreferences & { readonly openFilesInNewWindow: boolean }

export type StartupTarget =
  | { readonly kind: 'file'; readonly pathname: string; readonly readOnly: boolean }
  | { readonly kind: 'folder'; readonly workspace: WorkspaceDescriptor }

export interface WorkspacePlan {
  readonly kind: 'workspace'
  readonly workspace: WorkspaceDescriptor
  readonly files: readonly RecentFile[]
  readonly activeFileKey: string | null
  readonly layout: WindowLayout
  readonly projectView: ProjectViewState
}

export interface RestorePlan {
  readonly kind: 'restore'
  readonly snapshot: WindowSnapshot
  readonly restoreGeometry: boolean
}

/** What one window of a start opens with. */
export type StartupPlan =
  | { readonly kind: 'explicit'; readonly targets: readonly StartupTarget[] }
  | { readonly kind: 'empty'; readonly layout: WindowLayout }
  | WorkspacePlan
  | RestorePlan

export interface StartupInput {
  readonly state: ApplicationState
  readonly preferences: PlanPreferences
  /** The folder of the start-up action `folder`, when it can be used. */
  readonly configuredWorkspace: WorkspaceDescriptor | null
  /** What the application was asked to open; it wins over every start-up action. */
  readonly request?: {
    readonly kind: 'explicit'
    readonly targets: readonly StartupTarget[]
    readonly forceNewWindow?: boolean
  }
  readonly recoveryRecords?: ReadonlyMap<string, readonly RecoveryRecord[]>
}

/** The windows to open, in order; at least one. */
export function buildStartupPlan(input: StartupInput): readonly StartupPlan[] {
  const { state, preferences, request } = input
  if (request && request.targets.length > 0) {
    const { targets } = request
    const isGrouped = request.forceNewWindow || !preferences.openFilesInNewWindow
    return isGrouped
      ? [{ kind: 'explicit', targets }]
      : targets.map((target) => ({ kind: 'explicit', targets: [target] }))
  }
  const plans = request ? [] : plansOfAction(input)
  return plans.length > 0 ? plans : [{ kind: 'empty', layout: emptyWindowLayout(state, preferences) }]
}

function plansOfAction(input: StartupInput): readonly StartupPlan[] {
  const { state, preferences, configuredWorkspace } = input
  switch (preferences.startUpAction) {
    case 'blank':
      return []
    case 'folder':
      return configuredWorkspace ? [buildWorkspacePlan(configuredWorkspace, state, preferences)] : []
    case 'openLastFolder': {
      const recents = state.recentWorkspaces
      const last = recents.find((recent) => recent.workspace.id === state.lastActiveWorkspaceId) ?? recents[0]
      return last ? [buildWorkspacePlan(last.workspace, state, preferences)] : []
    }
    default:
      return restorePlans(input)
  }
}

function restorePlans({ state, preferences, recoveryRecords }: StartupInput): readonly RestorePlan[] {
  const { windows, lastWindow, activeWindowId } = state.session
  const stored = windows.length === 0 && lastWindow ? [lastWindow] : windows
  const active = getActiveSessionWindow(stored, activeWindowId)
  const candidates = preferences.startUpAction === 'restoreLastWindow' && active ? [active] : stored
  return candidates
    .map((window) => {
      const records = (recoveryRecords?.get(window.id) ?? []).filter((record) => isRelevant(record, state))
      return asPreferred(mergeRecovery(window, records), preferences)
    })
    .filter((window) => window.workspace || window.documents.length > 0)
    .map((snapshot) => ({ kind: 'restore', snapshot, restoreGeometry: preferences.restoreLayoutState }))
}

/**
 * An end marker is newer than what the application state knows, unless it is older than the state: then it was about to
 * be deleted when the application was killed, and its document may be open again.
 */
function isRelevant(record: RecoveryRecord, state: ApplicationState): boolean {
  return record.status === 'dirty' || record.updatedAtMs > state.updatedAtMs
}

function asPreferred(window: WindowSnapshot, preferences: PlanPreferences): WindowSnapshot {
  const documents = window.documents
    .filter((document) => preferences.restoreEditors || document.content.kind === 'recovery')
    .map((document) => (preferences.restoreViewState ? document : { ...document, view: null }))
  return {
    ...window,
    ...(!preferences.restoreLayoutState && {
      layout: defaultLayout(preferences),
      projectView: { roots: [] },
    }),
    documents,
    activeDocumentId: idAmong(documents, window.activeDocumentId),
  }
}

/** A window as it was when the application ended: its stored state, and what only its recovery records know. */
export function mergeRecovery(window: WindowSnapshot, records: readonly RecoveryRecord[]): WindowSnapshot {
  const documents = new Map(window.documents.map((document) => [document.id, document]))
  for (const record of records) {
    const held = documents.get(record.documentId)
    if (record.ownerWindowId !== window.id || isOutdated(record, held)) continue
    if (record.status === 'discarded') documents.delete(record.documentId)
    else documents.set(record.documentId, withNewerView(record, held, window))
  }
  const merged = [...documents.values()]
  return { ...window, documents: merged, activeDocumentId: idAmong(merged, window.activeDocumentId) }
}

function isOutdated(record: RecoveryRecord, held: DocumentSnapshot | undefined): boolean {
  // A closed tab does not come back because its last save is still noted.
  if (!held) return record.status === 'saved'
  return held.content.kind === 'recovery' && held.content.contentRevision > record.contentRevision
}

/** A change of the view alone does not write the record again, so the window's state may have the newer view. */
function withNewerView(
  record: Exclude<RecoveryRecord, { status: 'discarded' }>,
  held: DocumentSnapshot | undefined,
  window: WindowSnapshot,
): DocumentSnapshot {
  const isSameText =
    record.status === 'dirty' &&
    held?.content.kind === 'recovery' &&
    held.content.contentRevision === record.contentRevision
  return isSameText && record.updatedAtMs <= window.updatedAtMs
    ? { ...record.document, view: held.view, readOnly: held.readOnly }
    : record.document
}

export function buildWorkspacePlan(
  workspace: WorkspaceDescriptor,
  state: ApplicationState,
  preferences: PlanPreferences,
): WorkspacePlan {
  const recent = state.recentWorkspaces.find((candidate) => candidate.workspace.id === workspace.id)
  const files = (preferences.restoreEditors && recent?.files) || []
  const active = files.find((file) => file.location.key === recent?.activeFileKey) ?? files[0]
  const restored = preferences.restoreLayoutState ? recent : undefined
  return {
    kind: 'workspace',
    // What is stored tells whether a folder needs its disk.
    workspace: recent?.workspace ?? workspace,
    files: preferences.restoreViewState ? files : files.map((file) => ({ ...file, view: null })),
    activeFileKey: active?.location.key ?? null,
    layout: restored?.layout ?? withSideBar(defaultLayout(preferences)),
    projectView: restored?.projectView ?? { roots: [] },
  }
}

/** Whoever opens a folder wants to see what is in it. */
function withSideBar(layout: WindowLayout): WindowLayout {
  return { ...layout, sidebar: { ...layout.sidebar, visible: true } }
}

function emptyWindowLayout(state: ApplicationState, preferences: PlanPreferences): WindowLayout {
  const remembered = preferences.restoreLayoutState ? state.recentEmptyWindowLayout : null
  return remembered?.layout ?? defaultLayout(preferences)
}

export function defaultLayout({ tocPosition, sourceCodeModeEnabled }: LayoutPreferences): WindowLayout {
  return createDefaultLayout({ tocPosition, sourceCodeModeEnabled })
}
