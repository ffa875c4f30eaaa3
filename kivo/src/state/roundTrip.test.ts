/*
 * Checks that Markdown survives being read into records and written again. A seeded generator
 * builds nested documents, for which both the records and the written text must come back the
 * same. A second one strings marks and scraps of text together; there, what was written first must
 * stay as it is when it is read and written once more. The last test has commonmark render such
 * lines before and after a save and compares the HTML. Chance comes from the seed alone, so a
 * failing input can be made again while the order of the draws stays the same.
 */
import { HtmlRenderer, Parser } from 'commonmark'
import { expect, test } from 'vitest'
import { ExportMarkdown } from './exportMarkdown'
import { MarkdownToState } from './markdownToState'

const EVERYTHING = {
  footnote: true,
  texMathGfm: true,
  multilineBlockquote: true,
  githubAlerts: true,
  fancyLists: true,
}

type Lines = string[]

/**
 * The pattern in generate matches whole groups of four spaces, so the division leaves no rest: of
 * six leading spaces, four become a tab and two stay.
 */
const withTabs = (indentation: string) => '\t'.repeat(indentation.length / 4)

/** Documents that nest all blocks in each other, in the many ways in which people lay them out. */
class RandomDocument {
  private isInFootnote = false

  constructor(private seed: number) {}

  generate(): string {
    const alert = this.oneIn(4)
      ? [`> [!${this.pick('NOTE', 'tip')}]`, ...this.quoted(this.blocks(2)), '']
      : []
    const lines = [...alert, ...this.blocks(3)]
    const hasTabs = this.oneIn(3)
    return lines.map((line) => (hasTabs ? line.replace(/^(?: {4})+/, withTabs) : line)).join('\n')
  }

  /**
   * A linear congruential step modulo 2 ** 32: Math.imul keeps the low 32 bits of the product and
   * the shift makes the sum unsigned, so the result lies from 0 to count - 1. From seed 0 the
   * state becomes 1013904223, about 0.236 of 2 ** 32; below(4) is then 0, and that document begins
   * with an alert.
   */
  private below(count: number): number {
    this.seed = (Math.imul(this.seed, 1664525) + 1013904223) >>> 0
    return Math.floor((this.seed / 2 ** 32) * count)
  }

  private oneIn(count: number): boolean {
    return this.below(count) === 0
  }

  /**
   * The arguments are made before one is chosen, so those that draw numbers move the seed on even
   * when they are dropped. A choice given twice is twice as likely.
   */
  private pick<T>(...choices: [T, ...T[]]): T {
    return choices[this.below(choices.length)] ?? choices[0]
  }

  private times<T>(count: number, make: (index: number) => T): T[] {
    return Array.from({ length: count }, (_, index) => make(index))
  }

  /** Blocks with blank lines between them. */
  private blocks(depth: number): Lines {
    const blankLines = () => this.times(1 + this.below(2), () => '')
    return this.times(1 + this.below(3), () => this.block(depth)).flatMap((block, index) =>
      index === 0 ? block : [...blankLines(), ...block],
    )
  }

  private block(depth: number): Lines {
    // A method picked from a list has lost its object, so it needs call to reach the seed.
    const leaf = () =>
      this.pick(this.text, this.interrupting, this.setextHeading, this.definitions).call(this)
    // Containers pass on a smaller depth, and at 0 only a leaf can come, which ends the recursion.
    if (depth === 0 || this.oneIn(2)) return leaf()
    const container = this.pick(this.quote, this.footnote, this.list, this.list, this.list)
    return container.call(this, depth - 1)
  }

  private text(): Lines {
    const line = () =>
      this.pick('some *text*', 'a `code  span`', 'hard break  ', '\\# no heading', 'x | y', '$a$')
    // An ordered list interrupts a paragraph only if it starts with 1, so the line with the number
    // 2 goes on as text.
    const next = () => this.pick('', '', '   ') + this.pick(line(), line(), '2. no list')
    return [line(), ...this.times(this.below(3), next)]
  }

  private setextHeading(): Lines {
    return ['A heading', this.pick('===', '---', '-')]
  }

  private definitions(): Lines {
    return ['[one]: https://example.com "One"', '[two]: <two>']
  }

