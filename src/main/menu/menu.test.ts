/*
 * Runs the real menu code against a fake desktop: messages go in as a page would send them, and
 * labels, check marks and enabled flags are read back from the window's menu. Each test begins
 * with a new accessor and one open window, which the helpers below share. What a page reports
 * shows in the flags at once, so those tests read them without waiting. A change that has the menu
 * built anew, such as one to the preferences, has to be followed by `rebuilt()` or a poll before
 * the menu is read.
 */
import { readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DesktopWindow, LiveMenuItem, MenuItem } from 'shell'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ApplicationMenuState } from '#common/channels/menus'
import { createFakeAccessor, type FakeWindow } from '../app/testing/fakeDesktop'
import { mainEvents } from '../events'
import { setLanguage } from '../i18n'

let fake: ReturnType<typeof createFakeAccessor>
let window: FakeWindow

/**
 * Waits before it hands out the window, because `find` reads `window.menu` without waiting itself.
 */
async function openWindow(): Promise<FakeWindow> {
  const opened = fake.desktop.createWindow({})
  fake.accessor.menu.addEditorMenu(opened as unknown as DesktopWindow)
  await rebuilt()
  return opened
}

beforeEach(async () => {
  fake = createFakeAccessor()
  window = await openWindow()
})
// The language and the listeners belong to imported modules, not to the accessor, so a new
// accessor would not reset them.
afterEach(() => {
  setLanguage('en')
  mainEvents.unsubscribeAll()
  rmSync(fake.userDataPath, { recursive: true })
})

const report = (name: string, ...values: unknown[]) => fake.desktop.receive(window, name, ...values)
/**
 * A plain selection in which a test names only what matters to it. The given state is spread last
 * and so wins over the defaults.
 */
const select = (state: Partial<ApplicationMenuState>) =>
  report('lv::editor-selection-changed', -1, {
    affiliation: {},
    isLooseListItem: false,
    canGithubAlerts: false,
    ...state,
  })
/**
 * Resolves in a later turn of the event loop, when the promise callbacks that were already queued
 * have run.
 */
const rebuilt = () => new Promise(setImmediate)

/** The item at the end of a path of labels. */
function find(...labels: string[]): LiveMenuItem {
  let found: LiveMenuItem | undefined
  for (const label of labels)
    found = (found?.submenu ?? window.menu)?.items.find((item) => item.label === label)
  return found ?? expect.fail(`No item ${labels.join(' > ')}`)
}

/**
 * Joins the labels in the order of the menu, without separators. An empty string means that no
 * item qualified, which is how the tests say "none".
 */
function labelsIn(path: string[], isWanted: (item: LiveMenuItem) => boolean = () => true): string {
  const items =
    find(...path).submenu?.items.filter((item) => item.type !== 'separator' && isWanted(item)) ?? []
  return items.map(({ label }) => label).join(', ')
}

const enabled = (item: LiveMenuItem) => item.enabled
const disabled = (item: LiveMenuItem) => !item.enabled
const checked = (item: LiveMenuItem) => item.checked

/** As the desktop does it: the check mark is switched first. */
function choose(...labels: string[]): void {
  const item: LiveMenuItem & Pick<MenuItem, 'choose'> = find(...labels)
  // This leaves the item checked even if no page ever confirms it, which the test of the rebuilt
  // menu relies on.
  if (item.type === 'check') item.checked = !item.checked
  item.choose?.(item, window as unknown as DesktopWindow)
}

// In a table `isDisabled` is looked at before `isCodeFences`, so Paragraph is empty while Format
// stays whole. Code keeps Code Fences because `isCodeContent` is set and `fencecode` ends in
// "code"; math has neither and keeps nothing.
test.each<[string, Partial<ApplicationMenuState>, string, string]>([
  ['a table', { affiliation: { figure: true }, isDisabled: true, isCodeFences: true }, '', 'all'],
  ['code', { affiliation: { fencecode: true }, isCodeFences: true, isCodeContent: true }, 'Code Fences', ''],
  ['math', { affiliation: { multiplemath: true }, isCodeFences: true }, '', ''],
])('what can be chosen in %s', (_, state, paragraph, format) => {
  select(state)
  expect(labelsIn(['Paragraph'], enabled)).toBe(paragraph)
  // Any text in `format` stands for the full list of labels, so 'all' is never compared itself; an
  // empty string expects that nothing is enabled.
  expect(labelsIn(['Format'], enabled)).toBe(format && labelsIn(['Format']))
})

