import type { KivoOptions } from '../config/options'
import { githubAlertMarker } from '../utils/githubAlert'
import { TAB_STOP } from '../utils/indentation'
import { namespace } from '../utils/logger'
import { trimBlankEnd, trimBlankStart, withoutBlankStart } from '../utils/markdown/blanks'
import { getFrontMatterInfo } from '../utils/markdown/frontMatter'
import { isReferenceDefinition } from '../utils/markdown/referenceDefinition'
import {
  BlockBoundaryResolver,
  isFancyList,
  isIndentedCode,
  isRule,
  isSeen,
  isUnwritten,
  markerAt,
  startsOnOwnLine,
  wouldMergeAdjacentLists,
  writtenBelow,
} from './blockBoundaries'
import {
  type AnyListItemState,
  type AnyListState,
  type BlockState,
  type FootnoteState,
  type GithubAlertState,
  isAnyListState,
  markdownListMarker,
  type ParagraphState,
  type TableCellState,
  type TableRowState,
  type TableState,
} from './blockState'
import { withJointLists } from './jointLists'
import {
  diagramToMarkdown,
  frontMatterToMarkdown,
  mathToMarkdown,
  paragraphToMarkdown,
  setextHeadingToMarkdown,
  writtenCode,
} from './leafMarkdown'
import { Margin } from './margin'
import { TableWriter } from './tableToMarkdown'
import { asText, type FancyPlace } from './textLines'
import { currentMeta, type WrittenMarker, WrittenMarkers } from './writtenMarkers'
import { type Pieces, WrittenSegments, writtenBehind } from './writtenSegments'

const log = namespace('export markdown: ')

