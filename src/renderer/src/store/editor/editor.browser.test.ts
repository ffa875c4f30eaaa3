/*
 * Drives the editor store through whole scenarios and checks the tabs that result. Four saved
 * documents are open before a test runs, with b as the current one, so a message about `/b.md`
 * concerns the tab on view. Main-process messages come in through `main.push` or the emitter, and
 * reach the store only after the test has called the matching `LISTEN_FOR_` method. What the store
 * sends out is read back from `main.sent` or from the `save` and `close` mocks, which change no
 * tab themselves.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { emitter } from '../../bus'
import { documentText } from '../../documentText/textPieces'
import { notification } from '../../notification'
import { beginPage, fileOnDisk, main } from '../../testing/fakeMain'
import { usePreferencesStore } from '../preferences'
import { type SaveResult, setSessionActions } from '../sessionActions'
import { createDocumentState, useEditorStore } from '.'
import { listToTree } from './outline'

let store: ReturnType<typeof useEditorStore>
const close = vi.fn(async (_: readonly string[]) => {})
/**
 * The default answer is neither a success nor a failure. A test that needs failures queues them in
 * front of it.
 */
const save = vi.fn(async (): Promise<SaveResult> => ({ status: 'canceled' }))

// Only `close` has its calls cleared here; the test that counts saves clears `save` itself.
beforeEach(() => {
  beginPage()
  close.mockClear()
  setSessionActions({
    checkpoint: async () => ({ status: 'failed', reason: 'stale-context' }),
    scheduleCheckpoint() {},
    findHeld: () => null,
    captureView() {},
    save,
    saveAll: async () => {},
    create: async () => {},
    close,
  })
  store = useEditorStore()
  for (const id of ['a', 'b', 'c', 'd']) {
    // The text equals `lastSavedMarkdown`, so a tab starts without unsaved text, and a file that
    // brings `mine\n` brings nothing new.
    const text = { markdown: 'mine\n', lastSavedMarkdown: 'mine\n', trimTrailingNewline: 1 } as const
    store.tabs.push(createDocumentState({ pathname: `/${id}.md`, filename: `${id}.md`, ...text }, id))
  }
  store.SWITCH_TAB_BY_INDEX(1)
})

const order = () => store.tabs.map(({ id }) => id).join('')
const tab = (id: string) => store.findTab(id) ?? expect.fail(`No tab ${id}`)

// The moved tab is taken out first and then put in front of the target: a before c turns abcd into
// bcd and then bacd. A null target means the end of the row, while the tab itself or an unknown id
// leaves the order alone. The current tab remains b, even when b is the one that moves.
test.each([
  ['b', 'a', 'bacd'],
  ['a', 'c', 'bacd'],
  ['a', null, 'bcda'],
  ['c', 'c', 'abcd'],
  ['a', 'gone', 'abcd'],
])('tab %s moved before %s', (fromId, toId, expected) => {
  store.EXCHANGE_TABS_BY_ID({ fromId, toId })
  expect(order()).toBe(expected)
  expect(store.currentFile?.id).toBe('b')
})

test('the tabs go round, and a neighbour takes the place of one that ends', () => {
  store.SWITCH_TAB_BY_INDEX(3)
  // From d, the last tab, the step forward wraps round to a, and the step back from a wraps round
  // to d.
  store.CYCLE_TABS(true)
  expect(store.currentFile?.id).toBe('a')
  store.CYCLE_TABS(false)
  expect(store.currentFile?.id).toBe('d')
  // The current tab d has no neighbour on its right, so c takes over. Ending a afterwards must not
  // disturb c, because a is not the current tab.
  store.FORCE_CLOSE_TAB(tab('d'))
  expect(store.currentFile?.id).toBe('c')
  store.FORCE_CLOSE_TAB(tab('a'))
  expect(store.currentFile?.id).toBe('c')
})

test('closing asks for documents to be ended; it ends none', () => {
  // This makes c the one tab with unsaved text, so closing the saved ones names a, b and d.
  // Closing the others than a still names c: being unsaved does not exempt it from the request.
  store.MARK_EDITED('c')
  store.CLOSE_SAVED_TABS()
  store.CLOSE_OTHER_TABS(tab('a'))
  store.CLOSE_TAB()
  expect(close.mock.calls).toEqual([[['a', 'b', 'd']], [['b', 'c', 'd']], [['b']]])
  expect(order()).toBe('abcd')
})

