import type { Element } from '#common/pandocTree'
import { type DocumentTree, formulaWithoutBars, isFormat, mapLists, plainText } from './tree'

const BLANKS = ['Space', 'LineBreak', 'Note']
const MARKED = ['Strong', 'Emph', 'Underline', 'Strikeout', 'Code']
/** Beside these, and blanks, a mark is known for one. */
const OPENING = /(?:[-–({]|(?<![\p{L}\p{N}])['"])$/u
const CLOSING = /^[-–.,;:!?'")}]/

const raw = (format: string, text: string): Element => ({ t: 'RawInline', c: [format, text] })

/** Or the end of "file_name" would be a subscript, and two hyphens a dash. */
const ORG_OPTIONS: Element = { t: 'RawBlock', c: ['org', '#+options: ^:{} -:nil'] }

const APART: Element = { t: 'Str', c: '\u200b' }

interface Wiki {
  /** A word that begins something else than a line of text, and what takes this meaning from it. */
  readonly start: RegExp
  readonly plain: Element
  /** Stand around a mark within a word, as in Chinese, which would be text there. */
  readonly edges?: readonly [before: Element, after: Element]
}

const WIKIS: Readonly<Record<string, Wiki>> = {
  org: { start: /^(?:\*+|[-+:]|\d+[.)]|\|.*)$/, plain: APART, edges: [APART, APART] },
  textile: {
    start: /^(?:[#;:]+[\d_]*|(?:p|bq|bc|h[1-6]|pre|notextile|fn\d+|table)(?:[([{<>=].*)?\.+|[_=<>^~-]*\..*)$/,
    plain: APART,
    edges: [raw('textile', '['), raw('textile', ']')],
  },
  mediawiki: { start: /^(?:[*#:;=]|\{\||----)/, plain: raw('mediawiki', '<nowiki/>') },
}

/** A document whose text stays text in a wiki, and its marks and tables what they are. Other formats get it as it is. */
export function withWikiMarks(document: DocumentTree, target: string): DocumentTree {
  const wiki = WIKIS[target]
  if (!wiki) return document
  const { blocks, ...rest } = mapLists(document, (list) =>
    list.flatMap((element, index) => {
      if (element.t === 'Para' || element.t === 'Plain') {
        const text = element.c.flatMap((item, place, { [place - 1]: before }) => {
          const beginsLine = before === undefined || before.t === 'LineBreak'
          return beginsLine && item.t === 'Str' && wiki.start.test(item.c) ? [wiki.plain, item] : item
        })
        return { t: element.t, c: text }
      }
      const single = withoutInnerMarks(element)
      const marked = target === 'textile' ? withPlainStart(withPlainDescription(single)) : single
      if (target === 'textile' && marked.t === 'Link')
        return withLinkEnd(marked, list[index - 1], list[index + 1])
      if (MARKED.includes(marked.t)) return withEdges(marked, list[index - 1], list[index + 1], wiki)
      const isTable = element.t === 'Table' && target !== 'mediawiki'
      if (isTable)
        return mapLists([marked], (inner) => inner.flatMap(target === 'org' ? inOrgTable : withoutBars))
      if (target !== 'org') return marked
      // Directly behind a mark, the sign of a line break would keep it from being one.
      return element.t === 'LineBreak' ? [{ t: 'Space' }, element] : element
    }),
  )
  return { ...rest, blocks: target === 'org' ? [ORG_OPTIONS, ...blocks] : blocks }
}

/** What is said of a picture stands between brackets in Textile, and has no marks. */
function withPlainDescription(element: Element): Element {
  if (element.t !== 'Image') return element
  const [attributes, description, [address, title]] = element.c
  const plain = (words: string) => words.replace(/[|()!]/g, ' ')
  return {
    t: 'Image',
    c: [attributes, [{ t: 'Str', c: plain(plainText(description)) }], [address, plain(title)]],
  }
}

/** Within a format, its own mark ends it. */
const withoutInnerMarks = (element: Element): Element =>
  isFormat(element)
    ? { t: element.t, c: element.c.flatMap((inner) => (inner.t === element.t ? inner.c : inner)) }
    : element

/** A bracket directly behind a mark of Textile begins the mark's attributes, which nobody sees. */
function withPlainStart(element: Element): Element {
  const plain = (text: readonly Element[]): readonly Element[] => {
    const [first, ...more] = text
    if (first?.t !== 'Str' || !/^[([{]/.test(first.c)) return text
    return [raw('textile', `&#${first.c.charCodeAt(0)};`), { t: 'Str', c: first.c.slice(1) }, ...more]
  }
  switch (element.t) {
    case 'Strong':
    case 'Emph':
    case 'Underline':
    case 'Strikeout':
      return { t: element.t, c: plain(element.c) }
    case 'Link':
      return { t: 'Link', c: [element.c[0], plain(element.c[1]), element.c[2]] }
    default:
      return element
  }
}

/** An address there goes on to the next blank, whatever stands before that. */
const withLinkEnd = (
  link: Element,
  previous: Element | undefined,
  next: Element | undefined,
): readonly Element[] =>
  (next?.t === 'Space' || next?.t === 'LineBreak') && !isWord(previous, OPENING)
    ? [link]
    : [raw('textile', '['), link, raw('textile', ']')]

function withEdges(
  element: Element,
  previous: Element | undefined,
  next: Element | undefined,
  { edges }: Wiki,
): Element | readonly Element[] {
  if (!edges) return element
  // In Org, what follows a word and "_" may stand below the line, and in Textile a hyphen behind a bracket is one.
  const isSign = ['Underline', 'Strikeout'].includes(element.t) && previous?.t === 'Str'
  const isJoined = isSign || isWord(previous, OPENING) || isWord(next, CLOSING)
  const marked =
    edges[0] === APART
      ? [withFreeMark(element)]
      : element.t === 'Emph' && (previous?.t === 'Str' || next?.t === 'Str')
        ? [SURE_MARK, ...element.c, SURE_MARK]
        : [element]
  return isJoined ? [edges[0], ...marked, edges[1]] : marked
}

/** Of Textile: beside a sign, some readers look for the end of the usual one too far. */
const SURE_MARK = raw('textile', '__')

/** Whether an element beside a mark makes a text of it. */
const isWord = (element: Element | undefined, edge: RegExp): boolean =>
  element?.t === 'Str' ? !edge.test(element.c) : !!element && !BLANKS.includes(element.t)

/** Org has two marks for code. Pandoc uses one, also around code that holds it. */
const withFreeMark = (element: Element): Element =>
  element.t === 'Code' && element.c[1].includes('=') && !/[~|]/.test(element.c[1])
    ? raw('org', `~${element.c[1]}~`)
    : element

/** Of a formula, whose bars would end the cell. */
const withoutBars = (element: Element): Element =>
  element.t === 'Math' ? { t: 'Math', c: [element.c[0], formulaWithoutBars(element.c[1])] } : element

/** A row there ends with its line, and a cell at every bar, also in code. */
function inOrgTable(element: Element): Element | readonly Element[] {
  // Pandoc would break the line at a blank that is no text.
  if (element.t === 'LineBreak' || element.t === 'Space') return { t: 'Str', c: ' ' }
  if (element.t === 'Math') return withoutBars(element)
  const text = element.t === 'Str' ? element.c : element.t === 'Code' ? element.c[1] : ''
  if (!text.includes('|')) return element
  return text.split(/(\|)/).flatMap((part): readonly Element[] => {
    if (part === '|') return [raw('org', '\\vert{}')]
    return part ? [{ t: 'Str', c: part }] : []
  })
}
