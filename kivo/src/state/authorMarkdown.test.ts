/*
 * Checks how an edit of a document's block state shows in its Markdown source: lines the edit does
 * not concern keep their markers, indentation, blank lines and padding. A case opens a source as a
 * `JSONState`, applies `ot-json1` operations to it and compares the source that comes out with an
 * exact string. Operations are built by hand from block paths, or by `buildReplaceOp` from a
 * target state or text. A path counts blocks in the state that earlier operations have left, so
 * the order of operations matters. Documents are opened anew in each case, and what the cases
 * share is the small builders and `options`.
 */
import { type Doc, editOp, insertOp, type JSONOp, removeOp, replaceOp } from 'ot-json1'
import { describe, expect, test } from 'vitest'
import { KIVO_DEFAULT_OPTIONS } from '../config/options'
import type { Path } from '../engine'
import { JSONState } from './jsonState'
import { invertOn } from './operations'

/**
 * A copy that the documents opened by `open` share. The case that changes a setting while its
 * document is open therefore makes a copy of its own instead of writing to this one.
 */
const options = { ...KIVO_DEFAULT_OPTIONS }
const open = (markdown: string) => new JSONState({ options }, markdown)
/**
 * Inserts `text` after `offset` characters of the text of the block at `path`. At offset 0 the
 * skip is left out altogether, because a skip in a `text-unicode` operation has to be greater than
 * zero.
 */
const type = (path: Path, offset: number, text: string): JSONOp =>
  editOp([...path, 'text'], 'text-unicode', offset ? [offset, text] : [text])
/**
 * An item with a single paragraph. It carries no numbers or columns, so the marker, number and
 * indentation in an expected source have to come from the list it is put into.
 */
const item = (text: string): Doc => ({ name: 'list-item', children: [{ name: 'paragraph', text }] })
const listOf = (text: string): Doc => ({
  name: 'bullet-list',
  meta: { marker: '-', loose: false },
  children: [item(text)],
})
/**
 * Has no `meta`; whoever inserts it has to add `checked`.
 */
const taskItem = { name: 'task-list-item', children: [{ name: 'paragraph', text: 'fresh' }] }
/**
 * One cell for each text, without alignment. A table's first row is its header, and the dashes
 * below the header are not a row of the state.
 */
const row = (...texts: string[]): Doc => ({
  name: 'table.row',
  children: texts.map((text) => ({ name: 'table.cell', meta: { align: 'none' }, text })),
})
/**
 * Path of the first block in an item of the document's first block, one index for each level:
 * `itemText(1)` gives `[0, 'children', 1, 'children', 0]`. As table rows and cells nest in the
 * same way, it also finds the first cell of row 1. For a list that is not the first block, callers
 * swap the leading 0 with `slice(1)`.
 */
const itemText = (...items: number[]): Path => [
  0,
  ...items.flatMap((item) => ['children', item]),
  'children',
  0,
]

// Each source here has some spelling that a plain rewrite from the state could lose: odd
// indentation, a fence without an end, blanks behind a row, or dashes in place of pipes. None of
// it is touched by the edit, so it has to come back character for character.
test.each([
  ['a short code', '{{< img\n  src="sea.jpg"\n>}}'],
  ['code between tags', '{% highlight python %}\n   def f():\n     pass\n\n   f()\n{% endhighlight %}'],
  ['a definition', 'Term\n:   one\n    two\n\n    three'],
  ['formulas with names', '$$\ny = a\n$$ {#eq-one}\n\ntext\n\n$$\ny = b\n$$ {#eq-two}'],
  ['attributes below a list and a quote', '* a\n{:toc}\n\n> b\n{: .note}'],
  ['a container', '::: tip\n- a\n:::'],
  ['a table of dashes', '  One   Two\n-----   ---\n    1     2'],
  ['a list by four columns', '-   a\n    -   b\n\n        c'],
  ['a wide table and trailing blanks', '|a|b|\n|-|:-:|\n|1|2|  \n\n\n***'],
  ['an open fence at the end', '~~~ js\nlet a'],
])('a word typed above leaves %s as it is', (_, markdown) => {
  const document = open(`above\n\n${markdown}`)
  // `above` has five characters, so offset 5 is its end and the paragraph becomes `above it`.
  document.apply(type([0], 5, ' it'))
  expect(document.getSource()).toBe(`above it\n\n${markdown}`)
})

test('a text whose lines end in returns alone gets one kind of line end when it is edited', () => {
  const document = open('# a\r\r- b\r- c\r')
  // The text of a heading includes its marks: in `# a` offset 3 lies behind the `a`. The edit
  // concerns the heading alone, yet the returns between and behind the list items become newlines
  // too, so the source does not end up with two kinds of line end.
  document.apply(type([0], 3, 'x'))
  expect(document.getSource()).toBe('# ax\n\n- b\n- c\n')
})

// The new definitions have to follow the spacing of those around them, so each set is tried both
// with and without blank lines and at each place from before the first to behind the last.
test.each([
  ['link definitions', '[a]: 1\n[b]: 2\n[c]: 3\n', ['[x]: 4', '[y]: 5']],
  ['footnotes', '[^a]: 1\n[^b]: 2\n[^c]: 3\n', ['[^x]: 4', '[^y]: 5']],
])('%s that come among others are set off as those are', (_, row, added) => {
  // The second variant puts a blank line between definitions. The newline at the very end is not
  // followed by `[` and stays single.
  for (const markdown of [row, row.replaceAll('\n[', '\n\n[')])
    for (const place of [0, 1, 2, 3]) {
      const document = new JSONState({ options: { ...options, footnote: true } }, `text\n\n${markdown}`)
      // Parses one definition by itself to get its blocks, with footnotes turned on as in the
      // document, so that both read `[^x]: 4` in the same way.
      const read = (line: string) =>
        new JSONState({ options: { ...options, footnote: true } }, line).getState()
      // Block 0 is the paragraph `text`, so place 0 among the definitions is index 1 of the
      // document. `toSpliced` returns a new array and leaves the state that was read as it is.
      const records = document.getState().toSpliced(place + 1, 0, ...added.flatMap(read))
      document.apply(document.buildReplaceOp(records))
      // The loop passes `row` itself as its first variant, so comparing the strings is enough to
      // tell which spacing is expected.
      const separator = markdown === row ? '\n' : '\n\n'
      const lines = row
        .trimEnd()
        .split('\n')
        .toSpliced(place, 0, ...added)
      expect(document.getSource()).toBe(`text\n\n${lines.join(separator)}\n`)
    }
})

