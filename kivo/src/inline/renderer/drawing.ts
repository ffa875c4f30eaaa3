import { countBefore } from '@quirelle/primitives'
import { CLASS_NAMES } from '../../config/classNames'
import type { InterfaceText } from '../../config/locale'
import type { SearchHighlight } from '../../engine'
import { union } from '../../utils/range'
import type { ImageResources } from '../imageResources'
import type { InlineLabels, SourceRange } from '../token'
import { type Child, element, readAloud } from './element'
import { inPassages } from './longAddress'

export interface DrawingSettings {
  /** The text of the block; all offsets count in it. */
  readonly text: string
  /** Where the ends of the selection stand in the text. */
  readonly caret: readonly number[]
  /** In order of their place. */
  readonly highlights: readonly SearchHighlight[]
  /** The document is read, not edited: no Markdown shows. */
  readonly isReading: boolean
  readonly softNewlineAsSpace: boolean
  readonly customCss: string
  readonly references: InlineLabels
  /** Where the selected image stands. */
  readonly selectedImage: SourceRange | null
  /** Elsewhere, such as at the start of a task, a "#" run is text. */
  readonly isHeading: boolean
  /** The text is formulas only, which then stand as blocks of their own. */
  readonly isDisplayMath: boolean
  readonly hasEmojiNames: boolean
  readonly images: ImageResources
  readonly translate: (text: InterfaceText) => string
}

const NO_MATCHES: readonly SearchHighlight[] = []

/**
 * What one drawing of a text knows, and how its source is drawn. Whatever is drawn holds every character of its source,
 * once and in order: marks of the syntax are dimmed while the caret touches them and take no room otherwise.
 */
export class Drawing {
  constructor(
    readonly settings: DrawingSettings,
    /** The text is long and stands in passages. */
    readonly isDivided = false,
  ) {}

  /** The text between two offsets, with the search matches in it marked. */
  source(start: number, end: number): Child[] {
    const { text } = this.settings
    const pieces: Child[] = []
    let position = start
    for (const { start: from, end: to, active } of this.matchesIn({ start, end })) {
      if (position < from) pieces.push(...inPassages(text.slice(position, from)))
      pieces.push(element('span', highlightClass(active), [text.slice(from, to)]))
      position = to
    }
    if (position < end) pieces.push(...inPassages(text.slice(position, end)))
    return pieces
  }

  /** The text between two offsets as a mark of the syntax, with the class that `markClass` gave for its token. */
  mark(markClass: string, start: number, end: number): HTMLElement {
    const mark = element('span', `${markClass} ${CLASS_NAMES.PK_REMOVE}`, this.source(start, end))
    return readAloud(mark, !markClass.startsWith(CLASS_NAMES.PK_HIDE))
  }

  markClass(range: SourceRange): string {
    return this.isRevealed(range) ? CLASS_NAMES.PK_GRAY : CLASS_NAMES.PK_HIDE
  }

  /** Whether a token shows its marks: the caret touches it, or a search match lies in it. */
  isRevealed(range: SourceRange): boolean {
    const { isReading, caret } = this.settings
    if (isReading) return false
    for (const offset of caret) if (range.start <= offset && offset <= range.end) return true
    return this.matchesIn(range).length > 0
  }

  /** Whether an end of the selection stands between the first and the last character. */
  holdsCaret({ start, end }: SourceRange): boolean {
    const { isReading, caret } = this.settings
    return !isReading && caret.some((offset) => start < offset && offset < end)
  }

  /** The parts of search matches in a range. */
  matchesIn(range: SourceRange): readonly SearchHighlight[] {
    const { highlights } = this.settings
    if (highlights.length === 0) return NO_MATCHES
    const matches: SearchHighlight[] = []
    for (
      let index = countBefore(highlights, ({ end }) => end <= range.start);
      index < highlights.length;
      index++
    ) {
      const highlight = highlights[index]
      const match = highlight && highlight.start < range.end ? union(range, highlight) : null
      if (!match) break
      matches.push(match)
    }
    return matches
  }
}

export const highlightClass = (active: boolean): string =>
  active ? CLASS_NAMES.PK_HIGHLIGHT : CLASS_NAMES.PK_SELECTION
