import { type DocumentTree, mapLists, NO_ATTRIBUTES } from './tree'

/** What the HTML export lets through too. */
const LINK = /^(?:(?:ftps?|https?|mailto|tel|callto|cid|xmpp|file):|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i
/** TeX that reads or writes files, or spells such a command in another way. */
const TEX_WITH_FILES =
  /\\[a-z@]*(?:input|include|open(?:in|out)|read|write|csname|catcode|makeatletter|filecontents)|\^\^/i

/**
 * Takes out what a program would act on that opens the exported file: links that run a script, and formulas that read
 * files. The text of both stays.
 */
export function harmless(document: DocumentTree): DocumentTree {
  return mapLists(document, (list) =>
    list.flatMap((element) => {
      if (element.t === 'Link' && !LINK.test(element.c[2][0])) return element.c[1]
      const readsFiles = element.t === 'Math' && TEX_WITH_FILES.test(element.c[1])
      return readsFiles ? { t: 'Code', c: [NO_ATTRIBUTES, element.c[1]] } : element
    }),
  )
}
