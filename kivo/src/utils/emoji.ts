let names: Readonly<Record<string, string>> | null = null

export const hasEmojiNames = (): boolean => names !== null

/** No first screen waits for the table. An engine loads it when it starts. */
export async function loadEmojiNames(): Promise<void> {
  names ??= (await import('./emojiNames')).nameToEmoji
}

/** The emoji that a name between colons stands for; none until the names are loaded. */
export const emojiOfName = (name: string): string | undefined =>
  names && Object.hasOwn(names, name) ? names[name] : undefined

/** The emoji that an inline token names, or the token as written when there is none. */
export const emojiDisplayText = (token: { readonly content: string; readonly raw: string }): string =>
  emojiOfName(token.content) ?? token.raw
