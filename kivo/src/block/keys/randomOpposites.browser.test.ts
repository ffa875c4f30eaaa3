import { userEvent } from 'vitest/browser'
import '../../assets/style.css'
import type { FormatType } from '../../config/actions'
import { formatsInRange, isOfType } from '../../inline/formats/formatsInRange'
import { widenToTokens } from '../../inline/formats/tokenRanges'
import { anyOptions } from '../../testing/anyOptions'
import { foreignProse } from '../../testing/foreignText'
import { textsOf } from '../../testing/mouse'
import { TestPage } from '../../testing/press'
import { testRandomly } from '../../testing/randomTest'
import { expectReadAsShown, isUndecided } from '../../testing/readAsShown'
import { seededRandom } from '../../testing/seededRandom'
import type { Content } from '../base/content'
import { Format } from '../content/formattedText'
import { LangInputContent } from '../content/langInputContent'

const FORMATS: readonly FormatType[] = [
  'strong',
  'em',
  'del',
  'u',
  'mark',
  'sup',
  'inline_code',
  'inline_math',
]
const TYPED = [...'xé5.,-+*_~`$()[]{}<>"\'!#&\\:=/ ']

const CHARACTERS = new Intl.Segmenter()

/** Where a gesture is made. */
interface Place {
  readonly page: TestPage
  readonly content: Content
  readonly start: number
  readonly end: number
}

/** A gesture with its opposite; null at a place that has none. */
type Gesture = (place: Place, pick: <T>(values: readonly T[]) => T) => Step | null
type Step = readonly [name: string, ...(string | (() => unknown))[]]

const isCaret = ({ start, end }: Place): boolean => start === end

/** Beside the marks of a format, the word between them is meant; between the two signs of one, no caret can stand. */
const textWithMark = ({ content: { text }, start }: Place): string =>
  `${text.slice(0, start)}¦${text.slice(start)}`