test('a link definition that is moved changes no other line', () => {
  const document = open('text\n\n[a]: 1\n[b]: 2\n[c]: 3\n')
  // The state is `text`, `[a]`, `[b]`, `[c]`, so the third entry is `[b]`. It is removed from
  // index 2 and put in at index 1, right above `[a]`. The blank line has to stay below `text` and
  // not travel with either definition.
  const [, , moved] = document.getState()
  document.apply(removeOp([2], true))
  document.apply(insertOp([1], moved as unknown as Doc))
  expect(document.getSource()).toBe('text\n\n[b]: 2\n[a]: 1\n[c]: 3\n')
})

test('a new list is set in like those near it', () => {
  const document = open('- a\n    - b\n\ntext')
  // The new list says nothing about columns. Its nested `d` is expected at four columns because
  // `b` in the first list stands there, although a paragraph lies between the two lists.
  const outer = { name: 'list-item', children: [{ name: 'paragraph', text: 'c' }, listOf('d')] }
  document.apply(
    insertOp([2], { name: 'bullet-list', meta: { marker: '-', loose: false }, children: [outer] }),
  )
  expect(document.getSource()).toBe('- a\n    - b\n\ntext\n\n- c\n    - d')
})

test('blank lines at the end of a document stay there alone', () => {
  const document = open('a\n\n\n')
  // The block goes in behind the last one. One blank line parts `a` from `b`, and the two blank
  // lines that ended the document now follow `b`.
  document.apply(insertOp([1], { name: 'paragraph', text: 'b' }))
  expect(document.getSource()).toBe('a\n\nb\n\n\n')
})

// Each row holds a title, a source, and a fragment of it with its replacement. The replaced source
// is at once the target of the edit and the exact result expected: in the second row `d` moves
// below `c` and has to land at four columns, where `b` already stands below `a`.
test.each([
  ['an item becomes text of the one above', '* a\n* b\n\n    * c\n* d', '* c\n* d', '* c\n\n    d'],
  ['an item goes below the one above', '- a\n    - b\n- c\n- d', '- c\n- d', '- c\n    - d'],
  [
    'a numbered item with bullets goes below the one above',
    '1.  a\n2.  b\n    - c\n    - d\n3.  e',
    '2.  b\n    - c\n    - d\n3.',
    '    1.  b\n        - c\n        - d\n2.',
  ],
  [
    'an item gets a list below code that is set in further',
    '- a\n\n  ```\n  b\n\n    c\n  ```\n\n- d',
    '- d',
    '- d\n\n  - e',
  ],
  [
    'it gets one below indented code of that kind',
    '- a\n\n      b\n\n        c\n\n- d',
    '- d',
    '- d\n\n  - e',
  ],
  [
    'an item whose texts stand further out than its lists gets another text',
    '1. a\n\n   b\n\n2. c\n    - d',
    'b',
    'b\n\n   e',
  ],
  [
    'an item begins with its code',
    '- a\n\n    ```\n    b\n    ```\n- c\n\n    d',
    'a\n\n    ```\n    b\n    ```',
    '```\n  b\n  ```',
  ],
])('a list stays indented as its author does when %s', (_, markdown, before, after) => {
  // A string pattern replaces its first match only, so the fragments are long enough to make that
  // match the intended one.
  const edited = markdown.replace(before, after)
  // Both sources are parsed and just their first block is used; the cases here are single lists.
  const [old, now] = [markdown, edited].map((text) => open(text).getState()[0])
  // Narrows the types for the lines below, and stops a case whose source does not begin with a
  // block that has children.
  if (!old || !now || !('children' in old) || !('children' in now)) throw new Error('These are lists')
  const document = open(markdown)
  // Swaps the whole array of items in one operation, so the operation itself does not tell which
  // items are unchanged. The source can only come out right if old and new items are matched by
  // what they hold.
  document.apply(replaceOp([0, 'children'], old.children as unknown as Doc, now.children as unknown as Doc))
  expect(document.getSource()).toBe(edited)
})

// The edited source is parsed and its state becomes the target, so a row describes a change just
// as somebody would type it. In the table with the right-aligned column, 20 becomes 200 by using
// up one blank of its padding, and the added 100 is padded to the same width of five; no other row
// moves.
test.each([
  ['a cell is edited in a table beside a marker', '- | a | b |\n  |--|--|\n  | 1 | 2 |', '| 2 |', '| 2345 |'],
  [
    'a number grows at the right of its column, and another comes below',
    '| a   |     b |\n| --- | ----: |\n| c   |    20 |\n| d   |     7 |',
    '   20 |\n| d   |     7 |',
    '  200 |\n| d   |     7 |\n| e   |   100 |',
  ],
  ['a row is moved', '|a|b|\n|-|-|\n|one| 1|\n|two |2|', '|one| 1|\n|two |2|', '|two |2|\n|one| 1|'],
  ['a column is added', '- a\n\t- b\n- |c|d|\n  |-|:-:|', '|c|d|\n  |-|:-:|', '|c|x|d|\n  |-|---|:-:|'],
  [
    'a column is aligned beside one that grows',
    '| a | b |\n| ----- | --- |\n| c | d |',
    '-- | --- |\n| c | d |',
    '--: | --- |\n| c | longer |',
  ],
  [
    'one is added there',
    '| a | b |\n| --- | :-: |\n| c | d |',
    '| b |\n| --- | :-: |\n| c | d |',
    '| e | b |\n| --- | --- | :-: |\n| c | f | longer |',
  ],
  ['a text joins one that is indented more', ' - ab\n   cd\n- ef\n  gh', 'd\n- ef\n ', 'f\n  '],
  ['an item joins one above a large X', '* [ ] a\n* [x] b\n\t* [x] c\n- [X] d\n```', '\n* [x] b', 'b'],
  ['a quote in an item gets two texts', '  - a\n  - b', 'a', 'a\n    > c\n    >\n    > d'],
  ['a quote stands below a list in an item', '3. a\n\t* b', 'b', 'b\n\n\t\t1. c\n\n\t\t> d'],
  ['an item leaves one of a list with tabs', '- a\n\t- b\n\t\t- c\n\t- d', '\t- b\n\t\t- c', '- b\n\t- c'],
  ['an item goes below another one there', '- a\n\t- b\n\t- c', '\t- c', '\t\t- c'],
  [
    'an item gets a list above a text that goes on further out',
    '  - abc\n   - d\ne',
    'abc',
    'a\n    - [x] bc',
  ],
  ['numbers that are alike become dashes', '1. a\n1. b', '1. a\n1. b', '- a\n- b'],
  ['a numbered item gets a list', '1. a\n1. b', 'a', 'a\n   - c'],
  ['the last quote is emptied', '  - a\n> b', ' b', ''],
  ['a quote ends in an empty line', '> a\n>', 'a', 'ax'],
  ['code without an end is moved', '# a\n``` ts\nb', '# a\n``` ts\nb', '``` ts\nb\n```\n\n# a'],
])('all other lines stay as they were written when %s', (_, markdown, before, after) => {
  const edited = markdown.replace(before, after)
  const document = open(markdown)
  // `buildReplaceOp` is given the target state only. The spelling in `edited` is not handed over,
  // so the match below has to come from how the old source was written.
  document.apply(document.buildReplaceOp(open(edited).getState()))
  expect(document.getSource()).toBe(edited)
})

