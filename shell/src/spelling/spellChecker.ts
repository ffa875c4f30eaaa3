/*
 * Decides word by word whether a spelling is accepted: first by script, then by the user's own
 * words, last by Hunspell. Typographic apostrophes are made plain only for Hunspell; callers get
 * their words back as they wrote them.
 */
import { join } from 'node:path'
import { createHunspellFromFiles, type Hunspell } from 'hunspell-wasm'

/** Checks words against a dictionary and the user's own words. */
export class SpellChecker {
  readonly #dictionary: Hunspell
  readonly #script: RegExp
  #own: ReadonlySet<string> = new Set()

  static async load(folder: string, language: string): Promise<SpellChecker> {
    const dictionary = await createHunspellFromFiles(join(folder, 'index.aff'), join(folder, 'index.dic'))
    return new SpellChecker(dictionary, language)
  }

  constructor(dictionary: Hunspell, language: string) {
    this.#dictionary = dictionary
    this.#script = scriptOf(language)
  }

  useOwnWords(words: readonly string[]): void {
    // Replaces the whole list, so callers pass all words, not just new ones.
    this.#own = new Set(words)
  }

  misspelled(words: readonly string[]): string[] {
    return words.filter((word) => !this.#isCorrect(word))
  }

  suggestions(word: string): string[] {
    return this.#dictionary.getSpellingSuggestions(plainApostrophes(word))
  }

  #isCorrect(word: string): boolean {
    // A dictionary knows nothing of words in another script.
    return (
      !this.#script.test(word) || this.#isOwn(word) || this.#dictionary.testSpelling(plainApostrophes(word))
    )
  }

  /** A user's word may also be capitalised, or have a possessive ending. */
  #isOwn(word: string): boolean {
    // For `Qwert’s` the owner is `Qwert`, and its lower case `qwert` is found among the own words.
    const owner = word.replace(/['’]s$/, '')
    return [word, owner, word.toLowerCase(), owner.toLowerCase()].some((form) => this.#own.has(form))
  }
}

function plainApostrophes(word: string): string {
  return word.replaceAll('’', "'")
}

function scriptOf(language: string): RegExp {
  // `ko` maximizes to the script `Kore`, which is no Unicode script property, hence `Hang` below.
  const script = new Intl.Locale(language).maximize().script ?? 'Latn'
  return new RegExp(`^[\\p{Script=${script === 'Kore' ? 'Hang' : script}}\\p{M}'’.-]+$`, 'u')
}
