import Fuse from 'fuse.js'
import { DIAGRAM_TYPES } from '../../config/blockKinds'
import { LONGEST_QUERY } from '../../config/constants'
import { LANGUAGES, type LanguageEntry } from './languages'

const MOST_MATCHES = 5

/** Words that people write behind a fence and the highlighter has no grammar for. Each would be taken for another. */
const COMMON_NAMES = [
  ...'text txt plain plaintext none output console terminal zsh fish cmd ps1 math conf env'.split(' '),
  ...'vue svelte astro mdx jsonc jsonl golang rs make proto terraform tf mysql postgresql asm'.split(' '),
  ...'ascii ex h'.split(' '),
  ...DIAGRAM_TYPES,
]

let known: { readonly names: readonly string[]; readonly index: Fuse<LanguageEntry> } | undefined

function indexLanguages(): NonNullable<typeof known> {
  const entries = [
    ...[...LANGUAGES.values()].flatMap(({ name, title, alias }) =>
      [name, ...alias].map((word) => ({ name: word, title, alias })),
    ),
    ...COMMON_NAMES.map((name) => ({ name, title: name, alias: [] })),
  ]
  return {
    names: entries.map(({ name }) => name),
    index: new Fuse(entries, { keys: ['name', 'title', 'alias'] }),
  }
}

/** The names that a word being typed may mean: itself, then those that begin with it, then those that are like it. */
export function searchLanguages(text: string): string[] {
  if (!text || text.length > LONGEST_QUERY) return []
  known ??= indexLanguages()
  const word = text.toLowerCase()
  const begun = known.names.filter((name) => name.startsWith(word)).sort((a, b) => a.length - b.length)
  const alike = begun.length < MOST_MATCHES ? known.index.search(word, { limit: MOST_MATCHES }) : []
  return [...new Set([...begun, ...alike.map(({ item }) => item.name)])].slice(0, MOST_MATCHES)
}
