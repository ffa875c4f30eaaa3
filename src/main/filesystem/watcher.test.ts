import { execFileSync, execSync } from 'node:child_process'
import {
  mkdirSync,
  mkdtempSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  watch,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { DesktopWindow } from 'shell'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { FileRecord, TreeUpdate } from '#common/filesystem/watchRecords'
import * as loading from '../diskProgram/loadMarkdownFile'
import { canMount } from '../diskProgram/testing/mounts'
import { preferenceDefaults } from '../preferences/preferenceFile'
import { contentSha256 } from './contentHash'
import { isUncPath, Watcher } from './watcher'
import { holdWatches } from './watching'

// Spying leaves the real functions at work but lets a test replace one, as is done below with
// `watch`.
vi.mock('node:fs', { spy: true })
// The disk's work is done in this process, so that a spy on `node:fs` or on `loadMarkdownFile`
// reaches the code that runs.
vi.mock('./diskProcess', () => import('./testing/localDisk'))

let root: string
let watcher: Watcher
let settings: ReturnType<typeof preferenceDefaults>
const observed: string[] = []
const notices: string[] = []
beforeEach(() => {
  root = realpathSync(mkdtempSync(join(tmpdir(), 'quirelle-test-')))
  // The first test of a project folder relies on this pattern: neither `drafts` nor the `c.md` in
  // it may appear among the records.
  settings = { ...preferenceDefaults(), treePathExcludePatterns: ['drafts'] }
  const preferences = {
    // Looks into `settings` at each call, so a later `beforeEach` can still put another object
    // there after the watcher has been made.
    getItem: <Key extends keyof typeof settings>(key: Key) => settings[key],
    getPreferredEol: () => 'lf' as const,
  }
  // These two lists serve all tests of the file, so what the last test left has to go.
  observed.length = 0
  notices.length = 0
  watcher = new Watcher(preferences, {
    onFileChange: (_, { type, change }) => observed.push(`${type} ${basename(change.pathname)}`),
    onNotice: (_, { title }) => notices.push(title),
  })
})
afterEach(() => {
  // The watcher ends first, so that removing the root is no event for it.
  watcher.close()
  rmSync(root, { recursive: true, force: true })
})

/** A window that keeps what is pushed to its page, as "type name" or "type name: text". */
function openWindow(id = 1, caughtUp = Promise.resolve()) {
  const files: string[] = []
  const tree: string[] = []
  const push = (_: string, value: FileRecord | TreeUpdate) => {
    // Both kinds of message come through the same `push`; only that for a tree has a list of
    // `records`.
    if ('records' in value) {
      tree.push(...value.records.map(({ type, change }) => `${type} ${basename(change.pathname)}`))
    } else {
      const { type, change } = value
      const text =
        type === 'unlink' ? (change.isDiskGone ? ' with its disk' : '') : `: ${change.data.markdown}`
      // A changed `a.md` that now holds "new" becomes "change a.md: new", and one lost together
      // with its mount "unlink a.md with its disk".
      files.push(`${type} ${basename(change.pathname)}${text}`)
    }
  }
  // Has just the members that these tests need. `caughtUp` gives the same promise at each call: by
  // default a settled one, for a page that is never behind.
  const window = {
    id,
    isDestroyed: false,
    page: { push, caughtUp: () => caughtUp },
  } as unknown as DesktopWindow
  return { window, files, tree }
}

async function watchRoot(window: DesktopWindow) {
  // Waits for the first status, whichever it is, and returns the mock, so that the caller can
  // check whether it was "ready" or "unavailable".
  const onStatus = vi.fn()
  watcher.watch(window, root, 'dir', { rootKey: root, watchToken: 'token', onStatus })
  await eventually(() => expect(onStatus).toHaveBeenCalled())
  return onStatus
}

/** Polling rests ten times as long as it works, which on a busy machine is many seconds. */
const eventually = (check: () => void) => vi.waitFor(check, 60_000)

/** Waits for exactly these records, in whatever order and however often, and takes them away. */
async function takeRecords(records: string[], expected: readonly string[]) {
  // The set drops repetitions, but a record that nobody expects still fails the comparison. Only
  // the found records are sorted here, so `expected` has to be written in sorted order.
  await eventually(() => expect([...new Set(records)].sort()).toEqual(expected))
  records.length = 0
}

const path = (...names: string[]) => join(root, ...names)

describe.each([false, true])('a project folder, polling: %s', (polling) => {
  beforeEach(() => {
    // Set before anything is watched; the same tests then run once with polling and once without.
    settings = { ...settings, watcherUsePolling: polling }
    mkdirSync(path('notes', 'deep'), { recursive: true })
    writeFileSync(path('notes', 'deep', 'a.md'), 'a')
    mkdirSync(path('drafts'))
    for (const name of ['b.md', 'image.png', 'drafts/c.md']) writeFileSync(path(name), name)
  })

  test('reports what is there, then what changes', async () => {
    const { window, tree } = openWindow()
    expect(await watchRoot(window)).toHaveBeenCalledWith('ready')
    // `splice(0)` empties the list as it hands it over, so that the next check sees only what came
    // after the first reading.
    expect(tree.splice(0).sort()).toEqual(['add a.md', 'add b.md', 'addDir deep', 'addDir notes'])

    writeFileSync(path('notes', 'deep', 'a.md'), 'changed')
    // All of this is there before the watcher can react to `new`. It finds `er` and `d.md` only if
    // it also reads a folder that has just appeared.
    mkdirSync(path('new', 'er'), { recursive: true })
    writeFileSync(path('new', 'er', 'd.md'), '')
    await takeRecords(tree, ['add d.md', 'addDir er', 'addDir new', 'change a.md'])

    // A removed folder is reported with all that was in it, and a renamed file as one that went
    // and another that came.
    rmSync(path('notes'), { recursive: true })
    renameSync(path('b.md'), path('e.md'))
    await takeRecords(tree, ['add e.md', 'unlink a.md', 'unlink b.md', 'unlinkDir deep', 'unlinkDir notes'])
  })

  test('goes on in a folder that was deleted and made anew', async () => {
    const { window, tree } = openWindow()
    await watchRoot(window)
    tree.length = 0
    rmSync(path('notes', 'deep'), { recursive: true })
    mkdirSync(path('notes', 'deep'))
    // The new file is written only when the loss of the old folder has been noticed. Other records
    // may come along here, hence `toContain` and no comparison of the whole list.
    await eventually(() => expect(tree).toContain('unlink a.md'))
    writeFileSync(path('notes', 'deep', 'new.md'), '')
    await eventually(() => expect(tree).toContain('add new.md'))
  })

  test('becomes unavailable when it is removed', async () => {
    const { window } = openWindow()
    const onStatus = await watchRoot(window)
    rmSync(root, { recursive: true })
    await eventually(() => expect(onStatus).toHaveBeenLastCalledWith('unavailable', undefined))
  })
})

// The empty folder plays a mount point without its disk, and needs the right to mount. It counts
// as "ready" at first and the missing one as "unavailable", yet both have to end in `onReturn`.
test.each(['missing', ...(canMount ? ['empty'] : [])])(
  'a folder that is %s until its disk is connected is then watched anew',
  async (state) => {
    const { window } = openWindow()
    const disk = path('disk')
    if (state === 'empty') mkdirSync(disk)
    const [onStatus, onReturn] = [vi.fn(), vi.fn()]
    watcher.watch(window, disk, 'dir', { rootKey: root, watchToken: 'token', onStatus, onReturn })
    await eventually(() => expect(onStatus).toHaveBeenCalled())
    expect(onStatus.mock.lastCall?.[0]).toBe(state === 'empty' ? 'ready' : 'unavailable')
    if (state === 'missing') mkdirSync(disk)
    else execFileSync('mount', ['-t', 'tmpfs', 'none', disk])
    try {
      await eventually(() => expect(onReturn).toHaveBeenCalledOnce())
    } finally {
      // Has to happen after a failure too: a folder on which something is mounted cannot be
      // removed by `afterEach`.
      if (state === 'empty') execFileSync('umount', [disk])
    }
  },
)

test('a page gets the next part of a large folder when it has taken the last one', async () => {
  const names = Array.from({ length: 1000 }, (_, index) => `${index}.md`)
  for (const name of names) writeFileSync(path(name), '')
  let catchUp = () => {}
  const caughtUp = new Promise<void>((resolve) => {
    catchUp = resolve
  })
  const { window, tree } = openWindow(1, caughtUp)
  // Not awaited yet, because the status comes only after the last part, which waits for `catchUp`.
  const whole = watchRoot(window)
  await eventually(() => expect(tree).not.toEqual([]))
  // Time enough for a watcher that does not wait for the page to push all 1000 records.
  await wait(500)
  expect(tree.length).toBeLessThan(500)
  catchUp()
  expect(await whole).toHaveBeenCalledWith('ready')
  // The exact number shows that no file was lost or sent twice between the parts.
  expect(tree.length).toBe(names.length)
})

test('without watches everything that is there is shown, and the user is told once', async () => {
  // Linux answers with this code when the user has no inotify watches left.
  const limit = Object.assign(new Error('no watches left'), { code: 'ENOSPC' })
  vi.mocked(watch).mockImplementation(() => {
    throw limit
  })
  onTestFinished(() => void vi.mocked(watch).mockReset())
  mkdirSync(path('notes'))
  writeFileSync(path('notes', 'a.md'), 'a')
  const { window, tree } = openWindow()
  // The document and the folder both run into the limit, but a single notice is expected for the
  // two.
  watcher.watch(window, path('notes', 'a.md'), 'file')
  expect(await watchRoot(window)).toHaveBeenCalledWith('ready')
  expect(tree.sort()).toEqual(['add a.md', 'addDir notes'])
  expect(notices).toEqual(['inotify limit reached'])
})

test.runIf(process.platform === 'linux')(
  'files whose names are not UTF-8 are missed aloud, once',
  async () => {
    for (const name of ['caf\xe9.md', 'th\xe9.md', 'caf\xe9.png']) {
      // Written as latin1, "\xe9" is the single byte E9, which is no valid UTF-8 before a dot. A
      // path given as a string would be encoded properly, so the name has to be a buffer.
      writeFileSync(Buffer.concat([Buffer.from(`${root}/`), Buffer.from(name, 'latin1')]), 'text')
    }
    const { window } = openWindow()
    await watchRoot(window)
    await eventually(() => expect(notices).toHaveLength(1))
    // Either Markdown file may be met first, and only that one is named. The picture is passed
    // over in silence.
    expect(notices).toEqual([expect.stringMatching(/^Unable to open "(caf|th)\uFFFD.md"$/)])
  },
)

test('links are followed, but each folder is read once', async () => {
  const elsewhere = realpathSync(mkdtempSync(join(tmpdir(), 'quirelle-test-')))
  onTestFinished(() => rmSync(elsewhere, { recursive: true }))
  const names = Array.from({ length: 12 }, (_, at) => `f${at}`)
  // Each of the twelve folders links to all twelve, itself included, so following links without a
  // memory of the folders already read would never end.
  for (const name of names) {
    mkdirSync(join(elsewhere, name))
    for (const other of names) symlinkSync(join('..', other), join(elsewhere, name, other))
  }
  writeFileSync(join(elsewhere, 'f0', 'b.md'), '')
  symlinkSync(join(elsewhere, 'f1'), path('outside'))
  // This link and `up` lead to folders that contain the project. Each is listed itself, but
  // nothing is expected from inside it that is not found anyway.
  symlinkSync('/', path('everything'))
  mkdirSync(path('notes'))
  writeFileSync(path('notes', 'a.md'), '')
  symlinkSync('..', path('notes', 'up'))
  symlinkSync('notes', path('linked'))
  // Leads nowhere and therefore gives no record, in spite of its ending.
  symlinkSync('missing', path('dangling.md'))
  const { window, tree } = openWindow()
  await watchRoot(window)
  const found = tree.filter((record) => !/ f\d+$/.test(record))
  expect(found.sort()).toEqual([
    'add a.md',
    'add b.md',
    'addDir everything',
    'addDir linked',
    'addDir notes',
    'addDir outside',
    'addDir up',
  ])
  // Through `outside` the reader comes to `f1` and from there to the others. Twelve folders read
  // once with twelve links each make 144 records; a folder read twice would add twelve more.
  expect(tree).toHaveLength(found.length + 12 * 12)
})

describe('an open document', () => {
  const names = ['written.md', 'replaced.md', 'deleted.md', 'linked.md', 'saved.md', 'closed.md', 'data.csv']

  test('is read anew when its file changes', async () => {
    for (const name of names) writeFileSync(path(name), 'old')
    mkdirSync(path('elsewhere'))
    // The document is opened by the name of the link, while the change happens to `real.md` in
    // another folder. The record has to carry the link's name.
    renameSync(path('linked.md'), path('elsewhere', 'real.md'))
    symlinkSync('elsewhere/real.md', path('linked.md'))
    const { window, files } = openWindow()
    watcher.watch(window, path('closed.md'), 'file')
    // `closed.md` is watched here for the second time. The single `unwatch` below still ends it,
    // so watches of one window on one file are not counted.
    for (const name of [...names, 'missing/new.md']) watcher.watch(window, path(name), 'file')
    watcher.unwatch(window, path('closed.md'), 'file')
    await wait(100)

    for (const name of ['written.md', 'elsewhere/real.md', 'saved.md', 'closed.md', 'data.csv']) {
      writeFileSync(path(name), 'newer')
    }
    // The save is announced after the writing, but nothing is awaited in between, so no event can
    // be handled before the hash is known.
    watcher.beginOwnSave(window.id, path('saved.md'), contentSha256('newer'))
    // Puts a new file in the place of the old one, as `replaceFile` does when it saves.
    writeFileSync(path('.temporary'), 'newer')
    renameSync(path('.temporary'), path('replaced.md'))
    rmSync(path('deleted.md'))
    mkdirSync(path('missing'))
    writeFileSync(path('missing', 'new.md'), 'newer')
    // Three of the written files are absent: `saved.md` holds what its window saved itself,
    // `closed.md` is no longer watched, and `data.csv` is not reported although it is.
    const expected = [
      'add new.md',
      'change linked.md',
      'change replaced.md',
      'change written.md',
      'unlink deleted.md',
    ]
    await takeRecords(observed, expected)
    expect(files.sort()).toEqual(
      expected.map((record) => (record.startsWith('unlink') ? record : `${record}: newer`)),
    )

    // This text has another hash than the announced save, so it counts as a change from outside.
    writeFileSync(path('saved.md'), 'newest')
    writeFileSync(path('deleted.md'), 'back')
    await takeRecords(observed, ['add deleted.md', 'change saved.md'])
  })

  // The hash of an own save must not outlive the file or its watch. Otherwise the same text, put
  // back later by somebody else, would pass for that save and the page would not hear of it.
  test.each(['deleted', 'closed'])('that was saved and then %s may get the saved text back', async (how) => {
    const { window, files } = openWindow()
    const file = path('saved.md')
    writeFileSync(file, 'mine')
    watcher.beginOwnSave(window.id, file, contentSha256('mine'))
    watcher.watch(window, file, 'file')
    if (how === 'closed') {
      watcher.unwatch(window, file, 'file')
      // Nobody watches at this moment, and the new watch begins with this text, so it gives no
      // record of its own.
      writeFileSync(file, 'theirs, longer')
      watcher.watch(window, file, 'file')
    }
    await wait(300)
    if (how === 'deleted') {
      rmSync(file)
      await takeRecords(files, ['unlink saved.md'])
    }
    writeFileSync(file, 'mine')
    await takeRecords(files, [`${how === 'deleted' ? 'add' : 'change'} saved.md: mine`])
  })

  test('that is put back to an earlier save has changed', async () => {
    const { window, files } = openWindow()
    const file = path('saved.md')
    writeFileSync(file, 'old')
    watcher.watch(window, file, 'file')
    await wait(100)
    // Both saves are the window's own, but only the last may still be recognized: "first" is an
    // old text again once "second" has been saved.
    for (const text of ['first', 'second']) {
      watcher.beginOwnSave(window.id, file, contentSha256(text))
      writeFileSync(file, text)
      watcher.endOwnSave(window.id, file, true)
    }
    await wait(300)
    writeFileSync(file, 'first')
    await takeRecords(files, ['change saved.md: first'])
  })

  test('is missed when a folder far above it is renamed, and found again', async () => {
    mkdirSync(path('notes', 'deep'), { recursive: true })
    writeFileSync(path('notes', 'deep', 'a.md'), 'old')
    const { window, files } = openWindow()
    watcher.watch(window, path('notes', 'deep', 'a.md'), 'file')
    await wait(100)
    // Nothing changes in `deep` itself, so a watch on the document's own folder would not notice
    // this.
    renameSync(path('notes'), path('elsewhere'))
    await takeRecords(files, ['unlink a.md'])
    renameSync(path('elsewhere'), path('notes'))
    await takeRecords(files, ['add a.md: old'])
  })

  test.runIf(canMount)('is found again when its disk is mounted again', async () => {
    mkdirSync(path('disk'))
    const mount = () => {
      execFileSync('mount', ['-t', 'tmpfs', 'none', path('disk')])
      // A new tmpfs is empty, so the file has to be written after each mounting.
      writeFileSync(path('disk', 'a.md'), 'old')
    }
    const unmount = () => execFileSync('umount', [path('disk')])
    mount()
    try {
      const { window, files } = openWindow()
      watcher.watch(window, path('disk', 'a.md'), 'file')
      await wait(100)
      unmount()
      // The ending stands for `isDiskGone`, which tells a lost disk from a deleted file.
      await takeRecords(files, ['unlink a.md with its disk'])
      mount()
      await takeRecords(files, ['add a.md: old'])
      writeFileSync(path('disk', 'a.md'), 'new')
      await takeRecords(files, ['change a.md: new'])
    } finally {
      unmount()
    }
  })

  test.runIf(canMount)(
    'is followed on when its disk is mounted anew at once, and so is its folder',
    async () => {
      for (const name of ['disk', 'device']) mkdirSync(path(name))
      writeFileSync(path('device', 'a.md'), 'old')
      // A bind mount shows the same folder each time, so `a.md` is the same unchanged file before
      // and after.
      const mount = ['mount', '--bind', path('device'), path('disk')].join(' ')
      execSync(mount)
      try {
        const { window, files, tree } = openWindow()
        watcher.watch(window, path('disk', 'a.md'), 'file')
        const onReturn = vi.fn()
        const onStatus = vi.fn()
        watcher.watch(window, path('disk'), 'dir', { rootKey: root, watchToken: 'token', onStatus, onReturn })
        await eventually(() => expect(onStatus).toHaveBeenCalledWith('ready'))
        tree.length = 0
        // One blocking command does both, so the watcher in this process cannot run while the
        // folder is unmounted. It has to find out afterwards that its watches belong to the old
        // mount.
        execSync(`umount ${path('disk')} && ${mount}`)
        await wait(3000)
        writeFileSync(path('disk', 'a.md'), 'new')
        await eventually(() => expect(files).toContain('change a.md: new'))
        // Where the folder was missed for a moment, its window watches it anew.
        await eventually(() =>
          expect(tree.includes('change a.md') || onReturn.mock.calls.length > 0).toBe(true),
        )
      } finally {
        execSync(`umount ${path('disk')}`)
      }
    },
  )

  test('that changes while a start holds its watch is reported', async () => {
    for (const name of ['a.md', 'b.md']) writeFileSync(path(name), 'old')
    const { window, files } = openWindow()
    let begin = () => {}
    holdWatches(
      new Promise<void>((resolve) => {
        // The promise runs this function at once, so `begin` is the real one by the time it is
        // called.
        begin = resolve
      }),
    )
    for (const name of ['a.md', 'b.md']) watcher.watch(window, path(name), 'file')
    await wait(300)
    // Changed while the watch is still held, `a.md` shows that nothing is missed in that time;
    // `b.md` shows afterwards that the watch then works as usual.
    writeFileSync(path('a.md'), 'newer')
    begin()
    await takeRecords(files, ['change a.md: newer'])
    writeFileSync(path('b.md'), 'newer')
    await takeRecords(files, ['change b.md: newer'])
  })

  test.runIf(canMount)('is looked at anew when its user may have mounted another disk over it', async () => {
    mkdirSync(path('disk'))
    writeFileSync(path('disk', 'a.md'), 'old')
    const { window, files } = openWindow()
    watcher.watch(window, path('disk', 'a.md'), 'file')
    const onReturn = vi.fn()
    const onStatus = vi.fn()
    watcher.watch(window, path('disk'), 'dir', { rootKey: root, watchToken: 'token', onStatus, onReturn })
    await eventually(() => expect(onStatus).toHaveBeenCalledWith('ready'))
    // The old folder is only covered by this and has no event to report, which is why the watcher
    // has to be asked to look again.
    execSync(`mount -t tmpfs none ${path('disk')}`)
    try {
      writeFileSync(path('disk', 'a.md'), 'new')
      watcher.lookAnew(window)
      await takeRecords(files, ['change a.md: new'])
      await eventually(() => expect(onReturn).toHaveBeenCalled())
    } finally {
      execSync(`umount ${path('disk')}`)
    }
  })

  test('is not missed when it moves, only when the move fails', async () => {
    for (const name of ['a.md', 'b.md', 'c.md']) writeFileSync(path(name), '')
    const [mover, other] = [openWindow(1), openWindow(2)]
    for (const name of ['a.md', 'b.md', 'c.md']) watcher.watch(mover.window, path(name), 'file')
    // The second window takes no part in the move, so it has to hear of the deletion that the
    // first one ignores.
    watcher.watch(other.window, path('a.md'), 'file')
    await wait(100)

    await watcher.withIgnoredFileDeletions(mover.window, [path('.', 'a.md')], async () =>
      rmSync(path('a.md')),
    )
    const failedMove = watcher.withIgnoredFileDeletions(
      mover.window,
      [path('b.md'), path('c.md')],
      async () => {
        rmSync(path('b.md'))
        // Lets the watcher meet the deletion while it is still ignored; the failure must bring it
        // back.
        await wait(300)
        throw new Error('no move')
      },
    )
    await expect(failedMove).rejects.toThrow('no move')
    // Checked without waiting: the record has to be there when the promise rejects. `c.md` was
    // named too but still exists, so nothing is said of it.
    expect(mover.files).toEqual(['unlink b.md'])
    await wait(300)
    expect([mover.files, other.files]).toEqual([['unlink b.md'], ['unlink a.md']])
  })

  test('is read in another encoding on demand, unless its bytes are none of that', async () => {
    const { window, files } = openWindow()
    writeFileSync(path('a.md'), Buffer.from('caf\xe9', 'latin1'))
    expect(await watcher.readAs(window, path('a.md'), 'cp1251')).toBe(true)
    // The byte E9 is "й" in cp1251, but in EUC-JP it begins a character of several bytes and
    // nothing follows it. The refused reading pushes no record, so the list below has one entry.
    expect(await watcher.readAs(window, path('a.md'), 'eucjp')).toBe(false)
    expect(files).toEqual(['change a.md: cafй'])
  })

  test('unreadable changes are reported to the user once, as text', async () => {
    writeFileSync(path('a.md'), '')
    const { window, files } = openWindow()
    watcher.watch(window, path('a.md'), 'file')
    await wait(100)
    const reading = vi.spyOn(loading, 'loadMarkdownFile').mockRejectedValue(new Error('EIO <b>'))
    for (const text of ['new', 'newer']) {
      // Forgets the calls but not the rejection, so that each round waits for a reading of its
      // own.
      reading.mockClear()
      writeFileSync(path('a.md'), text)
      await eventually(() => expect(reading).toHaveBeenCalled())
    }
    reading.mockRestore()
    writeFileSync(path('a.md'), 'newest')
    // Neither failed reading has left a record, and the next one that succeeds is reported as
    // usual.
    await eventually(() => expect(files).toEqual(['change a.md: newest']))
    expect(notices).toEqual(['Watcher I/O error'])
  })
})

test('paths of a server', () => {
  // Two slashes of either kind at the start mean a server; a drive letter or a single slash does
  // not.
  const paths = ['\\\\server\\share\\project', '//server/share/project', 'C:\\project', '/home/me/project']
  expect(paths.map(isUncPath)).toEqual([true, true, false, false])
})
