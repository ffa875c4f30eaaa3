import type { KivoOptions } from '../config/options'
import { isEqualJson } from '../utils/equalJson'
import { sharedEnds } from '../utils/sharedEnds'
import { EditedLines, type KeptLayout, withMostLayout } from './authorLines'
import {
  areDefinedAlike,
  isAdjacent,
  isConflict,
  isUnwritten,
  withoutIndent,
  wouldMergeAdjacentLists,
  writtenBelow,
} from './blockBoundaries'
import { type BlockState, type BlockStateName, childrenOf, isAnyListState } from './blockState'
import { ExportMarkdown, withoutNewFrontMatter } from './exportMarkdown'
import { withItemApart, withItemsApart } from './itemsApart'
import { withLooseAround, withLooseItems } from './jointLists'
import { hasEqualNumbersNear, levelStepNear } from './levelStep'
import { LongSource } from './longSource'
import { MarkdownToState } from './markdownToState'
import {
  firstOrigin,
  groupsOf,
  guestsOf,
  lastOrigin,
  rememberWritten,
  type Stretch,
  wasReadBelow,
  wereParted,
  wereTogether,
} from './sourceOfRecords'
import { currentMeta } from './writtenMarkers'
import { type Pieces, WrittenSegments, writtenBehind } from './writtenSegments'

type Records = readonly BlockState[]

/** In characters. Comparing more of them after each key would be felt: such a block is written in the engine's way. */
const MOST_COMPARED = 100_000

/**
 * What may stand between texts that an edit has brought together: a blank line, only a line end, as between tight lists that
 * are one now, or a comment, without which two lists would become one.
 */
const SEPARATORS = ['\n\n', '\n', '\n\n<!-- -->\n\n']

const MAY_BE_OPEN: ReadonlySet<BlockStateName> = new Set(['code-block', 'html-block', 'diagram'])
const FENCED: ReadonlySet<BlockStateName> = new Set(['code-block', 'math-block', 'diagram'])

/** Neighbouring blocks that are written together. */
interface Run {
  readonly records: Records
  /** Without the end of the last line. */
  readonly text: Pieces
}

/** Blocks after an edit, and the texts that they were read from. */
interface Edited {
  readonly records: Records
  readonly stretches: readonly Pick<Stretch, 'records' | 'text'>[]
}

/** A longer one would be compared for a moment at each edit. */
const LONGEST_SET_IN = 20_000

/** So many new blocks may stand between a new list and the text that shows how its author sets lists in. */
const MOST_BETWEEN = 50

/**
 * Writes a document as its author did: what was not edited stands there to the character, and of a block that was edited
 * the lines that the edit did not touch.
 */
export class AuthorMarkdown {
  private readonly segments = new WrittenSegments((state, next) => this.areJoint(state, next))
  /** What is written already, by the first block of each run. */
  private readonly runs = new WeakMap<BlockState, Run>()
  private readonly ownStyles = new WeakMap<Stretch, boolean>()
  private readonly openStretches = new WeakMap<Stretch, boolean>()
  /** How runs end, by the last of their blocks. */
  private readonly ends = new WeakMap<BlockState, string>()
  private readonly style: string

  constructor(private readonly options: KivoOptions) {
    this.style = styleOf(options)
  }

  /** Whether Markdown is to be written in another way than when this was made. */
  get isOutdated(): boolean {
    return this.style !== styleOf(this.options)
  }

  /** The text in pieces: those that an edit has left alone are the same strings as before. `readings` are those before. */
  piecesOf(records: Records, readings: readonly Records[]): Pieces {
    const pieces = this.linesOf(records)
    if (pieces.length === 0) {
      const origin = lastOrigin(records[0])
      return [origin?.text === '' ? origin.below : '\n']
    }
    const end = [records, ...readings].map(endOf).find((text) => text !== undefined) ?? '\n'
    return withoutNewFrontMatter(records, end ? [...pieces, end] : pieces)
  }

  /** The text of some blocks for the clipboard, without the blank lines that stand above them in the document. */
  copyOf(records: Records): string {
    if (records.length === 0) return ''
    const above = firstOrigin(records.find((record) => !isUnwritten(record)))?.above ?? ''
    const text = this.linesOf(records).join('').slice(above.length)
    return `${withoutNewFrontMatter(records, [text]).join('')}\n`
  }

