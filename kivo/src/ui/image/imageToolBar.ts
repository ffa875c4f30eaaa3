/*
 * Shows buttons above the selected image for editing, aligning and removing it. A selection change
 * renders them anew from the image's token, or hides the bar when no image is selected or the
 * editor is read-only. Aligning and removing go through `change`, which writes in a transaction;
 * editing is handed to another tool by an event.
 */
import type { Format } from '../../block/content/formattedText'
import type { InterfaceText } from '../../config/locale'
import type { Kivo } from '../../kivo'
import { referenceTo } from '../../selection/cursorCoords'
import { deleteImage } from '../../selection/imageSelection'
import type { ImageSelectionContext } from '../../selection/resolved'
import { BaseFloat, type FloatToolOptions } from '../base/baseFloat'
import { type ToolButton, toolButton, toolbar } from '../base/controls'
import { holdsSource } from '../base/placedSource'

/**
 * The first word is the value of data-align, the type of the button and the end of its icon's
 * name, as in "image_center".
 */
const ALIGNMENTS = [
  ['inline', 'Inline Image'],
  ['left', 'Align Left'],
  ['center', 'Align Center'],
  ['right', 'Align Right'],
] as const

/** Above a selected image: edit it, align it, remove it. */
export class ImageToolBar extends BaseFloat {
  static readonly pluginName = 'imageToolbar'

  protected override readonly staysInDocument = true

  constructor(kivo: Kivo, options: FloatToolOptions = {}) {
    // The options come last, so a caller may choose another placement.
    super(kivo, 'pk-image-toolbar', { placement: 'top', ...options })
    this.floatBox.classList.add('pk-image-toolbar-container')
    kivo.on('selection-change', ({ selection }) => {
      const image = selection?.kind === 'image' && !kivo.isReadOnly ? selection.context : null
      if (!image?.domNode) return this.hide()
      this.render(image, image.domNode)
      this.show(image.domNode, image.block)
    })
    // A press on a resize handle hides the toolbar, as the picture is about to change its size
    // beneath it.
    kivo.eventCenter.attachDOMEvent(document, 'mousedown', ({ target }: MouseEvent) => {
      if (target instanceof Element && target.closest('.pk-transformer')) this.hide()
    })
  }

  private render(image: ImageSelectionContext, picture: HTMLElement): void {
    const { imageInfo } = image
    // An image whose data-align is absent or empty counts as inline, so one alignment button is
    // active for it too.
    const attributes: Readonly<Record<string, string>> = imageInfo.token.attrs
    const buttons: (ToolButton & { readonly label: InterfaceText })[] = [
      { type: 'edit', icon: 'edit', label: 'Edit Image', run: () => this.edit(image, picture) },
      ...ALIGNMENTS.map(([type, label]) => ({
        type,
        icon: `image_${type}` as const,
        label,
        isActive: type === (attributes['data-align'] || 'inline'),
        run: () => this.change(image, (block) => block.updateImage(imageInfo, 'data-align', type)),
      })),
      {
        type: 'delete',
        icon: 'delete',
        label: 'Remove Image',
        run: () => this.change(image, (block) => deleteImage(block, imageInfo)),
      },
    ]
    const elements = buttons.map((button) => {
      const made = toolButton({ ...button, label: this.t(button.label) })
      // The tip holds the untranslated label, unlike the label given to toolButton.
      made.dataset.tip = button.label
      return made
    })
    this.container.replaceChildren(toolbar(this.t('Image'), elements))
  }

  /**
   * The buttons keep the image they were rendered for. If the block no longer holds its token,
   * nothing is written, but the bar hides all the same.
   */
  private change({ block, imageInfo }: ImageSelectionContext, change: (block: Format) => void): void {
    if (holdsSource(block, imageInfo.token)) this.kivo.transact(() => change(block))
    this.hide()
  }

  /** The edit tool hangs from the picture's upper edge. */
  private edit({ block, imageInfo }: ImageSelectionContext, picture: HTMLElement): void {
    // A picture at (10, 20) that is 200 wide gives a rectangle at the same place, 200 wide and 0
    // high.
    const { x, y, width } = picture.getBoundingClientRect()
    const reference = referenceTo(new DOMRect(x, y, width, 0))
    // This comes before the event, or the edit tool that the event opens would be hidden along
    // with the others.
    this.kivo.hideAllFloatTools()
    this.kivo.eventCenter.emit('kivo-image-selector', { block, reference, imageInfo })
  }
}
