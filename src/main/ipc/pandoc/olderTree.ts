import type { Element, Row, TableContent } from '#common/pandocTree'
import { type DocumentTree, mapLists } from './tree'

/** Releases of pandoc before 2.10 have tables without spans, and underline by a class. */
export function olderTree(document: DocumentTree): DocumentTree {
  const [major = 0, minor = 0] = document['pandoc-api-version']
  if (major > 1 || minor > 20) return document
  return mapLists(document, (list) => list.map(olderElement))
}

function olderElement(element: Element): Element {
  if (element.t === 'Underline') return { t: 'Span', c: [['', ['underline'], []], element.c] }
  // The one element whose content had another type then.
  return element.t === 'Table' ? ({ t: 'Table', c: olderTable(element.c) } as unknown as Element) : element
}

function olderTable([, [, caption], columns, [, head], bodies]: TableContent) {
  const [names = [], ...rows] = [head, ...bodies.map(([, , , body]) => body)].flatMap((section) =>
    withoutSpans(section, columns.length),
  )
  const text = caption.flatMap((block) => (block.t === 'Para' || block.t === 'Plain' ? block.c : []))
  const hasHead = head.length > 0
  return [
    text,
    columns.map(([alignment]) => alignment),
    columns.map(() => 0),
    hasHead ? names : [],
    hasHead ? rows : [names, ...rows],
  ]
}

/** The blocks of every cell; none in the places that another cell covers. */
export function withoutSpans(rows: readonly Row[], width: number): (readonly Element[])[][] {
  /** For each column, how many rows the cell in it still covers. */
  const covered = Array<number>(width).fill(0)
  return rows.map(([, cells]) => {
    const row = covered.map((): readonly Element[] => [])
    let column = 0
    for (const [, , height, span, blocks] of cells) {
      while (covered[column]) column++
      row[column] = blocks
      covered.fill(height, column, column + span)
    }
    for (const [index, count] of covered.entries()) covered[index] = Math.max(count - 1, 0)
    return row
  })
}
