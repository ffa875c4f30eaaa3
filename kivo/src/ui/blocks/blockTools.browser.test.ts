/*
 * Drives the block tools through ToolPage and real mouse events: a test opens a text, hovers a
 * top-level block, then clicks or drags its handle. In these texts | marks the caret. Most results
 * go through expectStep, which takes the text after the action with its caret and the text before
 * it without one. Fold states are lists of a path and an end, both counted in top-level blocks, so
 * moving or copying blocks shifts them. Positions combine a block index, a fraction of the block's
 * size and an offset in pixels.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { mouse } from '../../testing/mouse'
import { ToolPage } from '../testing/toolPage'

const TOP_BLOCK = '.pk-group > *'

/**
 * Points 8 pixels left of the block's top left corner and 8 below it, in the margin where the
 * handle appears, and then clicks the handle. The index counts top-level blocks, from 0.
 */
async function openMenu(page: ToolPage, index = 0): Promise<void> {
  await page.hover(TOP_BLOCK, { index, x: 0, y: 0, dx: -8, dy: 8 })
  await page.click('.pk-front-button')
}

describe('the menu of a block', () => {
  // Each row gives the text, the class of the entry to press and the text it leads to. The bullet
  // list row presses the list's own kind, which takes the list away: its two items become two
  // paragraphs.
  test.each([
    ['a|b', '.atx-heading', '# a|b'],
    ['## a|b', '.turn-into-item.paragraph', 'a|b'],
    ['a\n\nb|', '.block-quote', '> a\n\nb|'],
    ['a|b', '.github-alert-TIP', '> [!TIP]\n> a|b'],
    ['* a\n* b|', '.task-list', '* [ ] a\n* [ ] b|'],
    ['- a|\n- b', '.bullet-list', 'a|\n\nb'],
    ['a|', '.duplicate', 'a\n\n|a'],
    ['a|\n\nb', '.new', 'a\n\n|\n\nb'],
    ['a|', '.delete', '|'],
  ])('in %j, %s', async (before, entry, after) => {
    const page = await ToolPage.open(before, { githubAlerts: true })
    await openMenu(page)
    await page.click(`.pk-front-menu ${entry}`)
    // A string pattern replaces only the first |, which in these rows is the caret mark.
    await page.expectStep(after, before.replace('|', ''))
  })

  test('duplicates a folded heading with what it hides', async () => {
    const page = await ToolPage.open('# a|\n\nb\n\n# c')
    // The fold starts at block 0 and ends with block 1, so "b" is hidden and "# c" is not.
    page.kivo.setHeadingFoldState([{ path: [0], end: 1 }])
    await openMenu(page)
    await page.click('.pk-front-menu .duplicate')
    // The original keeps blocks 0 to 1 and the copy takes 2 to 3, folded too: offset 2 gives path
    // [2] and end 3. The state is polled because it may settle after the click.
    await expect
      .poll(() => page.kivo.getHeadingFoldState())
      .toEqual([0, 2].map((offset) => ({ path: [offset], end: offset + 1 })))
    await page.expectStep('# a\n\nb\n\n|# a\n\nb\n\n# c', '# a\n\nb\n\n# c')
  })

  test('of front matter only adds a paragraph or deletes it', async () => {
    const page = await ToolPage.open('---\na: 1\n---\n\nb|')
    await openMenu(page)
    // Takes in every row of the menu. The row of kinds and the divider are li elements without a
    // label, so they would show up here if front matter had them.
    const entries = (await page.find('.pk-front-menu')).querySelectorAll('li')
    expect([...entries].map(({ ariaLabel }) => ariaLabel)).toEqual(['New Paragraph', 'Delete'])
  })

  test('closes for whoever goes on with the keyboard', async () => {
    const page = await ToolPage.open('a|\n\nb')
    await openMenu(page)
    await page.find('.pk-front-menu [role="menuitem"]')
    await page.press('ArrowDown "x"')
    // ArrowDown may put the caret before or behind "b", so both "xb" and "bx" pass. What counts is
    // that the key reached the text and the menu is gone.
    expect(page.shown).toMatch(/^a\n\nb?x\|b?$/)
    expect(page.tools).toEqual([])
  })
})

