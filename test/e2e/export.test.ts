import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { saveDialogField } from './shellControls'
import { Application, removeFolder } from './startApplication'

const root = mkdtempSync(join(tmpdir(), 'quirelle-export-'))
const folder = join(root, 'notes')
const logo = join(import.meta.dirname, '..', '..', 'static', 'logo-96px.png')
let application: Application
let page: Page

beforeAll(async () => {
  mkdirSync(folder)
  mkdirSync(join(root, 'user'))
  const preferences = {
    imageInsertAction: 'folder',
    imagePreferRelativeDirectory: true,
    imageRelativeDirectoryName: 'assets',
  }
  writeFileSync(join(root, 'user', 'preferences.json'), JSON.stringify(preferences))
  copyFileSync(logo, join(folder, 'logo.png'))
  writeFileSync(
    join(folder, 'a.md'),
    `# Report\n\n$x^2$ ![](logo.png) [b](b.md)\n\n${'A line.\n\n'.repeat(60)}end\n`,
  )
  application = await Application.start(join(root, 'user'), [join(folder, 'a.md')])
  const [first] = await application.pages()
  if (!first) throw new Error('There is no window')
  page = first
  await page.waitForSelector('[contenteditable=true]')
})
afterAll(async () => {
  await application.end()
  await removeFolder(root)
})

const eventually = (value: () => unknown) => expect.poll(value, { timeout: 30_000, interval: 50 })
const confirmExport = () => page.getByRole('button', { name: 'Export', exact: true }).click()

async function saveAs(name: string): Promise<string> {
  const field = await saveDialogField(page)
  await field.fill(name)
  await field.press('Enter')
  await page.getByText(`Exported "${name}"`).waitFor()
  return readFileSync(join(folder, name), 'latin1')
}

test('a PDF holds the whole document with its pictures and fonts, also after one that was cancelled', async () => {
  await page.keyboard.press('Control+Alt+e')
  await confirmExport()
  await (await saveDialogField(page)).press('Escape')
  await eventually(() => page.locator('.print-container, .export-progress').count()).toBe(0)
  await page.keyboard.press('Control+Alt+e')
  await confirmExport()
  const pdf = await saveAs('a.pdf')
  expect(pdf.match(/\/Type \/Page\b/g)).toHaveLength(3)
  for (const part of ['/Title (Report)', '/Subtype /Image', 'KaTeX_Math', '/notes/b.md)'])
    expect(pdf.includes(part), part).toBe(true)
  expect(await page.title()).toBe('a.md - Quirelle')
})

test('a pasted picture lands beside the document', async () => {
  await page.getByText('end', { exact: true }).click()
  await page.evaluate(
    (bytes) => {
      const clipboardData = new DataTransfer()
      clipboardData.items.add(new File([new Uint8Array(bytes)], 'image.png', { type: 'image/png' }))
      document.activeElement?.dispatchEvent(
        new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
      )
    },
    [...readFileSync(logo)],
  )
  await eventually(async () => {
    await page.keyboard.press('Control+s')
    return readFileSync(join(folder, 'a.md'), 'utf8')
  }).toMatch(/!\[\]\(assets\/[\da-f]{40}\.png\)/)
  const stored = readdirSync(join(folder, 'assets')).map((name) => readFileSync(join(folder, 'assets', name)))
  expect(stored).toEqual([readFileSync(logo)])
})

test('HTML from the source view has the last key in it', async () => {
  await page.keyboard.press('Control+e')
  await page.waitForSelector('.cm-focused')
  await page.keyboard.press('Control+End')
  await page.keyboard.type('\nlast words')
  await page.keyboard.press('Control+Shift+p')
  await page.keyboard.type('Export File')
  await page.keyboard.press('Enter')
  await page.getByRole('option', { name: 'HTML' }).click()
  await confirmExport()
  const html = await saveAs('a.html')
  for (const part of ['<p>last words</p>', '/notes/logo.png"', 'data:font/woff2'])
    expect(html.includes(part), part).toBe(true)
})
