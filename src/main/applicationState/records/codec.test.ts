/*
 * Feeds stored values with one fault each to the parsers and compares what comes back. A window is
 * mended part by part, a state either passes or throws, and a recovery record throws on a fault in
 * its identity, document or text. The builders from the testing folder make valid records, which
 * the cases then spoil by spreading a fault over them. The encoder is held to the same records:
 * its joined pieces must equal the plain JSON text of the state.
 */
import { describe, expect, test } from 'vitest'
import { createDefaultLayout, createEmptyApplicationState } from '#common/applicationState/defaults'
import type { ApplicationState, WindowSnapshot } from '#common/applicationState/records'
import { encodeState } from '../storage/stateEncoding'
import {
  fileDocument,
  locationOf,
  onDisk,
  UTF8,
  untitledDocument,
  viewOf,
  windowOf,
  workspaceOf,
} from '../testing/records'
import { parseApplicationState, parseWindowSnapshot } from './codec'
import { createStateId } from './identity'
import { parseRecoveryRecord } from './recoveryRecord'

/**
 * The first window becomes the active one. Without arguments the state has no windows and a null
 * active id, which is valid too.
 */
const stateOf = (...windows: WindowSnapshot[]): ApplicationState => {
  const state = createEmptyApplicationState(createStateId(), 1)
  return { ...state, session: { ...state.session, windows, activeWindowId: windows[0]?.id ?? null } }
}

describe('a stored window', () => {
  const note = fileDocument('note.md', 'text', {
    view: viewOf('text', {
      renderedTopBlock: { index: 3, inside: [7, 0], within: { offset: 9 }, topPx: -20 },
      aroundCaret: { before: 'te', after: 'xt' },
    }),
  })
  const draft = untitledDocument(3)
  const window = windowOf([note, draft], { workspace: workspaceOf('a', 'b'), activeDocumentId: draft.id })

  // The parser picks the members it knows, so a text that strays into a window is not stored with
  // it.
  test('comes back as it is, without members that nobody knows', () => {
    expect(parseWindowSnapshot({ ...window, markdown: 'secret' })).toEqual(window)
  })

  // Such a file has a negative modification time, here -1. A check for nonnegative numbers would
  // lose the whole document, since disk content needs its baseline.
  test('comes back with a file from before 1970', () => {
    const baseline = { ...onDisk('old'), mtimeMs: -1 }
    const old = windowOf([fileDocument('old.md', 'old', { content: { kind: 'disk', baseline } })])
    expect(parseWindowSnapshot(old)).toEqual(old)
  })

  // The range runs from 4 back to 2, which no image selection may do. The document must survive
  // and lose its view alone.
  const imageSelection = { kind: 'image', path: [0], range: { start: 4, end: 2 }, raw: '' }
  // The id belongs to folder c and the location to folder a. An id has to be the key of its own
  // location, so this root costs the window its workspace.
  const foreignRoot = { id: locationOf('c').key, location: locationOf('a') }
  test.each([
    [
      'a width below the least',
      { layout: { sidebar: { preferredWidthPx: 100 } } },
      { layout: withSidebar(220) },
    ],
    ['a layout of another kind', { layout: 7 }, { layout: createDefaultLayout() }],
    ['a bad root', { workspace: { ...window.workspace, roots: [foreignRoot] } }, { workspace: null }],
    ['a document twice', { documents: [note, note] }, { documents: [note], activeDocumentId: note.id }],
    [
      'a document without a format',
      { documents: [{ ...note, saveFormat: null }, draft] },
      { documents: [draft] },
    ],
    [
      'a location that is not its path',
      {
        documents: [
          { ...note, resource: { ...note.resource, location: { ...locationOf('x'), path: 'x' } } },
          draft,
        ],
      },
      { documents: [draft] },
    ],
    [
      'a view that selects backwards',
      { documents: [{ ...note, view: { ...note.view, kivoSelection: imageSelection } }, draft] },
      { documents: [{ ...note, view: null }, draft] },
    ],
    [
      'folds outside the root',
      { projectView: { roots: [{ rootId: locationOf('a').key, collapsedPaths: ['x', '../y', '/z', 3] }] } },
      { projectView: { roots: [{ rootId: locationOf('a').key, collapsedPaths: ['x'] }] } },
    ],
  ])('mends %s and keeps the rest', (_, fault, mended) => {
    // Both spreads replace whole top-level members, so a row names just what differs. Where the
    // active document is gone, the expected id must be given as well: with the note listed twice
    // and the draft missing, the active id moves from the draft to the note.
    expect(parseWindowSnapshot({ ...window, ...fault })).toEqual({ ...window, ...mended })
  })

  // A function declaration is hoisted, so the table above can call it already.
  function withSidebar(preferredWidthPx: number) {
    const layout = createDefaultLayout()
    return { ...layout, sidebar: { ...layout.sidebar, preferredWidthPx } }
  }
})