  private linesOf(records: Records): Pieces {
    return this.segments.piecesOf(
      records,
      (_, previous, index) => this.next(records, index, previous),
      (index) => this.endAbove(records[index - 1]),
    )
  }

  /** Lets new blocks stay as they are written now: when settings change, that is for what is written later. */
  keepWritten(records: Records): void {
    for (const record of records) {
      const run = this.runs.get(record)
      if (run) rememberWritten(run.records, run.text.join(''))
    }
  }

  /** The run that begins with a block, with what sets it off from the block above. */
  private next(records: Records, index: number, previous: BlockState | undefined): Pieces {
    const state = records[index]
    if (!state || (previous && this.areJoint(previous, state))) return []
    const run = this.runAt(records, index)
    const separator = isInRowOfDefinitions(records, index) ? '\n' : this.separatorBelow(previous, state)
    const isAsRead = !previous || this.isReadBelow(previous, state)
    const canStand = isAsRead || this.canStandBelow(previous, separator, run)
    const text = canStand ? run.text : this.rewrittenBelow(previous, separator, run)
    const last = run.records.at(-1)
    if (last) this.ends.set(last, text.at(-1) ?? '')
    return writtenBehind(separator, text)
  }

  private separatorBelow(previous: BlockState | undefined, state: BlockState): string {
    if (!previous) return firstOrigin(state)?.above ?? ''
    const [origin, own] = [lastOrigin(previous), firstOrigin(state)]
    // Above a new block, or one that was divided from the one above, the author has written none.
    const author = own && own !== origin ? (origin ?? own.previous) : undefined
    const { below = '', next } = author ?? {}
    // Blank lines at the end of a document part nothing.
    const isParted = next !== null && /\n[ \t]*\n/.test(below)
    if (below && (isParted || this.isFrontMatterAbove(previous, below))) return below
    // Lists of other kinds are told apart by their markers.
    const isRightBelow = (isAnyListState(previous) && isAnyListState(state)) || isAdjacent(previous, state)
    return isRightBelow ? '\n' : '\n\n'
  }

  /** The text above a block, where that may take in what is indented below it. So it decides how such a block is written. */
  private endAbove(previous: BlockState | undefined): string {
    return previous && takesIndented(previous) ? (this.ends.get(previous) ?? '') : ''
  }

  /** Whether front matter is still read as such with a text right below it. That depends on its first key. */
  private isFrontMatterAbove(state: BlockState, below: string): boolean {
    if (state.name !== 'frontmatter') return false
    const text = this.runs.get(state)?.text.join('')
    return text !== undefined && this.read(`${text}${below}x`, true)[0]?.name === 'frontmatter'
  }

  private runAt(states: Records, index: number): Run {
    const records: BlockState[] = []
    for (let place = index; place < states.length; place++) {
      const state = states[place]
      if (!state || isUnwritten(state)) continue
      const last = records.at(-1)
      if (last && !this.areJoint(last, state)) break
      records.push(state)
    }
    const [first] = records
    const known = first && this.runs.get(first)
    if (known && isSame(known.records, records)) return known
    const run = { records, text: this.textOf(records, stretchNear(states, index)) }
    if (first) this.runs.set(first, run)
    return run
  }

  private textOf(records: Records, near?: Stretch): Pieces {
    const groups = groupsOf(records)
    const [stretch, ...others] = groups.flatMap(({ stretches }) => stretches)
    const guests = guestsOf(records)
    if (records.every(isConflict)) return this.write(records)
    if (!stretch) {
      const pieces = this.write(records)
      const isShort = pieces.reduce((sum, { length }) => sum + length, 0) < LONGEST_SET_IN
      // A new list is set in like the others.
      const isSetIn = isShort && records.some(isAnyListState) && levelStepNear(near)
      const written = near && isSetIn ? this.edited([{ records, stretches: [] }], [''], near) : null
      return written === null ? pieces : [written]
    }
    if (others.length === 0) {
      if (isSame(stretch.records, records)) return [stretch.text]
      if (guests.length === 0 && this.isWrittenAlike(stretch, records)) return this.write(records, stretch)
      const parts = records.length === 1 && this.longEdited(stretch, records[0])
      if (parts) return parts
    }
    const edited = this.edited(groups, others.length > 0 ? SEPARATORS : [''], stretch, guests)
    return edited === null ? this.write(records, stretch) : [edited]
  }

