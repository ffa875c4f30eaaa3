/*
 * Drives the side bar of one running application through real keys and clicks, and judges it by
 * the page and by the files on disk. Helpers write files past the application, as another program
 * would, and poll until page or disk agree. The application, its window and the folder are shared,
 * so the order of the tests matters: later ones need files, folds and tabs that earlier ones left,
 * such as `second.md`, `shelf`, `short.md` and `many`. Searches come after the tests of the tree,
 * and the last tests return from them to the files.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { choose } from './shellControls'
import { Application, closeBy, removeFolder } from './startApplication'

let folder: string
let application: Application
let page: Page

const at = (name: string) => join(folder, 'notes', name)
const read = (name: string) => readFileSync(at(name), 'utf8')
const eventually = (value: () => unknown) => expect.poll(value)
/**
 * Quoting with `JSON.stringify` keeps spaces, brackets and the backslashes of Windows paths intact
 * inside the selector, as in `keep (copy).md`.
 */
const row = (name: string) => page.locator(`[data-tree-path=${JSON.stringify(at(name))}]`)
/**
 * Compares the full path, which tells `keep.md` from `shelf/keep.md`.
 */
const isCurrent = (name: string) =>
  eventually(() => page.locator('.opened-file.active').getAttribute('title')).toBe(at(name))

/**
 * Makes missing parents first, so `write('box/keep.md', …)` also brings the folder `box` into the
 * tree.
 */
function write(name: string, text: string): void {
  mkdirSync(dirname(at(name)), { recursive: true })
  writeFileSync(at(name), text)
}

async function menu(name: string, item: string): Promise<void> {
  await row(name).click({ button: 'right' })
  await choose(page, 'menuitem', item)
}

/**
 * Waits for a field that has the keyboard, then replaces its whole content. An ending may be left
 * out: `third` becomes `third.md`.
 */
async function typeName(name: string): Promise<void> {
  await page.locator('.name-input:focus').fill(name)
  await page.keyboard.press('Enter')
}

/**
 * The click dismisses the notice, and waiting until it is gone keeps a later call with the same
 * text from finding this one again. The test that overwrites nothing expects `already contains`
 * three times in a row.
 */
async function isTold(text: string): Promise<void> {
  const notice = page.locator('.lv-notification', { hasText: text })
  await notice.click()
  await notice.waitFor({ state: 'detached' })
}

/** Opens a file and leaves unsaved text at its end. */
async function edit(name: string): Promise<void> {
  // A double click hands the keyboard to the document, but not at once. Keys sent before the
  // editor has it would go to the tree.
  await row(name).dblclick()
  await isCurrent(name)
  await page.waitForSelector('[contenteditable=true]:focus')
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' unsaved')
}

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-side-bar-'))
  write('first.md', 'first\n')
  // `circle` leads back to the folder that holds it, so a walk that followed links would go round
  // in it. The type `junction` has a meaning on Windows and is ignored elsewhere.
  symlinkSync(at(''), at('circle'), 'junction')
  application = await Application.start(join(folder, 'user'), [at('')])
  const [first] = await application.pages()
  if (!first) throw new Error('There is no window')
  page = first
})
afterAll(async () => {
  // The user data lies in `folder` too, so the application has to end before that is removed.
  await application.end()
  await removeFolder(folder)
})

