import type { Block } from '../block/base/block'
import type { Content } from '../block/base/content'
import type { Engine } from '../engine'
import type { BlockState } from '../state/blockState'
import { ExpressionQuery } from './expressionQuery'
import { matchReadingSpans, readingSpansOf, type SourceMatch } from './readingMatches'
import type { SearchQuery } from './searchQuery'

export interface SearchMatch extends SourceMatch {
  readonly block: Content
}

/** More than a call can have arguments everywhere. */
const MANY = 10_000

/** All that a query finds in a document. It follows the document's changes at the cost of what has changed. */
export class DocumentMatches {
  /** The top-level blocks as they were searched, with their records and what was found in each. */
  private blocks: Block[] = []
  private records: readonly BlockState[] = []
  private found: SearchMatch[][] = []
  private list: SearchMatch[] = []
  /** Blocks with texts whose matches are not known yet. */
  private readonly open = new Set<Block>()
  private byText = new WeakMap<Content, { text: string; matches: readonly SearchMatch[] }>()

  constructor(
    private readonly kivo: Engine,
    readonly query: SearchQuery,
  ) {}

  /** In the order of the document. */
  get all(): readonly SearchMatch[] {
    return this.list
  }

  /** The search took too long: there may be more to find in the rest of the document. */
  get isCutShort(): boolean {
    return this.query instanceof ExpressionQuery && this.query.isCutShort
  }

  /** Resolves when everything is known; null when it is already. */
  answer(): Promise<void> | null {
    return this.query instanceof ExpressionQuery && this.query.isWaiting
      ? this.query.answer().then(() => this.update())
      : null
  }

  /** Searches the blocks whose records have changed since the last time. */
  update(): void {
    const { scrollPage, transactions } = this.kivo.editor
    if (!this.query.value || !scrollPage) return
    const { children } = scrollPage
    const records = transactions.candidateState
    const { blocks, records: oldRecords, found, open } = this
    const isKnown = (now: number, before: number): boolean => {
      const [block, record] = [children[now], records[now]]
      if (!block || !record || open.has(block)) return false
      if (block !== blocks[before] || record !== oldRecords[before]) return false
      // An edit that was undone meanwhile has left the same record, but maybe made items anew.
      return 'text' in record || found[before]?.every((match) => match.block.outMostBlock === block) === true
    }

    const shorter = Math.min(children.length, blocks.length)
    let start = 0
    while (start < shorter && isKnown(start, start)) start++
    let end = children.length
    let oldEnd = blocks.length
    while (Math.min(end, oldEnd) > start && isKnown(end - 1, oldEnd - 1)) {
      end--
      oldEnd--
    }

    let before = start - 1
    while (found[before]?.length === 0) before--
    const previous = found[before]?.at(-1)
    const position = previous ? this.list.indexOf(previous) + 1 : 0
    const known = found.slice(start, oldEnd).reduce((sum, { length }) => sum + length, 0)
    const removed = blocks.length === 0 ? this.list.length : known

    const changed = children.slice(start, end)
    const foundNow = this.search(changed)
    this.records = records
    this.blocks = withPart(blocks, start, oldEnd, changed)
    this.found = withPart(found, start, oldEnd, foundNow)
    this.list = withPart(this.list, position, position + removed, foundNow.flat())
  }

  /** Makes the next update search the whole document. */
  forget(): void {
    this.blocks = []
    this.found = []
    this.byText = new WeakMap()
    if (this.query instanceof ExpressionQuery) this.query.isCutShort = false
  }

  /** The matches in one text as it is now. */
  in(content: Content): readonly SearchMatch[] {
    const { text } = content
    const known = this.byText.get(content)
    if (known?.text === text) return known.matches
    const misses = this.misses
    const matches = this.matchBlock(content).map((match) => ({ ...match, block: content }))
    if (this.misses === misses) this.byText.set(content, { text, matches })
    return matches
  }

  private search(blocks: readonly Block[]): SearchMatch[][] {
    return blocks.map((block) => {
      const { misses } = this
      const matches: SearchMatch[] = []
      for (const node of block.descendants())
        if (node.isContent()) for (const match of this.in(node)) matches.push(match)
      if (this.misses === misses) this.open.delete(block)
      else this.open.add(block)
      return matches
    })
  }

  private get misses(): number {
    return this.query instanceof ExpressionQuery ? this.query.misses : 0
  }

  private matchBlock(content: Content): SourceMatch[] {
    if (this.kivo.isReadOnly) return matchReadingSpans(readingSpansOf(this.kivo, content), this.query)
    return this.query.matchString(content.text).map(({ match, subMatches, index }) => ({
      match,
      subMatches,
      start: index,
      end: index + match.length,
    }))
  }
}

/** A long list with another part in it. It is changed in place: a copy for each key press would be too slow. */
function withPart<T>(list: T[], start: number, end: number, part: readonly T[]): T[] {
  if (part.length > MANY) return list.slice(0, start).concat(part, list.slice(end))
  list.splice(start, end - start, ...part)
  return list
}
