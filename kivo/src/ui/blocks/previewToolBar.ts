/*
 * Shows a small toolbar with edit and delete buttons, and a view button for drawn diagrams, inside
 * the upper right corner of a previewed block. Paced pointer movements reach followPointer, which
 * finds the block, renders its buttons, measures them, and then places and shows the float. The
 * order matters because the offset is computed from the width of the buttons just rendered.
 */
import { createBlock } from '../../block/base/blockTypes'
import { PreviewedBlock } from '../../block/commonMark/code/previewedBlock'
import { DiagramBlock } from '../../block/extra/diagram/diagramBlock'
import type { InterfaceText } from '../../config/locale'
import type { BlockNode } from '../../engine'
import type { Kivo } from '../../kivo'
import { emptyStates } from '../../state/blockState'
import { BaseFloat } from '../base/baseFloat'
import { toolButton, toolbar } from '../base/controls'
import { HOVER_INTERVAL, onHover, type PointerPlace, paced } from '../base/pointer'

/** Pixels between the toolbar and the upper and right edges of its block. */
const INSET = 5

/**
 * A type guard, so that place.find returns a PreviewedBlock and not a plain BlockNode.
 */
const isPreviewed = (block: BlockNode): block is PreviewedBlock => block instanceof PreviewedBlock

/** In the corner of the formula, diagram or HTML block that the pointer rests on. */
export class PreviewToolBar extends BaseFloat {
  static readonly pluginName = 'previewTools'

  protected override readonly staysInDocument = true
  private opensAtPointer = false

  constructor(kivo: Kivo) {
    super(kivo, 'pk-preview-tools', { placement: 'right-start' })
    this.floatBox.classList.add('pk-preview-tools-container')
    onHover(
      kivo,
      paced((place) => this.followPointer(place), HOVER_INTERVAL),
    )
  }

  /** Whoever clicks into that corner means the block, and not a button that has just come there. */
  protected override get opensUnderPointer(): boolean {
    return this.opensAtPointer
  }

  private followPointer(place: PointerPlace): void {
    // A pointer on the toolbar itself changes nothing; otherwise moving to a button could hide or
    // rebuild it before the click.
    if (this.isUnder(place)) return
    const block = place.find(isPreviewed)
    // An active block, or an HTML block while HTML is disabled, shows its source, and the toolbar
    // would lie over that text.
    const showsSource = block?.active || (block?.blockName === 'html-block' && this.kivo.options.disableHtml)
    if (!block || showsSource || !this.mayShow) {
      this.hide()
      return
    }
    this.render(block)
    // The placement puts the float to the right of the block, and the negative offset pulls it
    // back inside. With a width of 60 the offset is -65, so for a right edge at 800 the toolbar
    // spans 735 to 795.
    const mainAxis = -(this.container.offsetWidth + INSET)
    this.options = { ...this.options, offsetOptions: { mainAxis, crossAxis: INSET } }
    const { right, top } = block.domNode.getBoundingClientRect()
    // True when the pointer is already where the toolbar will appear. It is set before show, so
    // that the getter above answers for this opening.
    this.opensAtPointer = place.x > right + mainAxis && place.y < top + INSET + this.container.offsetHeight
    this.show(block.domNode, block)
  }

  private render(block: PreviewedBlock): void {
    const { kivo } = this
    const button = (
      type: 'view' | 'edit' | 'delete',
      label: InterfaceText,
      action: () => void,
    ): HTMLElement => {
      const run = (): void => {
        // The block may have left the document while its toolbar was still shown. The action is
        // then skipped, but the toolbar closes all the same.
        if (block.outMostBlock) action()
        this.hide()
      }
      return toolButton({ type, icon: type, label: this.t(label), run })
    }
    const buttons = [
      button('edit', 'Edit block', () => block.content?.setCursor(0, 0, true)),
      button('delete', 'Delete block', () =>
        kivo.transact(() =>
          block.replaceWith(createBlock(kivo, emptyStates.paragraph)).content?.setCursor(0, 0, true),
        ),
      ),
    ]
    const preview = block.attachments[0]?.domNode
    // Viewing is offered once the preview holds a drawn picture; a diagram without an svg or img
    // element gets the other two buttons alone.
    if (block instanceof DiagramBlock && preview?.querySelector('svg, img')) {
      const view = (): void => {
        // The state is read at the click and not when the button is made, so the event carries the
        // current code.
        const { meta, text } = block.getState()
        kivo.eventCenter.emit('preview-diagram', {
          type: meta.type,
          code: text,
          preview,
          label: preview.ariaLabel,
        })
      }
      buttons.unshift(button('view', 'View diagram', view))
    }
    this.container.replaceChildren(toolbar(this.t('Edit block'), buttons))
  }
}
