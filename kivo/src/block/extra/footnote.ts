import { CLASS_NAMES } from '../../config/classNames'
import type { Engine } from '../../engine'
import { getOffsetOfParagraph } from '../../inline/pagePosition'
import { element } from '../../inline/renderer/element'
import type { FootnoteState } from '../../state/blockState'
import { shortScroll } from '../../utils/dom'
import { Block } from '../base/block'

/** Back to the reference: an arrow, in the form that is text and not an emoji. */
const BACKLINK = '\u21a9\ufe0e'

/** The definition of a footnote: blocks behind its label. */
export class Footnote extends Block<Block> {
  static readonly blockName = 'footnote'

  static create(kivo: Engine, state: FootnoteState): Footnote {
    const footnote = new Footnote(kivo, state.meta)
    footnote.loadChildren(state.children)
    return footnote
  }

  private readonly backlink = element('i', CLASS_NAMES.PK_FOOTNOTE_BACKLINK, [BACKLINK])

  constructor(
    kivo: Engine,
    readonly meta: FootnoteState['meta'],
  ) {
    super(kivo, 'figure', CLASS_NAMES.PK_FOOTNOTE)
    const label = element('span', CLASS_NAMES.PK_FOOTNOTE_INPUT, [meta.identifier])
    for (const part of [label, this.backlink]) part.contentEditable = 'false'
    this.domNode.append(label, this.backlink)
    this.backlink.addEventListener('click', (event) => this.showReference(event))
  }

  override getState(): FootnoteState {
    return { name: 'footnote', meta: this.meta, children: this.map((child) => child.getState()) }
  }

  protected override placeElement(child: HTMLElement, before: HTMLElement | null): void {
    super.placeElement(child, before ?? this.backlink)
  }

  private showReference(event: MouseEvent): void {
    event.preventDefault()
    event.stopPropagation()
    const { identifier } = this.meta
    const selector = `#${CSS.escape(`noteref-${identifier}`)}`
    for (const node of this.scrollPage?.descendants() ?? []) {
      if (!node.isContent() || !node.text.includes(`[^${identifier}]`)) continue
      // Far from the window a text stands there plain, without an element for its references.
      node.ensureRendered()
      const reference = node.domNode.querySelector(selector)
      if (!reference) continue
      node.reveal()
      if (!this.kivo.isReadOnly) {
        const behind = node.text.indexOf(']', getOffsetOfParagraph(reference, node.domNode)) + 1
        node.setCursor(behind, behind, true)
      }
      // A long smooth way would miss it: the heights of the blocks in between are only estimated.
      // The caret has the text drawn anew.
      ;(node.domNode.querySelector(selector) ?? node.domNode).scrollIntoView({
        block: 'center',
        behavior: node.isNear ? shortScroll() : 'instant',
      })
      return
    }
  }
}
