import type { Element } from '#common/pandocTree'
import { isList, itemsOf, withItems } from './listsApart'
import { type DocumentTree, mapLists, plainText } from './tree'

/**
 * No text holds this character. It begins a paragraph that belongs to the item above it: in the files that pandoc writes, such
 * paragraphs are items with an empty bullet.
 */
const CONTINUED = '\ufdd4'

/** Word has nine. */
const LAST_LEVEL = 8
const KIND = /^\s+w:abstractNumId="(\d+)"/
const NUMBERS = /^\s+w:numId="(\d+)"[^<>]*>\s*<w:abstractNumId\s+w:val="(\d+)"/
const NEW_START = /<w:lvlOverride\s+w:ilvl="(\d+)"[^<>]*>\s*<w:startOverride\s/g
const BULLET = /<w:lvlText\s+w:val="([^"]*)"/g
/** A blank, also as programs write it in a font of signs. */
const EMPTY_BULLETS = [' ', '\uf020']
const PLACE_IN_LIST = /<w:(ilvl|numId)\s+w:val="(\d+)"[^<>]*>|<w:(ind)\s[^<>]*>|<w:numPr>|<\/w:pPr>/g

/**
 * The content of a Word file in which all items of a list have the same numbers, by which pandoc knows them. In Word, numbers
 * go on with the last ones of their kind where they do not say how they begin.
 */
export function withWholeLists(document: string, numbering: string): string {
  const { kindOf, newStarts, withoutBullets } = readNumbering(numbering)
  /** For each level the numbers in use, by their kind. */
  const lists: Map<string, string>[] = []
  let level = 0
  let isItem = false
  let isContinued = false
  return document.replace(PLACE_IN_LIST, (tag: string, name?: string, value = '', indent = '') => {
    if (name === 'ilvl') level = Math.min(Number(value), LAST_LEVEL)
    else if (name === 'numId') {
      const kind = kindOf.get(value)
      if (!kind) return tag
      isItem = true
      isContinued = withoutBullets.has(kind)
      lists.splice(level + 1)
      const current = lists[level] ?? new Map<string, string>()
      lists[level] = current
      if (newStarts.has(`${value} ${level}`) || !current.has(kind)) current.set(kind, value)
      return `<w:numId w:val="${current.get(kind)}"/>`
    } else if (indent) {
      // Pandoc would take the place of an item for that of a quote.
      return isItem ? '' : tag
    } else {
      const mark = isContinued ? `<w:r><w:t>${CONTINUED}</w:t></w:r>` : ''
      level = 0
      isItem = isContinued = false
      return tag + mark
    }
    return tag
  })
}

function readNumbering(numbering: string) {
  const [kinds = '', ...numbers] = numbering.split(/<w:num(?=\s)/)
  const withoutBullets = new Set<string>()
  for (const text of kinds.split(/<w:abstractNum(?=\s)/)) {
    const bullets = Array.from(text.matchAll(BULLET), ([, bullet = '']) => bullet)
    const isEmpty = bullets.length > 0 && bullets.every((bullet) => EMPTY_BULLETS.includes(bullet))
    if (isEmpty) withoutBullets.add(KIND.exec(text)?.[1] ?? '')
  }
  const kindOf = new Map<string, string>()
  const newStarts = new Set<string>()
  for (const text of numbers) {
    const [, id = '', kind = ''] = NUMBERS.exec(text) ?? []
    // Numbers can look unlike others of their kind.
    const ownLevels = text.split(/<w:lvl(?=\s)/).slice(1)
    kindOf.set(id, kind + ownLevels.map((level) => level.split('</w:lvl>', 1)[0]).join(''))
    for (const [, level] of text.matchAll(NEW_START)) newStarts.add(`${id} ${level}`)
  }
  return { kindOf, newStarts, withoutBullets }
}

/** What pandoc has read of such a file, with all paragraphs of an item in it. */
export const withWholeItems = (document: DocumentTree): DocumentTree =>
  mapLists(mapLists(document, wholeItems), (list) => list.flatMap(withoutMark))

function wholeItems(blocks: readonly Element[]): readonly Element[] {
  const result: Element[] = []
  for (const block of blocks) {
    const last = result.at(-1)
    const first = isList(block) ? itemsOf(block)[0]?.[0] : undefined
    const isContinued = plainText(first?.t === 'Header' ? first.c[2] : first).startsWith(CONTINUED)
    if (!isList(block) || !isContinued) result.push(block)
    else if (!isList(last)) result.push(...itemsOf(block).flat())
    else {
      const items = itemsOf(last)
      const item = [...(items.at(-1) ?? []), ...itemsOf(block).flat()]
      result[result.length - 1] = withItems(last, [...items.slice(0, -1), item])
    }
  }
  return result
}

function withoutMark(element: Element): Element | readonly Element[] {
  if (element.t === 'CodeBlock')
    return { t: 'CodeBlock', c: [element.c[0], element.c[1].replaceAll(CONTINUED, '')] }
  if (element.t !== 'Str' || !element.c.includes(CONTINUED)) return element
  const text = element.c.replaceAll(CONTINUED, '')
  return text ? { t: 'Str', c: text } : []
}