test('whoever chooses a theme no longer follows the system', async () => {
  const { preferences } = fake.accessor
  // Switched on first, so that the `false` expected at the end must come from choosing the theme.
  preferences.setItem('followSystemTheme', true)
  await rebuilt()
  choose('&Theme', 'Dark Themes', 'Nord')
  expect(preferences.getAll()).toMatchObject({ theme: 'nord', followSystemTheme: false })
})

test('a selection over several blocks takes only what applies to all of them', () => {
  select({ isMultiline: true })
  expect(labelsIn(['Paragraph'], enabled)).toBe(
    'Code Fences, Quote Block, Ordered List, Bullet List, Task List',
  )
  expect(labelsIn(['Format'], disabled)).toBe('Hyperlink, Image')
})

// Front Matter is unavailable once the document has it, and Loose List Item is unavailable outside
// a list. The third case has three kinds of list in `affiliation` at once, and each checks its own
// item.
test.each<[Partial<ApplicationMenuState>, string, string]>([
  [{ affiliation: { h1: true }, hasFrontMatter: true }, 'Heading 1', 'Loose List Item, Front Matter'],
  [{ affiliation: { task: true }, isLooseListItem: true }, 'Task List, Loose List Item', ''],
  [{ affiliation: { ol: true, ul: true, task: true } }, 'Ordered List, Bullet List, Task List', ''],
])('the Paragraph menu for %j', (state, checks, unavailable) => {
  select(state)
  expect(labelsIn(['Paragraph'], checked)).toBe(checks)
  expect(labelsIn(['Paragraph'], disabled)).toBe(unavailable)
})

test('an alert is checked in place of its quote', async () => {
  fake.accessor.preferences.setItem('githubAlerts', true)
  // The alert is also reported as a `blockquote`, which alone would check Quote Block; `alertType`
  // is what suppresses that mark.
  select({ affiliation: { blockquote: true }, alertType: 'TIP', canGithubAlerts: true })
  await rebuilt()
  expect(labelsIn(['Paragraph', 'GitHub Alerts'], checked)).toBe('TIP')
  expect(labelsIn(['Paragraph'], checked)).toBe('')
  choose('Paragraph', 'GitHub Alerts', 'IMPORTANT')
  expect(window.page.pushed).toContainEqual([
    'lv::editor-paragraph-action',
    { type: 'github-alert IMPORTANT' },
  ])
  // Here `canGithubAlerts` is false by the defaults of `select`. Without any reported selection
  // the alerts would count as available.
  select({})
  expect(labelsIn(['Paragraph', 'GitHub Alerts'], enabled)).toBe('')
})

test('the source view takes no commands of the rendered one', () => {
  report('lv::set-editor-format-menus-enabled', -1, false)
  expect(labelsIn(['Edit'], disabled)).toBe(
    'Copy As Rich Text, Copy As HTML, Duplicate, Create Paragraph, Delete Paragraph, Find, Find Next, Find Previous, Replace',
  )
  // The two lists are joined, so the empty string proves both menus to be without an enabled item.
  expect(labelsIn(['Paragraph'], enabled) + labelsIn(['Format'], enabled)).toBe('')
  // The report of a selection is enough to bring both menus back. The list in it makes Loose List
  // Item available too, so that nothing at all remains disabled.
  select({ affiliation: { ul: true } })
  expect(labelsIn(['Paragraph'], disabled) + labelsIn(['Format'], disabled)).toBe('')
})

test('reading mode lies over what the page reports, in its own window only', async () => {
  const other = await openWindow()
  report('lv::update-document-mode', true)
  select({ affiliation: { p: true } })
  // Sent by the first window but with the id of the other one. The sender's view must change, as
  // the View menu shows at the end, while the other menu stays as it was.
  report('lv::view-layout-changed', other.id, { sourceCode: true })
  expect(labelsIn(['Edit'], enabled)).toBe(
    'Copy, Copy As Rich Text, Copy As HTML, Select All, Find, Find Next, Find Previous, Find in Folder, Line Ending',
  )
  expect(labelsIn(['File'], disabled)).toBe('Save, Save As...')
  expect(labelsIn(['Paragraph'], enabled) + labelsIn(['Format'], enabled)).toBe('')
  expect(other.menu?.item('sourceCodeModeMenuItem')).toMatchObject({ enabled: true, checked: false })

  report('lv::update-document-mode', false)
  // The paragraph selected during reading mode was kept and counts again now, so only the item
  // that needs a list is disabled.
  expect(labelsIn(['Paragraph'], disabled)).toBe('Loose List Item')
  expect(labelsIn(['View'], disabled)).toBe('Typewriter Mode, Focus Mode')
})

