/*
 * Types Markdown into the editor key by key and compares what it stores with the Markdown those
 * keys are meant to give. Most tests are tables of cases for `press`, which takes the keys and a
 * start text with `¦` at the caret, and answers with the stored text marked in the same way, so a
 * wrong caret fails a case as well. Sources written as whole lines pass through `typed` first,
 * which puts an Enter between them. Tests that look at the document more than once, or call the
 * editor between two keys, hold a `TestPage` themselves and close it at the end.
 */
import { describe, expect, test } from 'vitest'
import { press, TestPage } from '../../testing/press'

/** The keys that type lines as they stand in a file. */
const typed = (lines: string): string =>
  lines
    .split('⏎')
    .flatMap((line, index) => [...(index > 0 ? ['Enter'] : []), ...(line ? [`"${line}"`] : [])])
    .join(' ')

/**
 * Passed only where a table has footnotes, alerts, fenced quotes or front matter among its cases.
 * The tables without it rely on the defaults, so moving a case from one table to another can
 * change what its keys mean.
 */
const OPTIONS = { footnote: true, frontMatter: true, githubAlerts: true, multilineBlockquote: true }

// Stored text may differ from what was typed where the same lines would be read as something else.
// In the case of two rules, the first is stored as ` ---` with a blank before it, because `---` at
// the very top with another one further down has the shape of front matter. The formula with the
// line `+ b` and a number behind its end is joined to `$$ a + b $$ (1)`, since that line could
// begin an item.
describe('what is typed as it stands in a file is that', () => {
  // Each case holds a name, the lines as they stand in a file with `⏎` for Enter, and the stored
  // result. Several are about margins that must not be doubled: below `1. a` the fence and its
  // code are typed behind three blanks, the width of `1. `, and are stored behind three again, not
  // six. In indented code the third line is typed with six blanks: four are the margin and two
  // belong to the code, so `      c` comes back with six.
  test.each([
    [
      'a fence',
      '```sh⏎npm start⏎```⏎⏎Then open it.⏎## More',
      '```sh\nnpm start\n```\n\nThen open it.\n\n## More¦',
    ],
    ['one that a shorter or another one does not end', '````⏎```⏎~~~~⏎````⏎x', '````\n```\n~~~~\n````\n\nx¦'],
    [
      'one below code that is set in',
      '```python⏎def f():⏎    return 1⏎```⏎x',
      '```python\ndef f():\n    return 1\n```\n\nx¦',
    ],
    [
      'one in an item, behind its margin',
      '1. a⏎   ```sh⏎   npm i⏎   npm start⏎   ```⏎2. b',
      '1. a\n\n   ```sh\n   npm i\n   npm start\n   ```\n\n2. b¦',
    ],
    [
      'one in a quote, behind its marks',
      '> ```⏎> a⏎> b⏎> ```⏎> c⏎⏎d',
      '> ```\n> a\n> b\n> ```\n>\n> c\n\nd¦',
    ],
    ['an empty one', '```⏎```⏎', '```\n\n```\n\n¦'],
    ['indented code', '    a⏎    b⏎      c⏎⏎d', '    a\n    b\n      c\n\nd¦'],
    ['a line of blanks', 'a⏎    ⏎# b', 'a\n\n# b¦'],
    ['code below a quote', '> a⏎⏎    b⏎    c', '> a\n\n    b\n    c¦'],
    [
      'code that is set in, in an item',
      '- a⏎⏎  ```python⏎  if x:⏎    y()⏎  ```⏎- b',
      '- a\n\n  ```python\n  if x:\n    y()\n  ```\n\n- b¦',
    ],
    [
      'a footnote of several paragraphs',
      '[^1]: a⏎⏎    b⏎⏎    - c⏎    - d⏎⏎    ```⏎    e⏎    ```⏎⏎f',
      '[^1]: a\n\n    b\n\n    - c\n\n    - d\n\n    ```\n    e\n    ```\n\nf¦',
    ],
    ['a diagram', '```mermaid⏎pie⏎```⏎x', '```mermaid\npie\n```\n\nx¦'],
    ['a formula', '$$⏎x^2⏎$$⏎⏎Then more.', '$$\nx^2\n$$\n\nThen more.¦'],
    ['one that begins beside its mark', '$$ a = b⏎- c⏎$$⏎Then', '$$\na = b\n- c\n$$\n\nThen¦'],
    ['one with its end behind the last line', '$$⏎a⏎  b⏎c $$⏎Then', '$$\na\n  b\n  c\n$$\n\nThen¦'],
    [
      'one with a number behind it',
      '$$⏎a⏎$$ (1)⏎Then⏎$$ b⏎$$,⏎and',
      '$$\na\n$$ (1)\n\nThen\n\n$$\nb\n$$,\n\nand¦',
    ],
    ['one numbered behind its last line, in an item', '- $$⏎  a $$ {#b}⏎- c', '- $$\n  a $$ {#b}\n\n- c¦'],
    [
      'one with another in its first line',
      '$$ a = \\text{if $t$} +⏎b $$⏎c',
      '$$\na = \\text{if $t$} +\nb\n$$\n\nc¦',
    ],
    ['one with a line that could be an item', '$$⏎a⏎+ b⏎$$ (1)⏎c', '$$ a + b $$ (1)\n\nc¦'],
    [
      'an element',
      '<details>⏎<summary>Log</summary>⏎Text⏎</details>⏎⏎End',
      '<details>\n<summary>Log</summary>\nText\n</details>\n\nEnd¦',
    ],
    ['a comment', '<!--⏎a⏎⏎b⏎-->⏎# c', '<!--\na\n\nb\n-->\n\n# c¦'],
    ['one in an item', '- a⏎  <!-- b⏎  c -->⏎- d', '- a\n\n  <!-- b\n  c -->\n\n- d¦'],
    ['HTML with an end of its own', '<pre>⏎a⏎⏎b⏎</pre>⏎c', '<pre>\na\n\nb\n</pre>\n\nc¦'],
    ['elements within others', '<div>⏎<div>⏎a⏎</div>⏎</div>⏎⏎# b', '<div>\n<div>\na\n</div>\n</div>\n\n# b¦'],
    ['elements that are set in', '<ul>⏎  <li>a</li>⏎</ul>⏎⏎b', '<ul>\n  <li>a</li>\n</ul>\n\nb¦'],
    [
      'a table',
      '| a | b |⏎| --- | ---: |⏎| 1 | 2 |⏎| 3 |⏎⏎end',
      '| a   | b   |\n| --- | ---:|\n| 1   | 2   |\n| 3   |     |\n\nend¦',
    ],
    [
      'one with blanks at the ends of its lines',
      '| a | b | ⏎| - | - | ⏎| 1 | 2 | ⏎⏎end',
      '| a   | b   |\n| --- | --- |\n| 1   | 2   |\n\nend¦',
    ],
    ['an alert', '> [!TIP]⏎> a⏎> b⏎⏎c', '> [!TIP]\n> a\n>\n> b\n\nc¦'],
    ['a quote between fences', '>>>⏎a⏎>>>⏎⏎b', '>>>\na\n>>>\n\nb¦'],
    [
      'a table in an item',
      '- a⏎⏎  | b | c |⏎  |---|---|⏎  | 1 | 2 |⏎  | 3 | 4 |⏎- d',
      '- a\n\n  | b   | c   |\n  | --- | --- |\n  | 1   | 2   |\n  | 3   | 4   |\n\n- d¦',
    ],
    [
      'a table in a quote',
      '> | a | b |⏎> |---|--:|⏎> | 1 | 2 |⏎> | 3 | 4 |⏎⏎end',
      '> | a   | b   |\n> | --- | ---:|\n> | 1   | 2   |\n> | 3   | 4   |\n\nend¦',
    ],
    [
      'front matter',
      '---⏎title: My day⏎tags:⏎  - a⏎⏎# b⏎---⏎⏎Text',
      '---\ntitle: My day\ntags:\n  - a\n# b\n---\n\nText¦',
    ],
    [
      'front matter in which a key follows a list',
      '---⏎tags:⏎  - a⏎  - b⏎date: today⏎---⏎⏎Text',
      '---\ntags:\n  - a\n  - b\ndate: today\n---\n\nText¦',
    ],
    [
      'front matter in which Enter has begun the next item',
      '---⏎tags:⏎- a⏎b⏎title: c⏎---⏎Text',
      '---\ntags:\n- a\n- b\ntitle: c\n---\n\nText¦',
    ],
    [
      'front matter that is set in as far as code',
      '---⏎author:⏎    name: a⏎    mail: b⏎title: c⏎---⏎Text',
      '---\nauthor:\n    name: a\n    mail: b\ntitle: c\n---\n\nText¦',
    ],
    [
      'front matter of several levels',
      '---⏎a:⏎  b:⏎    - c⏎    - d⏎  e: f⏎---⏎Text',
      '---\na:\n  b:\n    - c\n    - d\n  e: f\n---\n\nText¦',
    ],
    [
      'two rules with a text between them',
      '---⏎title: a⏎is it⏎---⏎b',
      ' ---\n\ntitle: a\n\nis it\n\n---\n\nb¦',
    ],
  ])('%s', async (_, lines, saved) => {
    // The page starts empty, so the first line typed is also the first of the document, which
    // front matter needs.
    expect(await press(typed(lines), '¦', OPTIONS)).toBe(saved)
  })
})