describe('the tree', () => {
  test('shows the folder, follows another program, and keeps the keyboard on a single click', async () => {
    await row('first.md').click()
    await isCurrent('first.md')
    // Written while the application runs: the click below waits until the tree has noticed the new
    // file.
    write('second.md', 'second\n')
    await row('second.md').click()
    await isCurrent('second.md')
    // A file opened by a single click gives way to the next one, so `first.md` is no longer in the
    // list.
    await eventually(() => page.locator('.opened-file').allInnerTexts()).toEqual(['second.md'])
    // The keyboard stays with the tree as a whole, which names its current row by id. The row
    // itself does not get the focus.
    expect(await page.locator('[role=tree]:focus').getAttribute('aria-activedescendant')).toBe(
      await row('second.md').getAttribute('id'),
    )
    rmSync(at('first.md'))
    await row('first.md').waitFor({ state: 'detached' })
  })

  test('opens a file for good at a double click, however the opened files grow, and leaves typing to it', async () => {
    write('reply.md', '')
    write('letter.md', '')
    await row('reply.md').dblclick()
    await isCurrent('reply.md')
    // The second press and its release are sent apart, with the file shown in between. By the
    // release the list of opened files may have grown and moved the row from under the mouse, and
    // it must still count as a double click.
    await row('letter.md').click()
    await page.mouse.down({ clickCount: 2 })
    await isCurrent('letter.md')
    await page.mouse.up({ clickCount: 2 })
    await page.waitForSelector('[contenteditable=true]:focus')
    // Both files are open for good by now, so single clicks on their rows switch between them and
    // typing goes on in the document.
    await row('reply.md').click()
    await row('letter.md').click()
    await page.keyboard.type('Dear Ann,\nthank')
    await page.locator('.opened-files').getByRole('button', { name: 'Save All' }).click()
    await page.keyboard.type(' you')
    await page.keyboard.press('Control+s')
    // Enter starts a new paragraph, which Markdown sets off with an empty line: one `\n` typed is
    // two in the file. The text typed after the click on the button follows directly.
    await eventually(() => read('letter.md')).toBe('Dear Ann,\n\nthank you\n')
    expect(await page.locator('.opened-file.preview').count()).toBe(0)
  })

  test('leaves keys that mean nothing to it to the document, but none that could harm its title', async () => {
    write('keys.md', '# one\n\ntwo\n')
    await row('keys.md').click()
    await isCurrent('keys.md')
    await page.waitForSelector('.project-tree:focus')
    // Pressed while the tree has the keyboard. Had either reached the document, the heading `#
    // one` would differ in the file compared below.
    for (const key of ['Backspace', 'Space']) await page.keyboard.press(key)
    await page.keyboard.press('Control+End')
    await page.keyboard.type(' more')
    await page.keyboard.press('Control+s')
    await eventually(() => read('keys.md')).toBe('# one\n\ntwo more\n')
    await row('keys.md').click()
    // Undo pressed in the tree must not take back ` more`, and `!` then lands where the cursor of
    // the document was left.
    await page.keyboard.press('Control+z')
    await page.keyboard.type('!')
    await page.keyboard.press('Control+s')
    await eventually(() => read('keys.md')).toBe('# one\n\ntwo more!\n')
    // Moves the cursor away from the end first, so `?` can only come behind `!` if Ctrl+End
    // reaches the document after the menu has closed.
    await page.keyboard.press('Control+Home')
    await menu('keys.md', 'Copy Path')
    await page.keyboard.press('Control+End')
    await page.keyboard.type('?')
    await page.keyboard.press('Control+s')
    await eventually(() => read('keys.md')).toBe('# one\n\ntwo more!?\n')
    await row('keys.md').click()
    await page.waitForSelector('.project-tree:focus')
    await page.keyboard.press('Control+Tab')
    await page.waitForSelector('[contenteditable=true]:focus')
    // Puts the keyboard on a button, outside both tree and document; the shortcut has to lead into
    // the document from there too.
    await page.getByRole('button', { name: 'Search' }).first().focus()
    await page.keyboard.press('Control+Tab')
    await page.waitForSelector('[contenteditable=true]:focus')
  })

  test('leaves undo to a text in which a block was dragged, and Ctrl+A to any', async () => {
    write('blocks.md', 'one\n\ntwo\n\nthree\n')
    await row('blocks.md').click()
    await isCurrent('blocks.md')
    await page.waitForSelector('.project-tree:focus')
    // Polls the file, since a save goes on after the key press has returned.
    const save = async (text: string) => {
      await page.keyboard.press('Control+s')
      await eventually(() => read('blocks.md')).toBe(text)
    }
    // The handle of a block appears when the mouse is over its text, so the paragraph is hovered
    // before the handle.
    await page.getByText('one', { exact: true }).hover()
    await page.locator('.pk-front-button-wrapper').hover()
    await page.mouse.down()
    const three = await page.getByText('three', { exact: true }).boundingBox()
    if (!three) throw new Error('The last paragraph cannot be seen')
    // Moves in steps, as a drag needs moves on its way. The target is 2 pixels above the lower
    // edge of the last paragraph, which puts `one` behind `three` and not before it.
    await page.mouse.move(three.x + 20, three.y + three.height - 2, { steps: 10 })
    await page.mouse.up()
    await save('two\n\nthree\n\none\n')
    await page.keyboard.press('Control+z')
    await save('one\n\ntwo\n\nthree\n')
    await row('blocks.md').click()
    await page.waitForSelector('.project-tree:focus')
    // The first press selects the block, the second the whole text. With one press `x` would
    // replace a single paragraph; with two it replaces all three, and the file is `x\n`.
    for (const _ of ['block', 'all']) await page.keyboard.press('Control+a')
    await page.keyboard.type('x')
    await save('x\n')
  })

  test('lets no key harm a text that it shows in another window, until somebody writes there', async () => {
    write('in front.md', '')
    write('far.md', 'far\n')
    // This start hands its files to the running application and ends. With `-n` they go to a
    // second window, found below as the one that is not `page`.
    const start = await Application.start(join(folder, 'user'), ['-n', at('in front.md'), at('far.md')])
    await start.ended
    const other = (await application.pages(2)).find((one) => one !== page) ?? expect.fail('No other window')
    await eventually(() => other.title()).toContain('in front.md')
    await row('far.md').click()
    await eventually(() => other.title()).toContain('far.md')
    // Delete, Enter and Space come before anything is written and must do nothing. `a` goes to the
    // start of the text, and from then on keys count: Backspace removes `b` again, so `far`
    // becomes `afar`.
    for (const key of ['Delete', 'Enter', 'Space', 'a', 'b', 'Backspace']) await other.keyboard.press(key)
    await other.keyboard.press('Control+s')
    await eventually(() => read('far.md')).toBe('afar\n')
    await closeBy(other, () => other.keyboard.press('Control+Shift+w'))
  })

  test('leaves the keyboard to a file that is opened from elsewhere', async () => {
    write('near.md', '')
    write('elsewhere.md', 'opened\n')
    await row('near.md').click()
    // The keyboard is known to be in the tree before the palette opens. The file chosen there must
    // get it, and not the tree that had it before.
    await page.waitForSelector('.project-tree:focus, .project-tree :focus')
    await page.keyboard.press('Control+p')
    await page.waitForSelector('.command-palette input:focus')
    await page.keyboard.type('elsewhere')
    await page.getByRole('option').filter({ hasText: 'elsewhere' }).click()
    await isCurrent('elsewhere.md')
    await page.keyboard.press('Control+End')
    await page.keyboard.type(' here')
    await page.keyboard.press('Control+s')
    await eventually(() => read('elsewhere.md')).toBe('opened here\n')
    await page.keyboard.press('Control+w')
    // As it goes, the rows below move up.
    await page.locator('.opened-file', { hasText: 'elsewhere.md' }).waitFor({ state: 'detached' })
  })

  test('asks at each click whether to open a file that holds data, until that is agreed to', async () => {
    // The zero characters make this data and not text. After `Cancel` the second click has to ask
    // again, or `choose` would find no button.
    write('data.md', 'text\0\0\0text\0\0')
    for (const answer of ['Cancel', 'Open Anyway']) {
      await row('data.md').click()
      await choose(page, 'button', answer)
    }
    await isCurrent('data.md')
  })

  test('takes unsaved text along through a rename, a cut and a drag', async () => {
    write('draft.md', 'draft\n')
    write('box/keep.md', 'keep\n')
    write('shelf/keep.md', 'keep\n')
    // As they come, the rows below move away from the mouse.
    for (const name of ['box', 'shelf']) await row(name).waitFor()
    await edit('draft.md')
    // Gives the keyboard to the tree, where F2 starts a rename; in the document it would not reach
    // the row.
    await row('draft.md').click()
    await page.keyboard.press('F2')
    // Escape drops the first attempt. In the second one `\n` is the Enter that confirms, and the
    // ending `.md` stays though it is not typed.
    await page.keyboard.type('mistake')
    await page.keyboard.press('Escape')
    await page.keyboard.press('F2')
    await page.keyboard.type('essay\n')
    await isCurrent('essay.md')
    await menu('essay.md', 'Cut')
    await menu('box', 'Paste')
    await isCurrent('box/essay.md')
    await row('box/essay.md').waitFor()
    // Moves the folder around the open document: its path has to follow although the file itself
    // was not dragged.
    await row('box').dragTo(row('shelf'))
    await choose(page, 'button', 'Move')
    await isCurrent('shelf/box/essay.md')
    await isTold('Moved successfully.')
    // The move takes the file as it is on disk. The unsaved text stays with the document until the
    // save below writes it to the new place.
    expect(read('shelf/box/essay.md')).toBe('draft\n')
    await page.keyboard.press('Control+s')
    await eventually(() => read('shelf/box/essay.md')).toBe('draft unsaved\n')
    expect(['draft.md', 'essay.md', 'box'].filter((name) => existsSync(at(name)))).toEqual([])
  })

  test('overwrites nothing', async () => {
    write('keep.md', 'outer\n')
    await menu('keep.md', 'Rename')
    await typeName('second.md')
    await isTold('already contains')
    // `shelf` has a `keep.md` of its own, so both ways of pasting are refused.
    for (const action of ['Cut', 'Copy']) {
      await menu('keep.md', action)
      await menu('shelf', 'Paste')
      await isTold('already contains')
    }
    // The last round of the loop left a copy pending. Pasted on the file itself, it goes to the
    // folder where it came from and gets a free name.
    await menu('keep.md', 'Paste')
    await row('keep (copy).md').waitFor()
    // Reads the contents in the order of the names: the file and its copy hold `outer`, and both
    // files that were in the way are unchanged.
    expect(['keep.md', 'keep (copy).md', 'second.md', 'shelf/keep.md'].map(read).join('')).toBe(
      'outer\nouter\nsecond\nkeep\n',
    )
  })

  test('keeps what is typed after a refused name from the document in front, and the row for another name', async () => {
    await row('second.md').dblclick()
    await isCurrent('second.md')
    await menu('shelf', 'New File')
    // Becomes `keep.md`, which `shelf` already has.
    await typeName('keep')
    await isTold('already exists in this folder')
    // Had this gone to `second.md`, the document in front, that would be marked as unsaved, which
    // the end of this test rules out.
    await page.keyboard.type('lost')
    write('gone.md', '')
    await menu('gone.md', 'Rename')
    // The row vanishes in the middle of its rename and takes the field along; what is typed next
    // must not fall through to the document either.
    rmSync(at('gone.md'))
    await page.locator('.name-input').waitFor({ state: 'detached' })
    await page.keyboard.type('lost')
    await row('second.md').click()
    await page.keyboard.press('F2')
    await typeName('keep')
    // The notice is awaited but not clicked, so the mouse takes the keyboard from nobody, and
    // Escape and F2 meet the row as the refusal left it.
    await page.locator('.lv-notification', { hasText: 'already contains' }).waitFor()
    await page.keyboard.press('Escape')
    await page.keyboard.press('F2')
    await typeName('third')
    await isCurrent('third.md')
    // Gives the file its old name back, which the next test needs.
    await menu('third.md', 'Rename')
    await typeName('second')
    await isCurrent('second.md')
    await page.locator('.opened-file.active.unsaved').waitFor({ state: 'detached' })
  })

  test('moves nothing to the path of an open document whose file is missing', async () => {
    // After this the document has unsaved text but no file. Its path is free on disk, yet still
    // taken: a rename to it would let the save below overwrite the other file.
    await edit('keep (copy).md')
    rmSync(at('keep (copy).md'))
    await page.getByText('has been removed on disk').waitFor()
    await menu('second.md', 'Rename')
    await typeName('keep (copy).md')
    await isTold('already open')
    await page.keyboard.press('Control+s')
    await row('keep (copy).md').waitFor()
    expect([read('keep (copy).md'), read('second.md')]).toEqual(['outer unsaved\n', 'second\n'])
  })

  test('creates a file that gets what is typed next, but not on the Enter that ends a composition', async () => {
    await menu('shelf', 'New File')
    const input = page.locator('.name-input:focus')
    await input.fill('half')
    // An Enter with `isComposing` belongs to the input method that builds characters, and not to
    // the field. Taken as a confirmation, it would create `half.md`.
    await input.dispatchEvent('keydown', { key: 'Enter', isComposing: true })
    await typeName('whole')
    await page.keyboard.type('sentence')
    await page.keyboard.press('Control+s')
    await eventually(() => read('shelf/whole.md')).toBe('sentence\n')
    expect(existsSync(at('shelf/half.md'))).toBe(false)
  })

  test('keeps a folder closed while the disk changes', async () => {
    // Closes the folder. The new file beside it shows when the tree has taken up the change, and
    // the state of the fold is read after that.
    await row('shelf').click()
    write('news.md', '')
    await row('news.md').waitFor()
    expect(await row('shelf').getAttribute('aria-expanded')).toBe('false')
  })

  test('has its folds back when its root has vanished and returned', async () => {
    const rows = async () => (await page.getByRole('treeitem').allInnerTexts()).sort()
    const before = await rows()
    // Takes the root away under the running application and puts it back with its content, so the
    // rows from before must return, open folders included.
    renameSync(at(''), join(folder, 'away'))
    await page.getByText('Folder unavailable').waitFor()
    renameSync(join(folder, 'away'), at(''))
    await menu('', 'Retry')
    await eventually(rows).toEqual(before)
  })
})

