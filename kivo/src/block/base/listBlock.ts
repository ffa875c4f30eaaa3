import type { Engine } from '../../engine'
import type { AnyListState } from '../../state/blockState'
import { parseListMarker } from '../../utils/listMarker'
import { Block } from './block'
import type { TreeNode } from './treeNode'

/** From this many items on, the browser lays out only those near the window. */
const LONG_LIST = 200

/** Bullet, ordered and task lists. A loose list has blank lines between its items. */
export abstract class ListBlock<
  State extends AnyListState = AnyListState,
  Item extends Block = Block,
> extends Block<Item> {
  constructor(
    kivo: Engine,
    tagName: 'ol' | 'ul',
    className: string,
    private properties: State['meta'],
  ) {
    super(kivo, tagName, className)
  }

  /** The list's record without its items, of which there may be thousands. */
  abstract get emptyRecord(): State

  get meta(): State['meta'] {
    return this.properties
  }

  /** Shows the list with other properties, without recording them. */
  protected set meta(meta: State['meta']) {
    this.properties = meta
    if (this.hasElement) this.showProperties(this.domNode)
    this.numberChildren()
  }

  /** To be called while the list is in no tree yet. */
  setLoose(loose: boolean): void {
    this.meta = { ...this.meta, loose }
  }

  changeLoose(loose: boolean): void {
    if (this.meta.loose === loose) return
    this.setLoose(loose)
    this.transactions.replaceOperation([...this.path, 'meta', 'loose'], !loose, loose)
  }

  /** Gives the first item of a numbered list another number: the markers as they were written hold no longer. */
  setStart(start: number): void {
    const { meta } = this
    if (!('start' in meta) || meta.start === start || !this.kivo.canMutate) return
    this.transactions.captureSelection()
    const { sourceMarkers, ...others } = meta
    // The properties are still of the same kind.
    this.meta = { ...others, start } as State['meta']
    const path = [...this.path, 'meta']
    this.transactions.replaceOperation([...path, 'start'], meta.start, start)
    if (sourceMarkers) this.transactions.removeOperation([...path, 'sourceMarkers'])
  }

  /**
   * A list that goes on with the numbers of the one above it may have been written with others. Once something else stands
   * between the two, only those that are shown hold.
   */
  keepShownNumbers(): void {
    const { meta } = this
    const [written] = 'start' in meta ? (meta.sourceMarkers ?? []) : []
    if (written === undefined || !('start' in meta) || !this.kivo.canMutate) return
    const number = parseListMarker(written, meta.style)?.value
    if (number === undefined || number === meta.start) return
    const { sourceMarkers: _, ...others } = meta
    // The properties are still of the same kind.
    this.meta = others as State['meta']
    this.transactions.removeOperation([...this.path, 'meta', 'sourceMarkers'])
  }

  protected override get isLong(): boolean {
    return this.length() >= LONG_LIST
  }

  protected override fillElement(element: HTMLElement): void {
    this.showProperties(element)
    super.fillElement(element)
  }

  /** The style sheet marks or numbers the items by these attributes. */
  private showProperties(element: HTMLElement): void {
    const { meta } = this
    element.classList.toggle('pk-tight-list', !meta.loose)
    if (!('delimiter' in meta)) {
      element.dataset.marker = meta.marker
      return
    }
    element.setAttribute('start', String(meta.start))
    element.dataset.delimiter = meta.delimiter
    if (meta.style) element.dataset.style = meta.style
    else delete element.dataset.style
  }
}

export function isListBlock(node: TreeNode | null): node is ListBlock {
  return node instanceof ListBlock
}
