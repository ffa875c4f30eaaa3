/*
 * Shows whether a heading's section is folded and passes a press on to the callback from the
 * constructor. A press does not change the button's own look; that is left to show. The CSS class
 * holds the state from which the label is worked out.
 */
import { CLASS_NAMES } from '../../config/classNames'
import type { Engine } from '../../engine'
import { hideWhileUnseen } from '../unseenButton'
import { HeadingButton } from './headingButton'

/** Folds and unfolds the section of a heading. */
export class HeadingFoldToggle extends HeadingButton {
  static readonly blockName = 'heading-fold-toggle'

  constructor(
    kivo: Engine,
    private readonly toggle: () => void,
  ) {
    super(kivo, 'span', CLASS_NAMES.PK_FOLD_TOGGLE)
    this.domNode.ariaExpanded = 'true'
  }

  show(folded: boolean): void {
    this.domNode.classList.toggle(CLASS_NAMES.PK_FOLDED, folded)
    this.domNode.ariaExpanded = String(!folded)
    // Has to follow the class change, which initialLabel reads: show(true) gives aria-expanded
    // "false" and the label "Unfold this section".
    this.label = this.initialLabel
    hideWhileUnseen(this.domNode)
  }

  protected get initialLabel(): string {
    const isFolded = this.domNode.classList.contains(CLASS_NAMES.PK_FOLDED)
    return this.kivo.i18n.t(isFolded ? 'Unfold this section' : 'Fold this section')
  }

  protected createIcon(): HTMLElement {
    const chevron = document.createElement('span')
    chevron.className = 'pk-fold-toggle-chevron'
    chevron.ariaHidden = 'true'
    return chevron
  }

  protected activate(): void {
    this.toggle()
  }
}
