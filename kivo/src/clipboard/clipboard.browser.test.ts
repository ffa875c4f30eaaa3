/*
 * Drives the editor in a real browser with keys, mouse and the clipboard of the system, and checks
 * what copy, cut and paste leave in the document and on the clipboard. A test writes its document
 * as Markdown in which `|` or `¦` marks the caret or the ends of the selection, plays keys on it,
 * and compares `page.shown`, which has the same marks. The helpers reach the editor through the
 * shared `page`, so `open` has to come before them. Tests with `take` and `offer` hand the data
 * over directly and do without the system's clipboard. The last test piles random gestures on one
 * document and checks rules that hold whatever was hit.
 */
import { withImageSource } from './clipboardImage'
import '../assets/style.css'
import type {} from '@vitest/browser-playwright'
import { afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import type { Content } from '../block/base/content'
import type { KivoOptions } from '../config/options'
import type { SelectionEndpoint } from '../engine'
import { contentOf } from '../inline/formats/tokenRanges'
import { createTextSelectionState } from '../selection/state'
import { openEditor, textWithCaret } from '../testing/editor'
import { click, dragSelection, frames, mouse, type Point, textsOf } from '../testing/mouse'
import { offer, take } from '../testing/paste'
import { TestPage } from '../testing/press'
import { seededRandom } from '../testing/seededRandom'
import { copySelection } from './copy'
import { CopyType } from './types'

/**
 * The editor that `open` made last. Helpers such as `copyAs` and `beside` read it when they are
 * called, so they work on the newest one.
 */
let page: TestPage
// Closes just the editor in `page`. A test that makes a second one, with `new TestPage` or by
// opening twice, has to close the other itself. After a test that uses `openEditor` alone, `page`
// is still that of an earlier test and is closed once more.
afterEach(() => {
  page.close()
  document.body.replaceChildren()
})

/**
 * Puts the new editor in the place of the old one without closing that, which is why tests that go
 * on in another document call `page.close()` first.
 */
const open = (markdown: string, options: Partial<KivoOptions> = {}): TestPage => {
  page = new TestPage(markdown, options)
  return page
}

/** The clipboard of the system, on which other programs look. */
async function clipboard(): Promise<Record<string, string>> {
  // The first item is turned into an object from type to text. Comparing it with `toEqual`
  // therefore also checks that no other form was written: `{ 'text/plain': … }` fails if there is
  // `text/html` too.
  const [item] = await navigator.clipboard.read()
  const formats = (item?.types ?? []).map(async (type) => [type, await (await item?.getType(type))?.text()])
  return Object.fromEntries(await Promise.all(formats))
}

/** The page may copy only for some seconds after a key or a click. */
async function copyAs(form: 'copyAsHtml' | 'copyAsRich'): Promise<Record<string, string>> {
  await userEvent.keyboard('{Control}')
  page.kivo[form]()
  return clipboard()
}

// Without this permission the browser would ask or refuse when a test reads the clipboard. It is
// given to the browser context in which the tests run, if the target names one.
beforeAll(async () => {
  const { targetInfo } = await cdp().send('Target.getTargetInfo')
  await cdp().send('Browser.grantPermissions', {
    permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite'],
    ...(targetInfo.browserContextId && { browserContextId: targetInfo.browserContextId }),
  })
})

test.each(['Control+x', 'Shift+Delete'])(
  'what %s cuts is pasted as it was, here and into another document',
  async (key) => {
    // The selection runs from the start of the first item into the last, between `e` and `f`. What
    // is left of the last item keeps its marker, and the copied part gets one of its own, `- e`,
    // so the paste has to join `e` and `f` again instead of adding an item.
    open('a\n\n- |b **c**\n  1. d\n- e|f\n\ng')
    await page.press(key)
    expect(page.shown).toBe('a\n\n- |f\n\ng')
    expect(await clipboard()).toEqual({ 'text/plain': '- b **c**\n  1. d\n- e\n' })
    await page.press('Control+v')
    expect(page.shown).toBe('a\n\n- b **c**\n  1. d\n- e|f\n\ng')
    page.expectAllCanBeUndone()
    page.close()
    open('|')
    await page.press('Control+v')
    expect(page.shown).toBe('- b **c**\n  1. d\n- e|')
  },
)

test.each([
  ['a **|b|** c', 'a | c', '**b**'],
  ['# [|a|](b)', '# |', '[a](b)'],
  ['a <u>b |c|</u>', 'a <u>b |</u>', 'c'],
  ['a |b **c| d** e', 'a | **d** e', 'b **c**'],
  ['a [b|](c)| d', 'a [b| d', '](c)'],
  ['**a|b**\n\n*c|d*', '**a**|*d*', '**b**\n\n*c*\n'],
])('a cut of the text in %j leaves and takes whole formats', async (before, left, cut) => {
  // In `a **|b|** c` all that the format holds is selected, so its marks go along. In `a <u>b
  // |c|</u>` some of it stays, so the marks stay and a bare `c` is copied. Where a selection ends
  // inside a format, as in `a |b **c| d** e`, both parts get whole marks: `b **c**` and `**d** e`.
  open(before)
  await page.press('Control+x')
  expect(page.shown).toBe(left)
  expect(await clipboard()).toEqual({ 'text/plain': cut })
  await page.press('End "x" Control+v')
  // The last row cuts across two paragraphs, and its text ends with a line break. The caret stands
  // before that after the paste, so it is trimmed here.
  expect(page.shown).toContain(`x${cut.trimEnd()}|`)
  page.expectAllCanBeUndone()
})

/** A point before or behind some words of the page. */
function beside(words: string, side: 'left' | 'right'): Point {
  // Looks through the text nodes in the order of the page. The words have to stand in a single
  // node, so words that a format parts are not found.
  const texts = document.createTreeWalker(page.kivo.domNode, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const { currentNode: text } = texts
    const start = text.textContent?.indexOf(words) ?? -1
    // The same words may also stand in an element that is not displayed, which has no place for
    // the mouse, so the search goes on.
    if (start < 0 || !text.parentElement?.checkVisibility()) continue
    const range = document.createRange()
    range.setStart(text, start)
    range.setEnd(text, start + words.length)
    const { [side]: x, top, height } = range.getBoundingClientRect()
    // A range that is not drawn has a box without height. Otherwise the point is at the edge of
    // the words, halfway up the line.
    if (height > 0) return [x, top + height / 2]
  }
  throw new Error(`Nowhere stands ${words}`)
}

test.each([
  ['in rendered HTML', 'd e', false],
  ['in rendered HTML of reading mode', 'd e', true],
  ['from there on in reading mode', 'g', true],
])('what the mouse marks is copied, %s', async (_, last, readOnly) => {
  open('|a|\n\nb\n\n<div>c d e f</div>\n\ng', { readOnly })
  await dragSelection(beside('d e', 'left'), beside(last, 'right'))
  // What the browser itself says is selected is the measure here, since rendered HTML has no text
  // of the editor with which to compare it.
  const marked = String(getSelection())
  expect(marked).toContain(last)
  await page.press('Control+c')
  expect((await clipboard())['text/plain']).toBe(marked)
  const before = page.kivo.getMarkdown()
  // None of these keys may change the document, and that holds for the first row too, where the
  // editor is not read-only but the selection lies in rendered HTML.
  await page.press('Control+x Backspace "x" Enter')
  expect(page.kivo.getMarkdown()).toBe(before)
})

test.each(['<p>b</p>', '```js\nb\n```', '$$\nb\n$$'])(
  'in reading mode three clicks above %j mark a paragraph',
  async (below) => {
    open(`|a word\n\n${below}`, { readOnly: true })
    const [x, y] = beside('word', 'left')
    // The browser takes a press for the second or third click by its `clickCount`, so all three
    // are sent in turn, each with its release. A selection by three clicks can reach to the start
    // of the next block, of which nothing may be copied here.
    for (const clickCount of [1, 2, 3])
      for (const type of ['mousePressed', 'mouseReleased'] as const)
        await mouse(type, x + 3, y, { clickCount })
    await page.press('Control+c')
    expect(await clipboard()).toEqual({ 'text/plain': 'a word' })
  },
)

test.each([
  '{{< pic\n  src="a.jpg"\n>}}\n',
  '-   a\n    -   b\n\n        c\n-   d\n',
  '  a     b\n---   ---\n  1     2\n',
  '{{< highlight >}}\n\n\tif a\n\t\tb\n\n{{< /highlight >}}\n',
  '1. a\n1. b\n{: .steps}\n',
])('whole blocks that are cut come into another document in the lines of their author: %j', (markdown) => {
  const from = openEditor(markdown)
  const texts = textsOf(from)
  const [first, last] = [texts[0], texts.at(-1)]
  if (!first || !last) throw new Error('The document has no text')
  // From the start of the first text to the end of the last, so the blocks are selected whole,
  // with whatever stands around their texts.
  const [anchor, focus] = [
    { block: first, offset: 0 },
    { block: last, offset: last.text.length },
  ]
  from.editor.selection.setSelection(createTextSelectionState(anchor, focus))
  const text = take('cut')
  from.destroy()
  const to = openEditor('')
  // Text alone is offered, without HTML. The uneven indents, the spaces between columns and the
  // repeated `1.` have to come through in it.
  offer({ text })
  to.flush()
  // The pieces of source are joined instead of asking for Markdown, to compare the very
  // characters, with their spacing.
  expect(to.getSourcePieces().join('')).toBe(markdown)
  to.destroy()
})

test('HTML from another program is pasted as Markdown', async () => {
  open('a|')
  const html = new Blob(['<p>x <b>y</b></p><ul><li>z</li></ul>'], { type: 'text/html' })
  // Both forms are offered, and the plain one has neither bold nor a list, so the result shows
  // that the HTML was taken. Its first paragraph goes on in the line of the caret, `ax **y**`, and
  // the list becomes a block below.
  await navigator.clipboard.write([new ClipboardItem({ 'text/html': html, 'text/plain': 'x y\nz' })])
  await page.press('Control+v')
  expect(page.shown).toBe('ax **y**\n\n- z|')
})

describe('a copy', () => {
  test('goes to the clipboard in the form that was asked for', async () => {
    open('|a **b**|')
    // As HTML, the markup itself is the plain text, and there is no `text/html`. The rich form
    // below has both: Markdown as text, and the markup for programs that take it.
    expect(await copyAs('copyAsHtml')).toEqual({ 'text/plain': '<p>a <strong>b</strong></p>\n' })
    const rich = await copyAs('copyAsRich')
    expect(rich).toMatchObject({ 'text/plain': 'a **b**' })
    expect(rich['text/html']).toContain('<p>a <strong>b</strong></p>')
    const block = page.kivo.editor.scrollPage?.find(0)
    expect(block && (await page.kivo.editor.clipboard.copyBlockAs(block, CopyType.COPY_AS_MARKDOWN))).toBe(
      true,
    )
    // A block that is copied as such ends with a line break, unlike the same words as a selection
    // above.
    expect(await clipboard()).toEqual({ 'text/plain': 'a **b**\n' })
  })

  // An editor of another program keeps the mark of the copy, but its text is no Markdown.
  test.each(['- a **b**\n- c\n', '  • a b\n  • c'])(
    'that comes back with the text %j is what it was',
    async (text) => {
      open('- |a **b**\n- c|')
      // Taken straight from the function and not from the clipboard, so that the HTML can be
      // offered with another text. In the second row that text has lost the asterisks, so the bold
      // can come back only from the HTML.
      const { html } = copySelection(page.kivo, CopyType.COPY_AS_RICH)
      await page.press('Control+a Control+a Delete')
      offer({ html, text })
      expect(page.shown).toBe('- a **b**\n- c|')
    },
  )

  test.each(['17\\. x', '\\- x', '\\* x', '\\# x', '\\> x', 'a\n\\- x'])(
    'of the text %j has no backslash in other programs, and gets it back here',
    async (text) => {
      open(`|${text}|`)
      await page.press('Control+c')
      // `17\. x` is copied as `17. x`. Pasted at the start of a paragraph, that would begin a
      // list, so the backslash has to return there.
      expect(await clipboard()).toEqual({ 'text/plain': text.replace('\\', '') })
      await page.press('End Enter Control+v')
      expect(page.shown).toBe(`${text}\n\n${text}|`)
    },
  )

  test('means the same in other programs, which know neither the document nor its folder', async () => {
    globalThis.DIRNAME = '/notes'
    // Everything here that leans on the document is replaced: the label `[x]` by its address, the
    // note by a raised `w`, the relative paths by addresses below `DIRNAME`, and the line break by
    // `<br>`.
    open('|one[^w]\ntwo [a][x] [b](b.md) ![](c.png)\n\n- [x] e|\n\n[x]: https://x.yz/\n\n[^w]: d', {
      footnote: true,
    })
    expect((await copyAs('copyAsRich'))['text/html']).toContain(
      '<p>one<sup>w</sup><br>two <a href="https://x.yz/">a</a> <a href="file:///notes/b.md">b</a> <img src="file:///notes/c.png" alt=""></p>\n<ul>\n<li>☑ e</li>',
    )
    globalThis.DIRNAME = undefined
    page.kivo.domNode.dir = 'rtl'
    // The direction is read from the element of the editor and goes along on the element around
    // the copy.
    expect((await copyAs('copyAsRich'))['text/html']).toMatch(
      /<div data-quirelle-markdown="1" [^<>]*dir="rtl">/,
    )
  })

  test.each([
    ['==a *b*==', '<mark><span style="background-color: yellow">a <em>b</em></span></mark>'],
    ['~~a~~', '<del><span style="text-decoration: line-through">a</span></del>'],
    ['<ruby>a<rt>b</rt></ruby>', '<ruby>a<rp>(</rp><rt>b</rt><rp>)</rp></ruby>'],
    ['<details><summary>a</summary></details>', '<details><summary><div>a</div></summary></details>'],
    ['<table><td>a</table>', '<table border="1" cellspacing="0" cellpadding="4">'],
  ])('of %s looks the same in word processors, which know few elements', (markdown, shown) => {
    open(`|${markdown}|`, { highlightSyntax: true })
    const { html } = copySelection(page.kivo, CopyType.COPY_AS_RICH)
    // The element stays, and a style or an attribute says the same again: `<mark>` gets a yellow
    // background inside, and `<ruby>` gets parentheses for programs that would put `b` right
    // behind `a`.
    expect(html).toContain(shown)
    // LibreOffice leaves out words in others, unless they stand in a body.
    expect(html).toMatch(/^<html><body>/)
  })

  test('runs no scripts of the document where it is pasted', () => {
    open('|a <b onclick="b()">c</b> [d](javascript:e)\n\n<div><img src="f" onerror="g()"></div>|')
    const { html } = copySelection(page.kivo, CopyType.COPY_AS_RICH)
    // The words and elements stay and lose just what would run: the link is left as `<a>` without
    // an address, and `<b>` without its handler.
    expect(html).toContain('<p>a <b>c</b> <a>d</a></p>')
    expect(html).not.toContain('onerror')
  })

  test('without anything selected leaves the clipboard as it is', async () => {
    // Something has to be there first. On an empty clipboard, a copy that wrote nothing would look
    // the same as one that wrote an empty text.
    await navigator.clipboard.writeText('before')
    open('a|b')
    await page.press('Control+c Control+x')
    expect([await clipboard(), page.shown]).toEqual([{ 'text/plain': 'before' }, 'a|b'])
  })

  test('works for readers, who cut nothing', async () => {
    open('a|b\n\nc|d', { readOnly: true })
    await page.press('Control+c')
    expect(await clipboard()).toEqual({ 'text/plain': 'b\n\nc\n' })
    await page.press('Control+x Control+v Delete')
    expect(page.shown).toBe('a|b\n\nc|d')
  })

  test('of cells is a table, of one cell its text', async () => {
    open('| a¦ | b |\n| --- | --- |\n| c | d |\n\ne')
    const { table } = page.kivo.editor.selection
    // Selects the rectangle from the first row at `column` to `lastRow` in the second column. So
    // `(1, 0)` is the cell `b`, `(1, 1)` the column `b`, `d`, and `(0, 1)` the whole table.
    const cells = (column: number, lastRow: number) =>
      page.kivo.setSelection({
        kind: 'table',
        tablePath: [0],
        anchor: { row: 0, column },
        focus: { row: lastRow, column: 1 },
      })
    cells(1, 0)
    await userEvent.keyboard('{Control>}c{/Control}')
    expect(await clipboard()).toEqual({ 'text/plain': 'b' })
    // The desktop's menu asks the browser, which would know only of selected text.
    expect(['copy', 'cut'].map((command) => document.queryCommandEnabled(command))).toEqual([true, true])
    cells(1, 1)
    expect((await copyAs('copyAsHtml'))['text/plain']).toContain('<td>d</td>')
    await userEvent.keyboard('{Control>}x{/Control}')
    expect(await clipboard()).toEqual({ 'text/plain': '| b   |\n| --- |\n| d   |\n' })
    // Cutting some of the columns empties their cells and keeps the table. When all cells are
    // selected, as below, the table itself goes and the caret moves on to `e`.
    expect(page.shown).toBe('| a   | ¦   |\n| --- | --- |\n| c   |     |\n\ne')
    expect(table.hasSelection).toBe(false)
    cells(0, 1)
    await userEvent.keyboard('{Control>}x{/Control}')
    expect(page.shown).toBe('¦e')
  })
})

test.each([
  ['| a¦ | b | x |\n| --- | --- | --- |\n| c | d¦ | y |', '| a   | b   |\n| --- | --- |\n| c   | d   |\n'],
  ['| a | b |\n| --- | --- |\n| ¦c | ¦d |', '| c   | d   |\n| --- | --- |\n'],
])(
  'cells between which a selection goes are copied as those that are selected by dragging: %j',
  (before, text) => {
    // The selection spans a rectangle between the two cells: from `a` to `d` it leaves out the
    // column `x`, `y`. In the second row the header is not selected, so `c` and `d` become the
    // header of the copy, as a Markdown table cannot do without one.
    const table = new TestPage(before)
    expect(take('copy')).toBe(text)
    table.close()
  },
)

test.each([
  ['¦a\n\n| b |\n| --- |\n| c¦ |\n| d |\n\ne', 'a\n\n| b   |\n| --- |\n| c   |\n'],
  ['a\n\n| b |\n| --- |\n| c |\n| ¦d |\n\ne¦', '| d   |\n| --- |\n\ne\n'],
])('a copy takes the same rows of a table as a cut: %j', (before, text) => {
  // The cut changes the document, so each of the two starts from a new one. A selection that ends
  // in `c` takes that row and not the one below, and one that begins in `d` makes that row the
  // header.
  for (const type of ['copy', 'cut'] as const) {
    const table = new TestPage(before)
    expect(take(type)).toBe(text)
    table.close()
  }
})

describe('a copied image', () => {
  const IMAGE = '<img src="a b.png" alt="&quot;x&quot;" width="20">'
  const copyImage = async (options: Partial<KivoOptions>) => {
    open(`a${IMAGE}|`, options)
    // The image stands behind the `a`, so its source begins at offset 1. `raw` repeats what stands
    // in that range, and `setSelection` has to answer `true`, or the copy would be one of
    // something else.
    const range = { start: 1, end: 1 + IMAGE.length }
    expect(page.kivo.setSelection({ kind: 'image', path: [0, 'text'], range, raw: IMAGE })).toBe(true)
    await userEvent.keyboard('{Control>}c{/Control}')
  }

  test('is a picture for other programs, and its own source here', async () => {
    globalThis.DIRNAME = '/docs'
    const clipboardWriteImage = vi.fn(async () => true)
    await copyImage({ clipboardWriteImage })
    const copied = await clipboard()
    expect(copied['text/plain']).toBe(IMAGE)
    // The copy does not wait for the picture, so the call may come after the text is already on
    // the clipboard.
    await expect.poll(() => clipboardWriteImage.mock.calls.length).toBe(1)
    expect(clipboardWriteImage).toHaveBeenCalledWith(
      expect.objectContaining({
        src: 'file:///docs/a b.png',
        text: IMAGE,
        marker: expect.any(String),
      }),
    )
    // The image is still selected after the copy, so a cut takes it out, and the paste further
    // down puts the same source into another document.
    await userEvent.keyboard('{Control>}x{/Control}')
    expect(page.shown).toBe('a|')
    page.close()
    open('b|')
    await page.press('Control+v')
    expect(page.shown).toBe(`b${IMAGE}|`)
  })

  test('takes its file along into another document, while the user goes on', async () => {
    globalThis.DIRNAME = '/docs'
    await copyImage({ documentId: () => 'one' })
    page.close()
    // Holds the function that ends the promise of the action. So the test decides when the file is
    // stored, and can type `d` before that.
    let store = (_src: string): void => {}
    const clipboardImageAction = vi.fn(() => new Promise<string>((resolve) => (store = resolve)))
    // This image already has the address that the pasted one is copied from. It has to stay as it
    // is when the new path arrives, so the pasted image cannot be found by its address alone.
    const earlier = withImageSource(IMAGE, 'file:///docs/a b.png')
    open(`${earlier}b|c`, { documentId: () => 'two', clipboardImageAction })
    await page.press('Control+v "d"')
    expect(clipboardImageAction).toHaveBeenCalledWith(
      expect.objectContaining({ src: 'file:///docs/a b.png' }),
    )
    store('images/1.png')
    // The new path goes into the pasted image behind `b`, while the `d` that was typed meanwhile
    // and the caret stay behind it.
    await expect.poll(() => page.shown).toBe(`${earlier}b${IMAGE.replace('a b.png', 'images/1.png')}d|c`)
  })
})

test('a field beside the editor keeps its keys and its clipboard', async () => {
  open('|a\n\nb|')
  const field = document.body.appendChild(document.createElement('input'))
  field.value = 'text'
  field.select()
  // The selection in the document is still there while the field has the focus. The field loses
  // `text`, gets `y`, and then `text` again, which makes `ytext`.
  await userEvent.keyboard('{Control>}x{/Control}y{Control>}v{/Control}')
  expect([field.value, page.kivo.getMarkdown()]).toEqual(['ytext', 'a\n\nb\n'])
})

test('of two editors on a page, only the one that is used copies and pastes', async () => {
  // It has a selection of its own, which must neither be copied nor typed over. `page` will hold
  // the second editor, so this one is closed at the end by hand.
  const other = new TestPage('|x|')
  open('|a|')
  await page.press('Control+x')
  expect(await clipboard()).toEqual({ 'text/plain': 'a' })
  await page.press('Control+v Control+v')
  expect([page.shown, other.kivo.getMarkdown()]).toEqual(['aa|', 'x\n'])
  other.close()
})

test.each([
  ['aa| bb| cc', ' bb'],
  ['one\n|two\n|three', 'two\n'],
  ['|ab\n\ncd\n\n|ef', 'ab\n\ncd\n\n'],
  ['ab|\n\ncd|', '\n\ncd\n'],
  ['ab| \n\ncd|', '\n\ncd\n'],
  ['a| b\n\nc|d', ' b\n\nc\n'],
  ['- z\n- |a\n- b\n- |c', '- a\n- b\n'],
  ['> [!TIP]\n> |ab|', '> [!TIP]\n> ab\n'],
])('a copy of %j keeps its edges, and cut and paste change nothing', async (before, copied) => {
  const { kivo } = open(before, { githubAlerts: true })
  const markdown = kivo.getMarkdown()
  // Pasting right where the cut was made has to give the same Markdown, though the copied text is
  // not always just the selected characters: a space at the end of a line is left out, and a
  // selection that ends at the start of the item `c` copies no empty item for it.
  await page.press('Control+x Control+v')
  expect(await clipboard()).toEqual({ 'text/plain': copied })
  expect(kivo.getMarkdown()).toBe(markdown)
})

test('HTML that has lost its end takes in nothing of what is copied with it', async () => {
  open('<!-- a -->|\n\nb')
  // Backspace takes the `>`, so the comment is no longer closed. As HTML it would swallow `b` and
  // whatever follows it elsewhere, so it is copied as text, with a backslash before the `<`.
  await page.press('Backspace Home Control+Shift+End Control+c')
  expect(await clipboard()).toEqual({ 'text/plain': '\\<!-- a --\n\nb\n' })
})

test.each([
  ['am |12. x |b', '- a\n- |b', '- a\n- 12\\. x |b'],
  ['no |# 5|', 'a |b', 'a # 5|b'],
  ['a |- x - |b', '## |b', '## - x - |b'],
  ['|# a|', 'b |c', 'b a|c'],
  ['|---|', 'a|', 'a\n\n---\n\n|'],
  ['a\n|x\n|b', '|c', 'x\n|c'],
])('words of a text stay words elsewhere, and blocks are blocks: %j', async (from, to, after) => {
  // What counts is where the text lands. `12. x` from the middle of a line gets a backslash at the
  // start of an item, where it would begin a list, while `# 5` behind `a ` needs none. A heading
  // that is pasted into a line gives its words, but a `---` stays a block.
  open(from)
  await page.press('Control+c')
  page.close()
  open(to)
  await page.press('Control+v')
  expect(page.shown).toBe(after)
})

test('notes that are moved leave none with the same label', async () => {
  open('[^1]: a\n\n[^2]: |b\n\n[^3]: c|\n\n[^4]: d', { footnote: true })
  // The selection begins behind the marker `[^2]: `, yet the whole note has to go. If its marker
  // stayed, the paste would make a second note with that label.
  await page.press('Control+x ArrowDown End Enter Enter Control+v')
  expect(page.kivo.getMarkdown()).toBe('[^1]: a\n\n[^4]: d\n\n[^2]: b\n\n[^3]: c\n')
})

test('a cut of one empty cell leaves a caret', async () => {
  open('| a | b |\n| --- | --- |\n| ¦ | d |')
  // There is nothing in the cell to delete, but the selection of cells still has to become a caret
  // in a text, or the next key would have no place to go.
  await page.press('Control+a Control+x')
  expect(page.kivo.getSelectionState()).toMatchObject({ kind: 'text' })
})

/**
 * Holds the formats and the kinds of blocks that the gestures are to meet. The last paragraph is
 * for the caret and is no target, so a text that is added has to go before it.
 */
const GESTURES = `# One **two**

**three** four [five](http://u.v)
six *seven* and \`eight\`

$a+b$ between $c$

- nine <u>ten</u>
  - ~~eleven~~ twelve
- [ ] thirteen

\`\`\`js
let a
let b
\`\`\`

> **fourteen**

$$
x^2
$$

| a | **b** |
| --- | --- |
| *c* | d |

last but one

end¦`

/** Whether a caret stands between the marks of a format and the edge of the line. */
function isInsideMarksAtEdge({ block, offset }: SelectionEndpoint): boolean {
  const { text } = block
  return block.kivo.editor.inlineEngine.drawnTokensOf(block).some((token) => {
    if (!/^(?:strong|em|del|inline_code|link)$/.test(token.type)) return false
    const [{ start, end }, seen] = [token.range, contentOf(token)]
    // For `**b**` on a line of its own, the range is 0 to 5 and the content 2 to 3. Offsets 1 and
    // 2 count as inside at the start, 3 and 4 at the end, while 0 and 5 are outside. If other text
    // stands between the format and the edge of the line, the answer is false.
    const isAtStart = start < offset && offset <= seen.start && (text[start - 1] ?? '\n') === '\n'
    return isAtStart || (seen.end <= offset && offset < end && (text[end] ?? '\n') === '\n')
  })
}

test.each([
  [3, 0],
  [11, 0],
  [29, 200],
  [47, 200],
])(
  'random gestures %i, below %i paragraphs, pile up and never spoil the text',
  { timeout: 240_000 },
  async (seed, above) => {
    // The same seed gives the same choices again, so a failure can be repeated. That also means
    // that one more call of `random` anywhere changes all that follow it.
    const random = seededRandom(seed)
    const { kivo } = open('text\n\n'.repeat(above) + GESTURES)
    const pick = <T>(values: readonly T[]): T | undefined => values[Math.floor(random() * values.length)]
    /** All but the last, in which the caret waits so that all marks are hidden. */
    const targets = (): Content[] => textsOf(kivo).slice(above, -1)
    const show = async (index: number): Promise<void> => {
      // Blocks out of sight may not be drawn yet, and their boxes would be of no use for the
      // mouse. Hence the scrolling, and some frames of waiting.
      kivo.editor.scrollPage?.find(index)?.domNode.scrollIntoView({ block: 'center' })
      await frames(3)
    }
    const somewhere = (): Point => {
      const boxes = targets().map(({ domNode }) => domNode.getBoundingClientRect())
      const inSight = boxes.filter(
        ({ top, bottom, width }) => top > 40 && bottom < innerHeight - 40 && width > 2,
      )
      const box = pick(inSight) ?? new DOMRect()
      // The square draws the point to the left, where marks at the start of a line are: 0.5
      // becomes a quarter of the width. The height stays between 20% and 80% of the box, away from
      // its neighbours. Without a box in sight, the point is in the corner of the page.
      return [box.left + 1 + random() ** 2 * (box.width - 2), box.top + (0.2 + 0.6 * random()) * box.height]
    }
    /** As after a visit to another document: the selection is back before its blocks are drawn. */
    const leaveAndReturn = async (index: number): Promise<void> => {
      const [selected, history] = [kivo.getSelectionState(), kivo.getHistory()]
      kivo.setContent(kivo.getState())
      // The history is carried over by hand, since the end of the test takes back the edits of all
      // rounds, also those from before this return.
      kivo.setHistory(history)
      kivo.setSelection(selected)
      await show(index)
      expect(kivo.getSelectionState()).toEqual(selected)
    }
    // Counts small letters, so spaces, marks and numbers of lists may change without being taken
    // for a loss. `<br/>` is left out first, as its letters stand for a line break.
    const letters = (text = kivo.getMarkdown()): number => text.replace(/<br\/>|[^a-z]/g, '').length
    const done = { cut: 0, deleted: 0, inserted: 0, pasted: 0 }
    for (let round = 0; round < 25; round++) {
      textsOf(kivo).at(-1)?.setCursor(0, 0, true)
      const index = Number(pick(targets())?.path[0] ?? 0)
      await show(index)
      if (random() < 0.55) await dragSelection(somewhere(), somewhere())
      else await click(somewhere())
      if (above > 0 && random() < 0.4) await leaveAndReturn(index)
      const selection = kivo.editor.selection.getTextSelection()
      if (!selection) continue
      // The paragraphs above are six characters each, `text` and two line breaks, and are cut off
      // from the message that a failure shows.
      const [before, selected] = [kivo.getMarkdown(), `round ${round}: ${page.shown.slice(above * 6)}`]
      const { block } = selection.anchor
      // A long selection is always cut and pasted, never deleted, so that the document does not
      // run out of text before the last round.
      if (!selection.isCollapsed && (random() < 0.7 || kivo.getSelectedText().length > 40)) {
        done.cut++
        await page.press('Control+x Control+v')
        expect(kivo.getMarkdown(), selected).toBe(before)
      } else if (!selection.isCollapsed) {
        done.deleted++
        // Counted before the key, which takes the selection away.
        const gone = letters(kivo.getSelectedText())
        await page.press('Backspace')
        expect(letters(), selected).toBe(letters(before) - gone)
      } else if (done.cut > 0 && block.blockName !== 'language-input' && random() < 0.3) {
        done.pasted++
        const copied = (await clipboard())['text/plain'] ?? ''
        // A cell holds code as words, which have no language.
        const added = letters(
          block.blockName === 'table.cell.content' ? copied.replace(/```.*/g, '') : copied,
        )
        await page.press('Control+v')
        // A lower bound: neither the old letters nor the pasted ones may be lost, but more may
        // appear.
        expect(letters(), selected).toBeGreaterThanOrEqual(letters(before) + added)
      } else {
        done.inserted++
        const typed = textWithCaret(kivo)
        // Checked for the caret as the click has left it, before the text is typed. Between the
        // marks and the edge of the line, what is typed would become a part of the format.
        expect(isInsideMarksAtEdge(selection.anchor), selected).toBe(false)
        // Comes in as one input with a line break inside, not as three keys. What a block makes of
        // that break differs, so `fitText` gives the text that is expected before the caret.
        await cdp().send('Input.insertText', { text: 'x\ny' })
        page.expectTreeShowsDocument()
        expect(textWithCaret(kivo), selected).toBe(typed.replace('|', `${block.fitText('x\ny')}|`))
      }
    }
    // Rounds in which the mouse selects no text are skipped without a check. This makes sure that
    // at least four cuts and four insertions took place, and otherwise shows the counts.
    expect(Math.min(done.cut, done.inserted), JSON.stringify(done)).toBeGreaterThan(3)
    page.expectAllCanBeUndone()
  },
)
