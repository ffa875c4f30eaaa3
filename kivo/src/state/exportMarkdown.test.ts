/*
 * Checks the Markdown that ExportMarkdown writes for block records, partly against exact texts and
 * partly by reading the result back with MarkdownToState. Small builders make most records by
 * hand, so that a case can set text and meta directly. The later tests edit long documents or
 * change one record, and they depend on untouched records staying the same objects. What the
 * writer has written before is kept per settings and outlives a single instance, so a new writer
 * with equal settings still finds it.
 */
import { describe, expect, test } from 'vitest'
import type { BlockState, ListItemState, TableRowState } from './blockState'
import { ExportMarkdown, type ExportOptions } from './exportMarkdown'
import { MarkdownToState } from './markdownToState'

const paragraph = (text: string): BlockState => ({ name: 'paragraph', text })
/**
 * The text holds the code without its margin of four blanks, which the writer adds: 'a' becomes '
 * a'. Below a list or other such code the writer uses a fence instead, since indented lines there
 * would be read as a part of what stands above.
 */
const indentedCode = (text: string): BlockState => ({
  name: 'code-block',
  text,
  meta: { type: 'indented', lang: '' },
})
/**
 * Each further argument is the content of one item, given as an array of blocks, so an empty array
 * makes an item without content.
 */
const list = (loose: boolean, ...items: BlockState[][]): BlockState => ({
  name: 'bullet-list',
  meta: { marker: '-', loose },
  children: items.map((children) => ({ name: 'list-item', children })),
})

/**
 * The single row is the header. The delimiter line is not in the records but comes from the
 * writer, which also pads narrow cells: 'c' gives '| c   |' above '| --- |'.
 */
const tableOf = (header: string): BlockState => ({
  name: 'table',
  children: [
    { name: 'table.row', children: [{ name: 'table.cell', text: header, meta: { align: 'none' } }] },
  ],
})

const emptyTask: BlockState = {
  name: 'task-list',
  meta: { marker: '-', loose: false },
  children: [
    { name: 'task-list-item', meta: { checked: false }, children: [{ name: 'paragraph', text: '' }] },
  ],
}

/**
 * An underline needs a text above it to make a heading. With blanks alone the writer falls back to
 * the form with number signs, so level 2 is expected as '## '.
 */
const underlinedBlanks: BlockState = {
  name: 'setext-heading',
  text: '  ',
  meta: { level: 2 },
  syntax: { underline: '---' },
}
/**
 * The fence of a quote directly inside would close the outer one, so only the outermost keeps
 * '>>>' and the inner one is expected with '> '.
 */
const fencedQuote = (child: BlockState): BlockState => ({
  name: 'block-quote',
  meta: { style: 'fenced' },
  children: [child],
})

/**
 * The writer is new for each call, but pieces written earlier with the same settings can be
 * reused. Without options, lists get no additional indentation and fancy lists are off.
 */
const write = (states: BlockState[], options?: ExportOptions) => new ExportMarkdown(options).generate(states)

