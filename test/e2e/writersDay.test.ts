/*
 * Follows one document through a whole day in a single long test: settings, writing, saving,
 * renaming, moving, searching, exporting, a kill and a second start. The helpers work on the
 * module's current application and page, which `start` replaces, so they serve the second run as
 * well. Each step needs the result of those before it; the extensions, for one, have to be on
 * before the text uses them. Errors from the pages of both runs gather in one list, which must be
 * empty at the end.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { GATE_PROOF } from '../../shell/src/transport/pageReports'
import german from '../../static/locales/de.json'
import { killAll, processesOf } from './killedApplication'
import { choose, chooseInMenu, saveDialogField } from './shellControls'
import { Application, closeBy, freePort, markedTitle, removeFolder } from './startApplication'

/** The name in the slash list, the language of the fence, and a source. */
const DIAGRAMS = [
  ['Vega Chart', 'vega-lite', '{"data":{"values":[{"cm":9}]},"mark":"bar"}'],
  ['Mermaid', 'mermaid', 'graph LR; Seed-->Leaf'],
  ['Plantuml', 'plantuml', 'Bee -> Flower'],
  ['Flowchart', 'flowchart', 'a=>start: Sow\nb=>end: Eat\na->b'],
  ['Sequence', 'sequence', 'Sun->Leaf: grow'],
] as const

/** Stands in for the server that draws PlantUML. */
const drawingServer = createServer((_, response) =>
  response
    .writeHead(200, { 'content-type': 'image/svg+xml' })
    .end('<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><circle r="20"/></svg>'),
)
/**
 * Holds the documents in `notes` and the user data in `user`, side by side. The second start finds
 * the session because both outlive the kill.
 */
const folder = mkdtempSync(join(tmpdir(), 'quirelle-day-'))
const user = join(folder, 'user')
const at = (name: string) => join(folder, 'notes', name)
/**
 * Without the program the status is null, and the step that converts with it is left out.
 */
const hasPandoc = spawnSync('pandoc', ['--version']).status === 0
const pageErrors: string[] = []
let application: Application
let page: Page

const eventually = (value: () => unknown) => expect.poll(value)
/**
 * JSON.stringify puts the path in quotes and escapes it for the attribute selector.
 */
const row = (name: string) => page.locator(`[data-tree-path=${JSON.stringify(at(name))}]`)
const press = (key: string) => page.keyboard.press(key)
const type = (text: string) => page.keyboard.type(text)

/**
 * The language is set from outside, as the steps find buttons and menus by their English labels
 * until the test changes the language itself.
 */
async function start(args: readonly string[]): Promise<void> {
  application = await Application.start(user, args, { LANG: 'en_US.UTF-8' })
  const [first] = await application.pages()
  if (!first) throw new Error('There is no window')
  page = first
  collectErrors(page)
}

function collectErrors(of: Page): void {
  const collect = (error: string): void => {
    // By this request the shell learns whether it sees what a page loads: it gets no file.
    const isProof = error.endsWith(`/${GATE_PROOF}`)
    // A document that was faster than the shell has no bridge, is refused what it asks for first, and loads again.
    const isTooEarly = /https:\/\/shell\.invalid\/|^\w+ is not defined$/.test(error)
    // A console message carries its address at the end, which is where the proof is looked for.
    // The pattern for an undefined name has to match the whole text, so it fits the bare message
    // of a page error.
    if (!isProof && !isTooEarly) pageErrors.push(error)
  }
  of.on('pageerror', ({ message }) => collect(message))
  of.on('console', (message) => {
    if (message.type() === 'error') collect(`${message.text()} ${message.location().url}`)
  })
}

/** Goes on in a new paragraph below the caret's block. */
async function createParagraph(): Promise<void> {
  // The menu command takes effect with a delay. Without the wait for an empty, active paragraph,
  // the next keys would still go to the block before.
  await chooseInMenu(page, 'Edit', 'Create Paragraph')
  await page.waitForSelector('[contenteditable=true]:focus .pk-paragraph.pk-active > .pk-content:empty')
}