  /** Whether the engine writes what has become of a stretch as its author would. */
  private isWrittenAlike(stretch: Stretch, records: Records): boolean {
    if (!this.isOwnStyle(stretch) || isLoosened(stretch.records, records) || beginsFurtherIn(records))
      return false
    return !isFilled(stretch.records, records) || !levelStepNear(stretch)
  }

  /**
   * Whether the engine writes a text exactly as its author did, so that it may write the edited one, too. That never holds
   * for tables: an edited row must not change the padding of the others.
   */
  private isOwnStyle(stretch: Stretch): boolean {
    const known = this.ownStyles.get(stretch)
    if (known !== undefined) return known
    const hasTable = stretch.records.some(({ name }) => name === 'table')
    const isOwn = !hasTable && this.write(stretch.records, stretch, true).join('') === stretch.text
    this.ownStyles.set(stretch, isOwn)
    return isOwn
  }

  /**
   * The author's text with the edit carried over into it; null if that is not read as the edited blocks. The texts near
   * `first` show how the author writes lists, and `guests` are those from which items were pasted.
   */
  private edited(
    groups: readonly Edited[],
    separators: readonly string[],
    first: Stretch,
    guests: readonly Stretch[] = [],
  ): string | null {
    const all = joined(groups)
    const length = [...all.stretches, ...guests].reduce((sum, { text }) => sum + text.length, 0)
    if (length > MOST_COMPARED) return null
    // A block and its copy have the same lines, so each is first compared by itself.
    const ways = (groups.length > 1 ? [groups, [all]] : [groups]).map((parts) =>
      parts.map(({ records, stretches }) => ({
        texts: stretches.map(({ text }) => text),
        before: this.write(
          stretches.flatMap((stretch) => stretch.records),
          first,
        ).join(''),
        after: this.write(records, first).join(''),
      })),
    )
    const levelStep = [first, ...guests].map(levelStepNear).find((step) => step !== undefined)
    const habits = { levelStep, hasEqualNumbers: hasEqualNumbersNear(first) }
    const others = guests.map(({ text, records }) => ({
      author: text,
      engine: this.write(records, first).join(''),
    }))
    const drafts = ways.flatMap((parts) =>
      separators.map((separator) => (kept: KeptLayout) => {
        const lines = parts.map(({ texts, before, after }) =>
          new EditedLines(texts.join(separator), before, after, habits, others).linesWith(kept),
        )
        return lines.flatMap((part, index) => writtenBehind(index > 0 ? separator : '', part))
      }),
    )
    // The shorter the text, the more attempts may be compared.
    const most = Math.max(separators.length, MOST_COMPARED / length)
    const isReadAlike = this.readingAs(all.records)
    const last = all.records.at(-1)
    const isClosed = last !== undefined && FENCED.has(last.name) && !this.isOpen(last)
    const isRight = (text: string) => isReadAlike(text) && !(isClosed && this.takesInMore(text))
    const written = withMostLayout(drafts, most, isRight)
    if (written === null) return null
    const authors = all.stretches.map(({ text }) => text)
    const apart = withItemsApart(written, authors)
    // The blank line may make a list loose. That matters less than an item which other programs put on another level.
    return apart !== written && this.readingAs(all.records, withLooseAround)(apart) ? apart : written
  }

  /** The same for a long block that stands by itself, of which only some parts are compared. */
  private longEdited(stretch: Stretch, record: BlockState | undefined): Pieces | null | undefined {
    return LongSource.of(stretch)?.edit(record, (text, source, edited, below) => {
      const stretches = [{ text, records: [source] }]
      const written = this.edited([{ records: [edited], stretches }], [''], stretch)
      return written && below ? withItemApart(written, below, text) : written
    })
  }

  private read(markdown: string, hasFrontMatter = false, like: Records = []): Records {
    const trimUnnecessaryCodeBlockEmptyLines =
      this.options.trimUnnecessaryCodeBlockEmptyLines && !hasBlankEdges(like)
    const options = { ...this.options, frontMatter: hasFrontMatter, trimUnnecessaryCodeBlockEmptyLines }
    return new MarkdownToState(options).generate(markdown)
  }

