import type { Element } from '#common/pandocTree'
import { type DocumentTree, mapLists } from './tree'

const MARKED = ['Strong', 'Emph', 'Underline', 'Strikeout', 'Code']
/** Beside these, and blanks, a mark is known for one. */
const OPENING = /[-–({'"]$/
const CLOSING = /^[-–.,;:!?'")}]/

const raw = (format: string, text: string): Element => ({ t: 'RawInline', c: [format, text] })

/** Org and Textile take a mark within a word for text, as in Chinese, unless something keeps the two apart. */
const BESIDE_WORDS: Readonly<Record<string, readonly [before: Element, after: Element]>> = {
  org: [
    { t: 'Str', c: '\u200b' },
    { t: 'Str', c: '\u200b' },
  ],
  textile: [raw('textile', '['), raw('textile', ']')],
}

/** A document whose marks and tables Org and Textile can read. Others get it as it is. */
export function withWikiMarks(document: DocumentTree, target: string): DocumentTree {
  const edges = BESIDE_WORDS[target]
  if (!edges) return document
  const [before, after] = edges
  return mapLists(document, (list) =>
    list.flatMap((element, index) => {
      if (target === 'org' && element.t === 'Table')
        return mapLists([element], (inner) => inner.flatMap(inOrgTable))
      // Directly behind a mark, the sign of a line break would keep it from being one.
      if (target === 'org' && element.t === 'LineBreak') return [{ t: 'Space' }, element]
      if (!MARKED.includes(element.t)) return element
      const [previous, next] = [list[index - 1], list[index + 1]]
      const isJoined =
        (previous?.t === 'Str' && !OPENING.test(previous.c)) || (next?.t === 'Str' && !CLOSING.test(next.c))
      const marked = target === 'org' ? withFreeMark(element) : element
      return isJoined ? [before, marked, after] : marked
    }),
  )
}

/** Org has two marks for code. Pandoc uses one, also around code that holds it. */
const withFreeMark = (element: Element): Element =>
  element.t === 'Code' && element.c[1].includes('=') && !element.c[1].includes('~')
    ? raw('org', `~${element.c[1]}~`)
    : element

/** A row there ends with its line, and a cell at every bar, also in code. */
function inOrgTable(element: Element): Element | readonly Element[] {
  if (element.t === 'LineBreak') return { t: 'Space' }
  const text = element.t === 'Str' ? element.c : element.t === 'Code' ? element.c[1] : ''
  if (!text.includes('|')) return element
  return text.split(/(\|)/).flatMap((part): readonly Element[] => {
    if (part === '|') return [raw('org', '\\vert{}')]
    return part ? [{ t: 'Str', c: part }] : []
  })
}
