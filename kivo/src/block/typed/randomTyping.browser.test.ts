import { expect } from 'vitest'
import { userEvent } from 'vitest/browser'
import '../../assets/style.css'
import { KIVO_DEFAULT_OPTIONS } from '../../config/options'
import type { BlockState } from '../../state/blockState'
import { MarkdownToState } from '../../state/markdownToState'
import { foreignCode, foreignProse } from '../../testing/foreignText'
import { click, textsOf } from '../../testing/mouse'
import { compose, TestPage } from '../../testing/press'
import { testRandomly } from '../../testing/randomTest'
import { seededRandom } from '../../testing/seededRandom'
import { blockOnEnter } from './blockOnEnter'

/** Documents in which a line is typed in the place of "@". */
const PLACES = [
  'start\n\n@\n\nend',
  'start\n\nsee [@](u)\n\nend',
  'start\n\n- one\n- @\n- end',
  'start\n\n> @\n\nend',
  'start\n\n# @\n\nend',
  'start\n\n# @end',
  'start\n\n| a | b |\n| --- | --- |\n| @ | end |\n| c | d |',
]

/** How the line is left; "look" reads the document while the caret is still in it. */
const ROADS = ['Enter', 'Shift+Enter', 'Tab', 'ArrowDown', 'ArrowUp', 'click', 'look', 'undo'] as const

/** Typed by mistake, and taken back at once. */
const SLIPS = ['(', ')', '[', '{', '"', "'", '*', '_', '~', '$', '`', '\\', 'x', ' ']

/** What lines of nothing but trouble are made from. */
const SIGNS = [...'abé5    ()[]{}"\'*_~$`<\\/.,']

const OLD = ['', '', 'old', 'an old text']

