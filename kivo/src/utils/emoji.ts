import { gemoji } from 'gemoji'

export interface EmojiRecord {
  readonly emoji: string
  readonly description: string
  readonly category: string
  /** Names written between colons; the first is the usual one. */
  readonly aliases: readonly string[]
  /** Further words to find the emoji by. */
  readonly tags: readonly string[]
}

export const EMOJIS: readonly EmojiRecord[] = gemoji.map(({ names, ...emoji }) => ({
  ...emoji,
  aliases: names,
}))

const byAlias = new Map<string, EmojiRecord>()
for (const emoji of EMOJIS)
  for (const alias of emoji.aliases) if (!byAlias.has(alias)) byAlias.set(alias, emoji)

export const validEmoji = (name: string): EmojiRecord | undefined => byAlias.get(name)

/** The emoji that an inline token names, or the token as written when there is none. */
export const emojiDisplayText = (token: { readonly content: string; readonly raw: string }): string =>
  validEmoji(token.content)?.emoji ?? token.raw
