/*
 * Checks how source text in code, front matter, HTML, formulas and diagrams responds to keys,
 * input methods and the browser's own typing. Each table row gives a document before and after the
 * keys, written as Markdown with `|` at the caret, or at both ends of a selection. Most rows pass
 * through `press`, which returns the resulting document. The last tests hold a `TestPage` instead,
 * because they need to look at the page's elements, wait for colours or dispatch events
 * themselves.
 */
import { describe, expect, test, vi } from 'vitest'
import { press, TestPage } from '../../testing/press'

type Row = readonly [place: string, before: string, after: string]

/**
 * The info string stands directly behind the opening fence, so a `|` in it puts the caret in the
 * language: `code('ab', 'j|s')` starts with "```j|s". A text that ends in a line feed gives the
 * code an empty last line.
 */
const code = (text: string, info = ''): string => `\`\`\`${info}\n${text}\n\`\`\``

/** Presses the keys in each of the documents. */
function keyRules(keys: string, rows: readonly Row[]): void {
  describe(keys, () => {
    test.each(rows)('%s: %j', async (_, before, after) => {
      // The footnote rows need the option; the tables further down call `press` without it.
      expect(await press(keys, before, { footnote: true })).toBe(after)
    })
  })
}

// A new line repeats the blanks before the caret's line, but not from a line of blanks alone.
// Between brackets it goes four further: with `{` at two blanks the caret lands at six, and `}`
// returns to two.
keyRules('Enter', [
  ['code', code('a|b'), code('a\n|b')],
  ['selection', code('a|b\nc|d'), code('a\n|d')],
  ['indented line', code('  a|'), code('  a\n  |')],
  ['start of an indented line', code('a\n|  b'), code('a\n\n|  b')],
  ['line of blanks', code('a\n  |\nb'), code('a\n  \n|\nb')],
  ['between brackets', code('  {|}'), code('  {\n      |\n  }')],
  ['language', code('ab', 'j|s'), code('|ab', 'js')],
  ['front matter', '---\na: b|\n---\n', '---\na: b\n|\n---'],
  ['HTML', '<div>|</div>', '<div>\n    |\n</div>'],
  ['formula', '$$\na|\n$$', '$$\na\n|\n$$'],
  ['diagram', code('a|', 'mermaid'), code('a\n|', 'mermaid')],
  ['footnote', '[^a]: b|c', '[^a]: b\n\n    |c'],
])

// The first Enter repeats all the blanks of the line, the second falls back to those of the block:
// `b` stands at six, `x` at four.
keyRules('Enter Enter "x"', [
  ['indented line', '    a\n      b|', '    a\n      b\n      \n    x|'],
  [
    'note in an item',
    '1. a\n\n   !!! tip\n\n        b|',
    '1. a\n\n   !!! tip\n\n        b\n        \n        x|',
  ],
])

// The whole line is selected, yet only `b` is replaced; its eight blanks keep the line inside the
// note.
keyRules('Home Shift+End "x"', [
  ['whole line of a note in an item', '1. a\n\n   !!! tip\n\n        b|', '1. a\n\n   !!! tip\n\n        x|'],
])

// The code is left undivided wherever the caret stands. Without a block below, an empty paragraph
// is added, for a quoted formula outside the quote.
keyRules('Shift+Enter', [
  ['code', `${code('a|b')}\n\nc`, `${code('ab')}\n\n|c`],
  ['last block', code('a|'), `${code('a')}\n\n|`],
  ['formula in a quote', '> $$\n> a|\n> $$', '> $$\n> a\n> $$\n\n|'],
])

// Only at offset 0 does the key unwrap the source; elsewhere it deletes. The accent row has two
// code units behind `a`, which must go together.
keyRules('Backspace', [
  ['below an empty first line', '```\n\n|a\n```', '```\n|a\n```'],
  ['text', code('ab|c'), code('a|c')],
  ['selected lines', code('a|b\n\nc|\nd'), code('a|\nd')],
  ['start of a line', code('a\n|b'), code('a|b')],
  ['empty last line', code('a\n|'), code('a|')],
  ['letter with an accent', code('ae\u0301|'), code('a|')],
  ['bracket that something else closes', code('a(|)'), code('a|)')],
  ['start of code', `a\n\n${code('|b\nc', 'js')}`, 'a\n\n|b\nc'],
  ['start of code that looks like a heading', `${code('|# b')}\n\nc`, '|# b\n\nc'],
  ['empty code', code('|'), '|'],
  ['only letter of the language', code('a', 'b|'), code('a', '|')],
  ['start of the language', `a\n\n${code('b', '|c')}`, `a|\n\n${code('b', 'c')}`],
  ['start of a formula', '$$\n|a\n$$', '|a'],
  ['start of a diagram', code('|a', 'mermaid'), '|a'],
])

