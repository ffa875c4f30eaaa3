/*
 * Checks which blocks the reader makes of Markdown, from whole records down to mere names. The
 * first group compares records with their meta, the second only an outline of names and texts,
 * which keeps cases about nesting and boundaries short. The tests below them cover limits on depth
 * and table size, and lines that end a block above them without a blank line. Each case reads its
 * text with a reader of its own, with the default options unless it passes others.
 */
import { describe, expect, test } from 'vitest'
import type { BlockState } from './blockState'
import { type ImportOptions, MarkdownToState } from './markdownToState'

/**
 * A new reader for each call, so that link definitions or options of one case cannot affect the
 * next.
 */
const read = (markdown: string, options?: ImportOptions) => new MarkdownToState(options).generate(markdown)
const paragraph = (text: string): BlockState => ({ name: 'paragraph', text })

/** The records as lines: names, indented by depth, with their texts. */
const outline = (states: readonly BlockState[], depth = 0): string =>
  states
    .map((state) => {
      const line = '  '.repeat(depth) + state.name
      // JSON puts each text on one line, with its line breaks visible as `\n`. A block with an
      // empty `children` array still adds a line break after its name, which is why the outline
      // with the empty footnote `[^2]:` ends in one.
      return 'children' in state
        ? `${line}\n${outline(state.children, depth + 1)}`
        : `${line} ${JSON.stringify(state.text)}`
    })
    .join('\n')

// These details let a block be written again as its author had it: the closing marks of `## a ##`,
// the blanks around an underline, the length of a fence, `[!note]` beside the type `NOTE`. Blank
// input still gives one empty paragraph, not an empty array. In `3) a` and `4) [x] b` the change
// to a task splits the numbered items into two records, and the second starts at 4, so that the
// numbering goes on.
describe('a block keeps the details of its source', () => {
  test.each<[string, string, BlockState[], ImportOptions?]>([
    ['nothing', ' \n\n', [paragraph('')]],
    ['a closed heading', '## a ##', [{ name: 'atx-heading', meta: { level: 2 }, text: '## a ##' }]],
    [
      'an underlined heading',
      'a\nb\n --- ',
      [{ name: 'setext-heading', meta: { level: 2 }, text: 'a\nb', syntax: { underline: ' --- ' } }],
    ],
    [
      'a long fence with a blank last line',
      '````js  title\na\n\n````',
      [
        {
          name: 'code-block',
          text: 'a\n',
          meta: { type: 'fenced', lang: 'js  title', fenceLength: 4, fenceChar: '`' },
        },
      ],
    ],
    [
      'a diagram with words after its type',
      '~~~ mermaid x="1"\ng\n~~~',
      [{ name: 'diagram', text: 'g', meta: { type: 'mermaid', lang: 'yaml', meta: 'x="1"' } }],
    ],
    [
      'indented JSON in front matter',
      '{\n  "a": 1\n}\n',
      [{ name: 'frontmatter', text: '  "a": 1', meta: { lang: 'json', style: '{' } }],
    ],
    ['an image alone', '<img src="a">', [paragraph('<img src="a">')]],
    [
      'math in a fence',
      '```math\nx\n```',
      [{ name: 'math-block', text: 'x', meta: { mathStyle: 'gfm' } }],
      { texMathGfm: true },
    ],
    ['a quote between fences, where it is off', '>>>\na\n\n>>>', [paragraph('>>>\na\n\n>>>')]],
    [
      'an alert in lower case, set off by a blank line',
      '> [!note]\n>\n> a',
      [
        {
          name: 'github-alert',
          meta: { type: 'NOTE', marker: '[!note]', blankLineAfterMarker: true },
          children: [paragraph('a')],
        },
      ],
      { githubAlerts: true },
    ],
    [
      'numbers and the box of a task',
      '3) a\n4) [x] b',
      [
        {
          name: 'order-list',
          meta: { start: 3, loose: false, delimiter: ')', sourceMarkers: ['3)'] },
          children: [{ name: 'list-item', meta: { orderMarker: '3)' }, children: [paragraph('a')] }],
        },
        {
          name: 'task-list',
          meta: { ordered: true, start: 4, loose: false, delimiter: ')', sourceMarkers: ['4)'] },
          children: [
            {
              name: 'task-list-item',
              meta: { checked: true, orderMarker: '4)' },
              children: [paragraph('b')],
            },
          ],
        },
      ],
    ],
  ])('%s', (_, markdown, states, options) => {
    // `toEqual` passes over keys that are undefined, so these cases do not tell a missing key from
    // an undefined one.
    expect(read(markdown, options)).toEqual(states)
  })
})

