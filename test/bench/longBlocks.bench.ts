/*
 * Measures what people do in a document that is one huge block, in the full application and mostly
 * in CodeMirror too. `ACTS` is a table of texts and of functions that drive a page; `measure`
 * takes one row, opens its text in both editors, sets the caret, and then times the act until the
 * page is quiet while its tasks are traced. Each act yields three figures: its time, its longest
 * task and the opening of its text. The CodeMirror page is built once, and acts run one at a time
 * so that they don't compete.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { removeFolder } from '../e2e/startApplication'
import { FullWindow } from './editor/fullWindow'
import { code, html, htmlTable, lines, list, looseHtml, poem, table, words } from './editor/longTexts'
import { buildPage, launchBrowser, loadPage, timeUntilQuiet } from './editor/timing'
import { trace } from './editor/trace'

/** Something that people do in a document that is one long block, with the caret in its first lines. */
interface Act {
  /**
   * The label of the figure, and also what `QUIRELLE_ACTS` is matched against.
   */
  readonly what: string
  /**
   * The whole document, opened in CodeMirror even for acts that only the application has.
   */
  readonly text: string
  /** In both editors, if CodeMirror has the act. Otherwise the reference is what it takes to open the text there. */
  act(page: Page): Promise<unknown>
  /**
   * The act is then never run in CodeMirror, which may lack the shortcut or the elements it needs;
   * the time CodeMirror took to open the text is the reference instead.
   */
  readonly isOurs?: true
  /** The caret stands far from the first lines. */
  readonly isFarDown?: true
}

/**
 * Makes an act out of keys. Each press is awaited before the next, but nothing waits for the page
 * to become quiet in between, so the time covers the whole sequence.
 */
const press =
  (...keys: readonly string[]) =>
  async (page: Page): Promise<void> => {
    for (const key of keys) await page.keyboard.press(key)
  }

/**
 * A fixed point of the window, so it relies on the block reaching that far down. It lies below the
 * point at which `measure` sets the caret.
 */
const clickInHtml = (page: Page): Promise<void> => page.mouse.click(600, 700)

/**
 * The remainder keeps the words between `word0` and `word89`, about 5.9 characters on average, so
 * 160,000 of them make some 940,000 characters before what separates them.
 */
const PROSE = words(160_000, (index) => `word${index % 90}`)

/** By a button above the first column, which shows when the pointer rests there. */
async function addColumn(page: Page): Promise<void> {
  // The box is in coordinates of the window, which is what the mouse calls below take. It is null
  // when the cell is not visible.
  const cell = await page.locator('.pk-table-cell').first().boundingBox()
  if (!cell) throw new Error('There is no table')
  // The pointer starts 30 pixels above the cell and comes down to 6 in five steps, so the page
  // sees it move as a hand would move it. The way there is part of the time of the act.
  await page.mouse.move(cell.x + 20, cell.y - 30)
  await page.mouse.move(cell.x + 20, cell.y - 6, { steps: 5 })
  await page.click('.pk-table-column-tools .insert')
}

