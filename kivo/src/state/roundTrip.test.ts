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

  private below(count: number): number {
    this.seed = (Math.imul(this.seed, 1664525) + 1013904223) >>> 0
    return Math.floor((this.seed / 2 ** 32) * count)
  }

  private oneIn(count: number): boolean {
    return this.below(count) === 0
  }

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
    const leaf = () =>
      this.pick(this.text, this.interrupting, this.setextHeading, this.definitions).call(this)
    if (depth === 0 || this.oneIn(2)) return leaf()
    const container = this.pick(this.quote, this.footnote, this.list, this.list, this.list)
    return container.call(this, depth - 1)
  }

  private text(): Lines {
    const line = () =>
      this.pick('some *text*', 'a `code  span`', 'hard break  ', '\\# no heading', 'x | y', '$a$')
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
    const read = (markdown: string) => new MarkdownToState(EVERYTHING).generate(markdown)
    const writer = new ExportMarkdown({ listIndentation, fancyLists: true })
    for (let seed = 0; seed < DOCUMENTS; seed++) {
      const markdown = new RandomDocument(seed).generate()
      const records = read(markdown)
      const written = writer.generate(records)
      expect(read(written), markdown).toEqual(records)
      expect(writer.generate(read(written)), markdown).toBe(written)
    }
  },
  30_000,
)