describe('find in folders', () => {
  // The match has 2000 paragraphs above it and 100 below, so it is not in view at either end of
  // the text. The bold marks give it different surroundings in the source and in the rendered
  // text.
  const book = `${'A paragraph.\n\n'.repeat(2000)}The **zebra** is here.\n${'\nMore.\n'.repeat(100)}`
  const query = () => page.getByRole('textbox', { name: 'Find in Folder' })
  const status = () => eventually(() => page.innerText('.side-bar-search [role=status]'))

  async function find(text: string): Promise<void> {
    await query().fill(text)
    await query().press('Enter')
  }

  // The script gives the selected text if that lies wholly within the height of the window, and
  // `false` otherwise, so one comparison checks both selection and scrolling.
  async function showsMatch(name: string, text: string): Promise<void> {
    await page.locator('.search-result-item', { hasText: name }).locator('.match').click()
    await eventually(() =>
      page.evaluate(`(() => {
        const selection = getSelection()
        const { top, bottom } = selection.getRangeAt(0).getBoundingClientRect()
        return top > 0 && bottom < innerHeight && String(selection)
      })()`),
    ).toBe(text)
  }

  test('shows and selects a match far down: in a new tab, in another tab, in the source', async () => {
    write('book.md', book)
    write('short.md', 'A Zebra.\n')
    await page.locator('.side-bar').getByRole('button', { name: 'Search' }).click()
    await find('zebra')
    await status().toBe('2 matches in 2 files')
    // The search is from before this.
    write('book.md', `News.\n\n${book}`)
    // The added lines have moved the match down by two, so the stored position is out of date. The
    // first round runs in the rendered text and ends by opening the source; the second runs there
    // and ends by leaving it. Ctrl+Home between matches scrolls away from the one just shown.
    for (const view of ['rendered', 'source']) {
      await showsMatch('book.md', 'zebra')
      await page.keyboard.press('Control+Home')
      await showsMatch('short.md', 'Zebra')
      await showsMatch('book.md', 'zebra')
      await page.keyboard.press('Control+e')
      await page.waitForSelector('.cm-content', { state: view === 'rendered' ? 'visible' : 'detached' })
    }
  })

  test('stops at 100 files, and says what is wrong with a pattern', async () => {
    // 120 files with one match each exceed the limit by 20.
    for (let n = 0; n < 120; n += 1) write(`many/${n}.md`, 'giraffe\n')
    await find('giraffe')
    await status().toMatch(/first 100 results\s+100 matches in 100 files/)
    await page.locator('.side-bar').getByRole('button', { name: 'Use query as RegEx' }).click()
    // The click has left the keyboard to the field.
    await page.keyboard.press('Control+a')
    await page.keyboard.type('(')
    await status().toContain('unclosed group')
    // Switches patterns off again for the searches that follow.
    await page.locator('.side-bar').getByRole('button', { name: 'Use query as RegEx' }).click()
  })

  test('lists more matches of a file when asked, and keeps them until the query changes', async () => {
    // Two matches in each of 15 lines make 30.
    write('zoo.md', 'An okapi, and another okapi.\n'.repeat(15))
    await find('okapi')
    await status().toBe('30 matches in 1 files')
    await page.locator('.search-result-item .file-info').click()
    await page.waitForSelector('.side-bar-search input:focus')
    const matches = page.locator('.search-result-item .match:not(.more)')
    // Ten are listed at first; one click adds 15, and the next the remaining 5.
    for (const count of [10, 25, 30]) {
      await eventually(() => matches.count()).toBe(count)
      if (count < 30) await page.getByRole('button', { name: 'Show more matches' }).click()
    }
    // Shift leaves the query as it is. The pause gives a mistaken new search time to start, which
    // would take the list back to 10.
    await query().press('Shift')
    await page.waitForTimeout(200)
    expect(await matches.count()).toBe(30)
  })

  test.skipIf(process.platform === 'win32')('says so when something could not be read', async () => {
    // The link points to itself, so it cannot be resolved to a file.
    symlinkSync('link.md', at('link.md'))
    await find('quagga')
    await status().toMatch(/^No results found\.\s+Some folders could not be searched\.$/)
    rmSync(at('link.md'))
  })
})

