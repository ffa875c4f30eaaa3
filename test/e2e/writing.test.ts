/*
 * Checks that no text is lost between the keyboard, the window and the disk: on saving, closing,
 * crashing, moving, undoing, and when another program writes the same file. Each test gets a new
 * folder with one short document and starts the application itself, some of them twice on the same
 * user data to see what a crash leaves. The window's title tells whether a document is unsaved,
 * and the file is read directly to see what was written. Tests of Auto Save set a short delay
 * beforehand and then wait for a multiple of it to show that nothing was saved.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { choose, saveDialogField } from './shellControls'
import { Application, isStored, markedTitle } from './startApplication'

let folder: string
let file: string
/**
 * Holds the application started last. A test that starts a second one has to end the first itself,
 * since only the last is ended afterwards.
 */
let application: Application

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-writing-'))
  file = join(folder, 'notes.md')
  writeFileSync(file, '# Notes\n\none\n')
})
afterEach(async () => {
  await application.end()
  // The browser ends a moment after the process that started it.
  await vi.waitFor(() => rmSync(folder, { recursive: true, force: true }), { timeout: 60_000 })
})

/** The window with its document, ready for the keyboard. */
async function open(...files: readonly string[]): Promise<Page> {
  // The user data stay the same within a test: a second call without files brings back what the
  // first run has left.
  application = await Application.start(join(folder, 'user'), files)
  const [page] = await application.pages()
  if (!page) throw new Error('There is no window')
  await page.waitForSelector('[contenteditable=true]')
  return page
}

const AUTO_SAVE_DELAY = 1000

/**
 * The preferences must lie there before the start. The folder must not exist yet, so this comes
 * before any other start in a test. The default is read at each call and gives the current test's
 * file.
 */
function openWithAutoSave(opened = file): Promise<Page> {
  mkdirSync(join(folder, 'user'))
  const preferences = { autoSave: true, autoSaveDelay: AUTO_SAVE_DELAY }
  writeFileSync(join(folder, 'user', 'preferences.json'), JSON.stringify(preferences))
  return open(opened)
}

const written = () => readFileSync(file, 'utf8')
const eventually = (value: () => unknown) => expect.poll(value)
/**
 * The comparison is exact, so a title without a dot also states that nothing is unsaved.
 */
const isTitled = (page: Page, title: string) =>
  eventually(() => markedTitle(page)).toBe(`${title} - Quirelle`)
/** Questions stand in a frame of their own. */
const asks = (page: Page) =>
  eventually(() =>
    Promise.all(page.frames().map((frame) => frame.locator('[role=alertdialog]').count())),
  ).toContain(1)
const shows = (page: Page, text: string) => eventually(() => page.innerText('body')).toContain(text)

test('what is saved is in the file; what is not is there after a crash', async () => {
  const page = await open(file)
  await isTitled(page, 'notes.md')
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' two')
  await isTitled(page, '● notes.md')
  // The dot shows that the text has arrived in the window, so the unchanged file means that it was
  // not written.
  expect(written()).toBe('# Notes\n\none\n')
  await page.keyboard.press('Control+s')
  await isTitled(page, 'notes.md')
  expect(written()).toBe('# Notes\n\none two\n')

  await page.keyboard.type(' three')
  await isTitled(page, '● notes.md')
  // Killed earlier, the application might not yet have written the record, or the state that names
  // it.
  await eventually(() => isStored(join(folder, 'user'), 'one two three')).toBe(true)
  application.process.kill('SIGKILL')
  // Waits for the first run to be gone before the second uses the same user data.
  await application.end()

  const restored = await open()
  await isTitled(restored, '● notes.md')
  await shows(restored, 'one two three')
  // No key has placed the caret: it has to stand where it was before the crash, behind "three".
  await restored.keyboard.type(' four')
  await shows(restored, 'one two three four')
  expect(written()).toBe('# Notes\n\none two\n')
})

