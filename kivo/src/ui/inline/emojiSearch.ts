/// <reference path="./gemoji.d.ts" />
import Fuse from 'fuse.js'
// The first screen holds the names of the emoji. The import's query makes the build put the rest of that file here.
import { gemoji } from 'gemoji/index.js?descriptions'
import { LONGEST_QUERY } from '../../config/constants'

export type EmojiRecord = (typeof gemoji)[number]

/** The matches in each category that has any, best first. */
type EmojiGroups = ReadonlyMap<string, readonly EmojiRecord[]>

const INDEXES = [...new Set(gemoji.map(({ category }) => category))].map((category) => {
  const records = gemoji.filter((record) => record.category === category)
  return { category, index: new Fuse(records, { keys: ['names', 'tags'], threshold: 0.2 }) }
})

/** Finds emoji by their names and tags. A name is typed and erased letter by letter, so results are kept. */
export class Emoji {
  private readonly cache = new Map<string, EmojiGroups>()

  search(query: string): EmojiGroups {
    const groups = this.cache.get(query) ?? find(query)
    this.cache.set(query, groups)
    return groups
  }
}

function find(query: string): EmojiGroups {
  const groups = new Map<string, EmojiRecord[]>()
  if (query.length > LONGEST_QUERY) return groups
  for (const { category, index } of INDEXES) {
    const records = index.search(query).map(({ item }) => item)
    if (records.length > 0)
      groups.set(
        category,
        records.sort((a, b) => rankOf(a, query) - rankOf(b, query)),
      )
  }
  return groups
}

/** A name counts for more than a tag: first the name itself, then those that begin with it. */
function rankOf({ names }: EmojiRecord, query: string): number {
  if (names.includes(query)) return 0
  return names.some((name) => name.startsWith(query)) ? 1 : 2
}
