import type { PandocTarget } from '#common/pandocFormats'
import type { Element } from '#common/pandocTree'
import { plainWiki } from './mediawiki'
import { cut, type DocumentTree, isFormat, mapLists } from './tree'

const ZERO_WIDTH_SPACE = '\u200b'

/** Where a format or a formula of Org begins or ends, as "/usr/local/bin/" does. */
const ORG_MARK =
  /(?<=^|[-\s('"{])(?<opening>(?<sign>[*/_+=~$])\k<sign>*)(?=\S)|(?<=\S)(?<closing>[*/_+=~$])(?=$|[-\s.,:;!?'")}\\[])/g
const ORG_FORMATS: Readonly<Record<string, string>> = {
  Strong: '*',
  Emph: '/',
  Underline: '_',
  Strikeout: '+',
  Code: '=~',
  RawInline: '=~',
}
/** Begins a link, a note, a target or a macro there: one that nobody has defined would end every export. Or a date or index. */
const ORG_BRACKETS = /\[(?=\[|fn:|cite[:/])|<(?=<)|\{(?=\{\{)|[[<](?=\d{4}-\d)|[_^](?=\{)/g

/** Pandoc writes these with hyphens and full stops. */
const TYPOGRAPHY = /([—–’…]|\0.)/
/** Stands before a sign that begins no format and has a name of its own. No text holds it. */
const NAMED = '\0'
const ORG_NAMES: Readonly<Record<string, string>> = { '/': '\\slash{}', $: '\\dollar{}' }

/** Characters that begin or make up marks of Textile, as in "!picture!", "word[1]", "(c)" or "ABC(explanation)". */
const TEXTILE_MARK =
  /((?<!\w)[%!^~](?=\S)|\?(?=\?)|\[(?=\d)|\((?=(?:[CcRr]|[Tt][Mm])\))|(?<=[A-Z]{2})\(|=(?==)|(?<="):)/

/**
 * What keeps words from being read as marks. Null stands for formats in which pandoc does so itself, and for LaTeX and
 * reStructuredText, which have modules of their own.
 */
const WORDS: Readonly<Record<PandocTarget, ((list: readonly Element[]) => readonly Element[]) | null>> = {
  docx: null,
  odt: null,
  rtf: null,
  epub3: null,
  rst: null,
  org: withoutOrgMarks,
  textile: (list) => list.flatMap(plainTextile),
  mediawiki: (list) => list.flatMap(plainWiki),
  latex: null,
}

/** A document whose words hold nothing that a wiki takes for a mark, and that pandoc would write as it is. */
export function withPlainWords(document: DocumentTree, target: PandocTarget): DocumentTree {
  const rewrite = WORDS[target]
  return rewrite ? mapLists(document, rewrite) : document
}

/** Between blanks, also those without a width, no mark begins a format. Some programs look only before it, others behind. */
function withoutOrgMarks(list: readonly Element[]): readonly Element[] {
  const texts = list.map(textInOrg)
  /** The last end of a format by each mark, as the number of characters before it. */
  const ends = new Map<string, number>()
  let length = 0
  for (const [index, text] of texts.entries()) {
    for (const mark of ORG_FORMATS[list[index]?.t ?? ''] ?? []) ends.set(mark, length)
    for (const { index: offset, groups } of text?.matchAll(ORG_MARK) ?? [])
      if (groups?.closing) ends.set(groups.closing, length + offset)
    length += text?.length ?? 1
  }
  let before = 0
  return list.flatMap((element, index) => {
    const text = texts[index]
    const start = before
    before += text?.length ?? 1
    if (text === undefined) return withOrgEdges(element)
    const plain = text
      .replace(ORG_MARK, (marks, opening: string, sign: string, _closing, offset: number) => {
        if (!opening || start + offset >= (ends.get(sign) ?? 0)) return marks
        if (sign in ORG_NAMES) return (NAMED + sign).repeat(marks.length)
        return ZERO_WIDTH_SPACE + marks.replaceAll(sign, sign + ZERO_WIDTH_SPACE)
      })
      .replace(ORG_BRACKETS, `$&${ZERO_WIDTH_SPACE}`)
    return cut(plain, TYPOGRAPHY, 'org', (found) => ORG_NAMES[found.slice(NAMED.length)] ?? found)
  })
}

/** A character that takes no room and is no blank: beside one, the mark of a format would be text. */
const NOTHING_IN_ORG: Element = { t: 'RawInline', c: ['org', '\\zwnj{}'] }

/** A format ends at the first mark that could end it, wherever that stands. */
function withOrgEdges(element: Element): Element {
  if (!isFormat(element)) return element
  const mark = ORG_FORMATS[element.t] ?? ''
  const end = new RegExp(`(?<=\\S)([${mark}])(?=$|[-\\s.,:;!?'")}\\\\[])`)
  const replacement = ORG_NAMES[mark] ?? ZERO_WIDTH_SPACE + mark
  const inside = mapLists(element.c, (list) =>
    list.flatMap((inner) => (inner.t === 'Str' ? cut(inner.c, end, 'org', () => replacement) : inner)),
  )
  const isOpen = (inner: Element | undefined, edge: 'startsWith' | 'endsWith') =>
    inner?.t === 'Str' && inner.c[edge](ZERO_WIDTH_SPACE)
  return {
    t: element.t,
    c: [
      ...(isOpen(inside[0], 'startsWith') ? [NOTHING_IN_ORG] : []),
      ...inside,
      ...(isOpen(inside.at(-1), 'endsWith') ? [NOTHING_IN_ORG] : []),
    ],
  }
}

/** Code with both marks for it, of which one has to be free, is text as well. */
function textInOrg(element: Element): string | undefined {
  if (element.t === 'Str') return element.c
  return element.t === 'Code' && element.c[1].includes('=') && element.c[1].includes('~')
    ? element.c[1]
    : undefined
}

function plainTextile(element: Element): Element | readonly Element[] {
  switch (element.t) {
    case 'Str':
      return cut(element.c, TEXTILE_MARK, 'textile', reference)
    case 'Code':
      return /[@|]/.test(element.c[1])
        ? { t: 'RawInline', c: ['textile', `<notextile><code>${asHtml(element.c[1])}</code></notextile>`] }
        : element
    case 'Math':
      return {
        t: 'RawInline',
        c: ['textile', `<notextile><span class="math">${asHtml(element.c[1])}</span></notextile>`],
      }
    case 'CodeBlock': {
      const [[, [language]], code] = element.c
      if (!/^\s|\n\s*\n/.test(code)) return element
      const name = language ? ` class="${asHtml(language)}"` : ''
      // An empty line would end it.
      const lines = asHtml(code).replace(/(?=\n)(?<=(?:^|\n)[ \t]*)\n/g, reference)
      // What follows directly would belong to it.
      return { t: 'RawBlock', c: ['textile', `notextile. <pre${name}><code>${lines}</code></pre>\n\n`] }
    }
    // Pandoc leaves out its name, which stands at a text only.
    case 'Span': {
      const [[id], text] = element.c
      return id ? [{ t: 'RawInline', c: ['textile', `[%(#${id})${ZERO_WIDTH_SPACE}%]`] }, ...text] : element
    }
    // Pandoc leaves out a text that is the same as its address, which few readers understand.
    case 'Link':
      return { t: 'Link', c: [element.c[0], [...element.c[1], NOTHING], element.c[2]] }
    default:
      return element
  }
}

const NOTHING: Element = { t: 'RawInline', c: ['textile', ''] }

const asHtml = (text: string): string => text.replace(/[&<>"@|]/g, reference)
const reference = (character: string): string => `&#${character.charCodeAt(0)};`
