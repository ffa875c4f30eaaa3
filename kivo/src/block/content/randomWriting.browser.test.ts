/*
 * Acts like an author at random: it opens a page with foreign prose and code in various blocks,
 * then types, corrects, formats, pastes and rearranges for forty rounds. After a round, the tree
 * must show the document, and unless a text is still undecided, the document must be read as it is
 * shown. Typed words are also checked for having arrived exactly once, with the letters around
 * them unchanged. One seeded generator drives the choices, and a log of the gestures goes into the
 * error when something fails.
 */
import { userEvent } from 'vitest/browser'
import '../../assets/style.css'
import { keepingSelection } from '../../commands/keepingSelection'
import type { FormatType, ParagraphAction } from '../../config/actions'
import type { SelectionEndpoint } from '../../engine'
import { DEFAULT_OPTIONS } from '../../history/history'
import { inOrder } from '../../selection/state'
import { anyOptions } from '../../testing/anyOptions'
import { foreignCode, foreignProse } from '../../testing/foreignText'
import { textsOf } from '../../testing/mouse'
import { offer } from '../../testing/paste'
import { TestPage } from '../../testing/press'
import { testRandomly } from '../../testing/randomTest'
import { expectReadAsShown, isUndecided } from '../../testing/readAsShown'
import { seededRandom } from '../../testing/seededRandom'
import type { Content } from '../base/content'
import { LangInputContent } from './langInputContent'

/** What people write besides words: beginnings of blocks and formats, arithmetic, names of files, faces. */
const PHRASES = [
  ...['- ', '+ ', '1. ', '2) ', '# ', '> ', '[ ] ', '---', '- red', '3 + 4 = 7', '3. Mai', '2024. A year'],
  ...[
    '*.log',
    '_tmp',
    '27" wide',
    "'90s",
    ':(',
    '(see',
    '[a](b',
    '**bold**',
    '*i*',
    '~/x',
    '$5',
    '`c`',
    '1 * 2',
    '<div>',
    '<b>b</b>',
    '</p>',
    '<!-- x',
    '$$',
    '```',
    '>>>',
    '[^1]: n',
  ],
  ...['[a]', '[see][a]', '![sea][b]', 'x[^1]', '[a]: /x', '[b]: <y z> "t"', '[a]: x y'],
]
/** The same in documents with fancy lists. */
const FANCY_PHRASES = ['a. ', 'A.  ', 'q.', 'J. Smith', 'e. g. ', 'iv. ', 'a) ', '(1) ', '#. ', 'i. x']
const FORMATS: readonly FormatType[] = ['strong', 'em', 'del', 'u', 'inline_code', 'mark', 'link', 'clear']
const BLOCKS: readonly ParagraphAction[] = [
  ...(['paragraph', 'heading 2', 'blockquote', 'ul-bullet', 'ol-order', 'ul-task', 'hr', 'pre'] as const),
  ...(['upgrade heading', 'loose-list-item', 'reset-to-paragraph', 'html', 'mathblock'] as const),
]
const CORRECTIONS = [
  ...[
    'Backspace',
    'Backspace',
    'Backspace',
    'Delete',
    'Control+Backspace',
    'Control+Backspace',
    'Control+Delete',
  ],
]
/**
 * Entries that occur twice are drawn twice as often, here and in the lists beside this one.
 */
const MOVES = [
  'End',
  'End',
  'Home',
  'Control+Home',
  'ArrowLeft',
  'ArrowRight',
  'Control+ArrowLeft',
  'Control+ArrowRight',
  'Control+Shift+ArrowLeft',
  'Control+Shift+ArrowRight',
  'ArrowDown',
]
const LINES = ['Enter', 'Enter', 'Shift+Enter', 'Tab', 'Shift+Tab', 'Control+a', 'Shift+Home', 'Control+z']

/** Blocks and formats that hold what others wrote. */
const HOLDERS: readonly ((prose: string, code: readonly string[]) => string)[] = [
  ...Array<(prose: string) => string>(4).fill((prose) => prose),
  (prose) => prose.replace(/^/gm, '> '),
  (prose) => `- one\n- ${prose.replace(/\n/g, '\n  ')}\n  - two`,
  (prose) => `1. one\n\n   ${prose.replace(/\n/g, '\n   ')}\n2. two`,
  (prose) =>
    `| a | b |\n| --- | --- |\n| ${(prose.split('\n')[0] ?? '').replace(/[|\\]/g, '')} | c |\n| d | e |`,
  (_, code) => `\`\`\`js\n${code.join('\n')}\n\`\`\``,
  (_, code) => code.map((line) => `    ${line}`).join('\n'),
  (prose) => `<p>\n${prose}\n</p>`,
  (prose) => `[a]: a.b\n[b]: <c d>\n  "e"\n${prose}\n\nSee [a], [it][B] and [c].`,
  (prose) => `> [a]: f.g 'h'\n> ${prose.replace(/\n/g, '\n> ')}\n>\n> [c]:\n> i`,
  (prose) => `- [a]: f.g 'h'\n- ${prose.replace(/\n/g, '\n  ')} [a]\n\n  [b]: j k\n  [c]: l`,
  (prose) => `[^1]: [c]: m\n    [b]: n (o\n\n    ${prose.replace(/\n/g, '\n    ')} [b]`,
  (_, code) => `See \`${code[0]?.trim()}\` and **\`${code[1]?.trim()}\`**.`,
]

