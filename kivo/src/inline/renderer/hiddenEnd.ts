import { element } from './element'

const HIDDEN_END = 'pk-hidden-end'

/**
 * Takes the blank or line feed at the end of a passage out of sight: it would be a place for the caret beside that at the
 * start of the next passage, and moving up, the browser cannot find the last line of a block that ends with a
 * line feed.
 */
export function hideEnd(drawn: readonly Node[]): HTMLElement[] {
  let last = drawn.at(-1)
  while (last?.lastChild) last = last.lastChild
  if (!(last instanceof Text)) return []
  const [text = '', end] = withHiddenEnd(last.data)
  if (!end) return []
  last.data = text
  return [end]
}

/** The same for a text that stands there plain. */
export function withHiddenEnd(text: string): [string, HTMLElement] | [string] {
  const end = text.slice(-1)
  return /\s/.test(end) ? [text.slice(0, -1), element('span', HIDDEN_END, [end])] : [text]
}

export const isHiddenEnd = ({ parentElement }: Text): boolean => parentElement?.className === HIDDEN_END