  /**
   * In the engine's way, without the end of the last line. The setting for the indentation of lists counts only where no list
   * near `origin`, the text that the records come from, shows how its author indents them.
   */
  private write(records: Records, origin?: Stretch, isCounted = false): Pieces {
    const listIndentation = levelStepNear(origin) === undefined ? this.options.listIndentation : 1
    const options = { ...this.options, listIndentation, isCounted, keepsIndented: true }
    const pieces = new ExportMarkdown(options).partOfDocument(records)
    const last = pieces.findLastIndex((piece) => /[^\n]/.test(piece))
    const text = pieces[last] ?? ''
    let end = text.length
    while (text[end - 1] === '\n') end--
    return [...pieces.slice(0, Math.max(0, last)), text.slice(0, end)]
  }

  /** Tells whether a text is read as these blocks, both in the form in which they are to be compared. */
  private readingAs(
    records: Records,
    form: (records: Records) => Records = (same) => same,
  ): (text: string) => boolean {
    const compared = (blocks: Records) => form(withLooseItems(withoutMargin(blocks)))
    const hasFrontMatter = records[0]?.name === 'frontmatter'
    const edited = compared(records)
    const read = (text: string) => this.read(text, hasFrontMatter, edited)
    // Items whose author has numbered them in another way are compared as if they were counted.
    const areAlike = (own: Records, wanted: Records) =>
      [false, true].some(
        (isCounted) =>
          this.write(own, undefined, isCounted).join('') ===
          this.write(wanted, undefined, isCounted).join(''),
      )
    let stored: Records | undefined
    return (text) => {
      const blocks = read(text)
      // Front matter and a text with the same lines would be written alike.
      if (hasFrontMatter && blocks[0]?.name !== 'frontmatter') return false
      const own = compared(blocks)
      if (areAlike(own, edited)) return true
      // No Markdown holds an empty line between two lists, or a blank behind the language of code.
      stored ??= compared(read(this.write(records).join('')))
      return areAlike(own, stored)
    }
  }

  /** Whether two blocks are written together: they come from the same lines, or would be read as one list. */
  private areJoint(state: BlockState, next: BlockState): boolean {
    if (isUnwritten(state) || isUnwritten(next)) return true
    if (wereTogether(state, next) || this.isOpen(state)) return true
    return (
      isAnyListState(state) &&
      isAnyListState(next) &&
      wouldMergeAdjacentLists(currentMeta(state), currentMeta(next))
    )
  }

  /** Whether a block lacks what closes it. That is so at the end of a text only, where nothing followed. */
  private isOpen(state: BlockState): boolean {
    const stretch = lastOrigin(state)
    if (!stretch || stretch.next || !MAY_BE_OPEN.has(state.name)) return false
    const known = this.openStretches.get(stretch)
    if (known !== undefined) return known
    const isOpen = this.takesInMore(stretch.text)
    this.openStretches.set(stretch, isOpen)
    return isOpen
  }

  /** Whether a text is read as one with a paragraph below it. */
  private takesInMore(text: string): boolean {
    return this.read(`${text}\n\nx`).at(-1)?.name !== 'paragraph'
  }

  /** Whether two neighbours were so in the text that they were read from, and the first one still ends as it did. */
  private isReadBelow(previous: BlockState, state: BlockState): boolean {
    return wasReadBelow(previous, state) && this.ends.get(previous) === lastOrigin(previous)?.text
  }

  /** Whether a run is still read as its own blocks below the block above, which may take in what is indented. */
  private canStandBelow(previous: BlockState, separator: string, { records, text }: Run): boolean {
    if (!takesIndented(previous) || !/^[ \t]/.test(text[0] ?? '')) return true
    // Of a long list, only the last items are known here.
    const above = this.endAbove(previous)
    return this.readingAs([...this.read(above), ...records])([above, separator, ...text].join(''))
  }

  private rewrittenBelow(
    previous: BlockState,
    separator: string,
    { records, text: [start = '', ...end] }: Run,
  ): Pieces {
    const [first, ...others] = records
    if (!first) return []
    const outdented = [start.replace(/^[ \t]+/, ''), ...end]
    if (this.readingAs(records)(outdented.join(''))) return outdented
    const changed = writtenBelow(previous, first)
    const written = [changed, ...others]
    // Only the first block needs another form: those below it keep their author's lines.
    const text = changed === first ? null : this.textOf(written)
    return text && this.canStandBelow(previous, separator, { records: written, text })
      ? text
      : this.write(written)
  }
}

