import type { ChangeDesc } from '@codemirror/state'
import { KIVO_DEFAULT_OPTIONS, offsetOfAnchor, readOutline, type SourceHeading, type TocItem } from 'kivo'
import { debounce } from '#common/pacing'
import { useEditorStore } from '../../store/editor'
import { usePreferencesStore } from '../../store/preferences'
import { whenIdle } from '../../util/idle'
import { drawnOptions } from './engineOptions'
import { findActiveHeadingSlug } from './findActiveHeading'

/** In milliseconds: how long typing must pause before the text is read again, and how long it is read at a time. */
const REST = 400
const SLICE = 8

/**
 * The outline while the source is shown. The engine's reader finds the headings when the page is idle; until then those
 * of the last reading move along with the edits.
 */
export class SourceOutline {
  readonly #store = useEditorStore()
  readonly #preferences = usePreferencesStore()
  readonly #readSoon = debounce(() => this.read(), REST)
  #headings: readonly SourceHeading[] = []
  /** What was edited since the headings were read. */
  #changes: ChangeDesc | null = null
  #reading: ReturnType<typeof readOutline> | null = null
  #isCurrent = false
  /** The offset that decides which heading is the active one. */
  #place = 0
  #cancelSlice = () => {}

  constructor(private readonly text: () => string) {}

  /** Another document is shown. */
  reset(): void {
    this.forget()
    this.#readFor(SLICE)
  }

  /** The document is about to go: its headings and edits mean nothing in the next one. */
  forget(): void {
    this.#headings = []
    this.#changes = null
    this.#place = 0
    this.stop()
  }

  read(): void {
    this.stop()
    this.#readOn()
  }

  edited(changes: ChangeDesc): void {
    this.#changes = this.#changes?.composeDesc(changes) ?? changes
    this.stop()
    this.#readSoon()
  }

  stop(): void {
    this.#readSoon.cancel()
    this.#cancelSlice()
    this.#reading = null
    this.#isCurrent = false
  }

  /** Makes the heading above an offset the active one. */
  moveTo(place: number): void {
    this.#place = place
    if (this.#headings.length === 0) return
    const top = (_: TocItem, index: number) => this.#offsetAt(index)
    this.#store.SET_ACTIVE_HEADING(findActiveHeadingSlug(this.#store.listToc, top, place))
  }

  /** Where the heading of an entry begins. */
  find(isMeant: (item: TocItem) => boolean): number | null {
    const shown = this.#store.listToc.findIndex(isMeant)
    if (shown >= 0 && this.#headings.length > 0) return this.#offsetAt(shown)
    if (!this.#isCurrent) this.#readFor(Number.POSITIVE_INFINITY)
    return this.#offsetAt(shown >= 0 ? shown : this.#store.listToc.findIndex(isMeant))
  }

  /** Where the heading begins that an anchor leads to. */
  findAnchor(anchor: string): number | null {
    return offsetOfAnchor(this.text(), anchor, this.#options())
  }

  #options() {
    return { ...KIVO_DEFAULT_OPTIONS, ...drawnOptions(this.#preferences) }
  }

  #offsetAt(index: number): number | null {
    const offset = this.#headings[index]?.offset
    return offset === undefined ? null : (this.#changes?.mapPos(offset) ?? offset)
  }

  #readOn(): void {
    this.#cancelSlice = whenIdle(() => this.#readFor(SLICE))
  }

  #readFor(time: number): void {
    const end = performance.now() + time
    this.#cancelSlice()
    this.#reading ??= readOutline(this.text(), this.#options())
    let step = this.#reading.next()
    while (!step.done && performance.now() < end) step = this.#reading.next()
    if (step.done) this.#show(step.value)
    else this.#readOn()
  }

  #show(headings: readonly SourceHeading[]): void {
    this.stop()
    this.#isCurrent = true
    this.#headings = headings
    this.#changes = null
    // Entries that stay the same objects are not drawn again.
    const known = this.#store.listToc
    this.#store.REFRESH_TOC(headings.map(({ item }, index) => sameAs(item, known[index])))
    this.moveTo(this.#place)
  }
}

const sameAs = (item: TocItem, known: TocItem | undefined): TocItem =>
  known?.lvl === item.lvl && known.contentHtml === item.contentHtml ? known : item
