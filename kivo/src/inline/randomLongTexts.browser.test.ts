/*
 * Random keys, caret moves, undo and redo are run on one very long paragraph or heading in a real
 * page. After each act the page must match the document, and the tokens that the engine holds for
 * each paragraph must equal a fresh parse of its text. At the end all must be undoable. The seed
 * determines the choices, so a failing run can be repeated.
 */
import { expect } from 'vitest'
import { textsOf } from '../testing/mouse'
import { TestPage } from '../testing/press'
import { testRandomly } from '../testing/randomTest'
import { seededRandom } from '../testing/seededRandom'
import { parseInline } from './parseInline'

/** Few of them make a text that is too long to be read anew at each key. */
const LONG = 'word '.repeat(20)
const PARTS = [
  `**${LONG}a**`,
  `*${LONG}b*`,
  LONG,
  '[f](g)',
  '`h`',
  '~~i~~ **j**',
  '$k$',
  'l\n',
  `**${LONG}*n* o**`,
]
const KEYS = [
  ...['Enter', 'Enter', 'Enter Enter', 'Backspace', 'Home Backspace', 'End Delete', 'Shift+Enter'],
  ...['"a"', '" **b** "', 'ArrowUp', 'ArrowDown', 'Control+b', 'Shift+ArrowDown'],
]

testRandomly(
  'long paragraphs and headings that are split, typed in and joined stay equal in page and document, and are read as new ones',
  [1, 2, 3],
  async (seed) => {
    const random = seededRandom(seed)
    const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
    const parts = random() < 0.5 ? [`**${LONG}a**`] : PARTS
    // With the single part this gives 800 times 105 characters and 799 blanks, 84,799 in all.
    const text = Array.from({ length: 800 }, () => pick(parts)).join(' ')
    // A heading ends at its line, so the line feeds of the parts become blanks there.
    const page = new TestPage(random() < 0.5 ? `|${text}` : `# |${text.replaceAll('\n', ' ')}`)
    const { kivo } = page
    const done: string[] = []
    try {
      while (done.length < 30) {
        // `frame` lets an animation frame and a timeout pass, so that work put off until then also
        // happens between keys.
        const act = random() < 0.6 ? pick(KEYS) : pick(['place', 'place', 'undo', 'redo', 'frame'])
        done.push(act)
        if (act === 'place') {
          const text = pick(textsOf(kivo))
          const place = Math.floor(random() * (text.text.length + 1))
          text.setCursor(place, place, true)
        } else if (act === 'undo') kivo.undo()
        else if (act === 'redo') kivo.redo()
        else if (act === 'frame')
          await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
        else await page.press(act)
        page.expectTreeShowsDocument()
        // Blocks other than paragraphs are covered by the tree check only.
        for (const text of textsOf(kivo))
          if (text.blockName === 'paragraph.content')
            expect(kivo.editor.inlineEngine.tokensOf(text)).toEqual(parseInline(text.text))
      }
      page.expectAllCanBeUndone()
    } catch (error) {
      // The last twelve acts usually tell enough; the cause keeps the full error.
      throw new Error(`After ${done.slice(-12).join(' ')}: ${String(error).slice(0, 2000)}`, { cause: error })
    } finally {
      page.close()
    }
  },
)
