import MarkdownIt from 'markdown-it'
import { expect } from 'vitest'
import { userEvent } from 'vitest/browser'
import { foreignProse } from '../../kivo/src/testing/foreignText'
import { compose, TestPage } from '../../kivo/src/testing/press'
import { testRandomly } from '../../kivo/src/testing/randomTest'
import { seededNumbers, seededRandom } from '../../kivo/src/testing/seededRandom'
import { typeLines } from '../../kivo/src/testing/typeLines'

/** What the guide shows can be typed. */
const GUIDE = Object.values(
  import.meta.glob<string>('/docs/guide/*.md', { query: '?raw', import: 'default', eager: true }),
)
/** So many lines of a document are typed at most. */
const MOST_LINES = 25

const reader = new MarkdownIt({ html: true })

/** The end of the text in the middle of which documents are typed. */
const REST = 'zebra'

/** What a reader shows, but for that end, the space between and in its words and around items. */
const shownBy = (markdown: string): string =>
  reader
    .render(markdown)
    .replace(/<\/?p>/g, ' ')
    .replace(/<li>\s*zebra\s*<\/li>|zebra/, ' ')
    .replace(/\s+/g, ' ')
    // Nobody sees where an element ends that is left open at the end.
    .replace(/(?: ?<\/\w+>)+ ?$/, '')
    .replace(/ ?(<\/?(?:li|ul|ol|blockquote)\b[^>]*>) ?/g, '$1')
    .trim()

/** Some blocks of a document, with each text on one line: Enter begins another paragraph. */
function someBlocks(lines: readonly string[], draw: (limit: number) => number): string[] {
  const tokens = reader.parse(lines.join('\n'), {})
  const places = tokens.flatMap(({ level, map }) => (level === 0 && map ? [map] : []))
  const [first] = places[draw(places.length)] ?? [0]
  const [, last] = places.findLast(([, end]) => end <= first + MOST_LINES) ?? [0, first]
  const joined = lines.slice(0, last)
  for (const { type, map } of tokens.toReversed()) {
    const [start, end] = map ?? [0, 0]
    if (type !== 'inline' || start < first || end > last || end - start < 2) continue
    const rest = joined.slice(start + 1, end).map((line) => line.replace(/^[\s>]*/, ''))
    joined.splice(start, end - start, [joined[start]?.trimEnd(), ...rest].join(' '))
  }
  while (joined.at(-1)?.trim() === '') joined.pop()
  return joined.slice(first).map((line) => line.replaceAll('\t', '    '))
}

/** Typed by mistake, and taken back at once. */
interface Slip {
  readonly signs: string
  readonly back: 'Backspace' | 'Control+Backspace' | 'Delete'
  /** An input method has written it. */
  readonly isComposed: boolean
}

/** What a writer does beside typing lines, by their numbers. */
interface Gestures {
  /** Behind the last word of a line. */
  readonly slips: ReadonlyMap<number, Slip>
  /** The document is saved before the line is left. */
  readonly saves: ReadonlySet<number>
  /** Keys in the place of the blanks before a marker. */
  readonly levels: ReadonlyMap<number, string>
}

/** In an empty line, only the first ones are taken back key by key: others make a block of it. */
const SLIPS = ['x', '`', '*', '(', ' ', '_', '$', '-', '#', '>', '|', '"', 'xy', '``', '- ', '.']
const WORDS = [' no', ' wrong', ' 5']

function slipBehind(line: string, draw: (limit: number) => number): Slip {
  const isWord = line.trim() !== '' && draw(4) === 0
  const signs = isWord ? WORDS[draw(WORDS.length)] : SLIPS[draw(line.trim() ? SLIPS.length : 4)]
  const back = isWord ? 'Control+Backspace' : draw(3) === 0 ? 'Delete' : 'Backspace'
  return { signs: signs ?? 'x', back, isComposed: /^[a-z]/.test(signs ?? '') && draw(2) === 0 }
}

async function slipAndMend(page: TestPage, { signs, back, isComposed }: Slip): Promise<void> {
  if (isComposed) await compose([signs])
  else await typeLines([signs])
  if (back === 'Delete')
    await userEvent.keyboard(`{Shift>}${'{ArrowLeft}'.repeat(signs.length)}{/Shift}{Delete}`)
  else if (back === 'Backspace') await userEvent.keyboard('{Backspace}'.repeat(signs.length))
  else await page.press(back)
}

