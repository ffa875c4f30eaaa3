import { expect } from 'vitest'
import { userEvent } from 'vitest/browser'
import '../../assets/style.css'
import type { BlockState } from '../../state/blockState'
import { MarkdownToState } from '../../state/markdownToState'
import { seededRandom } from '../../testing/editor'
import { foreignCode, foreignProse } from '../../testing/foreignText'
import { click, textsOf } from '../../testing/mouse'
import { TestPage } from '../../testing/press'
import { testRandomly } from '../../testing/randomTest'

/** Documents in which a line is typed in the place of "@". */
const PLACES = [
  'start\n\n@\n\nend',
  'start\n\n- one\n- @\n- end',
  'start\n\n> @\n\nend',
  'start\n\n# @\n\nend',
  'start\n\n| a | b |\n| --- | --- |\n| @ | end |\n| c | d |',
]

/** How the line is left; "look" reads the document while the caret is still in it. */
const ROADS = ['Enter', 'Shift+Enter', 'Tab', 'ArrowDown', 'ArrowUp', 'click', 'look', 'undo'] as const

/** Typed by mistake, and taken back at once. */
const SLIPS = ['(', ')', '[[', '{{', '"', "'", '*', '_', '~', '$', '`', 'x', ' ']

/** Letters typed in one line. */
const LONGEST = 80

const textsIn = (records: readonly BlockState[]): string[] =>
  records.flatMap((record) => ('children' in record ? textsIn(record.children) : record.text))

const typeText = (text: string): Promise<void> =>
  text ? userEvent.keyboard(text.replace(/[{[]/g, '$&$&')) : Promise.resolve()

testRandomly('what others wrote is stored as it is typed', [1, 2, 3, 4], async (seed) => {
  const random = seededRandom(seed)
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
  for (let typed = 0; typed < 4; ) {
    const place = pick(PLACES)
    const line = pick(await foreignProse(random))
      .trim()
      .slice(0, LONGEST)
      .trim()
    const [from = 0, to = 0] = [random(), random(), 0, 1]
      .slice(random() < 0.5 ? 0 : 2)
      .map((part) => Math.round(part * line.length))
      .sort((a, b) => a - b)
    const [head, added, tail] = [line.slice(0, from), line.slice(from, to), line.slice(to)]
    // Before a letter with marks of its own, such as those of Hindi, the browser itself mixes up what is typed.
    const isMixedUp = tail !== '' && /\p{M}/u.test(line)
    if (!added || isMixedUp || ![line, head + tail].every((text) => isPlain(text, place))) continue
    typed++
    const road = pick(ROADS)
    const slip = Math.floor(random() * added.length)
    const page = new TestPage(place.replace('@', () => `${head}¦${tail}`))
    try {
      await typeText(added.slice(0, slip))
      if (random() < 0.5) await userEvent.keyboard(`${pick(SLIPS)}{Backspace}`)
      await typeText(added.slice(slip))
      await leave(page, road, tail === '')
      const texts = read(place)
      const index = texts.findIndex((text) => text.includes('@'))
      const stored = textsIn(page.kivo.editor.storedState)[index]
      const isBroken = road === 'Shift+Enter' && tail === ''
      expect(isBroken ? stored?.replace(/(?:\n|<br\/>)$/, '') : stored).toBe(
        texts[index]?.replace('@', () => line),
      )
      page.expectTreeShowsDocument()
    } catch (error) {
      throw new Error(
        `${JSON.stringify([place, head, added.slice(0, slip), added.slice(slip), tail, road])}: ${error}`,
        { cause: error },
      )
    } finally {
      page.close()
    }
  }
})

testRandomly('code that others wrote is stored as it is typed', [1, 2], async (seed) => {
  const random = seededRandom(seed)
  for (let typed = 0; typed < 1; ) {
    const all = (await foreignCode(random)).map((line) => line.trim())
    const first = Math.floor(random() * all.length)
    const lines = all.slice(first, first + 6).filter((line) => line.length < LONGEST)
    if (lines.join('').length < 20) continue
    typed++
    const page = new TestPage('```js\n¦\n```\n\nend')
    try {
      for (const [index, line] of lines.entries()) {
        if (index > 0) await userEvent.keyboard('{Enter}')
        await typeText(line)
      }
      page.kivo.flush()
      const [code = ''] = textsIn(page.kivo.editor.storedState)
      const stored = code.split('\n').map((line) => line.trim())
      expect(stored.slice(0, lines.length)).toEqual(lines)
      // Enter between two brackets has put the closing one on a line of its own.
      expect(stored.slice(lines.length).join('')).toMatch(/^[)\]}]*$/)
    } catch (error) {
      throw new Error(`${JSON.stringify(lines)}: ${error}`, { cause: error })
    } finally {
      page.close()
    }
  }
})

const read = (markdown: string): string[] => textsIn(new MarkdownToState().generate(markdown))

/**
 * Whether a line is text wherever it stands. The engine closes doubled marks that the author has left open: such a line is
 * stored otherwise on purpose. Of characters with two halves, the test's keyboard would type one after the other.
 */
function isPlain(line: string, place: string): boolean {
  const texts = read(place.replace('@', () => line))
  const expected = read(place).map((text) => text.replace('@', () => line))
  const isClosed = ['**', '__', '~~'].every((marks) => line.split(marks).length % 2 === 1)
  return isClosed && !/[\ud800-\udfff¦]/.test(line) && texts.join('\n') === expected.join('\n')
}

async function leave(page: TestPage, road: (typeof ROADS)[number], isAtEnd: boolean): Promise<void> {
  const { kivo } = page
  if (road === 'look') {
    kivo.flush()
  } else if (road === 'click') {
    const other = textsOf(kivo).at(-1)?.domNode.getBoundingClientRect()
    if (other) await click([other.left + 5, other.top + 5])
    await new Promise(requestAnimationFrame)
  } else if (road === 'undo') {
    kivo.flush()
    while (kivo.editor.history.canUndo()) kivo.undo()
    while (kivo.editor.history.canRedo()) kivo.redo()
  } else if (
    (road === 'Tab' && kivo.editor.activeContentBlock?.blockName !== 'table.cell.content') ||
    (/Enter/.test(road) && !isAtEnd)
  ) {
    await page.press('ArrowDown')
  } else {
    await page.press(road)
  }
}