  /** Blocks that need no blank line above them. */
  private interrupting(): Lines {
    const fence = this.pick('```', '~~~', '````')
    const code = () => this.pick('code', '  code', '\tcode\twith tabs', '', '    - code', '# code', '\\')
    return this.pick(
      ['## Heading ##'],
      ['***'],
      [
        `${fence}${this.pick('', 'js', 'js title="x"', 'mermaid', 'math')}`,
        ...this.times(this.below(4), code),
        fence,
      ],
      ['| a | b |', '|---|:-:|', '| 1 | x \\| `y` |'],
      ['<pre>', '\t<b>html</b>', '</pre>'],
      ['<!-- a', '', '\tcomment -->'],
      ['$$', 'x^2', '\t+ y', '$$'],
    )
  }

  private quoted(lines: Lines): Lines {
    const marker = this.pick('> ', '>')
    // A quote takes one space behind its mark as its own. A bare mark before '  code' would leave
    // only one space of the two, so a line that begins with a blank gets the wider mark. An empty
    // line keeps a mark, or the quote would end there.
    return lines.map((line) =>
      line ? (marker === '>' && /^[ \t]/.test(line) ? `> ${line}` : marker + line) : '>',
    )
  }

  private quote(depth: number): Lines {
    return this.oneIn(4) ? ['>>>', ...this.blocks(depth), '>>>'] : this.quoted(this.blocks(depth))
  }

  private footnote(depth: number): Lines {
    // They don't nest.
    if (this.isInFootnote) return this.text()
    // Set before the blocks are made, as these may ask for a footnote at any depth, and cleared
    // only after them.
    this.isInFootnote = true
    const [first = '', ...others] = [...this.text(), '', ...this.blocks(depth)]
    this.isInFootnote = false
    return [`[^${this.below(9)}]: ${first}`, ...others.map((line) => line && `    ${line}`)]
  }

  private list(depth: number): Lines {
    const isLoose = this.oneIn(2)
    const markers = this.pick(
      ['-', '-', '-'],
      ['*', '*', '*'],
      ['1.', '2.', '3.'],
      ['7)', '7)', '9)'],
      ['a.', 'b.', 'c.'],
      ['(i)', '(ii)', '(iii)'],
    )
    const items = markers.slice(0, 1 + this.below(3)).map((marker) => {
      // The content is made even where a nested list then takes its place, so its draws count in
      // both cases.
      const content = isLoose ? [...this.text(), '', ...this.blocks(depth)] : this.tightBlocks(depth)
      return this.item(marker, depth > 0 && this.oneIn(6) ? this.list(depth - 1) : content)
    })
    return items.flatMap((item, index) => (isLoose && index > 0 ? ['', ...item] : item))
  }

  /** Blocks that follow each other without blank lines. */
  private tightBlocks(depth: number): Lines {
    if (depth === 0 || this.oneIn(2)) return [...this.text(), ...(this.oneIn(2) ? this.interrupting() : [])]
    const nested = this.list(depth - 1)
    // Only the number 1 interrupts a text.
    return nested[0]?.startsWith('7') ? nested : [...this.text(), ...nested]
  }

