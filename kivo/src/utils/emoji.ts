import { nameToEmoji } from 'gemoji'

/** The emoji that a name between colons stands for. */
export const emojiOfName = (name: string): string | undefined =>
  Object.hasOwn(nameToEmoji, name) ? nameToEmoji[name] : undefined

/** The emoji that an inline token names, or the token as written when there is none. */
export const emojiDisplayText = (token: { readonly content: string; readonly raw: string }): string =>
  emojiOfName(token.content) ?? token.raw