/** To add an act, add its row. Where caret and view have to be elsewhere first, `act` can go there. */
const ACTS: readonly Act[] = [
  { what: 'Ctrl+A in code of 1,000 lines', text: code(1000), act: press('Control+a') },
  { what: 'Ctrl+A in code of 20,000 lines (1 MB)', text: code(20_000), act: press('Control+a') },
  {
    what: 'Tab on all of a code of 20,000 lines (1 MB)',
    text: code(20_000),
    act: press('Control+a', 'Tab'),
    isOurs: true,
  },
  {
    what: 'all of a code of 20,000 lines (1 MB) copied',
    text: code(20_000),
    act: press('Control+a', 'Control+c'),
  },
  {
    what: 'all of a code of 20,000 lines (1 MB) cut and pasted',
    text: code(20_000),
    act: press('Control+a', 'Control+x', 'Control+v'),
  },
  {
    what: 'all of a code of 20,000 lines (1 MB) deleted and brought back',
    text: code(20_000),
    act: press('Control+a', 'Backspace', 'Control+z'),
  },
  {
    what: 'to source view and back in a code of 20,000 lines (1 MB)',
    text: code(20_000),
    act: press('Control+e', 'Control+e'),
    isOurs: true,
  },
  { what: 'Ctrl+A in HTML of 5,000 lines', text: html(5000), act: press('Control+a') },
  { what: 'Ctrl+A in HTML of 50,000 lines (1 MB)', text: html(50_000), act: press('Control+a') },
  { what: 'the caret into HTML of 1 MB', text: looseHtml(35_000), act: clickInHtml, isOurs: true },
  { what: 'a key in HTML of 1 MB', text: html(50_000), act: press('x') },
  {
    what: 'HTML of 1 MB entered, changed and left',
    text: looseHtml(35_000),
    // The click enters the block, `x` changes it and Control+Home takes the caret to the start of
    // the document, so one figure holds all three.
    act: async (page) => {
      await clickInHtml(page)
      await press('x', 'Control+Home')(page)
    },
    isOurs: true,
  },
  {
    what: 'an HTML table of 17,000 rows (1 MB) entered, changed and left',
    text: htmlTable(17_000),
    // The same three steps as for the loose HTML, so that the two figures can be compared.
    act: async (page) => {
      await clickInHtml(page)
      await press('x', 'Control+Home')(page)
    },
    isOurs: true,
  },
  {
    what: 'to another tab and back to an HTML table of 17,000 rows (1 MB)',
    text: htmlTable(17_000),
    act: press('Control+Tab', 'Control+Tab'),
    isOurs: true,
  },
  { what: 'all of HTML of 1 MB copied', text: html(50_000), act: press('Control+a', 'Control+c') },
  {
    what: 'Ctrl+A in a paragraph of 1 MB',
    text: words(100_000, (index) => `word${index}`),
    act: press('Control+a'),
  },
  {
    what: 'all of a quote of 20,000 paragraphs selected',
    text: `${lines(20_000, (index) => `> a paragraph of a long quote, ${index}\n>`)}\n`,
    act: press('Control+a', 'Control+a'),
  },
  { what: 'all of a list of 5,000 items selected', text: list(5000), act: press('Control+a', 'Control+a') },
  {
    what: 'all of a list of 20,000 items selected',
    text: list(20_000),
    act: press('Control+a', 'Control+a'),
  },
  {
    what: 'all of a table of 3,000 rows selected with Shift',
    text: `Text\n\n${table(3000)}\nText\n`,
    act: press('Control+Home', 'Control+Shift+End'),
  },
  {
    what: 'all of a table of 25,000 rows (1 MB) selected with Shift',
    text: `Text\n\n${table(25_000)}\nText\n`,
    act: press('Control+Home', 'Control+Shift+End'),
  },
  { what: 'a key in a poem of 4,000 lines', text: poem(4000), act: press('x') },
  { what: 'a key far down in a poem of 1 MB', text: poem(25_000), act: press('x'), isFarDown: true },
  { what: 'Enter far down in a poem of 1 MB', text: poem(25_000), act: press('Enter'), isFarDown: true },
  { what: 'a key far down in 1 MB without a break', text: PROSE, act: press('x'), isFarDown: true },
  {
    what: 'an arrow far down in 1 MB without a break',
    text: PROSE,
    act: press('ArrowDown'),
    isFarDown: true,
  },
  { what: 'a key in a list of 20,000 items', text: list(20_000), act: press('x') },
  {
    what: 'a key in a paragraph of 22,000 formats',
    text: words(22_000, (index) => `**${index}**`),
    act: press('x'),
  },
  {
    what: 'a key beside a picture of 2 MB',
    text: `![s]\n\n${'Some text. '.repeat(200)}\n\n[s]: data:image/png;base64,${'iVBORw0K'.repeat(250_000)}\n`,
    act: press('x'),
  },
  {
    what: '20,000 paragraphs made a list',
    text: lines(20_000, (index) => `A paragraph ${index}\n`),
    act: press('Control+a', 'Control+a', 'Control+h'),
    isOurs: true,
  },
  {
    what: 'a list of 20,000 items numbered',
    text: list(20_000),
    act: press('Control+a', 'Control+a', 'Control+g'),
    isOurs: true,
  },
  {
    what: 'a list of 20,000 items made paragraphs',
    text: list(20_000),
    act: press('Control+a', 'Control+a', 'Control+h'),
    isOurs: true,
  },
  {
    what: 'a column added to a table of 25,000 rows (1 MB)',
    text: table(25_000),
    act: addColumn,
    isOurs: true,
  },
  {
    what: 'all cells of a table of 25,000 rows (1 MB) emptied',
    text: table(25_000),
    act: press('Control+a', 'Control+a', 'Delete'),
    isOurs: true,
  },
  {
    what: 'a table of 25,000 rows (1 MB) cut and pasted',
    text: table(25_000),
    act: press('Control+a', 'Control+a', 'Control+x', 'Control+v'),
  },
  {
    what: 'to source view and back in a list of 20,000 items',
    text: list(20_000),
    act: press('Control+e', 'Control+e'),
    isOurs: true,
  },
  {
    what: 'to another tab and back to a list of 20,000 items',
    text: list(20_000),
    act: press('Control+Tab', 'Control+Tab'),
    isOurs: true,
  },
  {
    what: 'to another tab and back to a paragraph of 5,700 links',
    text: words(5700, (index) => `[${index}](u)`),
    act: press('Control+Tab', 'Control+Tab'),
    isOurs: true,
  },
  {
    what: 'to another tab and back to a paragraph of 20,000 line breaks',
    text: 'word<br>'.repeat(20_000),
    act: press('Control+Tab', 'Control+Tab'),
    isOurs: true,
  },
  {
    what: 'to another tab and back to 20,000 tasks',
    text: lines(20_000, (index) => `- [ ] a task of a long list, ${index}`),
    act: press('Control+Tab', 'Control+Tab'),
    isOurs: true,
  },
  {
    what: 'to another tab and back to a table of 25,000 rows (1 MB)',
    text: table(25_000),
    act: press('Control+Tab', 'Control+Tab'),
    isOurs: true,
  },
]