/** What stands between two blanks, or is a letter, comes back by its own key. */
const GESTURES: readonly Gesture[] = [
  (place) => {
    const { content, start } = place
    const isText = ['paragraph.content', 'atxheading.content'].includes(content.blockName)
    // At the start of a heading's text, also of a formatted one, Enter makes room above it.
    const isAbove = content.textAround({ start, end: start }).head.length <= content.firstPlace
    const isInside = start > content.firstPlace && !(isAbove && content.blockName.includes('heading'))
    if (!isCaret(place) || !isText || !isInside) return null
    return ['Enter, Backspace', 'Enter', 'Backspace']
  },
  (place) => {
    const { content, start } = place
    // At the start of a rule, it makes room above that.
    const isRule = content.blockName === 'thematicbreak.content' && start === 0
    const isText = content instanceof Format && !isRule
    return isCaret(place) && isText ? ['Shift+Enter, Backspace', 'Shift+Enter', 'Backspace'] : null
  },
  (place, pick) => {
    const { blockName, firstPlace, text } = place.content
    // Where a line begins, several signs may begin a block, and a rule that they made a text waits until the caret leaves it.
    const isLineStart = place.start <= firstPlace || !text.slice(0, place.start).split('\n').at(-1)?.trim()
    const isOne = isLineStart || blockName === 'thematicbreak.content'
    const signs = Array.from({ length: isOne ? 1 : pick([1, 2, 4]) }, () => pick(TYPED)).join('')
    const type = () => userEvent.keyboard(signs.replace(/[{[]/g, '$&$&'))
    // Before a heading or a rule, ">" makes a quote of it.
    const isQuote = signs === '>' && /heading|break/.test(blockName) && place.start <= firstPlace
    const back = Array.from(signs, () => 'Backspace')
    return isCaret(place) && !isQuote ? [`${signs}, Backspace`, type, ...back] : null
  },
  (place) => {
    const { content, start } = place
    const letter = /[a-z\d]$/i.exec(content.text.slice(0, start))?.[0]
    return isCaret(place) && letter ? [`Backspace, ${letter}`, 'Backspace', `"${letter}"`] : null
  },
  (place) => {
    const { content, start } = place
    const letter = /^[a-z\d]/i.exec(content.text.slice(start))?.[0]
    return isCaret(place) && letter ? [`Delete, ${letter}`, 'Delete', `"${letter}"`] : null
  },
  (place, pick) => {
    const { content, start } = place
    const [, word, marks = ''] = /(?<!\S)\**([a-z\d]+)(?:¦|(\*+)¦(?!\*))/i.exec(textWithMark(place)) ?? []
    if (!isCaret(place) || !word) return null
    const end = start - marks.length
    const select = (): void => content.setCursor(end - word.length, end, true)
    const letters = 'Backspace '.repeat(word.length)
    return [`${word} anew`, pick(['Control+Backspace', letters, select]), `"${word}"`]
  },
  (place, pick) => {
    const word = /(?<!\S)(?:¦\**|\*+¦)([a-z\d]+)(?=\**(?:\s|$))/i.exec(textWithMark(place))?.[1]
    if (!isCaret(place) || !word) return null
    return [`${word} anew`, pick(['Control+Delete', 'Delete '.repeat(word.length)]), `"${word}"`]
  },
  (place, pick) => {
    const { content, page } = place
    if (!(content instanceof Format)) return null
    const type = pick(FORMATS)
    // A selection grows to whole links, whose text may have the format.
    const widened = widenToTokens(content.parse(), place)
    const { neighbors } = formatsInRange(content, widened)
    const isThere = neighbors.some((token) => isOfType(token, type))
    const toggle = (): void => page.kivo.format(type)
    return isThere ? null : [`${type} twice`, toggle, toggle]
  },
  (place) => {
    const data = new DataTransfer()
    const send = (type: string) => () =>
      document.activeElement?.dispatchEvent(
        new ClipboardEvent(type, { clipboardData: data, bubbles: true, cancelable: true }),
      )
    return isCaret(place) ? null : ['cut, paste', send('cut'), send('paste')]
  },
  ({ page }, pick) => {
    const key = pick(['Delete', 'Backspace', 'Enter', 'Tab', '"x"', 'Control+Backspace', 'Control+Delete'])
    const { history } = page.kivo.editor
    history.cutoff()
    const { lastStep } = history
    const undo = () => history.lastStep !== lastStep && page.kivo.undo()
    return [`${key}, undo`, key, undo]
  },
  ({ content, start, end }) => {
    const isLineStart = start === 0 || content.text[start - 1] === '\n'
    const isIndented = isLineStart && (start < end ? content.text.slice(start, end).includes('\n') : false)
    return isIndented ? ['Tab, Shift+Tab', 'Tab', 'Shift+Tab'] : null
  },
]

testRandomly('a gesture and its opposite leave what others wrote', [1, 2, 3, 4], async (seed) => {
  const random = seededRandom(seed)
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
  for (let done = 0; done < 25; ) {
    const lines = await foreignProse(random)
    const parts = lines.join('\n').split(/\n{2,}/)
    // With all text of its only cell, the browser would delete a table.
    const part = random() < 0.1 ? `| ${pick(lines).replaceAll('|', '')} |\n| --- |` : pick(parts)
    if (!part.trim() || part.length > 400 || part.includes('¦')) continue
    const definitions = lines.filter((line) => /^\[[^\]^]+\]: \S+$/.test(line) && !part.includes(line))
    const page = new TestPage(`${part}\n\n¦end\n\n${definitions.join('\n')}`, anyOptions(random))
    let told = ''
    try {
      for (let round = 0; round < 4; round++) {
        const content = pick(textsOf(page.kivo).filter((text) => !(text instanceof LangInputContent)))
        const places = [
          0,
          ...Array.from(CHARACTERS.segment(content.text), ({ index, segment }) => index + segment.length),
        ]
        // People often take all of a text, which chance seldom does.
        const ends = random() < 0.1 ? [0, content.text.length] : [pick(places), pick(places)]
        const [start = 0, end = 0] = ends.sort((a, b) => a - b)
        const place = { page, content, start, end: random() < 0.5 ? start : end }
        content.setCursor(place.start, place.end, true)
        const step = pick(GESTURES)(place, pick)
        if (!step) continue
        const [name, ...gestures] = step
        const before = page.shown
        const markdown = page.kivo.getMarkdown()
        told = `${name} in ${JSON.stringify(before)}`
        for (const gesture of gestures) {
          if (typeof gesture === 'string') await page.press(gesture)
          else await gesture()
          told += `\n  ${JSON.stringify(page.shown)}`
          if (!isUndecided(page.kivo)) expectReadAsShown(page.kivo)
        }
        expectSaved(page, markdown)
        // A line that waits for its author to leave it is still what it was.
        textsOf(page.kivo)
          .find(({ text }) => text === 'end')
          ?.setCursor(0, 0, true)
        expectSaved(page, markdown)
        done++
      }
    } catch (error) {
      throw new Error(`${told}: ${error}`, { cause: error })
    } finally {
      page.close()
    }
  }
})

function expectSaved({ kivo }: TestPage, markdown: string): void {
  kivo.flush()
  const saved = kivo.getMarkdown()
  if (saved !== markdown) throw new Error(`${markdown} is saved as ${saved}`)
}
