import { type Element, type FormatName, NO_ATTRIBUTES } from '#common/pandocTree'
import { type DocumentTree, mapInside, mapLists } from './tree'

type Format = Extract<Element, { t: FormatName }>
type Edge = 'start' | 'end'

/** The formats that are written with marks, and the tags that mean the same. */
const MARKED: Readonly<Record<string, string>> = { Strong: 'strong', Emph: 'em', Strikeout: 'del' }
const FORMATS = [...Object.keys(MARKED), 'Underline', 'Superscript', 'Subscript']
const BLANKS = ['Space', 'SoftBreak', 'LineBreak']

/** What begins an item below another line, or makes a heading or a table of that. */
const BLOCK_MARK = /^(\d*)([-+.)]|=+|:?-+:?)$/
/** Begins what would be read as the character that it names, or ends a formula, as pandoc writes it. */
const SIGN_OF_MARKDOWN = /(&(?=#?\w+;)|\])/
/** One with signs before which pandoc writes a backslash, as it does in other words. */
const ADDRESS = /((?:https?:\/\/|www\.)(?=[^\s<>]*[_*~$|[\]])[^\s<>]*[^\s<>?!.,:;*_~'"()[\]])/i

const SIGN = /[\p{P}\p{S}]/u
/** Beside one of a text without blanks between its words, a mark is known for one. */
const LETTER = /[^\s\p{P}\p{S}\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

const raw = (format: 'html' | 'markdown', code: string): Element => ({ t: 'RawInline', c: [format, code] })

const isFormat = (element: Element | undefined): element is Format => FORMATS.includes(element?.t ?? '')

const isBlank = (element: Element): boolean =>
  BLANKS.includes(element.t) || (element.t === 'Str' && !element.c.trim())

/** A document whose words stay words in Markdown, and whose formats are read as such wherever they begin and end. */
export const withPlainText = (document: DocumentTree): DocumentTree =>
  mapLists(document, (list) =>
    withTags(joined(withTagsAtWords(list.flatMap(withPlainEdges)))).flatMap(plainWords),
  )

/** A tag alone in its line would begin HTML that goes on to the next empty line. */
function withTagsAtWords(list: readonly Element[]): readonly Element[] {
  const result: Element[] = []
  let opening: Element[] = []
  for (const element of list) {
    const [, slash] = (element.t === 'RawInline' && /^<(\/?)(?!br\b)\w+>$/.exec(element.c[1])) || []
    if (isBlank(element)) result.push(element)
    else if (slash === '') opening.push(element)
    else if (slash && opening.length > 0) opening.pop()
    else if (slash) result.splice(result.findLastIndex((item) => !isBlank(item)) + 1, 0, element)
    else {
      result.push(...opening, element)
      opening = []
    }
  }
  return [...result, ...opening]
}

/** Beside a blank, a mark would be text. An empty line would end a format or a link, and make code of an item's text. */
function withPlainEdges(element: Element): Element | readonly Element[] {
  if (element.t === 'Para' || element.t === 'Plain') {
    const start = element.c.findIndex((inner) => !BLANKS.includes(inner.t))
    return { t: element.t, c: element.c.slice(Math.max(start, 0)) }
  }
  if (element.t === 'Link') {
    const [attributes, text, target] = element.c
    return { t: 'Link', c: [attributes, withoutEmptyLines(text), target] }
  }
  if (!isFormat(element)) return element
  const text = element.c.flatMap((inner) => {
    if (inner.t === 'Str') return inner.c.split(/(^\s+|\s+$)/).flatMap(words)
    return isFormat(inner) && inner.t === element.t ? inner.c : inner
  })
  const end = text.findLastIndex((inner) => !isBlank(inner)) + 1
  const start = end && text.findIndex((inner) => !isBlank(inner))
  const formatted: Element = { t: element.t, c: withoutEmptyLines(text.slice(start, end)) }
  return [...text.slice(0, start), ...(end > 0 ? [formatted] : []), ...text.slice(end)]
}

function withoutEmptyLines(text: readonly Element[]): readonly Element[] {
  let isNewLine = false
  return text.map((element) => {
    const isEmptyLine = isNewLine && element.t === 'LineBreak'
    isNewLine = element.t === 'LineBreak' || (isNewLine && isBlank(element))
    return isEmptyLine ? raw('html', '<br>') : element
  })
}

/** Where a format or code ends and begins again, the marks between would be text. */
function joined(list: readonly Element[]): readonly Element[] {
  const result: Element[] = []
  for (const element of list) {
    const last = result.at(-1)
    if (isFormat(element) && isFormat(last) && last.t === element.t)
      result[result.length - 1] = { t: element.t, c: withTags(joined([...last.c, ...element.c])) }
    else if (element.t === 'Code' && last?.t === 'Code')
      result[result.length - 1] = { t: 'Code', c: [last.c[0], last.c[1] + element.c[1]] }
    else result.push(element)
  }
  return result
}

/** Between a sign and a letter, the marks of a format would be text. */
function withTags(list: readonly Element[]): readonly Element[] {
  return list.flatMap((element, index) => {
    const tag = MARKED[element.t]
    if (!isFormat(element) || !tag) return element
    const isReadable =
      isMark(characterAt(element, 'start'), characterAt(list[index - 1], 'end')) &&
      isMark(characterAt(element, 'end'), characterAt(list[index + 1], 'start'))
    return isReadable ? element : [raw('html', `<${tag}>`), ...element.c, raw('html', `</${tag}>`)]
  })
}

const isMark = (inside: string, outside: string): boolean => !SIGN.test(inside) || !LETTER.test(outside)

/** What Markdown has at an edge of an element, behind the marks that run together. */
function characterAt(element: Element | undefined, edge: Edge): string {
  if (!element || BLANKS.includes(element.t)) return ''
  if (element.t === 'Str') return (edge === 'start' ? /^./su : /.$/su).exec(element.c)?.[0] ?? ''
  return isFormat(element) && MARKED[element.t]
    ? characterAt(element.c.at(edge === 'start' ? 0 : -1), edge)
    : '*'
}

function plainWords(element: Element, index: number, list: readonly Element[]): Element | readonly Element[] {
  if (element.t === 'Link')
    return mapInside(element, (text) =>
      // Addresses in it have become links.
      text.flatMap((inner) =>
        inner.t === 'Link' ? inner.c[1] : isBracket(inner) ? raw('html', '&#93;') : inner,
      ),
    )
  // Its description has no code in it.
  if (element.t === 'Image')
    return mapInside(element, (text) => text.flatMap((inner) => (isBracket(inner) ? words(']') : inner)))
  if (element.t !== 'Str') return element
  // Pandoc knows what begins a block there, but for a rule.
  if (index === 0 && /^-{3,}$/.test(element.c)) return [...words('-'), ESCAPE, ...words(element.c.slice(1))]
  const before = list[index - (list[index - 1]?.t === 'Space' ? 2 : 1)]
  // An item can also be empty.
  const isAlone = index === 0 && list[1]?.t === 'LineBreak'
  const [, number = '', mark] = ((isAlone || before?.t === 'LineBreak') && BLOCK_MARK.exec(element.c)) || []
  if (mark) return [...words(number), ESCAPE, ...words(mark)]
  return element.c.split(ADDRESS).flatMap((part, place) => (place % 2 > 0 ? link(part) : withoutSigns(part)))
}

const ESCAPE = raw('markdown', '\\')

const words = (text: string): readonly Element[] => (text ? [{ t: 'Str', c: text }] : [])

const link = (address: string): Element => ({
  t: 'Link',
  c: [NO_ATTRIBUTES, words(address), [address.replace(/^www\./i, 'http://$&'), '']],
})

const withoutSigns = (text: string): readonly Element[] =>
  text
    .split(SIGN_OF_MARKDOWN)
    .flatMap((part, place) => (place % 2 > 0 ? raw('html', part === '&' ? '&amp;' : part) : words(part)))

/** It would end the text of a link. */
const isBracket = (element: Element): boolean => element.t === 'RawInline' && element.c[1] === ']'
