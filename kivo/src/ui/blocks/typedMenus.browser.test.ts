/*
 * Browser tests for the menus that open while typing: the "/" menu, the list of code languages and
 * the emoji picker. Each opens a page from Markdown in which "|" marks the caret, sends keys or
 * clicks, and compares the resulting Markdown, again with "|" for the caret. Where expectStep is
 * used, it gets the text after the choice and the text that stood there before it.
 */
import { describe, expect, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { getKivoLocale } from '../../i18n/dictionaries'
import { click } from '../../testing/mouse'
import { ToolPage } from '../testing/toolPage'

/**
 * The labels of the items in the open menu, in the order shown, read from the data-label that
 * renderItem sets.
 */
const labels = (): (string | undefined)[] =>
  [...document.querySelectorAll<HTMLElement>('.pk-quick-insert .item')].map(({ dataset }) => dataset.label)

describe('the menu behind "/"', () => {
  // Turkish tells a dotted capital from a dotless one, so the expected title has "İ" where
  // language-neutral upper-casing would write "I".
  test('writes its titles in the capitals of its language', async () => {
    const page = await ToolPage.open('|', { locale: getKivoLocale('tr') })
    await page.press('"/"')
    expect((await page.find('.pk-quick-insert .title', 2)).textContent).toBe('GELİŞMİŞ BLOKLAR')
  })

  // Each row holds the keys, the text they leave before the choice, and the Markdown after it. The
  // rows reach items by arrow keys and Tab, by title, by tag name such as "h2" and by bare syntax
  // such as "$$".
  test.each([
    ['"/head" ArrowDown Enter', '/head', '## |'],
    ['"/" Tab Enter', '/', '---\n\n|'],
    ['"/" ArrowUp Enter', '/', '```sequence\n|\n```'],
    ['"、" "quote" Enter', '、quote', '> |'],
    ['"/to-do" Enter', '/to-do', '- [ ] |'],
    ['"/html" Enter', '/html', '<div>\n|\n</div>'],
    ['"/heading3" Enter', '/heading3', '### |'],
    ['"/h2" Enter', '/h2', '## |'],
    ['"/hr" Enter', '/hr', '---\n\n|'],
    ['"/task" Enter', '/task', '- [ ] |'],
    ['"/$$" Enter', '/$$', '$$\n|\n$$'],
  ])('%s', async (keys, typed, after) => {
    const page = await ToolPage.open('|')
    await page.press(keys)
    expect(page.tools).toEqual([])
    await page.expectStep(after, typed)
  })

  // Cases where Enter must stay an ordinary line break. "/tmp" resembles an item closely enough to
  // be listed, but not to be taken by Enter alone; after ArrowDown the same list yields the HTML
  // block.
  test.each([
    ['a blank ends it', '|', '"/a b" Enter', '/a b\n\n|'],
    ['Escape ends it', '|', '"/" Escape Enter', '/\n\n|'],
    ['a text that is like no kind stays', '|', '"/zzzz" Enter "a"', '/zzzz\n\na|'],
    ['a text that is only like a kind stays', '|', '"/tmp" Enter "a"', '/tmp\n\na|'],
    ['what is only like the text can be chosen', '|', '"/tmp" ArrowDown Enter', '<div>\n|\n</div>'],
    ['a heading has none', '# |', '"/" Enter', '# /\n\n|'],
  ])('%s', async (_, before, keys, after) => {
    const page = await ToolPage.open(before)
    await page.press(keys)
    expect(page.shown).toBe(after)
  })

  // A paste brings text behind the trigger without typing. Enter must then break the line, and the
  // placeholder set for the bare "/" must be gone.
  test('leaves alone what was pasted behind the trigger', async () => {
    const page = await ToolPage.open('|', { clipboardText: async () => 'usr' })
    await page.press('"/"')
    await page.kivo.pasteAsPlainText()
    await page.press('Enter')
    expect(page.shown).toBe('/usr\n\n|')
    expect(page.kivo.domNode.querySelector('[placeholder]')).toBeNull()
  })

  test('takes no key of an input method', async () => {
    const page = await ToolPage.open('|')
    await page.press('"/"')
    // Events marked as composing belong to the input method: Enter must not choose and Escape must
    // not close, so the text and the open menu both stay.
    for (const key of ['Enter', 'Escape'])
      page.kivo.domNode.dispatchEvent(new KeyboardEvent('keydown', { key, isComposing: true }))
    expect([page.shown, page.tools]).toEqual(['/|', ['pk-quick-insert']])
  })

  test('makes the kind that is clicked, though the press first ends a composition', async () => {
    const page = await ToolPage.open('|')
    await page.press('"/"')
    await cdp().send('Input.imeSetComposition', { text: 'quote', selectionStart: 5, selectionEnd: 5 })
    const item = '.pk-quick-insert [data-label="atx-heading 2"]'
    await page.hover(item)
    // The position is taken before the composition is committed. The commit changes the query to
    // "quote", which would redraw the list, yet the click at the old position must still make a
    // heading.
    const place = await page.pointAt(item)
    await cdp().send('Input.insertText', { text: 'quote' })
    await click(place)
    await page.expectStep('## |', '/quote')
  })

  test('finds a kind by its name in another language, without accents too', async () => {
    const page = await ToolPage.open('|', { locale: getKivoLocale('de') })
    // The second half is typed into the heading that the first half made. A heading has no such
    // menu, so "/überschrift" stays as text and Enter starts a new paragraph.
    await page.press('"/uberschrift2" Enter "/überschrift" Enter')
    expect(page.shown).toBe('## /überschrift\n\n|')
  })

  // The number of items depends on the place and the options: the first paragraph of a document, a
  // later one and one inside a quote each offer a different number.
  test.each([
    ['|', { githubAlerts: true }, 27],
    ['a\n\n|', { githubAlerts: true }, 26],
    ['> |', { githubAlerts: true }, 21],
    ['|', { frontMatter: false, texMathDollars: false }, 20],
  ])('offers only what may stand in %j with %j', async (before, options, count) => {
    const page = await ToolPage.open(before, options)
    await page.press('"/"')
    expect(labels()).toHaveLength(count)
  })
})

describe('the language list', () => {
  test.each([
    ['```js', '```js'],
    ['```pyth', '```python'],
    ['```text', '```text'],
    ['```console', '```console'],
    ['~~~~pyth title=a', '~~~~python title=a'],
    ['```merm', '```mermaid'],
    ['```dataview', '```dataview'],
    ['```cuda', '```cuda'],
  ])('makes of %s a block that opens with %s', async (typed, opening) => {
    // Pairing is off so that the typed fence stays exactly as written, without closing marks added
    // to it.
    const page = await ToolPage.open(`|`, { autoPairMarkdownSyntax: false })
    await page.press(`"${typed}"`)
    expect(page.tools).toEqual(['pk-list-picker'])
    await page.press('Enter')
    // The closing fence is expected to repeat the opening marks: the pattern takes "~~~~" from
    // "~~~~python title=a" and leaves the language and the title.
    expect(page.shown).toBe(`${opening}\n|\n${/^\W+/.exec(opening)}`)
  })

  // The first Enter splits the paragraph, so the fence is typed in front of " three", which must
  // end up below the code and not in it.
  test('leaves a text below the code that was begun in the middle of it', async () => {
    const page = await ToolPage.open('one two| three')
    await page.press('Enter "```sh" Enter "make"')
    expect(page.shown).toBe('one two\n\n```sh\nmake|\n```\n\nthree')
  })

  // Here the language is typed into the input of an existing block and chosen with the mouse, and
  // the code with its caret must stay as it was.
  test('completes the language of a code block, with its icon', async () => {
    const page = await ToolPage.open('```\n|a\n```')
    await page.click('.pk-language-input')
    await page.press('"javas"')
    await page.click('.pk-list-picker .js-icon')
    await page.expectStep('```javascript\n|a\n```', '```javas\na\n```')
  })
})

test.each(['rocket', 'warning', 'ok', 'fire', 'star'])('Enter takes the emoji %s', async (name) => {
  // The page opens with the last letter missing and types it: for "rocket" the text is ":rocke|:"
  // and the key is "t". The caret must end behind the closing colon.
  const page = await ToolPage.open(`:${name.slice(0, -1)}|:`)
  await page.press(`"${name.slice(-1)}"`)
  await page.find('.pk-emoji-picker')
  await page.press('Enter')
  expect(page.shown).toBe(`:${name}:|`)
})

test.each(['/|', '```|', ':|:'])(
  'a letter in front of a long word of data in %s opens no menu',
  async (before) => {
    // Puts 50,000 digits behind the caret, so the typed letter forms one huge word with them. The
    // time limit catches matching whose cost grows too steeply with the length of the word.
    const page = await ToolPage.open(before.replace('|', `|${'9'.repeat(50_000)}`))
    const start = performance.now()
    await page.press('"a"')
    expect(page.tools).toEqual([])
    expect(performance.now() - start).toBeLessThan(5000)
  },
)

// The name is completed by a click, and the closing colon that is already there must be reused and
// not doubled.
test('the emoji picker completes the name between two colons', async () => {
  const page = await ToolPage.open('a :rock|: b')
  await page.press('"e"')
  await page.click('.pk-emoji-picker [data-label="rocket"]')
  await page.expectStep('a :rocket:| b', 'a :rocke: b')
})
