/*
 * Runs the application against files and mounts that stop responding, and checks what becomes of
 * the documents on them. A file is replaced by a named pipe, which blocks whoever opens it to
 * read. A file put back at the path serves later opens, while a write into the renamed pipe
 * releases those that already wait. A further call of `start` stands for the next run over the
 * same stored session. The mount tests need `canMount`, since they attach and detach real file
 * systems.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { basename } from 'node:path'
import { expect, test, vi } from 'vitest'
import { canMount } from '../../diskProgram/testing/mounts'
import { DiskProcess } from '../../filesystem/diskProcess'
import { eventually, firstTab, note, pathOf, read, start, type } from '../testing/user'

/** Whoever opens a pipe waits until somebody writes into it, as for a disk that does not respond. */
function silence(name: string): void {
  // `mkfifo` fails when the path exists, so the file has to go first.
  rmSync(pathOf(name))
  execFileSync('mkfifo', [pathOf(name)])
}

/** The file is back for whoever opens it from now on. */
function bringBack(name: string, text: string): void {
  // Renaming keeps the pipe itself, so whoever is blocked on it can still be reached under the new
  // name.
  renameSync(pathOf(name), pathOf(`${name}.pipe`))
  note(name, text)
}

/** The file is back, and whoever waits reads what it holds. */
function respond(name: string, text: string): void {
  bringBack(name, text)
  // Opening a pipe to write blocks until somebody has it open to read, and this call is
  // synchronous. It therefore needs a reader in another process, or the test itself stands still
  // here.
  writeFileSync(pathOf(`${name}.pipe`), text)
}

test.skipIf(process.platform === 'win32')(
  'a disk that does not respond stops only its own documents, which go on by themselves',
  async () => {
    const { page } = await start(note('far.md', 'old'), note('near.md', 'old'))
    const [far, near] = page.tabs
    if (!far || !near) throw new Error('Two documents were to open')
    silence('far.md')
    await type(page, 'one', far)
    // Not awaited, so that the save of the other document runs while this one is still held up.
    const saved = page.save(far.id)
    await type(page, 'new', near)
    expect(await page.save(near.id)).toMatchObject({ status: 'saved' })
    expect(await saved).toEqual({ status: 'failed' })
    expect(page.notices).toEqual(['The disk does not answer.'])

    await type(page, 'two', far)
    expect(await page.save(far.id)).toEqual({ status: 'failed' })
    respond('far.md', 'old')
    // Nobody saves again after the disk has responded. The file must end with 'two', the latest
    // text, and not with 'one' from the first failed save.
    await eventually(() => expect([read('far.md'), page.tab(far.id)?.isSaved]).toEqual(['two', true]))
    expect(read('near.md')).toBe('new')
  },
)

test.skipIf(process.platform === 'win32')(
  'a start does not wait for a disk, and its documents come when it responds',
  async () => {
    const { page } = await start(note('typed.md', 'old'), note('clean.md', 'clean'), note('near.md', 'near'))
    await type(page, 'typed')
    for (const name of ['typed.md', 'clean.md']) silence(name)
    const { page: next } = await start()
    // Text that was typed but not saved comes from the stored session, so it shows without the
    // disk. A document without such text has nothing to show yet and stays empty, while the one on
    // a responding disk is read as usual.
    expect(next.tabs.map(({ text, isSaved }) => [text, isSaved])).toEqual([
      ['typed', false],
      ['', true],
      ['near', true],
    ])
    // To whoever watches it, a file in whose place is a pipe is gone. Nobody watches one that has still to be read.
    const gone = () => next.fileChanges.map(({ type, change }) => `${type} ${basename(change.pathname)}`)
    // A set, because the same event may be reported more than once. `clean.md` must not appear in
    // it, although a pipe is in its place, too.
    await eventually(() => expect(new Set(gone())).toEqual(new Set(['unlink typed.md'])))
    respond('clean.md', 'clean')
    // Somebody types on meanwhile.
    const typing = setInterval(() => void next.checkpoint(), 1)
    // The checkpoints go on for a second, so that the text read from the disk arrives among them
    // and must not be lost to one of them.
    setTimeout(() => clearInterval(typing), 1000)
    const texts = () => next.tabs.map(({ text }) => text)
    await eventually(() => expect(texts()).toEqual(['typed', 'clean', 'near']))
  },
)

