/*
 * Drives the project store from outside and compares what comes of it. Snapshots go straight into
 * APPLY_ROOTS, watcher records come through the fake main process, and name commands through the
 * bus. A test applies a root before it reports records, because these are addressed to the first
 * root in the list. Trees are compared as one line of text, file operations and notices as
 * recorded lists. The store and the revision counter are shared by the helpers and renewed for
 * each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { WorkspaceDescriptor } from '#common/applicationState/records'
import type { TreeRecord } from '#common/filesystem/watchRecords'
import { createPlatformPath } from '#common/platformPath'
import type { ProjectRoot, ProjectRootsSnapshot } from '#common/types/projectRoots'
import { emitter, subscribe } from '../../bus'
import { notification } from '../../notification'
import { beginPage, main } from '../../testing/fakeMain'
import { coverDocument } from '../../util/openDialogs'
import { usePreferencesStore } from '../preferences'
import { type ProjectTreeFolder, useProjectStore } from '.'

let project: ReturnType<typeof useProjectStore>
let revision: number

beforeEach(() => {
  beginPage()
  // Goes back to 0 together with the store's own count, which a new store begins at 0.
  revision = 0
  project = useProjectStore()
  project.LISTEN_FOR_UPDATE_PROJECT()
  project.LISTEN_FOR_SIDEBAR_CONTEXT_MENU()
  // Fixes the sort key, as the drawn text depends on the order of the files.
  usePreferencesStore().fileSortBy = 'title'
})
afterEach(() => {
  // Ends the store's scope and with it the side bar listeners; otherwise this store would also
  // answer the events of the next test.
  project.$dispose()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * With the default token, applying the same path again keeps its tree. A test that wants a fresh
 * tree has to pass another token.
 */
const root = (pathname: string, more: Partial<ProjectRoot> = {}): ProjectRoot => ({
  key: pathname,
  pathname,
  watchToken: 'first',
  status: 'ready',
  ...more,
})

function apply(reason: ProjectRootsSnapshot['reason'], ...roots: ProjectRoot[]): void {
  // Raised before use, so that the store does not drop the snapshot as an old one. No targetKey is
  // given.
  project.APPLY_ROOTS({ revision: ++revision, reason, roots })
}

function file(pathname: string, mtimeMs = 0): TreeRecord {
  const flags = { isFile: true, isDirectory: false, isMarkdown: true } as const
  // The birth time is the negated change time, so that sorting by one cannot pass for sorting by
  // the other: times 1, 3, 2 give births -1, -3, -2.
  return {
    type: 'add',
    change: { pathname, name: path.basename(pathname), birthTime: -mtimeMs, mtimeMs, ...flags },
  }
}

const gone = (type: 'unlink' | 'unlinkDir', pathname: string): TreeRecord => ({ type, change: { pathname } })

function report(...records: TreeRecord[]): void {
  // Read at the time of the call, so the records carry the current watch token even after a root
  // was watched anew.
  const { key: rootKey, watchToken } = project.roots[0] ?? {}
  main.push('lv::update-object-tree', { rootKey, watchToken, records })
}

/** "+" stands before a folded folder, "-" before an open one. */
function drawn(tree: ProjectTreeFolder | undefined = project.roots[0]?.tree): string {
  // Folders come before files and hold their own content in brackets: "+x(1.md 3.md) B.md" is a
  // folded x with two files, beside one file in the root. The root itself has no sign.
  const folders = tree?.folders.map(
    (folder) => `${folder.isCollapsed ? '+' : '-'}${folder.name}(${drawn(folder)})`,
  )
  return [...(folders ?? []), ...(tree?.files.map(({ name }) => name) ?? [])].join(' ')
}

const select = (pathname: string) => project.CHANGE_ACTIVE_ITEM(project.FIND_TREE_NODE(pathname) ?? null)

/**
 * Matches the root "/a" by its path, which is how captured and stored folds find their way to it.
 */
const workspace: WorkspaceDescriptor = {
  id: 'w',
  roots: [{ id: 'r', location: { path: '/a', canonicalPath: '/a', key: 'a' } }],
}
const captured = () => project.CAPTURE_PROJECT_VIEW(workspace).roots[0]?.collapsedPaths ?? []

function restore(collapsedPaths: readonly string[]): void {
  // The revision makes the token new each time, so the root gets an empty tree. The snapshot goes
  // first, because RESTORE_PROJECT_VIEW attaches folds only to roots that are in the list already.
  apply('restore', root('/a', { watchToken: `restored ${revision}`, status: 'loading' }))
  project.RESTORE_PROJECT_VIEW(workspace, { roots: [{ rootId: 'r', collapsedPaths }] })
}

