/*
 * Turns unknown values into typed records by reading the known members one by one and building a
 * new object from them. Control runs from the state down to windows, documents, resources and
 * locations, and a parser for a whole takes what the parsers for its parts return. A part answers
 * a fault with a default or with null, and the whole decides whether null is tolerable, drops the
 * item or spoils the whole too. Lists lose their faulty and repeated items first, and the active
 * ids are chosen afterwards from what is left. Each remembering parser keeps a memory of its own,
 * so a record is recognized just by the parser that made or accepted it.
 */
import { isAbsolute } from 'node:path'
import { createDefaultLayout } from '#common/applicationState/defaults'
import type {
  ApplicationState,
  BlockPlace,
  DiskBaseline,
  DocumentContentState,
  DocumentResource,
  DocumentSnapshot,
  DocumentViewState,
  FileLocation,
  KivoSelection,
  ProjectViewState,
  RecentFile,
  RecentWorkspace,
  SaveFormat,
  SourceSelection,
  TextPlace,
  WindowGeometry,
  WindowLayout,
  WindowSnapshot,
  WorkspaceDescriptor,
} from '#common/applicationState/records'
import { contentSha256 } from '../../filesystem/contentHash'
import { workspaceId } from './identity'
import {
  blockPath,
  endpoint,
  finite,
  hash,
  nonnegative,
  object,
  oneOf,
  relativePaths,
  sourcePosition,
  strings,
  tablePosition,
  validIdentity,
  wholeNumber,
} from './values'

/**
 * The gate for everything that is stored: what comes from a file or from a page becomes a well-formed record here, or
 * nothing. A fault is mended where it stands (a default, an item left out, a view forgotten), so that the rest of a
 * session survives it; only what carries identity or text makes a whole file unusable.
 */

/** A file of another version of the application. It is never touched. */
export class UnsupportedStateVersion extends Error {}

/**
 * A validator is called like a function and carries a method besides. The caller of accept answers
 * for the record, because nothing is checked there.
 */
interface Validator<Made> {
  (value: unknown): Made
  /** Takes a record as valid that was made of valid parts. */
  accept(record: Made): Made
}

/**
 * Remembers the records that a validator made. Such a record comes back as it is: a state of which one part changed
 * costs the checking of that part, and everything kept with the other parts stays valid.
 */
export function remembering<Made extends object | null>(validate: (value: unknown) => Made): Validator<Made> {
  // Records are found by object identity and held weakly, so remembering one does not keep it in
  // memory. A record must not be changed after it was made: it would still pass unchecked.
  const made = new WeakMap<object, Made>()
  // Null cannot be a key of a WeakMap, and a refusal is not remembered: the same bad value is
  // checked again next time.
  const accept = (record: Made) => {
    if (record !== null) made.set(record, record)
    return record
  }
  // The record that was made is remembered, not the raw value it came from. A spread copy of a
  // record is a new object and is checked again, but its untouched members are found at once by
  // their own validators.
  return Object.assign((value: unknown) => (object(value) && made.get(value)) || accept(validate(value)), {
    accept,
  })
}

/**
 * The common first step for a state and for a recovery record.
 */
export function version(value: unknown): Readonly<Record<string, unknown>> {
  if (!object(value)) throw new Error('Invalid state object')
  // A separate error class lets a caller tell a foreign version from a damaged file. A missing
  // version or the string '1' ends here too, as the comparison is strict.
  if (value.schemaVersion !== 1) throw new UnsupportedStateVersion('Unsupported state version')
  return value
}

export const location = remembering((value): FileLocation | null => {
  if (!object(value)) return null
  const { path, canonicalPath, key } = value
  if (typeof path !== 'string' || typeof canonicalPath !== 'string' || !hash(key)) return null
  // The key must be the hash of the canonical path, so a location cannot pass under the key of
  // another file. The plain path may differ from the canonical one. What counts as absolute
  // depends on the platform: 'C:\a' is absolute on Windows and not on Linux.
  if (!isAbsolute(path) || !isAbsolute(canonicalPath) || key !== contentSha256(canonicalPath)) return null
  return { path, canonicalPath, key }
})

