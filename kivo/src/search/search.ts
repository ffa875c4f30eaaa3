import { countBefore } from '@quirelle/primitives'
import type { Content } from '../block/base/content'
import { unfoldAllSections } from '../block/folding'
import { DEFAULT_SEARCH_OPTIONS } from '../config/constants'
import type { Engine, SearchHighlight, TextBlock } from '../engine'
import type { SelectionChange } from '../event/engineEvents'
import { keepSelection } from '../inline/keepSelection'
import { getBlock } from '../page/getBlock'
import { keepOutsideFocus } from '../selection/outsideFocus'
import { inOrder } from '../selection/state'
import type { TextPoint } from '../selection/types'
import { DocumentMatches, type SearchMatch } from './documentMatches'
import { ExpressionQuery } from './expressionQuery'
import { matchesToReplace } from './matchesToReplace'
import { comparePoints, endOf, isSameMatch, isSelected, startOf } from './positions'
import { replaceMatches } from './replaceMatches'
import { buildRegexValue } from './replacement'
import { type SearchOptions, SearchQuery } from './searchQuery'

export type { SearchOptions }

interface ReplaceOptions extends Partial<SearchOptions> {
  /** Replaces one match, not all. */
  readonly isSingle?: boolean
  /** Replaces the match that is selected; when none is, the next one is only selected. */
  readonly fromSelection?: boolean
}

/**
 * Find and replace in the document of an engine. The matches follow the document while it is edited, each time announced
 * by "search-refreshed". They are marked near the window only; other texts get their marks when they come near.
 */
export class Search {
  /** The place of the active match among all; -1 when there is none. */
  index = -1
  /** True while the search itself changes what is selected. */
  isUpdatingSelection = false
  private options: SearchOptions = DEFAULT_SEARCH_OPTIONS
  private found: DocumentMatches
  private isVisible = true
  /** The document has changed since it was searched. */
  private isDirty = false
  /** Ends when the matches of an expression are known; null when they are. */
  waiting: Promise<void> | null = null
  /** Where the user selected something last: a new search begins there. */
  private origin: TextPoint | null = null
  /** The marks that each text was drawn with. */
  private readonly drawn = new WeakMap<TextBlock, readonly SearchHighlight[]>()
  /** The marks of matches of which none is active: a long code can have a hundred thousand. */
  private readonly marks = new WeakMap<readonly SearchMatch[], readonly SearchHighlight[]>()

  constructor(private readonly kivo: Engine) {
    this.found = new DocumentMatches(kivo, new SearchQuery(''))
    const { eventCenter, domNode } = kivo
    eventCenter.on('selection-change', (change: SelectionChange) => this.followEditor(change))
    const drawNear = ({ target, skipped }: ContentVisibilityAutoStateChangeEvent) => {
      if (!skipped && target instanceof Element) this.drawMarksIn(target)
    }
    eventCenter.attachDOMEvent(domNode, 'contentvisibilityautostatechange', drawNear)
  }

  get value(): string {
    return this.found.query.value
  }

  /** In the order of the document. */
  get matches(): readonly SearchMatch[] {
    return this.found.all
  }

  /** An expression took too long, and the rest of the document was not searched. */
  get isCutShort(): boolean {
    return this.found.isCutShort
  }

  /** Looks for another text, beginning where the user selected something last. */
  search(value: string, options: Partial<SearchOptions> = {}): this {
    this.start(value, options)
    return this
  }

  private start(value: string, options: Partial<SearchOptions>, andThen = (): void => {}): void {
    this.options = { ...DEFAULT_SEARCH_OPTIONS, ...options }
    const Query = this.options.isRegexp ? ExpressionQuery : SearchQuery
    const query = new Query(value, this.options)
    // What was found may be asked for once more to have it selected.
    const isKnown = !this.waiting && this.found.query.isSame(query)
    if (!isKnown) this.found = new DocumentMatches(this.kivo, query)
    this.isDirty = false
    this.waiting = null
    this.change(() => {
      this.unfold()
      this.found.update()
    })
    this.whenKnown(() => {
      this.showFound(isKnown)
      andThen()
    })
  }

  /** Goes on as soon as the matches are known: at once, unless an expression is looked for. */
  private whenKnown(goOn: () => void): void {
    const { found } = this
    const answer = found.answer()
    if (!answer) {
      goOn()
      return
    }
    const waiting = answer.then(() => {
      if (this.waiting !== waiting) return
      this.waiting = null
      goOn()
      this.draw()
      if (this.isDirty && this.isVisible) this.follow()
      else this.kivo.eventCenter.emit('search-refreshed', this)
    })
    this.waiting = waiting
  }

  private showFound(isKnown: boolean): void {
    this.change(() => {
      const { highlightIndex, selectHighlight } = this.options
      const index = isKnown && selectHighlight && highlightIndex < 0 ? this.index : highlightIndex
      this.index =
        index >= 0 ? Math.min(index, this.matches.length - 1) : this.indexAtOrigin(!selectHighlight)
      if (selectHighlight) this.select(this.active)
      else this.openActive()
      this.draw()
    })
  }