test('what is typed after a search and a click on a tab goes to the text of that tab', async () => {
  write('tab.md', 'tab\n')
  // Leaves the search, so that the rows of the tree can be clicked again.
  await page.getByRole('button', { name: 'Back to files' }).click()
  await row('tab.md').dblclick()
  await isCurrent('tab.md')
  await page.keyboard.press('Control+Shift+B')
  await page.getByRole('tab', { name: 'short.md' }).click()
  await page.locator('.side-bar').getByRole('button', { name: 'Search' }).click()
  await page.getByRole('button', { name: 'Back to files' }).click()
  await page.waitForSelector('[contenteditable=true]:focus')
  await page.getByRole('tab', { name: 'tab.md' }).click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(', the price')
  await page.keyboard.press('Control+s')
  await eventually(() => read('tab.md')).toBe('tab, the price\n')
  await page.keyboard.press('Control+Shift+B')
})

test('the row of the current document is shown in a folder too long to be in the page', async () => {
  // Unfolds 120 rows, which puts `short.md` far below the part in view once the tree is scrolled
  // to its top.
  await row('many').click()
  await page.locator('.project-tree').evaluate((tree) => tree.scrollTo(0, 0))
  await page.locator('.opened-file').getByRole('button', { name: 'short.md', exact: true }).press('Enter')
  await row('short.md').and(page.locator('[aria-current]')).waitFor()
  // Rows out of view are not in the page, so the row above had to be scrolled to before it could
  // be found.
  expect(await page.getByRole('treeitem').count()).toBeLessThan(60)
})

