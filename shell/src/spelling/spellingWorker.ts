/*
 * Receives numbered requests in the worker thread and posts one reply for each, with the same id
 * and either a result or the text of a failure. The requests share `loading`, the promise of the
 * current checker.
 */
import { parentPort } from 'node:worker_threads'
import { errorMessage } from '@quirelle/primitives'
import { SpellChecker } from './spellChecker'

/** The worker's requests. All but the last two return a list of words. */
export type SpellingRequest =
  | { readonly ask: 'misspelled'; readonly words: readonly string[] }
  | { readonly ask: 'suggestions'; readonly word: string }
  | { readonly ask: 'useDictionary'; readonly folder: string; readonly language: string }
  | { readonly ask: 'useOwnWords'; readonly words: readonly string[] }

/** Requests that come while the dictionary loads wait for it, in their order. */
let loading: Promise<SpellChecker | null> = Promise.resolve(null)

async function handle(request: SpellingRequest): Promise<string[]> {
  // Set before the first `await`, so that a message that comes next already waits for this
  // dictionary. If loading fails, later requests fail too, until another `useDictionary`.
  if (request.ask === 'useDictionary') loading = SpellChecker.load(request.folder, request.language)
  const checker = await loading
  switch (request.ask) {
    case 'misspelled':
      // Before any `useDictionary` the checker is null, and no word counts as misspelt.
      return checker?.misspelled(request.words) ?? []
    case 'suggestions':
      return checker?.suggestions(request.word) ?? []
    case 'useDictionary':
      return []
    case 'useOwnWords':
      checker?.useOwnWords(request.words)
      return []
  }
}

parentPort?.on('message', async ({ id, request }: { id: number; request: SpellingRequest }) => {
  try {
    parentPort?.postMessage({ id, result: await handle(request) })
  } catch (error) {
    parentPort?.postMessage({ id, failure: errorMessage(error) })
  }
})
