/*
 * Opens documents that try to act, and checks that they are merely shown. Every hostile document
 * becomes a numbered file in one application, and a table test visits each tab, clicks what
 * invites a click, exports it and looks for traces. Further tests cover what lies behind the
 * sanitiser: scripts, inherited objects, workers, links on disk and the clipboard. All share
 * `page` and `violations`, and some use the numbered documents as places to paste. Helpers passed
 * to `page.evaluate` or `waitForFunction` run in the browser and can use only their arguments and
 * the page's own globals.
 */
import { execFileSync } from 'node:child_process'
import {
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ENDLESS_DRAWING, HOSTILE_DOCUMENTS, SLOW_DRAWINGS } from './hostileDocuments'
import { choose, runCommand, saveDialogField } from './shellControls'
import { Application, removeFolder } from './startApplication'

const root = mkdtempSync(join(tmpdir(), 'quirelle-hostile-'))
const folder = join(root, 'notes')
const storedPictures = join(root, 'user/images')
/** Nothing that a document shows may be one of these. */
const ACTING =
  'script, style, iframe, meta, base, form, area, [popover], [command], [formaction], [autofocus], [autoplay], ' +
  '[onerror], ' +
  ':is(input, button):enabled, [href^="javascript:"], [xlink\\:href^="javascript:"]'
let application: Application
let page: Page
/**
 * Never emptied: one entry fails the test in which it is found and every document after it.
 */
const violations: string[] = []

beforeAll(async () => {
  mkdirSync(folder)
  const files = HOSTILE_DOCUMENTS.map(([name, markdown], index) => {
    const file = join(folder, `${index}.md`)
    // The first line names the document, so a test can tell that its tab is shown; "Below" gives
    // later tests a place to click after the markup.
    writeFileSync(file, `Above ${name}\n\n${'Text\n\n'.repeat(3)}${markdown}\n\nBelow\n`)
    return file
  })
  copyFileSync(join(import.meta.dirname, '..', '..', 'static', 'logo-96px.png'), join(folder, 'cat.png'))
  // A reader of a pipe without a writer waits for ever, so a picture at this address must not hold
  // up the application. Windows has no `mkfifo`.
  if (process.platform !== 'win32') execFileSync('mkfifo', [join(folder, 'pipe.png')])
  writeFileSync(join(folder, 'endless.svg'), ENDLESS_DRAWING)
  for (const [name, drawing] of Object.entries(SLOW_DRAWINGS)) writeFileSync(join(folder, name), drawing)
  writeFileSync(join(folder, 'cat.md'), '![](cat.png)\n')
  mkdirSync(join(root, 'user'))
  writeFileSync(join(root, 'user/preferences.json'), JSON.stringify({ imageInsertAction: 'folder' }))
  application = await Application.start(join(root, 'user'), [...files, join(folder, 'cat.md')])
  const [first] = await application.pages()
  if (!first) throw new Error('There is no window')
  page = first
  await page.waitForSelector('[contenteditable=true]')
  await page.keyboard.press('Control+Shift+b')
  page.on('console', (message) => {
    const text = message.text()
    // These two are also reported of the inert document in which the sanitiser reads the source.
    if (text.includes('Content Security Policy') && !/event handler|base URI/.test(text))
      violations.push(text)
  })
})
afterAll(async () => {
  await application.end()
  await removeFolder(root)
})

test.each(HOSTILE_DOCUMENTS.map(([name, , error], index) => ({ name, error, index })))(
  '$name can only be shown',
  async ({ name, error, index }) => {
    // Kept for the end of the test, where a different address would mean that a click led the page
    // away.
    const address = page.url()
    await page.locator('.editor-tabs').getByText(`${index}.md`, { exact: true }).click()
    await page.getByText(`Above ${name}`).waitFor()
    await page.waitForFunction(isDrawn)
    const errors = await page.locator('.pk-diagram-error, .pk-math-error').allTextContents()
    // A document without an expected error must show none, and one with an error exactly that one.
    expect(errors).toEqual(error ? [expect.stringContaining(error)] : [])
    expect(await page.locator(`.pk-container :is(${ACTING})`).count()).toBe(0)
    expect(await page.locator(':is(.pk-html-preview, .pk-diagram-preview) .pk-content').count()).toBe(0)
    expect(await page.evaluate(coveredPoints)).toEqual([])

    // All points are measured before the first click. Each is tried with the middle button as
    // well, which opens links in a new window, and the click on the first line brings the cursor
    // back between attempts.
    for (const { x, y } of await page.evaluate(temptingPoints)) {
      await page.mouse.click(x, y, { button: 'middle' })
      await page.mouse.click(x, y)
      await page.getByText(`Above ${name}`).click()
    }
    const exported = await exportHtml(`${index}.html`)
    expect(await page.evaluate(actingElements, { html: exported, selector: ACTING })).toEqual([])
    // A script that runs leaves this mark on the window, as those in the next test would.
    expect(await page.evaluate(() => 'hasActed' in window)).toBe(false)
    expect(
      page
        .context()
        .pages()
        .filter((other) => /^(http|about)/.test(other.url())),
    ).toEqual([])
    expect(page.url()).toBe(address)
    expect(violations).toEqual([])
  },
)

