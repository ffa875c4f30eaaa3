/*
 * Compares two ways of drawing charts and diagrams, both in one page of one browser. For each kind
 * the same ten requests go to the page in every round, and `window.timeDrawings` there returns the
 * milliseconds. The medians of five rounds become the figures.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildPage, launchBrowser, loadPage, median } from './editor/timing'

const DRAWINGS = 10
const ROUNDS = 5

/**
 * The factor makes the charts differ: in `bars(3)` the bar `x6` has the height 18 % 17 = 1, in
 * `bars(1)` it has 6.
 */
const bars = (number: number) => ({
  data: { values: Array.from({ length: 20 }, (_, a) => ({ a: `x${a}`, b: (a * number) % 17 })) },
  mark: 'bar',
  encoding: { x: { field: 'a' }, y: { field: 'b', type: 'quantitative' } },
})
const REQUESTS = {
  chart: (number: number) => ({ source: JSON.stringify(bars(number)), theme: '', data: new Map() }),
  mermaid: (number: number) => ({ code: `graph LR\n a[first ${number}] --> b{second}\n b --> c[third]` }),
}

/** Ten drawings, each of which has a sandbox of its own, beside one worker that draws them all. */
export default async function measureDrawings() {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  const browser = await launchBrowser()
  try {
    await buildPage('drawings', folder)
    const page = await loadPage(browser, 'drawings', folder)
    const figures = []
    for (const kind of ['chart', 'mermaid'] as const) {
      // Counts from 1, since a factor of 0 would make all bars of the first chart zero.
      const requests = Array.from({ length: DRAWINGS }, (_, index) => REQUESTS[kind](index + 1))
      const times: Record<'sandboxed' | 'inOneWorker', number[]> = { sandboxed: [], inOneWorker: [] }
      for (let round = 0; round < ROUNDS; round += 1)
        for (const way of ['inOneWorker', 'sandboxed'] as const)
          times[way].push(
            await page.evaluate(([name, type, all]) => window.timeDrawings[name](type, all), [
              way,
              kind,
              requests,
            ] as const),
          )
      figures.push({
        what: `${DRAWINGS} drawings of the kind ${kind}`,
        value: median(times.sandboxed),
        unit: 'ms',
        reference: 'one worker for all',
        referenceValue: median(times.inOneWorker),
      })
    }
    return figures
  } finally {
    // The browser goes first, as it has pages from the folder open.
    await browser.close()
    rmSync(folder, { recursive: true, force: true })
  }
}
