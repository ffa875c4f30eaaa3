import type { Path } from '../engine'
import { type BlockState, childrenOf } from '../state/blockState'
import { type FoundPlace, findAgain } from '../utils/findAgain'
import { type BlockText, textAt, textsOf } from './sourcePosition'
import type { TextPoint } from './types'

type Records = readonly BlockState[]

/**
 * A place in a document by what is written around it: so it is found again in another version, even where another program
 * has written that in its own form. A `SEAM` stands between the texts of two blocks.
 */
export interface TextPlace {
  readonly before: string
  readonly after: string
}

const SEAM = '\0'

/** The forms of a text differ in all else: marks, blanks and line breaks. */
const LETTERS = /[A-Za-z0-9\u00a1-\uffff]+/
const lettersOf = (text: string): string => text.replace(/[^A-Za-z0-9\u00a1-\uffff]+/g, '')

/** Without regard to line breaks. */
const blanked = (marks: string): string => marks.replace(/\s/g, ' ')

/** With up to `reach` characters on each side. Null when the document has no such text. */
export function placeOf(
  records: Records,
  { path, offset }: TextPoint,
  reach = Number.POSITIVE_INFINITY,
): TextPlace | null {
  const text = textAt(records, path)
  if (text === null) return null
  const gather = (own: string, step: Step): string[] => {
    const texts = [own]
    let { length } = own
    for (const other of textsBeside(records, path, step)) {
      if (length >= reach) break
      // Joining copies all of a text.
      texts.push(step > 0 ? other.slice(0, reach) : other.slice(-reach))
      length += other.length
    }
    return texts
  }
  return {
    before: gather(text.slice(0, offset), -1).reverse().join(SEAM).slice(-reach),
    after: gather(text.slice(offset), 1).join(SEAM).slice(0, reach),
  }
}

/** The start of the first text in a block. The steps lead to it from child to child. */
export function startOf(records: Records, [index = 0, ...steps]: readonly number[]): TextPoint | null {
  const path: Path = [index]
  let state = records[index]
  while (state && 'children' in state) {
    const step = steps.shift() ?? 0
    path.push('children', step)
    state = state.children[step]
  }
  return state ? { path: [...path, 'text'], offset: 0 } : null
}

/** Forth or back through the document. */
type Step = 1 | -1

/** The texts beside the one at `path`, nearest first. They are read one by one: a list can be as long as a book. */
function* textsBeside(records: Records, [index, key, ...inner]: Path, step: Step): Generator<string> {
  const own = records[Number(index)]
  if (own && key === 'children') {
    yield* textsBeside(childrenOf(own), inner, step)
  } else if (own) {
    // A code block has its language as well.
    const texts = textsOf([own]).map(({ text }) => text)
    yield* step > 0 ? texts.slice(key === 'text' ? texts.length : 1) : texts.slice(0, key === 'text' ? -1 : 0)
  }
  yield* textsFrom(records, Number(index) + step, step)
}

function* textsFrom(records: Records, first: number, step: Step): Generator<string> {
  for (let index = first; ; index += step) {
    const state = records[index]
    if (!state) return
    const children = childrenOf(state)
    if (children.length > 0) {
      yield* textsFrom(children, step > 0 ? 0 : children.length - 1, step)
    } else {
      const texts = textsOf([state]).map(({ text }) => text)
      yield* step > 0 ? texts : texts.reverse()
    }
  }
}

/** Where a place is in other records; null when these have no texts. The start of a selection stays with what follows. */
export function pointAt(records: Records, place: TextPlace, isStart = false): TextPoint | null {
  const own = ownTextOf(place)
  const isBehind = !LETTERS.test(own.end) || (LETTERS.test(own.start) && !isStart)
  const texts = letteredTextsOf(records)
  const found = findLetters(texts, place, own, isBehind)
  const last = texts.findLastIndex(({ letters, start }) => letters !== '' && start < found.offset)
  const next = texts.findIndex(({ letters, start }) => start + letters.length > found.offset)

  const hasLetters = LETTERS.test(own.start + own.end)
  const empty = hasLetters ? undefined : texts[last + textsSinceLetter(place)]
  if (empty?.letters === '')
    return { path: empty.path, offset: Math.min(own.start.length, empty.text.length) }
  const text = texts[isBehind ? last : next] ?? texts[isBehind ? next : last] ?? texts[0]
  if (!text) return null
  // The text of the place has gone: it stood outside the marks of the others.
  if (!hasLetters) return { path: text.path, offset: text === texts[last] ? text.text.length : 0 }
  const inText = { ...found, offset: found.offset - text.start }
  return { path: text.path, offset: spotIn(text.text, inText, own, isBehind) }
}