describe('records are written so that they are read the same', () => {
  // Each row holds a title, the records and the exact Markdown. Many rows guard against a marker
  // and a text joining into something else: an item '-' with the text '--' on its line would give
  // '- --', which is a rule, so the text is expected on the next line.
  test.each<[string, BlockState[], string]>([
    ['an empty document', [paragraph('')], '\n'],
    [
      'link definitions with and without a blank line',
      new MarkdownToState().generate('[a]: b\n[c]: d\n\n[e]: f'),
      '[a]: b\n[c]: d\n\n[e]: f\n',
    ],
    [
      'a footnote of two lines while footnotes are off',
      new MarkdownToState().generate('[^1]: first\n    second\n\nthird'),
      '[^1]: first\nsecond\n\nthird\n',
    ],
    [
      'a line feed in a cell',
      [
        {
          name: 'table',
          children: [
            { name: 'table.row', children: [{ name: 'table.cell', text: 'a\nb', meta: { align: 'none' } }] },
          ],
        },
      ],
      '| a<br/>b |\n| ------- |\n',
    ],
    ['empty paragraphs', [paragraph('a'), paragraph(''), paragraph('b'), paragraph('')], 'a\n\nb\n'],
    [
      'code below code and lists',
      [indentedCode('a'), indentedCode('b'), list(false, [paragraph('c')]), indentedCode('d')],
      '    a\n\n```\nb\n```\n\n- c\n\n```\nd\n```\n',
    ],
    ['a rule first in an item', [list(false, [{ name: 'thematic-break', text: '---' }])], '-\n  ---\n'],
    [
      'dashes that would make a rule with the marker of their item, below a text',
      [list(false, [paragraph('a'), list(false, [paragraph('--')])])],
      '- a\n\n  -\n    --\n',
    ],
    [
      'such dashes as code',
      [list(false, [paragraph('a'), list(false, [indentedCode('--')])])],
      '- a\n\n  -\n        --\n',
    ],
    [
      'empty items in one another, below a text',
      [list(false, [paragraph('a'), list(false, [list(false, [list(false, [])])])])],
      '- a\n\n  -\n    - - \n',
    ],
    [
      'an underlined heading of blanks in a list below a text',
      [list(false, [paragraph('a'), list(false, [underlinedBlanks])])],
      '- a\n  - ## \n',
    ],
    [
      'HTML below an empty line of its own, in an item',
      [list(false, [{ name: 'html-block', text: '\n\n<div>' }], [paragraph('a')])],
      '- <div>\n- a\n',
    ],
    ['a link definition with an address like a fence', [paragraph('[a]:\n```b')], '[a]:\n\\```b\n'],
    [
      'link definitions below the marker of an alert',
      [
        {
          name: 'github-alert',
          meta: { type: 'TIP' },
          children: [paragraph('[a]: b'), { name: 'paragraph', text: 'c', meta: { adjacent: true } }],
        },
      ],
      '> [!TIP]\n> [a]: b\n>\n> c\n',
    ],
    ['a box behind a blank', [list(false, [paragraph(' [ ] a')])], '- \\[ ] a\n'],
    [
      'a text below a quote that ends in an empty line, in an item',
      [list(false, [{ name: 'block-quote', children: [paragraph('a'), paragraph('')] }, paragraph('b')])],
      '- > a\n\n  b\n',
    ],
    [
      'a formula below a text that has one open, in an item',
      [list(false, [paragraph('$$ a'), { name: 'math-block', text: 'b', meta: { mathStyle: '' } }])],
      '- $$ a\n\n  $$\n  b\n  $$\n',
    ],
    ['a text that ends in a line break', [paragraph('a \n'), paragraph('b')], 'a \n\nb\n'],
    [
      'a formula in a text that begins with its mark alone, above another one',
      [paragraph('$$\na\n$$ b'), { name: 'math-block', text: 'c', meta: { mathStyle: '' } }],
      '$$\na\n$$ b\n\n$$\nc\n$$\n',
    ],
    [
      'a formula in a text that ends in mid-line, above another one',
      [paragraph('$$\na$$ b'), { name: 'math-block', text: 'c', meta: { mathStyle: '' } }],
      '$$\na$$ b\n\n$$\nc\n$$\n',
    ],
    [
      'a formula with a line that would end it',
      [{ name: 'math-block', text: 'a\n$$ b\n\nc', meta: { mathStyle: '' } }, paragraph('d')],
      '$$\na\n    $$ b\n\nc\n$$\n\nd\n',
    ],
    ['a text that begins with a blank, in an item', [list(false, [paragraph(' a')])], '- a\n'],
    ['a text with a tab, in an item', [list(false, [paragraph('a\n\tb')])], '- a\n      b\n'],
    ['indented code with empty lines at its ends', [indentedCode('\n  a\n  ')], '      a\n'],
    [
      'such code below a list',
      [list(false, [paragraph('a')]), indentedCode('b\n')],
      '- a\n\n```\nb\n\n```\n',
    ],
    ['indented code that is empty', [paragraph('a'), indentedCode('\n'), paragraph('b')], 'a\n\nb\n'],
    ['a line separator in indented code', [indentedCode('a\u2028b')], '    a\u2028b\n'],
    ['a quote between fences inside another', [fencedQuote(fencedQuote(paragraph('a')))], '>>>\n> a\n>>>\n'],
    [
      'a list below an empty paragraph',
      [list(false, [paragraph(''), list(false, [paragraph('a')])])],
      '- - a\n',
    ],
    [
      'a nested item that begins with an empty paragraph',
      [list(false, [paragraph('a'), list(false, [paragraph(''), paragraph('b')])])],
      '- a\n  - b\n',
    ],
    [
      'blocks in a tight item',
      [list(false, [paragraph('a'), { name: 'thematic-break', text: '***' }, list(false, [paragraph('b')])])],
      '- a\n  ***\n  - b\n',
    ],
    [
      'a tight item that needs a blank line',
      [list(false, [paragraph('a'), paragraph('b')], [paragraph('c')])],
      '- a\n\n  b\n\n- c\n',
    ],
    [
      'a table that would begin with the text above it',
      [list(false, [paragraph('a'), tableOf('---')], [paragraph('b'), tableOf('c')])],
      '- a\n\n  | --- |\n  | --- |\n\n- b\n\n  | c   |\n  | --- |\n',
    ],
    [
      'HTML that ends in an empty line, above others',
      [list(false, [{ name: 'html-block', text: '<div>\na\n' }, tableOf('b')])],
      '- <div>\n  a\n\n  | b   |\n  | --- |\n',
    ],
    ['an empty task above a text', [list(false, [emptyTask, paragraph('a')])], '- - [ ] \n\n  a\n'],
    [
      'a rule that would open front matter',
      [{ name: 'thematic-break', text: '---' }, paragraph('key: a'), { name: 'thematic-break', text: '---' }],
      ' ---\n\nkey: a\n\n---\n',
    ],
    ['code that would, behind a blank', [paragraph(' {\na'), paragraph('b\n}')], ' {\na\n\nb\n}\n'],
    [
      'a fence inside code',
      [{ name: 'code-block', text: '````', meta: { type: 'fenced', lang: 'a`b', fenceChar: '`' } }],
      '~~~a`b\n````\n~~~\n',
    ],
    [
      'a formula with its own delimiter',
      [{ name: 'math-block', text: 'a\n$$', meta: { mathStyle: '' } }],
      '$$\na\n    $$\n$$\n',
    ],
    [
      'a footnote without a body',
      [{ name: 'footnote', meta: { identifier: '1' }, children: [paragraph('')] }, paragraph('a')],
      '[^1]:\n\na\n',
    ],
    [
      'pipes and wide characters in a table',
      [
        {
          name: 'table',
          children: [
            {
              name: 'table.row',
              children: [{ name: 'table.cell', text: '加粗', meta: { align: 'center' } }],
            },
            { name: 'table.row', children: [{ name: 'table.cell', text: 'a|b', meta: { align: 'center' } }] },
          ],
        },
      ],
      '| 加粗 |\n|:----:|\n| a\\|b |\n',
    ],
    [
      'a tight list that is read as a part of the loose one above it',
      [
        list(true, [paragraph('a')]),
        {
          name: 'task-list',
          meta: { marker: '-', loose: false },
          children: ['b', 'c'].map((text) => ({
            name: 'task-list-item',
            meta: { checked: false },
            children: [paragraph(text)],
          })),
        },
      ],
      '- a\n\n- [ ] b\n\n- [ ] c\n',
    ],
  ])('%s', (_, states, markdown) => {
    // The comparison is exact, so blanks at line ends and the last line feed count too.
    expect(write(states)).toBe(markdown)
  })
})

