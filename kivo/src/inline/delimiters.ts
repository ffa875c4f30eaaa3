import { FORMAT_BY_MARK, markCharacters } from '../config/inlineFormats'
import { isAsciiPunctuation } from '../utils/markdownEscape'
import { codePointBefore } from './characters'

/** A run of one character that may open or close formatted text. */
export interface DelimiterRun {
  readonly char: string
  /** Length of the whole run, however much of it has found a partner. */
  readonly length: number
  /** The characters that have no partner yet, the end exclusive. */
  left: number
  right: number
  readonly canOpen: boolean
  readonly canClose: boolean
}

/** Formatted text, markers included. */
export interface DelimiterSpan {
  readonly start: number
  readonly end: number
  readonly markerLength: number
}

const LOOSE_MARKS = markCharacters(({ marksCount }) => marksCount === 'beside text')

/** Whether a mark counts wherever no blank parts it from the text. */
export const isLooseMark = (char: string): boolean => LOOSE_MARKS.includes(char)

const DIVISIBLE_MARKS = Array.from(markCharacters()).filter(
  (mark) => FORMAT_BY_MARK.has(mark) && FORMAT_BY_MARK.get(mark) !== FORMAT_BY_MARK.get(mark + mark),
)

const WHITESPACE = /[\p{Zs}\t\n\f\r]/u
const PUNCTUATION = /[\p{P}\p{S}]/u
const CJK =
  /[\u3040-\u30ff\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff\uac00-\ud7af\uff66-\uff9d\u{20000}-\u{2ffff}]/u

type CharacterClass = 'whitespace' | 'punctuation' | 'cjk' | 'other'

function classOf(character: string): CharacterClass {
  const code = character.charCodeAt(0)
  if (isAsciiPunctuation(code)) return 'punctuation'
  if (code < 0x80 && code > 0x20) return 'other'
  if (WHITESPACE.test(character)) return 'whitespace'
  if (PUNCTUATION.test(character)) return 'punctuation'
  return CJK.test(character) ? 'cjk' : 'other'
}

/**
 * Whether a run between the characters `before` and `after` opens or closes a format. With `cjkEmphasis`, Chinese,
 * Japanese and Korean characters next to it count as boundaries, since such text has no blanks between words. Between them, "_" is
 * that of a file's name.
 */
export function delimiterFlanking(
  char: string,
  before: string,
  after: string,
  cjkEmphasis = true,
): { canOpen: boolean; canClose: boolean } {
  if (isLooseMark(char)) return { canOpen: /\S/.test(after), canClose: /\S/.test(before) }
  const classBefore = classOf(before)
  const classAfter = classOf(after)
  const isBoundary = (side: CharacterClass) =>
    side === 'whitespace' || side === 'punctuation' || (side === 'cjk' && cjkEmphasis && char !== '_')
  const startsWord = isBoundary(classBefore)
  const endsWord = isBoundary(classAfter)
  return {
    canOpen:
      classAfter !== 'whitespace' &&
      (classAfter !== 'punctuation' || startsWord) &&
      (char !== '_' || startsWord),
    canClose:
      classBefore !== 'whitespace' &&
      (classBefore !== 'punctuation' || endsWord) &&
      (char !== '_' || endsWord),
  }
}

/** Whether the run from `start` to `end` closes a bold Chinese label that runs straight into Latin text: `**注：**Note`. */
export const isCjkLabelCloser = (text: string, start: number, end: number): boolean =>
  end - start === 2 &&
  text[start] === '*' &&
  text[start - 1] === '\uff1a' &&
  CJK.test(codePointBefore(text, start - 1)) &&
  /[A-Za-z\d]/.test(text[end] ?? '')

/** One and two of these mean different formats, so that a run such as "***" may open several. */
export const isDivisible = (char: string): boolean => DIVISIBLE_MARKS.includes(char)

function canPair(opener: DelimiterRun, closer: DelimiterRun): boolean {
  if (opener.char !== closer.char) return false
  if (!isDivisible(closer.char)) return opener.length === closer.length
  const isAmbiguous = opener.canClose || closer.canOpen
  return !isAmbiguous || (opener.length + closer.length) % 3 !== 0 || opener.length % 3 === 0
}

/** Closers of one kind are turned down by the same openers. */
const kindOf = (closer: DelimiterRun): string =>
  `${closer.char}${isDivisible(closer.char) ? closer.length % 3 : closer.length}${closer.canOpen}`

/** The runs that wait for a closer, and how far down they are known not to fit one. */
class Openers {
  private readonly runs: DelimiterRun[] = []
  private readonly refusedBefore = new Map<string, number>()

  push(run: DelimiterRun): void {
    this.runs.push(run)
  }

  /** The nearest opener for `closer`, on top; the openers above it are dropped. */
  findFor(closer: DelimiterRun): DelimiterRun | undefined {
    const nearest = this.runs.at(-1)
    if (!nearest || canPair(nearest, closer)) return nearest
    const kind = kindOf(closer)
    const searchedBefore = this.refusedBefore.get(kind) ?? 0
    for (let index = this.runs.length - 2; index >= 0; index--) {
      const opener = this.runs[index]
      if (!opener || opener.left < searchedBefore) break
      if (!canPair(opener, closer)) continue
      this.runs.length = index + 1
      return opener
    }
    this.refusedBefore.set(kind, closer.left)
    return undefined
  }

  pop(): void {
    this.runs.pop()
  }
}

/**
 * Pairs the runs of a text as CommonMark does and returns the spans in the order in which they begin. Uses up the runs.
 */
export function pairDelimiters(runs: readonly DelimiterRun[]): DelimiterSpan[] {
  const spans: DelimiterSpan[] = []
  const openers = new Openers()
  for (const run of runs) {
    while (run.canClose && run.left < run.right) {
      const opener = openers.findFor(run)
      if (!opener) break
      const isDouble = opener.right - opener.left >= 2 && run.right - run.left >= 2
      const markerLength = !isDivisible(run.char) ? run.length : isDouble ? 2 : 1
      opener.right -= markerLength
      run.left += markerLength
      spans.push({ start: opener.right, end: run.left, markerLength })
      if (opener.left === opener.right) openers.pop()
    }
    if (run.canOpen && run.left < run.right) openers.push(run)
  }
  return spans.sort((a, b) => a.start - b.start)
}
