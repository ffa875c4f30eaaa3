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
