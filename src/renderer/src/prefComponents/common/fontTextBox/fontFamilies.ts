/** In quotes these would name a font, not a kind of font. */
const GENERIC_FAMILIES = new Set([
  'serif',
  'sans-serif',
  'monospace',
  'cursive',
  'fantasy',
  'system-ui',
  'ui-serif',
  'ui-sans-serif',
  'ui-monospace',
  'ui-rounded',
  'emoji',
  'math',
  'fangsong',
])

/** The names in a CSS font-family list. */
export function parseFontFamilies(list: string): string[] {
  const families: string[] = []
  let family = ''
  let quote: string | null = null
  let isEscaped = false
  for (const character of list) {
    // An escaped character joins the name whatever it is, so a `\"` inside quotes does not end the
    // name and `\\` yields one backslash.
    if (isEscaped) {
      family += character
      isEscaped = false
    } else if (character === '\\') {
      isEscaped = true
    } else if (quote) {
      if (character === quote) quote = null
      else family += character
    } else if (character === '"' || character === "'") {
      quote = character
    } else if (character === ',') {
      families.push(family)
      family = ''
    } else {
      family += character
    }
  }
  // The last name has no comma after it and is added here. Empty names fall out, so `a,, b` gives
  // `a` and `b`, and an empty list gives no names.
  return [...families, family].map((name) => name.trim()).filter(Boolean)
}

/**
 * `JSON.stringify` puts a backslash before quotes and backslashes, which is what
 * `parseFontFamilies` takes off again. A generic name is matched in lower case but written as it
 * came.
 */
export function serializeFontFamilies(names: readonly string[]): string {
  return names
    .map((name) => (GENERIC_FAMILIES.has(name.toLowerCase()) ? name : JSON.stringify(name)))
    .join(', ')
}