// Here the operations are written by hand, which fixes exactly which blocks count as edited. Where
// a row composes operations, the later one addresses the state the earlier one leaves: a word is
// typed at item 0 first, and an item inserted at index 0 afterwards pushes it to index 1.
describe('of an edited block, only the lines of the edit change:', () => {
  // The columns are title, source, operation, fragment and replacement. Numbers may widen or
  // narrow an item: removing the first of `8.`, `9.`, `10.` turns `10. c` into `9. c`, so the text
  // below it moves from four columns to three. Lists that do not count up keep their numbers: with
  // a new item after `2.` in `2.`, `5.`, `9.`, the new one becomes `3.` and the others stay. Two
  // empty strings mean that the source must not change at all.
  test.each<[string, string, JSONOp, string, string]>([
    ['a word in an item', '*   a\n    *   b\n*   c', type(itemText(1), 1, 'x'), '*   c', '*   cx'],
    [
      'a text of two lines in the eleventh of items that are numbered alike',
      `${'1. a\n\n'.repeat(9)}1. b\n# c`,
      insertOp([0, 'children', 10], item('x\ny')),
      'b\n',
      'b\n\n1. x\n   y\n',
    ],
    [
      'an eleventh of such items, below a text that goes on without a margin',
      `${'1. a\n'.repeat(9)}1. b\nc\n`,
      insertOp([0, 'children', 10], item('x\ny')),
      'c\n',
      'c\n1. x\n   y\n',
    ],
    [
      'an item above one that gets a wider number',
      '> 9. a\n> b\n>\n>    - c\n> d\n',
      insertOp([0, 'children', 0, 'children', 0], item('new')),
      '> 9. a\n> b\n>\n>    - c',
      '> 9. new\n>\n> 10. a\n> b\n>\n>     - c',
    ],
    [
      'an item above one that gets a narrower number',
      '8. a\n9. b\n10. c\n\n    d\n',
      removeOp([0, 'children', 0], true),
      '8. a\n9. b\n10. c\n\n    d',
      '8. b\n9. c\n\n   d',
    ],
    [
      'an empty line between two items, which no file holds',
      '- a\n    - b\n    - c\n- d\n    - e',
      replaceOp([0, 'children', 0], true, {
        name: 'list-item',
        children: [
          { name: 'paragraph', text: 'a' },
          listOf('b'),
          { name: 'paragraph', text: '' },
          listOf('c'),
        ],
      }),
      '',
      '',
    ],
    [
      'a blank behind the language of code',
      '1. a\n\n    ```sh\n    b\n    ```\n\n2. c\n\n    - d',
      replaceOp([0, 'children', 0, 'children', 1, 'meta', 'lang'], 'sh', 'sh '),
      'sh',
      'sh ',
    ],
    [
      'the text of an item that holds others',
      '- a\n    - b\n- c\n    - d\n    - e\n- f\n    - g',
      replaceOp([...itemText(1), 'text'], 'c', ''),
      '- c\n    - d\n    - e',
      '- - d\n  - e',
    ],
    [
      'a word above an item that is set in less',
      '- a\n    - b\n- c\n  - d',
      type(itemText(1), 1, 'x'),
      'c',
      'cx',
    ],
    ['a text below its marker', '-\n  a\n- b', type(itemText(0), 1, 'x'), 'a', 'ax'],
    [
      'an item above a marker on a line of its own',
      '1. a\n2.\n   b',
      removeOp([0, 'children', 0], true),
      '1. a\n2.',
      '1.',
    ],
    ['a line below the mark of a formula that never ends', '$$\na\nb', type([0], 4, 'x'), 'a', 'ax'],
    ['a cell', '|a|b|\n|-|-|\n|1|2|', type([0, 'children', 1, 'children', 0], 1, '34'), '|1|', '|134|'],
    ['a word in a cell', '|a|b|\n|-|-|\n|1||', type(itemText(1), 1, ' more'), '|1|', '|1 more|'],
    [
      'an empty cell',
      '|a|b|\n|-|-|\n|1||',
      type([0, 'children', 1, 'children', 1], 0, 'two words'),
      '||',
      '|two words|',
    ],
    [
      'a cell below colons',
      '|a|b|\n|-|-|\n|:|\n|fog|2|',
      type([0, 'children', 2, 'children', 0], 3, ' text'),
      'fog',
      'fog text',
    ],
    ['a padded cell', '| a    |\n|------|\n| b    |', type(itemText(1), 1, 'cd'), '| b    |', '| bcd  |'],
    [
      'a task',
      '-   [ ] a\n-   [ ] b',
      replaceOp([0, 'children', 1, 'meta', 'checked'], false, true),
      '[ ] b',
      '[x] b',
    ],
    [
      'a new item',
      '-   a\n    -   b\n',
      insertOp([0, 'children', 0, 'children', 1, 'children', 1], item('c')),
      '    -   b\n',
      '    -   b\n    -   c\n',
    ],
    [
      'a new item where lists are set in further than texts',
      '- a\n  text\n\t- b\n\t  text\n\t\t- c\n',
      insertOp([0, 'children', 0, 'children', 1, 'children', 0, 'children', 1, 'children', 0], item('new')),
      '\t\t- c\n',
      '\t\t- new\n\t\t- c\n',
    ],
    [
      'a new item above one that no blank line sets off',
      '- a\n    - b\n- c\n\n    text\n\n- d',
      insertOp([0, 'children', 0, 'children', 1, 'children', 1], item('new')),
      '    - b\n',
      '    - b\n    - new\n',
    ],
    [
      'an item below a new one',
      '-   a\n    -   b\n\n        c\n\n-   d\n',
      JSONState.compose(type(itemText(0), 1, 'x'), insertOp([0, 'children', 0], item('new'))),
      '-   a\n',
      '-   new\n\n-   ax\n',
    ],
    [
      'a task below a new one',
      '- [ ] a\n- [x] done\n\n  b',
      JSONState.compose(
        type(itemText(1), 4, 'x'),
        insertOp([0, 'children', 1], { ...taskItem, meta: { checked: false } }),
      ),
      '- [x] done',
      '- [ ] fresh\n- [x] donex',
    ],
    [
      'a new item in a list with a blank line only in an item',
      '- a\n- b\n\n  - c\n',
      insertOp([0, 'children', 1], item('new')),
      '- b',
      '- new\n- b',
    ],
    ['the first word in an item', '*   a\n*\n', type(itemText(1), 0, 'x'), '*\n', '*   x\n'],
    [
      'a text in an item that a tab sets off',
      '-\ta\n',
      insertOp([0, 'children', 0, 'children', 1], { name: 'paragraph', text: 'new' }),
      'a\n',
      'a\n\n\tnew\n',
    ],
    [
      'an item where all have the same number',
      '1. a\n1. b\n',
      insertOp([0, 'children', 1], item('c')),
      '1. a\n',
      '1. a\n1. c\n',
    ],
    [
      'an item among those that are counted with a zero',
      '08. a\n09. b\n10. c\n',
      insertOp([0, 'children', 1], item('d')),
      '09. b\n10. c\n',
      '09. d\n10. b\n11. c\n',
    ],
    [
      'an item among days, which do not count on',
      '2. a\n5. b\n9. c\n',
      insertOp([0, 'children', 1], item('d')),
      '5. b\n',
      '3. d\n5. b\n',
    ],
    [
      'a new row',
      '|a|b|\n|-|-|\n|1|2|\n',
      insertOp([0, 'children', 1], row('x', 'y')),
      '|-|-|\n',
      '|-|-|\n|x|y|\n',
    ],
    [
      'a new row in a padded table',
      '| ab  | c  |\n| --- | -- |\n| d   | ef |\n',
      insertOp([0, 'children', 2], row('x', 'y')),
      'ef |\n',
      'ef |\n| x   | y  |\n',
    ],
    [
      'one in a table without padding, below an empty cell',
      '| a | b | c |\n|---|---|---|\n| long |  | text |\n',
      insertOp([0, 'children', 2], row('x', 'y', 'z')),
      'text |\n',
      'text |\n| x | y | z |\n',
    ],
    [
      'a cell and a new row where no pipes stand at the ends',
      'a | b\n--|--\nc | d\n',
      JSONState.compose(
        type([0, 'children', 1, 'children', 1], 1, ' more'),
        insertOp([0, 'children', 2], row('x', 'y')),
      ),
      'c | d\n',
      'c | d more\nx | y\n',
    ],
    [
      'a first cell that is emptied where no pipes stand at the ends',
      'a | b\n--|--\nc | d\ne | f\n',
      editOp([0, 'children', 1, 'children', 0, 'text'], 'text-unicode', [{ d: 'c' }]),
      'c | d\n',
      '&nbsp; | d\n',
    ],
    [
      'a word in such a cell',
      'a | b\n--|--\n&nbsp; | d\n',
      type([0, 'children', 1, 'children', 0], 0, 'c'),
      '&nbsp;',
      'c',
    ],
    [
      'a new table of one column',
      '-   a\n',
      insertOp([0, 'children', 1], {
        name: 'list-item',
        children: [{ name: 'table', children: [row('b'), row('c')] }],
      }),
      'a\n',
      'a\n-   | b   |\n    | --- |\n    | c   |\n',
    ],
    [
      'a new column in a padded table',
      '| ab  | c   |\n| --- | --- |\n| d   | ef  |',
      [0, 1]
        .map((row) =>
          insertOp([0, 'children', row, 'children', 1], {
            name: 'table.cell',
            meta: { align: 'none' },
            text: 'new',
          }),
        )
        .reduce((one, other) => JSONState.compose(one, other)),
      '| ab  | c   |\n| --- | --- |\n| d   | ef  |',
      '| ab  | new | c   |\n| --- | --- | --- |\n| d   | new | ef  |',
    ],
    ['the second line of a text', '   a\nb  \nc', type([0], 3, 'x'), 'b', 'bx'],
    ['a blank line in code', 'a\n***\n    b\n    c', type([2], 1, '\n'), '    b\n', '    b\n\n'],
    [
      'a new level in a long list',
      `- a\n\n    b\n\n${'- c\n'.repeat(200)}`,
      insertOp([0, 'children', 31, 'children', 1], {
        name: 'bullet-list',
        meta: { marker: '-', loose: true },
        children: [item('d')],
      }),
      '- c\n'.repeat(32),
      `${'- c\n'.repeat(31)}\n    - d\n\n- c\n`,
    ],
    ['a text between two boxes', 'a\n\n    b\n\nc\n\n    d\n', removeOp([2], true), 'c\n\n', ''],
    [
      'a text that is divided above a line further in',
      'a\n   b\n   c\nd',
      JSONState.compose(
        editOp([0, 'text'], 'text-unicode', [1, { d: '\n   b\n   c\nd' }]),
        insertOp([1], { name: 'paragraph', text: '\n   b\n   c\nd' }),
      ),
      'a\n',
      'a\n\n',
    ],
    ['none for one at its end', '=== "a"\n\n    b\n\n=== "c"', type([1], 1, '\n'), '', ''],
    [
      'blanks before code that is set in further than the text of its item',
      '1. a\n\n    ```\n    b\n    ```\n2. c\n',
      type([0, 'children', 0, 'children', 1], 0, '  '),
      '    b',
      '      b',
    ],
    [
      'a line of blanks in such code',
      '- a\n- b\n\n   ```\n   c\n   ```\n- d\n',
      type([0, 'children', 1, 'children', 1], 1, '\n  '),
      'c\n',
      'c\n     \n',
    ],
    [
      'lines like those of a list in such code',
      '-   a\n\n     ```\n     b:\n     ```\n-   c\n',
      type([0, 'children', 0, 'children', 1], 2, '\n- d\n  - e'),
      'b:\n',
      'b:\n     - d\n       - e\n',
    ],
    [
      'a line like an item in indented code',
      '  1. a\n\n         b\n  2. c\n',
      type([0, 'children', 0, 'children', 1], 1, '\n- d'),
      'b\n',
      'b\n         - d\n',
    ],
    [
      'a text that makes a list loose',
      '- a\n  - b\n- c\n- d\n',
      JSONState.compose(
        insertOp([0, 'children', 0, 'children', 1], { name: 'paragraph', text: 'x' }),
        replaceOp([0, 'meta', 'loose'], false, true),
      ),
      'a\n',
      'a\n\n  x\n',
    ],
    [
      'a new item below such a text',
      '*   a\n*   b\n*   c\n',
      [
        insertOp([0, 'children', 0, 'children', 1], { name: 'paragraph', text: 'x' }),
        insertOp([0, 'children', 2], item('new')),
        replaceOp([0, 'meta', 'loose'], false, true),
      ].reduce(JSONState.compose),
      'a\n*   b\n',
      'a\n\n    x\n\n*   b\n*   new\n',
    ],
    [
      'items around the only one, above it one with such a text',
      '- a',
      [
        insertOp([0, 'children', 0], item('new')),
        insertOp([0, 'children', 0, 'children', 1], { name: 'paragraph', text: 'x' }),
        insertOp([0, 'children', 2], item('last')),
        replaceOp([0, 'meta', 'loose'], false, true),
      ].reduce(JSONState.compose),
      '- a',
      '- new\n\n  x\n\n- a\n\n- last',
    ],
    [
      'the space between items that are set apart',
      '- a\n- b\n- c',
      replaceOp([0, 'meta', 'loose'], false, true),
      'a\n- b\n',
      'a\n\n- b\n\n',
    ],
    [
      'a new text above several blank lines',
      'a\n\n\n# b\n',
      insertOp([1], { name: 'paragraph', text: 'x' }),
      'a\n',
      'a\n\nx\n',
    ],
    [
      'a text above several blank lines that is divided',
      'ab\n\n\n# c\n',
      JSONState.compose(
        editOp([0, 'text'], 'text-unicode', [1, { d: 1 }]),
        insertOp([1], { name: 'paragraph', text: 'b' }),
      ),
      'ab\n',
      'a\n\nb\n',
    ],
    [
      'a link definition right below another one',
      'a\n\n[b]: c\n',
      insertOp([2], { name: 'paragraph', text: '[d]: e', meta: { adjacent: true } }),
      'c\n',
      'c\n[d]: e\n',
    ],
    [
      'a text that is joined with one that is indented',
      '***\na\nb\n\n  some text\n',
      JSONState.compose(type([1], 3, 'some text'), removeOp([2], true)),
      'b\n\n  some',
      'bsome',
    ],
    [
      'a heading that becomes text, and another block',
      '# a\ntext\n***\nb\n===',
      JSONState.compose(type([3], 1, 'x'), replaceOp([0], true, { name: 'paragraph', text: 'a' })),
      '# a\ntext\n***\nb',
      'a\n\ntext\n***\nbx',
    ],
    [
      'a text that goes on in an item',
      '- a\n    - b\n+ c\n\nd\ne',
      JSONState.compose(type([1, ...itemText(0).slice(1)], 1, 'd\ne'), removeOp([2], true)),
      'c\n\nd\ne',
      'cd\n  e',
    ],
    [
      'a rule that parted a text from a heading',
      '# a\ntext\n***\nb\n===',
      removeOp([2], true),
      '***\n',
      '\n',
    ],
    [
      'that text, and an item that is indented more',
      '- a\n    - b\n+ c\n\nd\ne',
      [
        type([0, 'children', 0, 'children', 1, 'children', 0, 'children', 0], 1, 'x'),
        type([1, ...itemText(0).slice(1)], 1, 'd\ne'),
        removeOp([2], true),
      ].reduce(JSONState.compose),
      'b\n+ c\n\nd\ne',
      'bx\n+ cd\n  e',
    ],
    [
      'a word, and below it an item that takes in a text with blanks of its own',
      '- a\n\t- b\n\t\t- c\n- d\n\ne\n    f',
      [
        type([0, 'children', 0, 'children', 1, 'children', 0, 'children', 0], 1, 'x'),
        type(itemText(1), 1, 'e\n    f'),
        removeOp([1], true),
      ].reduce(JSONState.compose),
      'b\n\t\t- c\n- d\n\ne\n',
      'bx\n\t\t- c\n- de\n  ',
    ],
    [
      'a word in an indented item that takes in a longer text',
      ' - a\n - fog\n\na longer text',
      [type(itemText(1), 3, 'a longer text'), type(itemText(1), 1, 'x'), removeOp([1], true)].reduce(
        JSONState.compose,
      ),
      'fog\n\na',
      'fxoga',
    ],
    ['a rule that parted two texts', '# a\nb\n***\nc', removeOp([2], true), '***', ''],
    ['one of blocks without blank lines', '# a\nb\n- c', type([1], 1, 'x'), 'b', 'bx'],
  ])('%s', (_, markdown, operation, before, after) => {
    // Without outer pipes an emptied first cell is expected as `&nbsp;`. A line that began with
    // the pipe would be read as having an outer pipe, and `d` would slide into the first column.
    // Typing into such a cell starts at offset 0, as its text in the state is empty.
    const document = open(markdown)
    document.apply(operation)
    // Only the first match is replaced, so everything before and behind it is compared with the
    // source as it was opened, including whether the last line has an end.
    expect(document.getSource()).toBe(markdown.replace(before, after))
  })
})

