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
/** In text, Org takes them for TeX. */
const ORG_COMMAND = /\\(?=[a-z]|$)/gi
/** Cannot stand in the address of an Org link, which another link would follow there. */
const BRACKETS = /[[\]]/g
const LANGUAGE = /^[\p{L}\p{N}_+#.-]*/u
const ZERO_WIDTH_SPACE = '\u200b'
/** Some end a line in reStructuredText, and so what is indented; others make an EPUB unreadable. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the ones to replace
const CONTROL_CHARACTERS = /[\0-\x1f\x7f\x85\u2028\u2029\ufffe\uffff]/g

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
      if (target !== 'org') return { t: 'Str', c: text }
      const words = text.replace(ORG_COMMAND, `\\${ZERO_WIDTH_SPACE}`)
      // At the beginning of a line Org takes it for an order or a remark.
      return { t: 'Str', c: /^#(?:\+|$)/.test(words) ? ZERO_WIDTH_SPACE + words : words }
    }
    case 'Code':
      return { t: 'Code', c: [element.c[0], onOneLine(element.c[1])] }
    case 'CodeBlock': {
      const [[id, classes, values], written] = element.c
      const languages = classes.flatMap((name) => LANGUAGE.exec(name)?.[0] || [])
      const code = withPlainLines(written)
      return {
        t: 'CodeBlock',
        c: [[id, languages, values], target === 'org' ? code.replace(ORG_CODE_END, '$1,') : code],
      }
    }
    case 'Math':
      return TEX_WITH_FILES.test(element.c[1])
        ? { t: 'Code', c: [NO_ATTRIBUTES, onOneLine(element.c[1])] }
        : { t: 'Math', c: [element.c[0], withPlainLines(element.c[1])] }
    case 'Image':
    case 'Link': {
      const [attributes, content, [written, title]] = element.c
      const bare = written.trim().replace(CONTROL_CHARACTERS, encodeURIComponent).replaceAll('"', '%22')
      const address = target === 'org' ? bare.replace(BRACKETS, encodeURIComponent) : bare
      if (element.t === 'Link' && !LINK.test(address)) return content
      return { t: element.t, c: [attributes, content, [address, onOneLine(title)]] }
    }
    default:
      return element
  }
}

/** A character reference can write a line end, and on a line of its own any text could be a directive. */
const onOneLine = (text: string): string => text.replace(CONTROL_CHARACTERS, ' ')

const withPlainLines = (text: string): string => text.split('\n').map(onOneLine).join('\n')
