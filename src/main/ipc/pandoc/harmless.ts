import { unescape as decode } from 'node:querystring'
import type { PandocTarget } from '#common/pandocFormats'
import { type Attributes, type Element, NO_ATTRIBUTES } from '#common/pandocTree'
import { withoutDefinitions } from './formulaDefinitions'
import { withKnownCommands } from './formulas'
import { isHarmlessFormula, ORG_CODE } from './harmlessFormula'
import { type DocumentTree, mapLists } from './tree'

/** What the HTML export lets through too. */
const LINK = /^(?:(?:ftps?|https?|mailto|tel|callto|cid|xmpp|file):|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i
/** Lines that mean something in the code of Org too, unless a comma stands before them. */
const ORG_LINE = /^([ \t]*)(?=,*(?:\*|#\+))/gm
/** Ends code that has a language in MediaWiki. In other code pandoc writes it as text. */
const WIKI_CODE_END = /<\/(?:syntaxhighlight|source)/i

interface Orders {
  /** Where a text could begin to run code or to take in a page, in the middle of a line and even in code. */
  readonly start: RegExp
  /** Cannot stand in the address of a link or picture: another one would follow there, or an order. */
  readonly addressEnd: RegExp
}

/** Null stands for formats in which neither a text nor an address can do this. */
const ORDERS: Readonly<Record<PandocTarget, Orders | null>> = {
  docx: null,
  odt: null,
  rtf: null,
  epub3: null,
  latex: null,
  rst: null,
  org: { start: ORG_CODE, addressEnd: /[[\]]/g },
  mediawiki: { start: /\{(?=\{)/g, addressEnd: /[[\]{}<>]/g },
  textile: null,
}

/** In text, Org takes them for TeX. */
const ORG_COMMAND = /\\(?=[a-z([]|$)|\^(?=\^)/gi
const LANGUAGE = /^[\p{L}\p{N}_+#.-]*/u
const PLAIN_VALUE = /^[a-z\d.%]+$/i
const ZERO_WIDTH_SPACE = '\u200b'
/** Some end a line in reStructuredText, and so what is indented; others make an EPUB unreadable. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the ones to replace
const CONTROL_CHARACTERS = /[\0-\x1f\x7f\x85\u2028\u2029\ufffe\uffff]/g

/**
 * Takes out what a program would act on that opens the exported file: links that run a script, formulas and directives
 * that read files. Their text stays.
 */
export function harmless(document: DocumentTree, target: PandocTarget): DocumentTree {
  return mapLists(document, (list) => joined(list).flatMap((element) => harmlessElement(element, target)))
}

/** A word in one piece: nothing that is looked for can hide between two. */
function joined(list: readonly Element[]): readonly Element[] {
  const result: Element[] = []
  for (const element of list) {
    const last = result.at(-1)
    if (element.t === 'Str' && last?.t === 'Str') result.splice(-1, 1, { t: 'Str', c: last.c + element.c })
    else result.push(element)
  }
  return result
}

function harmlessElement(element: Element, target: PandocTarget): Element | readonly Element[] {
  switch (element.t) {
    case 'Str': {
      const text = withoutOrders(onOneLine(element.c), target)
      if (target !== 'org') return { t: 'Str', c: text }
      const words = text.replace(ORG_COMMAND, `$&${ZERO_WIDTH_SPACE}`)
      // At the beginning of a line Org takes it for an order or a remark.
      return { t: 'Str', c: /^#(?:\+|$)/.test(words) ? ZERO_WIDTH_SPACE + words : words }
    }
    // The code of a format would go into the output as it is.
    case 'RawInline':
      return { t: 'Code', c: [NO_ATTRIBUTES, onOneLine(element.c[1])] }
    case 'RawBlock':
      return harmlessElement({ t: 'CodeBlock', c: [NO_ATTRIBUTES, element.c[1]] }, target)
    case 'Code':
      return {
        t: 'Code',
        c: [attributes(element.c[0], target), withoutOrders(onOneLine(element.c[1]), target)],
      }
    case 'CodeBlock': {
      const code = withPlainLines(element.c[1])
      const isEnded = target === 'mediawiki' && WIKI_CODE_END.test(code)
      return {
        t: 'CodeBlock',
        c: [
          isEnded ? NO_ATTRIBUTES : attributes(element.c[0], target),
          target === 'org' ? code.replace(ORG_LINE, '$1,') : code,
        ],
      }
    }
    case 'Header':
      return { t: 'Header', c: [element.c[0], attributes(element.c[1], target), element.c[2]] }
    case 'Div':
    case 'Span':
      return { t: element.t, c: [attributes(element.c[0], target), element.c[1]] }
    case 'Math': {
      // Other formats would take a line of it for a heading, a list or an order.
      const blank = (blanks: string) => (target === 'latex' && blanks.includes('\n') ? '\n' : ' ')
      const written = withPlainLines(withoutDefinitions(element.c[1])).replace(/\s+/g, blank)
      // A backslash at the end would change what follows.
      const formula = withKnownCommands(written.replace(/(\\.)|^\s|[\s\\]$/gs, '$1'), target)
      return isHarmlessFormula(formula, target)
        ? { t: 'Math', c: [element.c[0], formula] }
        : { t: 'Code', c: [NO_ATTRIBUTES, onOneLine(formula)] }
    }
    case 'Image':
    case 'Link': {
      const [written, content, [destination, title]] = element.c
      const bare = destination.trim().replace(CONTROL_CHARACTERS, encodeURIComponent).replaceAll('"', '%22')
      const orders = ORDERS[target]
      const outside = orders ? bare.replace(orders.addressEnd, encodeURIComponent) : bare
      const address = bare.startsWith('#') ? `#${anchor(decode(bare.slice(1)), target)}` : outside
      if (element.t === 'Link' && !LINK.test(address)) return content
      return { t: element.t, c: [attributes(written, target), content, [address, onOneLine(title)]] }
    }
    default:
      return element
  }
}

const withoutOrders = (text: string, target: PandocTarget): string =>
  ORDERS[target] ? text.replace(ORDERS[target].start, `$&${ZERO_WIDTH_SPACE}`) : text

/** Formats write these as they are. */
const attributes = ([id, classes, values]: Attributes, target: string): Attributes => [
  anchor(id, target),
  classes.flatMap((name) => LANGUAGE.exec(name)?.[0] || []),
  values.filter(([, value]) => PLAIN_VALUE.test(value)),
]

/** Programs that read reStructuredText make other names of all that have more than these characters. */
const anchor = (name: string, target: string): string =>
  target === 'rst'
    ? name.toLowerCase().replace(/[^a-z\d-]/gu, (character) => `x${character.codePointAt(0)?.toString(16)}`)
    : name.replace(/[^\p{L}\p{M}\p{N}_.:-]+/gu, '-')

/** A character reference can write a line end, and on a line of its own any text could be a directive. */
const onOneLine = (text: string): string => text.replace(CONTROL_CHARACTERS, ' ')

/** Of code, whose tabs can matter. */
const withPlainLines = (text: string): string => text.replace(/[^\n\t]+/g, onOneLine)