describe('a tree', () => {
  test.each([
    ['title', 'asc', 'a.md n2.md n10.md z.md'],
    ['title', 'desc', 'z.md n10.md n2.md a.md'],
    ['modified', 'desc', 'a.md z.md n2.md n10.md'],
    ['created', 'asc', 'z.md a.md n2.md n10.md'],
  ] as const)('follows a change of the order to %s, %s', (fileSortBy, fileSortOrder, expected) => {
    apply('add', root('/a'))
    report(file('/a/n10.md', 1), file('/a/z.md', 3), file('/a/a.md', 2))
    // No tick passes before the next report, so the files must be in the new order at once: the
    // search that places n2.md relies on it.
    usePreferencesStore().SET_USER_PREFERENCE({ fileSortBy, fileSortOrder })
    // The second n2.md is ignored because the name is taken, so its time stays 1. It then ties
    // with n10.md under "modified" and stands first by name, though the order is "desc". The
    // change moves a.md from 2 to 9 and leaves its birth time alone.
    report(file('/a/n2.md', 1), file('/a/n2.md', 7), {
      type: 'change',
      change: { pathname: '/a/a.md', mtimeMs: 9 },
    })
    expect(drawn()).toBe(expected)
  })

  test('tells apart names that differ only in capitals', () => {
    apply('add', root('/a'))
    // The folders x and X compare equal and stand side by side, yet 3.md has to join 1.md in x.
    report(...['/a/x/1.md', '/a/X/2.md', '/a/x/3.md', '/a/b.md', '/a/B.md'].map((name) => file(name)))
    report(gone('unlink', '/a/b.md'), gone('unlinkDir', '/a/X'))
    expect(drawn()).toBe('+x(1.md 3.md) B.md')
    expect(project.FIND_TREE_NODE('/a/b.md')).toBeUndefined()
  })

  test.each([
    ['C:\\notes', 'C:\\notes\\pkg'],
    ['C:\\', 'C:\\pkg'],
  ])('in %s has the paths of the watcher, and finds them in any capitals', (pathname, folder) => {
    // Stubbed before the root is applied, because the tree normalizes and splits its paths with
    // this global. "C:\" already ends with a separator, so its children must not get a second one.
    vi.stubGlobal('path', createPlatformPath(true))
    vi.stubGlobal('fileUtils', {
      isSamePathSync: (a: string, b: string) => a.toLowerCase() === b.toLowerCase(),
    })
    apply('add', root(pathname))
    report(file(`${folder}\\a.md`))
    expect(project.FIND_TREE_NODE(folder.toUpperCase())?.pathname).toBe(folder)
    report(gone('unlink', `${folder}\\a.md`))
    // The folder stays when its last file goes; only an unlinkDir record takes it away.
    expect(drawn()).toBe('+pkg()')
  })

  test('takes nothing from an older list, an older watch or outside its root', () => {
    apply('add', root('/a'))
    // Carries the revision that was just used, so /b never joins the list.
    project.APPLY_ROOTS({ revision, reason: 'add', roots: [root('/a'), root('/b')] })
    main.push('lv::update-object-tree', { rootKey: '/a', watchToken: 'old', records: [file('/a/late.md')] })
    // "/ab" begins like "/a" but is a different folder, and "/a/../y.md" begins with "/a/" but
    // leads out of it.
    report(file('/ab/x.md'), file('/a/../y.md'))
    expect([project.roots.length, drawn()]).toEqual([1, ''])
  })

  test('finds a file by the real place of a linked root, and tells roots of one name apart', () => {
    apply('add', root('/home/notes', { key: '/mnt/disk' }), root('/work/notes'))
    report(file('/home/notes/x/a.md'))
    // The root is found by its key, but the file is not in the tree, so x has to stay folded.
    expect(project.REVEAL_PATH('/mnt/disk/x/other.md')).toBe(false)
    expect(drawn()).toBe('+x(a.md)')
    expect(project.REVEAL_PATH('/mnt/disk/x/a.md')).toBe(true)
    expect(drawn()).toBe('-x(a.md)')
    // Both roots are called "notes", so the label adds the parent folder. The rest is relative to
    // the root as it was opened, though the path was given by its real place.
    expect(project.FILE_LABEL('/mnt/disk/x/a.md')).toBe('notes — /home / x/a.md')
  })
})

describe('folds', () => {
  const both = () => report(file('/a/closed/1.md'), file('/a/open/2.md'))

  test('that were stored reach folders that are reported later; unsafe ones are dropped', () => {
    restore(['', 'closed', '../escape', '/absolute', 'C:\\absolute'])
    expect(captured()).toEqual(['', 'closed'])
    both()
    // Same token, now "ready": the tree stays and the restoring ends. Before this, a folder that
    // was not stored, such as open, came up unfolded; after it, new comes up folded like any new
    // folder.
    apply('status', root('/a', { watchToken: project.roots[0]?.watchToken }))
    report(file('/a/new/3.md'))
    expect(drawn()).toBe('+closed(1.md) +new(3.md) -open(2.md)')
    expect(captured()).toEqual(['', 'closed', 'new'])
  })

  test('stay when a root vanishes and returns', () => {
    apply('add', root('/a'))
    both()
    project.REVEAL_PATH('/a/open/2.md')
    report(gone('unlinkDir', '/a/closed'), gone('unlinkDir', '/a/open'))
    // While the root is unavailable, its tree is empty, yet the fold of closed must still be
    // captured.
    apply('status', root('/a', { status: 'unavailable' }))
    expect(captured()).toEqual(['closed'])
    // A new token brings a new tree, so the folds can only come from what the former entry
    // remembered.
    apply('status', root('/a', { watchToken: 'second', status: 'loading' }))
    both()
    expect(drawn()).toBe('+closed(1.md) -open(2.md)')
  })

  test('that are too many to store still bring back what was seen', () => {
    // All 2102 folders start folded. One that is missing from the stored list would normally come
    // back open, so the drawings are compared, not the lists.
    const files = [...Array.from({ length: 2100 }, (_, n) => file(`/a/big/${n}/x.md`)), file('/a/last/x.md')]
    apply('add', root('/a'))
    report(...files)
    const before = drawn()
    restore(captured())
    report(...files)
    expect(drawn()).toBe(before)
  })
})