// The new footnote has to stand below all that the other one holds, not just below the paragraph
// with the caret. In the second case Enter is pressed behind `a`, yet `[^2]` comes after the
// paragraph `b`, which would otherwise end up in the wrong footnote.
test.each([
  ['below the text', '[^1]: a¦', '"[^2]: b" Enter "[^3]: c"', '[^1]: a\n\n[^2]: b\n\n[^3]: c¦'],
  ['above more of its text', '[^1]: a¦\n\n    b', '"[^2]: c"', '[^1]: a\n\n    b\n\n[^2]: c¦'],
  ['below an item', '[^1]: a\n\n    - b¦', '"[^2]: c"', '[^1]: a\n\n    - b\n\n[^2]: c¦'],
  ['in a quote', '> [^1]: a¦', '"[^2]: b"', '> [^1]: a\n>\n> [^2]: b¦'],
])('a footnote typed in another one %s stands below that', async (_, before, keys, saved) => {
  expect(await press(`Enter ${keys}`, before, OPTIONS)).toBe(saved)
})

// A closing fence as the last line typed is still undecided: what happens next makes it the end or
// a line of code. With `b` behind it, it can't close anything, so three backticks around the code
// are still enough. Once Enter is taken back the line is code as it stands, and the fence around
// it grows to four backticks, as three would end at that line.
test.each([
  ['the caret leaves its block', '```⏎a⏎```', 'ArrowDown', '```\na\n```\n\n¦'],
  ['Shift+Enter leads below', '```⏎a⏎```', 'Shift+Enter "b"', '```\na\n```\n\nb¦'],
  ['more is written in that line', '```⏎a⏎```', '"b" Enter "c"', '```\na\n```b\nc¦\n```'],
  [
    'Enter is taken back: then it is code',
    '```⏎a⏎```',
    'Enter Control+z Enter "b"',
    '````\na\n```\nb¦\n````',
  ],
])('the end of a fence when %s', async (_, lines, keys, saved) => {
  // The empty paragraph below gives ArrowDown somewhere to go when it leaves the block.
  expect(await press(`${typed(lines)} ${keys}`, '¦\n\n')).toBe(saved)
})