// New blocks have to land where a reader that counts columns in fours still finds them. In a list
// with blank lines, `x` below `- c` gets four columns and a blank line on both sides. In the tight
// list `- a`, `    - b`, a third level goes to eight columns and gets no blank line.
test.each([
  ['a new level', '- a\n\n    b\n\n- c\n- d', '- c\n', '- c\n\n    - x\n\n'],
  ['a text above a list', '- a\n- b\n    - c\n- d', 'b\n    - c\n', 'b\n\n    x\n\n    - c\n\n'],
  [
    'a text further in',
    '- a\n    - b\n        - c\n- d',
    'b\n        - c\n',
    'b\n\n        x\n\n        - c\n\n',
  ],
  ['a third level', '- a\n    - b\n- c', 'b\n', 'b\n        - x\n'],
  ['a level like those of another list', '- a\n    - b\n\ntext\n\n> 1. c', '1. c', '1. c\n>     1. x'],
  ['what an item held that joins another one', '- a\n    - b\n\n-   c\n\n    d\n', '-   c\n', '    c\n'],
  ['a text in such a list', '- a\n    - b\n\n> - c\n>\n> - d', '- d', '    d'],
  ['a text where the author sets off no items', '- a\n\n    b\n- c\n- d', 'c\n', 'c\n\n    x\n'],
  ['a quote above a list', '- a\n- b\n    - c\n- d', 'b\n    - c\n', 'b\n\n    > x\n\n    - c\n\n'],
  ['a text in a list whose texts go on further out', '- a\n  b\n- c\n    - d\n', 'c\n', 'c\n\n    x\n\n'],
  [
    'a text in one whose texts go on as far in',
    '- a\n    b\n    - c\n        - d\n',
    'c\n',
    'c\n\n        x\n\n',
  ],
  ['a text above code', '1. a\n\n        b\n\n2. c\n', 'a\n', 'a\n\n    x\n'],
  ['a level like that of a fence', '1. a\n    ```\n    b\n    ```\n2. c\n   d\n', 'd\n', 'd\n    1. x\n'],
  ['a level like that of code', '1. a\n\n        b\n\n2. c\n\n3. d\n', 'c\n', 'c\n\n    1. x\n'],
  ['a text below a quote', '- a\n\n    > b\n', '> b\n', '> b\n\n    x\n'],
  ['a quote', '- a\n\n    b\n', 'a\n', 'a\n\n    > x\n    > y\n    >\n    > z\n'],
  ['a quote of items', '1. a\n\n    b\n', 'a\n', 'a\n\n    > - x\n    >\n    > - y\n'],
  [
    'a heading, a table and HTML',
    '- a\n\n    b\n',
    'a\n',
    'a\n\n    # x\n\n    | y   |\n    | --- |\n    | z   |\n\n    <p>\n      x\n    </p>\n',
  ],
])(
  'readers that know levels by columns and blank lines find all items where they were below %s',
  (_, markdown, before, after) => {
    const edited = markdown.replace(before, after)
    const document = open(markdown)
    // The target comes from parsing the edited text, and the same text is the expectation, so the
    // column and the blank lines of each new block have to be found again from the state and the
    // old source.
    document.apply(document.buildReplaceOp(open(edited).getState()))
    expect(document.getSource()).toBe(edited)
  },
)