// Each row holds the record that is written and the one expected after reading. They differ where
// Markdown cannot hold the original: a blank line would end a heading's text, so 'a\n\nb\n' comes
// back as 'a\nb', and an escaping backslash stays in the text that is read.
test.each<[string, BlockState, BlockState]>([
  [
    'a heading that ends in an empty line',
    { name: 'setext-heading', text: 'a\n\nb\n', meta: { level: 2 }, syntax: { underline: '---' } },
    { name: 'setext-heading', text: 'a\nb', meta: { level: 2 }, syntax: { underline: '---' } },
  ],
  [
    'a heading that begins like a link definition',
    { name: 'setext-heading', text: '[Draft]: a', meta: { level: 2 }, syntax: { underline: '---' } },
    { name: 'setext-heading', text: '\\[Draft]: a', meta: { level: 2 }, syntax: { underline: '---' } },
  ],
  [
    'an underlined heading without a text',
    { name: 'setext-heading', text: '', meta: { level: 2 }, syntax: { underline: '---' } },
    { name: 'atx-heading', text: '## ', meta: { level: 2 } },
  ],
  [
    'an alert that begins like an underline',
    { name: 'github-alert', meta: { type: 'TIP' }, children: [paragraph('=======')] },
    { name: 'github-alert', meta: { type: 'TIP' }, children: [paragraph('\\=======')] },
  ],
  [
    'a text with a line that would begin a merge conflict',
    paragraph('a\n<<<<<<< b'),
    paragraph('a\n\\<<<<<<< b'),
  ],
  [
    'an empty alert',
    { name: 'github-alert', meta: { type: 'TIP' }, children: [paragraph('')] },
    { name: 'github-alert', meta: { type: 'TIP' }, children: [paragraph('')] },
  ],
])('%s is still one when it is read again', (_, written, expected) => {
  // The rows with an alert need this option to get an alert record back.
  const reader = new MarkdownToState({ githubAlerts: true })
  // The paragraph below shows that the written block ends where it should and takes in nothing
  // that follows.
  expect(reader.generate(write([written, paragraph('below')]))).toEqual([expected, paragraph('below')])
})

