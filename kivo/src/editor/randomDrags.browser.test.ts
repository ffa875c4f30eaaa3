/*
 * Drags with the mouse through random documents whose words and addresses each have a name of
 * their own, so that a lost one can be told. The first test selects between the borders of words,
 * then drags the selection elsewhere or presses a key, for up to eight rounds on one page. The
 * second drags between any two points and checks that a key leaves what was outside the selection.
 * Both draw from a seed, and a failure reports the places used and the document before.
 */
import { expect } from 'vitest'
import '../assets/style.css'
import type { Content } from '../block/base/content'
import { findContentDOM } from '../inline/pagePosition'
import { anyOptions } from '../testing/anyOptions'
import { dragSelection, edgeOf, frames, mouse, type Point, pointAt, textsOf } from '../testing/mouse'
import { TestPage } from '../testing/press'
import { testRandomly } from '../testing/randomTest'
import { expectReadAsShown, isUndecided } from '../testing/readAsShown'
import { seededRandom } from '../testing/seededRandom'

/** Each "Q" becomes a word of its own, each "U" an address. */
const LINES = [
  ...[
    'Q Q Q',
    'Q **Q Q** Q',
    '**Q Q** Q',
    'Q _Q_',
    'Q **Q *Q***',
    'Q **Q**Q',
    'Q ~~Q~~ ==Q==',
    '<u>Q Q</u> Q',
  ],
  ...['[Q Q](U) Q', 'Q [Q](U)', 'Q [**Q Q**](U)', 'Q [Q][r]', 'Q ![Q](U)', 'Q[^1] Q'],
  ...['`Q Q` Q', 'Q $Q$ Q', '\\*Q Q\\*', 'Q &amp; Q', 'Q :tada: Q'],
]
/**
 * Each block calls `line` for every place it fills, so its lines differ. Plain paragraphs are 4 of
 * the 17 entries.
 */
const BLOCKS: readonly ((line: () => string) => string)[] = [
  ...Array<(line: () => string) => string>(4).fill((line) => line()),
  (line) => `${line()}\\\n${line()}`,
  (line) => `## ${line()} ##`,
  (line) => `${line()}\n---`,
  (line) => `> ${line()}\n>\n> ${line()}`,
  (line) => `- ${line()}\n- ${line()}\n  - ${line()}`,
  (line) => `- [ ] ${line()}\n- [x] ${line()}`,
  (line) => `1. ${line()}\n\n   ${line()}\n2. ${line()}`,
  (line) => `| ${line()} | Q |\n| --- | --- |\n| ${line()} | Q |`,
  (line) => `[^1]: ${line()}`,
  () => '```\nQ Q\n  Q\n```',
  () => '    Q Q\n    Q',
  () => '$$\nQ\n$$',
  () => '<div>\nQ Q\n</div>',
]
/**
 * Addresses are left out, since these words are looked for to be clicked. Used with `match`, the
 * global flag carries no position over from one text to the next.
 */
const WORD = /Q[a-z]{2}/g

testRandomly(
  'text that is dragged loses no word and no address',
  [1, 183981193, 120663448, 392536022],
  async (seed) => {
    const random = seededRandom(seed)
    const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
    let count = 0
    // Counts in two letters: the first sign gets "aa", the 28th "bb", as 27 / 26 is cut to 1 and
    // 27 % 26 is 1. The count goes up in the second argument, after the first has used it.
    const named = (text: string): string =>
      text.replace(/[QU]/g, (sign) => sign + String.fromCharCode(97 + count / 26, 97 + (count++ % 26)))
    const blocks = Array.from({ length: 3 }, () => pick(BLOCKS)(() => pick(LINES)))
    const page = new TestPage(named(`¦Q\n\n${blocks.join('\n\n')}\n\n[r]: U`), {
      ...anyOptions(random),
      footnote: true,
    })
    const { kivo } = page
    const done: string[] = []

    const placeIn = (text: Content): Point => {
      const isHeading = text.blockName === 'atxheading.content'
      if (random() < 0.1) {
        // Left of a heading stands the button that folds what is below.
        const side = isHeading ? 'right' : pick(['left', 'right'] as const)
        done.push(`${side} of ${text.text}`)
        return edgeOf(text, side)
      }
      // A name has three characters, so 0 and 3 are its borders and no word is cut. The texts
      // passed in hold at least one word.
      const [word, offset] = [pick(text.text.match(WORD) ?? []), isHeading ? 3 : pick([0, 3])]
      done.push(`${word}:${offset}`)
      return pointAt(kivo, word, offset)
    }
    const textsWithWords = (): Content[] =>
      textsOf(kivo).filter((text) => text.text.match(WORD) && isInSight(text))

    async function select(): Promise<void> {
      const text = pick(textsWithWords())
      const point = placeIn(text)
      // Three in five selections are drags, the others double or triple clicks.
      const clicks = pick([0, 0, 0, 2, 3])
      done.push(`${clicks} clicks`)
      if (clicks === 0) await dragSelection(point, placeIn(random() < 0.2 ? pick(textsWithWords()) : text))
      // A double or triple click needs the clicks before it too, each with its own count.
      for (let clickCount = 1; clickCount <= clicks; clickCount++) {
        await mouse('mousePressed', ...point, { clickCount })
        await mouse('mouseReleased', ...point, { clickCount })
      }
    }
    async function drag(): Promise<void> {
      // The browser's range would hold the buttons between two texts.
      const isInText = kivo.editor.selection.getTextSelection()?.isSelectionInSameBlock
      const [range] = isInText ? [document.getSelection()?.getRangeAt(0)] : []
      // Takes the first piece of the selection that is wide enough to be hit in its middle.
      const rect = [...(range?.getClientRects() ?? [])].find(({ width }) => width > 1)
      // Moving a part of a word, as in "Qa¦b", would change the words without any fault of the
      // drag.
      const isWordCut = /[QU][a-z]?¦[a-z]/.test(page.shown)
      if (!rect || isWordCut) return
      const from: Point = [rect.left + rect.width / 2, rect.top + rect.height / 2]
      const to = placeIn(pick(textsWithWords()))
      const keys = { ctrlKey: random() < 0.3 }
      const words = wordsIn(page)
      await mouse('mousePressed', ...from)
      // A short move first, so that the browser starts a drag before the pointer is at its target.
      await mouse('mouseMoved', from[0] + 5, from[1], keys)
      await mouse('mouseMoved', ...to, keys)
      await mouse('mouseReleased', ...to, keys)
      expect(wordsIn(page)).toEqual(words)
    }

    let before = page.shown
    try {
      for (let round = 0; round < 8 && textsWithWords().length > 0; round++) {
        before = page.shown
        // Emptied and not replaced, as the functions above write to this array. A failure thus
        // tells of its own round, which began with `before`.
        done.length = 0
        await select()
        done.push(`in ${page.shown}`)
        // Words are compared within `drag` alone, since the keys may rightly delete some.
        if (random() < 0.7) await drag()
        else await page.press(pick(['"z"', 'Backspace', 'Enter']))
        page.expectTreeShowsDocument()
        if (!isUndecided(kivo)) expectReadAsShown(kivo)
      }
      page.expectAllCanBeUndone()
    } catch (error) {
      throw new Error(`${done.join(' ')} after ${JSON.stringify(before)}: ${error}`, { cause: error })
    } finally {
      page.close()
    }
  },
)

