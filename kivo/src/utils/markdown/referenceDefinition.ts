const LABEL = String.raw`\[((?!\s*\])(?:\\[\s\S]|[^[\]\\])+)\]:`
const DESTINATION = String.raw`([^<\s]\S*|<(?:\\.|[^\n<>\\])*>)`
const TITLE = String.raw`"(?:\\[\s\S]|[^"\\])*"|'(?:\\[\s\S]|[^'\\])*'|\((?:\\[\s\S]|[^()\\])*\)`
const DEFINITION = new RegExp(
  String.raw`[ \t]*${LABEL}[ \t]*(?:\n[ \t]*)?${DESTINATION}` +
    String.raw`(?:(?:[ \t]+(?:\n[ \t]*)?|[ \t]*\n[ \t]*)(?:${TITLE}))?[ \t]*(?:\n|$)`,
  'y',
)

/** Of a label as written. */
export const MAX_LABEL_LENGTH = 999

/**
 * Whether a destination can stand without angle brackets. A picture that is stored as its address is megabytes long, and is
 * written anew with what stands beside it.
 */
export function isBalanced(destination: string): boolean {
  let depth = 0
  for (const bracket of destination.replace(/\\./g, '').replace(/[^()]+/g, '')) {
    if (bracket === '(') depth++
    else if (--depth < 0) return false
  }
  return depth === 0
}

/** The link reference definitions that the text of a paragraph begins with, each on lines of its own. */
export function definitionsIn(text: string): string[] {
  const definitions: string[] = []
  for (let index = 0; index < text.length; ) {
    DEFINITION.lastIndex = index
    const [source, label = '', destination = ''] = DEFINITION.exec(text) ?? []
    if (source === undefined || label.length > MAX_LABEL_LENGTH) break
    if (!destination.startsWith('<') && !isBalanced(destination)) break
    definitions.push(source)
    index += source.length
  }
  return definitions
}

/** Whether a text is one link reference definition and nothing else. */
export const isReferenceDefinition = (text: string): boolean =>
  /^ {0,3}\[/.test(text) && !/\n[ \t]*\n/.test(text) && definitionsIn(text)[0] === text

/** The label of a definition, as it is written. */
export function labelOfDefinition(text: string): string {
  DEFINITION.lastIndex = 0
  return DEFINITION.exec(text)?.[1] ?? ''
}
