import type { Attributes, Element } from '#common/pandocTree'
import { type DocumentTree, mapLists } from './tree'

/** How the names of places are written where others would not be found. */
const READABLE: Readonly<Record<string, (name: string) => string>> = {
  // Of other names, the programs that read it make their own.
  rst: (name) => name.replace(/^(?![a-z])/, 'x').replace(/-(?=-|$)/g, '-x'),
  textile: (name) => name.replace(/[^\w-]/gu, (character) => `x${character.codePointAt(0)?.toString(16)}`),
}

/** A document whose links still lead to their places. */
export function withReadableAnchors(document: DocumentTree, target: string): DocumentTree {
  const readable = READABLE[target]
  if (!readable) return document
  const renamed = ([id, ...more]: Attributes): Attributes => [id && readable(id), ...more]
  return mapLists(document, (list) =>
    list.map((element): Element => {
      switch (element.t) {
        case 'Header':
          return { t: 'Header', c: [element.c[0], renamed(element.c[1]), element.c[2]] }
        case 'Div':
        case 'Span':
          return { t: element.t, c: [renamed(element.c[0]), element.c[1]] }
        case 'Link': {
          const [attributes, text, [address, title]] = element.c
          const isPlace = /^#./.test(address)
          return {
            t: 'Link',
            c: [attributes, text, [isPlace ? `#${readable(address.slice(1))}` : address, title]],
          }
        }
        default:
          return element
      }
    }),
  )
}