/** The id covers all roots, so one bad root makes the whole workspace unusable. */
const workspace = remembering((value): WorkspaceDescriptor | null => {
  if (!object(value) || !Array.isArray(value.roots)) return null
  // Keyed by location, which reveals a folder listed twice and keeps the roots in their order.
  const roots = new Map<string, WorkspaceDescriptor['roots'][number]>()
  for (const root of value.roots) {
    const place = object(root) ? location(root.location) : null
    if (!place || root.id !== place.key || roots.has(place.key)) return null
    // The location parser returns just its three members, so this flag has to be read from the raw
    // location and added again. Without that it would vanish with each parse.
    const { needsDisk } = part(root, 'location')
    const folder = { ...place, ...(typeof needsDisk === 'boolean' && { needsDisk }) }
    roots.set(place.key, { id: place.key, location: folder })
  }
  // Computed again from the roots that passed. The keys are sorted for it, so the same folders in
  // another order give the same id, while an id that does not fit its folders is refused.
  const id = workspaceId([...roots.keys()])
  // An empty list of roots is refused even when its id is right.
  return roots.size > 0 && value.id === id ? { id, roots: [...roots.values()] } : null
})

/**
 * Never gives null: each member falls back by itself, so a layout of 7 becomes the default layout
 * and one bad width leaves the other settings alone.
 */
const layout = remembering((value): WindowLayout => {
  const fallback = createDefaultLayout()
  const sidebar = part(value, 'sidebar')
  const openedFiles = part(sidebar, 'openedFiles')
  const outline = part(value, 'outline')
  const modes = part(value, 'modes')
  const { preferredWidthPx: sidebarWidth } = sidebar
  const { preferredHeightPx: openedFilesHeight } = openedFiles
  const { preferredWidthPx: outlineWidth } = outline
  // Widths that are numbers are moved into their range, others give way to the default. A sidebar
  // of 100 becomes 220 and has no upper limit; an outline of 700 becomes 600, and one of 100
  // becomes 180. The height of the opened files is not moved but replaced when it is unfit.
  return {
    sidebar: {
      visible: flag(sidebar.visible, fallback.sidebar.visible),
      activeView: oneOf(sidebar.activeView, ['files', 'search']) ? sidebar.activeView : 'files',
      preferredWidthPx: finite(sidebarWidth)
        ? Math.max(220, sidebarWidth)
        : fallback.sidebar.preferredWidthPx,
      openedFiles: {
        expanded: flag(openedFiles.expanded, fallback.sidebar.openedFiles.expanded),
        preferredHeightPx: nonnegative(openedFilesHeight)
          ? openedFilesHeight
          : fallback.sidebar.openedFiles.preferredHeightPx,
      },
    },
    outline: {
      visible: flag(outline.visible, fallback.outline.visible),
      position: oneOf(outline.position, ['left', 'right']) ? outline.position : 'left',
      preferredWidthPx: finite(outlineWidth)
        ? Math.min(600, Math.max(180, outlineWidth))
        : fallback.outline.preferredWidthPx,
    },
    tabBar: { visible: flag(part(value, 'tabBar').visible, fallback.tabBar.visible) },
    modes: {
      sourceCode: flag(modes.sourceCode, fallback.modes.sourceCode),
      focus: flag(modes.focus, fallback.modes.focus),
      typewriter: flag(modes.typewriter, fallback.modes.typewriter),
    },
  }
})

/**
 * Gives an empty object when the value or its member is missing or of another kind. Callers can
 * read on without checks, and each member they ask for is then undefined and meets its own
 * fallback.
 */
function part(value: unknown, name: string): Readonly<Record<string, unknown>> {
  const member = object(value) ? value[name] : undefined
  return object(member) ? member : {}
}

/**
 * Takes real booleans alone: 1 or 'true' gives the fallback.
 */
function flag(value: unknown, fallback: boolean): boolean {
  return typeof value === 'boolean' ? value : fallback
}

/**
 * A root without a usable id is left out, and a value of another kind gives an empty list. The ids
 * are not compared with the workspace of the window.
 */
const projectView = remembering((value): ProjectViewState => {
  const roots = object(value) && Array.isArray(value.roots) ? value.roots : []
  return {
    roots: roots.flatMap((root: unknown) =>
      object(root) && hash(root.rootId)
        ? [{ rootId: root.rootId, collapsedPaths: relativePaths(root.collapsedPaths) }]
        : [],
    ),
  }
})

/**
 * Null means that the value is unusable. A file known to be absent is a valid baseline of its own,
 * and any other members beside it are dropped.
 */
