/*
 * Two shortcuts are compared with a full parse: `typedInTokens`, which carries tokens over an
 * edit, and `joinedTokens`, which makes them from the tokens of two texts. Either may give up and
 * return nothing, which is no failure; but what it does return must equal what `parseInline` reads
 * from the whole text. The seed chooses both the syntax settings and the texts, which range from
 * foreign prose and loose marks to well-formed formats.
 */
import { expect } from 'vitest'
import { DEFAULT_FEATURES } from '../config/options'
import { foreignProse } from '../testing/foreignText'
import { testRandomly } from '../testing/randomTest'
import { seededRandom } from '../testing/seededRandom'
import { joinedTokens } from './joinedTokens'
import { parseInline } from './parseInline'
import { typedInTokens } from './typedInTokens'

const MARKS =
  '* ** *** _ __ ~ ~~ == ++ ^ ` `` $ $$ " ( ) [ ] [a] [^ ]( ](u ![ < > <br> <a </a> <!-- {+ +} [- -] \\ \\( \\) & ; : @ . / www. # ： 中 😀 http://x.de/中'.split(
    ' ',
  )
const WORDS =
  'a|1|é|,|bc|d e| | |  |\n| "t" | b="c" |amp|x.de|http|smile|中文|。|，|\u3000|かな|한글|ไทย|?|!|-|\'|’'.split(
    '|',
  )
/** One word keeps them from being what they look like. */
const SPOILT =
  '[a](u "t" b )|<a 1 >|{+ +}|{+ b +}|  b # a|# a # b |$a b$|^a b^|b [a]: u|--b-|www.a b|^中 文^|中：**a**|==http://x.de/中==文**,中 b**|[^。a b](c)|[-  -](c)'.split(
    '|',
  )
/** Between them, a text can be parted. */
const PARTS =
  '<kbd>a b</kbd>|<mark>*c* [d](e)</mark>|H~2~O|2^10^|{+a b+}|[^1]|![a b](c)|[b][a]|[b *c* d](e)|[*f*](g)|![a][a]|**a**|**b**|*c*|_d_|**e *f* g**|~~h~~|i| |\n|  \n|\\\n|`j`|[k](l)|[a]|m, n|$o$|:smile:|&amp;|<br>|x@y.de|http://x.de/p|<http://q>|中：|**中：**'.split(
    '|',
  )
const TYPED = [...'aäz 1,.中。：ไ\u3000*_\n', '  ', 'and ', 'b c']

/** What a seed chooses: the syntax that is on, and texts. */
async function choicesOf(seed: number) {
  // All choices draw from this one sequence, so an added, removed or reordered draw changes what
  // every seed tests from there on.
  const random = seededRandom(seed)
  const below = (count: number): number => Math.floor(random() * count)
  const one = <Item>(items: readonly Item[]): Item => items[below(items.length)] as Item
  const settings = {
    profile: one(['paragraph', 'atx-heading', 'setext-heading', 'table-cell'] as const),
    labels: new Map(random() < 0.5 ? [['a', { href: '/a', title: '' }]] : []),
    options: Object.fromEntries(Object.keys(DEFAULT_FEATURES).map((name) => [name, random() < 0.7])),
  }
  const lines = await foreignProse(random)
  const foreign = (): string => one(lines)
  const made = (): string =>
    Array.from({ length: below(15) }, () => one(random() < 0.4 ? MARKS : WORDS)).join('')
  // The list holds functions and only the chosen one is called, so the others use up no random
  // numbers.
  const text = (): string =>
    one([foreign, made, () => one(SPOILT), () => `${made()} ${one(SPOILT)}${made()}`])()
  // The separator is drawn once per text. In one of four it is empty, and formats touch each other
  // without a blank.
  const withFormats = (): string =>
    Array.from({ length: 1 + below(20) }, () => (random() < 0.04 ? text() : one(PARTS))).join(
      one([' ', ' ', ' ', '']),
    )
  return { random, below, one, settings, text, withFormats }
}

testRandomly(
  'What is typed in a text is read as in a new one',
  [1, 2, 3, 4, 5, 6, 7, 8, 71503110, 336306278],
  async (seed) => {
    const { random, below, one, settings, text: anyText, withFormats } = await choicesOf(seed)
    // Pieces are read with the same labels and options as the whole, but with the profile `inline`
    // instead of that of the block.
    const part = (source: string) => parseInline(source, { ...settings, profile: 'inline' })
    for (let count = 0; count < 100; count++) {
      let text = one([anyText, withFormats])()
      let tokens = parseInline(text, settings)
      for (let step = 0; step < 10; step++) {
        const start = below(text.length + 1)
        // Half of the edits insert only; the others replace one to four characters, fewer at the
        // end of the text. In `abcdef`, start 2, end 4 and a typed `b c` give `abb cef`.
        const end = random() < 0.5 ? start : Math.min(text.length, start + 1 + below(4))
        // Nothing typed makes a deletion, or no change at all when the range is empty too; that
        // has to work as well.
        const typed = random() < 0.4 ? '' : one(random() < 0.1 ? MARKS : TYPED)
        const before = text
        text = text.slice(0, start) + typed + text.slice(end)
        const read = parseInline(text, settings)
        const followed = typedInTokens(tokens, before, text, part)
        if (followed) expect(followed, JSON.stringify({ before, text })).toEqual(read)
        // The followed tokens, not the fresh ones, go into the next step, so ten edits in a row
        // build on each other. After a refusal the fresh ones take over.
        tokens = followed ?? read
      }
    }
  },
)

testRandomly(
  'Texts that are split or joined are read as new ones',
  [1, 2, 3, 4, 5, 6, 7, 8, 266747108, 94376244],
  async (seed) => {
    const { below, one, settings, withFormats } = await choicesOf(seed)
    // An empty text stands for no tokens at all, without asking the parser.
    const read = (source: string) => ({ text: source, tokens: source ? parseInline(source, settings) : [] })
    const part = (source: string) => parseInline(source, { ...settings, profile: 'inline' })
    for (let count = 0; count < 100; count++) {
      const [first, second] = [withFormats(), withFormats()]
      const whole = first + one(['', '', ' ', 'a', '**']) + second
      const place = below(whole.length + 1)
      const marks = one(['', '', '**', '*'])
      // The three cases are a join, the front of a split and the back of a split. With `ab cd`,
      // place 2 and `*`, the split gives `ab*` from the whole as head, and `* cd` from the whole
      // as tail. The joining characters belong to neither side's tokens.
      for (const [joined, head, tail] of [
        [whole, read(first), read(second)],
        [whole.slice(0, place) + marks, read(whole), read('')],
        [marks + whole.slice(place), read(''), read(whole)],
      ] as const) {
        const tokens = joinedTokens(joined, head, tail, part)
        const message = JSON.stringify({ joined, head: head.text, tail: tail.text })
        if (!tokens) continue
        expect(tokens, message).toEqual(parseInline(joined, settings))
        // The tail's list may be shorter after the call. What is left in it must still read like a
        // text of its own that ends with its last token, with offsets counted from 0; an empty
        // list counts as an empty text.
        const left = read(tail.text.slice(0, tail.tokens.at(-1)?.range.end ?? 0))
        expect(tail.tokens, message).toEqual(left.tokens)
      }
    }
  },
)