/** The start of a text that stands behind its item's marker as it is, if it is a single line. */
const PLAIN_START = /^[^ \t[*-]/
const FOOTNOTE_INDENT = '    '
/** In characters. Joined with what stands around it, a longer text would be copied after every key. */
const LONG_TEXT = 10_000

export type ExportOptions = Partial<Pick<KivoOptions, 'listIndentation' | 'fancyLists'>> & {
  /** Whether items are numbered one after the other, whatever their author wrote: so texts can be compared. */
  readonly isCounted?: boolean
  /**
   * Whether indented code stays so below other such code, of which it is then read as a part. With a fence, other programs would
   * lose the box or the note that it belongs to.
   */
  readonly keepsIndented?: boolean
}

/** Where a sequence of blocks is written. */
interface Place extends FancyPlace {
  readonly margin: Margin
  /** Directly in an item of a tight list, which a blank line would make loose. */
  readonly isTight: boolean
  /** How far lists stand to the right of the other blocks. */
  readonly listIndent: number
}

const beginsWithDelimiter = (state: BlockState) =>
  state.name !== 'frontmatter' &&
  'text' in state &&
  /^\s*(?:---|\+\+\+|;;;|\{)[ \t]*(?:\n|$)/.test(state.text)

/** The box at the start of an item's text, which makes a task of the item. */
const BOX = /^\[[ x]\](?=[ \t\n]|$)/i

/** The first block of a document could be taken for the start of front matter: a blank before it prevents that. */
export function withoutNewFrontMatter(states: readonly BlockState[], pieces: Pieces): Pieces {
  const first = states.find((state) => !isUnwritten(state))
  return first && beginsWithDelimiter(first) && getFrontMatterInfo(pieces.join('')).token
    ? [' ', ...pieces]
    : pieces
}

/** Each text has the same form with a box every time, so that what is known of that is found again by its identity. */
const textsBehindBoxes = new WeakMap<ParagraphState, ParagraphState>()

function behindBox(box: string, paragraph: ParagraphState): ParagraphState {
  const text = box + trimBlankStart(paragraph.text)
  const known = textsBehindBoxes.get(paragraph)
  if (known?.text === text) return known
  const written = { ...paragraph, text }
  textsBehindBoxes.set(paragraph, written)
  return written
}

/** Only lists and tables write items, rows and cells. A kind of block that does not compile here has no Markdown yet. */
function writtenByHolder({ name }: AnyListItemState | TableRowState | TableCellState): string {
  log.warn('convertStatesToMarkdown: Unknown state type:', name)
  return ''
}

/** What an item holds besides empty lines. A task's box is text, on a line of its own where no other text follows it. */
function blocksOf(item: AnyListItemState): readonly BlockState[] {
  const blocks = item.children.filter((child) => !isUnwritten(child))
  const [first, ...others] = blocks
  if (item.name !== 'task-list-item') {
    const text = first?.name === 'paragraph' ? trimBlankStart(first.text) : ''
    const isOnOwnLine = text.length === 3 && others.length > 0
    return BOX.test(text) && !isOnOwnLine ? [{ name: 'paragraph', text: `\\${text}` }, ...others] : blocks
  }
  const box = item.meta.checked ? '[x] ' : '[ ] '
  return first?.name === 'paragraph'
    ? [behindBox(box, first), ...others]
    : [{ name: 'paragraph', text: box }, ...blocks]
}

const unindented = (margin: Margin): Place => ({ margin, isTight: false, listIndent: 0, isInItem: false })

const IN_ITEM: Place = { ...unindented(new Margin(false).indented(2)), isInItem: true }

const nameOf = ({ margin, isTight, listIndent, isInItem }: Place): string =>
  `${margin.quoteColumn} ${listIndent} ${isTight} ${isInItem} ${margin.text}|`

/** The text without the margin on its first line, which is to follow a marker; null if it does not begin with the margin. */
function withoutMargin(pieces: Pieces, { text }: Margin): Pieces | null {
  const [first = ''] = pieces
  if (!first.startsWith(text)) return null
  return text ? [first.slice(text.length), ...pieces.slice(1)] : pieces
}

/** What has been written already, by the settings with which it was. */
const segmentsBySettings = new Map<string, WrittenSegments>()

function segmentsFor(settings: string): WrittenSegments {
  const segments = segmentsBySettings.get(settings) ?? new WrittenSegments()
  segmentsBySettings.set(settings, segments)
  return segments
}

/** Writes the records of a document as Markdown, each detail as it was read where the record holds it. */
export class ExportMarkdown {
  private readonly boundaries: BlockBoundaryResolver
  private readonly indentation: 'tab' | 'dfm' | number
  private readonly fancyLists: boolean
  private readonly isCounted: boolean
  private readonly keepsIndented: boolean
  private readonly segments: WrittenSegments

  constructor({
    listIndentation = 1,
    fancyLists = false,
    isCounted = false,
    keepsIndented = false,
  }: ExportOptions = {}) {
    const isScheme = listIndentation === 'tab' || listIndentation === 'dfm'
    this.indentation = isScheme ? listIndentation : Math.min(4, Math.max(1, listIndentation || 1))
    this.fancyLists = fancyLists
    this.isCounted = isCounted
    this.keepsIndented = keepsIndented
    this.boundaries = new BlockBoundaryResolver((state) => this.block(state, IN_ITEM).join(''), fancyLists)
    this.segments = segmentsFor(`${this.indentation} ${fancyLists} ${isCounted} ${keepsIndented}`)
  }

  /** After an edit this costs no more than the change, provided the other records are still the same objects. */
  generate(states: readonly BlockState[]): string {
    // `join` would copy the whole text.
    return this.generatePieces(states).reduce((markdown, piece) => markdown + piece, '')
  }

  /** The same text in pieces. Those that an edit has left alone are the same strings as before. */
  generatePieces(states: readonly BlockState[]): Pieces {
    const pieces = this.partOfDocument(states)
    if (pieces.length === 0) return states.length > 0 ? ['\n'] : []
    return withoutNewFrontMatter(states, pieces)
  }

  /** Neighbouring blocks from anywhere in a document. */
  partOfDocument(states: readonly BlockState[]): Pieces {
    this.boundaries.reset()
    const place = unindented(new Margin(this.indentation === 'tab'))
    const joined = this.withJointLists(states)
    return this.segments.piecesOf(joined, (state, previous) => this.next(previous, state, place))
  }

  private sequence(states: readonly BlockState[], place: Place): Pieces {
    const [only] = states
    if (only && states.length === 1 && !isUnwritten(only)) return this.block(only, place)
    const written = this.withJointLists(states.filter((state) => !isUnwritten(state)))
    if (written.length === 0) return states.length > 0 ? [`${place.margin.blankLine}\n`] : []
    return this.segments.piecesOfPart(
      written,
      (state, previous) => this.next(previous, state, place),
      () => nameOf(place),
    )
  }

  private withJointLists(states: readonly BlockState[]): readonly BlockState[] {
    return withJointLists(states, this.areReadAsOne, (list) => this.isTightList(list))
  }

  private readonly areReadAsOne = (previous: AnyListState, next: AnyListState): boolean =>
    wouldMergeAdjacentLists(currentMeta(previous), currentMeta(next)) && !this.areKeptApart(previous, next)

  /**
   * Whether only a comment keeps two numbered lists apart. Items and tasks may be of one list if they are numbered in the
   * same way.
   */
  private areKeptApart(previous: AnyListState, next: AnyListState): boolean {
    if (!this.fancyLists || !('delimiter' in next.meta)) return false
    return previous.name === next.name || markdownListMarker(previous) !== markdownListMarker(next)
  }

  /** A block with what sets it off from the one above it. */
  private next(previous: BlockState | undefined, state: BlockState, place: Place): Pieces {
    if (!previous) return this.block(state, place)
    const isBelowNumbers = this.fancyLists && isAnyListState(previous) && 'delimiter' in previous.meta
    return writtenBehind(
      this.separator(previous, state, place),
      this.block(
        this.keepsIndented && isIndentedCode(previous) ? state : writtenBelow(previous, state),
        isBelowNumbers ? { ...place, numbersAbove: markerAt(previous.meta) } : place,
      ),
    )
  }

  /** What stands between two blocks; nothing where the second begins on the next line. */
  private separator(previous: BlockState, next: BlockState, { margin, isTight }: Place): string {
    const blankLine = `${margin.blankLine}\n`
    if (!isAnyListState(previous) || !isAnyListState(next)) {
      // The blocks of a tight list can follow one another: otherwise it would be written as a loose one.
      const isBelow =
        isTight || this.boundaries.resolve(previous, next, { tightListItem: false }) === 'adjacent'
      return isBelow ? '' : blankLine
    }
    if (!wouldMergeAdjacentLists(currentMeta(previous), currentMeta(next))) return ''
    if (this.areKeptApart(previous, next)) return blankLine + margin.lines('<!-- -->') + blankLine
    return previous.meta.loose || next.meta.loose ? blankLine : ''
  }

  private block(state: BlockState, place: Place): Pieces {
    const { margin } = place
    switch (state.name) {
      case 'block-quote': {
        if (state.meta?.style !== 'fenced')
          return this.sequence(state.children, unindented(margin.marked('> ')))
        const fence = margin.lines('>>>')
        // The fence of a quote directly inside would end this one.
        const children = state.children.map((child) =>
          child.name === 'block-quote' ? { name: child.name, children: child.children } : child,
        )
        return [fence, ...this.sequence(children, unindented(margin)), fence]
      }
      case 'github-alert':
        return this.alert(state, margin.marked('> '))
      case 'footnote':
        return this.footnote(state, margin)
      case 'bullet-list':
      case 'order-list':
      case 'task-list':
        return this.list(state, place)
      case 'table':
        return this.table(state, margin)
      case 'code-block': {
        const [above, text, below] = writtenCode(state)
        const isApart = !margin.text && above && text.length > LONG_TEXT
        return isApart ? [above, text, `${below}\n`] : [margin.lines(above + text + below)]
      }
      case 'paragraph': {
        const text = paragraphToMarkdown(state, this.ifFancy(place))
        return !margin.text && text.length > LONG_TEXT ? ['', text, '\n'] : [margin.textLines(text)]
      }
      case 'frontmatter':
        return [`${frontMatterToMarkdown(state)}\n`]
      case 'atx-heading':
      case 'thematic-break':
        return [margin.lines(state.text)]
      case 'html-block':
        return [margin.lines(trimBlankEnd(withoutBlankStart(state.text)))]
      case 'setext-heading':
        return [margin.textLines(setextHeadingToMarkdown(state, this.ifFancy(place)))]
      case 'math-block':
        return [margin.lines(mathToMarkdown(state))]
      case 'diagram':
        return [margin.lines(diagramToMarkdown(state))]
      default:
        return [writtenByHolder(state)]
    }
  }

  private ifFancy(place: FancyPlace): FancyPlace | undefined {
    return this.fancyLists ? place : undefined
  }

  private alert({ meta, children }: GithubAlertState, inside: Margin): Pieces {
    const marker = githubAlertMarker(meta)
    const place = unindented(inside)
    // The empty line distinguishes it from a quote that holds nothing but the marker's text.
    const first = children.find((child) => !isUnwritten(child))
    if (!first) return [inside.lines(`${marker}\n`)]
    const isSeparate =
      (meta.blankLineAfterMarker && children.some(isSeen)) ||
      isFancyList(first) ||
      (first.name !== 'paragraph' && !this.canFollow({ name: 'paragraph', text: marker }, first))
    if (isSeparate)
      return writtenBehind(
        `${inside.lines(marker.trimEnd())}${inside.text}\n`,
        this.sequence(children, place),
      )
    if (first.name !== 'paragraph') return writtenBehind(inside.lines(marker), this.sequence(children, place))
    if (isReferenceDefinition(first.text)) {
      // Right below the marker, it would be one text with the definitions that follow it.
      const apart = children.map((child) =>
        child.name === 'paragraph' ? { name: child.name, text: child.text } : child,
      )
      return writtenBehind(inside.lines(marker), this.sequence(apart, place))
    }
    // What stands right below the marker is read as a line of the same text.
    const text = `${marker}\n${trimBlankStart(first.text)}`
    return this.sequence(
      children.map((child) => (child === first ? { ...first, text } : child)),
      place,
    )
  }

  private footnote({ meta, children }: FootnoteState, margin: Margin): Pieces {
    const label = `${margin.text}[^${meta.identifier}]:`
    if (children.every(isUnwritten)) return [`${label}\n`]
    const inside = margin.marked(FOOTNOTE_INDENT)
    const body = this.sequence(children, unindented(inside))
    const text = withoutMargin(body, inside)
    return text && /^[^ \t]/.test(text[0] ?? '')
      ? writtenBehind(`${label} `, text)
      : writtenBehind(`${label}\n`, body)
  }

  private table({ children }: TableState, margin: Margin): Pieces {
    const table = new TableWriter(children)
    const place = `${margin.text}|${table.columns}`
    return this.segments.piecesOfPart(
      children,
      (_, _previous, index) => [margin.lines(table.write(index))],
      () => place,
    )
  }

  private list(list: AnyListState, { margin, listIndent }: Place): Pieces {
    const markers = new WrittenMarkers(list, this.indentation === 'dfm', this.isCounted)
    const itemMargin = margin.indented(listIndent)
    const isTight = this.isTightList(list)
    const blankLine = isTight ? '' : `${margin.blankLine}\n`
    const place = nameOf({ margin: itemMargin, isTight, listIndent, isInItem: true })
    return this.segments.piecesOfPart(
      list.children,
      (_, previous, index) =>
        writtenBehind(
          previous ? blankLine : '',
          this.item(list.children[index], markers.at(index), itemMargin, isTight),
        ),
      (index) => place + markers.countAt(index),
    )
  }

  private isTightList(list: AnyListState): boolean {
    return !list.meta.loose && list.children.every((item) => this.isTight(item))
  }

  /** Whether no block of an item needs a blank line above it, which would make the list loose when it is read. */
  private isTight(item: AnyListItemState): boolean {
    // Nearly all items of a long list are a single text.
    if (item.children.length === 1 && item.children[0]?.name === 'paragraph') return true
    const blocks = blocksOf(item)
    return blocks.every((block, index) => {
      const previous = blocks[index - 1]
      // What stands between lists is part of the one list that they are read as.
      if (!previous || (isAnyListState(previous) && isAnyListState(block))) return true
      return this.canFollow(previous, block)
    })
  }

  /** Whether a block can stand right below another one of its item. */
  private canFollow(previous: BlockState, next: BlockState): boolean {
    return this.boundaries.resolve(previous, next, { tightListItem: true }) !== 'blank-line'
  }

  private item(
    item: AnyListItemState | undefined,
    marker: WrittenMarker,
    margin: Margin,
    isTight: boolean,
  ): Pieces {
    // Nearly all items of a long list hold one line, and one more item above gives all of them other numbers.
    const only = item?.name === 'list-item' && item.children.length === 1 ? item.children[0] : undefined
    if (only?.name === 'paragraph' && PLAIN_START.test(only.text) && !only.text.includes('\n')) {
      const text = asText(only.text, this.ifFancy({ isInItem: true }))
      return [`${margin.text}${marker.text}${' '.repeat(marker.gapBefore(only))}${text}\n`]
    }

    const blocks = item ? blocksOf(item) : []
    const [first] = blocks
    const gap = marker.gapBefore(first)
    const start = margin.text + marker.text + ' '.repeat(gap)
    if (!first) return [`${start}\n`]

    const inside = margin.indented(marker.text.length + gap)
    const listIndent = isAnyListState(first) ? 0 : this.listIndent(inside, marker.text.length + gap)
    const body = this.sequence(blocks, { margin: inside, isTight, listIndent, isInItem: true })
    const text = startsOnOwnLine(first) ? null : withoutMargin(body, inside)
    const [line = ''] = text ?? []
    const isOnMarkerLine = text && !isRule(`${marker.text} ${line.slice(0, line.indexOf('\n'))}`)
    return isOnMarkerLine ? writtenBehind(start, text) : writtenBehind(`${start.trimEnd()}\n`, body)
  }

  /** How far lists inside an item stand to the right of its other content, whose margin is given. */
  private listIndent({ quoteColumn, indent }: Margin, markerWidth: number): number {
    switch (this.indentation) {
      case 'dfm':
        return Math.max(0, TAB_STOP - markerWidth)
      case 'tab':
        return quoteColumn > 0
          ? Math.max(0, 2 - (quoteColumn % TAB_STOP))
          : (TAB_STOP - (indent % TAB_STOP)) % TAB_STOP
      default:
        return this.indentation - 1
    }
  }
}
