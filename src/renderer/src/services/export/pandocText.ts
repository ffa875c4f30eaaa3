import {
  type Attributes,
  apartFromBlanks,
  type FormatName,
  type Element as Item,
  NO_ATTRIBUTES,
} from '#common/pandocTree'

const FORMATS: Readonly<Record<string, FormatName>> = {
  b: 'Strong',
  strong: 'Strong',
  cite: 'Emph',
  dfn: 'Emph',
  em: 'Emph',
  i: 'Emph',
  var: 'Emph',
  ins: 'Underline',
  u: 'Underline',
  del: 'Strikeout',
  s: 'Strikeout',
  strike: 'Strikeout',
  sub: 'Subscript',
  sup: 'Superscript',
}
const SIZE = /^[\d.]+(?:px|in|cm|mm|pt|em|%)?$/

/** A text in pandoc's elements, with every blank and line break of it. */
export function itemsOfText(text: string, isCode: boolean): readonly Item[] {
  const parts = isCode ? text.split(/(\n|^ | $)/) : text.split(/([ \t\n\f\r])/)
  return parts.filter(Boolean).map((part): Item => {
    if (part === '\n') return { t: 'LineBreak' }
    if (/^[ \t\f\r]$/.test(part)) return { t: 'Space' }
    return isCode ? { t: 'Code', c: [NO_ATTRIBUTES, part] } : { t: 'Str', c: part }
  })
}

/** What an element makes of the text in it. Blanks at the ends stay outside: few formats know a mark beside one. */
export function withFormat(element: Element, text: readonly Item[]): readonly Item[] {
  const { before, inner, after } = apartFromBlanks(text)
  const formatted = inner.length > 0 ? format(element, inner) : []
  const attributes = attributesOf(element)
  const named: readonly Item[] =
    attributes === NO_ATTRIBUTES ? formatted : [{ t: 'Span', c: [attributes, formatted] }]
  return [...before, ...named, ...after]
}

function format(element: Element, text: readonly Item[]): readonly Item[] {
  const name = FORMATS[element.localName]
  if (name) return [{ t: name, c: text }]
  switch (element.localName) {
    case 'a': {
      const address = element.getAttribute('href')
      return address
        ? [{ t: 'Link', c: [NO_ATTRIBUTES, text, [address, element.getAttribute('title') ?? '']] }]
        : text
    }
    case 'mark':
      return [{ t: 'Span', c: [['', ['mark'], []], text] }]
    case 'q':
      return [{ t: 'Quoted', c: [{ t: 'DoubleQuote' }, text] }]
    default:
      return text
  }
}

/** What links lead to, and the direction of the text; `NO_ATTRIBUTES` when the element says neither. */
export function attributesOf(element: Element): Attributes {
  const id = element.id || (element.localName === 'a' && element.getAttribute('name')) || ''
  const dir = element.getAttribute('dir')?.toLowerCase()
  const isDirected = dir === 'rtl' || dir === 'ltr'
  return id || isDirected ? [id, [], isDirected ? [['dir', dir]] : []] : NO_ATTRIBUTES
}

/** Local files are named by their paths, which all formats can read. */
export function image({ alt, title, style, attributes }: HTMLImageElement): Item {
  const address = attributes.getNamedItem('src')?.value ?? ''
  const sizes = (['width', 'height'] as const).flatMap((name) => {
    const size = style[name] || attributes.getNamedItem(name)?.value || ''
    return SIZE.test(size) ? [[name, size] as const] : []
  })
  const path = address.replace(/^file:\/\/(?:\/(?=[a-z]:)|(?=\/))/i, '')
  return { t: 'Image', c: [['', [], sizes], itemsOfText(alt, false), [path, title]] }
}