test('a window without a document offers nothing that would need one', () => {
  // The first flag is for reading mode, the second says whether there is a document. Other tests
  // leave the second out and still have one.
  report('lv::update-document-mode', false, false)
  expect(labelsIn(['Edit'], enabled)).toBe(
    'Undo, Redo, Cut, Copy, Paste, Paste as Plain Text, Select All, Find in Folder, Line Ending',
  )
  // Line Ending itself is still listed as enabled above, since no flag is set on that submenu; its
  // two items are what get disabled.
  expect(labelsIn(['Edit', 'Line Ending'], enabled) + labelsIn(['Format'], enabled)).toBe('')
  expect(labelsIn(['View'], disabled)).toBe('Reading Mode')
  expect(labelsIn(['File'], disabled)).toBe(
    'Save, Save As..., Move To, Rename, Export, Convert with Pandoc, Print',
  )
})

test('a rebuilt menu keeps what was reported, and takes back a check mark that nothing confirmed', async () => {
  select({ affiliation: { h2: true } })
  report('lv::update-format-menu', -1, { u: true, mark: true })
  report('lv::update-line-ending-menu', -1, 'crlf')
  choose('Format', 'Bold')
  // Changes a preference, and so causes the rebuild. The new flags come from the reported state,
  // where Bold was never mentioned, so its mark is gone afterwards.
  choose('&Theme', 'Follow system appearance')
  await rebuilt()
  expect(labelsIn(['Format'], checked)).toBe('Underline, Highlight')
  expect(labelsIn(['Edit', 'Line Ending'], checked)).toBe('CRLF(Windows)')
  expect(find('Paragraph', 'Heading 2').checked).toBe(true)
})

test('items show the keys in force', async () => {
  // Print takes over Ctrl+S, and Save is then expected to show no key, so the same key does not
  // stand at two items.
  await fake.accessor.keybindings.setUserKeybindings(new Map([['file.print', 'Ctrl+S']]))
  fake.accessor.menu.updateAppMenu()
  await rebuilt()
  expect([find('File', 'Print').accelerator, find('File', 'Save').accelerator]).toEqual(['Ctrl+S', ''])
})

test('Open Recent lists twelve of all, and opens the path, not the label', async () => {
  const folder = realpathSync(fake.userDataPath)
  // Thirteen letters and "R&D" make 14 paths. "R&D" is added last, which makes it the newest and
  // puts it among the twelve that are listed.
  const paths = [...'abcdefghijklm', 'R&D'].map((name) => join(folder, `${name}.md`))
  for (const path of paths) {
    // The file has to exist, as the store drops an entry that is missing from an existing folder.
    writeFileSync(path, '')
    fake.accessor.menu.addRecentlyUsedDocument(path)
  }
  expect(await report('lv::get-recently-used-documents')).toHaveLength(14)
  const listed = () => labelsIn(['File', 'Open Recent'], ({ label }) => label.endsWith('.md')).split(', ')
  // Polled, because the store examines the files on disk before it has a list to show.
  await expect.poll(listed).toHaveLength(12)
  const opened = vi.fn()
  mainEvents.on('app-open-file-by-id', opened)
  // A single "&" in a label marks an access key, so the label doubles it. The path that is opened
  // must have just one.
  choose('File', 'Open Recent', join(folder, 'R&&D.md'))
  await expect.poll(() => opened.mock.calls).toContainEqual([window.id, paths.at(-1), {}])

  choose('File', 'Open Recent', 'Clear Recently Used')
  await vi.waitFor(() => expect(labelsIn(['File', 'Open Recent'], enabled)).toBe('Search Recent...'), 60_000)
  expect(readFileSync(join(folder, 'recently-used-documents.json'), 'utf8')).toBe('[]')
})