// Shift+Enter keeps all lines in one paragraph until something in them turns out to be a block.
// The cases that stay text are near misses: `=== Linux` has words behind its signs and so
// underlines nothing, and `#412` has no blank after its `#`, while `# b` below it does and becomes
// a heading.
test.each([
  ['code', '"```js" Shift+Enter "a" Shift+Enter "```" Enter "b"', '```js\na\n```\n\nb¦'],
  ['code like a heading', '"~~~" Shift+Enter "# a" Shift+Enter "~~~" Enter "b"', '~~~\n# a\n~~~\n\nb¦'],
  ['code that goes on', '"```js" Shift+Enter "a" Enter "b"', '```js\na\nb¦\n```'],
  ['a diagram', '"```mermaid" Shift+Enter "a" Shift+Enter "```" Enter "b"', '```mermaid\na\n```\n\nb¦'],
  ['a table', '"| a |" Shift+Enter "|---|" Shift+Enter "| b |" Enter "c"', '| a   |\n| --- |\n| b   |\n\nc¦'],
  [
    'a tab of some documentation',
    '"Do:" Shift+Enter "=== Linux" Shift+Enter "---8<---"',
    'Do:\n=== Linux\n---8<---¦',
  ],
  [
    'a table without bars at its edges',
    '"a | b" Shift+Enter "-----|---" Shift+Enter "c | d" Enter "e"',
    '| a   | b   |\n| --- | --- |\n| c   | d   |\n\ne¦',
  ],
  [
    'the number of an issue',
    '"Done in" Shift+Enter "#412 and" Shift+Enter "# b"',
    'Done in\n#412 and\n\n# b¦',
  ],
])('with line breaks in place of Enter, %s is what has been typed', async (_, keys, saved) => {
  expect(await press(keys, '¦')).toBe(saved)
})

