/*
 * Checks buildStartupPlan and mergeRecovery on states built in memory. The first group varies the
 * request, the preferences and the records, and looks at the plans that come out. The second
 * merges one record at a time into a window with two documents and compares the documents that
 * remain. Times and revisions decide many cases: states are dated 1000, and records 2000 unless a
 * test gives another time.
 */
import { describe, expect, test } from 'vitest'
import { createDefaultLayout, createEmptyApplicationState } from '#common/applicationState/defaults'
import type { ApplicationState, DocumentSnapshot, WindowSnapshot } from '#common/applicationState/records'
import { RECOVERY_DEFAULTS } from '#common/types/preferences'
import { createStateId } from '../records/identity'
import type { RecoveryRecord } from '../records/recoveryRecord'
import { rememberWindowContext } from '../records/workspaceRecents'
import { fileDocument, onDisk, untitledDocument, viewOf, windowOf, workspaceOf } from '../testing/records'
import { buildStartupPlan, mergeRecovery, type PlanPreferences, type StartupInput } from './startupPlan'

/**
 * The tests rely on the defaults to restore every window; each test overrides only what it is
 * about.
 */
const PREFERENCES: PlanPreferences = {
  ...RECOVERY_DEFAULTS,
  tocPosition: 'left',
  sourceCodeModeEnabled: false,
  openFilesInNewWindow: false,
}

/**
 * The first window is the active one unless another is given. Without windows the active id is
 * null.
 */
function stateOf(windows: readonly WindowSnapshot[], active = windows[0]): ApplicationState {
  const state = createEmptyApplicationState(createStateId(), 1000)
  return { ...state, session: { ...state.session, windows, activeWindowId: active?.id ?? null } }
}

function recordOf(
  owner: WindowSnapshot,
  document: DocumentSnapshot,
  status: RecoveryRecord['status'],
  contentRevision: number,
  updatedAtMs = 2000,
): RecoveryRecord {
  const documentId = document.id
  const origin = {
    schemaVersion: 1,
    ownerWindowId: owner.id,
    documentId,
    contentRevision,
    updatedAtMs,
  } as const
  // A discarded record carries no document, a saved one carries it as given. A dirty one gets a
  // recovery mark with the record's own revision, so the two cannot disagree.
  if (status === 'discarded') return { ...origin, status }
  if (status === 'saved') return { ...origin, status, document }
  const content = { kind: 'recovery', contentRevision } as const
  const text = { markdown: 'typed', contentSha256: onDisk('typed').rawSha256, baseline: null }
  return { ...origin, status, document: { ...document, content }, ...text }
}

function plan(
  state: ApplicationState,
  input: Partial<StartupInput> = {},
  changes: Partial<PlanPreferences> = {},
) {
  const preferences = { ...PREFERENCES, ...changes }
  // `preferences` stands after the spread, so one inside `input` would be overridden. Tests change
  // preferences through `changes`.
  return buildStartupPlan({ state, configuredWorkspace: null, ...input, preferences })
}

