import { continuesList, type ListMarker } from '../utils/listMarker'
import { isBlank, trimBlankEnd, trimBlankStart, withoutBlankStart } from '../utils/markdown/blanks'
import { lexBlock } from '../utils/markdown/lexBlock'
import { definitionsIn, isReferenceDefinition } from '../utils/markdown/referenceDefinition'
import type { BlockToken } from '../utils/markdown/tokens'
import { isFormulaOpen } from '../utils/markdown/verbatimBlocks'
import {
  type AnyListState,
  type BlockState,
  isAnyListState,
  type OrderListMeta,
  type TableState,
} from './blockState'

/**
 * How a block is set off from the one above it: on the very next line, below a blank one, or in another form, because the
 * two as they are would be read as one whatever stands between them.
 */
type Boundary = 'adjacent' | 'blank-line' | 'rewrite-required'

/**
 * What a block does to a line that follows without a blank one. An open paragraph takes in all that begins no block; at
 * the end of a list or a quote it is "lazy", and only text continues it.
 */
type Ending = 'closed' | 'definition' | 'paragraph' | 'lazy' | 'table' | 'html'

const PROBE = 'kivo-block-boundary'

/** Asks the lexer how an HTML block begins and ends. */
function getHtmlBlockBoundary(html: string): {
  interruptsParagraph: boolean
  endsWithoutBlankLine: boolean
} {
  const isProbe = (token: BlockToken | undefined) => token?.type === 'paragraph' && token.text === PROBE
  const written = trimBlankEnd(withoutBlankStart(html))
  const below = lexBlock(`${PROBE}\n${written}\n`, { frontMatter: false })
  const above = lexBlock(`${written}\n${PROBE}\n`, { frontMatter: false })
  return {
    interruptsParagraph: isProbe(below[0]) && below[1]?.type === 'html',
    endsWithoutBlankLine: above[0]?.type === 'html' && isProbe(above.at(-1)),
  }
}

/** The marker that the numbering of a list gives the item at `index`. */
export const markerAt = ({ start, style, delimiter }: OrderListMeta, index = 0): ListMarker => ({
  value: start + index,
  style: style ?? 'decimal',
  delimiter,
})

/** Whether two lists, one right below the other, are read as one. */
export function wouldMergeAdjacentLists(previous: AnyListState['meta'], next: AnyListState['meta']): boolean {
  if ('delimiter' in previous && 'delimiter' in next)
    return continuesList(markerAt(previous), markerAt(next), next.sourceMarkers?.[0])
  return 'marker' in previous && 'marker' in next && previous.marker === next.marker
}

/** Whether a record is nothing but an empty line. */
export const isBlankParagraph = (state: BlockState | undefined): boolean =>
  state?.name === 'paragraph' && isBlank(state.text)

/**
 * Whether nothing is written of a record: of an empty line, and of indented code without any text. Many programs read that as
 * something else, which a fence would end.
 */
export const isUnwritten = (state: BlockState | undefined): boolean =>
  isBlankParagraph(state) ||
  (state?.name === 'code-block' && state.meta.type === 'indented' && isBlank(state.text))

/** Whether a block is written as indented code: without the blank lines at its ends, which are no part of it in a file. */
export const isIndentedCode = (state: BlockState): boolean =>
  state.name === 'code-block' && state.meta.type === 'indented' && !isBlank(state.text)

const isDefinition = (state: BlockState) => state.name === 'paragraph' && isReferenceDefinition(state.text)
/** Whether a reader sees anything of a block. Below an empty line, only that makes an alert. */
export const isSeen = (state: BlockState): boolean => !isUnwritten(state) && !isDefinition(state)
/** Whether a text right below a definition would be read as its title. */
const extendsDefinition = (definition: BlockState, { text }: { readonly text: string }) =>
  definition.name === 'paragraph' &&
  definitionsIn(`${definition.text}\n${trimBlankStart(text)}`)[0] !== `${definition.text}\n`
