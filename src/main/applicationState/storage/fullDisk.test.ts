/*
 * Runs the application with its settings folder on a 4 MB tmpfs that is filled between two edits,
 * while the note itself can still be saved. The mount has to be there before the application
 * starts. Both cases then start a second time and compare the restored tab with what was typed
 * last.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, rmSync, statfsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { canMount } from '../../diskProgram/testing/mounts'
import { mainEvents } from '../../events'
import { firstTab, note, read, start, type, user } from '../testing/user'

/** Runs with the settings on a small disk of their own. The functions fill it, and make room again. */
async function withSmallDisk(run: (fill: () => void, clear: () => void) => Promise<void>): Promise<void> {
  const settings = join(user.folder, 'userData')
  const ballast = join(settings, 'ballast')
  mkdirSync(settings)
  execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=4m', 'none', settings])
  const fill = () => {
    const { bavail, bsize } = statfsSync(settings)
    writeFileSync(ballast, Buffer.alloc(bavail * bsize))
  }
  try {
    await run(fill, () => rmSync(ballast))
  } finally {
    // The lazy form detaches the folder even while something still has files open in it.
    execFileSync('umount', ['--lazy', settings])
  }
}

test.runIf(canMount).each([
  ['nothing', '', ['newer', true]],
  ['more', 'newest', ['newest', false]],
])(
  'a text that is saved while the settings have no room never comes back older, with %s typed meanwhile',
  (_, more, expected) =>
    withSmallDisk(async (fill, clear) => {
      const { page } = await start(note('a.md', 'old'))
      await type(page, 'older')
      fill()
      await type(page, 'newer')
      // Listens before the save is asked for, since the event could otherwise pass unheard and the
      // test would wait forever.
      const saving = new Promise<void>((resolve) => mainEvents.on('window-saves-file', () => resolve()))
      const saved = page.save(firstTab(page).id)
      await saving
      if (more) await type(page, more)
      expect(await saved).toMatchObject({ status: 'saved' })
      expect(read('a.md')).toBe('newer')
      const { page: next } = await start()
      // Room comes back only after the second start, which therefore had to restore from a full
      // disk.
      clear()
      expect(next.tabs.map(({ text, isSaved }) => [text, isSaved])).toEqual([expected])
      expect(next.notices).toEqual([])
    }),
)
