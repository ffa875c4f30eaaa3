/*
 * Replaces two kinds of markers in the tree with real blocks. The list of headings is built once,
 * before the rewriting, and put in wherever a paragraph has the contents marker on a line of its
 * own. A quote whose first line is an alert marker gets a bold title instead. Without headings,
 * the contents marker stays as text.
 */
import { type DocumentTree, type Element, findAll, mapLists, NO_ATTRIBUTES, plainText } from './tree'

const ALERT = /^\[!(NOTE|TIP|IMPORTANT|WARNING|CAUTION)\]$/i

type Heading = Extract<Element, { t: 'Header' }>

/** What the editor draws for a marker that pandoc takes for text: the headings for "[TOC]", a title for "[!NOTE]". */
export function withoutMarkers(document: DocumentTree): DocumentTree {
  const contents = listHeadings(findAll(document.blocks, 'Header'))
  return mapLists(document, (list) =>
    list.flatMap((element) => {
      if (element.t === 'Para' && contents.length > 0) return withContents(element, contents)
      if (element.t === 'BlockQuote') return { t: 'BlockQuote', c: withAlertTitle(element.c) }
      return element
    }),
  )
}

/** The marker may be one line of several. */
function withContents(paragraph: Element & { t: 'Para' }, contents: readonly Element[]): readonly Element[] {
  const { c: inlines } = paragraph
  const marker = inlines.findIndex(
    (inline, index) =>
      inline.t === 'Str' &&
      inline.c.toUpperCase() === '[TOC]' &&
      isLineEnd(inlines[index - 1]) &&
      isLineEnd(inlines[index + 1]),
  )
  if (marker < 0) return [paragraph]
  // The line breaks around the marker go with it: for a, break, marker, break, b the marker is at
  // 2, which leaves a and b. At 0, the lower bound keeps the end from being -1, which would count
  // from the back.
  const parts = [inlines.slice(0, Math.max(marker - 1, 0)), inlines.slice(marker + 2)]
  const [before = [], after = []] = parts.map((c) => (c.length > 0 ? [{ t: 'Para', c } as const] : []))
  return [...before, ...contents, ...after]
}

function withAlertTitle([first, ...others]: readonly Element[]): readonly Element[] {
  const [marker, lineEnd, ...text] = first?.t === 'Para' ? first.c : []
  const type = marker?.t === 'Str' && isLineEnd(lineEnd) ? ALERT.exec(marker.c)?.[1] : undefined
  // An empty quote has no first block and stays empty.
  if (!first || !type) return first ? [first, ...others] : []
  const title = type.charAt(0).toUpperCase() + type.slice(1).toLowerCase()
  return [
    { t: 'Para', c: [{ t: 'Strong', c: [{ t: 'Str', c: title }] }] },
    ...(text.length > 0 ? [{ t: 'Para', c: text } as const] : []),
    ...others,
  ]
}

const isLineEnd = (inline: Element | undefined): boolean =>
  !inline || inline.t === 'SoftBreak' || inline.t === 'LineBreak'

/** A heading stands under the nearest one before it that has a higher rank. */
function listHeadings(headings: readonly Heading[]): Element[] {
  const items: Element[][] = []
  const open: { readonly level: number; readonly item: Element[]; readonly inner: Element[][] }[] = []
  for (const {
    c: [level, [id], label],
  } of headings) {
    // Headings of the same or a lower rank are closed first: after levels 1, 3 and 2, the last
    // closes the 3 and stands under the 1, as its sibling.
    while ((open.at(-1)?.level ?? 0) >= level) open.pop()
    const parent = open.at(-1)
    // The list is added once, before its first entry, and shares the array, so later children show
    // up in it.
    if (parent?.inner.length === 0) parent.item.push({ t: 'BulletList', c: parent.inner })
    const text: Element = { t: 'Str', c: plainText(label) }
    const item: Element[] = [{ t: 'Plain', c: [{ t: 'Link', c: [NO_ATTRIBUTES, [text], [`#${id}`, '']] }] }]
    const siblings = parent?.inner ?? items
    siblings.push(item)
    open.push({ level, item, inner: [] })
  }
  return items.length > 0 ? [{ t: 'BulletList', c: items }] : []
}
