import type { Element } from '#common/pandocTree'

type MetaValue =
  | { readonly t: 'MetaString'; readonly c: string }
  | { readonly t: 'MetaInlines' | 'MetaBlocks'; readonly c: readonly Element[] }
  | { readonly t: 'MetaList'; readonly c: readonly MetaValue[] }
  | { readonly t: 'MetaMap'; readonly c: Metadata }
  | { readonly t: 'MetaBool'; readonly c: boolean }

export type Metadata = Readonly<Record<string, MetaValue>>

export interface DocumentTree {
  readonly 'pandoc-api-version': readonly number[]
  readonly meta: Metadata
  readonly blocks: readonly Element[]
}

const isElement = (value: unknown): value is Element =>
  typeof value === 'object' && value !== null && 't' in value && typeof value.t === 'string'

type Format = Extract<Element, { t: 'Strong' | 'Emph' | 'Underline' | 'Strikeout' }>

export const isFormat = (element: Element): element is Format =>
  ['Strong', 'Emph', 'Underline', 'Strikeout'].includes(element.t)

type Rewrite = (list: readonly Element[]) => readonly Element[]

/** Rewrites every list of elements, wherever it stands; the inner ones first. */
export function mapLists(tree: DocumentTree, rewrite: Rewrite): DocumentTree
export function mapLists(tree: readonly Element[], rewrite: Rewrite): readonly Element[]
export function mapLists(tree: unknown, rewrite: Rewrite): unknown {
  return mapped(tree, rewrite)
}

/** The same for what stands inside of an element. */
export const mapInside = (element: Element, rewrite: Rewrite): Element => {
  const result = mapped(element, rewrite)
  return isElement(result) ? result : element
}

function mapped(node: unknown, rewrite: Rewrite): unknown {
  if (Array.isArray(node)) {
    const list: unknown[] = node.map((item) => mapped(item, rewrite))
    return list.length > 0 && list.every(isElement) ? rewrite(list) : list
  }
  if (typeof node !== 'object' || node === null) return node
  // Most elements are words and the spaces between them.
  if (isElement(node) && (!('c' in node) || typeof node.c === 'string')) return node
  return Object.fromEntries(Object.entries(node).map(([name, value]) => [name, mapped(value, rewrite)]))
}

/** All elements of one name, in their order. */
export function findAll<Name extends Element['t']>(
  tree: unknown,
  name: Name,
): Extract<Element, { t: Name }>[] {
  const found: Extract<Element, { t: Name }>[] = []
  const isWanted = (node: object): node is Extract<Element, { t: Name }> => isElement(node) && node.t === name
  const visit = (node: unknown) => {
    if (typeof node !== 'object' || node === null) return
    if (isWanted(node)) found.push(node)
    for (const value of Object.values(node)) visit(value)
  }
  visit(tree)
  return found
}

/** The words of an element or of several, without their marks. */
export function plainText(node: unknown): string {
  if (typeof node === 'string') return node
  if (Array.isArray(node)) return node.map(plainText).join('')
  if (!isElement(node) || node.t === 'Note') return ''
  if (!('c' in node)) return ' '
  const content: unknown = node.c
  // What an element says comes after its attributes.
  return plainText(Array.isArray(content) && !content.every(isElement) ? content[1] : content)
}

/** The parts of a text, with the code of a format in the place of every mark. */
export function cut(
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

export type Link = Extract<Element, { t: 'Link' }>

/** A link in parts, where it cannot hold pictures beside its text: each of them gets one of its own. */
export function apartFromPictures(link: Link): readonly Link[] {
  const [attributes, content, target] = link.c
  const parts: Element[][] = []
  for (const [index, element] of content.entries()) {
    const isBeside = index > 0 && element.t !== 'Image' && content[index - 1]?.t !== 'Image'
    if (isBeside) parts.at(-1)?.push(element)
    else parts.push([element])
  }
  return parts.map((part) => ({ t: 'Link', c: [attributes, part, target] }))
}

/** A formula for the cell of a table that ends at every bar. The words in it have no command for one: it stands between them. */
export const formulaWithoutBars = (tex: string): string =>
  tex
    .replace(/(\\(?:text[a-z]*|mbox)\s*)(\{[^{}]*\})/g, (_, command: string, words: string) =>
      (command + words).replaceAll('|', `}|${command}{`),
    )
    .replaceAll('\\|', '\\Vert ')
    .replaceAll('|', '\\vert ')
    // A blank before the closing mark would make text of the formula.
    .replace(/(?<=\\vert) $/i, '')
