import { apartFromBlanks, type Element, type TableContent } from '#common/pandocTree'
import { withoutSpans } from './olderTree'
import { type DocumentTree, findAll, isFormat, mapLists, plainText } from './tree'

const LINE_LENGTH = 72
const WIDEST_COLUMN = 4000
/** What may stand around a word beside blanks. */
const MARKS = 10
/** At the beginning of a block: a directive, a list, a field, an option, a rule. */
const BLOCK_START =
  /^(?:\.\.|[-+•‣⁃](?:\s|$)|[-/]\w|--|:[^:]|>>>|\(?(?:\d+|[a-z]|[ivxlcdm]+|#)[.)](?:\s|$)|([^\w\s\\*`|])\1{3,}\s*$)/i
/** Where a word has to be cut: pandoc takes the meaning only from the first character, as of the "\" in "C:\notes". */
const MARK_IN_WORD = /(?=[\\*`|]|_(?!\w)|(?<=\b(?:javascript|data)):[^:])/i
/** Takes its meaning from what follows. */
const ESCAPE: Element = { t: 'RawInline', c: ['rst', '\\'] }
const STRUCK_ROLE: Element = { t: 'RawBlock', c: ['rst', '.. role:: strike\n\n'] }
/** Pandoc sets a quote apart from this, but not from a paragraph. */
const NOTHING: Element = { t: 'RawBlock', c: ['rst', ''] }

/**
 * A document as reStructuredText can hold it: no format stands within another, links hold text only, and lines end in
 * paragraphs only. Pandoc would lose blanks and breaks there, and cut the words of wide tables.
 */
export function forRestructuredText(document: DocumentTree): DocumentTree {
  const isStruck = findAll(document.blocks, 'Strikeout').length > 0
  const text = withLoneRules(document.blocks).flatMap(withNamedHeading)
  const named = mapLists(text, (list) => list.flatMap((block) => [...namesIn(block), block]))
  const blocks = [...(isStruck ? [STRUCK_ROLE] : []), ...named]
  const plain = mapLists({ ...document, blocks }, (list) =>
    list.flatMap((element, index) =>
      element.t === 'BlockQuote' && endsInDirective(list[index - 1]) ? [NOTHING, element] : plainer(element),
    ),
  )
  return mapLists(plain, withoutUnderlines)
}

/** What makes a heading of the line above, or the first part of it. */
const UNDERLINE = /^([!-/:-@[-`{-~]?)\1*\s*$/

/** No line has such signs alone: below a heading any text could be a directive. */
const withoutUnderlines = (list: readonly Element[]): readonly Element[] =>
  list.map((element, index) => {
    const next = list[index + 1]
    const isBefore = element.t === 'Space' && next?.t === 'Str' && UNDERLINE.test(next.c)
    // Pandoc ends no line here.
    return isBefore ? { t: 'Str', c: ' ' } : element
  })

const nameOf = (id: string): Element => ({ t: 'RawBlock', c: ['rst', `.. _${id}:\n\n`] })

/** The programs that read it name a heading by its words, in their own way. */
function withNamedHeading(block: Element): Element | readonly Element[] {
  if (block.t !== 'Header') return block
  const [level, [id, ...more], text] = block.c
  const words = plainText(text).toLowerCase()
  const given = words.replace(/[^a-z\d]+/g, '-').replace(/^[-\d]+|-$/g, '')
  return id && id !== given ? [nameOf(id), { t: 'Header', c: [level, ['', ...more], text] }] : block
}

/** Places in a text have none there but the whole of it. */
const namesIn = (block: Element): readonly Element[] =>
  block.t === 'Para' || block.t === 'Plain'
    ? findAll(block.c, 'Span').flatMap(({ c: [[id]] }) => (id ? nameOf(id) : []))
    : []

/** A rule stands between two texts there: at the ends, below a title and behind another one it is an error. */
function withLoneRules(blocks: readonly Element[]): readonly Element[] {
  const isText = (block: Element | undefined) => block !== undefined && block.t !== 'HorizontalRule'
  const end = blocks.findLastIndex(isText)
  return blocks.filter((block, index) => {
    const before = blocks[index - 1]
    return isText(block) || (index < end && isText(before) && before?.t !== 'Header')
  })
}

/** Pictures and formulas are directives there, and take an indented text behind them for their own. */
function endsInDirective(block: Element | undefined): boolean {
  const last = block?.t === 'Para' || block?.t === 'Plain' ? block.c.at(-1) : undefined
  return last?.t === 'Image' || (last?.t === 'Math' && last.c[0].t === 'DisplayMath')
}

/** Pandoc would write a word of its own for the mark. */
const struck = (words: readonly Element[]): Element => ({
  t: 'RawInline',
  c: ['rst', `\\ :strike:\`${plainText(words).replace(/[\\`*|_]/g, '\\$&')}\`\\ `],
})

function plainer(element: Element): Element | readonly Element[] {
  if (isFormat(element)) {
    const text = element.c.flatMap((inner) => (isFormat(inner) ? inner.c : inner))
    return aroundText(text, (c) => (element.t === 'Strikeout' ? struck(c) : { t: element.t, c }))
  }
  switch (element.t) {
    case 'Str':
      return element.c.split(MARK_IN_WORD).map((part) => ({ t: 'Str', c: part }))
    case 'Superscript':
    case 'Subscript':
      return { t: element.t, c: [{ t: 'Str', c: plainText(element.c) }] }
    case 'Span':
      return element.c[1]
    case 'Quoted':
      return [{ t: 'Str', c: '“' }, ...element.c[1], { t: 'Str', c: '”' }]
    case 'Link': {
      const [attributes, content, target] = element.c
      const linked = (c: readonly Element[]): Element => ({ t: 'Link', c: [attributes, c, target] })
      const text = content.map((inner) => (inner.t === 'Image' ? linked([inner]) : withoutMarks(inner)))
      return aroundText(text, linked)
    }
    case 'Code': {
      const [attributes, written] = element.c
      const code = written.trim()
      const edge = (isBlank: boolean): Element[] => (isBlank ? [{ t: 'Space' }] : [])
      return [
        ...edge(written !== written.trimStart()),
        ...(code ? [{ t: 'Code', c: [attributes, code] } as const] : []),
        ...edge(code !== '' && written !== written.trimEnd()),
      ]
    }
    // Its mark alone announces a text that does not come.
    case 'CodeBlock':
      return element.c[1].trim() ? element : []
    // The name of a picture there, which ends at a bar.
    case 'Image':
      return {
        t: 'Image',
        c: [element.c[0], [{ t: 'Str', c: plainText(element.c[1]).replace(/[|\\]/g, ' ') }], element.c[2]],
      }
    case 'Para':
    case 'Plain': {
      const hasLines = element.c.some(({ t }) => t === 'LineBreak')
      return { t: hasLines ? 'Para' : element.t, c: asText(element.c) }
    }
    case 'Header':
      return { t: 'Header', c: [element.c[0], element.c[1], asText(element.c[2])] }
    case 'Table':
      return { t: 'Table', c: withWideColumns(element.c) }
    default:
      return element
  }
}

/** A text that neither begins like another block nor announces one of code, nor has a word that becomes a link to a script. */
function asText(words: readonly Element[]): readonly Element[] {
  const text = words.flatMap((element, index) =>
    element.t === 'Str' && element.c.startsWith(':') && words[index - 1]?.t === 'Str'
      ? [ESCAPE, element]
      : element,
  )
  const isWords = text.find(({ t }) => t !== 'Space')?.t === 'Str'
  const isStart = isWords && BLOCK_START.test(plainText(text).trimStart())
  const last = text.at(-1)
  const announces = last?.t === 'Str' && last.c.endsWith('::')
  return [
    ...(isStart ? [ESCAPE] : []),
    ...(announces
      ? [
          ...text.slice(0, -1),
          { t: 'Str', c: last.c.slice(0, -2) } as const,
          ESCAPE,
          { t: 'Str', c: '::' } as const,
        ]
      : text),
  ]
}

const withoutMarks = (element: Element): Element =>
  isFormat(element) || ['Code', 'Superscript', 'Subscript'].includes(element.t)
    ? { t: 'Str', c: plainText(element) }
    : element

/** Puts every run of words into an element. What stands between them stays outside. */
function aroundText(
  list: readonly Element[],
  wrap: (words: readonly Element[]) => Element,
): readonly Element[] {
  const result: Element[] = []
  let words: Element[] = []
  const endWords = () => {
    const { before, inner, after } = apartFromBlanks(words)
    result.push(...before, ...(inner.length > 0 ? [wrap(inner)] : []), ...after)
    words = []
  }
  for (const element of list) {
    if (element.t === 'Str' || element.t === 'Space') words.push(element)
    else {
      endWords()
      result.push(element)
    }
  }
  endWords()
  return result
}

/** Columns with room for their longest words, unless each row fits into one line. */
function withWideColumns(table: TableContent): TableContent {
  const [attributes, caption, columns, head, bodies, foot] = table
  const sections = [head[1], ...bodies.map(([, , , body]) => body)]
  const rows = sections.flatMap((section) => withoutSpans(section, columns.length))
  const texts = rows.map((row) => row.map(written))
  const longest = (column: number, end: RegExp) =>
    texts
      .flatMap((row) => (row[column] ?? '').split(end))
      .reduce((length, part) => Math.max(length, widthOf(part)), 0)
  const lines = columns.map((_, column) => longest(column, /\n/))
  const isPlain = rows.every((row) =>
    row.every(([block, ...more]) => block?.t !== 'Para' && more.length === 0),
  )
  if (isPlain && lines.reduce((sum, length) => sum + length + 1, 0) < LINE_LENGTH) return table
  const share = LINE_LENGTH / columns.length
  const wide = columns.map(([alignment], column) => {
    const wanted = Math.max(longest(column, /\s/) + MARKS, Math.min(lines[column] ?? 0, share))
    return [alignment, { t: 'ColWidth', c: Math.min(wanted, WIDEST_COLUMN) / LINE_LENGTH }] as const
  })
  return [attributes, caption, wide, head, bodies, foot]
}

/** Characters of Chinese and others take the place of two. */
const widthOf = (text: string): number => text.length + (text.match(/[\u0300-\uffff]/g)?.length ?? 0)

/** About what pandoc writes, which may break it at white space. */
const written = (elements: readonly Element[]): string => elements.map(writtenElement).join('')

function writtenElement(element: Element): string {
  switch (element.t) {
    case 'Str':
      return element.c.replace(/[*_`|\\]/g, '\\$&')
    case 'LineBreak':
      return '\n'
    case 'RawInline':
      return element.c[1].replace(/\s/g, '_')
    case 'Code':
    case 'Math':
      return `:math:\`${element.c[1].replace(/\s/g, '_')}\``
    case 'CodeBlock':
      return `\n${element.c[1].replace(/[ \t]/g, '_')}\n`
    case 'Header':
      return `\n${`.. rubric:: ${plainText(element.c[2])}\n`.replaceAll(' ', '_')}:name:_${element.c[1][0]}\n`
    case 'Link':
      return `\`${written(element.c[1])}_<${element.c[2][0]}>\`__`
    case 'Para':
    case 'Plain':
      return `${written(element.c)}\n`
    default:
      return plainText(element)
  }
}
