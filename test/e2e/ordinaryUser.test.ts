/*
 * Runs the editor without administrator's rights and checks that a save changes a file's text but
 * not the access to it. One application opens a file for each case and one more that is protected
 * later; the tests share its page and find their tab by file name. When the tests themselves run
 * as root, the program is copied and started as another user, since root is not held back by file
 * permissions.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, chownSync, cpSync, mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { findBrowser } from '../../shell/src/findBrowser.js'
import { accessTo, FILE_CASES, isRoot, NOBODY, ownFile } from '../../src/main/diskProgram/testing/fileCases'
import { Application, markedTitle, removeFolder } from './startApplication'

let home: string
let files: readonly string[]
let protectedFile: string
let application: Application
let page: Page

/** Nobody may be able to read the checkout or the administrator's Node, so it gets copies of what runs. */
function startAsNobody(userData: string, args: readonly string[]): Promise<Application> {
  const copy = join(home, 'program')
  for (const part of [
    'package.json',
    'static',
    ...['main', 'bridge', 'shell', 'pages'].map((name) => `build/${name}`),
  ])
    cpSync(join(import.meta.dirname, '..', '..', part), join(copy, part), { recursive: true })
  const [node, browser] = [join(copy, 'node'), join(copy, 'browser')]
  // The path may be a link, and a copied link would still lead to a place that the other user may
  // not read.
  cpSync(process.execPath, node, { dereference: true })
  // Containers seldom allow the browser's sandbox.
  writeFileSync(browser, `#!/bin/sh\nexec '${findBrowser()}' --no-sandbox "$@"\n`, { mode: 0o755 })
  // The capital X lets everyone enter folders and run what was already executable, without making
  // other files executable.
  execFileSync('chmod', ['-R', 'a+rX', copy])
  // Only the folder itself changes hands, which is enough for the program to create its user data
  // in it.
  chownSync(home, NOBODY, NOBODY)
  // Node passes no variable whose value is undefined to a child process. Inherited ones could lead
  // to folders of the account that runs the tests instead of to HOME.
  const ownFolders = Object.keys(process.env).filter((name) => name.startsWith('XDG_'))
  const env = {
    ...Object.fromEntries(ownFolders.map((name) => [name, undefined])),
    HOME: home,
    QUIRELLE_BROWSER: browser,
  }
  const options = { cwd: home, uid: NOBODY, gid: NOBODY }
  return Application.start(userData, args, env, {
    node,
    script: [join(copy, 'build/main/index.js')],
    options,
  })
}

/**
 * Works once for each file, because it finds the text by its first content, "old and long". The
 * title is awaited before the click, so that the keys do not reach the document of the previous
 * tab.
 */
async function typeAndSave(path: string): Promise<void> {
  await page.locator('.editor-tabs').getByText(basename(path), { exact: true }).click()
  await expect.poll(() => markedTitle(page)).toBe(`${basename(path)} - Quirelle`)
  await page.getByText('old and long').click()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('new')
  await page.keyboard.press('Control+s')
}

describe.runIf(process.platform !== 'win32')('an ordinary user', () => {
  beforeAll(async () => {
    home = mkdtempSync(join(tmpdir(), 'quirelle-user-'))
    // The index ties a case to its file: the third case has 2.md. A case that lacks something here
    // still gets a file, which keeps the numbers in step, but it is not arranged and its test is
    // skipped.
    files = FILE_CASES.map(([, lack, arrange], index) => {
      const path = ownFile(home, `${index}.md`)
      if (!lack) arrange(path)
      return path
    })
    protectedFile = ownFile(home)
    const start = isRoot ? startAsNobody : Application.start
    application = await start(join(home, 'user'), [...files, protectedFile])
    const [first] = await application.pages()
    if (!first) throw new Error('There is no window')
    page = first
    await page.waitForSelector('[contenteditable=true]')
    await page.keyboard.press('Control+Shift+b')
  })
  afterAll(async () => {
    await application.end()
    // Deleting a file takes write permission on its folder, so a folder left read-only would stop
    // the removal.
    execFileSync('chmod', ['-R', 'u+w', ...[...files, protectedFile].map((path) => join(path, '..'))])
    await removeFolder(home)
  })

  test.for(FILE_CASES.map(([name, lack, , way], index) => ({ name, lack, way, index })))(
    'saves a file $name, and changes nothing but its text',
    async ({ lack, way, index }, { skip }) => {
      skip(lack !== '', lack)
      const path = files[index] ?? ''
      // Both are taken before the save. An unchanged inode number afterwards means that the file
      // was written in place, a new one that another file took its name.
      const [access, { ino }] = [accessTo(path), statSync(path)]
      await typeAndSave(path)
      await expect.poll(() => readFileSync(path, 'utf8').trim()).toBe('new')
      // The new text on disk does not yet prove that the save is over, so the title is awaited
      // before the access is compared.
      await expect.poll(() => markedTitle(page)).toBe(`${index}.md - Quirelle`)
      expect(accessTo(path)).toEqual(access)
      expect(statSync(path).ino === ino ? 'in place' : 'replaced').toBe(way)
    },
  )

  test('is told at once that a file is write-protected', async () => {
    // The file was writable when the editor opened it, so the refusal comes from the save itself.
    chmodSync(protectedFile, 0o444)
    await typeAndSave(protectedFile)
    await page.locator('.editor-notifications').getByText('permission').waitFor()
    expect(readFileSync(protectedFile, 'utf8')).toBe('old and long')
  })
})