// Moving the caret away afterwards brings the backslashes that keep former code from being read as
// syntax. Without that move, the row with `|# b` above has none.
keyRules('Backspace Control+End', [
  ['a heading and an item', code('|# a\n- b'), '\\# a\n\\- b|'],
  ['a number', `${code('|1986.')}\n\nb`, '1986\\.\n\nb|'],
  ['a task in an item', '- ```\n  |[ ] a\n  ```', '- \\[ ] a|'],
  ['HTML and a footnote', `${code('|a\n<div>\n\n[^1]: b')}\n\nc`, 'a\n\\<div>\n\n\\[^1]: b\n\nc|'],
])

// `replacedRange` works out a plain Backspace itself, but takes the extent of a word from the
// target ranges that the browser reports.
keyRules('Control+Backspace', [
  ['word', code('ab cd|'), code('ab |')],
  ['start of a line', code('a\n|b'), code('a|b')],
])

// At the end of the code or of the language nothing may change: the text below is not pulled in.
keyRules('Delete', [
  ['text', code('a|bc'), code('a|c')],
  ['end of a line', code('a|\n\nb'), code('a|\nb')],
  ['end of code', `${code('a|')}\n\nb`, `${code('a|')}\n\nb`],
  ['end of the language', code('a', 'b|'), code('a', 'b|')],
])

// Abbreviations expand only in HTML or XML source; `p` in `js` just gets four blanks. The caret
// goes to the first empty attribute, or selects a preset value such as `text`.
keyRules('Tab', [
  ['code', code('a|b'), code('a    |b')],
  ['selected lines', code('a|b\nc|d'), code('    a|b\n    c|d')],
  ['language', code('a', 'js|'), code('|a', 'js')],
  [
    'selector in HTML code',
    code('img#logo.small|', 'html'),
    code('<img alt="" src="|" id="logo" class="small">', 'html'),
  ],
  ['selector in an HTML block', '<div>\np.a|\n</div>', '<div>\n<p class="a">|</p>\n</div>'],
  ['input', code('input|', 'xml'), code('<input type="|text|">', 'xml')],
  ['word in other code', code('p|', 'js'), code('p    |', 'js')],
])

keyRules('Shift+Tab', [
  ['code', code('  a|'), code('a|')],
  ['formula', '$$\na\n   b|\n$$', '$$\na\nb|\n$$'],
])

keyRules('ArrowUp', [
  ['second line', code('ab\ncd|'), code('ab|\ncd')],
  ['empty last line', code('ab\n|'), code('|ab\n')],
  ['first line', code('a|b', 'js'), code('ab', 'j|s')],
])

keyRules('ArrowDown', [
  ['empty last line', code('ab|\n'), code('ab\n|')],
  ['last line', `${code('a|')}\n\nbc`, `${code('a')}\n\nb|c`],
  ['language', code('ab', 'j|s'), code('a|b', 'js')],
])

describe('typing', () => {
  // Typing in a line with letters is left to the browser, while empty lines and selections go
  // through the engine, so both ways are covered. In the row with "```" the outer fence must grow
  // to four backticks, or the typed line would close it.
  test.each([
    ['"x"', code('a|b'), code('ax|b')],
    ['"x"', code('|'), code('x|')],
    ['"xy"', code('a\n|'), code('a\nxy|')],
    ['"x"', code('a|\n\nb\n|c'), code('ax|c')],
    ['"x"', '    a|', '    ax|'],
    ['"ruby"', code('a', '|'), code('a', 'ruby|')],
    ['"ruby"', '    a|', '    aruby|'],
    ['"a(b)c"', code('|'), code('a(b)c|')],
    ['"("', code('a|b|c'), code('a(|b|)c')],
    ['"*_"', code('|'), code('*_|')],
    ['Enter ArrowUp "```" ArrowDown "a"', code('|', 'md'), `\`\`\`\`md\n\`\`\`\na|\n\`\`\`\``],
    ['"x" Control+z Control+z', code('a|\nb|'), code('a|\nb|')],
    ['"a b" Control+z', code('|'), code('a|')],
  ])('%s in %j', async (keys, before, after) => {
    expect(await press(keys, before)).toBe(after)
  })
})