const LETTERS = /[\p{L}\p{N}]/gu

const SEEDS = [1, 2, 3, 4, 755970699, 381017969, 878577556, 136576751, 809110036, 1048969476, 374177220]

testRandomly('what is written is shown and read alike', SEEDS, async (seed) => {
  const random = seededRandom(seed)
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
  const paragraphs = (await foreignProse(random)).join('\n').split(/\n{2,}/)
  // "¦" marks the caret in the text given to TestPage, so foreign text must not contain it.
  const isPlain = (text: string): boolean => text.trim() !== '' && text.length < 300 && !/[¦<&]/.test(text)
  const parts = paragraphs.filter(isPlain)
  if (parts.length === 0) return
  const first = Math.floor(random() * parts.length)
  // A backtick would end the inline code that one of the holders puts around such a line.
  const lines = (await foreignCode(random)).filter(
    (line) => line.trim() && !/[¦`]/.test(line) && line.length < 100,
  )
  const firstLine = Math.floor(random() * lines.length)
  const code = lines.slice(firstLine, firstLine + 5)
  // A quarter of the holders leave the prose bare, so plain paragraphs stay the most frequent
  // surroundings. Four neighbouring parts at most keep the page small.
  const blocks = parts.slice(first, first + 4).map((part) => pick(HOLDERS)(part, code))
  const page = new TestPage(`¦Start\n\n${blocks.join('\n\n')}`, anyOptions(random))
  const { kivo } = page
  const phrases = kivo.options.fancyLists ? [...PHRASES, ...FANCY_PHRASES] : PHRASES
  const done: string[] = []
  let word = 0

  // A gesture writes its name or key into the log before it acts, so that one that throws is still
  // the last entry there.
  const gestures: Record<string, () => Promise<unknown> | unknown> = {
    async write() {
      // The counter makes the words differ, as in w0 and w1, and both their characters and digits
      // are counted by LETTERS.
      const letters = `w${word++}`
      // Has to be worked out before the key is pressed. Letters "ab" before the caret and "cd"
      // behind it, joined by "w3", give "abw3cd". Selected letters are in neither half, so they
      // are expected to be gone.
      const wanted = isWrittenAsIs(page) ? lettersAround(page).join(letters) : null
      done.push(letters)
      await userEvent.keyboard(letters)
      if (wanted !== null && lettersAround(page).join('') !== wanted)
        throw new Error(`${letters} is not there once: ${page.shown}`)
    },
    async phrase() {
      // Foreign lines are cut to 30 units, which can leave half of a surrogate pair; halves and
      // whole pairs are both taken out.
      const phrase = pick([...phrases, pick(pick(parts).split('\n')).slice(0, 30)]).replace(
        /[\ud800-\udfff]/g,
        '',
      )
      done.push(JSON.stringify(phrase))
      // The keyboard of the test library reads "{" and "[" as the start of a key name, and takes
      // them as characters only when doubled.
      if (phrase) await userEvent.keyboard(phrase.replace(/[{[]/g, '$&$&'))
    },
    correct: () => press(pick(CORRECTIONS), Math.ceil(random() * 5)),
    // The key would write to the clipboard, which other tests read.
    cut() {
      done.push('cut')
      kivo.editor.clipboard.cutHandler()
    },
    move: () => press(pick(MOVES)),
    line: () => press(pick(LINES)),
    format() {
      const type = pick(FORMATS)
      done.push(type)
      kivo.format(type)
    },
    place() {
      const content = pick(textsOf(kivo).filter((text) => !(text instanceof LangInputContent)))
      // The end of the text is added by hand because wordEnds finds only ends that another
      // character follows.
      const offset = pick([0, content.text.length, ...wordEnds(content)])
      done.push('click')
      content.setCursor(offset, offset, true)
    },
    paste() {
      const text = pick([
        'word',
        'two words',
        '[ ] milk',
        '- x\n- y',
        '1. x\n2. y',
        ...(kivo.options.fancyLists ? ['a. x\nb. y', 'i) x', 'q.'] : []),
        '# title',
        'a\n\nb',
        'http://a.b',
      ])
      done.push(`paste ${JSON.stringify(text)}`)
      offer({ text })
    },
    async over() {
      // One time in four the key is pressed twice, so that the next gesture may meet a wider
      // selection than the first press makes.
      await press('Control+a', pick([1, 1, 1, 2]))
      await gestures[pick(['paste', 'paste', 'write', 'phrase', 'format', 'convert', 'cut'])]?.()
    },
    convert() {
      const type = pick(BLOCKS)
      done.push(type)
      kivo.updateParagraph(type)
    },
    arrange() {
      const blocks = kivo.editor.scrollPage?.children ?? []
      // Both are drawn independently, so a block can also be its own target.
      const [block, target] = [pick(blocks), pick(blocks)]
      const choice = Math.floor(random() * 3)
      done.push(['duplicate', 'delete', 'drag'][choice] ?? '')
      if (choice === 0) kivo.duplicate()
      else if (choice === 1) kivo.deleteParagraph()
      else kivo.transact(() => keepingSelection(kivo, () => block.insertInto(block.parent ?? target, target)))
    },
  }
  // Repeated presses make one entry in the log, such as "3 Backspace", so that they use up little
  // of what the error message shows.
  async function press(key: string, times = 1): Promise<void> {
    done.push(times > 1 ? `${times} ${key}` : key)
    for (let count = 0; count < times; count++) await page.press(key)
  }

  // Writing has three of twelve entries and is drawn most. The gestures missing here come only
  // from the rarer draw in the loop, which has a share of 15 percent.
  const names = [
    'write',
    'write',
    'write',
    'phrase',
    'phrase',
    'correct',
    'correct',
    'cut',
    'move',
    'move',
    'line',
    'format',
  ]
  // Holds the page as it was after the last round that passed, so an error shows what the failing
  // round started from.
  let before = page.shown
  try {
    // A paste that a test makes up, without any key before it, leaves the browser deaf to the first letter.
    await userEvent.keyboard('x{Backspace}')
    for (let round = 0; round < 40; round++) {
      done.push('|')
      const name =
        random() < 0.85 ? pick(names) : pick(['place', 'place', 'paste', 'over', 'convert', 'arrange'])
      await gestures[name]?.()
      page.expectTreeShowsDocument()
      // While a text is undecided, it may still be shown otherwise than it would be read, so this
      // check waits for a later round.
      if (!isUndecided(kivo)) expectReadAsShown(kivo)
      before = page.shown
    }
    // Of more steps, the first ones are forgotten.
    const { undo } = kivo.getHistory().stack
    if (undo.length < DEFAULT_OPTIONS.maxStack) page.expectAllCanBeUndone()
  } catch (error) {
    // Twenty entries are enough to repeat the last steps; the "|" between them shows where a round
    // began.
    throw new Error(`${done.slice(-20).join(' ')} in ${JSON.stringify(before)}: ${error}`, { cause: error })
  } finally {
    page.close()
  }
})

/** Letters and digits of the document before and behind the caret, or what is selected. */
function lettersAround({ kivo }: TestPage): [string, string] {
  // Comes first so that texts and selection are both taken from the state after it.
  kivo.flush()
  const texts = textsOf(kivo)
  const ends = kivo.editor.selection.getTextSelection()
  // The selection may have been made backwards; the slices below need its earlier end first.
  const [start, end] = ends ? inOrder(ends) : []
  const index = texts.findIndex(({ path }) => path.join() === start?.path.join())
  // What a format has lost comes back with its marks, which can be tags, or a link with its address or label.
  const lettersOf = (text: string): string =>
    text
      .replace(/<\/?\w+>|\]\([^)]*\)|\]\[[^\]]*\]/g, '')
      .match(LETTERS)
      ?.join('') ?? ''
  const all = texts.map(({ text }) => text)
  // Both offsets are applied to this one text. That fits because write asks for the expected
  // letters only when the selection lies within a single block.
  const text = all[index] ?? ''
  // With the caret behind "ab" in "ab [cd](e.f)", the halves are "ab" and "cd": blanks, marks and
  // the address do not count.
  return [
    lettersOf(all.slice(0, index).join('') + text.slice(0, start?.offset)),
    lettersOf(text.slice(end?.offset) + all.slice(index + 1).join('')),
  ]
}

/** Whether a letter that is typed changes nothing but its text. The address of a link stays or goes as a whole. */
function isWrittenAsIs({ kivo }: TestPage): boolean {
  const ends = kivo.editor.selection.getTextSelection()
  if (!ends?.isSelectionInSameBlock) return false
  // The slice takes in one character behind the offset, so a place between "]" and "(" counts as
  // inside. In "[a](b)" the offsets 3 and 4 match, while 5, right before the closing bracket, does
  // not.
  const isInAddress = ({ block: { text }, offset }: SelectionEndpoint): boolean =>
    /\](?:\([^)]*|\[[^\]]*)$/.test(text.slice(0, offset + 1))
  // A mere caret takes nothing away, so it passes even in an address; a selection must have both
  // ends outside.
  return ends.isCollapsed || !(isInAddress(ends.anchor) || isInAddress(ends.focus))
}

/**
 * Combining marks count as part of a word, so no end is found between a letter and its mark. "two
 * words" gives only 3, as the last word has nothing behind it.
 */
const wordEnds = ({ text }: Content): number[] =>
  Array.from(text.matchAll(/(?<=[\p{L}\p{M}\p{N}])(?=[^\p{L}\p{M}\p{N}])/gu), ({ index }) => index)
