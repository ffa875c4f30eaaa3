import type { BulletListMeta, OrderListMeta } from '../../state/blockState'

/** Sets the attributes from which the style sheet marks or numbers the items of a list. */
export function showItemMarkers(list: HTMLElement, meta: BulletListMeta | OrderListMeta): void {
  if (!('delimiter' in meta)) {
    list.dataset.marker = meta.marker
    return
  }
  list.setAttribute('start', String(meta.start))
  list.dataset.delimiter = meta.delimiter
  if (meta.style) list.dataset.style = meta.style
  else delete list.dataset.style
}