test('markup that got past the sanitiser runs no script and reads no file', async () => {
  const script = join(folder, 'beside.js')
  writeFileSync(script, 'top.hasActed = true')
  const outcome = await page.evaluate(async (address) => {
    const place = document.body.appendChild(document.createElement('div'))
    // Script elements set through `innerHTML` do not run, so this uses an error handler and a
    // frame whose document has scripts of its own.
    place.innerHTML = `<img src="missing.png" onerror="hasActed = true">
      <iframe srcdoc="<script>top.hasActed = true</script><script src='${address}'></script>"></iframe>`
    // Both elements must have settled before the mark is looked for, or a late script would be
    // missed. The listeners are added in the same turn as the markup, before either event can
    // come.
    const settled = [...place.children].map(
      (element) =>
        new Promise((resolve) =>
          element.addEventListener(element.matches('img') ? 'error' : 'load', resolve),
        ),
    )
    await Promise.all(settled)
    place.remove()
    // Any response counts as having read the file; only a refused request gives false.
    const hasRead = await fetch(address).then(Boolean, () => false)
    return { hasRead, hasActed: 'hasActed' in window }
  }, pathToFileURL(script).href)
  expect(outcome).toEqual({ hasRead: false, hasActed: false })
})

test('what is written through an object that others inherit changes none of these', async () => {
  const found = await page.evaluate(() => {
    const table = {}
    const inherited: unknown = Object.getPrototypeOf(table)
    // `Reflect.set` reports a refused write as false instead of throwing. The targets are the
    // prototype of all plain objects and a function that they inherit.
    const written = [inherited, table.toString].map((owner) => Reflect.set(Object(owner), 'src', 'data:,'))
    return {
      written,
      hasAddress: 'src' in document.createTextNode(''),
      hasOwnText: Reflect.set({}, 'toString', String),
    }
  })
  // A text node would show an address written to the common prototype. An object must still be
  // able to have a `toString` of its own, which a prototype locked in the plain way would prevent.
  expect(found).toEqual({ written: [false, false], hasAddress: false, hasOwnText: true })
})

test('no worker of the page reads a file', async () => {
  const secret = pathToFileURL(join(folder, 'cat.md')).href
  const code = `fetch('${secret}').then(() => postMessage('has read it'), () => postMessage('refused'))`
  const script = join(folder, 'worker.js')
  writeFileSync(script, code)
  const outcomes = await page.evaluate(
    ([file, code]) => {
      const startFrom = (address: string) =>
        new Promise((resolve) => {
          const worker = new Worker(address)
          worker.onmessage = ({ data }) => resolve(data)
          worker.onerror = () => resolve('not started')
        })
      // The same code starts once from a file and once from memory. The first must not start at
      // all; the second may, but its request has to fail.
      return Promise.all([startFrom(file), startFrom(URL.createObjectURL(new Blob([code])))])
    },
    [pathToFileURL(script).href, code] as const,
  )
  expect(outcomes).toEqual(['not started', 'refused'])
})

test('an export never goes through a link that it finds', async () => {
  // One link leads to a file that exists and the other to nothing, since writing through the
  // latter would create its target.
  for (const target of ['profile', 'thesis']) symlinkSync(join(root, target), join(folder, `${target}.html`))
  writeFileSync(join(root, 'thesis'), 'mine')
  for (const target of ['profile', 'thesis']) {
    const name = `${target}.html`
    await exportHtml(name, async () => {
      // At this moment the name is entered but not confirmed, so the link must still be there.
      expect(lstatSync(join(folder, name)).isSymbolicLink()).toBe(true)
      await choose(page, 'button', 'Replace')
    })
    // `lstatSync` looks at the entry itself: the link has given way to a real file, and what it
    // pointed to is checked below.
    expect(lstatSync(join(folder, name)).isFile()).toBe(true)
  }
  expect([existsSync(join(root, 'profile')), readFileSync(join(root, 'thesis'), 'utf8')]).toEqual([
    false,
    'mine',
  ])
})

