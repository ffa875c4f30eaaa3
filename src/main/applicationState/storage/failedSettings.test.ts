/*
 * Drives the application through edits, saves and kills while its settings folder cannot be
 * written, and checks which text the next start shows. A random walk keeps a small model of the
 * file and the recovery record beside the running application and compares the two after each
 * restart; two fixed scenarios cover a first save and a later save of which no trace is left.
 * Breaking and mending rename real folders, so they have to alternate.
 */
import { existsSync, mkdirSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { folderElsewhere } from '../../diskProgram/markersElsewhere'
import { Random } from '../testing/random'
import { eventually, firstTab, inAnHour, note, pathOf, read, start, type, user } from '../testing/user'

/**
 * A function, so that `user.folder` is read at each use and not when the module loads.
 */
const settings = () => join(user.folder, 'userData')
afterEach(() => rmSync(folderElsewhere(settings()), { recursive: true, force: true }))

/** Files stand where the session's folders were, so that nothing can be written there. */
function breakSettings(): void {
  for (const name of ['recovery', 'state']) {
    // Renaming needs a folder, and the application may not have made this one yet.
    mkdirSync(join(settings(), name), { recursive: true })
    renameSync(join(settings(), name), join(settings(), `${name}.away`))
    writeFileSync(join(settings(), name), '')
  }
}

/**
 * Works only after `breakSettings`, as both calls throw when their path is not there. The folders
 * return with what they held at the break.
 */
function mendSettings(): void {
  for (const name of ['recovery', 'state']) {
    rmSync(join(settings(), name))
    renameSync(join(settings(), `${name}.away`), join(settings(), name))
  }
}

/**
 * One document through a few starts, in any order of what can happen to it. What has to come back follows from the texts in
 * its file and in its record, and from whether the two were the same to it once the record could not be written any more.
 */
async function live(random: Random): Promise<void> {
  let number = 0
  // Each text is one bar longer than the one before, `text |`, then `text ||`, so that no two are
  // equal by chance.
  const text = () => `text ${'|'.repeat(++number)}`
  const first = text()
  let last = first
  // The unsaved text in the record, or null when the document was clean at the last time a record
  // could be written.
  let recorded: string | null = null
  /** What the file held when the document was last the same, and whether that was after its record was written. */
  let agreed = last
  let isRecordOld = false
  let isBroken = false
  const history: string[] = []
  let { app, page } = await start(note('a.md', last))
  const write = async (typed: string) => {
    await type(page, typed)
    last = typed
    settle(typed === read('a.md'))
  }
  // Brings the model up to date after a step; the order of the lines counts. Suppose `text ||` is
  // recorded, the settings break, and `text |||` is typed and saved: `agreed` becomes `text |||`,
  // the record stays at `text ||` and is now old. Typing `text ||` again makes it current, which
  // is why that check comes after the one for a clean document.
  const settle = (isClean: boolean) => {
    if (isClean) agreed = last
    if (isClean) isRecordOld = true
    if (last === recorded) isRecordOld = false
    if (!isBroken) recorded = isClean ? null : last
    if (!isBroken) isRecordOld = false
  }
  const acts: Record<string, () => unknown> = {
    type: () => write(text()),
    undo: () => write(random.pick([recorded, agreed]) ?? agreed),
    save: async () => {
      user.answers = [0]
      expect(await page.save(firstTab(page).id)).toMatchObject({ status: 'saved' })
      settle(true)
    },
    reload: async () => {
      const theirs = text()
      note('a.md', theirs)
      // The change has to reach the page first; typing the same text then leaves the document
      // equal to its file.
      await eventually(() =>
        expect(page.fileChanges.at(-1)).toMatchObject({ change: { data: { markdown: theirs } } }),
      )
      await write(theirs)
    },
    break: async () => {
      if (!isBroken) breakSettings()
      isBroken = true
    },
    mend: async () => {
      if (isBroken) mendSettings()
      // Cleared before `settle`, which leaves `recorded` alone while the settings are broken.
      isBroken = false
      await page.checkpoint()
      settle(last === read('a.md'))
    },
    restart: async () => {
      await app.kill()
      // No `settle` here: the application is dead and can write no record, so the model keeps what
      // was recorded before the break.
      if (isBroken) mendSettings()
      isBroken = false
      const change = random.pick(['nothing', 'touched', 'touched', 'restored', 'written'])
      history.push(`(${change})`)
      if (change === 'restored') note('a.md', first)
      if (change === 'written') note('a.md', text())
      // An hour ahead or behind, so that the time of the file alone cannot tell which text is
      // newer.
      const time = new Date(Date.now() + (random.chance(0.5) ? 3600_000 : -3600_000))
      if (change !== 'nothing') utimesSync(pathOf('a.md'), time, time)
      const file = read('a.md')
      // An old record gives way only if the file still holds the text on which both last agreed.
      // After any other change to the file, the recorded text has to come back as unsaved.
      const isSuperseded = isRecordOld && agreed === file
      const expected = recorded === null || isSuperseded ? file : recorded
      ;({ app, page } = await start())
      expect(page.tabs, history.join()).toMatchObject([{ text: expected, isSaved: expected === file }])
      last = expected
      settle(expected === file)
    },
  }
  const act = async (...names: string[]) => {
    const name = random.pick(names) ?? ''
    history.push(name)
    await acts[name]?.()
  }
  for (let run = 1; run <= 3; run++) {
    await act('type', 'type', 'save')
    await act('break')
    // Names given twice are picked twice as often. After `mend`, the remaining steps of the round
    // run with working settings.
    for (let step = 0; step < 4; step++) await act('type', 'type', 'save', 'save', 'undo', 'reload', 'mend')
    await act('restart')
  }
}

test.each(Array.from({ length: 10 }, (_, seed) => seed))(
  'what comes back is the newest text that is known, whatever the settings folder missed (seed %i)',
  (seed) => live(new Random(seed)),
)

/** Saves a newer text than the one that is recorded, until the application is killed. */
async function saveWithoutRecord({ app, page }: Awaited<ReturnType<typeof start>>): Promise<void> {
  // This text gets its record before the break; the next one reaches only the file.
  await type(page, 'older')
  breakSettings()
  await type(page, 'newer')
  expect(await page.save(firstTab(page).id)).toMatchObject({ status: 'saved' })
  await app.kill()
  mendSettings()
}

test('a first save that the settings missed keeps the document its name, and its old text is no longer offered', async () => {
  user.answers = [pathOf('a.md')]
  await saveWithoutRecord(await start())
  const { page: next } = await start(pathOf('a.md'))
  expect(next.initialization?.unsavedElsewhere).toBeUndefined()
  expect(next.tabs).toMatchObject([{ text: 'newer', isSaved: true }])
  expect(existsSync(folderElsewhere(settings()))).toBe(false)
})

test('where nothing is known of a later save, the question says which text is older, and blames nobody', async () => {
  await saveWithoutRecord(await start(note('a.md', 'old')))
  // Removes what was noted outside the settings folder about the later save, so that only the two
  // texts and the time of the file are left to go by.
  rmSync(folderElsewhere(settings()), { recursive: true })
  note('a.md', 'newer', inAnHour())
  await start()
  // The recorded text must still be there, and still unsaved, at a second start.
  const { page: next } = await start()
  expect(next.tabs).toMatchObject([{ text: 'older', isSaved: false }])
  expect(await next.save(firstTab(next).id)).toEqual({ status: 'canceled' })
  expect(user.asked).toMatchObject([{ detail: expect.stringContaining('another text, written later') }])
})