/**
 * Shown beside the longest task as its reference. A longer task does not stop the run.
 */
const LONG_TASK_MS = 1000

/** What the main thread does for an act in a long block, and its longest task. `QUIRELLE_ACTS` names some of the acts. */
export default async function measureLongBlocks() {
  // One piece of text, matched with upper and lower case, not a list: `poem` picks the three acts
  // in a poem. Every label includes the empty string, so without the variable all acts run.
  const wanted = process.env.QUIRELLE_ACTS ?? ''
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-bench-'))
  // Has to be done before the first `loadPage`, which is given the same folder for every act.
  await buildPage('codemirror', folder)
  const browser = await launchBrowser()
  try {
    const figures = []
    for (const act of ACTS.filter(({ what }) => what.includes(wanted)))
      figures.push(...(await measure(act, browser, folder)))
    return figures
  } finally {
    // The browser goes first, as its pages were loaded from the folder.
    await browser.close()
    await removeFolder(folder)
  }
}

/**
 * Each act gets a fresh window and a fresh page, so no undo history, selection or cache of an
 * earlier act can shorten or lengthen it.
 */
async function measure({ what, text, act, isOurs, isFarDown }: Act, browser: Browser, folder: string) {
  const app = await FullWindow.start(folder)
  const other = await loadPage(browser, 'codemirror', folder)
  try {
    // The two editors open the text one after the other, never at once, so neither takes time from
    // the other.
    const ownOpening = await app.timeUntilQuiet(() => app.open('long.md', text))
    const opening = await timeUntilQuiet(other, () =>
      other.evaluate((markdown) => window.editorPage.open(markdown), text),
    )
    for (const page of [app.page, other]) {
      // Sets the caret in the first lines. Waiting until the page is quiet keeps the work that
      // follows the click out of the time of the act.
      await timeUntilQuiet(page, () => page.mouse.click(600, 250))
      if (!isFarDown) continue
      // After the wheel has moved the view by up to 50,000 pixels, the same point of the window
      // shows a place far down, and the second click brings the caret there. Without that click
      // the caret would still be in the first lines.
      await timeUntilQuiet(page, () => page.mouse.wheel(0, 50_000))
      await timeUntilQuiet(page, () => page.mouse.click(600, 250))
    }
    // `trace` returns only tasks and spans, so the time has to leave the callback through this
    // variable.
    let time = 0
    // The trace encloses the wait as well, so tasks that the act leaves for later count when the
    // longest is sought. `trace` throws when it finds no task, so `Math.max` below always has a
    // number to work on.
    const { tasks } = await trace(app.page, async () => {
      time = await app.timeUntilQuiet(() => act(app.page))
    })
    return [
      {
        what,
        value: time,
        unit: 'ms',
        reference: isOurs ? 'CodeMirror opens it' : 'CodeMirror',
        referenceValue: isOurs ? opening : await timeUntilQuiet(other, () => act(other)),
      },
      {
        what: 'its longest task',
        value: Math.max(...tasks),
        unit: 'ms',
        reference: 'the limit',
        referenceValue: LONG_TASK_MS,
      },
      {
        what: 'to open its text',
        value: ownOpening,
        unit: 'ms',
        reference: 'CodeMirror',
        referenceValue: opening,
      },
    ]
  } finally {
    // Runs after a failure too; otherwise the window of a failed act would stay open.
    await Promise.all([app.end(), other.close()])
  }
}
