/*
 * Derives a new application state from one window snapshot, or returns the given state when there
 * is nothing to change. A window without folders can only leave its layout; for another,
 * `rememberWindowContext` first decides whether it may write, then builds a template, places it in
 * the list and cuts the list to its limit. Parts that come out equal to their predecessors stay
 * the same objects, so a comparison by identity shows whether something changed. The results of
 * shortening string lists are cached across calls.
 */
import {
  type ApplicationState,
  type DocumentSnapshot,
  type DocumentViewState,
  type RecentFile,
  type RecentWorkspace,
  type SaveFormat,
  STATE_LIMITS,
  type WindowSnapshot,
  type WorkspaceDescriptor,
} from '#common/applicationState/records'
import { unchanged } from './unchanged'

type Limits = Readonly<Record<keyof typeof STATE_LIMITS, number>>

export interface RememberOptions {
  /** The last saved state of each open document, by its id. */
  readonly savedDocuments?: ReadonlyMap<string, DocumentSnapshot>
  readonly limits?: Partial<Limits>
}

/** Merges a window into the templates from which its workspace, or an empty window, can be opened again. */
export function rememberWindowContext(
  state: ApplicationState,
  window: WindowSnapshot,
  options: RememberOptions = {},
): ApplicationState {
  const isActive = state.session.activeWindowId === window.id
  const { workspace } = window
  // A background window without folders changes nothing, so the remembered empty layout is that of
  // an active window.
  if (!workspace || workspace.roots.length === 0) return isActive ? rememberLayout(state, window) : state

  const previous = state.recentWorkspaces.find((recent) => recent.workspace.id === workspace.id)
  const isOwn = previous?.sourceWindowId === window.id
  // A background window never takes a template over, and an old snapshot never replaces a newer one.
  if (previous && !isOwn && !isActive) return state
  // Equal times pass, so one snapshot may be merged twice; the second time yields an equal
  // template and so the same state.
  if (previous && isOwn && previous.updatedAtMs > window.updatedAtMs) return state

  const limits = completeLimits(options.limits)
  const template = createTemplate(window, workspace, previous, options.savedDocuments, limits)
  const recents = place(state.recentWorkspaces, previous, template, isActive)
  // The cut comes after placing. A new workspace from a background window is put last, so it drops
  // out at once when the list is already full.
  const recentWorkspaces = unchanged(state.recentWorkspaces, recents.slice(0, limits.recentWorkspaces))
  const lastActive = isActive ? workspace.id : state.lastActiveWorkspaceId
  const isListed = recentWorkspaces.some((recent) => recent.workspace.id === lastActive)
  // The last active workspace must be one of the list. If it was cut off or never set, the first
  // entry takes its place, and an empty list gives null.
  const lastActiveWorkspaceId = isListed ? lastActive : (recentWorkspaces[0]?.workspace.id ?? null)
  if (recentWorkspaces === state.recentWorkspaces && lastActiveWorkspaceId === state.lastActiveWorkspaceId) {
    return state
  }
  return { ...state, recentWorkspaces, lastActiveWorkspaceId }
}

function rememberLayout(state: ApplicationState, { updatedAtMs, layout }: WindowSnapshot): ApplicationState {
  // Compares the layout by identity, so a newer time alone does not make a new state.
  if (state.recentEmptyWindowLayout?.layout === layout) return state
  return { ...state, recentEmptyWindowLayout: { updatedAtMs, layout } }
}

/** An active window's template comes first; another one keeps its place, or comes last when it is new. */
function place(
  recents: readonly RecentWorkspace[],
  previous: RecentWorkspace | undefined,
  template: RecentWorkspace,
  isActive: boolean,
): readonly RecentWorkspace[] {
  // `previous` is the very object from the list, so comparing by identity removes just that entry,
  // and nothing when it is undefined.
  if (isActive) return [template, ...recents.filter((recent) => recent !== previous)]
  if (previous) return recents.map((recent) => (recent === previous ? template : recent))
  return [...recents, template]
}

function createTemplate(
  window: WindowSnapshot,
  workspace: WorkspaceDescriptor,
  previous: RecentWorkspace | undefined,
  savedDocuments: ReadonlyMap<string, DocumentSnapshot> | undefined,
  limits: Limits,
): RecentWorkspace {
  const files = ordinaryFiles(window, previous, savedDocuments, limits)
  const activeKey = activeFileKey(window)
  // The active document may have no entry, for example when it is untitled or its format is
  // unknown. The first file then stands in for it, and a template without files gets null.
  const active = files.find((file) => file.location.key === activeKey) ?? files[0]
  const rootIds = workspace.roots.map((root) => root.id)
  const roots = window.projectView.roots
    .filter((root) => rootIds.includes(root.rootId))
    .map(({ rootId, collapsedPaths }) => ({
      rootId,
      collapsedPaths: insidePaths(collapsedPaths, limits.collapsedPathsPerRoot),
    }))
  // The time is compared too, so a newer snapshot makes a new template even if all else is equal.
  // Its `projectView` and its file entries can still keep their identity.
  return unchanged(previous, {
    workspace,
    updatedAtMs: window.updatedAtMs,
    sourceWindowId: window.id,
    layout: window.layout,
    projectView: unchanged(previous?.projectView, { roots }),
    files,
    activeFileKey: active?.location.key ?? null,
  })
}