async function insertFromSlashList(name: string): Promise<void> {
  // The first word narrows the list, and the full name picks the entry: "Heading 1" is typed as
  // "/Heading" and then chosen by its exact text.
  await type(`/${name.split(' ')[0]}`)
  await page.locator('.pk-quick-insert').getByText(name, { exact: true }).first().click()
}

/** The main process carries a menu's command out: keys wait until the block is there. */
async function insertFromMenu(block: string, ...labels: string[]): Promise<void> {
  await chooseInMenu(page, 'Paragraph', ...labels)
  await page.waitForSelector(`[contenteditable=true]:focus ${block}`)
}

async function write(): Promise<void> {
  await row('draft.md').dblclick()
  await page.waitForSelector('[contenteditable=true]:focus')
  await insertFromSlashList('Front Matter')
  await type('author: Ada')
  await createParagraph()
  await insertFromSlashList('Heading 1')
  await type('The garden\nStart slow')
  // Selects "slow", which brings up the format picker. The saved file has to read "Start
  // **slow**".
  await press('Control+Shift+ArrowLeft')
  await page.locator('.pk-format-picker .strong').click()
  await createParagraph()
  await insertFromMenu('.pk-thematic-break', 'Horizontal Rule')
  await insertFromMenu('.pk-html-block', 'HTML Block')
  await type('<b>Welcome</b>')
  await createParagraph()
  await insertFromMenu('.pk-github-alert', 'GitHub Alerts', 'TIP')
  // The first line break opens an empty line, the second leaves the alert, so that the quote
  // inserted next stands apart from it in the file.
  await type('Water at dawn.\n\n')
  for (const [name, text] of [
    ['Quote Block', 'Plant early.'],
    ['To-do List', 'Order seeds'],
    ['Order List', 'Dig'],
    ['Bullet List', 'Rake'],
  ] as const) {
    await insertFromSlashList(name)
    await type(`${text}\n\n`)
  }
  await insertFromSlashList('Table Block')
  // Rows and columns count from zero: 1 and 1 give two rows of two cells. Tab leads from each of
  // the first three cells to the next, and "May" fills the fourth.
  await page.click('.pk-table-picker-cell[data-row="1"][data-column="1"]')
  for (const cell of ['Plant', 'Sown', 'Beans']) {
    await type(cell)
    await press('Tab')
  }
  await type('May')
  await createParagraph()
  await insertFromSlashList('Display Math')
  await type('w^2')
  await createParagraph()
  // This block comes from typing its fence, unlike those chosen from the list or the menu.
  await type('```js\nsow()')
  for (const [name, , source] of DIAGRAMS) {
    await createParagraph()
    await insertFromSlashList(name)
    await type(source)
    // Goes on only when the diagram is drawn. For PlantUML this takes an answer from the local
    // server, whose address the preferences must hold by now.
    await page.waitForSelector('.pk-active .pk-diagram-preview[role=img]')
  }
  await createParagraph()
  await type('Be patient[^1] now.')
  // The click on the mark opens a tool whose button creates the note, and the caret moves into it
  // for the text.
  await page.click('.pk-inline-footnote-identifier')
  await page.locator('.pk-footnote-tool').getByText('Create').click()
  await type('Ten weeks.')
  // Leaves the note, so that the picture pasted next becomes a paragraph of its own at the end of
  // the document.
  await press('ArrowDown')
}

async function pastePicture(): Promise<void> {
  // The bytes travel into the page as a plain list of numbers and become a picture there. It goes
  // through the clipboard, so that Control+v takes the same way as for a user.
  const bytes = [...readFileSync(join(import.meta.dirname, '..', '..', 'static', 'logo-96px.png'))]
  await page.evaluate(async (bytes) => {
    const picture = new Blob([new Uint8Array(bytes)], { type: 'image/png' })
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })])
  }, bytes)
  await press('Control+v')
  // Pasting ends some time after the key. The document refers to the picture by a name that ends
  // in 40 hexadecimal digits; saving before that would write a text without it.
  await eventually(() => contentOf('recovery')).toMatch(/!\[\]\(.+[\da-f]{40}\.png\)/)
}

async function exportAs(name: string): Promise<void> {
  const field = await saveDialogField(page)
  await field.fill(at(name))
  await field.press('Enter')
  // The notification tells that the file is written; the callers read it right after this.
  await page.locator('.lv-notification', { hasText: name }).waitFor()
}

