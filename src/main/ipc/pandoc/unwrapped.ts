/** What surrounds a tag. Notes have a text of their own. */
interface Place {
  paragraphs: number
  cells: number
  /** An item of a list has begun, and its text has not. */
  isItem: boolean
  /** The beginnings of the formats and links around it. */
  readonly formats: string[]
}

const newPlace = (): Place => ({ paragraphs: 0, cells: 0, isItem: false, formats: [] })

const OPEN_DOCUMENT_TAG =
  /<\/?(text:(?:p|h|a|span|list|list-item|list-header|section|note-body)|table:(?:table(?:-header-rows|-column|-row|-cell)?|covered-table-cell)|draw:(?:frame|text-box))(?=[\s/>])(?:[^<>"]|"[^<"]*")*>/g

/** More than a page has room for. */
const MOST_COLUMNS = 1000

/** How an index is made, beside what it says. */
const INDEX_SOURCE = /<text:([a-z-]+-source)(?=[\s>])[^<>]*(?<!\/)>.*?<\/text:\1>/gs
/** Pandoc leaves these out with all their text: fields, readings, indexes, shapes and groups of rows. */
const SKIPPED = [
  'text:(?!list-)(?:[a-z]+-)*(?:date|time|number|count|name|get|set|input|display|initials|title|index)',
  'text:(?:sender-[a-z-]+|author|chapter|creator|description|expression|keywords|measure|subject|user-defined)',
  'text:(?:conditional-text|placeholder|printed-by|meta|meta-field|ruby|ruby-base|ruby-text)',
  'text:(?:bibliography|index-body|numbered-paragraph|table-of-content)',
  'draw:(?:a|custom-shape|g|rect|ellipse)|loext:content-control|table:table-(?:rows|row-group)',
].join('|')
const SKIPPED_TAG = new RegExp(`</?(?:${SKIPPED})(?=[\\s/>])(?:[^<>"]|"[^<"]*")*>`, 'g')

/**
 * The content of an OpenDocument file with everything where pandoc reads it. It skips sections, text boxes,
 * cells that others cover, and pictures and formulas within formatted words, takes nothing but the paragraphs of a cell, and
 * loses the heads of tables, which become ordinary rows, and the formulas that it wrote itself.
 */
export function unwrappedOpenDocument(xml: string): string {
  const outside: Place[] = []
  const boxes: boolean[] = []
  let place = newPlace()
  const readable = xml
    .replace(INDEX_SOURCE, '')
    .replace(SKIPPED_TAG, '')
    .replace(/(<draw:object xlink:href="[^"]*)\/(?=")/g, '$1')
  return readable.replace(OPEN_DOCUMENT_TAG, (tag: string, name: string, index: number) => {
    const isEnd = tag.startsWith('</')
    const isEmpty = tag.endsWith('/>')
    switch (name) {
      case 'text:section':
      case 'table:table-header-rows':
      case 'draw:text-box':
        return ''
      case 'draw:frame': {
        if (isEmpty) return tag
        const next = readable.slice(index + tag.length, index + tag.length + 100)
        const isBox = isEnd ? boxes.pop() : /^\s*<draw:text-box/.test(next)
        if (!isEnd) boxes.push(isBox === true)
        if (isBox) return ''
        const { formats } = place
        return isEnd ? tag + formats.join('') : formats.map(endOfFormat).reverse().join('') + tag
      }
      case 'text:span':
      case 'text:a':
        if (isEnd) place.formats.pop()
        else if (!isEmpty) place.formats.push(tag)
        return tag
      case 'text:note-body':
        if (!isEnd) outside.push(place)
        place = (isEnd && outside.pop()) || newPlace()
        return tag
      case 'text:p':
      case 'text:h':
        return paragraphTag(isEnd, isEmpty, tag, place)
      case 'table:table-cell':
      case 'table:covered-table-cell': {
        if (place.paragraphs > 0) return ''
        const depth = isEnd ? --place.cells : place.cells
        if (!isEnd && !isEmpty) place.cells++
        return depth > 0 ? '' : cellTag(tag, isEmpty)
      }
      default:
        if (name === 'text:list-item') place.isItem = !isEnd
        return place.paragraphs > 0 || place.cells > 0 ? '' : tag
    }
  })
}

const endOfFormat = (tag: string): string => (tag.startsWith('<text:a') ? '</text:a>' : '</text:span>')

/** A cell that another one covers becomes an empty one. */
function cellTag(tag: string, isEmpty: boolean): string {
  const count = isEmpty ? Number(/-columns-repeated="(\d+)"/.exec(tag)?.[1] ?? 1) : 1
  const cell = tag.replace(/covered-|\stable:number-(?:columns|rows)-(?:repeated|spanned)="[^"]*"/g, '')
  return cell.repeat(Math.min(count, MOST_COLUMNS))
}

/** A paragraph within another one, as in a text box, becomes lines of that. */
function paragraphTag(isEnd: boolean, isEmpty: boolean, tag: string, place: Place): string {
  const depth = isEnd ? --place.paragraphs : place.paragraphs
  if (!isEnd && !isEmpty) place.paragraphs++
  if (depth > 0) return isEnd ? '<text:line-break/>' : ''
  if (place.cells === 0) return tag
  const bullet = place.isItem && !isEnd && !isEmpty ? '• ' : ''
  if (bullet) place.isItem = false
  return tag.replace('text:h', 'text:p') + bullet
}

/** Elements around runs that pandoc leaves out with all their text. */
const AROUND_RUNS = /<\/?w:(?:fldSimple|customXml|dir|bdo)(?=[\s/>])(?:[^<>"]|"[^<"]*")*>/g
/** Formulas, whose names some programs explain at each of them only, where pandoc does not look. */
const MATH = 'http://schemas.openxmlformats.org/officeDocument/2006/math'
const MATH_UNKNOWN = /<w:document(?=[\s>])(?![^<>]*\sxmlns:m=)/
/** The reading of a word, which stands within the run of that, and before it. */
const RUBY =
  /<w:ruby>(?:(?!<w:r(?:t|uby)>).)*<w:rt>((?:(?!<\/?w:ruby>).)*)<\/w:rt>\s*<w:rubyBase>((?:(?!<\/?w:ruby>).)*)<\/w:rubyBase>\s*<\/w:ruby>/gs

const SIGN = /<w:sym(?=[^<>]*\sw:font="Wingdings")[^<>]*\sw:char="F0([\dA-F]{2})"[^<>]*\/>/gi
/** What Word makes of arrows and faces while they are typed, and the marks of a form, by their places in that font. */
const SIGNS = new Map(
  'E0→ DF← E8⇒ E7⇐ F3⇔ 4A☺ 4B😐 4C☹ FC✓ FB✗ FE☑ FD☒ A8☐ 6F☐'
    .split(' ')
    .map((sign) => [sign.slice(0, 2), sign.slice(2)]),
)

const WORD_TAG = /<\/?(w:p|w:txbxContent|mc:Fallback)(?=[\s/>])(?:[^<>"]|"[^<"]*")*>/g

/**
 * The content of a Word file with everything where pandoc reads it. It skips fields, readings, signs of other fonts, formulas,
 * columns that are not announced and text boxes, which come behind the paragraphs that they belong to.
 */
export function unwrappedWord(document: string): string {
  const runs = document
    .replace(MATH_UNKNOWN, `$& xmlns:m="${MATH}"`)
    .replace(AROUND_RUNS, '')
    .replace(RUBY, '</w:r>$2$1<w:r>')
    .replace(SIGN, (_, place: string) => `<w:t>${SIGNS.get(place.toUpperCase()) ?? '\ufffd'}</w:t>`)
  const xml = withColumns(runs)
  let text = ''
  let boxes = ''
  const outside: { readonly text: string; readonly boxes: string }[] = []
  let end = 0
  let fallbacks = 0
  for (const { 0: tag, 1: name, index } of xml.matchAll(WORD_TAG)) {
    const isEnd = tag.startsWith('</')
    text += xml.slice(end, index)
    end = index + tag.length
    if (name === 'w:txbxContent' && !isEnd) {
      outside.push({ text, boxes })
      text = boxes = ''
    } else if (name === 'w:txbxContent') {
      const box = text + boxes
      const outer = outside.pop()
      text = outer?.text ?? ''
      // Programs that cannot draw it find the same text there once more.
      boxes = (outer?.boxes ?? '') + (fallbacks > 0 ? '' : box)
    } else {
      text += tag
      if (name === 'mc:Fallback') fallbacks += isEnd ? -1 : 1
      else if (isEnd) {
        text += boxes
        boxes = ''
      }
    }
  }
  return text + xml.slice(end)
}

const TABLE_TAG = /<(\/?)w:(tbl|tblGrid|gridCol|tr|tc|gridSpan)(?=[\s/>])([^<>]*)>/g

interface WordTable {
  /** Where its columns are announced, or should be. */
  start: number
  end: number
  announced: number
  inRow: number
  widest: number
}

/** Pandoc reads only as many columns of a table as are announced with a width. */
function withColumns(xml: string): string {
  const tables: WordTable[] = []
  const short: WordTable[] = []
  for (const { 0: tag, 1: slash, 2: name, 3: attributes = '', index } of xml.matchAll(TABLE_TAG)) {
    const end = index + tag.length
    const table = tables.at(-1)
    if (name === 'tbl' && !slash) tables.push({ start: end, end, announced: 0, inRow: 0, widest: 0 })
    else if (!table) continue
    else if (name === 'tbl') {
      tables.pop()
      if (table.widest > table.announced && table.widest < MOST_COLUMNS) short.push(table)
    } else if (name === 'tblGrid') {
      if (!slash) table.start = index
      table.end = end
    } else if (name === 'gridCol') table.announced += /\sw:w="/.test(attributes) ? 1 : 0
    else if (name === 'tr') table.inRow = 0
    else if (!slash) {
      table.inRow += name === 'tc' ? 1 : Number(/\sw:val="(\d+)"/.exec(attributes)?.[1] ?? 1) - 1
      table.widest = Math.max(table.widest, table.inRow)
    }
  }
  let result = ''
  let done = 0
  for (const { start, end, widest } of short.sort((one, other) => one.start - other.start)) {
    result += `${xml.slice(done, start)}<w:tblGrid>${'<w:gridCol w:w="1000"/>'.repeat(widest)}</w:tblGrid>`
    done = end
  }
  return result + xml.slice(done)
}

const PAGE_TAG = /<(\/?)([a-z][\w:-]*)((?:[^<>"']|"[^"]*"|'[^']*')*)>/gi
const ATTRIBUTES = {
  type: /\sepub:type\s*=\s*["']([^"']*)/i,
  id: /\sid\s*=\s*["']([^"']*)/i,
  target: /\shref\s*=\s*["']#([^"']*)/i,
}
const CHECKBOX = /^<input\s(?:[^<>]*\s)?type\s*=\s*["']?checkbox/i
/** Pandoc reads a note in these only. */
const NOTES = ['aside', 'div', 'p', 'section']

/**
 * A page of the web or of a book without what would make pandoc leave out texts: figures, title pages, boxes of tasks, and
 * marks and notes that do not find one another in the same page.
 */
export function unwrappedPage(page: string): string {
  const read = (attributes: string, name: keyof typeof ATTRIBUTES) =>
    ATTRIBUTES[name].exec(attributes)?.[1] ?? ''
  const notes = new Set<string>()
  const marked = new Set<string>()
  for (const [, , name = '', attributes = ''] of page.matchAll(PAGE_TAG)) {
    const type = read(attributes, 'type')
    if (/\bnoteref\b/.test(type)) marked.add(read(attributes, 'target'))
    else if (/\b(?:foot|rear)note\b/.test(type) && NOTES.includes(name.toLowerCase()))
      notes.add(read(attributes, 'id'))
  }
  const readable = page.replace(PAGE_TAG, (tag: string, slash: string, name: string, attributes: string) => {
    if (/^fig(?:ure|caption)$/i.test(name)) return `<${slash}div>`
    // Pandoc has these characters for the boxes of tasks.
    if (CHECKBOX.test(tag)) return /\schecked(?=[\s=/>])/i.test(tag) ? '☒ ' : '☐ '
    const type = read(attributes, 'type')
    const id = read(attributes, /\bnoteref\b/.test(type) ? 'target' : 'id')
    const isKept = !type || /\btoc\b/.test(type) || (id !== '' && notes.has(id) && marked.has(id))
    return isKept ? tag : tag.replace(/(?<=\s)epub:type/i, 'data-type')
  })
  // Only before a blank it is one.
  return readable.replace(/(?<=[☒☐]) \s+/g, ' ')
}