const onDisk = (markdown: string) => fileOnDisk('/b.md', markdown)

// The columns are the case, the typed text, the text written to disk, the expected tab and the
// number of notices. Only the second case asks the user, since there the disk differs both from
// the typed text and from the last saved one. In the last case the disk still holds `mine\n`, so
// `typed\n` is simply unsaved.
test.each([
  ['a saved document follows its file', 'mine\n', 'other\n', { markdown: 'other\n', isSaved: true }, 0],
  [
    'unsaved text stays until the user agrees',
    'typed\n',
    'other\n',
    { diskConflict: true, isSaved: false },
    1,
  ],
  ['the same text is no change', 'typed\n', 'typed\n', { lastSavedMarkdown: 'typed\n' }, 0],
  ['nor is a file that was only touched', 'typed\n', 'mine\n', { markdown: 'typed\n', isSaved: false }, 0],
])('a file changes on disk: %s', (_, typed, written, expected, notices) => {
  store.LISTEN_FOR_FILE_CHANGE()
  store.LISTEN_FOR_CONTENT_CHANGE({ id: 'b', text: documentText([typed]) })
  const change = { pathname: '/b.md', data: onDisk(written), mtimeMs: 2 }
  main.push('lv::update-file', { type: 'change', change })
  // The same change arrives twice on purpose: the question must not be put a second time.
  main.push('lv::update-file', { type: 'change', change })
  expect(tab('b')).toMatchObject(expected)
  expect(tab('b').notifications).toHaveLength(notices)
  // Where no notice is expected this does nothing, and the state checked before must still hold.
  // Otherwise the user agrees, the text on disk replaces the typed one, and the notice goes away.
  tab('b').notifications[0]?.action(true)
  expect(tab('b')).toMatchObject(notices ? { markdown: written, isSaved: true } : expected)
  expect(tab('b').notifications).toEqual([])
})

test('what the user agrees to load comes into its own tab, also when files have exchanged their names', () => {
  store.LISTEN_FOR_FILE_CHANGE()
  store.LISTEN_FOR_CONTENT_CHANGE({ id: 'b', text: documentText(['typed\n']) })
  main.push('lv::update-file', {
    type: 'change',
    change: { pathname: '/b.md', data: onDisk('other\n'), mtimeMs: 2 },
  })
  // The question is already open when the names change. First b leaves `/b.md`, then a takes that
  // path, so an answer that looked its tab up by path would overwrite a.
  store.RENAME_IF_NEEDED({ src: '/b.md', dest: '/new.md' })
  store.RENAME_IF_NEEDED({ src: '/a.md', dest: '/b.md' })
  tab('b').notifications[0]?.action(true)
  expect(tab('b')).toMatchObject({ markdown: 'other\n', pathname: '/new.md', filename: 'new.md' })
  expect(tab('a').markdown).toBe('mine\n')
})

test('a file that is gone leaves its document unsaved until it is back', () => {
  store.LISTEN_FOR_FILE_CHANGE()
  main.push('lv::update-file', { type: 'unlink', change: { pathname: '/b.md', isDiskGone: false } })
  expect(tab('b')).toMatchObject({ isSaved: false, diskMissing: true, markdown: 'mine\n' })
  // This notice stands for a failed save; the return of the file must take it away as well.
  store.pushTabNotification({ tabId: 'b', msg: 'The disk is gone', exclusiveType: 'save_failed' })
  main.push('lv::update-file', {
    type: 'change',
    change: { pathname: '/b.md', data: onDisk('mine\n'), mtimeMs: 2 },
  })
  expect(tab('b')).toMatchObject({ diskMissing: false, notifications: [] })
})

test('a file that is back as it was leaves the text that was typed before the start', () => {
  store.LISTEN_FOR_FILE_CHANGE()
  store.LISTEN_FOR_CONTENT_CHANGE({ id: 'b', text: documentText(['typed\n']) })
  // Without `lastSavedMarkdown` there is no saved text to compare the file with, as for a document
  // whose unsaved text was kept from before the window opened.
  Object.assign(tab('b'), { lastSavedMarkdown: undefined, originSha256: 'other', diskMissing: true })
  const change = { pathname: '/b.md', data: onDisk('mine\n'), mtimeMs: 2 }
  main.push('lv::update-file', { type: 'change', change })
  expect(tab('b')).toMatchObject({ markdown: 'typed\n', isSaved: false, notifications: [] })
})

