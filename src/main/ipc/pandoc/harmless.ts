import { type DocumentTree, type Element, mapLists, NO_ATTRIBUTES, plainText } from './tree'

/** What the HTML export lets through too. */
const LINK = /^(?:(?:ftps?|https?|mailto|tel|callto|cid|xmpp|file):|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i
/** TeX that reads or writes files, or that puts the name of such a command together. */
const TEX_COMMANDS =
  'input include openin openout read write filecontents special pdf directlua latelua ' +
  'csname catcode makeatletter scantokens explsyntaxon'
const TEX_WITH_FILES = new RegExp(
  String.raw`\\(?:begin\s*\{)?[a-z@]*(?:${TEX_COMMANDS.replaceAll(' ', '|')})|\\begin(?!\s*\{[a-z]+\*?\})|\^\^|^\s*#`,
  'im',
)
/** Ends a block of code in Org, unless a comma stands before it. */
const ORG_CODE_END = /^([ \t]*)(?=#\+end)/gim
const ZERO_WIDTH_SPACE = '\u200b'
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the ones to replace
const CONTROL_CHARACTERS = /[\0-\x1f\x7f]/g

/**
 * Takes out what a program would act on that opens the exported file: links that run a script, formulas and directives
 * that read files. Their text stays.
 */
export function harmless(document: DocumentTree, target: string): DocumentTree {
  return mapLists(document, (written) => {
    const list = written.flatMap((element) => harmlessElement(element, target))
    return target === 'rst' && isDirective(list) ? [{ t: 'Str', c: ZERO_WIDTH_SPACE }, ...list] : list
  })
}

/** A paragraph that reStructuredText would take for an order. Pandoc writes it as it is. */
const isDirective = (list: readonly Element[]): boolean =>
  list.some(({ t }) => t === 'Str') && plainText(list).trimStart().startsWith('..')

function harmlessElement(element: Element, target: string): Element | readonly Element[] {
  switch (element.t) {
    case 'Str': {
      const text = onOneLine(element.c)
      // At the beginning of a line Org takes it for an order or a remark.
      return { t: 'Str', c: target === 'org' && /^#(?:\+|$)/.test(text) ? ZERO_WIDTH_SPACE + text : text }
    }
    case 'Code':
      return { t: 'Code', c: [element.c[0], onOneLine(element.c[1])] }
    case 'CodeBlock': {
      const [attributes, code] = element.c
      return { t: 'CodeBlock', c: [attributes, target === 'org' ? code.replace(ORG_CODE_END, '$1,') : code] }
    }
    case 'Math':
      return TEX_WITH_FILES.test(element.c[1])
        ? { t: 'Code', c: [NO_ATTRIBUTES, onOneLine(element.c[1])] }
        : element
    case 'Image':
    case 'Link': {
      const [attributes, content, [written, title]] = element.c
      const address = written.trim().replace(CONTROL_CHARACTERS, encodeURIComponent).replaceAll('"', '%22')
      if (element.t === 'Link' && !LINK.test(address)) return content
      return { t: element.t, c: [attributes, content, [address, onOneLine(title)]] }
    }
    default:
      return element
  }
}

/** A character reference can write a line end, and on a line of its own any text could be a directive. */
const onOneLine = (text: string): string => text.replace(CONTROL_CHARACTERS, ' ')