describe('a stored state', () => {
  // The second window keeps its place in the list but loses its document, and with it the active
  // id.
  test('gives a document to the first window that lists it', () => {
    const note = fileDocument('note.md', 'text')
    const [first, second] = parseApplicationState(stateOf(windowOf([note]), windowOf([note]))).session.windows
    expect(first?.documents).toEqual([note])
    expect(second).toMatchObject({ documents: [], activeDocumentId: null })
  })

  // The version is checked before the members, so a state with version 999 is reported as
  // unsupported although it has nothing else.
  test.each([
    ['a list', [], 'Invalid state object'],
    ['another version', { schemaVersion: 999 }, 'Unsupported state version'],
    ['no windows', { ...stateOf(), session: { id: createStateId() } }, 'Invalid application state'],
    ['a bad revision', { ...stateOf(), revision: -1 }, 'Invalid application state'],
  ])('refuses %s', (_, value, message) => {
    expect(() => parseApplicationState(value)).toThrow(message)
  })

  // The comparison is by exact text, so the order of members counts as well. The name with ü makes
  // the number of bytes differ from the number of characters.
  test('is written as its JSON text, whatever was encoded before', () => {
    const window = windowOf([fileDocument('a.md', 'a'), untitledDocument(2)])
    const file = { location: locationOf('ü.md'), readOnly: true, saveFormat: UTF8, view: viewOf('') }
    const recent = {
      workspace: workspaceOf('a'),
      updatedAtMs: 3,
      sourceWindowId: window.id,
      layout: createDefaultLayout(),
      projectView: { roots: [] },
      files: [file, { ...file, location: locationOf('b.md') }],
      activeFileKey: null,
    }
    const other = { ...recent, workspace: workspaceOf('b'), files: [] }
    const first = parseApplicationState({ ...stateOf(window), recentWorkspaces: [recent, other] })
    // Shares the recent workspaces with the first state but has other windows, one of them with
    // the same id and no documents. Text kept from the first state under that id would show up
    // here.
    const changed = parseApplicationState({
      ...first,
      session: { ...first.session, windows: [{ ...window, documents: [] }, windowOf()] },
    })
    for (const state of [first, changed, parseApplicationState(stateOf())]) {
      expect(Buffer.concat(encodeState(state)).toString()).toBe(JSON.stringify(state))
    }
  })
})

describe('a recovery record', () => {
  // The revision 4 stands in the content and in the record below, and the two have to agree.
  const document = fileDocument('note.md', '', { content: { kind: 'recovery', contentRevision: 4 } })
  const dirty = {
    schemaVersion: 1,
    ownerWindowId: createStateId(),
    documentId: document.id,
    contentRevision: 4,
    updatedAtMs: 5,
    status: 'dirty',
    document,
    markdown: 'typed',
    contentSha256: onDisk('typed').rawSha256,
    baseline: onDisk('old'),
  }

  // A discarded record returns before its document and text are looked at, so neither is carried
  // over.
  test('comes back as it is; an end marker is only that', () => {
    expect(parseRecoveryRecord(dirty)).toEqual(dirty)
    expect(parseRecoveryRecord({ ...dirty, status: 'discarded' })).not.toHaveProperty('markdown')
  })

  // A null baseline is well-formed in itself and is refused because the document is a file. Half a
  // baseline fails earlier, since it is neither null nor readable.
  test.each([
    ['another text than its hash', { markdown: 'Typed' }, 'Invalid recovery content'],
    ['another revision', { contentRevision: 5 }, 'Invalid recovery content'],
    ['another document', { documentId: createStateId() }, 'Invalid recovery document'],
    ['no baseline for a file', { baseline: null }, 'Missing original disk baseline'],
    ['half a baseline', { baseline: { exists: true } }, 'Invalid recovery baseline'],
    ['an owner that is a path', { ownerWindowId: '../..' }, 'Invalid recovery identity'],
  ])('is refused with %s', (_, fault, message) => {
    expect(() => parseRecoveryRecord({ ...dirty, ...fault })).toThrow(message)
  })
})