// The expected texts are escaped twice, once by JSON and once by the string literal: `\\n` stands
// for a line break and `\\\\$` for `\$`. In `[a]:\n$\n$` the first `$` is the target of the
// definition, and the second gets a backslash so that it cannot open a formula. The lazy `===`
// below `> a` gets four spaces for a similar reason: written inside the quote, it would otherwise
// underline `a` and make a heading of it.
describe('blocks are told apart', () => {
  test.each<[string, string, string, ImportOptions?]>([
    ['a second definition of a label', '[a]: b\n[a]: c', 'paragraph "[a]: b"\nparagraph "[a]: c"'],
    [
      'a rule at the start from front matter',
      '---\n\nProse here.\n\nMore.\n\n---\n\na',
      'thematic-break "---"\nparagraph "Prose here."\nparagraph "More."\nthematic-break "---"\nparagraph "a"',
    ],
    [
      'front matter from the text right below it',
      '---\na: |\n  ---\n\n  b\n---\n# c',
      'frontmatter "a: |\\n  ---\\n\\n  b"\natx-heading "# c"',
    ],
    [
      'front matter whose first key holds a blank',
      '---  \ndate created: Monday\n---\nc',
      'frontmatter "date created: Monday"\nparagraph "c"',
    ],
    [
      'a text between rules from front matter',
      '---\nNot a key\n---\nc',
      'thematic-break "---"\nsetext-heading "Not a key"\nparagraph "c"',
    ],
    ['front matter in TOML', '+++\na = 1\n+++\nc', 'frontmatter "a = 1"\nparagraph "c"'],
    ['front matter that ends in dots', '---\na: b\n...\n\nc', 'frontmatter "a: b"\nparagraph "c"'],
    [
      'pipes in the last column of a table from further columns',
      '| a |\n|---|\n| `b|c` | |',
      'table\n  table.row\n    table.cell "a"\n  table.row\n    table.cell "`b|c`"',
    ],
    [
      'wide spaces from indentation',
      '> [!NOTE]\n> \u3000a',
      'github-alert\n  paragraph "\u3000a"',
      { githubAlerts: true },
    ],
    [
      'an empty task from the end of its quote',
      '> - [x]\n>',
      'block-quote\n  task-list\n    task-list-item\n      paragraph ""',
    ],
    ['text below a definition from a formula', '[a]:\n$\n$', 'paragraph "[a]:\\n$"\nparagraph "\\\\$"'],
    ['blanks at the end from nothing', 'a \n\n## b ', 'paragraph "a "\natx-heading "## b "'],
    [
      'a footnote of several paragraphs from what follows it',
      '[^1]: a\nlazy\n\n\n\tb\n\n  c\n[^2]:',
      'footnote\n  paragraph "a\\nlazy"\n  paragraph "b"\nparagraph "c"\nfootnote\n',
      { footnote: true },
    ],
    [
      'the levels of an outline',
      'I.  a\n    A.  b\n        1. c\n\n(a) d',
      [
        'order-list\n  list-item\n    paragraph "a"',
        '    order-list\n      list-item\n        paragraph "b"',
        '        order-list\n          list-item\n            paragraph "c"',
        'order-list\n  list-item\n    paragraph "d"',
      ].join('\n'),
      { fancyLists: true },
    ],
    [
      'names and pages from numbers',
      'A. Smith\n\np. 5',
      'paragraph "A. Smith"\nparagraph "p. 5"',
      { fancyLists: true },
    ],
    [
      'alerts from links and from quotes inside HTML',
      '> [!TIP]\n> a\n\n[!tip]: b\n\n<div>\n\n> [!NOTE]\n> c\n\n</div>\n\n> [!NOTE]\n> d',
      [
        'block-quote\n  paragraph "[!TIP]\\na"\nparagraph "[!tip]: b"\nhtml-block "<div>"',
        'block-quote\n  paragraph "[!NOTE]\\nc"\nhtml-block "</div>"\ngithub-alert\n  paragraph "d"',
      ].join('\n'),
      { githubAlerts: true },
    ],
    [
      'text outside a quote from the list that it continues',
      '> II. a\nb',
      'block-quote\n  order-list\n    list-item\n      paragraph "a\\nb"',
      { fancyLists: true },
    ],
    [
      'the end of a formula from the start of one',
      'a $$\nb\n$$\nc\n\n$$\nd\n$$',
      'paragraph "a $$\\nb\\n$$\\nc"\nmath-block "d"',
    ],
    [
      'formulas with numbers behind them from one that takes in the text between',
      '$$\na\n$$ (1)\n\nb\n\n> $$\n> c\n> $$ {#eq}\n\n$\nc\n$ (2)\n\n$$\nd\n$$ e\n$$\n',
      'paragraph "$$\\na\\n$$ (1)"\nparagraph "b"\nblock-quote\n  paragraph "$$\\nc\\n$$ {#eq}"\nparagraph "$\\nc\\n$ (2)"\nmath-block "d\\n$$ e"',
    ],
    [
      'a formula that ends behind its last line from one that takes in the text between',
      '$$\na = b $$\n\nc\n\n$$\\begin{a}\nd\n\\end{a}$$\n\n$$\n    e\\$$$\n\nf\n\n$$\ng\n$$',
      'math-block "a = b"\nparagraph "c"\nmath-block "\\\\begin{a}\\nd\\n\\\\end{a}"\nmath-block "e\\\\$"\nparagraph "f"\nmath-block "g"',
    ],
    [
      'a mark behind a backslash from the end of a formula',
      '$$a\n\\$$\n\nb',
      'paragraph "$$a\\n\\\\$$"\nparagraph "b"',
    ],
    ['money from math', 'a\n$5\nb\n$\nc', 'paragraph "a\\n$5\\nb\\n$\\nc"'],
    [
      'tabs in nested code from indentation',
      '> a) - ```\n>      \tx\n>      \t\ty\n>      ```',
      'block-quote\n  order-list\n    list-item\n      bullet-list\n        list-item\n          code-block "\\tx\\n\\t\\ty"',
      { fancyLists: true },
    ],
    ['a lazy underline from a heading', '> a\n===', 'block-quote\n  paragraph "a\\n    ==="'],
  ])('%s', (_, markdown, expected, options) => {
    // The outline leaves out meta, so a wrong level, number or alert type would pass here; such
    // details need a case in the group above.
    expect(outline(read(markdown, options))).toBe(expected)
  })
})

