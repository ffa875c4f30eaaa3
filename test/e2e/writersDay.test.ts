import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import german from '../../static/locales/de.json'
import { killAll, processesOf } from './killedApplication'
import { choose, saveDialogField } from './shellControls'
import { Application, markedTitle, removeFolder } from './startApplication'

const folder = mkdtempSync(join(tmpdir(), 'quirelle-day-'))
const user = join(folder, 'user')
const at = (name: string) => join(folder, 'notes', name)
const hasPandoc = spawnSync('pandoc', ['--version']).status === 0
let application: Application
let page: Page

const eventually = (value: () => unknown) => expect.poll(value, { timeout: 30_000, interval: 50 })
const row = (name: string) => page.locator(`[data-tree-path=${JSON.stringify(at(name))}]`)
const press = (key: string) => page.keyboard.press(key)
const type = (text: string) => page.keyboard.type(text)

async function start(args: readonly string[]): Promise<void> {
  application = await Application.start(user, args, { LANG: 'en_US.UTF-8' })
  const [first] = await application.pages()
  if (!first) throw new Error('There is no window')
  page = first
}

async function chooseInMenu(...labels: string[]): Promise<void> {
  await page.evaluate('desktopBridge.windowControl.popupApplicationMenu({ x: 20, y: 20 })')
  for (const label of labels) await choose(page, 'menuitem', label)
}

async function createParagraph(): Promise<void> {
  await chooseInMenu('Edit', 'Create Paragraph')
  await page.waitForSelector('[contenteditable=true]:focus .pk-paragraph.pk-active > .pk-content:empty')
}

async function insertBlock(name: string): Promise<void> {
  await type(`/${name.split(' ')[0]}`)
  await page.locator('.pk-quick-insert').getByText(name, { exact: true }).first().click()
}

async function write(): Promise<void> {
  await row('draft.md').dblclick()
  await page.waitForSelector('[contenteditable=true]:focus')
  await type('# The garden\nA ')
  await press('Control+b')
  await type('slow')
  await press('End')
  await type(' start.\n')
  await insertBlock('Quote Block')
  await type('Plant early.\n\n')
  await insertBlock('To-do List')
  await type('Order seeds\n\n')
  await type('1. Dig\n\n| Plant | Sown |\nBeans')
  await press('Tab')
  await type('May')
  for (const [key, text] of [
    ['```js', 'sow()'],
    ['$$', 'w^2'],
    ['```mermaid', 'graph LR; Seed-->Leaf'],
  ]) {
    await createParagraph()
    await type(`${key}\n${text}`)
  }
  await createParagraph()
}

async function pastePicture(): Promise<void> {
  const bytes = [...readFileSync(join(import.meta.dirname, '..', '..', 'static', 'logo-96px.png'))]
  await page.evaluate(async (bytes) => {
    const picture = new Blob([new Uint8Array(bytes)], { type: 'image/png' })
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })])
  }, bytes)
  await press('Control+v')
  await eventually(() => contentOf('recovery')).toMatch(/!\[\]\(.+[\da-f]{40}\.png\)/)
}

async function exportAs(name: string): Promise<void> {
  const field = await saveDialogField(page)
  await field.fill(at(name))
  await field.press('Enter')
  await page.locator('.lv-notification', { hasText: name }).waitFor()
}

async function changePreferences(): Promise<void> {
  await press('Control+,')
  const settings = (await application.pages(2)).find((other) => other !== page)
  if (!settings) throw new Error('There is no preferences window')
  settings.on('dialog', () => {})
  const show = (name: string) => settings.getByRole('button', { name, exact: true }).click()
  await show('Keyboard shortcuts')
  await show('Edit shortcut for Save')
  await settings.keyboard.press('Control+Alt+j')
  await settings.waitForSelector('.accelerator:text-is("Ctrl+Alt+J")')
  await show('Images & export')
  await settings.locator('#setting-showPandocConvert .el-switch').click()
  await show('Appearance')
  await settings.locator('#setting-followSystemTheme .el-switch').click()
  await show('Choose Theme')
  await settings.getByLabel('Search themes').fill('nord')
  await settings.locator('.theme-picker-grid button').click()
  await show('General')
  await settings.locator('#setting-language .el-select').click()
  await settings.getByRole('option', { name: 'Deutsch' }).click()
  await page.waitForSelector('html[lang=de] body.dark', { state: 'attached' })
  await settings.evaluate('desktopBridge.windowControl.close()')
  await eventually(() => settings.isClosed()).toBe(true)
}