// A line counts by what it says when Enter is pressed, not by the keys that led there. A sign too
// many is typed and deleted again by Backspace, by word, by selection or after an input method.
// Below the heading, four signs remain after Backspace and one more is typed, so the underline is
// stored with five.
test.each([
  ['a fence', '"```" Enter "a" Enter "```x" Backspace Enter "b"', '```\na\n```\n\nb¦'],
  ['one in an item', '"- ```" Enter "a" Enter "````" Backspace Enter "b"', '- ```\n  a\n  ```\n\n  b¦'],
  ['a formula', '"$$" Enter "x" Enter "$$$" Backspace Enter "b"', '$$\nx\n$$\n\nb¦'],
  ['front matter', '"---" Enter "a: b" Enter "----" Backspace Enter "c"', '---\na: b\n---\n\nc¦'],
  ['a word', '"```" Enter "a" Enter "``` no" Control+Backspace Enter "b"', '```\na\n```\n\nb¦'],
  [
    'what is selected, and written elsewhere meanwhile',
    '"```" Enter "a" Enter "```no" ArrowUp "a" ArrowDown End Shift+ArrowLeft Shift+ArrowLeft Delete Enter "b"',
    '```\naa\n```\n\nb¦',
  ],
  ['of an input method', '"```" Enter "a" Enter <```の> Backspace Enter "b"', '```\na\n```\n\nb¦'],
  ['a rule with blanks', '"* * *x" Backspace Enter "b"', '* * *\n\nb¦'],
  ['one before words', '"a" Home "* * *" Enter "b"', '* * *\n\nb¦a'],
  ['one below a list of such marks', '"- a" Enter "- - -x" Backspace Enter "b"', '- a\n\n- - -\n\nb¦'],
  ['the line below a heading', '"T" Shift+Enter "====x" Backspace "=" Enter "b"', 'T\n=====\n\nb¦'],
  [
    'a quote between fences',
    '">>>x" Backspace Enter "a" Enter ">>>>" Backspace Enter "b"',
    '>>>\na\n>>>\n\nb¦',
  ],
])('a line is what it says when what was too much has been taken back: %s', async (_, keys, saved) => {
  expect(await press(keys, '¦', OPTIONS)).toBe(saved)
})

// The counterpart to the table above: here the line came with the document instead of being typed.
// Deleting the `x` leaves three backticks, which stay code, and the fence around them grows to
// four so that they don't end it.
test('a line of code that was read stays one, whatever is deleted in it', async () => {
  expect(await press('Backspace Enter "b"', '```\na\n```x¦\n```')).toBe('````\na\n```\nb¦\n````')
})

// Enter splits `two three` at the caret, and the new block begins before ` three`, which keeps its
// leading blank. That rest must neither become code, a cell or part of a formula, nor get lost.
// Where the last line typed is ordinary text or an item, the rest follows directly behind it, as
// in `- c¦ three`; `-5` has no blank after its sign and is no item.
test.each([
  ['a fence', '"```sh" Enter "make" Enter "```" Enter', '```sh\nmake\n```\n\n¦ three'],
  ['a formula', '"$$" Enter "x" Enter "$$" Enter "and"', '$$\nx\n$$\n\nand¦ three'],
  ['one beside its mark', '"$$ x" Enter "$$" Enter "and"', '$$\nx\n$$\n\nand¦ three'],
  [
    'a table',
    '"| a |  |" Enter "| 1 |  |" Enter "| 2 |  |" Enter Enter',
    '| a   |     |\n| --- | --- |\n| 1   |     |\n| 2   |     |\n\n¦ three',
  ],
  ['a list', '"- a" Enter Enter "b" Enter', '- a\n\nb\n\n¦ three'],
  ['a quote', '"> a" Enter Enter', '> a\n\n¦ three'],
  ['indented code', '"    a" Enter "    b" Enter Enter', '    a\n    b\n\n¦ three'],
  [
    'code in an item',
    '"- a" Enter "  ```" Enter "  b" Enter "  ```" Enter "- c"',
    '- a\n\n  ```\n  b\n  ```\n\n- c¦ three',
  ],
  ['an item', '"- a" Enter "- b"', '- a\n\n- b¦ three'],
  ['a figure', '"-5"', '-5¦ three'],
])('%s begun in the middle of a text leaves the rest below', async (_, keys, saved) => {
  expect(await press(`Enter ${keys}`, 'two¦ three')).toBe(`two\n\n${saved}`)
})

