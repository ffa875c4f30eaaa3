import { formatListMarker, minSpacesAfterMarker, parseListMarker } from '../utils/listMarker'
import { isIndentedCode, markerAt, startsOnOwnLine } from './blockBoundaries'
import type { AnyListState, BlockState } from './blockState'

/** Numbers beyond these begin again at 1: no reader takes longer ones, and the "dfm" layout has room for two digits. */
const HIGHEST_NUMBER = 999_999_999
const HIGHEST_SHORT_NUMBER = 99

/** The marker of an item as written, and the blanks between it and the item's first block. */
export interface WrittenMarker {
  readonly text: string
  gapBefore(first: BlockState | undefined): number
}

/** The markers as they were read, as long as they still belong to the items that the list holds. */
function sourceMarkersOf({ meta, children }: AnyListState): readonly string[] | undefined {
  if (!('delimiter' in meta) || meta.sourceMarkers?.length !== children.length) return undefined
  const isUnchanged = meta.sourceMarkers.every((marker, index) => {
    const item = children[index]?.meta
    return item && 'orderMarker' in item && item.orderMarker === marker
  })
  return isUnchanged ? meta.sourceMarkers : undefined
}

/**
 * The markers that the items have brought along, where those of the list did not count on: they are words of their author, as in a
 * diary, and a new item changes none of them.
 */
function ownMarkersOf({ meta, children }: AnyListState): readonly (string | undefined)[] | undefined {
  if (!('delimiter' in meta) || meta.style || !meta.sourceMarkers) return undefined
  const numbers = meta.sourceMarkers.map((marker) => Number.parseInt(marker, 10))
  const [first = 0] = numbers
  const isCounted = numbers.every((number, index) => number === first + index)
  const isAlike = numbers.every((number) => number === first)
  if (isCounted || isAlike) return undefined
  return children.map((item) => (item.meta && 'orderMarker' in item.meta ? item.meta.orderMarker : undefined))
}

/** The properties of a list as far as they still hold for its items. */
export function currentMeta(list: AnyListState): AnyListState['meta'] {
  const { meta } = list
  if (!('delimiter' in meta) || !meta.sourceMarkers || sourceMarkersOf(list)) return meta
  const { sourceMarkers: _, ...current } = meta
  return current
}

/** The markers of a list's items as written. */
export class WrittenMarkers {
  private readonly sources: readonly (string | undefined)[] | undefined
  private readonly highest: number

  constructor(
    private readonly list: AnyListState,
    hasShortNumbers: boolean,
    isCounted: boolean,
  ) {
    this.sources = isCounted ? undefined : (sourceMarkersOf(list) ?? ownMarkersOf(list))
    this.highest = hasShortNumbers ? HIGHEST_SHORT_NUMBER : HIGHEST_NUMBER
  }

  at(index: number): WrittenMarker {
    const { meta } = this.list
    if (!('delimiter' in meta)) return { text: meta.marker, gapBefore: () => 1 }
    const source = this.sources?.[index]
    const counted = markerAt(meta, index)
    const marker =
      counted.style === 'decimal' && counted.value > this.highest ? { ...counted, value: 1 } : counted
    const read = source === undefined ? null : parseListMarker(source, marker.style)
    return {
      text: source ?? formatListMarker(marker, index === 0 ? 'first' : 'continuation'),
      gapBefore: (first) =>
        first && (isIndentedCode(first) || startsOnOwnLine(first))
          ? 1
          : minSpacesAfterMarker(read ?? marker, first?.name === 'paragraph' ? first.text : ''),
    }
  }

  /** Names how items are counted from an index on: with the same name, the same items get the same markers. */
  countAt(index: number): string {
    const { meta } = this.list
    if (!('delimiter' in meta)) return meta.marker
    const { style, delimiter, start } = meta
    return `${style} ${delimiter} ${this.sources ? 'as read' : start + index}`
  }
}