test('of a text that was typed before the start, the first question says whether it is the older one', () => {
  store.LISTEN_FOR_FILE_CHANGE()
  store.LISTEN_FOR_CONTENT_CHANGE({ id: 'b', text: documentText(['typed\n']) })
  Object.assign(tab('b'), {
    lastSavedMarkdown: undefined,
    diskConflict: true,
    keptSinceMs: Date.now() + 1000,
  })
  // The notice is read after each push: the first question speaks of age, and the second one only
  // says that the file has been changed again.
  const questions = ['theirs\n', 'other\n'].map((text) => {
    main.push('lv::update-file', {
      type: 'change',
      change: { pathname: '/b.md', data: onDisk(text), mtimeMs: 2 },
    })
    return tab('b').notifications[0]?.msg
  })
  expect(questions).toEqual([expect.stringContaining('earlier'), expect.stringContaining('has been changed')])
})

test('a file that is deleted and written anew has not been edited here', () => {
  store.LISTEN_FOR_FILE_CHANGE()
  // The missing file marks the tab as unsaved, although nothing was typed. The new text must
  // therefore load without a question, which `isSaved` alone could not decide.
  main.push('lv::update-file', { type: 'unlink', change: { pathname: '/b.md', isDiskGone: false } })
  const change = { pathname: '/b.md', data: onDisk('other\n'), mtimeMs: 2 }
  main.push('lv::update-file', { type: 'change', change })
  expect(tab('b')).toMatchObject({ markdown: 'other\n', isSaved: true, notifications: [] })
})

test.each([false, true])(
  'a file seen half written locks its tab until it is whole; in reading mode: %s',
  (readOnly) => {
    tab('b').readOnly = readOnly
    // `isLossy` marks bytes that could not be read as text. The lock it causes is temporary: whole
    // text gives back the `readOnly` value from before, so a tab in reading mode stays there and
    // another can be edited again.
    store.loadChange({ pathname: '/b.md', data: { ...onDisk('caf\ufffd'), isLossy: true } })
    expect(tab('b')).toMatchObject({ readOnly: true, notifications: [{ style: 'warn' }] })
    store.loadChange({ pathname: '/b.md', data: onDisk('café\n') })
    expect(tab('b')).toMatchObject({ readOnly, notifications: [] })
  },
)

test('a file whose line endings alone have changed keeps them, and the menu shows them', () => {
  store.LISTEN_FOR_FILE_CHANGE()
  // The text is the same as in the tab, so comparing texts alone would miss this change.
  const data = { ...onDisk('mine\n'), lineEnding: 'crlf', adjustLineEndingOnSave: true } as const
  main.push('lv::update-file', { type: 'change', change: { pathname: '/b.md', data, mtimeMs: 2 } })
  expect(tab('b')).toMatchObject({ lineEnding: 'crlf', adjustLineEndingOnSave: true, isSaved: true })
  expect(main.sent).toContainEqual(['lv::update-line-ending-menu', expect.anything(), 'crlf'])
})

test('a change for a tab that was closed meanwhile is reported', () => {
  const notify = vi.spyOn(notification, 'notify').mockResolvedValue()
  store.loadChange({ pathname: '/closed.md', data: onDisk('other\n') })
  expect(notify).toHaveBeenCalledOnce()
  notify.mockRestore()
})

test.each([
  ['is read anew', true, { encoding: { encoding: 'cp1252', isBom: false }, isSaved: true }],
  ['is written in the other one when it cannot be read so', false, { isSaved: false }],
])('a file in one old encoding for which another is chosen %s', async (_, isText, expected) => {
  store.LISTEN_FOR_FORMATS()
  tab('b').encoding = { encoding: 'cp1252', isBom: false }
  // The answer comes 10 ms late, so the store has to wait for it before it decides. With true the
  // tab stays saved and keeps its encoding at this point; with false it becomes unsaved, to be
  // written in the chosen encoding.
  const read = vi.fn(() => new Promise((resolve) => setTimeout(resolve, 10, isText)))
  main.handlers['lv::read-file-as'] = read
  const holdKeys = vi.spyOn(desktopBridge, 'holdKeys')
  emitter.emit('lv::set-file-encoding', 'cp1251')
  // The next key comes after it.
  await holdKeys.mock.lastCall?.[0]
  expect(read).toHaveBeenCalledWith('/b.md', 'cp1251')
  expect(tab('b')).toMatchObject(expected)
})