  private item(marker: string, [first = '', ...others]: Lines): Lines {
    const start = marker + this.pick(' ', ' ', '  ', '   ')
    const isTask = /^(?:some|a `)/.test(first) && this.oneIn(3)
    // Further lines stand below the text behind the marker: '(ii)' and two spaces make six. The
    // box of a task is no part of this width.
    const indent = ' '.repeat(start.length)
    return [
      start + (isTask ? this.pick('[ ] ', '[x] ') : '') + first,
      ...others.map((line) => line && indent + line),
    ]
  }
}

const DOCUMENTS = 150

test.each([1, 2, 4, 'tab', 'dfm'] as const)(
  'what is written with list indentation %s is read as it was',
  (listIndentation) => {
    const read = (markdown: string) =>
      new MarkdownToState({ ...EVERYTHING, countsDates: true }).generate(markdown)
    const writer = new ExportMarkdown({ listIndentation, fancyLists: true })
    for (let seed = 0; seed < DOCUMENTS; seed++) {
      const markdown = new RandomDocument(seed).generate()
      const records = read(markdown)
      const written = writer.generate(records)
      // The second argument is the message of a failure, so the document that caused it is shown.
      expect(read(written), markdown).toEqual(records)
      expect(writer.generate(read(written)), markdown).toBe(written)
    }
  },
)

const MARKS = [
  '- ',
  '* ',
  '-   ',
  '1. ',
  '2. ',
  '10) ',
  '> ',
  '>',
  '- [ ] ',
  '-\t',
  ' ',
  '   ',
  '    ',
  '\t',
  '-',
  '1.',
]
const EXTENDED_MARKS = ['a. ', 'I.  ', '(i) ', '#. ', '[^1]: ', '> [!NOTE]']
/**
 * The empty text stands here three times among thirty, so that blank lines come more often.
 */
const TEXTS = [
  ['a', 'b c', 'a  ', 'b\\', '`x', 'x`', '*a', '1986. x', '# h', '#', '---', '***', '- - -', '===', '--'],
  [
    '```',
    '~~~',
    '``` js',
    '<div>',
    '</div>',
    '<b>x</b>',
    '<!-- c',
    '-->',
    '<pre>',
    '[a]: b',
    '[a]:',
    '"t"',
    '',
    '',
    '',
  ],
].flat()
const EXTENDED_TEXTS = [
  '| a | b |',
  '|---|---|',
  'a | b',
  '$$',
  '>>>',
  '[^2]: x',
  '[!tip]',
  'b. x',
  '```math',
  '{',
  '+++',
]

/** Lines as nobody would write them: marks without text, texts that go on outside of their block, tabs anywhere. */
function randomLines(seed: number, marks: readonly string[], texts: readonly string[]): string {
  let state = seed
  const below = (count: number) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * count)
  }
  const line = () => {
    // Half of the draws fall behind the end of the marks and give nothing: with 16 marks, 16 to 31
    // are empty.
    const start = Array.from({ length: below(4) }, () => marks[below(marks.length * 2)] ?? '')
    return start.join('') + texts[below(texts.length)]
  }
  // Drops the first number, which hardly differs between neighbouring seeds: 0.2361 of the range
  // for 0 and 0.2365 for 1. Without this, hundreds of seeds in a row would give the same number of
  // lines.
  below(2)
  return Array.from({ length: 1 + below(7) }, line).join('\n')
}

const RANDOM_TEXTS = 3_000

test.each([1, 4, 'tab', 'dfm'] as const)(
  'any lines at all, once written with list indentation %s, are written the same again',
  (listIndentation) => {
    const reader = new MarkdownToState(EVERYTHING)
    const writer = new ExportMarkdown({ listIndentation, fancyLists: true })
    const [marks, texts] = [MARKS.concat(EXTENDED_MARKS), TEXTS.concat(EXTENDED_TEXTS)]
    for (let seed = 0; seed < RANDOM_TEXTS; seed++) {
      const markdown = randomLines(seed, marks, texts)
      const written = writer.generate(reader.generate(markdown))
      // The records are not compared, since the first writing may change such lines; only the
      // second must change nothing.
      expect(writer.generate(reader.generate(written)), JSON.stringify(markdown)).toBe(written)
    }
  },
)

test('any lines at all keep their meaning', () => {
  /** Without the white space that only the source shows, and without what tells a tag alone on its line from a text. */
  const render = (markdown: string) =>
    new HtmlRenderer()
      .render(new Parser().parse(markdown))
      .replace(/(\[[ x]\])(?:\s|<br \/>)+/g, '$1 ')
      .replace(/\n*<\/code>/g, '</code>')
      .replace(/<\/?p>/g, '')
      .replace(/\s+/g, ' ')
      .replace(/ ?(<[^>]*>) ?/g, '$1')
  // A tag that stands in one text with a definition cannot be written apart from it.
  const texts = TEXTS.filter((text) => !text.startsWith('<'))
  const save = (markdown: string) =>
    new ExportMarkdown().generate(new MarkdownToState({ countsDates: true }).generate(markdown))
  for (let seed = 0; seed < RANDOM_TEXTS; seed++) {
    // Leaves out the extended marks and texts, as the plain commonmark parser is the measure here.
    const markdown = randomLines(seed, MARKS, texts)
    expect(render(save(markdown)), JSON.stringify(markdown)).toBe(render(markdown))
  }
})
