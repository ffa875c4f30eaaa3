/*
 * Exercises the checkpoint service against real files in a temporary folder. `open` attaches a
 * window and returns a `Page`, which builds requests with its own token, sequence and revisions,
 * as a renderer would. The hook `atWrite` runs before a file is replaced, so a test can make
 * writes fail, hold them up or slip in another request. Results are judged by the reply, by the
 * files on disk and by what the service keeps in memory, as these may differ while storage fails.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createEmptyApplicationState } from '#common/applicationState/defaults'
import type { WindowCheckpointRequest } from '#common/applicationState/protocol'
import type { ApplicationState, DocumentSnapshot, WindowSnapshot } from '#common/applicationState/records'
import { createStateId } from '../records/identity'
import type { RecoveryRecord } from '../records/recoveryRecord'
import { ApplicationStateStore, RecoveryStore } from '../storage/stores'
import { fileDocument, UTF8, untitledDocument, viewOf, windowOf, workspaceOf } from '../testing/records'
import { CheckpointService, type WrittenDocument } from './checkpointService'
import { StorageError } from './stateCommits'

let folder: string
let service: CheckpointService
/** What happens at each write; a test can make it fail, or do something meanwhile. */
let atWrite: (path: string) => Promise<void> | void
/**
 * The kinds of file written, in order; tests empty it to look at the writes of a single step.
 */
let writes: string[]
let onStorageReturn: () => void
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-service-'))
  atWrite = () => {}
  writes = []
  const hooks = {
    // Noted before `atWrite` runs, so an attempt that then fails is in the list too.
    beforeReplace: async (path: string) => {
      writes.push(path.endsWith('application-state.json') ? 'state' : 'record')
      await atWrite(path)
    },
  }
  const stores = {
    metadata: new ApplicationStateStore(folder, hooks),
    recovery: new RecoveryStore(folder, hooks),
  }
  onStorageReturn = vi.fn()
  service = new CheckpointService(createEmptyApplicationState(createStateId(), 1), stores, onStorageReturn)
})
afterEach(() => rmSync(folder, { recursive: true }))

const notStored = {
  status: 'failed',
  reason: 'storage-unavailable',
  obstacle: expect.stringContaining('disk full'),
}
/**
 * Matches a part of the path. The state file lies in the folder `state` and the records lie in
 * `recovery`, so either kind can be made to fail alone.
 */
const fail = (part: string) => (path: string) => {
  if (path.includes(part)) throw new Error('disk full')
}

/**
 * Read from the disk and not from the service, which may be ahead of it.
 */
function storedState(): ApplicationState {
  return JSON.parse(readFileSync(join(folder, 'state', 'application-state.json'), 'utf8'))
}

/**
 * The listing is recursive and includes folders, which the filter on `.json` leaves out.
 */
