import type { DiagramPicture } from '#common/exports'
import { type DocumentTree, mapLists } from './tree'

/** Pandoc expands tabs, and drops blank lines at the end. */
const keyOf = (type: string, code: string): string => `${type} ${code.replace(/\s+/g, '')}`

/** Puts their pictures in the place of the diagrams' source. A diagram without a picture stays code. */
export function withDiagramPictures(
  document: DocumentTree,
  pictures: readonly DiagramPicture[],
): DocumentTree {
  const known = new Map(pictures.map((picture) => [keyOf(picture.type, picture.code), picture]))
  if (known.size === 0) return document
  return mapLists(document, (list) =>
    list.map((element) => {
      if (element.t !== 'CodeBlock') return element
      const [[, [language = '']], code] = element.c
      const picture = known.get(keyOf(language, code))
      if (!picture) return element
      const address = `data:image/png;base64,${Buffer.from(picture.png).toString('base64')}`
      const size = picture.width ? [['width', `${picture.width}px`] as const] : []
      return { t: 'Para', c: [{ t: 'Image', c: [['', [], size], [], [address, '']] }] }
    }),
  )
}