const isQuote = (state: BlockState) => state.name === 'block-quote' || state.name === 'github-alert'

/** Whether a text stands right below a link definition. */
export const isAdjacent = (previous: BlockState, next: BlockState): boolean =>
  next.name === 'paragraph' &&
  next.meta?.adjacent === true &&
  isDefinition(previous) &&
  !extendsDefinition(previous, next)

/**
 * Whether a block is a list that only documents with fancy lists have. Outside of items, it needs a blank line below a text.
 */
export const isFancyList = (state: BlockState | undefined): boolean =>
  state !== undefined &&
  isAnyListState(state) &&
  'delimiter' in state.meta &&
  (state.meta.style !== undefined || state.meta.delimiter === '()')

/** Whether a list can begin right below a line of text: with a first item that has content and, if any, the number 1. */
function interruptsText(list: AnyListState): boolean {
  const { meta, children } = list
  const first = children[0]?.children.find((child) => !isUnwritten(child))
  const isBlankLine = !first || startsOnOwnLine(first) || isRule(firstLineOf(list))
  if (list.name !== 'task-list' && isBlankLine) return false
  if (!('delimiter' in meta) || isFancyList(list)) return true
  const [marker] = meta.sourceMarkers ?? []
  return marker ? Number.parseInt(marker, 10) === 1 : meta.start === 1
}

/** Whether a block would lose its indentation beside the marker of the item that it begins. A text is written without. */
export const startsOnOwnLine = (state: BlockState): boolean =>
  state !== withoutIndent(state) && (state.name !== 'paragraph' || isDefinition(state))

/** Whether a line is a rule that begins like an item, such as "- ---". */
export const isRule = (line: string): boolean => /^(?:(?:-[ \t]*){3,}|(?:\*[ \t]*){3,})$/.test(line)

const firstLineIn = (text: string): string => text.trimStart().split('\n', 1)[0] ?? ''

/** The first line of a list with all its markers, or of what can stand behind them in a rule. */
function firstLineOf(state: BlockState | undefined): string {
  switch (state?.name) {
    case undefined:
      return ''
    case 'code-block':
      return isIndentedCode(state) ? firstLineIn(state.text) : PROBE
    case 'bullet-list': {
      const first = state.children[0]?.children.find((child) => !isUnwritten(child))
      return `${state.meta.marker} ${firstLineOf(first)}`
    }
    case 'paragraph':
    case 'setext-heading':
    case 'thematic-break':
      return firstLineIn(state.text)
    default:
      return PROBE
  }
}

/** Whether the first row of a table would make the text above it the header. */
const isHeaderOfDashes = ({ children: [header] }: TableState): boolean =>
  header?.children.every(({ text }) => /^ *:?-+:? *$/.test(text)) ?? false

/** An image that is all its paragraph holds is a block of HTML to whoever reads it. */
export const isLoneImage = (text: string): boolean => /^ *<img[^<>]+>$/.test(text)

/** The block without blanks of its own before its text. */
export function withoutIndent(state: BlockState): BlockState {
  switch (state.name) {
    case 'setext-heading':
      // Empty lines are not written.
      return /^[ \t\n]/.test(state.text) ? { ...state, text: state.text.replace(/^[ \t\n]+/, '') } : state
    case 'atx-heading':
    case 'thematic-break':
    case 'html-block':
    case 'paragraph':
      return /^[ \t]/.test(state.text) ? { ...state, text: state.text.replace(/^[ \t]+/, '') } : state
    default:
      return state
  }
}

/** Whether a block is read as part of the one above it, whatever stands between them. */
const mergesWith = (previous: BlockState, next: BlockState) =>
  isIndentedCode(next) &&
  (isIndentedCode(previous) || isAnyListState(previous) || previous.name === 'footnote')

/** `state` in the form in which it can stand below `previous`: not by its own indentation in a list that ends there. */
export function writtenBelow(previous: BlockState, state: BlockState): BlockState {
  if (state.name === 'code-block' && mergesWith(previous, state))
    return { ...state, meta: { type: 'fenced', lang: '', fenceChar: '`' } }
  return isAnyListState(previous) ? withoutIndent(state) : state
}