test('closing an unsaved document asks', async () => {
  const page = await open(file)
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' two')
  await isTitled(page, '● notes.md')
  // Escape keeps the document open and the file as it was. Enter accepts the preselected answer,
  // which saves " two" and closes the document, so that the application's name alone is left as
  // title.
  for (const [key, title, text] of [
    ['Escape', '● notes.md', '# Notes\n\none\n'],
    ['Enter', 'Quirelle', '# Notes\n\none two\n'],
  ] as const) {
    await page.keyboard.press('Control+w')
    await asks(page)
    await page.keyboard.press(key)
    await eventually(() => markedTitle(page)).toContain(title)
    await eventually(written).toBe(text)
  }
})

test('the window shows the note that a question is about, and then the one from before', async () => {
  const page = await open()
  await page.keyboard.type('one')
  for (const text of ['two', 'three']) {
    await page.keyboard.press('Control+t')
    await page.keyboard.type(text)
  }
  await page.keyboard.press('Control+Shift+b')
  await page.locator('.tabs-container > li', { hasText: 'Untitled-2' }).click()
  // Closes a document that is not the one shown, so the window has to switch to it for the
  // question.
  await page.locator('.tabs-container > li', { hasText: 'Untitled-1' }).getByRole('button').click()
  await asks(page)
  await isTitled(page, '● Untitled-1')
  await shows(page, 'one')
  await choose(page, 'button', 'Cancel')
  await isTitled(page, '● Untitled-2')
  // Shows which document has the keys after Cancel: "two" becomes "two!", which is the text and
  // the file name expected below.
  await page.keyboard.type('!')

  await page.keyboard.press('Control+Shift+w')
  await choose(page, 'button', 'Save')
  // One answer covers all three documents, but each has no file yet and asks for a name in turn.
  for (const [title, text] of [
    ['● Untitled-1', 'one'],
    ['● Untitled-2', 'two!'],
  ] as const) {
    await isTitled(page, title)
    await shows(page, text)
    await saveDialogField(page)
    await page.keyboard.type(join(folder, `${text}.md`))
    await page.keyboard.press('Enter')
    await eventually(() => existsSync(join(folder, `${text}.md`))).toBe(true)
  }
  await isTitled(page, '● Untitled-3')
  await saveDialogField(page)
  // Giving no name for the third calls the closing off. The window goes back to the second, which
  // is saved by now and bears its file's name.
  await page.keyboard.press('Escape')
  await isTitled(page, 'two!.md')
  expect(readFileSync(join(folder, 'one.md'), 'utf8')).toBe('one\n')
})

test('while it is asked whether to save a document, Auto Save waits', async () => {
  const page = await openWithAutoSave()
  await page.keyboard.press('Control+End')
  // The first round is cancelled, so Auto Save catches up and writes " two". The second drops "
  // three", and the file stays at "one two".
  for (const [typed, answer, title, before, after] of [
    [' two', 'Cancel', 'notes.md - Quirelle', '# Notes\n\none\n', '# Notes\n\none two\n'],
    [' three', "Don't Save", 'Quirelle', '# Notes\n\none two\n', '# Notes\n\none two\n'],
  ] as const) {
    await page.keyboard.type(typed)
    // Follows the typing at once: after the delay the text would be saved, and there would be
    // nothing to ask.
    await page.keyboard.press('Control+w')
    await asks(page)
    // Twice the delay, 2000 milliseconds, is long enough for Auto Save to have written if it did
    // not wait.
    await page.waitForTimeout(2 * AUTO_SAVE_DELAY)
    expect(written()).toBe(before)
    await choose(page, 'button', answer)
    await eventually(() => markedTitle(page)).toBe(title)
    expect(written()).toBe(after)
  }
})

