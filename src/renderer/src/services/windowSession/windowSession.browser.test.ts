/*
 * Runs a window session in a browser page against a fake main process and checks what passes
 * between the two. The checkpoint handler records a copy of each request and lets `answer` reply;
 * by default that is `accept`, which keeps the texts in `texts` and says which documents count as
 * saved. A test calls `start`, changes the editor store or pushes messages, and then waits with
 * `checkpointed`. These variables are shared by the tests, so they are renewed before each one,
 * after the previous session has been stopped.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createDefaultLayout } from '#common/applicationState/defaults'
import {
  type CheckpointResult,
  type DocumentUpdate,
  type Draft,
  LONGEST_CHECKPOINT_DELAY_MS,
  type WindowCheckpointRequest,
  type WindowInitialization,
} from '#common/applicationState/protocol'
import type { DocumentSnapshot } from '#common/applicationState/records'
import type { Preferences } from '#common/preferences/schema'
import { applyEdits } from '#common/textEdits'
import { subscribe } from '../../bus'
import { documentText } from '../../documentText/textPieces'
import { notification } from '../../notification'
import { useEditorStore } from '../../store/editor'
import { getSessionActions, scheduleWindowCheckpoint } from '../../store/sessionActions'
import { beginPage, main, opened, savedFile } from '../../testing/fakeMain'
import { startWindowSession } from '.'

/**
 * What each document holds at revision 0. A document without an entry in `texts` counts as still
 * having this text.
 */
const TEXT = 'saved text\n'

/**
 * In order of arrival. The length also numbers the receipts and tells `checkpointed` whether a new
 * request has come.
 */
let checkpoints: WindowCheckpointRequest[]
/**
 * Looked up anew for each request, so a test can replace it between two checkpoints of one
 * session.
 */
let answer: (request: WindowCheckpointRequest) => CheckpointResult | Promise<CheckpointResult>
let texts: Map<string, string>
/**
 * Does nothing at first, because it is called before the first test too, when no session has
 * started.
 */
let stop = () => {}

/** What the main process makes of a text or of a change to the one that it holds. */
function textOf(update: DocumentUpdate): string {
  if ('markdown' in update) return update.markdown
  const held = texts.get(update.documentId) ?? TEXT
  // An update without edits of its own refers to those of the last draft for the same document,
  // which were sent before it.
  return applyEdits(held, update.edits ?? draftOf(update.documentId).edits)
}

/**
 * Takes the newest draft. Without one it fails, which inside `vi.waitFor` means that it is tried
 * again.
 */
function draftOf(documentId: string): Draft {
  const drafts = main.sent.flatMap(([name, draft]) => (name === 'lv::state::draft' ? [draft as Draft] : []))
  return drafts.findLast((draft) => draft.documentId === documentId) ?? expect.fail('There was no draft')
}

/** What the main process makes of a checkpoint: a text that is not the saved one is a recovery copy. */
function accept({ documents, dirtyContents }: WindowCheckpointRequest): CheckpointResult {
  // The texts have to be stored first: the receipt below is worked out from them.
  for (const update of dirtyContents) texts.set(update.documentId, textOf(update))
  const receipt = documents.map(({ id, saveFormat }): DocumentSnapshot => {
    const saved = savedFile(id)
    // Both the text and the line endings have to match. The saved text with `crlf` endings would
    // be a recovery copy as well.
    const isSaved = (texts.get(id) ?? TEXT) === TEXT && saveFormat.lineEnding === 'lf'
    return { ...saved, saveFormat, ...(!isSaved && { content: { kind: 'recovery', contentRevision: 1 } }) }
  })
  // The handler adds a request to the list before it is answered, so the first receipt has
  // revision 1.
  return { status: 'persisted', receipt: { metadataRevision: checkpoints.length, documents: receipt } }
}

/**
 * The last document is the active one; with no documents there is none. Each text starts at
 * revision 0.
 */
