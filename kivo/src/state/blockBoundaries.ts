import { KIVO_DEFAULT_OPTIONS } from '../config/options'
import type { SyntaxOptions } from '../config/syntaxOptions'
import { continuesList, type ListMarker } from '../utils/listMarker'
import { isBlank, trimBlankEnd, trimBlankStart, withoutBlankStart } from '../utils/markdown/blanks'
import { BlockLexer, mayBeginBlock } from '../utils/markdown/blockLexer'
import { definitionsIn, isReferenceDefinition } from '../utils/markdown/referenceDefinition'
import { openMarkBehind } from '../utils/markdown/verbatimBlocks'
import {
  type AnyListState,
  type BlockState,
  type CodeBlockState,
  isAnyListState,
  type OrderListMeta,
} from './blockState'

/**
 * How a block is set off from the one above it: on the very next line, below a blank one, or in another form, because the
 * two as they are would be read as one whatever stands between them.
 */
type Boundary = 'adjacent' | 'blank-line' | 'rewrite-required'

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
 * Whether nothing is written of a record. That is so for an empty line and for indented code without any text: only a fence
 * could show that, and it would end the note or box to which the indentation belongs for other programs.
 */
export const isUnwritten = (state: BlockState | undefined): boolean =>
  isBlankParagraph(state) ||
  (state?.name === 'code-block' && state.meta.type !== 'fenced' && isBlank(state.text))

/** Whether a block is written as indented code: without the blank lines at its ends, which are no part of it in a file. */
export const isIndentedCode = (state: BlockState): boolean =>
  state.name === 'code-block' && state.meta.type === 'indented' && !isBlank(state.text)

/** Whether a block holds the lines of a merge conflict and those around it, which are written as they are. */
export const isConflict = (state: BlockState): state is CodeBlockState =>
  state.name === 'code-block' && state.meta.type === 'conflict'

const isDefinition = (state: BlockState) => state.name === 'paragraph' && isReferenceDefinition(state.text)
/** Whether two blocks are both link definitions or both footnotes, which may stand in a row without blank lines. */
export const areDefinedAlike = (state: BlockState | undefined, other: BlockState | undefined): boolean =>
  state !== undefined &&
  other !== undefined &&
  ((state.name === 'footnote' && other.name === 'footnote') || (isDefinition(state) && isDefinition(other)))
/** Whether a reader sees anything of a block. Below an empty line, only that makes an alert. */
export const isSeen = (state: BlockState): boolean => !isUnwritten(state) && !isDefinition(state)
/** Whether a text right below a definition would be read as its title. */
const extendsDefinition = (definition: BlockState, { text }: { readonly text: string }) =>
  definition.name === 'paragraph' &&
  definitionsIn(`${definition.text}\n${trimBlankStart(text)}`)[0] !== `${definition.text}\n`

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

/** Whether a block would lose its indentation beside the marker of the item that it begins. A text is written without. */
export const startsOnOwnLine = (state: BlockState): boolean =>
  state !== withoutIndent(state) && (state.name !== 'paragraph' || isDefinition(state))

/** Whether a line is a rule that begins like an item, such as "- ---". */
export const isRule = (line: string): boolean => /^(?:(?:-[ \t]*){3,}|(?:\*[ \t]*){3,})$/.test(line)

/** An image that is all its paragraph holds is a block of HTML to whoever reads it. */
export const isLoneImage = (text: string): boolean => /^ *<img[^<>]+>$/.test(text)

