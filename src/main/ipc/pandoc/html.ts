import { tidyHtml } from './tidyHtml'
import { type DocumentTree, type Element, mapLists, NO_ATTRIBUTES } from './tree'

/**
 * Turns the document's HTML into elements of pandoc's own, which every format can write, and lists the tags that were
 * left out. Pandoc reads it as a document by itself, in which a mark stands for each piece of Markdown between the tags.
 */
export async function withNativeHtml(
  document: DocumentTree,
  readHtml: (html: string) => Promise<DocumentTree>,
): Promise<{ document: DocumentTree; leftOut: ReadonlySet<string> }> {
  const leftOut = new Set<string>()
  const pieces: string[] = []
  const addPiece = (html: string, isInline: boolean) => {
    const id = `html-${pieces.length}`
    pieces.push(`<div id="${id}"></div>${tidyHtml(html, isInline, leftOut)}`)
    return [id, [], []] as const
  }
  const marked = mapLists(document, (written) => {
    const list = written.map(withoutForeignCode)
    if (list.some(({ t }) => t === 'RawInline')) {
      return [{ t: 'Span', c: [addPiece(list.map(tagOrMark).join(''), true), list] }]
    }
    return list.map((element) =>
      element.t === 'RawBlock' ? { t: 'Div', c: [addPiece(element.c[1], false), []] } : element,
    )
  })
  if (pieces.length === 0) return { document: marked, leftOut }

  const read = takeApart(await readHtml(pieces.join('\n')))
  const native = mapLists(marked, (list) =>
    list.flatMap((element) => {
      if (element.t !== 'Div' && element.t !== 'Span') return element
      const [[id], markdown] = element.c
      const content = read.get(id)
      if (!content) return element
      return element.t === 'Div'
        ? content.map(asParagraph)
        : content.flatMap((block) => withMarkdown(block, markdown))
    }),
  )
  return { document: native, leftOut }
}

/** What pandoc read of each piece. Every piece comes after a "div" with its id. */
function takeApart(html: DocumentTree): ReadonlyMap<string, readonly Element[]> {
  const read = new Map<string, Element[]>()
  let piece: Element[] = []
  for (const block of mapLists(html, (list) => list.flatMap(withoutIdleBox)).blocks) {
    const id = block.t === 'Div' ? block.c[0][0] : ''
    if (/^html-\d+$/.test(id)) {
      piece = []
      read.set(id, piece)
    } else {
      piece.push(block)
    }
  }
  return read
}

/** Code of another format, which would go into the output as it is. */
function withoutForeignCode(element: Element): Element {
  if ((element.t !== 'RawInline' && element.t !== 'RawBlock') || element.c[0] === 'html') return element
  return { t: element.t === 'RawInline' ? 'Code' : 'CodeBlock', c: [NO_ATTRIBUTES, element.c[1]] }
}

/** A "div" is of use only as the target of a link. */
const withoutIdleBox = (element: Element): Element | readonly Element[] =>
  element.t === 'Div' && !element.c[0][0] ? element.c[1] : element

/** Loose text, which some formats would join with the text after it. */
const asParagraph = (block: Element): Element => (block.t === 'Plain' ? { ...block, t: 'Para' } : block)

const tagOrMark = (element: Element, index: number): string =>
  element.t === 'RawInline' ? element.c[1] : `<span id="markdown-${index}"></span>`

function withMarkdown(paragraph: Element, markdown: readonly Element[]): readonly Element[] {
  if (paragraph.t !== 'Plain' && paragraph.t !== 'Para') return []
  return mapLists(paragraph.c, (list) =>
    list.map((element) => {
      const index = element.t === 'Span' ? /^markdown-(\d+)$/.exec(element.c[0][0])?.[1] : undefined
      return markdown[Number(index)] ?? element
    }),
  )
}
