import { type ListMarker, type ListStyle, minSpacesAfterMarker, parseListMarker } from '../listMarker'

/** How the items of a list are marked: by a bullet, or by numbers of one notation. */
export type ItemMarker = BulletMarker | NumberMarker

interface BulletMarker {
  readonly kind: 'bullet'
  readonly source: '-' | '*' | '+'
}

export interface NumberMarker extends ListMarker {
  readonly kind: 'order'
  /** The marker as written. */
  readonly source: string
  /** Whether any Markdown reader takes it for one: "1." and "1)", but neither "a." nor "(1)". */
  readonly isPlain: boolean
}

const BULLET = /^([-*+])(?=[ \t]|$)/
const PLAIN_NUMBER = /^\d{1,9}[.)](?=[ \t]|$)/
const NUMBER = /^(?:\((?:\d+|[a-z]+|#)\)|(?:\d+|[a-z]+|#)[.)])(?=[ \t]|$)/i

/**
 * The marker at the start of a text. In a list whose items are marked by `list` a number is read in the list's notation:
 * "v." goes on with a roman list as 5, and would begin an alphabetic one with 22.
 */
export function readItemMarker(text: string, isFancy: boolean, list?: ItemMarker): ItemMarker | null {
  if (!(isFancy ? /^[-*+#(\da-z]/i : /^[-*+\d]/).test(text)) return null
  const bullet = BULLET.exec(text)?.[1]
  if (bullet === '-' || bullet === '*' || bullet === '+') return { kind: 'bullet', source: bullet }
  const [source] = (isFancy ? NUMBER : PLAIN_NUMBER).exec(text) ?? []
  if (source === undefined) return null
  const continued = list?.kind === 'order' && readNumber(text, source, list.style)
  return continued && continuesList(list, continued) ? continued : readNumber(text, source)
}

function readNumber(text: string, source: string, listStyle?: ListStyle): NumberMarker | null {
  const marker = parseListMarker(source, listStyle)
  if (!marker) return null
  const { value, style, delimiter } = marker
  const isPlain = style === 'decimal' && delimiter !== '()'
  if (!isPlain && isProse(marker, text.slice(source.length))) return null
  return { kind: 'order', source, value, style, delimiter, isPlain }
}

/** "A. Smith" and "p. 5" are. */
function isProse(marker: ListMarker, behind: string): boolean {
  const content = behind.trimStart()
  return content !== '' && minSpacesAfterMarker(marker, content) > 1 && !/^(?: [ \t]|\t)/.test(behind)
}

/** Whether an item marked by `next` belongs to the list that holds one marked by `list`. */
export const continuesList = (list: ItemMarker, next: ItemMarker): boolean =>
  list.kind === 'order' && next.kind === 'order'
    ? list.style === next.style && list.delimiter === next.delimiter
    : list.source === next.source