// Shift+Enter alone would keep both lines in one paragraph. The block found in the second one
// splits it, hence the empty line behind `text`.
test.each([
  ['a fence', '```⏎a⏎```⏎b', '```\na\n```\n\nb¦'],
  ['a table', '| a | b |⏎| - | - |⏎| 1 | 2 |⏎⏎b', '| a   | b   |\n| --- | --- |\n| 1   | 2   |\n\nb¦'],
])('%s begun below a line break stands below the text', async (_, lines, saved) => {
  expect(await press(`"text" Shift+Enter ${typed(lines)}`, '¦')).toBe(`text\n\n${saved}`)
})

// The last line typed is `b ` with a blank at its end, so that it can be told from the text that
// was there before. In the second case `two` stays the next line of that same paragraph, not a
// paragraph of its own.
test.each([
  ['before a text', '¦one two', '', '```\na\n```\n\nb ¦one two'],
  ['between two lines', 'one¦\ntwo', 'Shift+Enter', 'one\n\n```\na\n```\n\nb ¦\ntwo'],
])('a fence begun %s leaves that below, and what is typed there as well', async (_, before, keys, saved) => {
  expect(await press(`${keys} ${typed('```⏎a⏎```⏎b ')}`, before)).toBe(saved)
})

test.each(['# ¦Title', '¦Title\n===', '- ¦one\n- two', '¦one\ntwo'])(
  'front matter typed above %j leaves that as it was',
  async (text) => {
    const keys = typed('---⏎title: Intro⏎---⏎')
    // In the case of the heading the caret ends up before its mark, so the expected text has `¦#
    // Title`. The replacement finds nothing in the other cases and leaves them as they are.
    expect(await press(`Control+Home ${keys}`, text)).toBe(
      `---\ntitle: Intro\n---\n\n${text.replace('# ¦', '¦# ')}`,
    )
  },
)

test('a fence begun at the end of a wrapped line leaves the next one below', async () => {
  const keys = 'Enter "```" Enter "a" Enter "```" Enter ArrowDown'
  // Only the place of `three` counts here: directly below the closing fence, still set in by the
  // two blanks of its item.
  expect(await press(keys, '- two¦\n  three')).toContain('```\n  ¦three')
})

// A whole row typed into one cell is spread over the cells when it is left. It needs as many cells
// as the table has columns: `|x|` has one for two columns and stays text with its bars escaped.
// After Control+z the same text is kept as text, too, and a second Enter doesn't spread it again;
// only typing a row anew does.
test.each([
  ['with marks that are left open', '"| **a | __b |" Enter', '| **a | __b |\n\n¦'],
  ['left without Enter', '"|1|2|" ArrowDown', '| 1   | 2   |\n\n¦'],
  ['taken back', '"|1|2|" Enter Control+z Enter', '| \\|1\\|2\\| |     |\n\n¦'],
  ['only a part of one', '"|x|" Enter', '| \\|x\\| |     |\n\n¦'],
  ['typed anew', '"|1|2|" Enter Control+z Control+a Delete "|3|4|" Enter', '| 3   | 4   |\n\n¦'],
])('a row that is %s', async (_, keys, row) => {
  const saved = await press(keys, '| a | b |\n| - | - |\n| ¦ |   |')
  // Drops the header and the line of dashes, which leaves the row under test and what follows the
  // table.
  expect(saved.split('\n').slice(2).join('\n')).toBe(row)
})

// `| x |` would fill the single column of this table, but nobody has typed it here, so Enter must
// not take its bars away.
test('a text with bars that was in its table before stays what it is', async () => {
  expect(await press('Enter', '| a |\n| - |\n| \\| x \\|¦ |')).toBe(
    '| a       |\n| ------- |\n| \\| x \\| |\n\n¦',
  )
})

test('code in an item keeps the blanks that a Tab gives it, and those of which the margin was taken back', async () => {
  // Six blanks are the two of the item's margin and the four that Tab gave to the code; Enter
  // takes those four over for `y`.
  expect(await press('"- a" Enter "- ```" Enter Tab "x" Enter "y"', '¦')).toBe(
    '- a\n\n- ```\n      x\n      y¦\n  ```',
  )
  // Control+z gives back the two blanks that were taken as a margin, so they are code now: `x` is
  // stored behind 2 + 2 = 4. From then on typed blanks count as code in this block, so `y` has the
  // two that Enter took over and two more, 6 in the file.
  expect(await press('"- ```" Enter "  x" Control+z Enter "  y"', '¦')).toBe('- ```\n    x\n      y¦\n  ```')
})

