/*
 * Checks that editing Markdown in its source keeps the bytes of the file, and that text survives
 * tab switches, changes on disk and a kill. One application with two files serves the whole run.
 * Each test continues from the text, cursor and mode that the one before left, so `first.md` grows
 * from `FIRST` to `abcd` at its end before it is replaced.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Application, isStored, markedTitle, removeFolder } from './startApplication'

/** Written as the engine never would, with the line endings of Windows and a return that stands alone. */
const FIRST = '*   one\r\n*   two\r\n\r\n\r\nlone\rreturn\r\n'

const folder = mkdtempSync(join(tmpdir(), 'quirelle-source-'))
const [first, second, userData] = [join(folder, 'first.md'), join(folder, 'second.md'), join(folder, 'user')]
let application: Application
let page: Page

/**
 * Without files, it relies on what the user data remembers of the last run.
 */
async function start(...files: readonly string[]): Promise<void> {
  application = await Application.start(userData, files)
  page = (await application.pages())[0] ?? expect.unreachable()
  await page.waitForSelector('[contenteditable=true]:visible')
}

const eventually = (value: () => unknown) => expect.poll(value)
const isTitled = (title: string) => eventually(() => markedTitle(page)).toBe(`${title} - Quirelle`)
const source = () => page.locator('.cm-line').allTextContents()
const isOnDisk = (file: string, text: string) => eventually(() => readFileSync(file, 'utf8')).toBe(text)

/** Without waiting for what a shortcut does: the next key must not overtake it. */
async function press(...keys: readonly string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key)
}

beforeAll(async () => {
  writeFileSync(first, FIRST)
  writeFileSync(second, '# Second\n')
  await start(first, second)
  await page.locator('[role=tab]').nth(1).waitFor({ state: 'attached' })
  // The tab need not be visible, so the event is sent to it directly and not by the mouse.
  await page.locator('[role=tab]', { hasText: 'first.md' }).dispatchEvent('click')
  await page.locator('.editor-component').getByText('two').click()
})

afterAll(async () => {
  await application.end()
  await removeFolder(folder)
})

test('a save in the source, and one after leaving it, add only what was typed', async () => {
  // `FIRST` ends with a line break, so `a` stands on a line of its own and the save ends that line
  // as well.
  await press('Control+e', 'Control+End', 'a', 'Control+s')
  await isOnDisk(first, `${FIRST}a\r\n`)
  await press('b', 'Control+e', 'Control+s')
  await isOnDisk(first, `${FIRST}ab\r\n`)
  await isTitled('first.md')
})

test('keys around a tab switch reach the tab that they were meant for', async () => {
  // `c` is still unsaved when the tab changes. `x` goes to the second file, and `d` has to follow
  // `c` at the old cursor.
  await press(
    'Control+e',
    'c',
    'Control+Tab',
    'Control+End',
    'x',
    'Control+s',
    'Control+Tab',
    'd',
    'Control+s',
  )
  await isOnDisk(second, '# Second\nx\n')
  await isOnDisk(first, `${FIRST}abcd\r\n`)
  await isTitled('first.md')
})

test('a change on disk is shown, and what was not saved is there after a kill', async () => {
  writeFileSync(first, 'new\n\n\ntext\n')
  await eventually(source).toEqual(['new', '', '', 'text', ''])
  await isTitled('first.md')
  // Goes to the end of the first line, behind `new`.
  await press('Control+Home', 'End')
  await page.keyboard.type(' unsaved')
  // SIGKILL leaves no time to store anything, so the text must be in the user data before.
  await eventually(() => isStored(userData, 'new unsaved')).toBe(true)
  application.process.kill('SIGKILL')
  await application.end()

  await start()
  await isTitled('● first.md')
  await eventually(source).toEqual(['new unsaved', '', '', 'text', ''])
  // The cursor is back too, at 11, so `!` needs no click first.
  await eventually(() => page.evaluate('getSelection().focusOffset')).toBe('new unsaved'.length)
  await press('!', 'Control+s')
  await isOnDisk(first, 'new unsaved!\n\n\ntext\n')
})