function storedRecords(): RecoveryRecord[] {
  return readdirSync(join(folder, 'recovery'), { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.json'))
    .map((name) => JSON.parse(readFileSync(join(folder, 'recovery', name), 'utf8')))
}

/** The page of an attached window, as far as checkpoints go. */
class Page {
  token = ''
  sequence = 0
  readonly revisions = new Map<string, number>()

  constructor(readonly window: WindowSnapshot) {}

  /** A checkpoint; `texts` are new texts by document id. */
  request(
    texts: Readonly<Record<string, string>> = {},
    changes: Partial<WindowCheckpointRequest> = {},
  ): WindowCheckpointRequest {
    // New text raises the revision of its document by one, starting from 0, so the first text has
    // revision 1.
    for (const id of Object.keys(texts)) this.revisions.set(id, (this.revisions.get(id) ?? 0) + 1)
    // Raised when a request is built, even if the test never sends it.
    this.sequence += 1
    // The service's current documents are used where it still knows the window. After a close the
    // original window serves, so that a late request can still be built and refused.
    const { documents } = service.getWindow(this.window.id) ?? this.window
    const revisionOf = (id: string) => this.revisions.get(id) ?? 0
    return {
      contextToken: this.token,
      sequence: this.sequence,
      closeTransactionId: null,
      layout: this.window.layout,
      projectView: { roots: [] },
      documents: documents.map(({ id, view }) => ({
        id,
        content: { kind: 'recovery', contentRevision: revisionOf(id) },
        saveFormat: UTF8,
        readOnly: false,
        view,
      })),
      activeDocumentId: documents[0]?.id ?? null,
      dirtyContents: Object.entries(texts).map(([documentId, markdown]) => ({
        documentId,
        contentRevision: revisionOf(documentId),
        markdown,
      })),
      previewDocumentId: null,
      ...changes,
    }
  }

  send(texts?: Readonly<Record<string, string>>, changes?: Partial<WindowCheckpointRequest>) {
    return service.checkpoint(this.window.id, this.request(texts, changes))
  }
}

/**
 * Attaching needs a text for each document: `saved` for one that stands for a file, nothing for an
 * untitled one. The flush puts the new window on disk, so later writes belong to the test.
 */
async function open(...documents: DocumentSnapshot[]): Promise<Page> {
  const page = new Page(windowOf(documents))
  const contents = documents.map(({ id, content }) => ({
    documentId: id,
    markdown: content.kind === 'disk' ? 'saved' : '',
  }))
  page.token = (await service.attachWindow(page.window, contents)).contextToken
  await service.flush(page.window.id)
  return page
}

const persisted = expect.objectContaining({ status: 'persisted' })
const failed = (reason: string) => ({ status: 'failed', reason })

describe('a checkpoint', () => {
  // The record has to come first: a state that refers to text not yet written would lose that text
  // if the application stopped in between.
  test('writes new text before the state that refers to it, and only what changed', async () => {
    const draft = untitledDocument()
    const page = await open(draft)
    writes = []
    expect(await page.send({ [draft.id]: 'typed' })).toEqual(persisted)
    expect(writes).toEqual(['record', 'state'])
    // The state file only refers to the text; the text itself is in the record.
    expect(JSON.stringify(storedState())).not.toContain('typed')
    expect(storedRecords()).toMatchObject([{ status: 'dirty', markdown: 'typed' }])

    writes = []
    // Built without texts, so the revision stays at 1 and only the scroll position differs. That
    // needs the state file but no new record.
    const scrolled = page.request()
    const documents = scrolled.documents.map((document) => ({
      ...document,
      view: viewOf('typed', { renderedScrollTopPx: 9 }),
    }))
    await service.checkpoint(page.window.id, { ...scrolled, documents })
    expect(writes).toEqual(['state'])
    writes = []
    // The page takes its views from the service, which already has the new scroll position, so
    // this request changes nothing and writes nothing.
    expect(await page.send()).toEqual(persisted)
    expect(writes).toEqual([])
  })

  test('gets the same reply again, but never replaced by another', async () => {
    const draft = untitledDocument()
    const page = await open(draft)
    const first = page.request({ [draft.id]: 'one' })
    const answer = await service.checkpoint(page.window.id, first)
    writes = []
    // A copy is sent, so the repeated request has to be recognised by its contents and not by
    // identity.
    expect(await service.checkpoint(page.window.id, structuredClone(first))).toEqual(answer)
    expect(writes).toEqual([])
    // The same sequence number with other contents is no repetition, and is refused.
    const another = { ...first, activeDocumentId: null }
    expect(await service.checkpoint(page.window.id, another)).toEqual(failed('stale-sequence'))
    // Moves the sequence on, after which even the exact first request is too old.
    await page.send()
    expect(await service.checkpoint(page.window.id, first)).toEqual(failed('stale-sequence'))
    // Gives the window a new context. The page keeps its former token and is therefore refused,
    // although its sequence is right.
    await service.initializeRenderer(page.window.id)
    expect(await page.send()).toEqual(failed('stale-context'))
  })

  test('that does not fit the window changes nothing', async () => {
    const [draft, other] = [untitledDocument(), untitledDocument()]
    const page = await open(draft, other)
    // In order: no request at all, one with most fields missing, one that leaves out the window's
    // documents, one with text for an unknown document, and one whose active document is unknown.
    const faults = [
      null,
      { contextToken: page.token, sequence: 1 },
      page.request({ [draft.id]: 'x' }, { documents: [] }),
      page.request({ [createStateId()]: 'x' }),
      page.request({ [draft.id]: 'x' }, { activeDocumentId: createStateId() }),
    ]
    for (const fault of faults) {
      expect(await service.checkpoint(page.window.id, fault)).toEqual(failed('invalid-data'))
    }
    expect(service.getWindow(page.window.id)?.documents).toEqual([draft, other])
    // The faulty requests have already raised the counters of the page: `x` now goes out as
    // revision 3 and `y` as revision 1. Gaps in revisions and sequences are thus accepted.
    expect(await page.send({ [draft.id]: 'x', [other.id]: 'y' })).toEqual(persisted)
  })

  test('that cannot be written stays in memory, and the next one of any window writes it', async () => {
    const draft = untitledDocument()
    const [page, other] = [await open(draft), await open(untitledDocument())]
    atWrite = fail('recovery')
    const request = page.request({ [draft.id]: 'typed' })
    expect(await service.checkpoint(page.window.id, request)).toEqual(notStored)
    expect(storedRecords()).toEqual([])
    atWrite = () => {}
    // Sent by the other window, whose own text has not changed, yet it brings the waiting text of
    // the first one to disk.
    expect(await other.send()).toEqual(persisted)
    expect(storedRecords()).toMatchObject([{ markdown: 'typed' }])
    // The same request now succeeds, so the earlier failure was not kept as its final answer.
    expect(await service.checkpoint(page.window.id, request)).toEqual(persisted)
    const { documentContents } = await service.initializeRenderer(page.window.id)
    expect(documentContents).toEqual([{ documentId: draft.id, contentRevision: 1, markdown: 'typed' }])
  })
})

test('unsaved text that finds no room is written as soon as there is some, and pages learn of it', async () => {
  // Only these two timers are replaced, so that file access goes on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const draft = untitledDocument()
  const page = await open(draft)
  atWrite = fail('recovery')
  await service.checkpoint(page.window.id, page.request({ [draft.id]: 'typed' }))
  // Writes fail throughout these six seconds, so nothing is stored and the pages must not be told
  // that storage is back.
  await vi.advanceTimersByTimeAsync(6000)
  expect(storedRecords()).toEqual([])
  expect(onStorageReturn).not.toHaveBeenCalled()
  atWrite = () => {}
  await vi.advanceTimersByTimeAsync(60_000)
  vi.useRealTimers()
  // Advancing the clock does not wait for the file access it sets off, so the result is polled for
  // with real timers.
  await vi.waitFor(() => expect(onStorageReturn).toHaveBeenCalledOnce(), 60_000)
  expect(storedRecords()).toMatchObject([{ markdown: 'typed' }])
})

test('while the disk of the session does not respond, everything else goes on', async () => {
  const draft = untitledDocument()
  const page = await open(draft)
  let respond = () => {}
  // Each write hangs until `respond` is called, which settles the most recent one.
  atWrite = () => new Promise((resolve) => (respond = resolve))
  const obstacle = expect.stringContaining('The disk does not answer.')
  const silent = { status: 'failed', reason: 'storage-unavailable', obstacle }
  // The reply arrives although the write has neither succeeded nor failed.
  expect(await page.send({ [draft.id]: 'one' })).toEqual(silent)
  expect(await page.send({ [draft.id]: 'two' })).toEqual(silent)
  // Giving null calls the save off. It still receives `two`, which shows that saving works from
  // memory and not from the records on disk.
  const write = vi.fn(async () => null)
  expect(await service.saveDocument(page.window.id, draft.id, write)).toEqual({ status: 'cancelled' })
  expect(write.mock.lastCall).toMatchObject([{ markdown: 'two' }])
  // Replaced before the held write is released, so that the writes after it pass at once.
  atWrite = () => {}
  respond()
  await vi.waitFor(() => expect(storedRecords()).toMatchObject([{ markdown: 'two' }]), 60_000)
})

describe('a save', () => {
  // What a save reports: the snapshot of the file, under the id the document already has.
  const onDisk = (document: DocumentSnapshot, markdown: string): WrittenDocument => ({
    snapshot: { ...fileDocument('saved.md', markdown), id: document.id },
    markdown,
  })

  test('leaves what was typed meanwhile unsaved', async () => {
    const draft = untitledDocument()
    const page = await open(draft)
    await page.send({ [draft.id]: 'one' })
    const result = await service.saveDocument(page.window.id, draft.id, async ({ markdown }) => {
      // Typed while the file is being written. The save covers revision 1, so the document takes
      // the title of the file but stays unsaved at revision 2.
      expect(await page.send({ [draft.id]: 'two' })).toEqual(persisted)
      expect(service.hasPendingSave(draft.id)).toBe(true)
      return onDisk(draft, markdown)
    })
    expect(result).toEqual(persisted)
    expect(service.getDocument(draft.id)).toMatchObject({
      title: 'saved.md',
      content: { contentRevision: 2 },
    })
    expect(storedRecords()).toMatchObject([{ markdown: 'two' }])
    expect(service.hasPendingSave(draft.id)).toBe(false)
  })

  test('waits for the one before, and can be given up or fail without a trace', async () => {
    const draft = untitledDocument()
    const page = await open(draft)
    await page.send({ [draft.id]: 'one' })
    const first = service.saveDocument(page.window.id, draft.id, async () => {
      await page.send({ [draft.id]: 'two' })
      return null
    })
    // Requested before `two` was typed but run after the first save, so the text it gets is read
    // when its turn comes. Its error reaches the caller and the record stays dirty.
    const second = service.saveDocument(page.window.id, draft.id, async ({ markdown }) => {
      throw new Error(markdown)
    })
    expect(await first).toEqual({ status: 'cancelled' })
    await expect(second).rejects.toThrow('two')
    expect(storedRecords()).toMatchObject([{ status: 'dirty', markdown: 'two' }])
  })

  test('that the state does not learn of is completed by the next commit', async () => {
    const draft = untitledDocument()
    const page = await open(draft)
    await page.send({ [draft.id]: 'one' })
    atWrite = fail('state')
    const save = service.saveDocument(page.window.id, draft.id, async ({ markdown }) =>
      onDisk(draft, markdown),
    )
    expect(await save).toEqual(notStored)
    // The record already tells that the text was saved and under which title, although the state
    // file could not be written.
    expect(storedRecords()).toMatchObject([{ status: 'saved', document: { title: 'saved.md' } }])
    atWrite = () => {}
    // The next commit brings the state up to date, after which the record is no longer needed and
    // goes.
    await service.flush(page.window.id)
    expect(storedRecords()).toEqual([])
    expect(storedState().session.windows[0]?.documents).toMatchObject([{ content: { kind: 'disk' } }])
  })
})

describe('the end of a document', () => {
  test('discards unsaved text for good, and only on an explicit request', async () => {
    const [draft, note] = [untitledDocument(), fileDocument('note.md', 'saved')]
    const page = await open(draft, note)
    await page.send({ [draft.id]: 'typed' })
    // Taken after typing. Ending a document compares these snapshots with the current ones, so
    // they stand for what the user was shown.
    const documents = service.getWindow(page.window.id)?.documents ?? []
    // Without permission to discard, the unsaved draft blocks the request, and both documents
    // stay.
    await expect(service.endDocuments(page.window.id, documents, false)).rejects.toThrow(
      'Cannot close unsaved',
    )
    // `draft` is the snapshot from before the typing, so it is refused even though discarding is
    // allowed.
    expect(await service.endDocuments(page.window.id, [draft], true)).toEqual(failed('stale-sequence'))
    expect(await service.endDocuments(page.window.id, documents.slice(0, 1), true)).toEqual(persisted)
    // The draft was the active document; the remaining note takes its place.
    expect(storedState().session.windows[0]).toMatchObject({ documents: [note], activeDocumentId: note.id })
    expect(storedRecords()).toEqual([])
  })

  test.each(['recovery', 'state'])(
    'is called off when newer text arrives while the %s is written',
    async (part) => {
      const draft = untitledDocument()
      const page = await open(draft)
      await page.send({ [draft.id]: 'old' })
      let newer: Promise<unknown> | undefined
      atWrite = (path) => {
        // Assigned once only, since the newer checkpoint causes writes of its own that come
        // through here again. Its promise is not awaited, so the write in progress can go on.
        if (path.includes(part)) newer ??= page.send({ [draft.id]: 'new' })
      }
      const documents = service.getWindow(page.window.id)?.documents ?? []
      expect(await service.endDocuments(page.window.id, documents, true)).toEqual(failed('stale-sequence'))
      expect(await newer).toEqual(persisted)
      // The newer text wins on disk too, whichever of the two files was being written when it
      // arrived.
      expect(storedRecords()).toMatchObject([{ status: 'dirty', markdown: 'new' }])
      expect(storedState().session.windows[0]?.documents).toHaveLength(1)
    },
  )

  test('is taken back from the state file also when the newer checkpoint is refused', async () => {
    const draft = untitledDocument()
    const page = await open(draft)
    await page.send({ [draft.id]: 'typed' })
    let refused: Promise<unknown> | undefined
    atWrite = (path) => {
      // This checkpoint lists no documents and does not fit the window. It still arrives while the
      // end is being written, which is enough to call that off.
      if (path.includes('state')) refused ??= page.send({}, { documents: [] })
    }
    const documents = service.getWindow(page.window.id)?.documents ?? []
    expect(await service.endDocuments(page.window.id, documents, true)).toEqual(failed('stale-sequence'))
    expect(await refused).toEqual(failed('invalid-data'))
    // The state file was being written without the document, so it has to be written again with
    // it.
    expect(storedState().session.windows[0]?.documents).toHaveLength(1)
    expect(storedRecords()).toMatchObject([{ status: 'dirty', markdown: 'typed' }])
  })

  test('makes no failure of what another program does to its file meanwhile', async () => {
    const note = fileDocument('note.md', 'saved')
    const page = await open(note)
    let observed: Promise<unknown> | undefined
    atWrite = () => {
      // An observation of the file is not new text from the page, so the end goes through and both
      // calls succeed.
      observed ??= service.observeDisk(page.window.id, note.id, null)
    }
    expect(await service.endDocuments(page.window.id, [note], false)).toEqual(persisted)
    expect(await observed).toEqual(persisted)
  })

  test('takes place even when it cannot be written', async () => {
    const draft = untitledDocument()
    const page = await open(draft)
    await page.send({ [draft.id]: 'typed' })
    const documents = service.getWindow(page.window.id)?.documents ?? []
    atWrite = fail('state')
    // The reply tells of the failure, yet the document is gone from memory. The files follow with
    // the next flush that can write.
    expect(await service.endDocuments(page.window.id, documents, true)).toEqual(failed('storage-unavailable'))
    expect(service.getWindow(page.window.id)?.documents).toEqual([])
    atWrite = () => {}
    await service.flush(page.window.id)
    expect(storedState().session.windows[0]?.documents).toEqual([])
    expect(storedRecords()).toEqual([])
  })
})

describe('closing', () => {
  // Snapshots as they are now. A window that the service no longer holds is left out.
  const windowsOf = (...pages: Page[]) => pages.flatMap(({ window }) => service.getWindow(window.id) ?? [])

  test('one window leaves the others; the last one is remembered', async () => {
    const [first, second] = [await open(untitledDocument()), await open(untitledDocument())]
    // The second argument names the one window that closes; without it, as in the next test, the
    // whole session ends.
    expect(await service.closeWindows(windowsOf(second), second.window.id)).toBe(true)
    // Another window is still open, so none is remembered as the last. Closing that one fills
    // `lastWindow`.
    expect(storedState().session).toMatchObject({ windows: [{ id: first.window.id }], lastWindow: null })
    expect(await second.send()).toEqual(failed('stale-context'))
    expect(await service.closeWindows(windowsOf(first), first.window.id)).toBe(true)
    expect(storedState().session).toMatchObject({ windows: [], lastWindow: { id: first.window.id } })
  })

  test('all windows ends the session with what is saved', async () => {
    const [draft, note] = [untitledDocument(), fileDocument('note.md', 'saved')]
    const page = await open(draft, note)
    await page.send({ [draft.id]: 'typed' })
    // Taken before the second text, so it no longer matches when it is used to close, and the
    // answer is `false`.
    const outdated = windowsOf(page)
    await page.send({ [draft.id]: 'typed more' })
    expect(await service.closeWindows(outdated)).toBe(false)
    expect(await service.closeWindows(windowsOf(page))).toBe(true)
    // The note, which is saved, stays listed for the closed session, while the draft is dropped
    // together with its record.
    expect(storedState().session).toMatchObject({ lifecycle: 'closed', windows: [{ documents: [note] }] })
    expect(storedRecords()).toEqual([])
    expect(await page.send()).toEqual(failed('stale-context'))
  })

  test('that cannot be written leaves everything as it was, unless that is accepted', async () => {
    const draft = untitledDocument()
    const page = await open(draft)
    await page.send({ [draft.id]: 'typed' })
    atWrite = fail('state')
    // Rejects and does not answer `false`, which sets a failing disk apart from outdated
    // snapshots. The session goes on running with its text.
    await expect(service.closeWindows(windowsOf(page))).rejects.toThrow(StorageError)
    expect(storedRecords()).toMatchObject([{ status: 'dirty', markdown: 'typed' }])
    expect(service.getState().session.lifecycle).toBe('running')
    // The last argument accepts that nothing can be written. The state in memory is then closed
    // while `atWrite` still fails.
    expect(await service.closeWindows(windowsOf(page), undefined, false)).toBe(true)
    expect(service.getState().session.lifecycle).toBe('closed')
  })

  test('waits for nothing that a save still does', async () => {
    const draft = untitledDocument()
    const page = await open(draft)
    await service.saveDocument(page.window.id, draft.id, async () => {
      // Asked from within the save: the answer is `false` at once, since waiting here for the save
      // to end would wait for this very callback.
      expect(await service.closeWindows(windowsOf(page))).toBe(false)
      // Moving the document is refused for as long as its save is running.
      await expect(
        service.relocateDocument(page.window.id, draft.id, { path: '/', canonicalPath: '/', key: '' }, ''),
      ).rejects.toThrow('while saving')
      return null
    })
  })
})

describe('the state', () => {
  test('changes its folders with a new context, and loses no document in passing', async () => {
    const page = await open(untitledDocument())
    const change = (changes: Partial<WindowSnapshot>) =>
      service.commitState((state) => {
        // Applies the same changes to every window; the test has just one.
        const windows = state.session.windows.map((window) => ({ ...window, ...changes }))
        return { ...state, session: { ...state.session, windows } }
      })
    // A plain change of state may not drop documents; that is left to `endDocuments` and to
    // closing.
    await expect(change({ documents: [] })).rejects.toThrow('explicit end')
    // A new time of activation leaves the context valid, so the page can go on with its token.
    await change({ lastActivatedAtMs: 7 })
    expect(await page.send()).toEqual(persisted)
    // Another workspace makes the page's token stale. The workspace is also entered among the
    // recent ones.
    await change({ workspace: workspaceOf('a') })
    expect(await page.send()).toEqual(failed('stale-context'))
    expect(storedState().recentWorkspaces).toMatchObject([{ workspace: workspaceOf('a') }])
  })

  test('takes a window once, and a document in one window', async () => {
    const draft = untitledDocument()
    const page = await open(draft)
    await expect(service.attachWindow(page.window, [{ documentId: draft.id, markdown: '' }])).rejects.toThrow(
      'already attached',
    )
    // A new window around a document that the first window already owns.
    await expect(open(draft)).rejects.toThrow('Invalid document owner')
    // The window has a document but no text comes with it, so it cannot be attached.
    await expect(service.attachWindow(windowOf([untitledDocument()]), [])).rejects.toThrow('Invalid window')
  })
})