test('a blank line at the end of code in an item changes no other line', () => {
  // Split right behind the code's last line, so that the expected source can be written as both
  // halves with one newline between them.
  const [above, below] = ['* one:\n    ```sh\n    make\n', '    ```\n* two\n    * deep\n']
  const document = new JSONState(
    { options: { ...options, trimUnnecessaryCodeBlockEmptyLines: true } },
    above + below,
  )
  // `make` has four characters, so the newline goes to the end of the code. The option for
  // trimming empty lines is on, yet the typed line has to show in the source; it is written
  // without the item's indentation.
  document.apply(type([0, 'children', 0, 'children', 1], 4, '\n'))
  expect(document.getSource()).toBe(`${above}\n${below}`)
})

test('a text that becomes indented code stays apart from the list above it', () => {
  const document = open('- a\n\ntext\n')
  // Marked as indented, but expected with a fence: four blanks below `- a` would make the text
  // part of that item, since the item's content begins at column two.
  const code = { name: 'code-block', meta: { type: 'indented', lang: '' }, text: 'text' }
  document.apply(replaceOp([1], true, code))
  expect(document.getSource()).toBe('- a\n\n```\ntext\n```\n')
})

// Removing the block between two others can change how the lower one reads. Two `*` lists become
// one and lose the gap, while a `-` list that was indented by two moves to the margin, where it
// cannot be taken for a level below `* a`. Indented code gets a fence for the same reason.
test.each([
  ['code below a list', '- a\n\ntext\n\n    code\n\n  - b\n', 1, '- a\n\n```\ncode\n```\n\n  - b\n'],
  ['an indented text below a list', '- a\n\n# b\n\n  text\n', 1, '- a\n\ntext\n'],
  ['a list that goes on', '* a\n\ntext\n\n* b\n', 1, '* a\n* b\n'],
  ['an indented list below another', '* a\n\ntext\n  - b\n', 1, '* a\n\n- b\n'],
])('blocks that come together stay apart, or are one: %s', (_, markdown, index, expected) => {
  const document = open(markdown)
  document.apply(removeOp([index], true))
  expect(document.getSource()).toBe(expected)
})

