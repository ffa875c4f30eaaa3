/*
 * Runs short Markdown samples through kivo and `pandocBlocks` and compares the tree with an
 * expected text. `read` makes the article and its blocks from one set of options, and `shown`
 * flattens the blocks to one line, so that a case needs little more than a source and a result.
 * Where that line says too little, as for the spans of cells, a test looks into the tree itself.
 */
import { KIVO_DEFAULT_OPTIONS, type KivoOptions, MarkdownToHtml } from 'kivo'
import { expect, test } from 'vitest'
import type { Element as Item } from '#common/pandocTree'
import { pandocBlocks } from './pandocBlocks'

/**
 * The options of a case win over the extensions switched on here, and those over kivo's defaults.
 * The reader gets the same `softNewlineAsSpace` that the article was rendered with.
 */
async function read(markdown: string, options: Partial<KivoOptions> = {}) {
  const all = {
    footnote: true,
    highlightSyntax: true,
    inlineDiff: true,
    githubAlerts: true,
    fancyLists: true,
  }
  const engine = { options: { ...KIVO_DEFAULT_OPTIONS, ...all, ...options } }
  const source = await new MarkdownToHtml(markdown, engine).readArticle()
  const { blocks, leftOut } = pandocBlocks(source, engine.options.softNewlineAsSpace)
  return { blocks, text: blocks.map(shown).join(' '), leftOut }
}

/** A tree in one line: names of elements with what they hold, words as they are, "/" for a line break. */
function shown(node: unknown): string {
  // Elements side by side are joined without a gap, because a `Space` brings its own blank. Mixed
  // parts, such as the attributes and the text of a header, get one between them, and the trim
  // takes away what empty parts leave.
  if (Array.isArray(node))
    return node
      .map(shown)
      .join(node.every(isItem) ? '' : ' ')
      .trim()
  // Numbers and null vanish, so the expected texts do not check the level of a header or the start
  // of a list.
  if (!isItem(node)) return typeof node === 'string' ? node : ''
  if (node.t === 'Space') return ' '
  if (node.t === 'LineBreak') return '/'
  if (!('c' in node)) return node.t
  return node.t === 'Str' ? node.c : `${node.t}(${shown(node.c)})`
}

const isItem = (node: unknown): node is Item => typeof node === 'object' && node !== null && 't' in node

test.each<[string, string, string, Partial<KivoOptions>?]>([
  ['line breaks', 'a\nb  \nc<br>d', 'Para(a/b/c/d)'],
  ['line feeds that are blanks', 'a\nb', 'Para(a b)', { softNewlineAsSpace: true }],
  ['emphasis in Chinese', '他说**你好。**然后', 'Para(他说Strong(你好。)然后)'],
  [
    'every format',
    '==a== {+b+} [-c-] ~~d~~ x^2^ H~2~O <u>e</u> ***f***',
    'Para(Span(mark a) Underline(b) Strikeout(c) Strikeout(d) xSuperscript(2) HSubscript(2)O Underline(e) Emph(Strong(f)))',
  ],
  ['the blanks beside a format outside of it', '<p> a <b> b </b> c</p>', 'Para(a Strong(b) c)'],
  ['tabs of code', '```makefile\na:\n\tb\n```', 'CodeBlock(makefile a:\n\tb)'],
  ['links in code', '<code>a <a href="b">c</a></code>', 'Para(Code(a) Link(Code(c) b))'],
  ['notes', 'a[^1] b[^1]\n\n[^1]: *c*', 'Para(aNote(Para(Emph(c))) bNote(Para(Emph(c))))'],
  ['formulas', '$$\na<b\n$$\n\n$c$', 'Para(Math(DisplayMath a<b)) Para(Math(InlineMath c))'],
  [
    'lists',
    '- a\n  1. b\n\n- [x] c',
    'BulletList(Para(a)OrderedList(Decimal Period Plain(b))) BulletList(Para(☒ c))',
  ],
  [
    'alerts and quotes',
    '> [!TIP]\n> a\n\n>> b',
    'BlockQuote(Para(Strong(Tip))Para(a)) BlockQuote(BlockQuote(Para(b)))',
  ],
  ['Markdown in HTML', '<details><summary>a</summary>\n\n*b*\n\n</details>', 'Para(a) Para(Emph(b))'],
  ['blocks in a link', '<a href="a"><h2 id="b">c</h2></a>', 'Header(b Link(c a))'],
  ['a place that links lead to', '<ul><li id="a">b</li></ul>', 'BulletList(Plain(Span(a)b))'],
  [
    'kinds named like what every object has',
    '<ol type="constructor"><li>a</li></ol><table><td align="constructor">b</td></table>',
    'OrderedList(Decimal Period Plain(a)) Table(AlignDefaultColWidthDefault  AlignDefault   Plain(b))',
  ],
  ['the direction of HTML', '<div dir="rtl">\n\na\n\n</div>', 'Div(dir rtl Para(a))'],
])('%s', async (_, markdown, text, options) => {
  expect((await read(markdown, options)).text).toBe(text)
})

test('a table has no holes, however its cells are spread', async () => {
  const rows = [
    '<tr><td rowspan="2">a<td colspan="9">b',
    '<tr><td>c',
    '<tr><td>d<td rowspan="99">e<td>f',
    '<tr><td>g',
  ]
  const [table] = (await read(`<table>${rows.join('')}</table>`)).blocks
  if (table?.t !== 'Table') throw new Error('There is no table')
  // The fifth part of a table holds its bodies, and the fourth part of a body its rows.
  const [, , , , [[, , , body] = []]] = table.c
  const sizes = body?.map(([, cells]) => cells.map(([, , height, width]) => `${height}x${width}`))
  // No row has more than three cells, so the colspan of 9 counts as 3 and the table is 4 wide. In
  // the second row a covers column 0, c takes column 1, and a filler of 1x2 closes the gap. The
  // rowspan of 99 ends with the table, at 2.
  expect(sizes).toEqual([
    ['2x1', '1x3'],
    ['1x1', '1x2'],
    ['1x1', '2x1', '1x1', '1x1'],
    ['1x1', '1x2'],
  ])
})

test('what has no counterpart is named', async () => {
  const html = 'a <svg></svg> <script>c</script>\n\n<div><iframe src="b"></iframe><video>d</video></div>'
  expect(await read(html)).toMatchObject({
    text: 'Para(a <script>c</script>)',
    leftOut: ['<iframe>', '<svg>', '<video>'],
  })
})

test('links find their headings', async () => {
  // `pandocBlocks` copies addresses as they are, so the article must already hold `#tea-cake` for
  // `#tea--cake`.
  const { text } = await read('[a](#tea--cake) [b](#caf%C3%A9)\n\n# Tea & cake\n\n# Café')
  expect(text).toBe('Para(Link(a #tea-cake) Link(b #café)) Header(tea-cake Tea & cake) Header(café Café)')
})