test('a row at the lower end stays in view when the opened files grow at the expense of the tree', async () => {
  await page.locator('.opened-files').getByRole('button', { name: 'Close All' }).press('Enter')
  // Answers questions while it polls: each pass discards one text, if asked, and counts again. One
  // entry may be left.
  await eventually(async () => {
    // A tab of the tests above may still hold unsaved text, which is asked about.
    const discard = page.frames()[1]?.getByRole('button', { name: "Don't Save" })
    if (await discard?.count().catch(() => 0)) await discard?.click({ noWaitAfter: true }).catch(() => {})
    return page.locator('.opened-file').count()
  }).toBeLessThan(2)
  const tree = page.locator('.project-tree')
  // Takes the row found 10 pixels above the lower edge of the tree, aligns its end with that edge
  // and gives its path. Opening that file adds an entry above and makes the tree shorter, which
  // would push just this row out of view.
  const path = await tree.evaluate((element) => {
    const { left, bottom } = element.getBoundingClientRect()
    const last = document.elementFromPoint(left + 50, bottom - 10)?.closest('[data-tree-path]')
    last?.scrollIntoView({ block: 'end' })
    return last?.getAttribute('data-tree-path')
  })
  const last = page.locator(`[data-tree-path=${JSON.stringify(path)}]`)
  await last.click()
  await eventually(() => page.locator('.opened-file.active').getAttribute('title')).toBe(path)
  // Measures after the new entry has finished moving in, when the tree has its final height.
  await page.locator('.opened-file-enter-active').waitFor({ state: 'detached' })
  // The lower edge in whole pixels, since positions in a page can be fractions.
  const end = async (element: typeof tree) => {
    const box = await element.boundingBox()
    return box && Math.round(box.y + box.height)
  }
  await eventually(() => end(last)).toBe(await end(tree))
})

test('a side bar that is hidden gives the keyboard back to the document', async () => {
  await page.keyboard.press('Control+Shift+F')
  await page.waitForSelector('.side-bar input:focus')
  await page.keyboard.press('Control+j')
  await page.waitForSelector('[contenteditable=true]:focus')
  // Shows the side bar again.
  await page.keyboard.press('Control+j')
})
