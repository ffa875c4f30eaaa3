const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  "'": '&#39;',
  '"': '&quot;',
}

const CHARACTERS = Object.fromEntries(
  Object.entries(ENTITIES).map(([character, entity]) => [entity, character]),
)

/** Makes a text safe as HTML content and as a quoted attribute value. */
export const escapeHTML = (text: string): string =>
  text.replace(/[&<>'"]/g, (character) => ENTITIES[character] ?? character)

/** Takes back what `escapeHTML` did, and no other character reference. */
export const unescapeHTML = (text: string): string =>
  text.replace(/&(?:amp|lt|gt|quot|#39);/g, (entity) => CHARACTERS[entity] ?? entity)
