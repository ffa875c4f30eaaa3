let segmenter: Intl.Segmenter | undefined

function segmentsOf(text: string): Intl.Segments {
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' })
  return segmenter.segment(text)
}

/** The characters of a text as a reader counts them, one after the other. */
export function* graphemeClusters(text: string): Generator<{ start: number; end: number }> {
  for (const { index, segment } of segmentsOf(text)) yield { start: index, end: index + segment.length }
}

/** UTF-16 length of the first character; 0 for an empty text. */
export function firstGraphemeLength(text: string): number {
  return segmentsOf(text).containing(0)?.segment.length ?? 0
}

/** Two of these are two characters. To know the others the browser loads its tables, which the first key would wait for. */
const PLAIN_END = /^[ -~]{2}$/

/** UTF-16 length of the last character; 0 for an empty text. */
export function lastGraphemeLength(text: string): number {
  if (PLAIN_END.test(text.slice(-2))) return 1
  return segmentsOf(text).containing(text.length - 1)?.segment.length ?? 0
}

/** More than a character holds. */
const REACH = 40

/** Whether two texts meet inside of a character, as where letters of Hindi join. */
export function meetInGrapheme(before: string, behind: string): boolean {
  if (/^(?:[ -~]|$)/.test(behind)) return false
  const end = before.slice(-REACH)
  const character = segmentsOf(end + behind.slice(0, REACH)).containing(end.length)
  return character !== undefined && character.index < end.length
}

/** Emoji, flags and keys. */
const PICTURE = /\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20E3/u

/**
 * UTF-16 length of what Backspace takes: the last sign of a character that is typed sign by sign, as in Hindi or Thai, so that
 * a wrong vowel can be mended. A letter with its accent and a picture go whole.
 */
export function lastSignLength(text: string): number {
  const character = text.slice(text.length - lastGraphemeLength(text))
  const isOne = PICTURE.test(character) || Array.from(character.normalize()).length <= 1
  return isOne ? character.length : (Array.from(character).at(-1)?.length ?? 0)
}
