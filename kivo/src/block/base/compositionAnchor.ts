import { CLASS_NAMES } from '../../config/classNames'
import type { Content } from './content'

/** Zero-width space. */
const PLACEHOLDER = '\u200b'

/**
 * The caret on an empty last line stands in no text node, and an input method would write to the wrong place. While it
 * composes there, a placeholder holds the line open; it is gone before anybody reads the text.
 */
export class CompositionAnchor {
  /** Null where a composition needs no placeholder. */
  static place(content: Content): CompositionAnchor | null {
    const { text, domNode } = content
    const cursor = content.getCursor()
    if (!cursor?.isCollapsed || cursor.start.offset !== text.length || !text.endsWith('\n')) return null

    const node = document.createTextNode(PLACEHOLDER)
    domNode.insertBefore(node, domNode.querySelector(`:scope > .${CLASS_NAMES.PK_TRAILING_BREAK}`))
    const lineEnd = domNode.querySelector(`.${CLASS_NAMES.PK_LINE_END}`)
    lineEnd?.classList.remove(CLASS_NAMES.PK_LINE_END)
    document.getSelection()?.collapse(node, 0)
    return new CompositionAnchor(content, node, lineEnd)
  }

  private constructor(
    private readonly content: Content,
    private readonly node: Text,
    private readonly lineEnd: Element | null,
  ) {}

  remove(): void {
    const { content, node } = this
    this.lineEnd?.classList.add(CLASS_NAMES.PK_LINE_END)

    const selection = document.getSelection()
    const caret =
      selection?.anchorNode === node
        ? withoutPlaceholder(node.data.slice(0, selection.anchorOffset)).length
        : null
    const composed = withoutPlaceholder(node.data)
    if (composed) {
      node.data = composed
      if (caret !== null) selection?.collapse(node, caret)
    } else {
      node.remove()
      if (caret !== null) content.setCursor(content.text.length, content.text.length)
    }
  }
}

const withoutPlaceholder = (text: string): string => text.replaceAll(PLACEHOLDER, '')