function initialization(documents: readonly DocumentSnapshot[]): WindowInitialization {
  return {
    context: { contextToken: 'first' },
    snapshot: {
      id: 'window',
      updatedAtMs: 1,
      lastActivatedAtMs: 1,
      workspace: null,
      layout: createDefaultLayout(),
      projectView: { roots: [] },
      geometry: { normalBounds: { x: 0, y: 0, width: 1, height: 1 }, maximized: false, displayId: null },
      documents,
      activeDocumentId: documents.at(-1)?.id ?? null,
    },
    documentContents: documents.map(({ id }) => ({ documentId: id, contentRevision: 0, markdown: TEXT })),
    preferences: { language: 'en' } as Preferences,
    projectRoots: { revision: 0, reason: 'restore', roots: [] },
    documentStatuses: [],
    persistenceAvailable: true,
  }
}

/**
 * A session makes a checkpoint soon after it starts. It is awaited here, so that a test does not
 * take it for the result of its own changes.
 */
async function start(...documents: readonly DocumentSnapshot[]) {
  main.handlers['lv::state::get-window-initialization'] = () => initialization(documents)
  stop = await startWindowSession()
  await checkpointed()
  return useEditorStore()
}

/** Waits for the checkpoint that is scheduled, and returns what it carried. */
async function checkpointed(): Promise<WindowCheckpointRequest> {
  // Counted at the time of the call: a checkpoint that came earlier does not end the wait. It has
  // to be called before the expected one arrives.
  const count = checkpoints.length
  await vi.waitFor(() => expect(checkpoints.length).toBeGreaterThan(count), 60_000)
  // A request is recorded before its answer gets back to the page. One turn of the timer lets the
  // page take in an answer that is given at once; one that is held back is not awaited.
  await new Promise((resolve) => setTimeout(resolve))
  const latest = checkpoints.at(-1)
  if (!latest) throw new Error('There was no checkpoint')
  return latest
}

beforeEach(() => {
  stop()
  beginPage()
  checkpoints = []
  texts = new Map()
  answer = accept
  main.handlers['lv::state::checkpoint'] = (request: WindowCheckpointRequest) => {
    // A copy, so that later changes to the request's objects cannot alter what was recorded.
    checkpoints.push(structuredClone(request))
    return answer(request)
  }
})

test.each([
  ['after its documents', ['a', 'b'], ['a', 'b', 'early']],
  ['with its documents', ['early', 'b'], ['early', 'b']],
])('a window that starts shows what was opened meanwhile, when it comes %s', async (_, given, shown) => {
  main.handlers['lv::state::get-window-initialization'] = () => {
    // Pushed while the page still waits for its initialization. If that lists `early` too, there
    // must be one tab for it, in its listed place; otherwise it comes last. Either way it becomes
    // the current file, although the initialization names `b` as active.
    main.push('lv::state::document-opened', opened(savedFile('early'), 'early\n'))
    return initialization(given.map((id) => savedFile(id)))
  }
  stop = await startWindowSession()
  const editor = useEditorStore()
  await vi.waitFor(() => expect(editor.tabs.map(({ id }) => id)).toEqual(shown), 60_000)
  expect(editor.currentFile?.id).toBe('early')
  expect(main.sent).toContainEqual(['lv::window-initialized'])
})

test('a double click on a file that is still opening makes a lasting tab', async () => {
  const editor = await start(savedFile('a'))
  const requestId = editor.BEGIN_SIDEBAR_OPEN('/notes/b.md', true) ?? 0
  // The second click comes before the document does. The document still arrives with `preview:
  // true`, so the tab can only be a lasting one if the click was remembered.
  editor.FOCUS_FILE('/notes/b.md')
  const payload = opened(savedFile('b', '/notes/b.md'), TEXT)
  main.push('lv::state::document-opened', { ...payload, options: { preview: true, requestId } })
  await vi.waitFor(() => expect(editor.currentFile).toMatchObject({ id: 'b', isPreview: false }), 60_000)
})