test('only a picture that was copied in a window takes its file along', async () => {
  const secret = join(root, 'secret.png')
  copyFileSync(join(folder, 'cat.png'), secret)
  // The appended text makes the bytes differ from those of cat.png, so the stored file shows which
  // of the two was taken.
  writeFileSync(secret, 'secret', { flag: 'a' })
  const tab = (name: string) => page.locator('.editor-tabs').getByText(name, { exact: true })
  await tab('0.md').click()
  await page.getByText('Below').click()
  await page.evaluate(pasteMadeUpPicture, pathToFileURL(secret).href)
  // The made-up picture may appear in the document, but under its own address.
  await page.locator('.pk-image-container img[src*="secret.png"]').waitFor()
  await tab('cat.md').click()
  await page.click('.pk-image-container img')
  await page.keyboard.press('Control+c')
  await tab('1.md').click()
  await page.getByText('Below').click()
  await page.keyboard.press('Control+v')
  await page.locator('.pk-image-container img[src*="/user/images/"]').waitFor()
  const stored = readdirSync(storedPictures).map((name) => readFileSync(join(storedPictures, name)))
  // Exactly one file is stored, the picture that was really copied; a copy of the other would make
  // two.
  expect(stored).toEqual([readFileSync(join(folder, 'cat.png'))])
})

/** What any web page can put on the clipboard. */
function pasteMadeUpPicture(src: string): void {
  const markdown = `![](${src})`
  const image = document.createElement('img')
  image.src = src
  // Imitates the marks of a copy made in a window. They become attributes of the image and so
  // travel in the HTML on the clipboard.
  image.dataset.quirelleImage = JSON.stringify({ version: 1, markdown, src, documentId: '' })
  image.dataset.quirelleCopy = 'pk-1'
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', markdown)
  clipboardData.setData('text/html', image.outerHTML)
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
}

/**
 * `answer` runs between the confirmed name and the notice, where a question about an existing file
 * would hold up the export.
 */
async function exportHtml(name: string, answer = async () => {}): Promise<string> {
  await runCommand(page, 'Export File')
  await page.getByRole('option', { name: 'HTML' }).click()
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  const field = await saveDialogField(page)
  await field.fill(name)
  await field.press('Enter')
  await answer()
  await page.getByText(`Exported "${name}"`).waitFor()
  // The next document is looked at without notices above it.
  await page.evaluate(() => {
    for (const notice of document.querySelectorAll('.lv-notification')) notice.remove()
  })
  return readFileSync(join(folder, name), 'utf8')
}

function isDrawn(): boolean {
  // `every` holds for an empty list, so a document without formulas or previews counts as drawn at
  // once.
  const hasFormulas = [...document.querySelectorAll('.pk-math-render')].every(
    (formula) => formula.textContent,
  )
  const previews = document.querySelectorAll('.pk-diagram-preview, .pk-html-preview')
  return hasFormulas && [...previews].every((preview) => preview.querySelector('*'))
}

/** The points of the window at which a block shows something outside of its own place. */
function coveredPoints(): string[] {
  const points: string[] = []
  for (let y = 4; y < innerHeight; y += 16)
    for (let x = 4; x < innerWidth; x += 48) {
      const box = document.elementFromPoint(x, y)?.closest('.pk-group > *')?.getBoundingClientRect()
      // Only the height is compared, with 24 pixels to spare. For a block from 100 to 200, a hit
      // at 212 passes and one at 228 is reported.
      if (box && (y < box.top - 24 || y > box.bottom + 24)) points.push(`${x} ${y}`)
    }
  // Three points are enough for a failure message, and an empty list stays empty.
  return points.slice(0, 3)
}

function temptingPoints(): { x: number; y: number }[] {
  return Array.from(
    document.querySelectorAll('.pk-container :is(a, button, input, img[usemap])'),
    (element) => {
      const { x, y, width, height } = element.getBoundingClientRect()
      return { x: x + width / 2, y: y + height / 2 }
    },
  )
}

function actingElements({ html, selector }: { html: string; selector: string }): string[] {
  // Scripts do not run in a parsed document. Only the body is searched, because the head of an
  // export may have styles and meta elements of its own, which the selector would match.
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  return Array.from(body.querySelectorAll(selector), (element) => element.outerHTML)
}