/** The block without blanks of its own before its text. */
export function withoutIndent(state: BlockState): BlockState {
  switch (state.name) {
    case 'setext-heading':
      // Empty lines are not written, nor is what stands in a heading without a text.
      return /^[ \t\n]+\S/.test(state.text) ? { ...state, text: trimBlankStart(state.text) } : state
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

/**
 * `state` in the form in which it can stand below `previous`. A list or a footnote would take in indented code, which gets a
 * fence there, and below a list other blocks lose their indentation.
 */
export function writtenBelow(previous: BlockState, state: BlockState): BlockState {
  if (state.name === 'code-block' && mergesWith(previous, state))
    return { ...state, meta: { type: 'fenced', lang: '', fenceChar: '`' } }
  return isAnyListState(previous) ? withoutIndent(state) : state
}

/** Stands for all texts that mean nothing to their neighbours. */
const WORD = 'x'

/** A short block that begins, or ends, with the same line as `state`: nothing else matters to its neighbour. */
function edgeOf(state: BlockState, isFirst: boolean): BlockState {
  if (state.name === 'table') return { ...state, children: state.children.slice(0, 1) }
  if ('children' in state) {
    const children: readonly BlockState[] = state.children
    const isWritten = (child: BlockState) => !isUnwritten(child)
    const child = isFirst ? children.find(isWritten) : children.findLast(isWritten)
    // It is of the same kind as the children that it stands for.
    return { ...state, children: child ? [edgeOf(child, isFirst)] : children } as BlockState
  }
  const { text } = state
  if (state.name !== 'paragraph')
    return { ...state, text: trimBlankEnd(withoutBlankStart(text)).replace(/\n[\s\S]*\n/, '\n') }
  // Behind the bullet of an item, two more stars make a rule.
  if (definitionsIn(text).length > 0 || mayBeginBlock(text) || /^\s*[-*]/.test(text)) return state
  return { name: 'paragraph', text: text.includes('$') ? openMarkBehind(text) + WORD : WORD }
}

/** Asks the reader how a block of HTML begins and ends. */
export function getHtmlBlockBoundary(html: string): {
  readonly interruptsParagraph: boolean
  readonly endsWithoutBlankLine: boolean
} {
  const typesIn = (source: string) =>
    new BlockLexer(source, KIVO_DEFAULT_OPTIONS).tokens().map(({ type }) => type)
  const written = trimBlankEnd(withoutBlankStart(html))
  const [below, above] = [typesIn(`${WORD}\n${written}`), typesIn(`${written}\n${WORD}`)]
  return {
    interruptsParagraph: below[0] === 'paragraph' && below[1] === 'html',
    endsWithoutBlankLine: above[0] === 'html' && above.at(-1) === 'paragraph',
  }
}

const FORMULA_MARK = /^ {0,3}\$\$?[ \t]*$/m

interface Neighbours {
  readonly previous: BlockState
  readonly fancyLists: boolean
  readonly canFollow: boolean
}

/** What is known of a block and the one above it. After each key, all blocks of a list are asked about. */
const neighboursAbove = new WeakMap<BlockState, Neighbours>()

/**
 * Decides what has to stand between two blocks so that they are read as these two. Within a tight list it avoids blank lines,
 * which would make that loose.
 */
export class BlockBoundaryResolver {
  /** Whether the lines of two blocks are read in the same way without the blank one between them. */
  private readonly known = new Map<string, boolean>()

  /** `write` gives the lines of a block as they stand in an item. */
  constructor(
    private readonly write: (state: BlockState) => string,
    private readonly fancyLists: boolean,
  ) {}

  reset(): void {
    this.known.clear()
  }

  resolve(previous: BlockState, next: BlockState, context: { readonly tightListItem: boolean }): Boundary {
    if (mergesWith(previous, next)) return 'rewrite-required'
    // A blank line would end a footnote whose syntax is switched off.
    if (isAdjacent(previous, next)) return 'adjacent'
    if (!context.tightListItem) return 'blank-line'
    const { fancyLists } = this
    const known = neighboursAbove.get(next)
    const isKnown = known?.previous === previous && known.fancyLists === fancyLists
    const canFollow = isKnown ? known.canFollow : this.canFollow(previous, next)
    if (!isKnown) neighboursAbove.set(next, { previous, fancyLists, canFollow })
    return canFollow ? 'adjacent' : 'blank-line'
  }

  /** Whether two blocks of an item are read as the two that they are when one stands right below the other. */
  private canFollow(previous: BlockState, next: BlockState): boolean {
    if (next.name === 'github-alert') return false
    // Most HTML takes in the line below it.
    if (previous.name === 'html-block' && !getHtmlBlockBoundary(previous.text).endsWithoutBlankLine)
      return false
    // Below a definition, some HTML is read as its text, to which a line further down may belong, too.
    if (
      next.name === 'html-block' &&
      isDefinition(previous) &&
      !getHtmlBlockBoundary(next.text).interruptsParagraph
    )
      return false
    // A formula with text behind its end would go on to a mark further down.
    const isText = previous.name === 'paragraph' || previous.name === 'setext-heading'
    if (isText && FORMULA_MARK.test(previous.text)) return false
    const above = this.write(edgeOf(previous, false))
    // A text can be the title of a definition.
    const below = this.write(isDefinition(previous) ? next : edgeOf(writtenBelow(previous, next), true))
    const apart = `${above}\n${below}`
    const footnote = previous.name === 'footnote' || next.name === 'footnote'
    const syntax = { footnote, fancyLists: this.fancyLists }
    const isSame = this.known.get(apart) ?? blocksIn(above + below, syntax) === blocksIn(apart, syntax)
    this.known.set(apart, isSame)
    return isSame
  }
}

/** What the lines of an item are read as. */
function blocksIn(lines: string, syntax: Partial<SyntaxOptions>): string {
  const options = { ...KIVO_DEFAULT_OPTIONS, multilineBlockquote: true, ...syntax }
  const [list] = new BlockLexer(`-\n${lines}`, options).tokens()
  const blocks = list?.type === 'list' ? (list.items[0]?.tokens ?? []) : []
  return blocks.map(({ type, raw }) => `${type} ${raw.trimEnd()}`).join('\n')
}
