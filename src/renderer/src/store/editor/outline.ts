import type { Kivo } from 'kivo'
import { computed, shallowRef } from 'vue'

type TocItem = ReturnType<Kivo['getTOC']>[number]

/** A heading with those below it. */
export interface TocNode extends TocItem {
  readonly children: readonly TocNode[]
}

/** How far a document is searched for a heading that can serve as its title. */
const TITLE_RANGE = 6

/** The headings of the current document. */
export function createOutline() {
  /** As the engine lists them; those that did not change are the same objects as before. */
  const listToc = shallowRef<readonly TocItem[]>([])
  /** False while nobody knows yet whether the document has headings. */
  const isTocKnown = shallowRef(false)
  const toc = computed(() => listToTree(listToc.value))
  /** The heading under which the reader is. */
  const activeHeadingSlug = shallowRef<string | null>(null)
  const documentTitle = computed(() => {
    const [first, ...others] = listToc.value.slice(0, TITLE_RANGE)
    const highest = others.reduce((title, item) => (title && item.lvl >= title.lvl ? title : item), first)
    return highest?.content ?? ''
  })

  /** The outline of another document; null while that is still to be read. */
  function UPDATE_TOC(list: readonly TocItem[] | null): void {
    isTocKnown.value = list !== null
    listToc.value = list ?? []
    activeHeadingSlug.value = null
  }

  /** The same document has changed. When its blocks were made anew, the active heading is known by its place. */
  function REFRESH_TOC(list: readonly TocItem[]): void {
    isTocKnown.value = true
    const before = listToc.value
    if (before.length === list.length && before.every((item, index) => item === list[index])) return
    const active = before.findIndex(({ slug }) => slug === activeHeadingSlug.value)
    listToc.value = list
    if (!list.some(({ slug }) => slug === activeHeadingSlug.value))
      activeHeadingSlug.value = list[active]?.slug ?? null
  }

  return {
    listToc,
    isTocKnown,
    toc,
    activeHeadingSlug,
    documentTitle,
    UPDATE_TOC,
    REFRESH_TOC,

    SET_ACTIVE_HEADING(slug: string | null) {
      activeHeadingSlug.value = slug
    },
  }
}

/** Each heading goes below the nearest one before it that has a higher rank. */
export function listToTree(list: readonly TocItem[]): readonly TocNode[] {
  const roots: TocNode[] = []
  const path: { readonly lvl: number; readonly children: TocNode[] }[] = []
  for (const item of list) {
    while ((path.at(-1)?.lvl ?? 0) >= item.lvl) path.pop()
    const children: TocNode[] = []
    const siblings = path.at(-1)?.children ?? roots
    siblings.push({ ...item, children })
    path.push({ lvl: item.lvl, children })
  }
  return roots
}