/**
 * Where the empty paragraph in which a place was has to be among other records, since Markdown has no place for it. Null for a
 * place in any other text.
 */
export function roomFor(records: Records, place: TextPlace): number | null {
  const { start, end } = ownTextOf(place)
  const found = pointAt(records, place)
  if (start || end || (found && textAt(records, found.path) === '')) return null
  const texts = place.before.split(SEAM)
  const above = texts.slice(0, texts.findLastIndex(Boolean) + 1).join(SEAM)
  const point = above ? pointAt(records, { before: above, after: place.after }) : null
  return point ? Number(point.path[0]) + 1 : 0
}

/** The two parts of the text in which a place is. */
interface OwnText {
  readonly start: string
  readonly end: string
}

const ownTextOf = ({ before, after }: TextPlace): OwnText => ({
  start: before.slice(before.lastIndexOf(SEAM) + 1),
  end: after.split(SEAM, 1)[0] ?? '',
})

interface LetteredText extends BlockText {
  readonly letters: string
  /** How many letters there are in the texts before. */
  readonly start: number
}

function letteredTextsOf(records: Records): LetteredText[] {
  let end = 0
  return textsOf(records).map(({ path, text }) => {
    const letters = lettersOf(text)
    end += letters.length
    return { path, text, letters, start: end - letters.length }
  })
}

function findLetters(
  texts: readonly LetteredText[],
  place: TextPlace,
  own: OwnText,
  isBehind: boolean,
): FoundPlace {
  const only = onlyOneLike(own.start + own.end, place, texts)
  if (only) return { offset: only.start + lettersOf(own.start).length, neighbour: 'before' }
  const all = texts.map(({ letters }) => letters).join('')
  return findAgain(lettersOf(place.before), lettersOf(place.after), all, isBehind)
}

/** The text with the same letters, unless there are, or were, several. It may have moved anywhere. */
function onlyOneLike(
  text: string,
  { before, after }: TextPlace,
  texts: readonly LetteredText[],
): LetteredText | null {
  const letters = lettersOf(text)
  const alike = letters ? texts.filter((other) => other.letters === letters) : []
  const others = [...before.split(SEAM).slice(0, -1), ...after.split(SEAM).slice(1)]
  const isOnlyOne = alike.length === 1 && !others.some((other) => lettersOf(other) === letters)
  return (isOnlyOne && alike[0]) || null
}

/** How many texts there are from the last one that has letters to the one of the place. */
function textsSinceLetter({ before }: TextPlace): number {
  const texts = before.split(SEAM).reverse()
  const distance = texts.findIndex((text) => LETTERS.test(text))
  return distance < 0 ? texts.length : distance
}

/** A place among the marks and blanks between two letters: as far from one of them as before, if these are still the same. */
function spotIn(text: string, { offset, neighbour }: FoundPlace, own: OwnText, isBehind: boolean): number {
  const start = endOfLetters(text, offset, neighbour === null)
  const length = text.slice(start).search(LETTERS)
  const end = length < 0 ? text.length : start + length
  const marks = blanked(text.slice(start, end))
  const behind = blanked(own.start.split(LETTERS).at(-1) ?? '')
  const ahead = blanked(own.end.split(LETTERS, 1)[0] ?? '')
  const fromStart = marks.startsWith(behind) ? start + behind.length : null
  const fromEnd = marks.endsWith(ahead) ? end - ahead.length : null
  return isBehind && neighbour !== 'after' ? (fromStart ?? fromEnd ?? start) : (fromEnd ?? fromStart ?? end)
}

/** Where so many letters of a text end, or the word that they end in. */
function endOfLetters(text: string, count: number, isWhole: boolean): number {
  let [end, left] = [0, count]
  for (const { 0: word, index } of left > 0 ? text.matchAll(new RegExp(LETTERS, 'g')) : []) {
    end = index + (isWhole ? word.length : Math.min(left, word.length))
    left -= word.length
    if (left <= 0) break
  }
  return end
}

/** A place in a plain text, where each line is a text of its own. */
export function placeInLines({ before, after }: TextPlace): TextPlace {
  return { before: before.replaceAll('\n', SEAM), after: after.replaceAll('\n', SEAM) }
}

export function positionInLines(text: string, place: TextPlace): { line: number; ch: number } {
  const lines = text.split('\n').map((line): BlockState => ({ name: 'paragraph', text: line }))
  const point = pointAt(lines, place)
  return { line: Number(point?.path[0] ?? 0), ch: point?.offset ?? 0 }
}