const joined = (groups: readonly Edited[]): Edited => ({
  records: groups.flatMap(({ records }) => records),
  stretches: groups.flatMap(({ stretches }) => stretches),
})

/** Whether somebody has written blank lines at the edges of code, from which reading may take them. */
const hasBlankEdges = (records: Records): boolean =>
  records.some(
    (record) =>
      (record.name === 'code-block' && /^\n|\n$/.test(record.text)) || hasBlankEdges(childrenOf(record)),
  )

/** Whether a text begins with blanks, which the engine does not write: it was divided above a line that is set in. */
const beginsFurtherIn = ([first]: Records): boolean =>
  first?.name === 'paragraph' && /^[ \t\n]/.test(first.text)

/**
 * Whether a link definition or a footnote stands below another one, and their author leaves no blank lines between those around
 * it.
 */
function isInRowOfDefinitions(records: Records, index: number): boolean {
  const [previous, state] = [records[index - 1], records[index]]
  const isAlike = (record: BlockState | undefined) => areDefinedAlike(record, state)
  if (!previous || !state || !isAlike(previous) || wereParted(previous, state)) return false
  return [-1, 1].some((step) => {
    let place = step < 0 ? index - 1 : index
    // New ones do not show how their author sets them off.
    while (isAlike(records[place]) && !firstOrigin(records[place])) place += step
    const near = isAlike(records[place]) ? firstOrigin(records[place]) : undefined
    return near !== undefined && near.records.filter(isAlike).length > 1
  })
}

/** Whether an item that has changed holds more than its text. */
function isFilled(before: Records, records: Records): boolean {
  const { start, tail } = sharedEnds(before, records)
  return records.slice(start, records.length - tail).some((record, index) => {
    const old = before[start + index]
    const inside = childrenOf(record)
    const isItem = record.name === 'list-item' || record.name === 'task-list-item'
    return (isItem && inside.length > 1) || isFilled(old ? childrenOf(old) : [], inside)
  })
}

/** Whether a list has become loose. The engine then sets off all of its items, which the author need not. */
function isLoosened(before: Records, after: Records): boolean {
  return after.some((record, index) => {
    const was = before[index]
    if (!was || was === record || !('children' in was) || !('children' in record)) return false
    const isNew = isAnyListState(was) && isAnyListState(record) && !was.meta.loose && record.meta.loose
    return isNew || isLoosened(was.children, record.children)
  })
}

/** One of those that blocks around a place were read from. */
function stretchNear(states: Records, index: number): Stretch | undefined {
  for (let distance = 1; distance < MOST_BETWEEN; distance++) {
    const stretch = lastOrigin(states[index - distance]) ?? firstOrigin(states[index + distance])
    if (stretch) return stretch
  }
  return undefined
}

const styleOf = ({ listIndentation, fancyLists }: KivoOptions): string => `${listIndentation} ${fancyLists}`

/** What the last line of a document ends with; undefined when it is none of those that were read. */
function endOf(records: Records): string | undefined {
  const origin = lastOrigin(records.findLast((record) => !isUnwritten(record)))
  return origin?.next === null && origin.text ? origin.below : undefined
}

const withoutMargin = ([first, ...others]: Records): Records =>
  (first ? [withoutIndent(first), ...others] : []).map((record) =>
    'children' in record ? withoutInnerMargins(record) : record,
  )

/** Its author may set in what an item holds further than the engine: so blanks before these lines mean nothing. */
function withoutInnerMargins(record: BlockState): BlockState {
  if ('children' in record)
    return { ...record, children: record.children.map(withoutInnerMargins) } as BlockState
  const own = withoutIndent(record)
  if (own.name === 'paragraph') return { ...own, text: own.text.replace(/\n[ \t]+/g, '\n') }
  if (own.name !== 'html-block') return own
  const [margin = ''] = /^[ \t]*/.exec(record.text) ?? []
  return { ...own, text: own.text.replaceAll(`\n${margin}`, '\n') }
}

const takesIndented = (state: BlockState): boolean => isAnyListState(state) || state.name === 'footnote'

const isSame = (a: Records, b: Records): boolean =>
  a.length === b.length && a.every((record, index) => record === b[index] || isEqualJson(record, b[index]))