const FORMULA_MARK = /^ {0,3}\$\$?[ \t]*$/m

/** Decides between neighbours what keeps them apart and changes nothing else: a blank line makes a tight list loose. */
export class BlockBoundaryResolver {
  private readonly html = new Map<string, ReturnType<typeof getHtmlBlockBoundary>>()

  reset(): void {
    this.html.clear()
  }

  resolve(previous: BlockState, next: BlockState, context: { readonly tightListItem: boolean }): Boundary {
    if (mergesWith(previous, next)) return 'rewrite-required'
    // A blank line would end a footnote whose syntax is switched off.
    if (isAdjacent(previous, next)) return 'adjacent'
    if (next.name === 'paragraph' && next.meta?.adjacent && isDefinition(previous)) return 'blank-line'
    return context.tightListItem && this.canFollow(previous, next) ? 'adjacent' : 'blank-line'
  }

  private canFollow(previous: BlockState, next: BlockState): boolean {
    if (next.name === 'github-alert' || (isQuote(previous) && isQuote(next))) return false
    if (next.name === 'math-block' && previous.name === 'paragraph' && isFormulaOpen(previous.text))
      return false
    // A formula with text behind its end would go on to a mark further down.
    const isText = previous.name === 'paragraph' || previous.name === 'setext-heading'
    if (isText && FORMULA_MARK.test(previous.text)) return false
    const ending = this.endingOf(previous)
    switch (ending) {
      case 'closed':
        return true
      case 'html':
        return false
      case 'definition':
        if (next.name === 'paragraph' || next.name === 'setext-heading')
          return !extendsDefinition(previous, next)
    }
    return this.interrupts(next, ending)
  }

  private endingOf(state: BlockState | undefined): Ending {
    switch (state?.name) {
      case 'paragraph':
        if (isLoneImage(state.text)) return 'html'
        return isBlankParagraph(state) ? 'closed' : isDefinition(state) ? 'definition' : 'paragraph'
      case 'table':
        return 'table'
      case 'html-block':
        return this.probe(state.text).endsWithoutBlankLine ? 'closed' : 'html'
      case 'block-quote':
        if (state.meta?.style === 'fenced') return 'closed'
        break
      case 'bullet-list':
      case 'order-list':
      case 'task-list':
      case 'list-item':
      case 'task-list-item':
      case 'github-alert':
      case 'footnote':
        break
      default:
        return 'closed'
    }
    // Empty lines at its end are not written.
    const child = state.children.findLast((child) => !isUnwritten(child))
    // The box of an empty task is a text.
    if (!child && state.name === 'task-list-item') return 'lazy'
    const last = this.endingOf(child)
    return last === 'paragraph' || last === 'definition' || last === 'lazy' ? 'lazy' : 'closed'
  }

  private interrupts(next: BlockState, ending: Ending): boolean {
    const isInText = ending === 'paragraph' || ending === 'definition'
    switch (next.name) {
      case 'atx-heading':
      case 'block-quote':
      case 'diagram':
      case 'math-block':
      case 'footnote':
        return true
      case 'code-block':
        return !isIndentedCode(next) || ending === 'table'
      case 'thematic-break':
        return ending !== 'paragraph' || !/^ {0,3}-+[ \t]*$/.test(next.text)
      case 'html-block':
        return this.probe(next.text).interruptsParagraph
      case 'bullet-list':
      case 'order-list':
      case 'task-list':
        return !isInText || interruptsText(next)
      case 'table':
        return isInText && !isHeaderOfDashes(next)
      default:
        return false
    }
  }

  private probe(html: string) {
    let boundary = this.html.get(html)
    if (!boundary) {
      boundary = getHtmlBlockBoundary(html)
      this.html.set(html, boundary)
    }
    return boundary
  }
}
