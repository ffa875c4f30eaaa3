import type { TocNode } from '../../../store/editor/outline'

/** A heading of the table of contents. */
export interface KeyedTocNode {
  /** Depends only on the texts of the headings and their order, so that a fold outlives the blocks of its document. */
  readonly key: string
  readonly label: string
  readonly labelHtml: string
  readonly slug: string
  readonly children: readonly KeyedTocNode[]
}

export function deriveKeyedToc(nodes: readonly TocNode[]): KeyedTocNode[] {
  const counts = new Map<string, number>()
  const keyed = ({ content, contentHtml, slug, githubSlug, children }: TocNode): KeyedTocNode => {
    const base = githubSlug || 'heading'
    const count = counts.get(base) ?? 0
    counts.set(base, count + 1)
    const key = JSON.stringify([base, count])
    return { key, label: content, labelHtml: contentHtml, slug, children: children.map(keyed) }
  }
  return nodes.map(keyed)
}