test.skipIf(process.platform === 'win32')(
  'what somebody writes in the tab of a document that waits for its disk stays, beside the document',
  async () => {
    await start(note('far.md', 'far'))
    silence('far.md')
    const { page } = await start()
    // The tab is still empty here, as its file has not been read. Once it is, the document takes
    // the first place and this text moves to a tab of its own.
    await type(page, 'meanwhile')
    respond('far.md', 'far')
    const texts = () => page.tabs.map(({ text }) => text)
    await eventually(() => expect(texts()).toEqual(['far', 'meanwhile']))
    // A change after the return shows that the file now at the path is watched, and not the pipe
    // that was there at the start.
    note('far.md', 'changed')
    await eventually(() =>
      expect(page.fileChanges.at(-1)).toMatchObject({ change: { data: { markdown: 'changed' } } }),
    )
    expect(page.notices).toEqual(['The disk does not answer.', 'The disk is back.'])
  },
)

test.skipIf(process.platform === 'win32')(
  'a file that somebody starts with is opened when its disk responds',
  async () => {
    note('far.md', 'far')
    silence('far.md')
    const { page } = await start(pathOf('far.md'))
    // The start ends with one empty tab instead of waiting. The document later takes its place, so
    // there is still one tab at the end.
    expect(page.tabs.map(({ text }) => text)).toEqual([''])
    respond('far.md', 'far')
    await eventually(() => expect(page.tabs.map(({ text }) => text)).toEqual(['far']))
  },
)

test.skipIf(process.platform === 'win32')(
  'a document whose disk responds with a failure goes as at any other start',
  async () => {
    await start(note('broken.md', 'broken'), note('near.md', 'near'))
    silence('broken.md')
    // Set up after the first start, so that it collects just the processes which the second one
    // calls. The spy still passes each call on.
    const call = vi.spyOn(DiskProcess.prototype, 'call')
    const { page: next } = await start()
    // Whoever waits for a disk fails with the process.
    for (const process of new Set(call.mock.contexts as DiskProcess[])) process.kill()
    // Nothing unsaved was stored for this document, so its tab goes, and a notice names the file.
    await eventually(() => expect(next.tabs.map(({ text }) => text)).toEqual(['near']))
    expect(next.notices).toContainEqual(expect.stringContaining('broken.md'))
  },
)

test.skipIf(process.platform === 'win32')(
  'a document comes back as it was when the application is killed while it waits for its disk',
  async () => {
    const { page } = await start(note('far.md', 'far'), note('near.md', 'near'))
    const [far] = page.tabs
    if (!far) throw new Error('A document was to open')
    page.scroll(far.id, 70)
    await page.checkpoint()
    silence('far.md')
    const { page: waiting } = await start()
    expect(waiting.tabs.map(({ document }) => document.readOnly)).toEqual([true, false])
    // The page of a waiting document has no text and reports the top. The checkpoint after it must
    // not replace the stored 70 with this 0.
    waiting.scroll(far.id, 0)
    await waiting.checkpoint()
    // An application that was killed reads nothing more.
    bringBack('far.md', 'far')
    const { page: next } = await start()
    const shown = () => next.tabs.map(({ text, scrollTop, document }) => [text, scrollTop, document.readOnly])
    // On a busy machine, a disk that responds can be too late for a start, too.
    await eventually(() =>
      expect(shown()).toEqual([
        ['far', 70, false],
        ['near', 0, false],
      ]),
    )
  },
)

