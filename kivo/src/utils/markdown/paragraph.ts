import { definitionsIn } from './referenceDefinition'
import type { BlockToken, HtmlToken, ParagraphToken } from './tokens'

/** What the lines of a paragraph are: link reference definitions, each a block of its own, and text. */
export function paragraphTokens(
  lines: readonly string[],
  textBlock: (text: string) => ParagraphToken | HtmlToken,
): BlockToken[] {
  const source = lines.join('\n')
  const tokens = definitionsIn(source).map((raw, index): BlockToken => {
    const text = raw.replace(/\n$/, '')
    // With more indentation it would be code where it stands alone.
    return {
      type: 'def',
      raw,
      text: /^ {0,3}\[/.test(text) ? text : textBlock(text.trimStart()).text,
      isAdjacent: index > 0,
    }
  })
  const raw = source.slice(tokens.reduce((length, definition) => length + definition.raw.length, 0))
  const text = raw.replace(/^[ \t]+/, '')
  if (text && tokens.length > 0) {
    const block = textBlock(text)
    tokens.push(block.type === 'html' ? block : { ...block, isAdjacent: true })
  } else if (text) tokens.push({ type: 'paragraph', raw, text })
  return tokens
}

/** The lines of a paragraph that are left when the link reference definitions at its start are taken away. */
export function textBelowDefinitions(lines: readonly string[]): readonly string[] {
  const text = lines.join('\n')
  const definitions = definitionsIn(text).join('')
  return definitions.length === text.length ? [] : lines.slice(definitions.split('\n').length - 1)
}