// A block's text leaves out the `---` lines, so offset 0 lies before the `a`. `ax: 1` is still a
// key, and the text stays right below the closing line; `*a: 1` is not, and a blank line is
// expected there.
test.each([
  ['a key', 1, 'x', '---\nax: 1\n---\ntext\n'],
  ['what is no key any more', 0, '*', '---\n*a: 1\n---\n\ntext\n'],
])('front matter stays what it is when %s is typed in it', (_, offset, typed, expected) => {
  const document = open('---\na: 1\n---\ntext\n')
  document.apply(type([0], offset, typed))
  expect(document.getSource()).toBe(expected)
})

test('front matter that takes in the text below it stays what it is above the next block', () => {
  const document = open('+++\na = 1\n+++\ntext\n# b\n')
  // The text is removed first and then typed at the start of the front matter, as when two blocks
  // are joined. The heading, which had no blank line above it, is expected with one because it now
  // follows the front matter directly.
  document.apply(JSONState.compose(removeOp([1], true), type([0], 0, 'text ')))
  expect(document.getSource()).toBe('+++\ntext a = 1\n+++\n\n# b\n')
})

test('an edit of a list changes no other line, in its copy neither', () => {
  const document = open('2) a\n3) b\n\n   c\n')
  document.apply(removeOp([0, 'children', 1], true))
  // The round trip through JSON gives a copy that shares no object with the list it came from, so
  // object identity cannot connect the two. The copy goes in right below the original.
  document.apply(insertOp([1], JSON.parse(JSON.stringify(document.rawState[0]))))
  document.apply(insertOp([0, 'children', 1], item('new')))
  // What the two lists look like by now is not checked; this source is just the measure for the
  // next edit. Only the first `a`, in the upper list, may change, and the `a` in the copy has to
  // stay.
  const before = document.getSource()
  document.apply(type(itemText(0), 1, 'x'))
  expect(document.getSource()).toBe(before.replace('a', 'ax'))
})