test('how a document is written changes for its own sake, and never while it is only read', () => {
  store.LISTEN_FOR_FORMATS()
  // The line ending is `lf` already, and choosing it again must not make the document unsaved.
  store.SET_LINE_ENDING('lf')
  expect(tab('b').isSaved).toBe(true)
  // With 0 the final line break goes: `mine\n` becomes `mine`, which differs from the saved text.
  emitter.emit('lv::set-final-newline', 0)
  expect(tab('b')).toMatchObject({ isSaved: false, markdown: 'mine', trimTrailingNewline: 0 })
  store.SET_LINE_ENDING('crlf')
  tab('b').readOnly = true
  emitter.emit('lv::set-file-encoding', 'latin1')
  expect(tab('b')).toMatchObject({ lineEnding: 'crlf', encoding: { encoding: 'utf8' } })
})

test('an automatic save that fails is tried again, ever more rarely, until it is done', async () => {
  // Only these two timers are faked; the async advance below also lets the promises of a save
  // settle between them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  usePreferencesStore().autoSave = true
  save.mockClear()
  save.mockResolvedValueOnce({ status: 'failed' }).mockResolvedValueOnce({ status: 'failed' })
  store.LISTEN_FOR_CONTENT_CHANGE({ id: 'b', text: documentText(['typed']) })
  const counts: number[] = []
  // The counts are taken after 5, 10, 14 and 21 seconds, and once more 300 seconds later. The
  // second save follows the first within 5 seconds, but the third is still not due 4 seconds after
  // that. It gets the default answer `canceled`, which ends the attempts, so the long wait adds
  // none.
  for (const seconds of [5, 5, 4, 7, 300]) {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    counts.push(save.mock.calls.length)
  }
  vi.useRealTimers()
  expect(counts).toEqual([1, 2, 2, 3, 3])
})

test('of a row of clicks in the side bar the last one counts', () => {
  const first = store.BEGIN_SIDEBAR_OPEN('/x.md', true)
  // The same file is already on its way, so a repeated click starts no second request.
  expect(store.BEGIN_SIDEBAR_OPEN('/x.md', true)).toBe(null)
  const second = store.BEGIN_SIDEBAR_OPEN('/y.md', true)
  // The first request ends late, after the click on another file. It must not clear the newer one,
  // which the next line shows to be still pending.
  store.SETTLE_SIDEBAR_OPEN(first ?? 0, '/x.md')
  expect(store.BEGIN_SIDEBAR_OPEN('/y.md', true)).toBe(null)
  store.CANCEL_PENDING_SIDEBAR_OPEN()
  expect(main.sent).toContainEqual(['lv::cancel-pending-preview', second])
  expect(store.TAKE_OPEN_INTENT('/y.md')).toBe(null)
})

test('a file that is not on disk yet is saved where the user wants it, instead of being renamed', async () => {
  tab('c').isPendingCreation = true
  // With `isPendingCreation` set, renaming makes c the current tab and then takes the path of
  // saving under a chosen name.
  store.RENAME_FILE(tab('c'))
  await vi.waitFor(() => expect(save).toHaveBeenCalledWith('c', 'save-as'), 60_000)
})

test('the outline is a tree, whatever ranks are left out', () => {
  // The index is both text and slug, so the results below name headings by their position.
  const list = ([2, 3, 1, 3, 2, 2] as const).map((lvl, index) => {
    const text = `${index}`
    return { lvl, content: text, contentHtml: text, slug: text, githubSlug: text }
  })
  type Tree = { readonly content: string; readonly children: readonly Tree[] }
  const shape = (nodes: readonly Tree[]): string =>
    nodes.map(({ content, children }) => `${content}(${shape(children)})`).join('')
  // Heading 3 has rank 3 directly under rank 1, and still becomes a child of heading 2. The rank 2
  // headings after it are its siblings, not its parents.
  expect(shape(listToTree(list))).toBe('0(1())2(3()4()5())')
  store.UPDATE_TOC(list)
  // The title comes from the heading of rank 1, though two others stand before it.
  expect(store.documentTitle).toBe('2')
  store.SET_ACTIVE_HEADING('3')
  // The same headings return with new slugs. The active one is carried over by its position, so
  // `3` becomes `new3`.
  store.REFRESH_TOC(list.map((item) => ({ ...item, slug: `new${item.slug}` })))
  expect(store.activeHeadingSlug).toBe('new3')
})
