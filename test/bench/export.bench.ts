/*
 * Measures two things on one book of about 1 MB in the running application: the export to PDF,
 * beside Chromium loading and printing the same HTML, and a frame of the picture viewer while it
 * zooms, beside a frame at rest. The frames are taken first. The export then leaves the HTML file
 * that the browser run loads, so the two cannot change places. Everything lies in one temporary
 * folder, which is removed even when a step throws.
 */
import { copyFileSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import { findBrowser } from '../../shell/src/findBrowser'
import { saveDialogField } from '../e2e/shellControls'
import { Application, removeFolder } from '../e2e/startApplication'
import { makeDocuments } from './editor/documents'
import { median } from './editor/timing'

const FRAMES = 120

/** A book as a PDF, beside the browser printing the same page; and the viewer, beside a window at rest. */
export default async function measureExport() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  // No server is waited for.
  const text = makeDocuments(join(process.cwd(), 'node_modules'))['1 MB'].replace(/https?:\/\//g, 'file:///')
  writeFileSync(join(folder, 'book.md'), `![picture](logo.png)\n\n${text}`)
  copyFileSync(join(process.cwd(), 'static', 'logo-96px.png'), join(folder, 'logo.png'))
  const application = await Application.start(join(folder, 'user'), [join(folder, 'book.md')])
  try {
    const [page] = await application.pages()
    if (!page) throw new Error('There is no window')
    page.setDefaultTimeout(600_000)
    await page.getByAltText('picture').click({ modifiers: ['Control'] })
    await page.waitForSelector('.media-viewer-stage img')
    const atRest = median(await page.evaluate(frameTimes, { count: FRAMES, zooms: false }))
    const zooming = median(await page.evaluate(frameTimes, { count: FRAMES, zooms: true }))
    await page.keyboard.press('Escape')
    const pdf = await timeExport(page, join(folder, 'book.html'))
    return [
      {
        what: '1 MB: from "Export" to the PDF on disk, without the choice of its name',
        value: pdf,
        unit: 'ms',
        reference: 'the browser loading and printing the same HTML',
        referenceValue: await timeBrowser(join(folder, 'book.html')),
      },
      {
        what: 'the viewer over that document: a frame while it zooms',
        value: zooming,
        unit: 'ms',
        reference: 'a frame at rest',
        referenceValue: atRest,
      },
    ]
  } finally {
    // The application has its user folder in `folder`, so it has to end before that is removed.
    await application.end()
    await removeFolder(folder)
  }
}

/**
 * Playwright sends only the source of this function to the page, so it can use nothing else of
 * this module; the count and the mode come in as its argument.
 */
async function frameTimes({ count, zooms }: { count: number; zooms: boolean }): Promise<number[]> {
  const times: number[] = []
  // The promise's `resolve` becomes the frame callback, so awaiting it gives the timestamp of the
  // frame. Stamps of 1000 and 1016.7 make a sample of 16.7 ms.
  let before = await new Promise(requestAnimationFrame)
  for (let frame = 0; frame < count; frame += 1) {
    const wheel = new WheelEvent('wheel', { deltaY: -20, clientX: 500, clientY: 400 })
    if (zooms) document.querySelector('.image-viewer')?.dispatchEvent(wheel)
    const now = await new Promise(requestAnimationFrame)
    times.push(now - before)
    before = now
  }
  return times
}

/** Leaves what was printed in the file `html`. */
async function timeExport(page: Page, html: string): Promise<number> {
  await page.keyboard.press('Control+Alt+e')
  const button = page.locator('.modal-dialog footer button')
  await button.waitFor()
  const begin = performance.now()
  await button.click()
  const field = await saveDialogField(page)
  // The time has two parts, from the click to the name field and from Enter to the confirmation.
  // Reading and writing the HTML between them is not counted: 900 ms and 300 ms make 1200 ms.
  const prepared = performance.now() - begin
  const printed = await page.evaluate(() => document.querySelector('.print-container')?.outerHTML)
  writeFileSync(html, `<!doctype html><meta charset="utf-8">${printed}`)
  const chosen = performance.now()
  await field.press('Enter')
  await page.waitForSelector('.lv-confirm')
  return prepared + performance.now() - chosen
}

async function timeBrowser(html: string): Promise<number> {
  const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
  try {
    const page = await browser.newPage()
    // Launching the browser and opening a page stay outside the time.
    const begin = performance.now()
    await page.goto(pathToFileURL(html).href)
    await page.pdf({ format: 'A4', printBackground: true, tagged: true, outline: true })
    return performance.now() - begin
  } finally {
    await browser.close()
  }
}