// The number counts from the item's content: 1 puts a nested list right below it, 4 moves it three
// columns further, so five blanks below '- ' and six below '1. '. With 'dfm' both get four in
// total, as 2 + 2 and 3 + 1. In the quote the tab starts at column 2 and so covers only two
// columns.
test.each<[ExportOptions['listIndentation'], string]>([
  [1, '- a\n  - b\n1. c\n   - d\n\n> - e\n>   - f\n>     g\n'],
  [4, '- a\n     - b\n1. c\n      - d\n\n> - e\n>      - f\n>        g\n'],
  ['dfm', '- a\n    - b\n1. c\n    - d\n\n> - e\n>     - f\n>       g\n'],
  ['tab', '- a\n\t- b\n1. c\n\t- d\n\n> - e\n> \t- f\n> \t  g\n'],
])('lists inside lists are indented by %s', (listIndentation, markdown) => {
  // The source has the layout of the first row, so there the text must come back unchanged but for
  // the final line feed. The other rows show that the indentation comes from the setting and not
  // from what was read.
  const states = new MarkdownToState().generate('- a\n  - b\n1. c\n   - d\n\n> - e\n>   - f\n>     g')
  expect(write(states, { listIndentation })).toBe(markdown)
})

test('numbered lists stay apart where they can be kept so', () => {
  const numbered: BlockState = {
    name: 'order-list',
    meta: { start: 1, loose: false, delimiter: '.' },
    children: [{ name: 'list-item', children: [paragraph('a')] }],
  }
  // Both entries are the same object, so name and marker agree and the two would be read as one
  // list. With fancy lists on, the writer puts a comment between them.
  expect(write([numbered, numbered], { fancyLists: true })).toBe('1. a\n\n<!-- -->\n\n1. a\n')
  // Without fancy lists no comment is written, and the second list follows on the next line with
  // its own number 1.
  expect(write([numbered, numbered])).toBe('1. a\n1. a\n')
  // Here one list holds a task and the other a plain item, so their names differ. Such lists are
  // kept apart only if their markers differ, as 'a.' and 'i.' do.
  const letters = new MarkdownToState({ fancyLists: true }).generate('a. [ ] x')
  const romans = new MarkdownToState({ fancyLists: true }).generate('i. y')
  expect(write([...letters, ...romans], { fancyLists: true })).toBe('a. [ ] x\n\n<!-- -->\n\ni. y\n')
})

