import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { makeDocuments } from './editor/documents'
import { buildPage, busyTime, launchBrowser, loadPage, median, openInMiddle, timeKeys } from './editor/timing'

const MOVES = 100
const ROUNDS = 5

/** The pointer and the keys in the middle of the longest document, with the floating tools and without. */
export default async function measureTools() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  const browser = await launchBrowser()
  try {
    await buildPage('tools', folder)
    const [size, text = ''] = Object.entries(makeDocuments(join(process.cwd(), 'node_modules'))).at(-1) ?? []
    const [plain, withTools] = [
      await loadPage(browser, 'tools', folder),
      await loadPage(browser, 'tools', folder),
    ]
    for (const page of [plain, withTools]) await openInMiddle(page, text)
    await withTools.evaluate(() => dispatchEvent(new Event('start-tools')))
    return [
      {
        what: `${size}: main thread for a move of the pointer`,
        ...(await inTurns(timeMoves, withTools, plain)),
      },
      { what: `${size}: main thread for a key`, ...(await inTurns(timeKeys, withTools, plain)) },
    ]
  } finally {
    await browser.close()
    rmSync(folder, { recursive: true, force: true })
  }
}

/** The pages take turns, so that whatever else the machine does slows both. */
async function inTurns(time: (page: Page) => Promise<number>, withTools: Page, plain: Page) {
  const [values, references]: [number[], number[]] = [[], []]
  for (let round = 0; round < ROUNDS; round += 1) {
    values.push(await time(withTools))
    references.push(await time(plain))
  }
  return {
    value: median(values),
    unit: 'ms',
    reference: 'without the tools',
    referenceValue: median(references),
  }
}

/** Sweeps over the text and its margins, one move to a frame; returns the mean, as some moves cost more by design. */
async function timeMoves(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const before = await busyTime(devtools)
  for (let move = 0; move < MOVES; move += 1) await page.mouse.move(200 + ((move * 26) % 850), 50 + move * 8)
  return ((await busyTime(devtools)) - before) / MOVES
}