export const baseline = remembering((value): DiskBaseline | null => {
  if (!object(value)) return null
  if (value.exists === false) return { exists: false }
  const { exists, sizeBytes, mtimeMs, rawSha256, mountPoint } = value
  // The time needs to be finite and no more, as files from before 1970 have a negative one.
  if (exists !== true || !nonnegative(sizeBytes) || !finite(mtimeMs) || !hash(rawSha256)) return null
  return { exists, sizeBytes, mtimeMs, rawSha256, ...(typeof mountPoint === 'string' && { mountPoint }) }
})

const view = remembering((value): DocumentViewState | null => {
  if (!object(value)) return null
  const { contentSha256: textHash, sourceScrollTopPx, renderedScrollTopPx } = value
  const { sourceSelection: source, kivoSelection: rendered, renderedTopBlock: topBlock } = value
  const { aroundCaret, aroundTopBlock } = value
  // The members required here and in the next two checks decide over the whole view. A selection
  // must be null or valid; a missing one is undefined, which is not null, and so spoils the view.
  if (!hash(textHash) || !nonnegative(sourceScrollTopPx) || !nonnegative(renderedScrollTopPx)) return null
  if (source !== null && !sourceSelection(source)) return null
  if (rendered !== null && !kivoSelection(rendered)) return null
  // The three optional places are judged one by one: a bad one is left out and the view stays.
  return {
    contentSha256: textHash,
    sourceSelection: source && copyOf(source),
    kivoSelection: rendered && copyOf(rendered),
    sourceScrollTopPx,
    renderedScrollTopPx,
    ...(blockPlace(topBlock) && { renderedTopBlock: copyOf(topBlock) }),
    ...(textPlace(aroundCaret) && { aroundCaret: copyOf(aroundCaret) }),
    ...(textPlace(aroundTopBlock) && { aroundTopBlock: copyOf(aroundTopBlock) }),
    collapsedOutlineKeys: strings(value.collapsedOutlineKeys),
  }
})

/**
 * The distance from the top may be negative, as with -20 for a block that begins above the visible
 * part. An absent path inside the block is fine, a malformed one is not.
 */
function blockPlace(value: unknown): value is BlockPlace {
  if (!object(value) || !nonnegative(value.index) || !Number.isFinite(value.topPx)) return false
  const { inside, within } = value
  if (inside !== undefined && !wholeNumbers(inside)) return false
  // When given, it needs an offset or a list of steps: { offset: 9 } passes and an empty object
  // does not.
  return (
    within === undefined || (object(within) && (wholeNumber(within.offset) || wholeNumbers(within.steps)))
  )
}

/**
 * An empty list passes.
 */
const wholeNumbers = (value: unknown): boolean => Array.isArray(value) && value.every(wholeNumber)

function textPlace(value: unknown): value is TextPlace {
  return object(value) && typeof value.before === 'string' && typeof value.after === 'string'
}

function sourceSelection(value: unknown): value is SourceSelection {
  return object(value) && sourcePosition(value.anchor) && sourcePosition(value.focus)
}

/**
 * The kind decides which members are looked at. An unknown kind is refused, and with it the view
 * that holds the selection.
 */
function kivoSelection(value: unknown): value is KivoSelection {
  if (!object(value)) return false
  const { anchor, focus, range } = value
  switch (value.kind) {
    case 'text':
      return endpoint(anchor) && endpoint(focus)
    case 'image':
      // An empty range such as 3 to 3 is allowed, one from 4 to 2 is not.
      return (
        blockPath(value.path) &&
        object(range) &&
        nonnegative(range.start) &&
        nonnegative(range.end) &&
        range.end >= range.start &&
        typeof value.raw === 'string'
      )
    case 'table':
      return blockPath(value.tablePath) && tablePosition(anchor) && tablePosition(focus)
    default:
      return false
  }
}

/** A copy as the file will hold it, with the members that only the editor knows. */
function copyOf<T>(value: T): T {
  // The round trip through JSON drops undefined members, so the record in memory equals the one
  // read back later. It also cuts the tie to the input: a later change there cannot reach a record
  // that is remembered as valid.
  return JSON.parse(JSON.stringify(value))
}

/**
 * There is no default for a format. Null costs a window the document and a recent workspace the
 * file, while a recovery record with such a document is refused. The name of the encoding is
 * checked for being a string, not for being known.
 */