test('only what would be read as a fancy list gets a backslash', () => {
  // `map` also passes an index, which `paragraph` ignores.
  const texts = ['q.', 'J. Smith', 'c. 1850', 'a. x\nb. y', 'x\na. y'].map(paragraph)
  // In the document itself only the first line of a text gets a backslash: 'b. y' and 'a. y'
  // continue a paragraph and stay as they are.
  expect(write(texts, { fancyLists: true })).toBe(
    'q\\.\n\nJ. Smith\n\nc\\. 1850\n\na\\. x\nb. y\n\nx\na. y\n',
  )
  // The same texts inside items take both ways through the writer: the single lines go through its
  // short cut for plain items, those with a line feed through the general one. The result differs
  // from the one above, as 'q.' and 'c. 1850' stay bare here while 'a. y' on a second line is
  // escaped.
  const inItems = list(false, ...texts.map((text) => [text]))
  expect(write([inItems], { fancyLists: true })).toBe(
    '- q.\n- J. Smith\n- c. 1850\n- a\\. x\n  b. y\n- x\n  a\\. y\n',
  )
})

test('numbers stay as they were written until the items change', () => {
  const [numbered] = new MarkdownToState().generate('3. a\n3. b')
  // Narrows the type for the lines below, and stops the test if the text was read as something
  // else.
  if (numbered?.name !== 'order-list') throw new Error('No list')
  expect(write([numbered])).toBe('3. a\n3. b\n')
  const [first, ...others] = numbered.children
  // Without meta the item has no marker with which it was read.
  const added = { name: 'list-item', children: [paragraph('new')] } as const
  // One item without a read marker makes the writer count the whole list from its start, so 'b'
  // changes from the repeated 3 to 5.
  expect(write([{ ...numbered, children: first ? [first, added, ...others] : [] }])).toBe(
    '3. a\n4. new\n5. b\n',
  )
})

/**
 * Puts the blocks into a document of some shape. The step lets a shape vary its own settings from
 * edit to edit.
 */
type Wrap = (blocks: BlockState[], step: number) => BlockState[]
/** A block gets one record, which then stays the same, as in the editor. */
function recordOnce<Record>(make: (block: BlockState, step: number) => Record) {
  // The key is the identity of the block. The step at which a block is first seen therefore
  // decides its record, and later steps have no influence on it.
  const records = new Map<BlockState, Record>()
  return (block: BlockState, step: number): Record => {
    const record = records.get(block) ?? make(block, step)
    records.set(block, record)
    return record
  }
}
const itemOf = recordOnce((block): ListItemState => ({ name: 'list-item', children: [block] }))
const rowOf = recordOnce((block, step): TableRowState => {
  // Blocks without a text of their own get a cell whose length depends on the step: 35 characters
  // at step 5, 2 at step 6. As such rows come and go, the column can change its width, and then
  // rows that were not edited must be written anew.
  const text = 'text' in block ? block.text : 'x'.repeat((step * 7) % 40)
  return { name: 'table.row', children: [{ name: 'table.cell', meta: { align: 'none' }, text }] }
})
/**
 * The list record is new each time while its items persist. It is loose in steps 0 to 9, tight in
 * 10 to 19 and so on, so the same items must get other spacing after a switch.
 */
const bullets: Wrap = (blocks, step) => [
  {
    name: 'bullet-list',
    meta: { marker: '-', loose: step % 20 < 10 },
    children: blocks.map((block) => itemOf(block, step)),
  },
]
const table: Wrap = (blocks, step) => [{ name: 'table', children: blocks.map((block) => rowOf(block, step)) }]

// The numbered list starts at 90 and moves up by one every 16 steps, to 94 at the end. The item
// that first gets 100, and with it a wider marker and margin, thus moves from the eleventh to the
// seventh. In the footnote the outer items are new at each step, and only those of the inner list
// persist.
test.each<[string, Wrap]>([
  ['document', (blocks) => blocks],
  ['quote', (children) => [{ name: 'block-quote', children }]],
  ['list', bullets],
  ['table', table],
  [
    'numbered list',
    (blocks, step) => [
      {
        name: 'order-list',
        meta: { start: 90 + (step >> 4), delimiter: '.', loose: true },
        children: blocks.map((block) => itemOf(block, step)),
      },
    ],
  ],
  [
    'list in a list in a footnote',
    (blocks, step) => [
      {
        name: 'footnote',
        meta: { identifier: '1' },
        children: bullets([paragraph('a'), ...bullets(blocks, step)], step),
      },
    ],
  ],
])('after edits a long %s is written as if for the first time', (_, wrap) => {
  const blocks = ['text', '- a\n- b', '* c', '1. d', '    code', '[a]: b', '***']
  const read = (markdown: string) => new MarkdownToState().generate(markdown)
  // As 5 and 7 have no common factor, the index runs through all seven kinds before it repeats: 0,
  // 5, 3, 1, 6, 4, 2.
  let states = read(Array.from({ length: 200 }, (_, index) => blocks[(index * 5) % 7]).join('\n\n'))
  for (let step = 0; step < 80; step++) {
    const document = wrap(states, step)
    // The clone has equal content but new objects, so nothing kept for the known records can be
    // found for it. A difference means that a kept piece was used where its surroundings had
    // changed.
    expect(write(document)).toBe(write(structuredClone(document)))
    // The large factor spreads the edits over the document: with 200 blocks, step 1 would edit at
    // 119.
    const place = (step * 7919) % states.length
    const inserted = step % 3 === 1 ? [] : read(blocks[step % 7] ?? '')
    // Together with the line above this repeats every six steps: insert, remove, insert, replace,
    // no edit, replace. The copy made by `toSpliced` holds the other records as the same objects,
    // which the reuse depends on.
    states = states.toSpliced(place, step % 2, ...inserted)
  }
})