  /** Goes on to another match from what is selected, and selects it; after the last one comes the first. */
  find(action: 'next' | 'previous'): this {
    this.catchUp()
    const { length } = this.matches
    if (length === 0) return this
    this.index = (this.neighbour(action) + length) % length
    this.change(() => {
      this.select(this.active)
      this.draw()
    })
    return this
  }

  replace(
    replacement: string,
    { isSingle = true, fromSelection = false, isRegexp = false, ...others }: ReplaceOptions = {},
  ): this {
    if (!this.kivo.canMutate) return this
    // Closing marks that nobody has used would go with the first edit, and the places behind them would be others.
    const { closers, transactions } = this.kivo.editor
    transactions.absorb(() => closers.leave())
    this.catchUp()
    if (this.waiting) {
      const options = { ...others, isSingle, fromSelection, isRegexp }
      this.kivo.options.holdInput?.(this.waiting.then(() => this.replace(replacement, options)))
      return this
    }
    // Replacing only those that were found in time would look complete.
    if (!isSingle && this.isCutShort) return this
    const options = { ...this.options, ...others, isRegexp }
    const textFor = (match: SearchMatch): string =>
      isRegexp ? buildRegexValue(match, replacement) : replacement
    const { active, index, matches } = this
    if (isSingle && fromSelection && active) {
      this.replaceSelected(active, textFor, options)
    } else {
      const isLast = index === matches.length - 1
      this.change(() => {
        replaceMatches(
          this.kivo,
          isSingle ? matches.slice(index, index + 1) : matchesToReplace(matches, this.value),
          textFor,
        )
        // Selected, one of the new words would be what is looked for next.
        if (!isSingle) this.leaveMatch()
      })
      // What was replaced is no match to select again.
      this.index = -1
      this.search(this.value, { ...options, highlightIndex: isSingle ? index - Number(isLast) : -1 })
    }
    if (this.waiting) this.kivo.options.holdInput?.(this.waiting)
    else this.kivo.eventCenter.emit('search-refreshed', this)
    return this
  }

  /** Shows or hides the marks. The search goes on as before. */
  setVisible(isVisible: boolean): this {
    if (isVisible === this.isVisible) return this
    this.isVisible = isVisible
    const { selection } = this.kivo.editor
    this.change(() => {
      if (isVisible) this.unfold()
      // What the active match has opened gives way to what the caret opens.
      else selection.setSelection(selection.getSelectionState())
    })
    if (isVisible && this.isDirty) this.follow()
    this.draw()
    return this
  }

  /** Searches everything again: the document has come to be shown in another way. */
  refresh(): this {
    if (!this.value) return this
    this.found.forget()
    this.isDirty = true
    if (this.isVisible) this.follow()
    this.draw()
    return this
  }

  /** Forgets the search. */
  reset(): void {
    this.options = DEFAULT_SEARCH_OPTIONS
    this.found = new DocumentMatches(this.kivo, new SearchQuery(''))
    this.index = -1
    this.origin = null
    this.isDirty = false
    this.waiting = null
  }

  /** The marks for a text that is being drawn. */
  renderedHighlights(content: TextBlock): readonly SearchHighlight[] {
    const highlights = this.highlightsOf(content)
    this.drawn.set(content, highlights)
    return highlights
  }

  private get active(): SearchMatch | undefined {
    return this.matches[this.index]
  }

  private followEditor({ selection, docChanged }: SelectionChange): void {
    if (this.isUpdatingSelection) return
    if (selection?.kind === 'text') this.origin = selection.focus
    if (!docChanged || !this.value) return
    this.isDirty = true
    if (this.isVisible) this.follow()
  }

  private follow(): void {
    const before = this.active
    this.catchUp(() => {
      // Changed texts have been drawn with their marks; only another match may have become the active one.
      for (const match of [before, this.active]) if (match?.block.outMostBlock) this.drawMarks(match.block)
      if (!this.waiting) this.kivo.eventCenter.emit('search-refreshed', this)
    })
  }

  /** Takes in what has changed in the document. The active match stays active while it is there. */
  private catchUp(andThen = (): void => {}): void {
    if (this.waiting) return
    const { active, isDirty } = this
    this.isDirty = false
    if (isDirty) this.found.update()
    this.whenKnown(() => {
      if (isDirty) this.keepActive(active)
      andThen()
    })
  }

  private keepActive(active: SearchMatch | undefined): void {
    const { matches } = this
    const known = active
      ? countBefore(matches, (match) => comparePoints(startOf(match), startOf(active)) < 0)
      : -1
    if (isSameMatch(matches[known], active)) this.index = known
    else if (this.index >= 0) this.index = Math.min(this.index, matches.length - 1)
    else this.index = this.indexAtOrigin(true)
  }