const saveFormat = remembering((value): SaveFormat | null => {
  const encoding = part(value, 'encoding')
  if (!object(value) || typeof encoding.encoding !== 'string' || typeof encoding.isBom !== 'boolean') {
    return null
  }
  const { lineEnding, adjustLineEndingOnSave, trimTrailingNewline } = value
  if (!oneOf(lineEnding, ['lf', 'crlf']) || typeof adjustLineEndingOnSave !== 'boolean') return null
  if (!oneOf(trimTrailingNewline, [0, 1, 2, 3])) return null
  return {
    encoding: { encoding: encoding.encoding, isBom: encoding.isBom },
    lineEnding,
    adjustLineEndingOnSave,
    trimTrailingNewline,
  }
})

/**
 * Null drops the document from its window, but makes the parser of recovery records throw. The
 * view is the one part that may fail without harm to the rest: it becomes null.
 */
export const parseDocument = remembering((value): DocumentSnapshot | null => {
  if (!object(value)) return null
  const { id, title, readOnly, returnsReadOnly } = value
  const resource = parseResource(value.resource)
  const content = parseContent(value.content)
  const format = saveFormat(value.saveFormat)
  if (!validIdentity(id) || typeof title !== 'string' || typeof readOnly !== 'boolean') return null
  if (!resource || !content || !format) return null
  // Content on disk needs a file that is there already. An untitled document or a file still to be
  // created would contradict it.
  if (content.kind === 'disk' && (resource.kind !== 'file' || resource.pendingCreation)) return null
  return {
    id,
    title,
    resource,
    content,
    readOnly,
    ...(typeof returnsReadOnly === 'boolean' && { returnsReadOnly }),
    saveFormat: format,
    view: view(value.view),
  }
})

const parseResource = remembering((value): DocumentResource | null => {
  if (!object(value)) return null
  if (value.kind === 'untitled') return { kind: 'untitled' }
  const place = location(value.location)
  if (value.kind !== 'file' || !place || typeof value.pendingCreation !== 'boolean') return null
  return { kind: 'file', location: place, pendingCreation: value.pendingCreation }
})

const parseContent = remembering((value): DocumentContentState | null => {
  if (!object(value)) return null
  if (value.kind === 'empty') return { kind: 'empty' }
  // Says that the text lies in a recovery record. The revision is what that record is matched
  // against.
  if (value.kind === 'recovery' && wholeNumber(value.contentRevision)) {
    return { kind: 'recovery', contentRevision: value.contentRevision }
  }
  const onDisk = value.kind === 'disk' ? baseline(value.baseline) : null
  // A baseline of an absent file is valid elsewhere but not here, since there would be nothing to
  // read the text from.
  return onDisk?.exists ? { kind: 'disk', baseline: onDisk } : null
})

/**
 * Id, times, geometry and a list of documents are required. A faulty workspace becomes null, a
 * faulty layout the default, and a window whose documents all fail stays with an empty list.
 */
export const parseWindowSnapshot = remembering((value): WindowSnapshot | null => {
  if (!object(value) || !Array.isArray(value.documents)) return null
  const { id, updatedAtMs, lastActivatedAtMs } = value
  const geometry = windowGeometry(value.geometry)
  if (!validIdentity(id) || !nonnegative(updatedAtMs) || !nonnegative(lastActivatedAtMs)) return null
  if (!geometry) return null
  const documents = firstOfEach(value.documents.map(parseDocument), (document) => document.id)
  return {
    id,
    updatedAtMs,
    lastActivatedAtMs,
    workspace: workspace(value.workspace),
    layout: layout(value.layout),
    projectView: projectView(value.projectView),
    geometry,
    documents,
    activeDocumentId: idAmong(documents, value.activeDocumentId),
  }
})

/**
 * The four bounds must be finite numbers. A size of 300 by 100 is raised to 550 by 350, while the
 * position is taken as it is, also when negative.
 */
const windowGeometry = remembering((value): WindowGeometry | null => {
  if (!object(value)) return null
  const { x, y, width, height } = part(value, 'normalBounds')
  if (!finite(x) || !finite(y) || !finite(width) || !finite(height)) return null
  return {
    normalBounds: { x, y, width: Math.max(550, width), height: Math.max(350, height) },
    maximized: value.maximized === true,
    displayId: typeof value.displayId === 'string' ? value.displayId : null,
  }
})

/**
 * Throws where the parsers of the parts give null, because without its session, list of windows,
 * revision and time there is no state to mend.
 */
