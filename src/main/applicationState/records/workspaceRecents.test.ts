/*
 * Tests how `rememberWindowContext` turns window snapshots into the templates of recent
 * workspaces. States are chained: the result of one `remember` call is the input of the next, so a
 * test can show what a later window may change. `toBe` is used where the identity of an object
 * counts, and `toMatchObject` where only some fields do.
 */
import { describe, expect, test } from 'vitest'
import { createDefaultLayout, createEmptyApplicationState } from '#common/applicationState/defaults'
import type { ApplicationState, WindowSnapshot } from '#common/applicationState/records'
import {
  fileDocument,
  locationOf,
  UTF8,
  untitledDocument,
  viewOf,
  windowOf,
  workspaceOf,
} from '../testing/records'
import { createStateId } from './identity'
import { type RememberOptions, rememberWindowContext } from './workspaceRecents'

const empty = createEmptyApplicationState(createStateId(), 1)
const withOutlineRight = createDefaultLayout({ tocPosition: 'right', sourceCodeModeEnabled: false })

function remember(
  state: ApplicationState,
  window: WindowSnapshot,
  isActive = true,
  options?: RememberOptions,
) {
  // With `isActive` false no window is active at all, so the tested window counts as a background
  // one.
  const session = { ...state.session, activeWindowId: isActive ? window.id : null }
  return rememberWindowContext({ ...state, session }, window, options)
}

const workspacesOf = (state: ApplicationState) => state.recentWorkspaces.map(({ workspace }) => workspace)

describe('a template', () => {
  const [a, b] = [workspaceOf('a'), workspaceOf('b')]

  test('names the saved files and holds nothing of the open documents', () => {
    const note = fileDocument('note.md', 'text')
    // It has the location of `note` but an identity of its own, and is marked as not yet created
    // on disk.
    const unmade = { ...note, id: createStateId(), resource: { ...note.resource, pendingCreation: true } }
    const window = windowOf([note, untitledDocument(2), unmade], { workspace: a })
    const state = remember(empty, window)
    // An array in `toMatchObject` must have the same length, so this also proves that the untitled
    // and the uncreated document left no entry.
    expect(state.recentWorkspaces).toMatchObject([{ files: [{ location: locationOf('note.md') }] }])
    expect(JSON.stringify(state.recentWorkspaces)).not.toMatch(`${note.id}|contentRevision`)
    expect(state.lastActiveWorkspaceId).toBe(a.id)
  })

  test('remembers the format on disk, not an unsaved one', () => {
    const saved = fileDocument('note.md', 'text')
    const latin = { ...UTF8, encoding: { encoding: 'latin3', isBom: false } }
    // The snapshot has unsaved content and a format that was changed with it, so its own
    // `saveFormat` says nothing about the disk.
    const changed = {
      ...saved,
      saveFormat: latin,
      content: { kind: 'recovery', contentRevision: 1 } as const,
    }
    const window = windowOf([changed], { workspace: a })
    const savedDocuments = new Map([[saved.id, saved]])
    const state = remember(empty, window, true, { savedDocuments })
    expect(state.recentWorkspaces[0]?.files).toMatchObject([{ saveFormat: UTF8 }])
    // No saved documents are passed this time. The file stays because the template from the first
    // call still knows its format.
    expect(remember(state, { ...window, updatedAtMs: 200 }).recentWorkspaces[0]?.files).toHaveLength(1)
    // Here neither a saved state nor an earlier template gives a format, so the file is left out
    // rather than remembered with the unsaved one.
    expect(remember(empty, window).recentWorkspaces[0]?.files).toEqual([])
  })

  test('belongs to the window that was active last', () => {
    const [first, second] = [windowOf([], { workspace: a }), windowOf([], { workspace: a })]
    const taken = remember(remember(empty, first), second)
    const later = { ...first, updatedAtMs: 300, layout: withOutlineRight }
    // The template now belongs to `second`. `first` has a newer snapshot, but in the background it
    // cannot take the template back.
    expect(remember(taken, later, false).recentWorkspaces).toBe(taken.recentWorkspaces)
    // The owner itself is refused when its snapshot is older than the template.
    expect(remember(taken, { ...second, updatedAtMs: 50 }).recentWorkspaces).toBe(taken.recentWorkspaces)
  })

  test('comes first when its window is active, else stays in its place', () => {
    const [first, second] = [windowOf([], { workspace: a }), windowOf([], { workspace: b })]
    const state = remember(remember(empty, first), second)
    expect(workspacesOf(state)).toEqual([b, a])
    // `first` still owns the template of `a`, so it may update it from the background, but neither
    // the order nor the last active workspace moves.
    const updated = remember(state, { ...first, updatedAtMs: 300, layout: withOutlineRight }, false)
    expect(workspacesOf(updated)).toEqual([b, a])
    expect(updated.recentWorkspaces[1]?.layout).toBe(withOutlineRight)
    expect(updated.lastActiveWorkspaceId).toBe(b.id)
    const third = windowOf([], { workspace: workspaceOf('c') })
    // The third workspace goes to the front, and the limit of 2 drops the one at the end.
    expect(workspacesOf(remember(state, third, true, { limits: { recentWorkspaces: 2 } }))).toHaveLength(2)
  })

  test('is cut to its limits, but not its active file', () => {
    const documents = ['1', '2', '3', '4'].map((name) => fileDocument(name, name))
    const last = documents[3]
    const view = viewOf('1', { collapsedOutlineKeys: ['x', 'x', 'y', 'z'] })
    const rootId = locationOf('a').key
    // Duplicates, a path that climbs out and two absolute ones must go before the cut to 2, which
    // leaves 'a' and 'b'. The second root is no part of workspace `a` and is dropped whole.
    const roots = [
      { rootId, collapsedPaths: ['a', 'a', '../b', '/c', 'c:\\d', 'b', 'c'] },
      { rootId: locationOf('b').key, collapsedPaths: ['a'] },
    ]
    const window = windowOf(
      documents.map((document) => ({ ...document, view })),
      { workspace: a, activeDocumentId: last?.id ?? null, projectView: { roots } },
    )
    const limits = {
      filesPerRecentWorkspace: 2,
      collapsedOutlineKeysPerDocument: 2,
      collapsedPathsPerRoot: 2,
    }
    // The active file is fourth with room for 2, so it takes the second place: '1' and '4' remain.
    // The outline keys x, x, y, z become x, y.
    expect(remember(empty, window, true, { limits }).recentWorkspaces).toMatchObject([
      {
        files: ['1', '4'].map((name) => ({
          location: locationOf(name),
          view: { collapsedOutlineKeys: ['x', 'y'] },
        })),
        activeFileKey: locationOf('4').key,
        projectView: { roots: [{ rootId, collapsedPaths: ['a', 'b'] }] },
      },
    ])
  })
})

test('the active window without folders leaves its layout', () => {
  const window = windowOf([], { layout: withOutlineRight })
  expect(remember(empty, window).recentEmptyWindowLayout?.layout).toBe(withOutlineRight)
  expect(remember(empty, window, false).recentEmptyWindowLayout).toBeNull()
})
