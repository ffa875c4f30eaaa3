/*
 * Builds random lines out of small formatted pieces and compares what the parser shows after an
 * edit with the letters expected from the raw string. Each line is split at every place, loses one
 * letter throughout, and has a random range cut out and taken.
 */
import { expect } from 'vitest'
import { testRandomly } from '../../testing/randomTest'
import { seededNumbers } from '../../testing/seededRandom'
import { changedText } from '../../utils/textChange'
import { parseInline } from '../parseInline'
import { tokensToPlainText } from '../projections'
import { cutText, splitText, takeText } from './cutFormats'
import { withoutEmptyFormats } from './cutParts'

/**
 * No piece may hold "|", and an address must be free of letters, as `lettersOf` would count them
 * as text.
 */
const PARTS =
  'a|b c|d,|e.|(f)|中|**a**|*b*|_c_|__i__|~~j~~|==k==|**d *e* f**|*d **e** f*|***m***|***n** o*|**x y**|*x y*|*x, y*|*x-y*|*«x» y*|**x y.**|_x y_|~~x y~~|[g *h* i](#)|**[l](#)**|<u>k</u>'.split(
    '|',
  )
const MARK = /[*_~=<>[\]()#/]/

testRandomly(
  'Text that is split, cut or taken shows the same letters, and no marks',
  [1, 2, 3, 4, 109968022],
  (seed) => {
    const below = seededNumbers(seed)
    const read = (text: string) =>
      parseInline(text, { profile: 'inline', options: { highlightSyntax: true, superSubScript: true } })
    // Marker characters stay in, so that a mark which has become plain text makes the comparison
    // fail.
    const shown = (text: string): string => tokensToPlainText(read(text)).replace(/[\s,.()«»-]/g, '')
    for (let count = 0; count < 200; count++) {
      const text = Array.from({ length: 1 + below(5) }, () => PARTS[below(PARTS.length)]).join(' ')
      const source = { text, parse: (part = text) => read(part) }
      const lettersOf = (part: string): string => part.replace(/<\/?u>|[^\p{L}]/gu, '')
      for (let place = 0; place <= text.length; place++) {
        const { head, tail } = splitText(source, { start: place, end: place })
        expect(shown(head) + shown(tail), `${text.slice(0, place)}|${text.slice(place)}`).toBe(
          lettersOf(text),
        )
      }
      const letter = PARTS[below(PARTS.length)]?.match(/\p{L}/u)?.[0] ?? ''
      // The letter drawn from "<u>k</u>" is the "u" of its tag: the lookbehind spares tags, so
      // nothing is taken then.
      const taken = [...text.matchAll(new RegExp(`(?<!</?)${letter}`, 'gu'))].map(({ index }) => ({
        start: index,
        end: index + 1,
        insert: '',
      }))
      expect(shown(changedText(text, withoutEmptyFormats(source, taken))), `${text} without ${letter}`).toBe(
        lettersOf(text).replaceAll(letter, ''),
      )
      // Looks at the characters on both sides: in "**x y**" place 2 is skipped for "*x", while 3
      // is used.
      const isInMark = (place: number): boolean => MARK.test(text.slice(Math.max(0, place - 1), place + 1))
      const [start = 0, end = 0] = [below(text.length + 1), below(text.length + 1)].toSorted((a, b) => a - b)
      if (isInMark(start) || isInMark(end)) continue
      const [before, range, behind] = [text.slice(0, start), text.slice(start, end), text.slice(end)]
      const message = `${before}{${range}}${behind}`
      expect(shown(cutText(source, { start, end }).text), message).toBe(lettersOf(before + behind))
      expect(shown(takeText(source, { start, end })), message).toBe(lettersOf(range))
    }
  },
)
