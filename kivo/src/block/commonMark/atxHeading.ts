/*
 * Builds a heading element from its record and turns it back into one. Whether it is folded is
 * kept only as a class on the element: `toggleFold` goes through the folding helpers, which deal
 * with the section, while `showFolded` changes just this class and the toggle.
 */
import { CLASS_NAMES } from '../../config/classNames'
import type { Engine } from '../../engine'
import type { AtxHeadingState } from '../../state/blockState'
import { Block } from '../base/block'
import { AtxHeadingContent } from '../content/atxHeadingContent'
import { fold, unfold } from '../folding'
import { HeadingCopyLink } from './headingCopyLink'
import { HeadingFoldToggle } from './headingFoldToggle'

/** A heading opened by "#" marks. The blocks up to the next heading of its rank can be folded away. */
export class AtxHeading extends Block<AtxHeadingContent> {
  static readonly blockName = 'atx-heading'

  static create(kivo: Engine, state: AtxHeadingState): AtxHeading {
    const heading = new AtxHeading(kivo, state.meta)
    heading.append(new AtxHeadingContent(kivo, state.text))
    return heading
  }

  private readonly toggle: HeadingFoldToggle

  constructor(
    kivo: Engine,
    readonly meta: AtxHeadingState['meta'],
  ) {
    super(kivo, `h${meta.level}`, 'pk-atx-heading')
    // The callback passes no argument, so each use flips the state that `folded` has at that
    // moment.
    this.toggle = new HeadingFoldToggle(kivo, () => this.toggleFold())
    this.appendAttachment(new HeadingCopyLink(kivo), this.toggle)
  }

  get folded(): boolean {
    return this.domNode.classList.contains(CLASS_NAMES.PK_FOLDED)
  }

  /**
   * The fold is not part of the record. A heading without its content child gives an empty text.
   */
  override getState(): AtxHeadingState {
    return { name: 'atx-heading', meta: this.meta, text: this.firstChild?.text ?? '' }
  }

  /** Hides or shows the blocks of the section. */
  toggleFold(folded = !this.folded): void {
    // Asking for the state it already has does nothing: `toggleFold(true)` on a folded heading
    // does not fold twice.
    if (folded === this.folded) return
    if (folded) fold([{ heading: this }])
    else unfold([this])
  }

  /** Marks the heading itself. */
  showFolded(folded: boolean): void {
    this.domNode.classList.toggle(CLASS_NAMES.PK_FOLDED, folded)
    this.toggle.show(folded)
  }
}