test.each([
  ['list', bullets],
  ['table', table],
])('an edit leaves the other pieces of a long %s as they were', (_, wrap) => {
  // Only the record at index 500 is new in each call. `lines` is declared further down, which
  // works because it is read only when the function is called.
  const piecesWith = (changed: string) =>
    new ExportMarkdown().generatePieces(
      wrap(
        lines.map((line, index) => (index === 500 ? paragraph(changed) : line)),
        0,
      ),
    )
  const lines = Array.from({ length: 1000 }, (_, index) => paragraph(`an item ${index}`))
  const before = piecesWith('old')
  // Without this the next check would prove little: a list written as one single piece would also
  // differ in exactly one piece.
  expect(before.length).toBeGreaterThan(20)
  // Strings are compared by value. 'old' and 'new' are shorter than the other cells, so the table
  // keeps its column width and no other row may change.
  expect(piecesWith('new').filter((piece) => !before.includes(piece))).toHaveLength(1)
})

test('a long code and a long paragraph are written as they were read, as pieces of their own', () => {
  // 8 characters times 2000 give 16,000, and the paragraph has 11,999: both exceed the 10,000 from
  // which the writer keeps a text as a separate piece. The code contains lines of three tildes,
  // hence the fence of four around it.
  const code = '~~~\n`a`\n'.repeat(2000)
  const paragraph = '**a** '.repeat(2000).trimEnd()
  const source = `text\n\n~~~~js\n${code}~~~~\n\n${paragraph}\n\n- item\n`
  const pieces = new ExportMarkdown().generatePieces(new MarkdownToState().generate(source))
  expect(pieces.join('')).toBe(source)
  // The line feed before the closing fence belongs to the piece after the code, so the code is
  // expected without its last character.
  expect(pieces).toEqual(expect.arrayContaining([code.slice(0, -1), paragraph]))
})

test.each([
  ['text', 'a', 'b'],
  ['lists', '- a\n- b', '- c'],
  ['nested lists', '1. a\n   - b', '1. a\n   - c'],
  ['quotes', '> a', '> b'],
  ['tables', '| a | b |\n| --- | --- |\n| c | d |', '| a | b |\n| --- | --- |\n| e | f |'],
  ['headings', '# a', '# b'],
  ['code', '```js\na', '```js\nb'],
])('the marks of a merge conflict between %s stand as they were written', (_, ours, theirs) => {
  const marks = ['<<<<<<< HEAD', '||||||| base', '=======', '>>>>>>> branch']
  // The first side stands twice, also as the common base. Below a text, the line of equals signs
  // could otherwise be read as the underline of a heading.
  const source = [marks[0], ours, marks[1], ours, marks[2], theirs, marks[3], 'end'].join('\n')
  const written = write(new MarkdownToState().generate(source))
  // Only lines that equal a mark exactly pass the filter, so an added backslash, indentation or
  // quote marker would make one go missing. Order and number are checked as well.
  expect(written.split('\n').filter((line) => marks.includes(line))).toEqual(marks)
  // The first writing may differ from the source, but a second round must change nothing more.
  expect(write(new MarkdownToState().generate(written))).toBe(written)
})
