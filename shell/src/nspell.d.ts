/**
 * Declares the types of nspell, whose checker is built from affixes and words given as bytes.
 */
declare module 'nspell' {
  interface Dictionary {
    correct(word: string): boolean
    suggest(word: string): string[]
  }
  export default function nspell(affixes: Uint8Array, words: Uint8Array): Dictionary
}