test('the end of a block is not stored twice while the caret is behind it', async () => {
  const page = new TestPage('¦')
  try {
    await page.press(typed('```⏎a⏎```'))
    expect(page.kivo.getMarkdown()).toBe('```\na\n```\n')
    // The closing line is still waiting for its Enter here. Clearing up what is unused must spare
    // it, or the Enter below would add a line to the code instead of ending it.
    page.kivo.editor.closers.dropUnused()
    await page.press('Enter "b"')
    expect(page.kivo.getMarkdown()).toBe('```\na\n```\n\nb\n')
  } finally {
    // Closes the page even when an expectation throws, so that it doesn't linger into the next
    // test.
    page.close()
  }
})

// Reading the document while the caret is still in a line must already give what leaving that line
// will make of it; otherwise moving the caret alone would change a saved file. Comments that have
// lost their end are stored as `\<!-- a --`, since an open comment would swallow everything below
// it, `end` included.
test.each([
  ['a line that has become an item', '"x- gerne" Shift+Enter "Ende" ArrowUp Home Delete', '- gerne\n  Ende'],
  ['a heading before which a sign was deleted', '"+## a" Home Delete', '## a'],
  ['one between two lines', '"a" Shift+Enter "+## b" Shift+Enter "c" ArrowUp Home Delete', 'a\n\n## b\n\nc'],
  ['a rule', '"zu ---" Home Delete Delete Delete', '---'],
  ['a quote', '"+> a" Home Delete', '> a'],
  ['a task', '"+- [ ] a" Home Delete', '- [ ] a'],
  ['an item below others', '"- a" Enter "b" Enter Enter "+- c" Home Delete', '- a\n\n- b\n\n- c'],
  [
    'a row of a table',
    '"| a | b |" Enter "| - | - |" Enter "| 1 | 2 |" Enter "| 3 | 4 |"',
    '| a   | b   |\n| --- | --- |\n| 1   | 2   |\n| 3   | 4   |',
  ],
  [
    'its first row',
    '"| a | b |" Enter "| - | - |" Enter "| 1 | 2 |"',
    '| a   | b   |\n| --- | --- |\n| 1   | 2   |',
  ],
  ['HTML below a text', '"a" Shift+Enter "<div>" Shift+Enter "b"', 'a\n\n<div>\nb'],
  ['code with line breaks', '"```js" Shift+Enter "a" Shift+Enter "```"', '```js\na\n```'],
  [
    'a table with line breaks, below a text',
    '"a" Shift+Enter "| b |" Shift+Enter "|---|" Shift+Enter "| c |"',
    'a\n\n| b   |\n| --- |\n| c   |',
  ],
  ['a rule between two lines', '"a" Shift+Enter "***" Shift+Enter "b"', 'a\n\n***\n\nb'],
  ['HTML with an empty line', '"<div>" Enter "a" Enter Enter "# b"', '<div>\na\n\n# b\n\n</div>'],
  ['a comment without its end', '"<!-- a -->" Enter ArrowUp End Backspace', '\\<!-- a --'],
  [
    'one from which a selection leads',
    '"<!-- a -->" Enter ArrowUp End Backspace Shift+ArrowDown',
    '\\<!-- a --',
  ],
])('leaving %s does not change what has been saved', async (_, keys, saved) => {
  // The paragraph `end` gives the caret a place outside of what was typed, and shows whether the
  // text below survives.
  const page = new TestPage('¦\n\nend')
  try {
    await page.press(keys)
    expect(page.kivo.getMarkdown()).toBe(`${saved}\n\nend\n`)
    await page.press('Control+End')
    expect(page.kivo.getMarkdown()).toBe(`${saved}\n\nend\n`)
  } finally {
    page.close()
  }
})

// The backslash exists only in the stored text, never in the line shown. If saving wrote it into
// the line, typing `>` again would leave an escaped text instead of the comment.
test('whoever mends the end of a comment finds it as it was, also after a save', async () => {
  const page = new TestPage('<!-- a -->¦\n\n# b')
  try {
    await page.press('Backspace')
    expect(page.kivo.getMarkdown()).toBe('\\<!-- a --\n\n# b\n')
    expect(page.shown).toBe('<!-- a --¦\n\n# b')
    await page.press('">" Control+End')
    expect(page.kivo.getMarkdown()).toBe('<!-- a -->\n\n# b\n')
  } finally {
    page.close()
  }
})
