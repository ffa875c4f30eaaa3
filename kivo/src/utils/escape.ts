const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  "'": '&#39;',
  '"': '&quot;',
}

/** Makes a text safe as HTML content and as a quoted attribute value. */
export const escapeHTML = (text: string): string =>
  text.replace(/[&<>'"]/g, (character) => ENTITIES[character] ?? character)
