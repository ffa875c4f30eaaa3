/*
 * Drives the preferences window beside an editor window and compares what both show with the JSON
 * files in the user folder. The tests are one sequence and cannot be reordered: they share the two
 * windows, and a window closed by one test is opened again by a later one or at the end of the
 * same one. The test before the last quits the application, and the last starts another on the
 * same folder.
 */
import { mkdirSync, mkdtempSync, readFileSync, renameSync, rmdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { preferenceRules } from '#common/preferences/schema'
import { Application, closeBy, removeFolder } from './startApplication'

const folder = mkdtempSync(join(tmpdir(), 'quirelle-preferences-'))
const user = join(folder, 'user')
const note = join(folder, 'note.md')

let application: Application
let editor: Page
let settings: Page

const eventually = (value: () => unknown) => expect.poll(value, { interval: 20 })
/**
 * Reads the file once, without polling, so the tests first wait for a change in a window, for its
 * closing or for the end of the application.
 */
const stored = (name: string) => JSON.parse(readFileSync(join(user, `${name}.json`), 'utf8'))
const showPage = (name: string) => settings.getByRole('button', { name, exact: true }).click()

/**
 * Sets the shared variable anew, because the page of a closed window cannot be used again. The new
 * window is the one that is not the editor.
 */
async function openSettings(): Promise<void> {
  await editor.keyboard.press('Control+,')
  const page = (await application.pages(2)).find((page) => page !== editor)
  if (!page) throw new Error('There is no preferences window')
  settings = page
  // The question that the browser asks before a window closes is left to the shell.
  settings.on('dialog', () => {})
  await settings.waitForSelector('.pref-category')
}

beforeAll(async () => {
  mkdirSync(user)
  writeFileSync(note, 'Text\n')
  writeFileSync(join(user, 'preferences.json'), '{"language":"en","followSystemTheme":false}')
  // Cut off on purpose: the test of the shortcuts expects a complaint about this file and then its
  // replacement.
  writeFileSync(join(user, 'keybindings.json'), '{ "file.save": ')
  application = await Application.start(user, [note])
  const [page] = await application.pages()
  if (!page) throw new Error('There is no window')
  editor = page
  await editor.waitForSelector('[contenteditable=true]')
  await openSettings()
})
afterAll(async () => {
  await application.end()
  await removeFolder(folder)
})

test('every preference that is not internal has a control to which the search leads', async () => {
  // These preferences have no control with their own id. A search for lightModeTheme, for
  // instance, has to focus setting-followSystemTheme.
  const standIns: Record<string, string> = {
    defaultDirectoryToOpen: 'startUpAction',
    lightModeTheme: 'followSystemTheme',
    darkModeTheme: 'followSystemTheme',
  }
  const focused = () => settings.evaluate('document.activeElement.id')
  for (const [key, { description }] of Object.entries(preferenceRules)) {
    if (description?.endsWith('--internal')) continue
    // Key and description together are specific enough to leave a single result, which Enter then
    // opens.
    await settings.getByLabel('Search preferences...').fill(`${key} ${description}`)
    await eventually(() => settings.locator('.pref-search-results li').count()).toBe(1)
    await settings.keyboard.press('Enter')
    await eventually(focused).toBe(`setting-${standIns[key] ?? key}`)
  }
  expect(await settings.getByLabel('Search preferences...').inputValue()).toBe('')
})

test('a chosen theme is stored and restyles both windows', async () => {
  await showPage('Appearance')
  await settings.getByRole('button', { name: 'Choose Theme' }).click()
  // The search has to find the theme in spite of the leading space.
  await settings.getByLabel('Search themes').fill(' dracula')
  await settings.locator('.theme-picker-grid button').click()
  // Both windows must change, although the choice is made in only one of them.
  for (const page of [settings, editor]) await page.waitForSelector('body.dark', { state: 'attached' })
  expect(stored('preferences').theme).toBe('dracula')
})

test('a change that cannot be written is taken back and reported', async () => {
  const file = join(user, 'preferences.json')
  renameSync(file, `${file}.aside`)
  // A folder in the place of the file makes writing fail even for root, whom a read-only file
  // would not stop.
  mkdirSync(file)
  await showPage('Files & saving')
  await settings.locator('#setting-autoSave .el-switch').click()
  await settings.locator('.lv-notification', { hasText: 'could not be saved' }).click()
  await settings.locator('#setting-restoreEditors .el-switch').click()
  await settings.waitForSelector('.pref-error:has-text("could not be saved")')
  const isOn = (key: string) => settings.locator(`#setting-${key} input`).getAttribute('aria-checked')
  // Both switches have to show their values from before the clicks: off for the first, on for the
  // second.
  expect([await isOn('autoSave'), await isOn('restoreEditors')]).toEqual(['false', 'true'])
  // Later tests store preferences again, so the file has to return. Removing the folder would
  // throw if anything had been written into it.
  rmdirSync(file)
  renameSync(`${file}.aside`, file)
})

test('a shortcut in use is refused; another works at once and replaces the damaged file', async () => {
  await showPage('Keyboard shortcuts')
  await settings.waitForSelector('.pref-error:has-text("keybindings.json")')
  const record = async (keys: string) => {
    // The label contains the current shortcut, so the button is found only while Save still has
    // Ctrl+S. The second call therefore also shows that the refused keys changed nothing.
    await settings.getByRole('button', { name: 'Edit shortcut for Save: Ctrl+S', exact: true }).click()
    await settings.keyboard.press(keys)
  }
  await record('Control+o')
  // The refusal offers a way to the command that holds Ctrl+O, and following it must focus that
  // command's row.
  await settings.getByRole('button', { name: 'View Open File' }).click()
  await settings.waitForSelector('[id="setting-keybinding-file.open-file"]:focus')

  await record('Control+Alt+j')
  await settings.waitForSelector('.accelerator:text-is("Ctrl+Alt+J"):focus')
  // The whole content is compared: the file holds the one changed shortcut and nothing of the
  // damaged text.
  expect(stored('keybindings')).toEqual({ 'file.save': 'ctrl+alt+j' })
  // The editor window was open all the time, so the new keys have to reach it without a restart.
  await editor.keyboard.type('More ')
  await editor.keyboard.press('Control+Alt+j')
  await eventually(() => readFileSync(note, 'utf8')).toContain('More')
})

test('what was typed last is stored when the window closes under it', async () => {
  await showPage('Appearance')
  await settings.getByText('Custom CSS').click()
  await settings.getByRole('textbox', { name: 'Custom CSS' }).fill('p { color: teal }')
  // The window is closed straight after the typing, with no wait for the text to be stored.
  await closeBy(settings, () => settings.keyboard.press('Control+w'))
  expect(stored('preferences').customCss).toBe('p { color: teal }')
})

test("the user's rules style the editor, but not the window in which they are mended", async () => {
  // The previous test closed the window and left a rule in customCss, which this one relies on.
  await openSettings()
  expect(await editor.locator('style#custom-styles').count()).toBe(1)
  expect(await settings.locator('style#custom-styles').count()).toBe(0)
})

test('Escape closes a list, and then the window', async () => {
  const list = settings.getByRole('option', { name: 'Deutsch' })
  await showPage('General')
  await settings.locator('#setting-language .el-select').click()
  await list.waitFor()
  await settings.keyboard.press('Escape')
  // Without this wait the second Escape could reach the list while it is still open, instead of
  // the window.
  await list.waitFor({ state: 'hidden' })
  expect(settings.isClosed()).toBe(false)
  await closeBy(settings, () => settings.keyboard.press('Escape'))
  // The next test starts from an open preferences window.
  await openSettings()
})

test('a script that is still being checked is stored when the application quits', async () => {
  await settings.evaluate('location.hash = "#/preference/images?setting=imageUploader"')
  await settings.locator('#setting-imageUploader .el-select').click()
  await settings.getByRole('option', { name: 'CLI Script' }).click()
  // The path of the running Node is a program that surely exists on this machine.
  await settings.getByLabel('Script Location').fill(process.execPath)
  await closeBy(settings, () => settings.evaluate('desktopBridge.messages.send("lv::app-try-quit")'))
  // The exit code is awaited before the file is read, so everything the application writes while
  // quitting is on disk by then.
  expect(await application.ended).toBe(0)
  expect(stored('dataCenter').cliScript).toBe(process.execPath)
})

test('a start names the files of settings that are damaged', async () => {
  const names = ['preferences.json', 'dataCenter.json']
  // The first application has ended by now and cannot write over the damaged files.
  for (const name of names) writeFileSync(join(user, name), '{"language":')
  // Kept in the shared variable, so that afterAll ends this application too.
  application = await Application.start(user, [note])
  const [page] = await application.pages()
  for (const name of names) await page?.getByText(`${name} cannot be read`).waitFor()
})