/** Opens the preferences window for `change`, which gets a function to press its buttons by name. */
async function inPreferences(
  change: (settings: Page, click: (name: string) => Promise<void>) => Promise<void>,
): Promise<void> {
  await press('Control+,')
  // Two windows are open now, and the one that is not the document's holds the preferences.
  const settings = (await application.pages(2)).find((other) => other !== page)
  if (!settings) throw new Error('There is no preferences window')
  collectErrors(settings)
  // Playwright dismisses a dialog by itself as long as nobody listens. A listener that does
  // nothing leaves the answer to the application.
  settings.on('dialog', () => {})
  await change(settings, (name) => settings.getByRole('button', { name, exact: true }).click())
  // Waits until the window is gone, as the next call would otherwise take it for the one it has
  // just opened.
  await closeBy(settings, () => settings.evaluate('desktopBridge.windowControl.close()'))
}

async function switchOnExtensions(plantumlServer: string): Promise<void> {
  await inPreferences(async (settings, click) => {
    await click('Markdown')
    await settings.locator('#setting-plantumlServer input').fill(plantumlServer)
    await settings.keyboard.press('Enter')
    await settings.click('#setting-footnote .el-switch')
    await settings.click('#setting-githubAlerts .el-switch')
    await click('Images & export')
    await settings.click('#setting-showPandocConvert .el-switch')
    // The window stays open until the file holds all four values, so that the changes are known to
    // have arrived.
    await eventually(() => JSON.parse(readFileSync(join(user, 'preferences.json'), 'utf8'))).toMatchObject({
      plantumlServer,
      footnote: true,
      githubAlerts: true,
      showPandocConvert: true,
    })
  })
}

async function changeShortcutThemeAndLanguage(): Promise<void> {
  await inPreferences(async (settings, click) => {
    await click('Keyboard shortcuts')
    await click('Edit shortcut for Save: Ctrl+S')
    // The new shortcut counts only once the field has the focus; until then the keys would go
    // elsewhere.
    await settings.waitForSelector('input[readonly]:focus')
    await settings.keyboard.press('Control+Alt+j')
    await settings.waitForSelector('.accelerator:text-is("Ctrl+Alt+J")')
    await click('Appearance')
    await settings.click('#setting-followSystemTheme .el-switch')
    await click('Choose Theme')
    await settings.getByLabel('Search themes').fill('nord')
    // The click demands a single match, so the search must have left one theme.
    await settings.locator('.theme-picker-grid button').click()
    await click('General')
    await settings.click('#setting-language .el-select')
    await settings.getByRole('option', { name: 'Deutsch' }).click()
    // Looks at the document's window, not at the preferences: the change has to reach a window
    // that is already open. From here on its labels are German.
    await page.waitForSelector('html[lang=de] body.dark', { state: 'attached' })
  })
}

/** All that the files below a folder of the user's data hold. */
function contentOf(name: string): string {
  // The listing goes into subfolders and names these too, so what is not a file is dropped before
  // reading.
  const files = readdirSync(join(user, name), { recursive: true, withFileTypes: true })
  const paths = files.filter((file) => file.isFile()).map((file) => join(file.parentPath, file.name))
  return paths.map((path) => readFileSync(path, 'utf8')).join('\n')
}

afterAll(async () => {
  drawingServer.close()
  await application.end()
  await removeFolder(folder)
})