describe('what a start opens', () => {
  const saved = windowOf([fileDocument('a.md', 'a', { view: viewOf('a') })], { workspace: workspaceOf('w') })
  const typed = windowOf([fileDocument('b.md', 'b'), untitledDocument(2)])
  // The second window is the active one, so a plan that merely took the first would be noticed.
  const state = stateOf([saved, typed], typed)
  const a = { kind: 'file', pathname: '/a.md', readOnly: false } as const
  const b = { kind: 'file', pathname: '/b.md', readOnly: true } as const

  test('what was asked for, and nothing of the stored session', () => {
    const ask = (targets: (typeof a | typeof b)[], forceNewWindow = false) => ({
      request: { kind: 'explicit', targets, forceNewWindow } as const,
    })
    expect(plan(state, ask([a, b]))).toEqual([{ kind: 'explicit', targets: [a, b] }])
    expect(plan(state, ask([a, b]), { openFilesInNewWindow: true })).toHaveLength(2)
    // `forceNewWindow` asks for one new window for everything, so it overrides the preference that
    // would give each target its own.
    expect(plan(state, ask([a, b], true), { openFilesInNewWindow: true })).toHaveLength(1)
    // A request without targets still counts as a request: the result is an empty window, not the
    // stored session.
    expect(plan(state, ask([]))).toMatchObject([{ kind: 'empty' }])
  })

  test('every window with all that it had, or the last one', () => {
    expect(plan(state)).toEqual([
      { kind: 'restore', snapshot: saved, restoreGeometry: true },
      { kind: 'restore', snapshot: typed, restoreGeometry: true },
    ])
    expect(plan(state, {}, { startUpAction: 'restoreLastWindow' })).toMatchObject([{ snapshot: typed }])
    // The last window is used only when the list of windows is empty, so the list has to be
    // cleared here.
    const closed = { ...state, session: { ...state.session, windows: [], lastWindow: saved } }
    expect(plan(closed)).toMatchObject([{ snapshot: saved }])
  })

  test('unsaved text also when editors are not restored', () => {
    const plans = plan(
      state,
      {},
      { restoreEditors: false, restoreViewState: false, restoreLayoutState: false },
    )
    // The first window loses its saved file but stays, because it has a workspace. In the second,
    // `b.md` goes and the unsaved draft remains, so the active id must name the draft.
    expect(plans).toMatchObject([
      { snapshot: { documents: [], activeDocumentId: null } },
      { snapshot: { documents: [{ id: typed.documents[1]?.id }], activeDocumentId: typed.documents[1]?.id } },
    ])
  })

  test('a workspace from its template', () => {
    const active = stateOf([saved])
    // Puts the window's workspace, files and layout among the recents, which is where
    // `openLastFolder` and the template look.
    const known = rememberWindowContext(active, saved)
    const [last] = plan(known, {}, { startUpAction: 'openLastFolder' })
    expect(last).toMatchObject({
      kind: 'workspace',
      workspace: saved.workspace,
      files: [{ location: { path: expect.stringMatching('a.md') }, view: viewOf('a') }],
    })
    const folder = { startUpAction: 'folder', restoreEditors: false } as const
    const [configured] = plan(known, { configuredWorkspace: workspaceOf('w') }, folder)
    expect(configured).toMatchObject({ files: [] })
    // `toBe` compares identity: the descriptor kept in the recents is used, not the equivalent one
    // that was passed in.
    expect(configured?.kind === 'workspace' && configured.workspace).toBe(saved.workspace)
    expect(plan(known, {}, folder)).toMatchObject([{ kind: 'empty' }])
  })

  test('an empty window with the layout that the last one had', () => {
    const right = createDefaultLayout({ tocPosition: 'right', sourceCodeModeEnabled: false })
    const known = { ...state, recentEmptyWindowLayout: { updatedAtMs: 1, layout: right } }
    expect(plan(known, {}, { startUpAction: 'blank' })).toEqual([{ kind: 'empty', layout: right }])
    const forgetful = { startUpAction: 'blank', restoreLayoutState: false } as const
    // The remembered layout has its table of contents on the right. With `restoreLayoutState` off
    // it is ignored, and the default built from the preferences comes out.
    expect(plan(known, {}, forgetful)).toEqual([{ kind: 'empty', layout: createDefaultLayout() }])
  })

  test('an end marker that the state already knew of ends nothing', () => {
    const draft = untitledDocument()
    const window = windowOf([draft])
    const restore = (updatedAtMs: number) => {
      const marker = recordOf(window, draft, 'discarded', 1, updatedAtMs)
      return plan(stateOf([window]), { recoveryRecords: new Map([[window.id, [marker]]]) })
    }
    // The state is dated 1000 and a marker must be strictly newer to count. At 1000 the draft
    // stays; at 1001 it is removed, and a window without documents or workspace is replaced by an
    // empty one.
    expect(restore(1000)).toMatchObject([{ kind: 'restore', snapshot: { documents: [draft] } }])
    expect(restore(1001)).toMatchObject([{ kind: 'empty' }])
  })
})

describe('a window and its recovery records', () => {
  const note = fileDocument('note.md', 'text')
  // Holds unsaved text at revision 2, the number that the records below are measured against.
  const draft = { ...untitledDocument(2), view: viewOf('newer') }
  const window = windowOf([note, draft])
  // The draft after a save gave it a file: the same id, but a new title and content on disk.
  const renamed = { ...note, id: draft.id, title: 'renamed.md' }
  const stranger = untitledDocument(5)

  // A held revision 2 is greater than 1, so that discard is skipped; it is not greater than 2, so
  // the next one removes the draft. `note` has no unsaved revision to compare, so the record with
  // revision 7 replaces it. In the view case the revisions are equal and the record, dated 100, is
  // not newer than the window, so the held view is kept.
  test.each([
    ['an older end is void', recordOf(window, draft, 'discarded', 1), [note, draft]],
    ['an end of the same text closes', recordOf(window, draft, 'discarded', 2), [note]],
    ['a record of another window is void', recordOf(windowOf(), draft, 'discarded', 2), [note, draft]],
    ['an interrupted save is completed', recordOf(window, renamed, 'saved', 2), [note, renamed]],
    ['a closed tab stays closed', recordOf(window, fileDocument('x.md', ''), 'saved', 2), [note, draft]],
    [
      'a text that the window does not know is added',
      recordOf(window, stranger, 'dirty', 5),
      [note, draft, stranger],
    ],
    ['the newer view stays', recordOf(window, { ...draft, view: null }, 'dirty', 2, 100), [note, draft]],
    ['the newer text wins', recordOf(window, note, 'dirty', 7), [{ ...note, content: unsaved(7) }, draft]],
  ])('%s', (_, record, documents) => {
    // The order counts too: a replaced document keeps its place among the tabs, and an added one
    // comes last.
    expect(mergeRecovery(window, [record]).documents).toEqual(documents)
  })

  // The content that `recordOf` gives a dirty record. As a function declaration it is hoisted, so
  // the table above can call it.
  function unsaved(contentRevision: number) {
    return { kind: 'recovery', contentRevision }
  }
})