test.each([
  ['click', 'SIDEBAR::focus-tree'],
  ['double click', 'editor-focus'],
] as const)('a file that comes after a %s moves the focus, but not out of a field', async (click, event) => {
  const editor = await start(savedFile('a'))
  const moves = vi.fn()
  // `subscribe` returns the function that ends the subscription, which is called here when the
  // test is over.
  onTestFinished(subscribe(event, moves))
  const open = async (id: string) => {
    const requestId = editor.BEGIN_SIDEBAR_OPEN(`/notes/${id}.md`, true) ?? 0
    if (click === 'double click') editor.FOCUS_FILE(`/notes/${id}.md`)
    const payload = opened(savedFile(id, `/notes/${id}.md`), TEXT)
    main.push('lv::state::document-opened', { ...payload, options: { preview: true, requestId } })
    await expect.poll(() => editor.currentFile?.id).toBe(id)
  }
  await open('b')
  expect(moves).toHaveBeenCalledOnce()
  const query = document.body.appendChild(document.createElement('input'))
  onTestFinished(() => query.remove())
  // With the caret in a field, opening `c` must not move the focus: the count stays at the one
  // call that `b` caused.
  query.focus()
  await open('c')
  expect(moves).toHaveBeenCalledOnce()
})

test('a new text is sent once, and the main process decides whether it counts as saved', async () => {
  const editor = await start(savedFile('a'))
  editor.LISTEN_FOR_CONTENT_CHANGE({ id: 'a', text: documentText(['new text\n']) })
  expect(editor.currentFile?.isSaved).toBe(false)
  const { dirtyContents, sequence } = await checkpointed()
  expect(dirtyContents).toMatchObject([{ documentId: 'a', contentRevision: 1 }])
  // Only the changed word travels: "saved text" becomes "new text" by replacing "saved" with
  // "new". It may go in a draft or in the checkpoint, but not in both.
  expect(JSON.stringify([main.sent, dirtyContents]).match(/"text":"new"/g)).toHaveLength(1)
  expect(texts.get('a')).toBe('new text\n')
  // Nothing has changed since, so no text goes along, yet the sequence still rises by one. The
  // receipt again reports a recovery copy, and the tab stays unsaved.
  scheduleWindowCheckpoint()
  expect(await checkpointed()).toMatchObject({ dirtyContents: [], sequence: sequence + 1 })
  expect(editor.currentFile?.isSaved).toBe(false)

  // Typing the saved text again makes `accept` leave out the recovery copy, and the tab counts as
  // saved once that receipt is in.
  editor.LISTEN_FOR_CONTENT_CHANGE({ id: 'a', text: documentText([TEXT]) })
  await checkpointed()
  expect(editor.currentFile?.isSaved).toBe(true)
})

test('what is typed while a checkpoint is under way stays unsaved and goes with the next', async () => {
  const editor = await start(savedFile('a'))
  answer = (request) => {
    // This runs when the request has already left with the old text. Its receipt calls that text
    // saved, which must not be applied to the newer one.
    editor.LISTEN_FOR_CONTENT_CHANGE({ id: 'a', text: documentText(['typed meanwhile\n']) })
    return accept(request)
  }
  scheduleWindowCheckpoint()
  await checkpointed()
  expect(editor.currentFile?.isSaved).toBe(false)
  answer = accept
  // No checkpoint is scheduled here by the test: what was typed has to bring about the next one by
  // itself.
  await checkpointed()
  expect(texts.get('a')).toBe('typed meanwhile\n')
})

test('a long text that a checkpoint fetches from the editor asks for no other one', async () => {
  const editor = await start(savedFile('a'))
  const write = (text: string) =>
    editor.LISTEN_FOR_CONTENT_CHANGE({ id: 'a', text: documentText(['a line\n'.repeat(20_000), text]) })
  write('')
  await checkpointed()
  // Stands in for an editor that hands over its text only when asked. It unsubscribes first, so
  // that it writes just once.
  const stopFetching = subscribe('flush-active-editor', () => {
    stopFetching()
    write('typed\n')
  })
  scheduleWindowCheckpoint()
  await checkpointed()
  const count = checkpoints.length
  // Twice the longest delay is enough for any further checkpoint to show up. The fetched text went
  // with the one that asked for it, so none may follow.
  await new Promise((resolve) => setTimeout(resolve, 2 * LONGEST_CHECKPOINT_DELAY_MS))
  expect(checkpoints).toHaveLength(count)
  expect(texts.get('a')).toMatch(/typed\n$/)
})

test('text is stored even if typing never pauses', async () => {
  const editor = await start(savedFile('a'))
  let keys = 0
  // An edit every 20 ms leaves no pause. A delay that began anew with each edit would never end;
  // fewer than 50 edits means that the checkpoint came within about a second.
  const typing = setInterval(() => {
    keys += 1
    editor.MARK_EDITED('a')
  }, 20)
  await checkpointed()
  clearInterval(typing)
  expect(keys).toBeLessThan(50)
})