// Each path points at `d`, the indented text that closes the box. Blocks inserted there have to
// take over its prefix, be it blanks alone, a quote mark and blanks, or the columns of an item.
test.each<[string, string, Path]>([
  ['a box', '!!! tip\n    a\n\n    d', [1]],
  ['one in a quote', '> !!! tip\n>     a\n>\n>     d', [0, 'children', 1]],
  ['one in an item', '- !!! tip\n      a\n\n      d', [0, 'children', 0, 'children', 1]],
])('what is added above a text of %s stays in it, and so does that text', (_, markdown, place) => {
  const document = open(markdown)
  // Both go in at the same place, so the later `b` ends up above `c`.
  for (const text of ['c', 'b'])
    document.apply(insertOp(place, { name: 'code-block', meta: { type: 'indented', lang: '' }, text }))
  // The group matches the empty line above `d` and the prefix before it; for the quote that is `>`
  // on one line and `>     ` on the next. Repeating the group gives each new text the same gap and
  // the same depth as `d`.
  expect(document.getSource()).toBe(markdown.replace(/(\n.*\n.*)d$/, '$1b$1c$1d'))
})

test('a copy of indented code adds no blank line between the blocks below it', () => {
  const document = open('# a\n    code\n# b\n# c\n')
  // The copy lands below the code it was made from. One blank line parts the two, while the
  // headings below stay as close together as they were.
  document.apply(insertOp([2], JSON.parse(JSON.stringify(document.rawState[1]))))
  expect(document.getSource()).toBe('# a\n    code\n\n    code\n# b\n# c\n')
})

test('code in the place of a list and of indented code ends before the text below it', () => {
  // An empty item cannot take in a block that follows a blank line, so `b` is indented code beside
  // the list and not part of it.
  const document = open('- a\n-\n\n    b\n\nc\n')
  const [code, text] = open('```js\nb\n```\n\nc').getState()
  if (!code || !text) throw new Error('These are two blocks')
  // Puts a fenced block and a paragraph where the list, the code and `c` were.
  document.apply(document.buildReplaceOp([code, text]))
  // A second edit, in the code itself: the closing fence and the blank line before `c` have to
  // hold after it too.
  document.apply(type([0], 1, 'x'))
  expect(document.getSource()).toBe('```js\nbx\n```\n\nc\n')
})

describe('of equal blocks, each knows its own place', () => {
  test('when it comes back', () => {
    const markdown = 'a\n\n***\n***\n'
    const document = open(markdown)
    // The callback both reads and changes the document. Each inverse has to be taken before its
    // operation is applied, while the removed block can still be found in the state. Both
    // operations name index 1, since the second rule moves up when the first is gone.
    const steps = [removeOp([1], true), removeOp([1], true)].map((operation) => {
      const inverse = invertOn(operation, document.rawState)
      document.apply(operation)
      return inverse
    })
    // Undone from last to first, because each inverse fits only the state its own operation left.
    // The rules read alike, yet just the first had a blank line above it, so they must not be
    // mixed up.
    for (const inverse of steps.reverse()) document.apply(inverse)
    expect(document.getSource()).toBe(markdown)
  })

  test('when it becomes what another one was', () => {
    const document = open('a\n\n# b\na\n')
    // After the first two steps `# b` and the lower `a` remain, and the third turns that `a` into
    // `ax`, the very text the removed block had. It still has to stand right below the heading,
    // without the blank line that went with the other one.
    for (const operation of [type([0], 1, 'x'), removeOp([0], true), type([1], 1, 'x')])
      document.apply(operation)
    expect(document.getSource()).toBe('# b\nax\n')
  })
})

test.each(['a\n***\nb', 'b\n<div>\nc\n</div>', 'a\n- b\n# c'])(
  'what another program has changed in %j comes back without a blank line',
  (markdown) => {
    const document = open(markdown)
    // Here the target is given as text and not as a state.
    const change = document.buildReplaceOp(markdown.replace('b', 'x'))
    // Taken before the change is applied, since the inverse needs the blocks that the change
    // replaces.
    const back = invertOn(change, document.rawState)
    document.apply(change)
    document.apply(back)
    expect(document.getSource()).toBe(markdown)
  },
)

test('lines of equal items stay where they are when several of them are edited', () => {
  const document = open('- a\n- b\n\n- a\n- b\n- a\n- b\n')
  // The items alternate between `a` and `b`, so their text does not identify them. Index 2 is the
  // `a` below the blank line, 4 the last `a` and 5 the last `b`; the gap has to stay above index
  // 2.
  for (const index of [2, 4, 5]) document.apply(type(itemText(index), 1, 'x'))
  expect(document.getSource()).toBe('- a\n- b\n\n- ax\n- b\n- ax\n- bx\n')
})

test('blank lines stay where they are when one of several equal items is removed and others are edited', () => {
  const document = open('- a\n\n- b\n- a\n- b\n- a\n- b\n')
  // Removes the third `a`. The edits that follow are at indexes 1 and 2, above the gap, so their
  // paths need no shift. The only blank line has to stay between the first item and the second.
  document.apply(removeOp([0, 'children', 4], true))
  for (const index of [1, 2]) document.apply(type(itemText(index), 1, 'x'))
  expect(document.getSource()).toBe('- a\n\n- bx\n- ax\n- b\n- b\n')
})

