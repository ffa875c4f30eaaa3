interface TextWord {
  readonly text: string
  /** With the words that hyphens join to it, and the full stop or hyphen behind: "usw" is no word, but "usw." is one. */
  readonly compound: string
  readonly start: number
  readonly end: number
}

const CHUNK = /\S+/g
/** Written out, the curly apostrophe would make the script that holds it twice as large for the browser. */
const WORD = /\p{L}[\p{L}\p{M}]*(?:['\u2019]\p{L}[\p{L}\p{M}]*)*/gu
const COMPOUND = new RegExp(`${WORD.source}(?:-${WORD.source})*[-.]?`, 'gu')
/** Addresses, paths, file names, identifiers and whatever has a digit in it. */
const TECHNICAL = /\p{N}|[\p{L}\p{M}][@_\\/:.]+\p{L}/u
/** Abbreviations and names such as README and JavaScript. */
const UNUSUAL_CAPITALS = /\p{Ll}\p{M}*\p{Lu}|\p{Lu}\p{M}*\p{Lu}/u

/** The words of a text that can be spelt right or wrong. */
export function wordsIn(text: string): TextWord[] {
  const words: TextWord[] = []
  for (const chunk of text.matchAll(CHUNK)) {
    if (TECHNICAL.test(chunk[0])) continue
    for (const { 0: compound, index } of chunk[0].matchAll(COMPOUND)) {
      for (const { 0: word, index: offset } of compound.matchAll(WORD)) {
        if (word.length < 2 || UNUSUAL_CAPITALS.test(word)) continue
        const start = chunk.index + index + offset
        words.push({ text: word, compound, start, end: start + word.length })
      }
    }
  }
  return words
}
