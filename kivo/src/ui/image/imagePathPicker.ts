import { element } from '../../inline/renderer/element'
import type { Kivo } from '../../kivo'
import type { FloatToolOptions } from '../base/baseFloat'
import { BaseScrollFloat, typedItem } from '../base/baseScrollFloat'
import { iconWrapper } from '../base/controls'
import { type IconName, renderIcon } from '../base/icons'

/** A way in which a path can go on. */
export interface PathSuggestion {
  /** What takes the place of the path's last segment; the name of a folder ends with "/". */
  readonly text: string
  /** "icon-folder" and "icon-image" are drawn by the engine, any other by the host's style sheet. */
  readonly iconClass?: string
}

export interface PathSuggestions {
  /** The field into which the path is typed. */
  readonly reference: HTMLInputElement | null
  readonly list: readonly PathSuggestion[]
  cb(chosen: PathSuggestion): void
}

const ICONS: Readonly<Record<string, IconName>> = { 'icon-folder': 'folder', 'icon-image': 'format_image' }

/** The folders and images that a path being typed into the image edit tool may lead to. */
export class ImagePathPicker extends BaseScrollFloat<PathSuggestion> {
  static readonly pluginName = 'imagePathPicker'

  private offer: PathSuggestions | null = null

  constructor(kivo: Kivo, options: FloatToolOptions = {}) {
    super(kivo, 'pk-list-picker', { offsetOptions: { mainAxis: 0 }, ...options })
    this.floatBox.classList.add('pk-image-picker-wrapper')
    kivo.on('kivo-image-picker', (offer) => {
      const { reference, list } = offer
      if (!reference || list.length === 0) return this.hide()
      const isThere = this.status && reference === this.offer?.reference
      this.offer = offer
      this.container.style.width = `${reference.offsetWidth}px`
      if (!isThere) this.show(reference)
      this.renderList(this.t('Image link or local path'), this.typedPath, () =>
        list.map((item, index) => this.renderItem(item, index)),
      )
    })
  }

  /** The field has changed, and the list for its new text is still to come. */
  followTyping(): void {
    this.activate(this.typedPath)
  }

  /** Null also for a path that is complete: Enter is the field's then. */
  private get typedPath(): PathSuggestion | null {
    const { reference, list = [] } = this.offer ?? {}
    const [typed = ''] = /[^/\\]*$/.exec(reference?.value ?? '') ?? []
    const item = typedItem(typed.toLowerCase(), list, ({ text }) => [text.toLowerCase()])
    return item?.text === typed ? null : item
  }

  protected override get field(): Element | null {
    return this.offer?.reference ?? null
  }

  protected override choose(item: PathSuggestion): void {
    this.offer?.cb(item)
  }

  private renderItem(item: PathSuggestion, index: number): HTMLElement {
    const { text, iconClass } = item
    const icon = iconClass && ICONS[iconClass]
    const icons = iconClass ? [iconWrapper(element('span', iconClass, icon ? [renderIcon(icon)] : []))] : []
    const made = this.itemElement(item, [...icons, element('div', 'text', [text])])
    made.dataset.index = String(index)
    return made
  }
}