/** The saved files of a window in tab order, each in the format that it has on disk. */
function ordinaryFiles(
  window: WindowSnapshot,
  previous: RecentWorkspace | undefined,
  savedDocuments: ReadonlyMap<string, DocumentSnapshot> = new Map(),
  limits: Limits = STATE_LIMITS,
): readonly RecentFile[] {
  // The earlier entries serve twice: they supply a format that is not known otherwise, and they
  // are kept when the new entry equals them.
  const known = new Map(previous?.files.map((file) => [file.location.key, file]))
  const files = new Map<string, RecentFile>()
  for (const document of window.documents) {
    // `returnsReadOnly` wins where it is defined; `readOnly` only fills in for undefined.
    const { resource, returnsReadOnly: readOnly = document.readOnly } = document
    // The map is keyed by location, so of two documents with one file the first in tab order
    // counts.
    if (resource.kind !== 'file' || resource.pendingCreation || files.has(resource.location.key)) continue
    const { location } = resource
    const previousFile = known.get(location.key)
    // The format comes from the document or its last saved state, then from the earlier template.
    // Without any of them the file is skipped, since an entry needs a format.
    const saveFormat = savedFormat(document, savedDocuments.get(document.id)) ?? previousFile?.saveFormat
    if (!saveFormat) continue
    const view = limitedView(document.view, limits.collapsedOutlineKeysPerDocument)
    files.set(location.key, unchanged(previousFile, { location, readOnly, saveFormat, view }))
  }
  return withActiveFile([...files.values()], activeFileKey(window), limits.filesPerRecentWorkspace)
}

/** An unsaved change of the format is not remembered. */
function savedFormat(document: DocumentSnapshot, saved: DocumentSnapshot | undefined): SaveFormat | null {
  // Content of kind 'disk' has the format of the file. For other content the last saved state is
  // asked, but only if it was of the same file; after a change of location its format would
  // describe another one.
  if (document.content.kind === 'disk') return document.saveFormat
  if (saved?.content.kind !== 'disk' || saved.resource.kind !== 'file') return null
  const isSameFile =
    document.resource.kind === 'file' && document.resource.location.key === saved.resource.location.key
  return isSameFile ? saved.saveFormat : null
}

/** Cuts a list, but never its active file. */
function withActiveFile(files: readonly RecentFile[], activeKey: string | null, maximum: number) {
  // With 4 files, a maximum of 2 and the active one at index 3, the result is the first and the
  // fourth. An index of -1, for no active file, takes the plain cut. The maximum must be at least
  // 1, which `limit` sees to.
  const active = files.findIndex((file) => file.location.key === activeKey)
  if (active < maximum) return files.slice(0, maximum)
  return [...files.slice(0, maximum - 1), ...files.slice(active, active + 1)]
}

/**
 * Gives the key even when the file got no entry in the template, so callers must allow for a key
 * that is not found.
 */
function activeFileKey(window: WindowSnapshot): string | null {
  const active = window.documents.find((document) => document.id === window.activeDocumentId)
  return active?.resource.kind === 'file' ? active.resource.location.key : null
}

function limitedView(view: DocumentViewState | null, maximum: number): DocumentViewState | null {
  if (!view) return null
  const collapsedOutlineKeys = outlineKeys(view.collapsedOutlineKeys, maximum)
  return collapsedOutlineKeys === view.collapsedOutlineKeys ? view : { ...view, collapsedOutlineKeys }
}

/**
 * A set keeps the order of first appearance, so x, x, y, z with a maximum of 2 gives x, y.
 */
const outlineKeys = limited((keys) => [...new Set(keys)])

/** Paths that lead out of their root are dropped: they would collapse another root's folders. */
const insidePaths = limited((paths) =>
  [...new Set(paths)].filter(
    (path) => !/^(?:[a-z]:)?[/\\]/i.test(path) && !path.split(/[/\\]/).includes('..'),
  ),
)

/** Filters and shortens a list. The result is cached with the list, and is the list itself when nothing was removed. */
function limited(select: (items: readonly string[]) => readonly string[]) {
  // Keyed by the identity of the list, so a list must not be changed in place once it was passed
  // in. An entry goes away with its list.
  const results = new WeakMap<readonly string[], { maximum: number; items: readonly string[] }>()
  return (items: readonly string[], maximum: number): readonly string[] => {
    const known = results.get(items)
    // One result is kept for each list, so a call with another maximum computes anew and replaces
    // it.
    if (known?.maximum === maximum) return known.items
    const selected = select(items).slice(0, maximum)
    // Equal length means equal content here, because `select` only removes items and keeps their
    // order.
    const result = selected.length === items.length ? items : selected
    results.set(items, { maximum, items: result })
    return result
  }
}

function completeLimits(limits: Partial<Limits> = {}): Limits {
  return {
    recentWorkspaces: limit(limits.recentWorkspaces, STATE_LIMITS.recentWorkspaces),
    filesPerRecentWorkspace: limit(limits.filesPerRecentWorkspace, STATE_LIMITS.filesPerRecentWorkspace),
    collapsedPathsPerRoot: limit(limits.collapsedPathsPerRoot, STATE_LIMITS.collapsedPathsPerRoot),
    collapsedOutlineKeysPerDocument: limit(
      limits.collapsedOutlineKeysPerDocument,
      STATE_LIMITS.collapsedOutlineKeysPerDocument,
    ),
  }
}

/**
 * 2.9 becomes 2, and 0 or a negative number becomes 1. Undefined, NaN and infinity give the
 * fallback.
 */
function limit(value: number | undefined, fallback: number): number {
  return value !== undefined && Number.isFinite(value) ? Math.max(1, Math.floor(value)) : fallback
}
