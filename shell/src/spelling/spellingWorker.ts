import { parentPort } from 'node:worker_threads'
import { SpellChecker } from './spellChecker'

/** What the worker is asked. Every question but the last two has an answer that is a list of words. */
export type SpellingQuestion =
  | { readonly ask: 'misspelled'; readonly words: readonly string[] }
  | { readonly ask: 'suggestions'; readonly word: string }
  | { readonly ask: 'useDictionary'; readonly folder: string; readonly language: string }
  | { readonly ask: 'useOwnWords'; readonly words: readonly string[] }

/** Questions that come while the dictionary loads wait for it, in their order. */
let loading: Promise<SpellChecker | null> = Promise.resolve(null)

async function answer(question: SpellingQuestion): Promise<string[]> {
  if (question.ask === 'useDictionary') loading = SpellChecker.load(question.folder, question.language)
  const checker = await loading
  switch (question.ask) {
    case 'misspelled':
      return checker?.misspelled(question.words) ?? []
    case 'suggestions':
      return checker?.suggestions(question.word) ?? []
    case 'useDictionary':
      return []
    case 'useOwnWords':
      checker?.useOwnWords(question.words)
      return []
  }
}

parentPort?.on('message', async ({ id, question }: { id: number; question: SpellingQuestion }) => {
  try {
    parentPort?.postMessage({ id, answer: await answer(question) })
  } catch (error) {
    parentPort?.postMessage({ id, failure: error instanceof Error ? error.message : String(error) })
  }
})