test('Auto Save goes on when another program has changed nothing but the line endings', async () => {
  const page = await openWithAutoSave()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' two')
  // Written within the delay, while " two" is still unsaved. Apart from the line endings it is the
  // text that the document was opened with, so it does not hold the save up.
  writeFileSync(file, '# Notes\r\n\r\none\r\n')
  await eventually(written).toBe('# Notes\n\none two\n')
  await isTitled(page, 'notes.md')
})

/** What is typed at the caret, which stands behind "one", is saved before and after another program has added a paragraph. */
async function writeAroundTheirs(page: Page, save: () => Promise<void>): Promise<string> {
  const theirs = '# Notes\n\none two\n\ntheirs\n'
  // The caller must have put the caret at the end of the document, behind "one".
  await page.keyboard.type(' two')
  await save()
  await eventually(written).toBe('# Notes\n\none two\n')
  await isTitled(page, 'notes.md')
  writeFileSync(file, theirs)
  await shows(page, 'theirs')
  // The paragraph has come in below the caret, which must still stand behind "two": the result is
  // "one two three" with "theirs" after it.
  await page.keyboard.type(' three')
  await save()
  const both = theirs.replace('two', 'two three')
  await eventually(written).toBe(both)
  await isTitled(page, 'notes.md')
  return both
}

// The keys are pressed before and after the writing; a missing one is skipped, so the second case
// stays in the source view. The number says how many undo steps take the other program's text
// away: two where the typing is a step of its own, one after the visit.
test.each([
  ['the rendered view', [], 2],
  ['the source view', ['Control+e'], 2],
  ['a visit to the source view', ['Control+e', 'Control+e'], 1],
])(
  'Auto Save waits once undo has taken back what another program wrote during %s',
  async (_, [begin, end], steps) => {
    const page = await openWithAutoSave()
    await page.keyboard.press('Control+End')
    if (begin) await page.keyboard.press(begin)
    const both = await writeAroundTheirs(page, async () => {})
    if (end) await page.keyboard.press(end)
    for (let step = 0; step < steps; step += 1) await page.keyboard.press('Control+z')
    // The notice stands for as long as a save would remove the other program's text. Auto Save
    // must not write meanwhile.
    await page.waitForSelector('.editor-notifications')
    await page.waitForTimeout(2 * AUTO_SAVE_DELAY)
    expect(written()).toBe(both)
    // Their text is back with the first step, though not yet all that was typed since.
    await page.keyboard.press('Control+Shift+z')
    await page.waitForSelector('.editor-notifications', { state: 'detached' })
    await page.keyboard.type(' four')
    // The pattern leaves open whether " three" is back, as one redo need not restore it. "theirs"
    // and " four" have to be there.
    await eventually(written).toMatch(/^# Notes\n\none two.* four\n\ntheirs\n$/)
    await isTitled(page, 'notes.md')
  },
)

test('Auto Save waits on after redo when the file has changed since the undo', async () => {
  const page = await openWithAutoSave()
  await page.keyboard.press('Control+End')
  await writeAroundTheirs(page, async () => {})
  // Two characters make two rounds: the first undo takes back " three", the second the other
  // program's paragraph.
  for (const _ of 'ab') await page.keyboard.press('Control+z')
  await page.waitForSelector('.editor-notifications')
  writeFileSync(file, 'newer\n')
  // Gives the window time to notice the new text before redo brings the old one back.
  await page.waitForTimeout(AUTO_SAVE_DELAY)
  for (const _ of 'ab') await page.keyboard.press('Control+Shift+z')
  await page.keyboard.type(' four')
  await page.waitForTimeout(3 * AUTO_SAVE_DELAY)
  // Redo restores the text last saved, but the file no longer holds that. Here the notice stays,
  // and " four" is not written.
  expect(written()).toBe('newer\n')
  await page.waitForSelector('.editor-notifications')
})

test('a save asks before it takes away what another program wrote, also when undo has done so', async () => {
  const page = await open(file)
  await page.keyboard.press('Control+End')
  const both = await writeAroundTheirs(page, () => page.keyboard.press('Control+s'))
  for (const _ of 'ab') await page.keyboard.press('Control+z')
  await page.waitForSelector('.editor-notifications')
  // Nobody has touched the file since the last save. The question comes because the text in the
  // window lacks a paragraph that the file has.
  await page.keyboard.press('Control+s')
  await asks(page)
  await choose(page, 'button', 'Cancel')
  application.process.kill('SIGKILL')
  await application.end()
  expect(written()).toBe(both)

  const restored = await open()
  // The conflict has to outlast the crash: without the notice, the next save could replace the
  // other text unasked.
  await restored.waitForSelector('.editor-notifications')
  await restored.keyboard.press('Control+s')
  await asks(restored)
  await choose(restored, 'button', 'Replace')
  await isTitled(restored, 'notes.md')
  // Replace writes the text as undo had left it, without " three" and without "theirs".
  expect(written()).toBe('# Notes\n\none two\n')
})

test('while it is asked whether to move a document, Auto Save waits, and follows it', async () => {
  const notes = join(folder, 'notes')
  mkdirSync(join(notes, 'box'), { recursive: true })
  writeFileSync(join(notes, 'a.md'), 'one\n')
  const page = await openWithAutoSave(notes)
  const row = (name: string) => page.locator(`[data-tree-path=${JSON.stringify(join(notes, name))}]`)
  await row('a.md').dblclick()
  await page.waitForSelector('[contenteditable=true]:focus')
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' two')
  // Dragged right after typing, so the change is still unsaved when the question comes up.
  await row('a.md').dragTo(row('box'))
  await asks(page)
  await page.waitForTimeout(2 * AUTO_SAVE_DELAY)
  await choose(page, 'button', 'Move')
  // The text typed before the move has to arrive in the new place.
  await eventually(() => readFileSync(join(notes, 'box', 'a.md'), 'utf8')).toBe('one two\n')
})