test('Escape closes a menu also while the focus is outside the text', async () => {
  const page = await ToolPage.open('a|')
  const button = document.body.appendChild(document.createElement('button'))
  // Runs after a failure too, so the button does not stay in the page for later tests.
  onTestFinished(() => button.remove())
  button.focus()
  await openMenu(page)
  await page.find('.pk-front-menu [role="menuitem"]')
  // Opening the menu has left the focus on the button, so the Escape below is pressed outside the
  // text.
  expect(document.activeElement).toBe(button)
  await page.press('Escape')
  expect(page.tools).toEqual([])
})

describe('dragging a block', () => {
  // y is a fraction of the target's height and dy adds pixels: index 2 with y 0 and dy -6 is 6
  // pixels above "three", in the gap. The last row aims 200 pixels below the last block and still
  // lands behind it.
  test.each([
    ['below the next one', { index: 1, y: 0.8 }, 'two\n\no|ne\n\nthree'],
    ['into the space between two', { index: 2, y: 0, dy: -6 }, 'two\n\no|ne\n\nthree'],
    ['to the end', { index: 2, y: 0.8 }, 'two\n\nthree\n\no|ne'],
    ['into the empty space below the last one', { index: 2, y: 1, dy: 200 }, 'two\n\nthree\n\no|ne'],
  ])('%s', async (_, goal, after) => {
    const page = await ToolPage.open('o|ne\n\ntwo\n\nthree')
    await page.hover(TOP_BLOCK)
    await page.drag('.pk-front-button', await page.pointAt(TOP_BLOCK, goal), '.pk-line-ghost')
    expect(document.querySelector('.pk-shadow, .pk-line-ghost')).toBeNull()
    await page.expectStep(after, 'one\n\ntwo\n\nthree')
  })

  test('leaves the selected cells of a table, which may come to stand elsewhere', async () => {
    const page = await ToolPage.open('a\n\n| b¦  |\n| --- |\n\n| c   |\n| --- |')
    const cell = { row: 0, column: 0 }
    // The table is block 1 when its cell is selected. Once "a" has moved to the end it is block 0,
    // so a selection that held on to the old path would name the other table.
    page.kivo.setSelection({ kind: 'table', tablePath: [1], anchor: cell, focus: cell })
    await page.hover('.pk-paragraph')
    await page.drag(
      '.pk-front-button',
      await page.pointAt('.pk-table', { index: 1, y: 0.9 }),
      '.pk-line-ghost',
    )
    await page.expectStep(
      '| b¦  |\n| --- |\n\n| c   |\n| --- |\n\na',
      'a\n\n| b   |\n| --- |\n\n| c   |\n| --- |',
    )
  })

  test('scrolls at the edges of the view, and reaches both ends of the document', async () => {
    // Makes 82 blocks: "x", "one" and 80 more, far more than the view can show at once.
    const page = await ToolPage.open(`x\n\no|ne${'\n\nx'.repeat(80)}`)
    const view = page.kivo.domNode
    const { top, bottom, left } = view.getBoundingClientRect()
    await page.hover(TOP_BLOCK, { index: 1 })
    await page.hold('.pk-front-button', [left + 40, bottom - 5], '.pk-line-ghost')
    // The pixels left to scroll. scrollTop can be fractional while the two heights are rounded, so
    // the end counts as reached below 2 and not at exactly 0.
    const toEnd = (): number => view.scrollHeight - view.clientHeight - view.scrollTop
    await expect.poll(toEnd).toBeLessThan(2)
    // The button is still held from the step before, so this move carries the same drag to the
    // upper edge.
    await mouse('mouseMoved', left + 40, top + 5)
    await expect.poll(() => view.scrollTop).toBe(0)
    await mouse('mouseReleased', left + 40, top + 5)
    expect(page.shown).toMatch(/^o\|ne\n\nx/)
  })

  test('below a folded heading keeps it in sight', async () => {
    const page = await ToolPage.open('# a\n\nb\n\n# c\n\nd|')
    page.kivo.setHeadingFoldState([{ path: [0], end: 1 }])
    await page.hover('.pk-paragraph', { index: 1 })
    await page.drag('.pk-front-button', await page.pointAt('.pk-atx-heading', { y: 0.8 }), '.pk-line-ghost')
    // Only "b" may be hidden. The dropped block has to land behind the folded section, not inside
    // it, or it would vanish with it.
    expect(page.kivo.domNode.querySelectorAll('.pk-folded-content')).toHaveLength(1)
    await page.expectStep('# a\n\nb\n\nd|\n\n# c', '# a\n\nb\n\n# c\n\nd')
  })

  // The section has count + 3 blocks: "# a", "b", "## c" and the repeated "d". With a count of 1
  // its last index is 3, and both folds, from blocks 0 and 2, end there.
  test.each([1, 60])('takes the %i texts of a folded heading along, folded as it was', async (count) => {
    const section = `# a\n\nb\n\n## c${'\n\nd'.repeat(count)}`
    const before = `${section}\n\n# e|\n\nf`
    const page = await ToolPage.open(before)
    const last = count + 2
    page.kivo.setHeadingFoldState([0, 2].map((offset) => ({ path: [offset], end: last })))
    await page.hover('.pk-atx-heading')
    await page.drag(
      '.pk-front-button',
      await page.pointAt('.pk-paragraph', { index: count + 1, y: 0.8 }),
      '.pk-line-ghost',
    )
    // "# e" and "f" now stand before the section, so each number grows by 2: for a count of 1 the
    // folds start at 2 and 4 and end at 5.
    expect(page.kivo.getHeadingFoldState()).toEqual(
      [2, 4].map((offset) => ({ path: [offset], end: last + 2 })),
    )
    await page.expectStep(`# e|\n\nf\n\n${section}`, before.replace('|', ''))
  })

  test('is given up with Escape', async () => {
    const page = await ToolPage.open('o|ne\n\ntwo')
    await page.hover(TOP_BLOCK)
    const goal = await page.pointAt(TOP_BLOCK, { index: 1, y: 0.8 })
    await page.untilSeen('.pk-front-button')
    await mouse('mousePressed', ...(await page.pointAt('.pk-front-button')))
    // Moves the pointer again at each poll, until the pressed button has turned into a drag and
    // the line is drawn.
    const isDragged = async () => {
      await mouse('mouseMoved', ...goal)
      return document.querySelector('.pk-line-ghost') !== null
    }
    await expect.poll(isDragged).toBe(true)
    await page.press('Escape')
    expect(document.querySelector('.pk-shadow, .pk-line-ghost')).toBeNull()
    // The button goes up over a valid goal, yet nothing moves, since Escape has already ended the
    // drag. The typed "x" then shows that the caret stayed where it was.
    await mouse('mouseReleased', ...goal)
    await page.press('"x"')
    expect(page.shown).toBe('ox|ne\n\ntwo')
  })

  test('copies no more of a long list than is seen', async () => {
    const page = await ToolPage.open(`a|\n\n${'- item\n'.repeat(2000)}`)
    await page.hover('li')
    let copied = 0
    const observer = new MutationObserver(() => {
      // Keeps the first count that is not 0, so later changes to the page cannot overwrite it.
      copied ||= document.querySelectorAll('.pk-shadow li').length
    })
    observer.observe(document.body, { childList: true })
    await page.drag('.pk-front-button', await page.pointAt(TOP_BLOCK, { y: 0.2 }), '.pk-line-ghost')
    observer.disconnect()
    expect(copied).toBeGreaterThan(10)
    expect(copied).toBeLessThan(50)
    expect(page.shown.endsWith('- item\n\na|')).toBe(true)
  })
})

describe('the toolbar of a preview', () => {
  const BEFORE = 'a|\n\n$$\nx\n$$'

  test('opens the source', async () => {
    const page = await ToolPage.open(BEFORE)
    await page.hover('.pk-math-block')
    await page.click('.pk-preview-tools .edit')
    expect(page.shown).toBe('a\n\n$$\n|x\n$$')
  })

  test('deletes the block', async () => {
    const page = await ToolPage.open(BEFORE)
    await page.hover('.pk-math-block')
    await page.click('.pk-preview-tools .delete')
    await page.expectStep('a\n\n|', BEFORE.replace('|', ''))
  })

  test('hands a drawn diagram to the host', async () => {
    const page = await ToolPage.open('a|\n\n```sequence\nA->B: hi\n```')
    const view = vi.fn()
    page.kivo.on('preview-diagram', view)
    await page.hover('.pk-diagram-preview svg')
    await page.click('.pk-preview-tools .view')
    // The event may carry more than these two fields; only they are compared.
    expect(view).toHaveBeenCalledWith(expect.objectContaining({ type: 'sequence', code: 'A->B: hi' }))
  })
})
