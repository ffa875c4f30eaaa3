import { escapeHTML } from '../escape'

/** An element of a drawing as text. `content` is markup. */
export function writeElement(
  name: string,
  attributes: Readonly<Record<string, string | number>>,
  content = '',
): string {
  const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${escapeHTML(String(value))}"`)
  return `<${name}${written.join('')}>${content}</${name}>`
}

const context = new OffscreenCanvas(1, 1).getContext('2d')

/** The room that a line takes. `font` is written as in a style sheet. */
export function measureLine(line: string, font: string): TextMetrics {
  if (!context) throw new Error('Texts cannot be measured')
  context.font = font
  return context.measureText(line)
}