// Both inputs are far deeper than real documents: 5,000 quotes on one line, and 300 lists, each
// two columns further in than the one around it.
test.each([
  ['quotes', '>'.repeat(5_000)],
  ['lists', Array.from({ length: 300 }, (_, depth) => `${'  '.repeat(depth)}- a`).join('\n')],
])('what nests too deeply stays text: %s', (_, markdown) => {
  // The paragraphs on either side show that only the deep block falls back to text, while reading
  // goes on normally below it.
  const states = read(`before\n\n${markdown}\n\nafter`)
  // The whole block must come back as one paragraph with its characters unchanged, so nothing of
  // the source is lost.
  expect(states).toEqual([paragraph('before'), paragraph(markdown), paragraph('after')])
})

// Every row is filled up to the width of its header, so a short input could otherwise grow into
// millions of cells.
test('a table ends where short rows would fill it with too many empty cells', () => {
  // The header has 1,500 columns, and each of the 1,500 lines below it holds a single `b`, which
  // leaves 1,499 cells of its row empty.
  const wide = `${'|a'.repeat(1500)}|\n${'|-'.repeat(1500)}|`
  const [table, text, ...others] = read(`${wide}${'\nb'.repeat(1500)}`)
  // The 44 rows are the header and 43 short ones, which together hold 43 × 1,499 = 64,457 empty
  // cells. If the first block were no table, the value would be `false` and the test would fail.
  expect(table?.name === 'table' && table.children.length).toBe(44)
  // The other 1,457 lines become one paragraph: 43 + 1,457 makes up the 1,500, so no line is
  // dropped or read twice.
  expect([text, others]).toEqual([paragraph(`b${'\nb'.repeat(1456)}`), []])
})

// By the usual rules, a line right below the text of an item or quote continues it, and one below
// a table is another row. Closing marks such as `:::`, `{: .note}` or `</Steps>` must stand
// outside instead. The last three cases set the bounds: an indented mark stays in its item, one
// between two items does not split the list, and an inline `</b>` stays in its paragraph.
test.each([
  ['- a\n:::\nb', 'bullet-list paragraph'],
  ['> a\n{: .note}', 'block-quote paragraph'],
  ['1. a\n</Steps>', 'order-list html-block'],
  ['| a |\n| - |\n:::', 'table paragraph'],
  // These belong to what stands above them.
  ['- a\n  :::', 'bullet-list'],
  ['1. a\n{: .first}\n2. b', 'order-list'],
  ['a <b>b\n</b>', 'paragraph'],
])('what other programs end or describe a block with stands beside it: %j', (markdown, names) => {
  // Only the names at the top level count here, so a mark that was wrongly drawn into the block
  // above shows as a missing name.
  expect(
    read(markdown)
      .map(({ name }) => name)
      .join(' '),
  ).toBe(names)
})
