/*
 * Runs the same random steps twice on the same document, once with a key event for each letter and
 * once by composing the words, and expects the page to show the same after every step. The
 * document, the place of the caret and the steps are drawn before the first run, so that nothing
 * random differs between the two.
 */
import { expect } from 'vitest'
import { cdp } from 'vitest/browser'
import '../assets/style.css'
import type { FormatType } from '../config/actions'
import { textsOf } from '../testing/mouse'
import { compose, TestPage } from '../testing/press'
import { testRandomly } from '../testing/randomTest'
import { seededRandom } from '../testing/seededRandom'

const BLOCKS = [
  ...['', '', 'a **b** c', '*a* `b` ~~c~~', '[a](b) d', 'a $x$ b', 'a\nb', 'a- b', '---', 'Title\n==='],
  ...['# a **b**', '- a\n- b', '- [ ] a', '1. a', '> a\n> b', '```js\na b\n```', '    code'],
  ...['$$\na\n$$', '<div>\na\n</div>', '| a | **b** |\n| --- | --- |\n| c |  |'],
]
const KEYS = [
  ...['Backspace', 'Delete', 'Control+Backspace', 'Enter', 'Shift+Enter', 'ArrowLeft', 'ArrowRight'],
  ...['Home', 'End', 'End', 'Shift+ArrowRight', 'Shift+ArrowLeft', 'Shift+Home', 'Control+Shift+ArrowLeft'],
  ...['" "', '"**"', '"("', '"("', '"["', '"]"', '"`"', '"~~"', '"- "', '"# "', '"1. "', '"$"', '"<"'],
  ...['"\'"', '"](u)"', '"."'],
]
const FORMATS: readonly FormatType[] = ['strong', 'em', 'inline_code', 'u', 'link']
const WORDS = ['q', 'qu', 'www', 'é', '1']

/** A word for the keyboard or an input method, a key, or a format for what comes next. */
type Step = { readonly word: string } | { readonly keys: string } | { readonly format: FormatType }

testRandomly(
  'what is composed leaves what typing leaves',
  [1, 452296908, 963160008, 506758455, 92830513],
  async (seed) => {
    const random = seededRandom(seed)
    const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
    for (let count = 0; count < 5; count++) {
      const markdown = `start\n\n${pick(BLOCKS)}\n\nend`
      // Kept as fractions, because each run opens a page of its own and works out the text and
      // offsets there. A start of 0.5 in a text of five characters is floor(0.5 * 6) = 3.
      const [text, start, end] = [random(), random(), random()]
      // About 45% of the steps are words, 47% keys and 8% formats.
      const steps = Array.from({ length: 6 }, (): Step => {
        if (random() < 0.45) return { word: pick(WORDS) }
        return random() < 0.85 ? { keys: pick(KEYS) } : { format: pick(FORMATS) }
      })

      /** What the page shows after each step, and when the text is left. */
      const write = async (writeWord: (word: string) => Promise<void>): Promise<string[]> => {
        const page = new TestPage(`¦${markdown}`)
        try {
          // Leaves out the paragraphs "start" and "end". If the block between them has no text, no
          // caret is set.
          const texts = textsOf(page.kivo).slice(1, -1)
          const content = texts[Math.floor(text * texts.length)]
          const length = (content?.text.length ?? 0) + 1
          const caret = Math.floor(start * length)
          // In about 70% of the cases a caret, otherwise a selection, whose end may lie before its
          // start.
          content?.setCursor(caret, end < 0.7 ? caret : Math.floor(end * length), true)
          const seen = [page.shown]
          for (const step of steps) {
            if ('word' in step) await writeWord(step.word)
            else if ('keys' in step) await page.press(step.keys)
            else page.kivo.format(step.format)
            // The step is part of the entry, so that a difference between the lists names the step
            // it came from.
            seen.push(`${JSON.stringify(step)}: ${page.shown}`)
          }
          await page.press('Control+End')
          return [...seen, page.shown]
        } finally {
          page.close()
        }
      }
      const typed = await write(pressLetters)
      expect(await write((word) => compose(['n', word]))).toEqual(typed)
    }
  },
)

/** Presses a key for each letter. On an English keyboard, some have none, and come without a key. */
async function pressLetters(word: string): Promise<void> {
  // Each event is awaited, which keeps the letters in order.
  for (const key of word) {
    await cdp().send('Input.dispatchKeyEvent', { type: 'keyDown', key, text: key })
    await cdp().send('Input.dispatchKeyEvent', { type: 'keyUp', key })
  }
}