test('each document has its own text and history', async () => {
  const other = join(folder, 'other.md')
  writeFileSync(other, 'other text\n')
  const page = await open(file, other)
  await isTitled(page, 'notes.md')
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' two')
  await page.keyboard.press('Control+Tab')
  await isTitled(page, 'other.md')
  // This document has not been edited, so there is nothing to undo: a history shared by both would
  // change one of them here.
  await page.keyboard.press('Control+z')
  await shows(page, 'other text')
  await page.keyboard.press('Control+Tab')
  await shows(page, 'one two')
  // Undo leads back to the text on disk, and with that the dot goes.
  await page.keyboard.press('Control+z')
  await isTitled(page, 'notes.md')
  await page.keyboard.press('Control+t')
  await isTitled(page, 'Untitled-1')
})

test('a file that changes on disk replaces saved text, and asks before it replaces other text', async () => {
  const page = await open(file)
  await isTitled(page, 'notes.md')
  // The document has no changes of its own, so the new text comes in without a question. The next
  // change on disk meets unsaved words and only raises a notice.
  writeFileSync(file, 'from elsewhere\n')
  await shows(page, 'from elsewhere')
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' and mine')
  await isTitled(page, '● notes.md')
  writeFileSync(file, 'elsewhere again\n')
  await page.waitForSelector('.editor-notifications')
  await shows(page, 'from elsewhere and mine')
  // Confirming takes the file's text and drops what was typed.
  await page.click('.editor-notifications .confirm')
  await shows(page, 'elsewhere again')
  await isTitled(page, 'notes.md')
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' and on')
  await shows(page, 'elsewhere again and on')
  await page.keyboard.press('Control+s')
  await isTitled(page, 'notes.md')
  await page.keyboard.type(' and on')
  // What was taken over before the save is news after it.
  writeFileSync(file, 'elsewhere again\n')
  await page.waitForSelector('.editor-notifications')
  await page.keyboard.press('Control+s')
  await asks(page)
  // Until the question is answered, the other program's text stays in the file.
  expect(written()).toBe('elsewhere again\n')
})

