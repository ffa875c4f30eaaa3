/*
 * Turns the stored state, the recovery records and the requested paths into windows that are ready
 * to open. The records are read first because the plans are built from them; the plans are then
 * prepared one after the other, in their order. Stored windows that no restore plan covers are
 * searched for unsaved text that cannot be read, which ends up in the notices. A start-up folder
 * or a recovery directory that fails to be read is logged and counts as absent, so the start goes
 * on.
 */
import type { SessionNotification } from '#common/applicationState/protocol'
import type { ApplicationState, WindowSnapshot, WorkspaceDescriptor } from '#common/applicationState/records'
import { startingDisk as disk, locateAtOnce } from '../../filesystem'
import { t } from '../../i18n'
import { log } from '../../utils/logger'
import { createWorkspaceDescriptor } from '../records/identity'
import type { RecoveryRecord } from '../records/recoveryRecord'
import { unsavedDocuments } from '../records/sessionTransitions'
import type { SessionServices } from '../services'
import type { MoveJournal } from '../storage/moveJournal'
import type { RecoveryStore } from '../storage/stores'
import { unreadableText } from './documentRestoration'
import type { PathRequest } from './pathRequest'
import { buildStartupPlan, type StartupTarget } from './startupPlan'
import type { PreparedWindow, WindowPreparation } from './windowPreparation'

interface PreparedStart {
  /** At least one. */
  readonly windows: readonly PreparedWindow[]
  /** Why the configured folder is not there. */
  readonly warning?: string
  /** What the user should know about windows that do not come back. */
  readonly notices: readonly SessionNotification[]
}

interface StartSources {
  readonly preferences: SessionServices['preferences']
  readonly recovery: RecoveryStore
  readonly journal: MoveJournal
  readonly preparation: WindowPreparation
}

/** Makes the windows of a start from what was stored and from what the application was asked to open. */
export async function prepareStart(
  { preferences: service, recovery, journal, preparation }: StartSources,
  state: ApplicationState,
  paths: readonly PathRequest[],
  forceNewWindow: boolean,
): Promise<PreparedStart> {
  const preferences = service.getAll()
  const { startUpAction, defaultDirectoryToOpen } = preferences
  const folder = startUpAction === 'folder' ? defaultDirectoryToOpen : ''
  const configuredWorkspace = folder ? await readableWorkspace(folder) : null
  // Requested paths win over the start-up action, so a folder that cannot be read deserves a
  // warning only when no path was given.
  const isFolderMissing = folder !== '' && !configuredWorkspace && paths.length === 0

  const recoveryRecords = new Map<string, readonly RecoveryRecord[]>()
  const { windows, lastWindow } = state.session
  const stored = lastWindow ? [lastWindow] : windows
  for (const { id } of stored) {
    recoveryRecords.set(id, await readRecords(recovery, id))
  }
  // A folder that yields no workspace gives an empty list, which `flat` removes. If no target is
  // left, `request` is omitted below and the start-up action decides, although paths were given.
  const targets = (await Promise.all(paths.map(targetOf))).flat()
  const plans = buildStartupPlan({
    state,
    preferences,
    configuredWorkspace,
    ...(targets.length > 0 && { request: { kind: 'explicit', targets, forceNewWindow } }),
    recoveryRecords,
  })
  // Keyed by path, so of two requests for the same path the later one counts.
  const options = Object.fromEntries(paths.map((path) => [path.path, path]))
  const prepared: PreparedWindow[] = []
  for (const plan of plans) {
    const isRestored = plan.kind === 'restore'
    // The snapshot is taken through the move journal before its window is prepared. The records
    // are still looked up under the id of the planned snapshot, the key they were stored under
    // above.
    const current = isRestored ? { ...plan, snapshot: await journal.follow(plan.snapshot) } : plan
    const records = isRestored ? (recoveryRecords.get(plan.snapshot.id) ?? []) : []
    const window = await preparation.preparePlan(current, options, records)
    if (window) prepared.push(window)
  }
  const restored = plans.flatMap((plan) => (plan.kind === 'restore' ? plan.snapshot.id : []))
  // With windows A and B stored and only B planned, this is [A]. After an explicit request no plan
  // restores anything, so it holds every stored window.
  const left = stored.filter(({ id }) => !restored.includes(id))
  const notices = await Promise.all(
    left.map((window) => findUnreadable(recovery, window, recoveryRecords.get(window.id) ?? [])),
  )
  // A plan may come to nothing, so the list can be empty here. The new window then keeps the
  // promise of at least one.
  return {
    notices: notices.flat(),
    windows: prepared.length > 0 ? prepared : [await preparation.prepareNewWindow(null)],
    ...(isFolderMissing && { warning: `${t('sideBar.tree.unavailableFolder')}: ${folder}` }),
  }
}

async function readableWorkspace(folder: string): Promise<WorkspaceDescriptor | null> {
  try {
    // The names themselves are not used. Reading them fails for a folder that cannot be opened,
    // and the start then goes on without it.
    await disk.readNames(folder)
    return createWorkspaceDescriptor([await disk.locate(folder)])
  } catch (error) {
    log.warn('The start-up folder is unavailable', error)
    return null
  }
}

async function readRecords(recovery: RecoveryStore, windowId: string): Promise<readonly RecoveryRecord[]> {
  try {
    return await recovery.readWindow(windowId)
  } catch (error) {
    log.warn('Recovery directory unavailable', error)
    return []
  }
}

/** The next start will not know that there was unsaved text. */
async function findUnreadable(
  recovery: RecoveryStore,
  window: WindowSnapshot,
  records: readonly RecoveryRecord[],
): Promise<readonly SessionNotification[]> {
  const known = new Set(records.map(({ documentId }) => documentId))
  // A document whose record was read needs no search. For the others a failure means that a record
  // exists but cannot be read; null gives no notice.
  const lost = unsavedDocuments(window).filter(({ id }) => !known.has(id))
  // `Promise.all` keeps the order of `lost`, which is what lets the index below pair each document
  // with its failure.
  const failures = await Promise.all(lost.map(({ id }) => recovery.findFailure(window.id, id)))
  return lost.flatMap((document, index) => {
    const failure = failures[index]
    return failure ? unreadableText(document, failure) : []
  })
}

async function targetOf({ path, isDir, readOnly = false }: PathRequest): Promise<readonly StartupTarget[]> {
  // Only the path and `readOnly` enter the plan. The other fields of a request, such as
  // `allowMissing`, reach the preparation through `options`.
  if (!isDir) return [{ kind: 'file', pathname: path, readOnly }]
  const workspace = createWorkspaceDescriptor([await locateAtOnce(path)])
  return workspace ? [{ kind: 'folder', workspace }] : []
}