describe('an input method writes', () => {
  // Selected text goes before composing starts, and a later stage replaces the earlier one: `に`
  // and then `日` leaves only `日`.
  test.each([
    ['in code', '<n に> <g ご>', code('a|b'), code('aにご|b')],
    ['in empty code', '<n に>', code('|'), code('に|')],
    ['on an empty last line', '<n に> Enter <g ご>', code('a\n|'), code('a\nに\nご|')],
    ['behind a letter on the last line', 'Enter "b" <n に 日>', code('a|'), code('a\nb日|')],
    ['over selected lines', '<n に>', code('a|b\n\nc|\nd'), code('aに|\nd')],
    ['over all', '<n に>', code('|a\nb\n|'), code('に|')],
    ['nothing when it is cancelled', '<n > "x"', code('a|b'), code('ax|b')],
    ['in the language', '<n に>', code('a', 'b|'), code('a', 'bに|')],
  ])('%s', async (_, keys, before, after) => {
    expect(await press(keys, before)).toBe(after)
  })
})

describe('a language typed above', () => {
  // Case matters: `mermaid` makes a diagram, `Mermaid` stays code.
  test.each([
    ['indented code fences it', 'ArrowUp "js"', '    |a', code('a', 'js|')],
    ['code makes a diagram of it', '"mermaid" Enter "x"', code('a', '|'), code('x|a', 'mermaid')],
    [
      'code makes none of it when it is no diagram',
      '"Mermaid" Enter "x"',
      code('a', '|'),
      code('x|a', 'Mermaid'),
    ],
  ])('%s', async (_, keys, before, after) => {
    expect(await press(keys, before)).toBe(after)
  })
})

test('the caret stays at the start of a line that gets its colours', async () => {
  const page = new TestPage(code('a\ni|f (b)\nc\n', 'js'))
  const isColoured = (kind: string) => () =>
    expect(page.kivo.domNode.querySelector(`.token.${kind}`)?.textContent).toBeTruthy()
  // Colours arrive some time after the text, so the test waits for them; otherwise Backspace would
  // act on a line not yet coloured.
  await vi.waitFor(isColoured('keyword'), 60_000)
  await page.press('Backspace')
  // Without its `i`, the line reads `f (b)`, a call. Once `f` is coloured as a function the line
  // has been redrawn, and a caret that had slipped would put the next letter in the wrong place.
  await vi.waitFor(isColoured('function'), 60_000)
  await page.press('"i"')
  expect(page.shown).toBe(code('a\ni|f (b)\nc\n', 'js'))
  page.close()
})

test('a letter that the browser writes beside its line is shown once', () => {
  const page = new TestPage('```\n¦ab\n```')
  const { activeContentBlock: code } = page.kivo.editor
  code?.update()
  code?.setCursor(0, 0, true)
  // `beforeInput` ignores events that cannot be cancelled, so `cancelable` has to be set.
  const input = { inputType: 'insertText', data: 'x', bubbles: true, cancelable: true }
  code?.domNode.dispatchEvent(new InputEvent('beforeinput', input))
  // A dispatched event writes nothing by itself; the test puts the letter beside the line's
  // element, between the two events, as a browser might.
  code?.domNode.querySelector('.pk-code-line')?.before('x')
  code?.domNode.dispatchEvent(new InputEvent('input', input))
  page.expectTreeShowsDocument()
  expect(page.shown).toBe('```\nx¦ab\n```')
  page.close()
})

test.each(['a\n\t|\n\tc', 'a\n\t|b c\n\td', 'a\n\tb| c\n\td', 'a\n|\tb\n\tc', 'a\tb|\nc'])(
  'letters in a line with a tab add nothing else to the page: %j',
  async (text) => {
    const page = new TestPage(code(text))
    const shown = page.kivo.domNode.querySelector<HTMLElement>('.pk-codeblock-content')
    shown?.style.setProperty('white-space', 'pre')
    await page.press('"xyz"')
    // The whole text content is compared, so a stray line feed or a doubled letter fails too.
    expect(shown?.textContent).toBe(text.replace('|', 'xyz'))
    page.close()
  },
)