export const parseApplicationState = remembering((value): ApplicationState => {
  const { session, revision, updatedAtMs, ...stored } = version(value)
  if (!object(session) || !validIdentity(session.id) || !Array.isArray(session.windows)) {
    throw new Error('Invalid application state')
  }
  if (!wholeNumber(revision) || !nonnegative(updatedAtMs)) throw new Error('Invalid application state')

  // Repeated windows go first and shared documents after that. In the other order a window about
  // to be dropped could claim a document and take it along.
  const windows = withDocumentsOnce(
    firstOfEach(session.windows.map(parseWindowSnapshot), (window) => window.id),
  )
  const recentWorkspaces = firstOfEach(
    Array.isArray(stored.recentWorkspaces) ? stored.recentWorkspaces.map(recentWorkspace) : [],
    (recent) => recent.workspace.id,
  )
  // An id that is no longer in the list finds nothing, and the first recent workspace takes its
  // place below.
  const lastActive = recentWorkspaces.find(({ workspace }) => workspace.id === stored.lastActiveWorkspaceId)
  // The last window is kept just while no window is left in the session; beside an open one it
  // becomes null.
  return {
    schemaVersion: 1,
    revision,
    updatedAtMs,
    session: {
      id: session.id,
      lifecycle: session.lifecycle === 'closed' ? 'closed' : 'running',
      windows,
      activeWindowId: idAmong(windows, session.activeWindowId),
      lastWindow: windows.length === 0 ? parseWindowSnapshot(session.lastWindow) : null,
    },
    recentWorkspaces,
    lastActiveWorkspaceId: (lastActive ?? recentWorkspaces[0])?.workspace.id ?? null,
    recentEmptyWindowLayout: recentLayout(stored.recentEmptyWindowLayout),
  }
})

/** A document belongs to one window: the first that lists it. */
function withDocumentsOnce(windows: readonly WindowSnapshot[]): readonly WindowSnapshot[] {
  // Shared by all windows, so their order decides who keeps a document. The ids of a window are
  // added after its own list was filtered.
  const seen = new Set<string>()
  return windows.map((window) => {
    const documents = window.documents.filter(({ id }) => !seen.has(id))
    for (const { id } of documents) seen.add(id)
    // An unchanged window is returned as the same object, so that its parser still recognizes it
    // next time. A spread copy would be checked anew.
    if (documents.length === window.documents.length) return window
    return { ...window, documents, activeDocumentId: idAmong(documents, window.activeDocumentId) }
  })
}

const recentWorkspace = remembering((value): RecentWorkspace | null => {
  if (!object(value) || !Array.isArray(value.files)) return null
  const { updatedAtMs, sourceWindowId } = value
  const descriptor = workspace(value.workspace)
  if (!descriptor || !nonnegative(updatedAtMs) || !validIdentity(sourceWindowId)) return null
  // Two entries with one canonical path have the same key and count as one file, even if their
  // plain paths differ.
  const files = firstOfEach(value.files.map(recentFile), (file) => file.location.key)
  // A null or unknown key selects the first file, so the result is null just for an empty list.
  const active = files.find((file) => file.location.key === value.activeFileKey) ?? files[0]
  return {
    workspace: descriptor,
    updatedAtMs,
    sourceWindowId,
    layout: layout(value.layout),
    projectView: projectView(value.projectView),
    files,
    activeFileKey: active?.location.key ?? null,
  }
})

const recentFile = remembering((value): RecentFile | null => {
  if (!object(value) || typeof value.readOnly !== 'boolean') return null
  const place = location(value.location)
  const format = saveFormat(value.saveFormat)
  if (!place || !format) return null
  return { location: place, readOnly: value.readOnly, saveFormat: format, view: view(value.view) }
})

const recentLayout = remembering((value): ApplicationState['recentEmptyWindowLayout'] =>
  object(value) && nonnegative(value.updatedAtMs)
    ? { updatedAtMs: value.updatedAtMs, layout: layout(value.layout) }
    : null,
)

/** The valid records in their order, each identity once. */
function firstOfEach<T>(records: readonly (T | null)[], identityOf: (record: T) => string): readonly T[] {
  // Invalid records are skipped before their identity is noted. A broken document therefore does
  // not block a sound one with the same id further on: null, a, b, a becomes a, b.
  const seen = new Set<string>()
  return records.filter((record): record is T => {
    if (record === null || seen.has(identityOf(record))) return false
    seen.add(identityOf(record))
    return true
  })
}

/** The id when a record has it, else that of the first record. */
export function idAmong(records: readonly { readonly id: string }[], id: unknown): string | null {
  // Null for an empty list. The id may be of any type, since one that matches nothing leads to the
  // first record.
  return (records.find((record) => record.id === id) ?? records[0])?.id ?? null
}