test('a failure is reported once, until something could be stored again', async () => {
  const notify = vi.spyOn(notification, 'notify').mockResolvedValue()
  const editor = await start(savedFile('a'))
  answer = () => ({ status: 'failed', reason: 'storage-unavailable' })
  for (const markdown of ['one\n', 'two\n']) {
    editor.LISTEN_FOR_CONTENT_CHANGE({ id: 'a', text: documentText([markdown]) })
    await checkpointed()
  }
  // After a failure the text goes out whole, as `markdown`, and not as a change to a text that may
  // not have been stored.
  expect(checkpoints.at(-1)?.dirtyContents).toMatchObject([{ markdown: 'two\n' }])
  expect(notify).toHaveBeenCalledOnce()
  notify.mockRestore()
})

test('that another tab could not be saved is taken back when it is saved', async () => {
  // `b` is last and therefore active, so the failure concerns a tab that is not shown.
  const editor = await start(savedFile('a'), savedFile('b'))
  const notices = () => document.body.textContent?.includes('The disk is full')
  main.push('lv::tab-save-failure', 'a', 'The disk is full')
  await vi.waitFor(() => expect(notices()).toBe(true), 60_000)
  const { saveFormat } = savedFile('a')
  main.push('lv::state::document-saved', {
    status: 'saved',
    document: savedFile('a'),
    savedMarkdown: TEXT,
    savedFormat: saveFormat,
    metadataRevision: 9,
  })
  await vi.waitFor(() => expect(notices()).toBe(false), 60_000)
  expect(editor.findTab('a')?.notifications).toEqual([])
})

test('a change that does not fit is followed by the whole text, without a notice', async () => {
  const notify = vi.spyOn(notification, 'notify').mockResolvedValue()
  const editor = await start(savedFile('a'))
  // Refuses an update that has a `sha256`, as a change to a held text does, and accepts a whole
  // text. The new text can reach `texts` only through the second kind.
  answer = (request) =>
    request.dirtyContents.some((update) => 'sha256' in update)
      ? { status: 'failed', reason: 'invalid-data' }
      : accept(request)
  editor.LISTEN_FOR_CONTENT_CHANGE({ id: 'a', text: documentText(['new\n']) })
  await vi.waitFor(() => expect(texts.get('a')).toBe('new\n'), 60_000)
  expect(notify).not.toHaveBeenCalled()
  notify.mockRestore()
})

test('a save goes on when a document was opened just then', async () => {
  const notify = vi.spyOn(notification, 'notify').mockResolvedValue()
  const editor = await start(savedFile('a'))
  answer = (request) => {
    // The first request lists one document and is refused while `b` is being opened. The next one
    // lists two and is accepted, after which the save goes on, without a notice.
    if (request.documents.length === 2) return accept(request)
    main.push('lv::state::document-opened', opened(savedFile('b'), TEXT))
    return { status: 'failed', reason: 'invalid-data' }
  }
  const write = vi.fn(() => ({ status: 'canceled' }) as const)
  main.handlers['lv::state::save-document'] = write
  await editor.FILE_SAVE({ waitForResult: true })
  expect(write).toHaveBeenCalledOnce()
  expect(notify).not.toHaveBeenCalled()
  notify.mockRestore()
})

// Without storage the user's file can still be written. After data that was refused, the save
// stops before `lv::state::save-document`.
test.each([
  ['storage-unavailable', true],
  ['invalid-data', false],
] as const)('after a checkpoint that failed with %s, a save goes on: %s', async (reason, isWritten) => {
  vi.spyOn(notification, 'notify').mockResolvedValue()
  const editor = await start(savedFile('a'))
  answer = () => ({ status: 'failed', reason })
  const write = vi.fn(() => ({ status: 'canceled' }) as const)
  main.handlers['lv::state::save-document'] = write
  await editor.FILE_SAVE({ waitForResult: true })
  expect(write).toHaveBeenCalledTimes(isWritten ? 1 : 0)
  vi.restoreAllMocks()
})

