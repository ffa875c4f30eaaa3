import MarkdownIt from 'markdown-it'
import { expect } from 'vitest'
import { userEvent } from 'vitest/browser'
import { foreignProse } from '../../kivo/src/testing/foreignText'
import { TestPage } from '../../kivo/src/testing/press'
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

/** What a reader shows, but for the space between and in its words and around items. */
const shownBy = (markdown: string): string =>
  reader
    .render(markdown)
    .replace(/<\/?p>/g, ' ')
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

/** What a writer does beside typing a line, with what is left of it. */
interface Gestures {
  /** Typed by mistake behind some word, and taken back at once. */
  readonly slips: ReadonlyMap<number, string>
  /** Saves behind some lines. */
  readonly saves: ReadonlySet<number>
}

/** In an empty line, only the first ones are taken back key by key: others make a block of it. */
const SLIPS = ['x', '`', '*', '(', ' ', '_', '$', '-', '#', '>', '|', '"', 'xy', '``', '- ', '.']

async function typeAsWriter(
  page: TestPage,
  lines: readonly string[],
  { slips, saves }: Gestures,
): Promise<void> {
  for (const [index, line] of lines.entries()) {
    if (index > 0) await userEvent.keyboard('{Enter}')
    await typeLines([line])
    const slip = slips.get(index)
    if (slip) {
      await typeLines([slip])
      await userEvent.keyboard('{Backspace}'.repeat(slip.length))
    }
    if (!saves.has(index)) continue
    page.kivo.flush()
    page.kivo.editor.closers.dropUnused()
    page.kivo.editor.undecidedText.keepSaved()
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

testRandomly('parts of READMEs and of the guide are saved as they are typed', [1, 2, 3, 4], async (seed) => {
  const { lines } = await draftFor(seed)
  await expectSavedAsTyped('|', lines, { slips: new Map(), saves: new Set() })
})

testRandomly('they are when their author mistypes and saves', [1, 2, 3, 4], async (seed) => {
  const { lines, draw } = await draftFor(seed)
  const some = [...lines.keys()].filter(() => draw(4) === 0)
  const slips = new Map(
    some.map((index) => [index, SLIPS[draw(lines[index]?.trim() ? SLIPS.length : 4)] ?? 'x']),
  )
  await expectSavedAsTyped('|', lines, { slips, saves: new Set(some.filter(() => draw(2) === 0)) })
})

async function expectSavedAsTyped(
  before: string,
  lines: readonly string[],
  gestures: Gestures,
): Promise<void> {
  const page = new TestPage(before)
  try {
    await typeAsWriter(page, lines, gestures)
    const typed = lines.join('\n')
    const saved = page.kivo.getMarkdown()
    expect(
      shownBy(saved),
      `${JSON.stringify([...gestures.slips])} ${JSON.stringify([...gestures.saves])}\n${typed}\n\nis saved as\n\n${saved}`,
    ).toBe(shownBy(typed))
  } finally {
    page.close()
  }
}
