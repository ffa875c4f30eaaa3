import type { Element } from '#common/pandocTree'
import { type DocumentTree, mapLists } from './tree'

const ZERO_WIDTH_SPACE = '\u200b'

/** Where a format of Org begins or ends, as "/usr/local/bin/" does. */
const ORG_MARK =
  /(?<=^|[-\s('"{])(?<opening>[*/_+=~])(?=\S)|(?<=\S)(?<closing>[*/_+=~])(?=$|[-\s.,:;!?'")}\\[])/g
const ORG_FORMATS: Readonly<Record<string, string>> = {
  Strong: '*',
  Emph: '/',
  Underline: '_',
  Strikeout: '+',
  Code: '=~',
  RawInline: '=~',
}
/** Begins a link, a target or a macro there: one that nobody has defined would end every export. */
const ORG_BRACKETS = /\[(?=\[)|<(?=<)|\{(?=\{\{)/g

/** Pandoc writes these with hyphens and full stops. */
const TYPOGRAPHY = /([—–’…\0])/
/** Stands for a slash that begins no format, which has a name of its own. No text holds it. */
const SLASH = '\0'

/** Characters that begin or make up marks of Textile, as in "!picture!", "word[1]" or "(c)". */
const TEXTILE_MARK = /((?<!\w)[%!^~](?=\S)|\?(?=\?)|\[(?=\d)|\((?=(?:c|r|tm)\))|=(?==)|(?<="):)/i

/** Makes up marks of MediaWiki, as in "[[page]]", "''word''" or "__TOC__". */
const DOUBLED = /((?<=\[)(?=\[)|(?<=')(?=')|(?<=~)(?=~)|(?<=_)(?=_))/

/** Makes up quotation marks in LaTeX. */
const LIGATURE = /((?<=<)(?=<)|(?<=>)(?=>)|(?<=')(?=')|`)/

const WORDS: Readonly<Record<string, (list: readonly Element[]) => readonly Element[]>> = {
  org: withoutOrgMarks,
  textile: (list) => list.flatMap(plainTextile),
  mediawiki: (list) =>
    list.flatMap((element) =>
      element.t === 'Str' ? cut(element.c, DOUBLED, 'mediawiki', () => '<nowiki/>') : element,
    ),
  latex: (list) =>
    list.flatMap((element) =>
      element.t === 'Str'
        ? cut(element.c, LIGATURE, 'latex', (mark) => (mark ? '\\textasciigrave{}' : '{}'))
        : element,
    ),
}

/** A document whose words hold nothing that a wiki takes for a mark, and that pandoc would write as it is. */
export function withPlainWords(document: DocumentTree, target: string): DocumentTree {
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
    if (text === undefined) return element
    const plain = text
      .replace(ORG_MARK, (mark, opening: string | undefined, _closing, offset: number) =>
        opening && start + offset < (ends.get(opening) ?? 0)
          ? opening === '/'
            ? SLASH
            : ZERO_WIDTH_SPACE + mark + ZERO_WIDTH_SPACE
          : mark,
      )
      .replace(ORG_BRACKETS, `$&${ZERO_WIDTH_SPACE}`)
    return cut(plain, TYPOGRAPHY, 'org', (found) => (found === SLASH ? '\\slash{}' : found))
  })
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
    case 'CodeBlock': {
      const [[, [language]], code] = element.c
      if (!/^\s|\n\s*\n/.test(code)) return element
      const name = language ? ` class="${asHtml(language)}"` : ''
      // An empty line would end it.
      const lines = asHtml(code).replace(/(?=\n)(?<=(?:^|\n)[ \t]*)\n/g, reference)
      return { t: 'RawBlock', c: ['textile', `notextile. <pre${name}><code>${lines}</code></pre>`] }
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

/** The parts of a text, with the code of a format in the place of every mark. */
function cut(
  text: string,
  mark: RegExp,
  format: string,
  code = (found: string) => found,
): readonly Element[] {
  const parts = text.split(mark)
  return parts.flatMap((part, index): Element | readonly Element[] => {
    if (index % 2 > 0) return { t: 'RawInline', c: [format, code(part)] }
    return part || parts.length === 1 ? { t: 'Str', c: part } : []
  })
}
