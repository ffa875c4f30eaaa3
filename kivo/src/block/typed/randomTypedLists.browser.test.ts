import { type Node, Parser } from 'commonmark'
import { expect } from 'vitest'
import { userEvent } from 'vitest/browser'
import { DEFAULT_OPTIONS } from '../../history/history'
import { compose, TestPage } from '../../testing/press'
import { testRandomly } from '../../testing/randomTest'
import { seededRandom } from '../../testing/seededRandom'

type Random = () => number

const pick = <T>(random: Random, values: readonly T[]): T => values[Math.floor(random() * values.length)] as T

const MARKERS = ['-', '-', '*', '+', '1.', '1.', '1)', '12.']
const TEXTS = [
  'milk',
  'two words',
  '*slanted* text',
  '3 apples',
  'a - b',
  '`code` here',
  'it is 5.',
  'see (this)',
]

/** Writes documents as people do who know Markdown: each line holds one text, since Enter begins a new paragraph. */
class Writer {
  private count = 0
  /** What stands below an item: to its text, or four blanks in. */
  private readonly isWide: boolean

  constructor(
    private readonly random: Random,
    mayBeWide = true,
  ) {
    this.isWide = mayBeWide && random() < 0.3
  }

  blocks(depth: number): string[] {
    const length = 1 + Math.floor(this.random() * (depth > 0 ? 2 : 3))
    let last = 'none'
    return Array.from({ length }, () => {
      const kinds = ['text', 'line', 'list', 'list', 'list', 'quote'] as const
      const kind = depth > 3 ? 'text' : pick(this.random, kinds)
      const lines =
        kind === 'list' ? this.list(depth, last) : kind === 'quote' ? this.quote(depth) : [this.line(kind)]
      last = kind === 'list' ? (/^\S+/.exec(lines[0] ?? '')?.[0] ?? '') : kind
      return lines
    }).flatMap((lines, index) => (index > 0 ? ['', ...lines] : lines))
  }

  /**
   * Right below a text, a list begins with 1, which may be the number of all its items. Below another list, it has another
   * marker.
   */
  private list(depth: number, above = ''): string[] {
    const marker = pick(
      this.random,
      MARKERS.filter((other) => other.slice(-1) !== above.slice(-1) && (above || other !== '12.')),
    )
    const isTask = this.random() < 0.2
    const isLoose = this.random() < 0.2
    const length = 1 + Math.floor(this.random() * 3)
    const items = Array.from({ length }, (_, index) =>
      this.item(marker === '12.' ? `${12 + index}.` : marker, isTask, depth),
    )
    return items.flatMap((lines, index) => (isLoose && index > 0 ? ['', ...lines] : lines))
  }

  private item(marker: string, isTask: boolean, depth: number): string[] {
    const box = isTask && this.random() < 0.8 ? pick(this.random, ['[ ] ', '[x] ']) : ''
    const first = `${marker} ${box}${this.text()}`
    const inside = ' '.repeat(this.isWide ? 4 : marker.length + 1)
    const below = depth > 2 || this.random() < 0.7 ? [] : this.below(depth + 1)
    return [first, ...below.map((line) => (line ? inside + line : line))]
  }

  /** A list can stand right below the text of an item. */
  private below(depth: number): string[] {
    return this.random() < 0.7 ? this.list(depth) : ['', ...this.blocks(depth)]
  }

  private quote(depth: number): string[] {
    return this.blocks(depth + 1).map((line) => `> ${line}`.trimEnd())
  }

  private line(kind: 'text' | 'line'): string {
    return kind === 'text' ? this.text() : pick(this.random, ['***', `## ${this.text()}`])
  }

  text(): string {
    return `${pick(this.random, TEXTS)} w${this.count++}`
  }
}

