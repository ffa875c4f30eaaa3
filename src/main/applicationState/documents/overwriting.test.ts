/*
 * Puts saves under the conditions that could lose text: a file with two names, a slow or failing
 * disk, another program writing, a kill halfway and a recovery folder that cannot be used. Writes
 * run for real unless a test replaces the next calls of `replaceFile`. A kill is played by a write
 * that never ends, followed by a second `start()` without a path, which has to bring the tab back
 * from what was stored.
 */
import { linkSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { replaceFile } from '../../diskProgram/replaceFile'
import { OwnSaves } from '../../filesystem/ownSaves'
import { eventually, firstTab, note, pathOf, read, start, type, user } from '../testing/user'

// With `spy` the real function stays in place, so a test can replace single calls and later ones
// write normally.
vi.mock('../../diskProgram/replaceFile', { spy: true })
vi.mock('../../filesystem/diskProcess', () => import('../../filesystem/testing/localDisk'))

/** A file with a second name is written in place. */
function startWithLinkedFile() {
  // Both names share one file, so text found under `b.md` proves that the file was not replaced by
  // a new one.
  linkSync(note('a.md', 'old text'), pathOf('b.md'))
  return start(pathOf('a.md'))
}

/** The next write in place gets as far as `content`, and no further. */
function stopWriteAt(content: string): Promise<void> {
  return new Promise((stopped) => {
    const stop: typeof replaceFile = async (path, _, options) => {
      await options?.beforeOverwrite?.()
      writeFileSync(path, content)
      stopped()
      // Never settles, so the save can neither finish nor report a failure, just as when the
      // process dies here.
      await new Promise(() => {})
    }
    // The first attempt only finds that the text has to be made safe before.
    vi.mocked(replaceFile).mockImplementationOnce(stop).mockImplementationOnce(stop)
  })
}

test('a save in place reaches both names, and leaves nothing to recover', async () => {
  const { page } = await startWithLinkedFile()
  await type(page, 'new')
  await page.save(firstTab(page).id)
  expect(read('b.md')).toBe('new')
  expect((await start()).page.tabs).toMatchObject([{ text: 'new', isSaved: true }])
})

test('a disk that is slow to flush does not make a save a change from outside', async () => {
  const { app, page } = await startWithLinkedFile()
  const observed = vi.spyOn(app.accessor.sessionHost, 'observeFile')
  const judged = vi.spyOn(OwnSaves.prototype, 'watchReading')
  await type(page, 'new')
  // Neither promise is awaited, because the stopped write would hang the test.
  void stopWriteAt('new')
  void page.save(firstTab(page).id)
  await eventually(() => expect(judged).toHaveBeenCalled())
  note('a.md', 'theirs')
  const texts = () => observed.mock.calls.map(([, { change }]) => 'data' in change && change.data?.markdown)
  // The file may also be read while it is still empty.
  await eventually(() => expect(texts()).toContain('theirs'))
  // Checked only after `theirs` has arrived; earlier it would pass merely because nothing had been
  // reported yet.
  expect(texts()).not.toContain('new')
})

test('an automatic save asks nothing: it shows that another program has written the file', async () => {
  const { page } = await start(note('a.md', 'old text'))
  await type(page, 'mine')
  note('a.md', 'theirs')
  expect(await page.save(firstTab(page).id, 'auto-save')).toEqual({ status: 'canceled' })
  expect([user.asked, read('a.md')]).toEqual([[], 'theirs'])
  await eventually(() =>
    expect(page.fileChanges[0]).toMatchObject({ change: { data: { markdown: 'theirs' } } }),
  )
})

test('a text that could not be saved is a change from outside when it is in the file after all', async () => {
  const { page } = await start(note('a.md', 'old text'))
  await type(page, 'mine')
  // Only this one write fails. The same text arriving later must not pass for the app's own save.
  vi.mocked(replaceFile).mockRejectedValueOnce(new Error('The disk failed'))
  expect(await page.save(firstTab(page).id)).toEqual({ status: 'failed' })
  note('a.md', 'mine')
  await eventually(() =>
    expect(page.fileChanges.at(-1)).toMatchObject({ change: { data: { markdown: 'mine' } } }),
  )
})

// The file starts as `old text`. Writing `new` over its first three characters gives `new text`
// until the rest is cut off, so that row is restored as unsaved `new` with a warning. A file that
// holds exactly `old text` or `new` needs none.
test.each([
  // Typed before the save, left in the file, typed during the save; then what comes back, and whether with a warning.
  ['before the first byte', 'new', 'old text', null, { text: 'new', isSaved: false }, false],
  ['before the old end is cut off', 'new', 'new text', null, { text: 'new', isSaved: false }, true],
  ['after the last byte', 'new', 'new', null, { text: 'new', isSaved: true }, false],
  ['without any change', null, 'old', null, { text: 'old text', isSaved: false }, true],
  ['while typing goes on', 'new', 'new text', 'newer', { text: 'newer', isSaved: false }, true],
  ['while the change is undone', 'new', 'new text', 'old text', { text: 'old text', isSaved: false }, true],
])('a kill %s loses nothing', async (_, before, left, meanwhile, tab, isWarned) => {
  const { page } = await startWithLinkedFile()
  if (before) await type(page, before)
  const stopped = stopWriteAt(left)
  void page.save(firstTab(page).id)
  // Typing has to wait for this, or it would become part of the text being saved.
  await stopped
  if (meanwhile) await type(page, meanwhile)
  const restored = (await start()).page
  await restored.checkpoint()
  expect(restored.tabs).toMatchObject([tab])
  expect(restored.notices).toEqual(isWarned ? [expect.stringContaining('interrupted')] : [])
})

test('without a recovery record the file is not touched', async () => {
  const { page } = await startWithLinkedFile()
  const recovery = join(user.folder, 'userData', 'recovery')
  // A plain file where the folder belongs keeps records from being written inside it.
  writeFileSync(recovery, '')
  await type(page, 'new')
  expect(await page.save(firstTab(page).id)).toEqual({ status: 'failed' })
  expect([read('a.md'), page.notices.at(-1)]).toEqual(['old text', expect.stringContaining('safety copy')])
  rmSync(recovery)
  mkdirSync(recovery)
  await page.save(firstTab(page).id)
  expect(read('b.md')).toBe('new')
})