  /** The match that is selected, or else the next one from where the user was last. */
  private indexAtOrigin(mayBeSelected: boolean): number {
    const { matches } = this
    const selection = this.kivo.editor.selection.getTextSelection()
    this.origin ??= selection?.focus ?? null
    const indexFrom = (point: TextPoint): number =>
      countBefore(matches, (match) => comparePoints(startOf(match), point) < 0)
    if (selection && mayBeSelected) {
      const index = indexFrom(inOrder(selection)[0])
      if (isSelected(matches[index], selection)) return index
    }
    const index = this.origin ? indexFrom(this.origin) : 0
    return index < matches.length ? index : Math.min(0, matches.length - 1)
  }

  /** The next or the previous match; behind the last one or before the first when there is none. */
  private neighbour(action: 'next' | 'previous'): number {
    const { matches, active, index } = this
    const step = action === 'next' ? 1 : -1
    const selection = this.kivo.editor.selection.getTextSelection()
    if (!selection || isSelected(active, selection)) return index + step
    const [start, end] = inOrder(selection)
    const found =
      action === 'next'
        ? countBefore(matches, (match) => comparePoints(startOf(match), end) < 0)
        : countBefore(matches, (match) => comparePoints(endOf(match), start) <= 0) - 1
    // An empty match at the caret would be found for ever.
    const match = matches[found]
    return match?.start === match?.end && isSelected(match, selection) ? found + step : found
  }

  /** Replaces the next match if it is selected, and selects the one behind it; otherwise only selects. */
  private replaceSelected(
    active: SearchMatch,
    textFor: (match: SearchMatch) => string,
    options: SearchOptions,
  ): void {
    const { kivo, matches, value } = this
    const { selection } = kivo.editor
    const selected = selection.getTextSelection()
    const start = selected && inOrder(selected)[0]
    const following = start
      ? countBefore(matches, (match) => comparePoints(startOf(match), start) < 0) % matches.length
      : this.index
    const match = matches[following] ?? active
    if (!selected || !isSelected(match, selected)) {
      this.search(value, { ...options, highlightIndex: following, selectHighlight: true })
      return
    }
    this.change(() => {
      replaceMatches(kivo, [match], textFor)
      this.leaveMatch()
    })
    this.start(value, { ...options, highlightIndex: -1, selectHighlight: false }, () => this.find('next'))
  }

  /** Puts the caret behind what is selected. */
  private leaveMatch(): void {
    const { selection } = this.kivo.editor
    const selected = selection.getTextSelection()
    const end = selected && inOrder(selected)[1]
    if (end) selection.setSelection({ kind: 'text', anchor: end, focus: end })
  }

  private select(match: SearchMatch | undefined): void {
    if (match?.block.outMostBlock) match.block.setCursor(match.start, match.end, true)
  }

  /** Opens the blocks around the active match, as the caret would do; while the user types, only the caret does. */
  private openActive(): void {
    const { kivo, active } = this
    if (active && !kivo.isReadOnly && !kivo.hasFocus()) kivo.editor.activeContentBlock = active.block
  }

  private unfold(): void {
    const { scrollPage } = this.kivo.editor
    if (this.isVisible && this.value && scrollPage) unfoldAllSections(scrollPage)
  }

  /** Brings the marks near the window up to date, and that of the active match, to which the page may be scrolled. */
  private draw(): void {
    const { scrollPage } = this.kivo.editor
    if (!scrollPage) return
    for (const { domNode } of [...scrollPage.nearBlocks()]) this.drawMarksIn(domNode)
    if (this.active?.block.outMostBlock) this.drawMarks(this.active.block)
  }

  /** In a block, or in a group of blocks. */
  private drawMarksIn(element: Element): void {
    for (const part of getBlock(element) ? [element] : element.children) {
      const block = getBlock(part)
      if (block?.isParent())
        for (const node of block.descendants()) if (node.isContent()) this.drawMarks(node)
    }
  }

  private drawMarks(content: Content): void {
    const drawn = this.drawn.get(content) ?? []
    if (content.isComposed || isEqual(drawn, this.highlightsOf(content))) return
    const cursor = this.kivo.editor.activeContentBlock === content ? content.getCursor() : null
    keepSelection(content.domNode, () => content.update(cursor))
  }

  private highlightsOf(content: TextBlock): readonly SearchHighlight[] {
    if (!this.isVisible || !this.value || !content.isContent()) return []
    const { active } = this
    const matches = this.found.in(content)
    const marks = this.marks.get(matches) ?? matches.map(({ start, end }) => ({ start, end, active: false }))
    this.marks.set(matches, marks)
    if (active?.block !== content) return marks
    const index = countBefore(matches, ({ start }) => start < active.start)
    const mark = isSameMatch(matches[index], active) && marks[index]
    return mark ? marks.with(index, { ...mark, active: true }) : marks
  }

  private change(change: () => void): void {
    const wasUpdating = this.isUpdatingSelection
    this.isUpdatingSelection = true
    try {
      keepOutsideFocus(this.kivo.domNode, change)
    } finally {
      this.isUpdatingSelection = wasUpdating
    }
  }
}

const isEqual = (a: readonly SearchHighlight[], b: readonly SearchHighlight[]): boolean =>
  a.length === b.length &&
  a.every((mark, index) => {
    const other = b[index]
    if (mark === other) return true
    return mark.start === other?.start && mark.end === other.end && mark.active === other.active
  })