/** These go around what is selected, and do not take its place. */
const ALL_AROUND = /^[([{"'*_~$`]*$/

const MORE = ['', '', ' and more', '. Now', ', 2 of 3.']

const FORMATTED = [
  ...['a', 'bc de', '**f g**', '*h i*', '***j***', '~~k~~', '**l *m* n**', '*o **p***', '`q r`'],
  ...['(s t)', '"u"', '("v")', '(**w**)', '**"x"**', '[y](z)', '**[a b](c)**', '**f**,'],
]

/** Behind a word, these delete or select it, so that it is typed once more. */
const OVER_WORD = ['Control+Backspace', 'Control+Shift+ArrowLeft', 'Control+Shift+ArrowLeft Delete']
/** These take a key back that was pressed by mistake. */
const OVER_KEY = ['Enter Backspace', 'Shift+Enter Backspace', '"x" Backspace', '"*" Backspace']

/** Of characters with two halves, such as emoji, the test's keyboard would type one after the other. */
const HALVES = /[\ud800-\udfff]/

/** Letters typed in one line. */
const LONGEST = 80

interface Typed {
  readonly place: string
  /** The line, of which the middle is typed between the rest. */
  readonly line: readonly [head: string, typed: string, tail: string]
  /** Selected where the typing begins. */
  readonly old: string
  readonly slip: { readonly at: number; readonly signs: string }
  readonly road: (typeof ROADS)[number]
  /** The caret goes back to mend something at the start of the line, and returns to its end. */
  readonly isMended: boolean
  /** Words come from an input method, signs from the keyboard. */
  readonly isComposed: boolean
  /** Written at the end of the text before that is left. */
  readonly more: string
}

testRandomly(
  'a line is stored as it is typed',
  [1, 2, 3, 4, 1050195731, 370038277, 804054141, 789827548],
  async (seed) => {
    const random = seededRandom(seed)
    const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
    for (let count = 0; count < 4; ) {
      const place = pick(PLACES)
      const signs = Array.from({ length: 14 }, () => pick(SIGNS)).join('')
      const source = random() < 0.3 ? signs.replace(/([*_~])\1+/g, '$1') : pick(await foreignProse(random))
      const text = source.trim().slice(0, LONGEST).trim()
      const ends = random() < 0.5 ? [0, 1] : [random(), random()].sort()
      const [from = 0, to = 0] = ends.map((part) => Math.round(part * text.length))
      const line = [text.slice(0, from), text.slice(from, to), text.slice(to)] as const
      const mistakes = Array.from({ length: Math.floor(random() * 5) }, () => pick(SLIPS))
      const slip = { at: Math.floor(random() * (to - from)), signs: mistakes.join('') }
      if (!canBeTyped(line, slip.at, place)) continue
      count++
      // As long as the old text is selected, a slip would take its place and be gone with it, and Home would leave it there.
      const isInterrupted = slip.signs !== '' || slip.at > 0
      const isAround = ALL_AROUND.test(line[1].slice(0, isInterrupted ? slip.at : undefined))
      // That can be all text of a link or between two marks, which a blank in its place takes along.
      const before = line[0].at(-1)
      const isWhole = before === '[' ? place.includes('](') : before === line[2][0]
      const typed: Typed = {
        place,
        line,
        old: isAround || (isWhole && line[1].startsWith(' ')) ? '' : pick(OLD),
        slip,
        road: pick(ROADS),
        isMended: random() < 0.3,
        isComposed: random() < 0.3,
        // With a full stop behind it, a number begins a list.
        more: line[2] && !/^\d+$/.test(text) ? pick(MORE) : '',
      }
      try {
        await expectStoredAsTyped(typed)
      } catch (error) {
        throw new Error(`${JSON.stringify(typed)}: ${error}`, { cause: error })
      }
    }
  },
)

testRandomly('a line is the same when its words are typed twice', [1, 2, 3], async (seed) => {
  const random = seededRandom(seed)
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
  const words = Array.from({ length: 5 }, () => pick(FORMATTED))
    .join(' ')
    .split(pick([/(?<=[a-z])(?![a-z])/, /(?<=[a-z][*~`]*)(?=[ .,])/]))
  const page = new TestPage('¦\n\nend')
  const done: string[] = []
  try {
    for (const word of words) {
      await typeText(word)
      const [letters = '', marks] = /[a-z]+([*~`]*)$/.exec(word) ?? []
      const key = random() < 0.3 ? pick(marks ? ['Control+Backspace'] : [...OVER_WORD, ...OVER_KEY]) : ''
      done.push(word, key)
      if (!letters || !key) continue
      await page.press(key)
      if (OVER_WORD.includes(key)) await typeText(letters)
    }
    await page.press('ArrowDown')
    expect(textsIn(page.kivo.editor.storedState)[0]).toBe(words.join(''))
  } catch (error) {
    throw new Error(`${JSON.stringify(done)}: ${error}`, { cause: error })
  } finally {
    page.close()
  }
})

testRandomly('code that others wrote is stored as it is typed', [1, 2], async (seed) => {
  const random = seededRandom(seed)
  for (let count = 0; count < 1; ) {
    const all = (await foreignCode(random)).map((line) => line.trim())
    const first = Math.floor(random() * all.length)
    const lines = all.slice(first, first + 6).filter((line) => line.length < LONGEST && !HALVES.test(line))
    if (lines.join('').length < 20) continue
    count++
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

async function expectStoredAsTyped({
  place,
  line,
  old,
  slip,
  road,
  isMended,
  isComposed,
  more,
}: Typed): Promise<void> {
  const [head, typed, tail] = line
  const texts = read(place)
  const index = texts.findIndex((text) => text.includes('@'))
  const isAtEnd = tail === '' && texts[index]?.endsWith('@') === true
  const page = new TestPage(place.replace('@', () => `${head}¦${old && `${old}¦`}${tail}`))
  try {
    // At the start of a line, a marker with its blank would make something else of the heading.
    const isMarker = /^(?:[-+*>]|#+) /.test(typed)
    if (place.includes('# @') && !head && !old && !isMarker && !/^\s/.test(tail)) await page.press('Home')
    await typeText(typed.slice(0, slip.at), isComposed)
    // Between marks that were there, Backspace takes those along, and behind an image it selects that. A mark and a blank
    // make a list or a quote, and Backspace makes them a paragraph without the mark.
    const makesBlock = /^(?:[*+>-]|\d+[.)]) /.test(head + typed.slice(0, slip.at) + slip.signs)
    if (slip.signs && isAtEnd && !typed.includes('![') && !makesBlock) {
      await typeText(slip.signs)
      await userEvent.keyboard('{Backspace}'.repeat(slip.signs.length))
    }
    // With the key, the caret would stop where the line wraps.
    const goToEnd = (): void => {
      const { activeContentBlock: text } = page.kivo.editor
      text?.setCursor(text.text.length, text.text.length, true)
    }
    if (isMended && isAtEnd && slip.at > 0 && !isMarker) {
      await page.press('Home "x" Backspace')
      goToEnd()
    }
    await typeText(typed.slice(slip.at), isComposed)
    if (more) {
      goToEnd()
      await userEvent.keyboard(more)
    }
    const isDone = isAtEnd || more !== ''
    await leave(page, road, isDone)
    const stored = textsIn(page.kivo.editor.storedState)[index]
    // Where a text has only one line, Shift+Enter writes a tag. In HTML, Enter goes on to the next line too.
    const isHtml = /^<(?:!--|\/?[a-z])/i.test(line.join(''))
    const lineBreak = road === 'Shift+Enter' ? /(?:\n|<br\/>)$/ : road === 'Enter' && isHtml ? /\n$/ : null
    expect(isDone && lineBreak ? stored?.replace(lineBreak, '') : stored).toBe(
      `${texts[index]?.replace('@', () => line.join(''))}${more}`,
    )
    page.expectTreeShowsDocument()
  } finally {
    page.close()
  }
}

const textsIn = (records: readonly BlockState[]): string[] =>
  records.flatMap((record) => ('children' in record ? textsIn(record.children) : record.text))

const read = (markdown: string): string[] => textsIn(new MarkdownToState().generate(markdown))

/** Whether a line is text wherever it stands, before and after its middle is typed. */
function canBeTyped([head, typed, tail]: Typed['line'], slipAt: number, place: string): boolean {
  const line = head + typed + tail
  const isText = (text: string): boolean => {
    const expected = read(place).map((other) => other.replace('@', () => text))
    return read(place.replace('@', () => text)).join('\n') === expected.join('\n')
  }
  const opensBlock = blockOnEnter(line, KIVO_DEFAULT_OPTIONS, line.length) !== null
  // The engine closes doubled marks that the author has left open, also when others follow later. Between blanks they open
  // nothing.
  const isClosed = ['**', '__', '~~'].every((marks) => {
    const isOpen = (part: string) => part.replaceAll(` ${marks} `, '').split(marks).length % 2 === 0
    return !isOpen(line) && (isOpen(head) || !isOpen(head + typed))
  })
  // Before a letter with marks of its own, such as those of Hindi, the browser itself mixes up what is typed, and so it does
  // where an input method begins between a letter and its marks, or in a joined one.
  const letters = new Intl.Segmenter().segment(line)
  const isInLetter = [0, slipAt].some(
    (at) => letters.containing(head.length + at)?.index !== head.length + at,
  )
  const isMixedUp =
    HALVES.test(line) || line.includes('¦') || isInLetter || (tail !== '' && /\p{M}/u.test(line))
  // A blank that is typed at the start of a format goes before its mark, and one that is left at the end behind it.
  const isAtStart = typed.startsWith(' ') && tail.includes(/[*_~=]$/.exec(head)?.[0] ?? '\n')
  const isAtEnd = typed.endsWith(' ') && /^[*_~=]/.test(tail)
  // A number before a full stop and a blank is that of an item.
  const isNumbered = Array.from(typed, (_, at) => head + typed.slice(0, at + 1) + tail).some((text) =>
    /^\d+[.)] /.test(text),
  )
  // Between the two signs of a mark nothing can be typed.
  const isInMark = head.endsWith('`') && tail.startsWith('`')
  // A bracket that completes a link stays.
  const isLinkOpen = /\]\([^()]*$/.test(head + typed)
  const canStand = !isInMark && !isLinkOpen && !isNumbered && isText(line) && isText(head + tail)
  return typed !== '' && !opensBlock && isClosed && !isMixedUp && !isAtStart && !isAtEnd && canStand
}

async function typeText(text: string, isComposed = false): Promise<void> {
  // An input method writes whole words, with the marks on their letters: between these the browser itself mixes them up.
  const parts = isComposed ? text.split(/([\p{L}\p{N}][\p{L}\p{N}\p{M}]*)/u) : [text]
  for (const [index, part] of parts.entries())
    if (index % 2 === 1) await compose([part.slice(0, 1), part])
    else if (part) await userEvent.keyboard(part.replace(/[{[]/g, '$&$&'))
}

async function leave(page: TestPage, road: Typed['road'], isAtEnd: boolean): Promise<void> {
  const { kivo } = page
  const isInCell = kivo.editor.activeContentBlock?.blockName === 'table.cell.content'
  switch (road) {
    case 'look':
      kivo.flush()
      return
    case 'undo':
      kivo.flush()
      while (kivo.editor.history.canUndo()) kivo.undo()
      while (kivo.editor.history.canRedo()) kivo.redo()
      return
    case 'click': {
      const end = textsOf(kivo).at(-1)?.domNode.getBoundingClientRect()
      if (end) await click([end.left + 5, end.top + 5])
      await new Promise(requestAnimationFrame)
      return
    }
    default: {
      // In the middle of a text, the others would change it.
      const isLeft = road.startsWith('Arrow') || (road === 'Tab' ? isInCell : isAtEnd)
      await page.press(isLeft ? road : 'ArrowDown')
    }
  }
}