/** All that the files below a folder of the user's data hold. */
function contentOf(name: string): string {
  const files = readdirSync(join(user, name), { recursive: true, withFileTypes: true })
  const paths = files.filter((file) => file.isFile()).map((file) => join(file.parentPath, file.name))
  return paths.map((path) => readFileSync(path, 'utf8')).join('\n')
}

afterAll(async () => {
  await application.end()
  await removeFolder(folder)
})

test("a writer's day, from the first start to the return after a kill", { timeout: 240_000 }, async () => {
  mkdirSync(at('essays'), { recursive: true })
  writeFileSync(at('draft.md'), '')
  writeFileSync(at('ideas.md'), 'More beans.\n')
  await start([at('')])

  await write()
  await pastePicture()
  await press('Control+s')
  await eventually(() => markedTitle(page)).not.toContain('●')
  const article = () => readFileSync(at('draft.md'), 'utf8').replace(/ +/g, ' ')
  await eventually(article).toMatch(/```\n\n!\[\]\(.+\.png\)\n$/)
  for (const part of [
    '# The garden\n\nA **slow** start.\n\n> Plant early.\n\n- [ ] Order seeds\n1. Dig\n\n| Plant | Sown |',
    '| Beans | May |\n\n```js\nsow()\n```\n\n$$\nw^2\n$$\n\n```mermaid\ngraph LR; Seed-->Leaf\n```',
  ])
    expect(article()).toContain(part)

  await row('draft.md').click({ button: 'right' })
  await choose(page, 'menuitem', 'Rename')
  await page.waitForSelector('.name-input:focus')
  await type('garden\n')
  await row('garden.md').dragTo(row('essays'))
  await choose(page, 'button', 'Move')
  await eventually(() => existsSync(at('essays/garden.md'))).toBe(true)

  await press('Control+Shift+f')
  await type('beans\n')
  await eventually(() => page.innerText('.side-bar-search [role=status]')).toBe('2 matches in 2 files')
  await page.locator('.search-result-item', { hasText: 'garden.md' }).locator('.match').click()

  await press('Control+Alt+r')
  await page.getByLabel('Read-only document').waitFor()
  await type('not written')
  await press('Control+Alt+r')
  await page.waitForSelector('[contenteditable=true]')

  await press('Control+Alt+e')
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  await exportAs('garden.pdf')
  expect(readFileSync(at('garden.pdf'), 'latin1')).toContain('/Title (The garden)')

  await changePreferences()
  if (hasPandoc) {
    await chooseInMenu('Datei', german.menu.file.convertWithPandoc, 'Word (.docx)')
    await exportAs('garden.docx')
    expect(execFileSync('pandoc', [at('garden.docx'), '-t', 'gfm'], { encoding: 'utf8' })).toContain(
      '**slow**',
    )
  }
  await press('Control+e')
  await page.waitForSelector('.cm-focused')
  await press('Control+End')
  await type('\nLast words.')
  await eventually(() => contentOf('recovery')).toContain('Last words.')
  await eventually(() => contentOf('state')).toMatch(/"sourceCode": ?true/)
  killAll(processesOf(folder))
  await application.end()

  await start([])
  await page.waitForSelector('html[lang=de] body.dark .cm-content')
  await press('Control+Alt+j')
  const saved = () => readFileSync(at('essays/garden.md'), 'utf8')
  await eventually(saved).toContain('Last words.')
  expect(saved()).not.toContain('not written')
  expect(contentOf('logs')).not.toMatch(/\[error\]/)
})