/** The items of lists that hold nothing else, with the keys that lead to their levels from those above. */
function levelsByKey(lines: readonly string[]): ReadonlyMap<number, string> {
  const keys = new Map<number, string>()
  for (const { type, level, map } of reader.parse(lines.join('\n'), {})) {
    if (level > 0 || !map || !/^(?:bullet|ordered)_list_open$/.test(type)) continue
    const items = lines.slice(...map)
    while (items.at(-1)?.trim() === '') items.pop()
    if (!items.every((line) => /^ *(?:[-*+]|\d+[.)]) \S/.test(line))) continue
    const open: number[] = []
    for (const [index, item] of items.entries()) {
      const margin = item.search(/\S/)
      const depth = open.findIndex((other) => other >= margin)
      if (depth < 0) {
        if (index > 0) keys.set(map[0] + index, '{Tab}')
        open.push(margin)
      } else {
        keys.set(map[0] + index, '{Shift>}{Tab}{/Shift}'.repeat(open.length - 1 - depth))
        open.length = depth + 1
      }
    }
  }
  return keys
}

/** Enter would begin another text below that of a heading. */
const underlinesIn = (lines: readonly string[]): ReadonlySet<number> =>
  new Set(
    reader
      .parse(lines.join('\n'), {})
      .flatMap(({ type, markup, map }) =>
        type === 'heading_open' && /^[-=]/.test(markup) && map ? map[1] - 1 : [],
      ),
  )

async function typeAsWriter(
  page: TestPage,
  lines: readonly string[],
  { slips, saves, levels }: Gestures,
): Promise<void> {
  const underlines = underlinesIn(lines)
  for (const [index, line] of lines.entries()) {
    if (underlines.has(index)) await userEvent.keyboard('{Shift>}{Enter}{/Shift}')
    else if (index > 0) await userEvent.keyboard('{Enter}')
    const level = levels.get(index)
    if (level) await userEvent.keyboard(level)
    await typeLines([level === undefined ? line : line.trimStart()])
    const slip = slips.get(index)
    if (slip) await slipAndMend(page, slip)
    if (!saves.has(index)) continue
    page.kivo.flush()
    page.kivo.editor.closers.dropUnused()
  }
}

/** Some documents, and how they are typed. */
async function draftFor(
  seed: number,
): Promise<{ readonly lines: string[]; readonly draw: (limit: number) => number }> {
  const draw = seededNumbers(seed)
  const isForeign = draw(3) > 0
  const text = isForeign ? await foreignProse(seededRandom(seed)) : GUIDE[draw(GUIDE.length)]?.split('\n')
  return { lines: someBlocks(text ?? [], draw), draw }
}

const NONE: Gestures = { slips: new Map(), saves: new Set(), levels: new Map() }

function gesturesFor(lines: readonly string[], draw: (limit: number) => number): Gestures {
  const some = [...lines.keys()].filter(() => draw(4) === 0)
  const slips = new Map(some.map((index) => [index, slipBehind(lines[index] ?? '', draw)]))
  return { ...NONE, slips, saves: new Set(some.filter(() => draw(2) === 0)) }
}

testRandomly('parts of READMEs and of the guide are saved as they are typed', [1, 2, 3, 4], async (seed) => {
  const { lines } = await draftFor(seed)
  await expectSavedAsTyped(lines, NONE)
})

testRandomly('they are when their author mistypes and saves', [1, 2, 3, 4], async (seed) => {
  const { lines, draw } = await draftFor(seed)
  await expectSavedAsTyped(lines, gesturesFor(lines, draw))
})

testRandomly('they are when Tab leads to the levels of lists', [1, 2, 3, 4], async (seed) => {
  const { lines, draw } = await draftFor(seed)
  const levels = levelsByKey(lines)
  if (levels.size > 0) await expectSavedAsTyped(lines, { ...gesturesFor(lines, draw), levels })
})

testRandomly('they are in the middle of a text', [1, 2, 3, 4], async (seed) => {
  const { lines, draw } = await draftFor(seed)
  await expectSavedAsTyped(lines, draw(2) === 0 ? NONE : gesturesFor(lines, draw), true)
})

async function expectSavedAsTyped(
  lines: readonly string[],
  gestures: Gestures,
  isInText = false,
): Promise<void> {
  const page = new TestPage(isInText ? `head¦ ${REST}` : '¦')
  try {
    if (isInText) await userEvent.keyboard('{Enter}')
    await typeAsWriter(page, lines, gestures)
    if (isInText) await userEvent.keyboard('{Enter}')
    const typed = [...(isInText ? ['head', ''] : []), ...lines].join('\n')
    const saved = page.kivo.getMarkdown()
    const { slips, saves, levels } = gestures
    const done = JSON.stringify([[...slips], [...saves], [...levels]])
    expect(shownBy(saved), `${done}\n${typed}\n\nis saved as\n\n${saved}`).toBe(shownBy(typed))
  } finally {
    page.close()
  }
}