test("a writer's day, from the first start to the return after a kill", { timeout: 600_000 }, async () => {
  mkdirSync(at('essays'), { recursive: true })
  writeFileSync(at('draft.md'), '')
  writeFileSync(at('ideas.md'), 'More beans.\n')
  const port = await freePort()
  // The server must listen before the preferences name its address.
  await once(drawingServer.listen(port, '127.0.0.1'), 'listening')
  await start([at('')])
  await row('draft.md').waitFor()

  await switchOnExtensions(`http://127.0.0.1:${port}`)
  await write()
  await pastePicture()
  await press('Control+s')
  await eventually(() => markedTitle(page)).not.toContain('●')
  // Runs of blanks shrink to one, so that the padding of table cells does not matter: "| May  |"
  // reads as "| May |".
  const article = () => readFileSync(at('draft.md'), 'utf8').replace(/ +/g, ' ')
  await eventually(article).toMatch(/\n\n!\[\]\(.+\.png\)\n$/)
  for (const part of [
    '---\nauthor: Ada\n---\n\n# The garden\n\nStart **slow**\n\n---\n\n<div>\n<b>Welcome</b>\n</div>',
    '> [!TIP]\n> Water at dawn.\n\n> Plant early.\n\n- [ ] Order seeds\n1. Dig\n- Rake\n\n| Plant | Sown |',
    '| Beans | May |\n\n$$\nw^2\n$$\n\n```js\nsow()\n```',
    ...DIAGRAMS.map(([, language, source]) => `\`\`\`${language}\n${source}\n\`\`\``),
    'Be patient[^1] now.\n\n[^1]: Ten weeks.',
  ])
    expect(article()).toContain(part)

  await row('draft.md').click({ button: 'right' })
  await choose(page, 'menuitem', 'Rename')
  await page.waitForSelector('.name-input:focus')
  // The name is typed without its ending, which stays: the row is garden.md afterwards.
  await type('garden\n')
  // On a busy machine, a drag that begins before the renaming has ended can be lost.
  await eventually(() => page.title()).toContain('garden')
  await row('garden.md').dragTo(row('essays'))
  await choose(page, 'button', 'Move')
  await eventually(() => existsSync(at('essays/garden.md'))).toBe(true)

  await press('Control+Alt+r')
  await page.locator('.title-bar').getByLabel('Reading Mode').waitFor()
  await page.getByLabel('Read-only document').press('Control+End')
  // The document is read-only here, so these words must not get into it. The last checks look for
  // them in the file.
  await type('not written')
  await press('Control+Shift+f')
  await type('beans\n')
  // One match is "beans" in ideas.md, the other "Beans" in the table: the search ignores case. The
  // selection below shows that the click led to the second.
  await eventually(() => page.innerText('.side-bar-search [role=status]')).toBe('2 matches in 2 files')
  await page.locator('.search-result-item', { hasText: 'garden.md' }).locator('.match').click()
  await eventually(() => page.evaluate('String(getSelection())')).toBe('Beans')
  await press('Control+Alt+r')
  await page.waitForSelector('[contenteditable=true]')

  await press('Control+Alt+e')
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  await exportAs('garden.pdf')
  // Read as latin1, each byte becomes one character, so the binary file can be searched. The title
  // is the document's heading, not the file's name.
  expect(readFileSync(at('garden.pdf'), 'latin1')).toContain('/Title (The garden)')

  await changeShortcutThemeAndLanguage()
  if (hasPandoc) {
    await chooseInMenu(page, 'Datei', german.menu.file.convertWithPandoc, 'Word (.docx)')
    await exportAs('garden.docx')
    // Converting back to Markdown shows that the bold word has survived the export.
    expect(execFileSync('pandoc', [at('garden.docx'), '-t', 'gfm'], { encoding: 'utf8' })).toContain(
      '**slow**',
    )
  }
  await press('Control+e')
  await page.waitForSelector('.cm-focused')
  await press('Control+End')
  await type('\nLast words.')
  // The text and the source view have to be on disk before the kill, which leaves no time to write
  // them.
  await eventually(() => contentOf('recovery')).toContain('Last words.')
  await eventually(() => contentOf('state')).toMatch(/"sourceCode": ?true/)
  killAll(processesOf(folder))
  await application.end()

  // No arguments this time: the document, its view, the theme and the language must come from the
  // user data.
  await start([])
  await page.waitForSelector('html[lang=de] body.dark .cm-content')
  await page.waitForSelector('.cm-focused .cm-activeLine:has-text("Last words.")')
  // Typed without a click, so the caret must be back behind "Last words." The shortcut below is
  // the one set in the preferences, and it too must have lasted.
  await type(' And more.')
  await press('Control+Alt+j')
  const saved = () => readFileSync(at('essays/garden.md'), 'utf8')
  await eventually(saved).toContain('Last words. And more.')
  expect(saved()).not.toContain('not written')
  expect(contentOf('logs')).not.toMatch(/\[error\]/)
  expect(pageErrors).toEqual([])
})
