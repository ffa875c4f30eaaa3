import { execFileSync, spawnSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { choose, saveDialogField } from './shellControls'
import { Application, removeFolder } from './startApplication'

/** What the editor's own tools write where Markdown has no syntax. */
const DOCUMENT = `# Report

[TOC]

## Part & more

> [!NOTE]
> Mind the gap.

Water is H<sub>2</sub>O, *<u>under</u>* x<sup>2</sup>. <img src="logo.png" alt="small" width="48" data-align="inline" />

<img src="logo.png" alt="centred" data-align="center" />

| a |
|---|
| first<br/>second |
| wide | beyond |

<table><tr><td>cell</td></tr></table>
`
const root = mkdtempSync(join(tmpdir(), 'quirelle-pandoc-'))
const at = (name: string) => join(root, 'notes', name)
const logo = join(import.meta.dirname, '..', '..', 'static', 'logo-96px.png')
let application: Application
let page: Page

beforeAll(async () => {
  mkdirSync(join(root, 'notes'))
  mkdirSync(join(root, 'user'))
  writeFileSync(join(root, 'user', 'preferences.json'), JSON.stringify({ showPandocConvert: true }))
  copyFileSync(logo, at('logo.png'))
  writeFileSync(at('a.md'), DOCUMENT)
  application = await Application.start(join(root, 'user'), [at('a.md')])
  const [first] = await application.pages()
  if (!first) throw new Error('There is no window')
  page = first
  await page.waitForSelector('[contenteditable=true]')
})
afterAll(async () => {
  await application.end()
  await removeFolder(root)
})

async function exportAs(format: string, name: string): Promise<void> {
  await page.evaluate('desktopBridge.windowControl.popupApplicationMenu({ x: 20, y: 20 })')
  for (const label of ['File', 'Convert with Pandoc', format]) await choose(page, 'menuitem', label)
  const field = await saveDialogField(page)
  await field.fill(at(name))
  await field.press('Enter')
  await page.locator('.lv-notification', { hasText: name }).waitFor()
}

const readBack = (name: string) => execFileSync('pandoc', [at(name), '-t', 'html'], { encoding: 'utf8' })

describe.skipIf(spawnSync('pandoc').error)('an export with pandoc', () => {
  test.each([
    ['Word (.docx)', 'a.docx'],
    ['OpenDocument (.odt)', 'a.odt'],
    ['RTF (.rtf)', 'a.rtf'],
    ['EPUB (.epub)', 'a.epub'],
    ['LaTeX (.tex)', 'a.tex'],
  ])('to %s holds what the editor writes', async (format, name) => {
    await exportAs(format, name)
    const html = readBack(name)
    for (const part of [
      '#part--more',
      '<strong>Note</strong>',
      'H<sub>2</sub>O',
      'x<sup>2</sup>',
      'cell',
      'beyond',
    ])
      expect(html).toContain(part)
    expect(html.match(/<img/g)).toHaveLength(2)
    expect(html).not.toMatch(/\[TOC]|\[!NOTE]|firstsecond/)
  })

  test('takes an untitled document', async () => {
    await page.keyboard.press('Control+t')
    await page.keyboard.type('New words')
    await page.getByText('New words').first().waitFor()
    await exportAs('Word (.docx)', 'new.docx')
    expect(readBack('new.docx')).toContain('New words')
  })
})