// The text stands at three columns and the items' content at four, which is what keeps it out of
// the list. Writing the list with a narrower margin would draw `c` into an item, and moving `c`
// would change a line nobody edited.
test.each([
  ['a text', '*   a\n\n    *   b\n\n   c\n'],
  ['a list', '  * a\n  - b\n'],
])('an edited list changes nothing in %s below it that is indented less than its items', (_, markdown) => {
  const document = open(markdown)
  document.apply(type(itemText(0), 1, 'x'))
  expect(document.getSource()).toBe(markdown.replace('a', 'ax'))
})

test('an indented heading below a list stays indented when a word is typed in it', () => {
  const document = open('- a\n\n ## b\n')
  // The leading blank is not part of the heading's text: `## b` has four characters, so offset 4
  // is its end.
  document.apply(type([1], 4, 'x'))
  expect(document.getSource()).toBe('- a\n\n ## bx\n')
})

test('new blocks are written as the engine writes them', () => {
  const markdown = '# a\n\n- [ ] b\n1. c\n- d\n\n| e   |\n| --- |\n'
  // An empty document has no spelling to follow, so the result shows the form used when nothing
  // nearby sets an example. The three lists stay apart by their markers alone, with no blank line
  // between them.
  const document = open('')
  document.apply(document.buildReplaceOp(open(markdown).getState()))
  expect(document.getSource()).toBe(markdown)
})

// A source without text gets a line end once something is typed, and its blank lines go. One that
// has text keeps its own ending, be it none at all or a blank line.
test.each([
  ['', 'a\n'],
  ['\n\n', 'a\n'],
  ['b', 'ab'],
  ['b\n\n', 'ab\n\n'],
])('a text ends as its author ended it, and the first one in a line: %j', (markdown, expected) => {
  const document = open(markdown)
  // Opening alone must not add or drop a line end.
  expect(document.getSource()).toBe(markdown)
  // Works for the empty sources as well, since even they have a block at index 0 whose text is
  // empty.
  document.apply(type([0], 0, 'a'))
  expect(document.getSource()).toBe(expected)
})

test('another setting on how lists are written changes none that are there', () => {
  // A copy, because a setting is changed below and the defaults must not change with it. The
  // document gets this very object, so the change reaches it after it was opened.
  const own = { ...KIVO_DEFAULT_OPTIONS }
  const document = new JSONState({ options: own }, 'a\n')
  const list = (...children: Doc[]): Doc => ({
    name: 'bullet-list',
    meta: { marker: '-', loose: false },
    children: [{ name: 'list-item', children }],
  })
  // Two levels with the same text, so the only difference to be seen between them is the
  // indentation.
  const nested = (text: string): Doc => list({ name: 'paragraph', text }, list({ name: 'paragraph', text }))
  document.apply(insertOp([1], nested('one')))
  expect(document.getSource()).toBe('a\n\n- one\n  - one\n')
  own.listIndentation = 4
  // Goes in on top and is the first list written under the new setting, with five blanks before
  // its nested item. The older list moves from index 1 to index 2 and keeps its two blanks, both
  // for the edited line and for `three`, which is added only now.
  document.apply(insertOp([0], nested('two')))
  document.apply(type([2, 'children', 0, 'children', 0], 3, '!'))
  document.apply(insertOp([2, 'children', 0, 'children', 1, 'children', 1], item('three')))
  expect(document.getSource()).toBe('- two\n     - two\n\na\n\n- one!\n  - one\n  - three\n')
})

// `place` is an index in the document's blocks, so a place equal to their number puts the new ones
// at the end.
test.each([
  ['a list above one of another kind', 'a\n\n* b\n', 1, '- new'],
  ['a list below one of another kind', 'a\n\n* b\n\nc\n', 2, '- new'],
  ['link definitions below others', 'a\n\n[b]: 1\n[c]: 2\n', 3, '[d]: 3\n\n[e]: 4'],
  ['the last line, which has no end', 'a\n\nb', 2, 'new'],
])('what was new before another document was shown stays as it is: %s', (_, markdown, place, added) => {
  const document = open(markdown)
  document.apply(document.buildReplaceOp(document.getState().toSpliced(place, 0, ...open(added).getState())))
  // The source is not checked against a fixed string here; the case asks only that it survives
  // loading and a later edit.
  const source = document.getSource()
  // Loads the document's own state and readings back into it. Blocks inserted a moment ago now
  // come in as loaded ones, and their spacing has to be the same as before.
  document.load(document.rawState, document.readings)
  document.apply(type([0], 1, 'x'))
  expect(document.getSource()).toBe(source.replace('a', 'ax'))
})

test('in a long list or table, an edit costs one of its parts', () => {
  // The number in each line keeps them all distinct, so a piece of the source cannot be mistaken
  // for that of another row or item.
  const rows = Array.from({ length: 400 }, (_, index) => `|row ${index}|b|`)
  const items = Array.from({ length: 400 }, (_, index) => `*   item ${index}`)
  for (const [lines, index] of [
    [['|a|b|', '|-|-|', ...rows], 202],
    [items, 201],
  ] as const) {
    const document = open(`${lines.join('\n')}\n`)
    const path = lines === items ? itemText(index) : [...itemText(index - 1)]
    document.apply(type(path, 1, 'x'))
    // The pieces after the first edit are the base, and only what the second edit adds is counted.
    const before = document.getSourcePieces()
    document.apply(type(path, 1, 'y'))
    const after = document.getSourcePieces()
    // One new piece among 400 parts: the others have to come back with the same content, which
    // would fail if the whole list or table were written as a single piece.
    expect(after.filter((piece) => !before.includes(piece))).toHaveLength(1)
    // Both edits insert at offset 1, so `y` lands before the `x` typed earlier and `row` becomes
    // `ryxow`. The pattern finds the first `i` or `r` behind a blank or a pipe, which is where the
    // word begins in either kind of line.
    expect(after.join('')).toBe(
      `${lines.with(index, (lines[index] ?? '').replace(/(?<=[ |])([ir])/, '$1yx')).join('\n')}\n`,
    )
  }
})