test('a checkpoint invalidates a draft whose change was taken back', async () => {
  const editor = await start(savedFile('a'))
  editor.LISTEN_FOR_CONTENT_CHANGE({ id: 'a', text: documentText(['regretted\n']) })
  const draft = ['lv::state::draft', expect.objectContaining({ contentRevision: 0 })]
  // The draft is based on revision 0. Looking every millisecond leaves time to take the change
  // back before a scheduled checkpoint carries it off.
  await vi.waitFor(() => expect(main.sent).toContainEqual(draft), { timeout: 10_000, interval: 1 })
  editor.LISTEN_FOR_CONTENT_CHANGE({ id: 'a', text: documentText([TEXT]) })
  await getSessionActions()?.checkpoint(null)
  // The text is the saved one again, but its revision has to move on from 0, or the draft would
  // still fit it.
  expect(checkpoints.at(-1)?.documents[0]?.content).not.toMatchObject({ contentRevision: 0 })
})

test('what is typed in a long text goes as a draft only while a checkpoint takes long', async () => {
  const editor = await start(savedFile('a'))
  // 20,000 lines of 7 characters, 140,000 in all.
  const long = 'a line\n'.repeat(20_000)
  const type = (typed: string) =>
    editor.LISTEN_FOR_CONTENT_CHANGE({ id: 'a', text: documentText([long, typed]) })
  type('one\n')
  await checkpointed()
  expect(main.sent.map(([name]) => name)).not.toContain('lv::state::draft')

  let finish = () => {}
  answer = async (request) => {
    await new Promise<void>((resolve) => {
      finish = resolve
    })
    return accept(request)
  }
  scheduleWindowCheckpoint()
  // Returns once the request is recorded, while its answer is still held back.
  await checkpointed()
  const typing = setInterval(() => type(`${performance.now()}\n`), 20)
  await vi.waitFor(() => draftOf('a'), 60_000)
  clearInterval(typing)
  // Lets the pending request end, so that it does not outlast the test.
  finish()
})

test('a part of a text is found at the revision that the main process holds', async () => {
  const editor = await start(savedFile('a'))
  const find = (text: string) => getSessionActions()?.findHeld('a', text)
  // "saved " takes up 6 characters, so "text" runs from 6 up to, but not including, 10. In "my
  // text" it starts at 3.
  expect(find('text')).toEqual({ documentId: 'a', contentRevision: 0, from: 6, to: 10 })
  editor.LISTEN_FOR_CONTENT_CHANGE({ id: 'a', text: documentText(['my text\n']) })
  await checkpointed()
  expect(find('text')).toEqual({ documentId: 'a', contentRevision: 1, from: 3, to: 7 })
  expect(find('saved text')).toBeNull()
})

test('an outdated report about a document changes nothing', async () => {
  const editor = await start(savedFile('a'))
  main.push('lv::state::document-relocated', savedFile('a', '/notes/new.md'), 50)
  // Its revision, 49, is below the 50 already applied, so the older path must not come back.
  main.push('lv::state::document-relocated', savedFile('a', '/notes/old.md'), 49)
  expect(editor.currentFile).toMatchObject({ filename: 'new.md', pathname: '/notes/new.md' })
  expect(globalThis.DIRNAME).toBe('/notes')
})

test('other folders leave the tabs alone, and void the old context', async () => {
  const editor = await start(savedFile('a'))
  // The new context lists no documents, yet the open tab stays.
  main.push('lv::state::context-changed', { ...initialization([]), context: { contextToken: 'second' } })
  expect(editor.tabs).toHaveLength(1)
  // Carries the token of the context that was replaced, so it must not start a close. The
  // checkpoint names only the second transaction, and its sequence starts again at 1.
  main.push('lv::state::prepare-close', { contextToken: 'first', transactionId: 'old' })
  main.push('lv::state::prepare-close', { contextToken: 'second', transactionId: 'now' })
  expect(await checkpointed()).toMatchObject({
    contextToken: 'second',
    sequence: 1,
    closeTransactionId: 'now',
  })
})

test('without a session nothing is saved', () => {
  // Once a session is stopped there are no actions to call, which is why other tests reach them
  // with `?.`.
  stop()
  expect(getSessionActions()).toBe(null)
})
