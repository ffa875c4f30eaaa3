import type { ReadingBudget } from './readingBudget'

const ENTITIES = new Map([
  ['lt', '<'],
  ['gt', '>'],
  ['amp', '&'],
  ['quot', '"'],
  ['apos', "'"],
])

/** A text of XML with the characters that its references mean, such as "<" for "&lt;". */
export function withoutEntities(text: string, budget: ReadingBudget): string {
  if (!text.includes('&')) return text
  budget.spend(countOf('&', text))
  return text.replace(
    /&(?:#x([\da-f]{1,6})|#(\d{1,7})|(\w+));/gi,
    (entity, hexadecimal?: string, decimal?: string, name = '') => {
      if (hexadecimal) return characterOf(Number.parseInt(hexadecimal, 16))
      return decimal ? characterOf(Number(decimal)) : (ENTITIES.get(name) ?? entity)
    },
  )
}

/** A text of a style sheet with the characters that its escapes mean, such as "a" for "\61". */
export function withoutBackslashes(text: string, budget: ReadingBudget): string {
  if (!text.includes('\\')) return text
  budget.spend(countOf('\\', text))
  return text.replace(/\\(?:([\da-f]{1,6})\s?|(.))/gi, (_, code?: string, character = '') =>
    code ? characterOf(Number.parseInt(code, 16)) : character,
  )
}

const characterOf = (point: number): string => (point <= 0x10ffff ? String.fromCodePoint(point) : '')

export function countOf(sign: string, text: string): number {
  let count = 0
  for (let at = text.indexOf(sign); at >= 0; at = text.indexOf(sign, at + 1)) count += 1
  return count
}

/** Whether an address begins with "data:", and so holds the whole file. The browser ignores blanks in that word. */
export const holdsPicture = (address: string): boolean => /^[\0- ]*d\s*a\s*t\s*a\s*:/i.test(address)
