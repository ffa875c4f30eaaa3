/*
 * Exports documents through the application's own dialogs and examines the files that land on
 * disk. The tests share one application, one folder and `page`, and they build on each other: the
 * pasted picture and the typed words stay in the same document, and the last test turns `page` to
 * a new window. Exports that are carried through end in `saveAs`, which waits for the notice
 * before it reads the file.
 */
import { spawnSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { runCommand, saveDialogField } from './shellControls'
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
  // The sixty paragraphs fill more than one sheet, so the number of pages shows whether the text
  // was cut. The last one is just "end", which the paste test finds by its exact text.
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

const eventually = (value: () => unknown) => expect.poll(value)
/**
 * `page` is read at the time of the click, so this also works after the last test has put another
 * window there.
 */
const confirmExport = () => page.getByRole('button', { name: 'Export', exact: true }).click()

async function saveAs(name: string): Promise<string> {
  const field = await saveDialogField(page)
  await field.fill(name)
  await field.press('Enter')
  // The notice has only the last part of a path, whereas `resolve` takes a bare name from the
  // folder and leaves an absolute path as it is.
  await page.getByText(`Exported "${basename(name)}"`).waitFor()
  // Latin-1 gives one character for each byte, so a binary PDF can be searched like text.
  return readFileSync(resolve(folder, name), 'latin1')
}

test('a PDF holds the whole document with its pictures and fonts, also after one that was cancelled', async () => {
  await page.keyboard.press('Control+Alt+e')
  await confirmExport()
  await (await saveDialogField(page)).press('Escape')
  // The second export starts only when nothing of the cancelled one is left in the page.
  await eventually(() => page.locator('.print-container, .export-progress').count()).toBe(0)
  await page.keyboard.press('Control+Alt+e')
  await confirmExport()
  const pdf = await saveAs('a.pdf')
  // The word boundary keeps `/Type /Pages`, the node above the pages, out of the count.
  expect(pdf.match(/\/Type \/Page\b/g)).toHaveLength(3)
  for (const part of ['/Title (Report)', '/Subtype /Image', 'KaTeX_Math', '/notes/b.md)'])
    expect(pdf.includes(part), part).toBe(true)
  // The PDF has the heading as its title, but the window must still bear the name of the file.
  expect(await page.title()).toBe('a.md - Quirelle')
})

test('a pasted picture lands beside the document', async () => {
  await page.getByText('end', { exact: true }).click()
  // The bytes go to the page as a plain array of numbers, because arguments are serialised on the
  // way.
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
  // The picture may reach the text after the first save, so each attempt saves again before it
  // reads.
  await eventually(async () => {
    await page.keyboard.press('Control+s')
    return readFileSync(join(folder, 'a.md'), 'utf8')
  }).toMatch(/!\[\]\(assets\/[\da-f]{40}\.png\)/)
  const stored = readdirSync(join(folder, 'assets')).map((name) => readFileSync(join(folder, 'assets', name)))
  // A list of exactly one also rules out a second copy in the folder.
  expect(stored).toEqual([readFileSync(logo)])
})

test('HTML from the source view has the last key in it', async () => {
  await page.keyboard.press('Control+e')
  await page.waitForSelector('.cm-focused')
  await page.keyboard.press('Control+End')
  await page.keyboard.type('\nlast words')
  // Nothing waits between the typing and the export, so text that reaches the document late would
  // be missing from the file.
  await runCommand(page, 'Export File')
  await page.getByRole('option', { name: 'HTML' }).click()
  await confirmExport()
  const html = await saveAs('a.html')
  for (const part of ['<p>last words</p>', '/notes/logo.png"', 'data:font/woff2'])
    expect(html.includes(part), part).toBe(true)
})

interface Word {
  readonly text: string
  readonly page: number
  readonly left: number
  readonly right: number
  readonly top: number
}

/** The words of a PDF and their places, in millimetres. */
function readPdf(file: string): Word[] {
  const { stdout } = spawnSync('pdftotext', ['-bbox', file, '-'], { encoding: 'utf8' })
  // What stands before the first `<page ` has index 0 and no words, so the pages count from 1.
  return stdout.split('<page ').flatMap((page, number) =>
    Array.from(page.matchAll(/<word xMin="(.+?)" yMin="(.+?)" xMax="(.+?)" .*?>(.*?)</g), (word) => {
      // A PDF measures in points, 72 to the inch of 25.4 mm, so 85 points are about 30 mm. The
      // groups come as left, top, right.
      const [left = 0, top = 0, right = 0] = word.slice(1, 4).map((points) => (+points * 25.4) / 72)
      return { text: word[4] ?? '', page: number, left, right, top }
    }),
  )
}

/**
 * The table, formula, block and diagram may all be wider than the paper. The formula ends in `z`
 * and the diagram in `last`, so these words show that the far ends were printed; `hidden` stands
 * in a closed block.
 */
const UNTITLED = `## Body

| Option | Type | Default | Description |
|---|---|---|---|
| maxLength | boolean | 30000 | ${'A long description. '.repeat(9)} |

$$
${Array.from({ length: 16 }, (_, index) => `a_{${index}}x_{${index}}`).join('+')}=z
$$

<div style="width: 3000px">wide</div>

<details><summary>More</summary>hidden</details>

## Diagram

\`\`\`mermaid
graph TD
  first${Array.from({ length: 12 }, (_, index) => `-->n${index}`).join('')}-->last
\`\`\`
`

// `error` is set when the program cannot be started, and then the test is skipped.
test.runIf(spawnSync('pdftotext').error === undefined)('an untitled document fits small paper', async () => {
  const settings = {
    ...{ pageSize: 'custom', pageSizeWidth: 200, pageSizeHeight: 150 },
    ...{ pageMarginLeft: 30, pageMarginRight: 10 },
    ...{ headerType: 1, headerTextCenter: 'header', footerType: 1, footerTextCenter: 'footer' },
  }
  await page.evaluate((text) => localStorage.setItem('export-settings', text), JSON.stringify(settings))
  // A window reads the last settings when it opens.
  await page.keyboard.press('Control+n')
  const isOther = (other: Page) => other !== page
  page = (await application.pages(2)).find(isOther) ?? page
  await page.waitForSelector('[contenteditable=true]')
  await page.keyboard.press('Control+e')
  await page.waitForSelector('.cm-focused')
  await page.keyboard.insertText(UNTITLED)
  await page.keyboard.press('Control+Alt+e')
  await confirmExport()
  // An untitled document has no folder, hence the full path.
  await saveAs(join(folder, 'small.pdf'))

  const words = readPdf(join(folder, 'small.pdf'))
  const texts = words.map(({ text }) => text)
  for (const text of ['maxLength', 'boolean', '30000', 'z', 'hidden', 'first', 'last'])
    expect(texts, text).toContain(text)
  const pageOf = (text: string) => words.findLast((word) => word.text === text)?.page
  expect(pageOf('Diagram')).toBe(pageOf('last'))
  // The header and the footer give one word each, so a third word proves that the page has
  // content.
  for (let number = 1; number <= (words.at(-1)?.page ?? 0); number++)
    expect(words.filter((word) => word.page === number).length, `page ${number}`).toBeGreaterThan(2)
  expect(Math.min(...words.map(({ left }) => left))).toBeCloseTo(30, 0)
  // Paper of 200 mm less the right margin of 10 leaves 190.
  expect(Math.max(...words.map(({ right }) => right))).toBeLessThan(190)
  // Lines of 24 pixels, whatever is wider than the page.
  const lines = new Set(words.flatMap(({ text, top }) => (text === 'description.' ? [top] : [])))
  // Words on one line share their top, and the set keeps each top once in order of reading. At 96
  // pixels to the inch, 24 pixels are 24 × 25.4 / 96 = 6.35 mm; text that was shrunk to fit would
  // give less.
  const [first = 0, second = 0] = lines
  expect(second - first).toBeCloseTo(6.35, 1)
})