test('input acts in its order, also while the main process stands still', async () => {
  mkdirSync(join(folder, 'user'))
  // Gives moving and renaming a key each, so that the cases below can reach them from the
  // keyboard.
  const keys = { 'file.move-file': 'F8', 'file.rename-file': 'F2' }
  writeFileSync(join(folder, 'user', 'keybindings.json'), JSON.stringify(keys))
  const page = await open(file)
  const session = await page.context().newCDPSession(page)
  // Imitates an input method: the accent stands as a composition first, and the finished letter
  // then takes its place.
  const compose = async () => {
    await session.send('Input.imeSetComposition', { text: '´', selectionStart: 1, selectionEnd: 1 })
    await session.send('Input.insertText', { text: 'é' })
  }
  await isTitled(page, 'notes.md')
  // Measured once. The cases before the click change only what lies below the heading, so it keeps
  // its place.
  const heading = await page.locator('.pk-editor h1').boundingBox()
  if (!heading) throw new Error('There is no heading')
  const clickHeading = () => page.mouse.click(heading.x + heading.width - 5, heading.y + heading.height / 2)
  // Control+a selects the proposed name, so that the path replaces it. The path is spread into
  // single characters, each of which is one key press.
  const saveAs = (name: string) => ['Control+a', ...join(folder, name), 'Enter']
  // Each case goes on with the text and the caret of the one before. After "tu" is saved as
  // tab.md, for example, the copy adds "v" and holds "tuv", and the moved file adds "w" and holds
  // "tuvw".
  const cases = [
    [
      ['Control+End', 'Space', 'Control+b', ...'book', 'End', 'Enter', 'Control+i', ...'ab', 'Backspace'],
      'notes.md',
      '# Notes\n\none **book**\n\n*a*\n',
    ],
    [['Control+f', ...'book', 'Escape', 'x'], 'notes.md', '# Notes\n\none **x**\n\n*a*\n'],
    [['Control+Shift+f', 'Tab', 'Escape', 'z'], 'notes.md', '# Notes\n\none **xz**\n\n*a*\n'],
    [['Control+Shift+t', 'Escape', 'y', compose], 'notes.md', '# Notes\n\none **xzyé**\n\n*a*\n'],
    [['Control+z', 'Control+Shift+z', clickHeading, '!'], 'notes.md', '# Notes!\n\none **xzyé**\n\n*a*\n'],
    [['Control+t', 't', 'Control+s', ...saveAs('tab.md'), 'u'], 'tab.md', 'tu\n'],
    [['Control+Shift+s', ...saveAs('copy.md'), 'v'], 'copy.md', 'tuv\n'],
    [['F8', ...saveAs('moved.md'), 'F2', 'ArrowRight', '2', 'Enter', 'w'], 'moved2.md', 'tuvw\n'],
    [['F2', ...'new', 'Enter', 'F2', 'ArrowRight', 's', 'Enter', 'x'], 'news.md', 'tuvwx\n'],
    [['Control+n', 'w', 'Control+s', ...saveAs('window.md'), 'x'], 'window.md', 'wx\n'],
  ] as const
  for (const [steps, name, text] of cases) {
    // The process stands still while all keys of a case are pressed, the last of them Control+s.
    // Dialogs and saves that need it can only follow afterwards, and the keys must still take
    // effect in their order.
    application.process.kill('SIGSTOP')
    try {
      for (const step of [...steps, 'Control+s'])
        await (typeof step === 'string' ? page.keyboard.press(step) : step())
    } finally {
      // Goes on even if a step has failed: a stopped process would not react to the signal that
      // ends it after the test.
      application.process.kill('SIGCONT')
    }
    await eventually(() => readFileSync(join(folder, name), 'utf8')).toBe(text)
  }
})
