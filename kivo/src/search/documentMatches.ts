import type { Block } from '../block/base/block'
import type { Content } from '../block/base/content'
import type { Engine } from '../engine'
import type { ReadingSpan } from '../inline/readingSpans'
import type { BlockState } from '../state/blockState'
import { matchReadingSpans, type SourceMatch } from './readingMatches'
import type { SearchQuery } from './searchQuery'

export interface SearchMatch extends SourceMatch {
  readonly block: Content
}

/** Milliseconds after which an expression gets no further blocks: some take longer than anybody would wait. */
const LONGEST_SEARCH = 2000

/** More than a call can have arguments everywhere. */
const MANY_MATCHES = 10_000

/** All that a query finds in a document. It follows the document's changes at the cost of what has changed. */
export class DocumentMatches {
  /** The search took too long: there may be more to find in the rest of the document. */
  isCutShort = false
  /** The top-level blocks as they were searched, with their records and what was found in each. */
  private blocks: readonly Block[] = []
  private records: readonly BlockState[] = []
  private found: readonly (readonly SearchMatch[])[] = []
  private list: SearchMatch[] = []
  private byText = new WeakMap<Content, { text: string; matches: readonly SearchMatch[] }>()

  constructor(
    private readonly kivo: Engine,
    readonly query: SearchQuery,
  ) {}

  /** In the order of the document. */
  get all(): readonly SearchMatch[] {
    return this.list
  }

  /** Searches the blocks whose records have changed since the last time. */
  update(): void {
    const { scrollPage, transactions } = this.kivo.editor
    if (!this.query.value || !scrollPage) return
    const blocks = [...scrollPage.children]
    const records = transactions.candidateState
    const { blocks: oldBlocks, records: oldRecords, found } = this

    const shorter = Math.min(blocks.length, oldBlocks.length)
    let start = 0
    while (start < shorter && blocks[start] === oldBlocks[start] && records[start] === oldRecords[start])
      start++
    let end = blocks.length
    let oldEnd = oldBlocks.length
    while (
      Math.min(end, oldEnd) > start &&
      blocks[end - 1] === oldBlocks[oldEnd - 1] &&
      records[end - 1] === oldRecords[oldEnd - 1]
    ) {
      end--
      oldEnd--
    }

    const foundNow = this.search(blocks.slice(start, end))
    this.blocks = blocks
    this.records = records
    this.found = [...found.slice(0, start), ...foundNow, ...found.slice(oldEnd)]

    const added = foundNow.flat()
    if (oldBlocks.length === 0 || added.length > MANY_MATCHES) {
      this.list = this.found.flat()
      return
    }
    // In place: with tens of thousands of matches, a copy for each key press would be felt.
    const removed = found.slice(start, oldEnd).reduce((sum, { length }) => sum + length, 0)
    if (removed + added.length === 0) return
    const previous = found
      .slice(0, start)
      .findLast(({ length }) => length > 0)
      ?.at(-1)
    this.list.splice(previous ? this.list.indexOf(previous) + 1 : 0, removed, ...added)
  }

  /** Makes the next update search the whole document. */
  forget(): void {
    this.blocks = []
    this.found = []
    this.byText = new WeakMap()
    this.isCutShort = false
  }

  /** The matches in one text as it is now. */
  in(content: Content): readonly SearchMatch[] {
    const { text } = content
    const known = this.byText.get(content)
    if (known?.text === text) return known.matches
    if (this.isCutShort && !known) return []
    const matches = this.matchBlock(content).map((match) => ({ ...match, block: content }))
    this.byText.set(content, { text, matches })
    return matches
  }

  private search(blocks: readonly Block[]): SearchMatch[][] {
    const deadline = this.query.options.isRegexp ? performance.now() + LONGEST_SEARCH : Infinity
    return blocks.map((block) => {
      const matches: SearchMatch[] = []
      for (const node of block.descendants()) {
        if (!node.isContent()) continue
        if (performance.now() > deadline) this.isCutShort = true
        else for (const match of this.in(node)) matches.push(match)
      }
      return matches
    })
  }

  private matchBlock(content: Content): SourceMatch[] {
    if (this.kivo.isReadOnly) return matchReadingSpans(this.readingSpansOf(content), this.query)
    return this.query.matchString(content.text).map(({ match, subMatches, index }) => ({
      match,
      subMatches,
      start: index,
      end: index + match.length,
    }))
  }

  /** Of a source text all is read where it is shown, and nothing where a drawing stands in its place. */
  private readingSpansOf(content: Content): readonly ReadingSpan[] {
    if (content.blockName === 'language-input') return []
    if (content.blockName !== 'codeblock.content')
      return this.kivo.editor.inlineEngine.readingSpansOf(content)
    const owner = content.getAnchor()?.blockName
    const isShown =
      owner === 'code-block' ||
      owner === 'frontmatter' ||
      (owner === 'html-block' && this.kivo.options.disableHtml)
    const { text } = content
    return isShown ? [{ text, start: 0, end: text.length }] : []
  }
}