test.runIf(canMount)(
  'nothing is written where a disk was mounted, also after a start without it',
  async () => {
    const disk = pathOf('disk')
    mkdirSync(disk)
    execFileSync('mount', ['-t', 'tmpfs', 'none', disk])
    try {
      mkdirSync(pathOf('disk/notes'))
      const { page } = await start(note('disk/notes/a.md', 'old'))
      await type(page, 'typed')
    } finally {
      // A lazy unmount detaches the folder even while something in it is still in use.
      execFileSync('umount', ['--lazy', disk])
    }
    // The second run starts from what the first one stored, so a start without the disk must not
    // forget that the document belongs to one.
    for (let run = 1; run <= 2; run += 1) {
      const { page } = await start()
      expect(await page.save(firstTab(page).id)).toEqual({ status: 'failed' })
      // The tab says so, and so does the save.
      const notice = expect.stringContaining('no longer connected')
      // The folder below the mount has to stay empty: a file written there would be hidden as soon
      // as the disk is mounted again.
      expect([page.notices, readdirSync(disk)]).toEqual([[notice, notice], []])
    }
  },
)

test.runIf(canMount)(
  'the documents of a disk that a start does not find wait for it, over any number of starts',
  async () => {
    const disk = pathOf('disk')
    const image = pathOf('image')
    for (const folder of [disk, image]) mkdirSync(folder)
    execFileSync('mount', ['-t', 'tmpfs', 'none', image])
    // The files live in the mount at `image`, and `disk` merely shows them. Unmounting a tmpfs at
    // `disk` itself would discard them, and there would be nothing to come back to.
    const connect = () => execFileSync('mount', ['--bind', image, disk])
    const disconnect = () => execFileSync('umount', ['--lazy', disk])
    try {
      connect()
      const { page } = await start(note('near.md', 'near'), note('disk/a.md', 'a'), note('disk/b.md', 'b'))
      await type(page, 'typed', page.tabs[1])
      disconnect()
      // A whole start without the disk lies between, whose stored session the next one has to
      // build on.
      await start()
      const { page: next } = await start()
      const seen = () => next.tabs.map(({ text, isSaved }) => [text, isSaved])
      expect(seen()).toEqual([
        ['near', true],
        ['typed', false],
        ['', true],
      ])
      expect(next.notices).toEqual([1, 2].map(() => expect.stringContaining('no longer connected')))
      connect()
      await eventually(() =>
        expect(seen()).toEqual([
          ['near', true],
          ['typed', false],
          ['b', true],
        ]),
      )
      // The typed text was kept over both starts and can be saved now, as the disk is back at its
      // path.
      expect(await next.save(next.tabs[1]?.id ?? '')).toMatchObject({ status: 'saved' })
      expect(read('disk/a.md')).toBe('typed')
    } finally {
      disconnect()
      execFileSync('umount', ['--lazy', image])
    }
  },
)

test.runIf(canMount)(
  'a folder of the side bar is not there without its disk, until it is opened anew',
  async () => {
    const disk = pathOf('disk')
    mkdirSync(disk)
    // Each call mounts a new, empty file system, which is enough here because just the folder's
    // status is checked.
    const connect = () => execFileSync('mount', ['-t', 'tmpfs', 'none', disk])
    const disconnect = () => execFileSync('umount', ['--lazy', disk])
    const open = async (...folders: string[]) => {
      const { app, page } = await start(...folders)
      const editor = app.editorOf(page)
      editor.projectRoots.startRestored()
      return { editor, sessionHost: app.accessor.sessionHost }
    }
    const statusIn = async ({ editor }: Awaited<ReturnType<typeof open>>) => {
      const status = () => editor.projectRoots.roots[0]?.status
      await eventually(() => expect(status()).not.toBe('loading'))
      return status()
    }

    connect()
    try {
      const first = await open(disk)
      expect(await statusIn(first)).toBe('ready')
      disconnect()
      await first.editor.projectRoots.retry(disk)
      expect(await statusIn(first)).toBe('unavailable')
      // Started without a folder, so the root comes from the stored session.
      const next = await open()
      expect(await statusIn(next)).toBe('unavailable')
      connect()
      await eventually(() => expect(next.editor.projectRoots.roots[0]?.status).toBe('ready'))
    } finally {
      disconnect()
    }
    const { editor, sessionHost } = await open()
    // The disk is gone by now and `disk` is a plain folder. Opening it anew accepts it as such,
    // and the next start finds it ready, too.
    await sessionHost.changeFolder(editor, disk, true)
    expect(await statusIn({ editor, sessionHost })).toBe('ready')
    expect(await statusIn(await open())).toBe('ready')
  },
)