testRandomly(
  'a key after a drag from anywhere to anywhere changes only what is selected',
  [690731790, 997728436],
  async (seed) => {
    const random = seededRandom(seed)
    const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
    let count = 0
    const named = (text: string): string =>
      text.replace(/[QU]/g, (sign) => sign + String.fromCharCode(97 + count / 26, 97 + (count++ % 26)))
    const blocks = Array.from({ length: 4 }, () => pick(BLOCKS)(() => pick(LINES)))
    const page = new TestPage(named(`¦Q\n\n${blocks.join('\n\n')}`), {
      ...anyOptions(random),
      footnote: true,
    })
    const { kivo } = page
    const before = page.shown
    const { left, top, width, height } = kivo.domNode.getBoundingClientRect()
    const anywhere = (): Point => [left + random() * Math.min(width, 300), top + random() * height]
    const [from, to, key] = [anywhere(), anywhere(), pick(['"z"', 'Backspace', 'Enter', 'Control+x'])]
    try {
      await frames()
      await dragSelection(from, to)
      await frames()
      const selected = page.shown
      // Within a drawing, words can be marked to be copied.
      const isToCopy = !findContentDOM(document.getSelection()?.anchorNode ?? null)
      await page.press(key)
      if (isToCopy) return
      try {
        if (key === '"z"') expect(page.shown).toContain('z')
        // The language of code is not shown with its caret, nor are selected cells.
        const [first = '', last = ''] = selected.split('¦').length === 3 ? selected.split(/¦[^¦]*¦/) : []
        // From "Qaa ¦Qab¦ Qac", the words Qaa and Qac have to stay. A word that the selection cuts
        // does not count, and the space keeps the two sides from forming a new one. With a mere
        // caret the list is empty and asks for nothing.
        const kept = `${first.replace(/[QU][a-z]?$/, '')} ${last}`.match(WORD) ?? []
        expect(wordsIn(page)).toEqual(expect.arrayContaining(kept))
        if (!isUndecided(kivo)) expectReadAsShown(kivo)
        page.expectAllCanBeUndone()
      } catch (error) {
        throw new Error(`${key} in ${selected}: ${error}`, { cause: error })
      }
    } catch (error) {
      throw new Error(`${from} to ${to} in ${JSON.stringify(before)}: ${error}`, { cause: error })
    } finally {
      page.close()
    }
  },
)

/**
 * The caret sign is taken out first, as it may stand within a word. As a set, a word that was
 * copied by a drag counts once.
 */
const wordsIn = ({ shown }: TestPage): string[] =>
  [...new Set(shown.replaceAll('¦', '').match(/[QU][a-z]{2}/g))].sort()

/** Whether a text can be clicked: what it stands for may be drawn in its place. */
function isInSight({ domNode }: Content): boolean {
  // Tests a point near the left edge at half height. Outside the window there is no element, and
  // the answer is false.
  const { left, top, height } = domNode.getBoundingClientRect()
  return domNode.contains(document.elementFromPoint(left + 5, top + height / 2))
}