/** What a reader of Markdown shows, but for the space between items, and perhaps the numbers of lists. */
function shownBy(markdown: string, hasNumbers = true): string {
  const shown: string[] = []
  const show = (first: Node | null): void => {
    for (let node = first; node; node = node.next) {
      const { type, literal, listType, listDelimiter, listStart } = node
      const number = hasNumbers ? listStart : null
      shown.push(type === 'list' ? `\n${listType} ${listDelimiter ?? ''} ${number ?? ''}(` : `${type}(`)
      if (literal) shown.push(literal)
      show(node.firstChild)
      shown.push(')')
    }
  }
  show(new Parser().parse(markdown).firstChild)
  return shown.join('')
}

/** Types lines with Enter between them. */
async function type(random: Random, lines: readonly string[]): Promise<void> {
  for (const [index, line] of lines.entries()) {
    if (index > 0) await userEvent.keyboard('{Enter}')
    for (const word of line.match(/ *\S+ ?/g) ?? [])
      if (random() < 0.1) await compose([word])
      else await userEvent.keyboard(word.replace(/[{[]/g, '$&$&'))
  }
}

/** The marks before the text of an item: those that it shares with what it holds, and its own. */
const ITEM = /^((?:> |>$| )*)((?:[-*+]|\d+[.)]) )/

/** The number 1 may stand before all items of a list. */
const nextMarks = (marks: string): string =>
  marks.replace(/\d+(?=\D+$)/, (number) => (number === '1' ? number : String(Number(number) + 1)))

/**
 * Lines that can follow an item: the next one, the first one inside of it, and the next one of the list around it. One that begins
 * at once with its marker says nothing about its level.
 */
function followersOf(lines: readonly string[], place: number): string[] {
  const [, margin = '', marker = ''] = ITEM.exec(lines[place] ?? '') ?? []
  if (!marker) return []
  const above = lines.slice(0, place).map((line) => ITEM.exec(line))
  const outer = above.findLast((item) => item && (item[1] ?? '').length < margin.length)
  const isAround = outer && margin.startsWith(outer[1] ?? '') && !margin.slice(outer[1]?.length).trim()
  const followers = [
    nextMarks(margin + marker),
    `${margin}${' '.repeat(marker.length)}- `,
    ...(isAround ? [nextMarks(outer[0])] : []),
  ]
  return followers.filter((line) => /^[ >]/.test(line))
}

testRandomly('a list goes on as it is typed', [1, 2, 3, 4, 5, 6], async (seed) => {
  const random = seededRandom(seed)
  const writer = new Writer(random, false)
  const lines = writer.blocks(0)
  const places = [...lines.keys()].filter((place) => followersOf(lines, place).length > 0)
  if (places.length === 0) return
  const place = pick(random, places)
  const added = pick(random, followersOf(lines, place)) + writer.text()
  const page = new TestPage(lines.map((line, index) => (index === place ? `${line}|` : line)).join('\n'))
  try {
    await type(random, ['', added])
    const typed = lines.toSpliced(place + 1, 0, added).join('\n')
    const saved = page.kivo.getMarkdown()
    expect(shownBy(saved, false), `${JSON.stringify(typed)} is ${JSON.stringify(saved)}`).toBe(
      shownBy(typed, false),
    )
    page.expectAllCanBeUndone()
  } finally {
    page.close()
  }
})

testRandomly('lists and quotes are saved as they are typed', [1, 2, 3, 4, 5, 6], async (seed) => {
  const random = seededRandom(seed)
  const lines = new Writer(random).blocks(0)
  const page = new TestPage('|', { preferLooseListItem: random() < 0.5 })
  try {
    await type(random, lines)
    page.expectTreeShowsDocument()
    const typed = lines.join('\n')
    const saved = page.kivo.getMarkdown()
    expect(shownBy(saved), `${JSON.stringify(typed)} is ${JSON.stringify(saved)}`).toBe(shownBy(typed))
    // Of more steps, the first ones are forgotten.
    if (page.kivo.getHistory().stack.undo.length < DEFAULT_OPTIONS.maxStack) page.expectAllCanBeUndone()
  } finally {
    page.close()
  }
})
