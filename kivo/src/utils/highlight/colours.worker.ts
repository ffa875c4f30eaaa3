/*
 * Loads the grammar, then replies twice: null starts the page's shorter time limit, the packed
 * lines end it.
 */
import { servePage } from '../sandbox/servePage'
import { loadLanguage } from './loadLanguage'
import { packLines } from './packedLines'
import type { CodeToRead, Reply } from './readColours'
import { readLines } from './readLines'

servePage<CodeToRead, Reply>(async ({ code, language }, reply) => {
  await loadLanguage(language)
  reply(null)
  reply(packLines(readLines(code, language)))
})