test('a folder that opens has the focus, but does not take it from a dialog or the palette', async () => {
  const focus = vi.fn()
  const stop = subscribe('SIDEBAR::focus-root', focus)
  const uncover = coverDocument()
  apply('add', root('/a'))
  // The store looks for a dialog only after a tick, so the cover has to stay until then.
  await nextTick()
  uncover()
  const palette = document.body.appendChild(document.createElement('div'))
  palette.ariaModal = 'true'
  palette.appendChild(document.createElement('input')).focus()
  // The focused input inside a modal element counts as a dialog in use. Only the third call, after
  // the palette is gone, may give the focus.
  apply('add', root('/a'), root('/b'))
  await nextTick()
  palette.remove()
  apply('add', root('/a'), root('/b'), root('/c'))
  await nextTick()
  stop()
  expect(focus).toHaveBeenCalledOnce()
})

describe('a name', () => {
  let written: string[]
  let notices: string[]

  beforeEach(() => {
    written = []
    notices = []
    // Stands in for writing, moving and copying alike. A move is recorded as "old new"; trim drops
    // the space that an empty last argument leaves.
    const write = async (...paths: string[]) => void written.push(paths.join(' ').trim())
    vi.stubGlobal('fileUtils', {
      ...fileUtils,
      hasMarkdownExtension: (name: string) => name.endsWith('.md'),
      // Answers from the tree, which the recorded writes never change. A second commit is
      // therefore not stopped by finding the file of the first.
      pathExists: async (pathname: string) => project.FIND_TREE_NODE(pathname) !== undefined,
      outputFile: write,
      move: write,
      copy: write,
      isChildOfDirectory: () => false,
    })
    vi.spyOn(notification, 'notify').mockImplementation(
      async ({ message = '' }) => void notices.push(message),
    )
    apply('add', root('/a'))
    report(file('/a/x/old.md'))
    select('/a/x/old.md')
  })

  const refused = (name: string) => `"${name}" is not a name inside this folder.`
  const noFileName = 'Enter a file name. It cannot be "." or "..", or contain a slash.'

  // A new name may lead into subfolders but not out of the folder: from /a/x, "y/../../z" would
  // end at /a/z. A rename takes no slash at all. "..new.md" only begins with dots and is fine, and
  // "Meeting notes" gets its extension added.
  test.each([
    ['new', 'idea', ['/a/x/idea.md'], []],
    ['new', 'sub/idea.md', ['/a/x/sub/idea.md'], []],
    ['new', '', [], []],
    ['new', 'old', [], ['A file named "old.md" already exists in this folder.']],
    ['new', '..', [], [refused('..')]],
    ['new', 'y/../../z', [], [refused('y/../../z')]],
    ['rename', '..new.md', ['/a/x/old.md /a/x/..new.md'], []],
    ['rename', 'old.md', [], []],
    ['rename', 'Meeting notes', ['/a/x/old.md /a/x/Meeting notes.md'], []],
    ['rename', ' ', [], [noFileName]],
    ['rename', '.', [], [noFileName]],
    ['rename', '../out.md', [], [noFileName]],
    ['rename', 'Call 12/03', [], [noFileName]],
  ])('for %s, "%s", committed twice', async (action, name, expectedWrites, expectedNotices) => {
    if (action === 'new') emitter.emit('SIDEBAR::new', 'file')
    else emitter.emit('SIDEBAR::rename')
    project.nameInputValue = name
    // Both commits start before either is awaited, and still only one write or one notice may
    // result.
    await Promise.all([project.COMMIT_NAME_INPUT(), project.COMMIT_NAME_INPUT()])
    expect([written, notices, project.isEditingName]).toEqual([expectedWrites, expectedNotices, false])
  })

  test("has no extension when it is a folder's", async () => {
    report(file('/a/v1.2/notes.md'))
    select('/a/v1.2')
    emitter.emit('SIDEBAR::copy-cut', 'copy')
    select('/a')
    emitter.emit('SIDEBAR::paste')
    // The copy is "v1.2 (copy)", not "v1 (copy).2". Pasting starts from an event that returns
    // nothing to await, so the result is polled.
    await vi.waitFor(() => expect(written).toEqual(['/a/v1.2 /a/v1.2 (copy)']), 60_000)
  })
})
