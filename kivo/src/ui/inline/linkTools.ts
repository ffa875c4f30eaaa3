import type { InterfaceText } from '../../config/locale'
import type { BlockNode } from '../../engine'
import type { LinkInfo } from '../../inline/linkInfo'
import { getTextContent } from '../../inline/pagePosition'
import type { Kivo } from '../../kivo'
import { isModifierClick } from '../../utils/events'
import { BaseFloat, type FloatToolOptions } from '../base/baseFloat'
import { type ToolButton, toolButton, toolbar } from '../base/controls'
import { holdsSource } from '../base/placedSource'
import { HOVER_INTERVAL } from '../base/pointer'

interface LinkToolsOptions extends FloatToolOptions {
  /** Follows a link. */
  jumpClick?(link: LinkInfo): void
}

/** Milliseconds in which the pointer can get from the link to the buttons. */
const HIDE_DELAY = 500

/** Below a link that the pointer rests on: take the link away from its text, or follow it. */
export class LinkTools extends BaseFloat {
  static readonly pluginName = 'linkTools'

  /** Until the tools show or hide. */
  private timer: number | undefined

  constructor(
    kivo: Kivo,
    private readonly host: LinkToolsOptions = {},
  ) {
    super(kivo, 'pk-link-tools', { placement: 'bottom', offsetOptions: { mainAxis: 5 }, ...host })
    this.floatBox.classList.add('pk-link-tools-container')
    kivo.on('kivo-link-tools', (request) => {
      clearTimeout(this.timer)
      const { reference } = request
      if (!reference) {
        if (this.status) this.timer = window.setTimeout(() => this.hide(), HIDE_DELAY)
        return
      }
      // A pointer that only passes on its way to the next line would click the tools that cover it.
      this.timer = window.setTimeout(() => {
        // The link's text as it is written: the element also holds what is drawn for it, such as a formula.
        this.render(request.block, { ...request.linkInfo, text: getTextContent(reference) })
        this.show(reference, request.block)
      }, HOVER_INTERVAL)
    })
    this.container.addEventListener('mouseover', () => clearTimeout(this.timer))
    this.container.addEventListener('mouseleave', () => this.hide())
    // A click with Ctrl is meant for a link that the tools cover.
    for (const name of ['mousemove', 'mousedown'] as const)
      this.container.addEventListener(name, (event) => {
        if (isModifierClick(event)) this.hide()
      })
  }

  override hide(): void {
    clearTimeout(this.timer)
    super.hide()
  }

  private render(block: BlockNode | null, link: LinkInfo): void {
    const button = (
      type: 'unlink' | 'jump',
      label: InterfaceText,
      action: ToolButton['run'],
    ): HTMLElement => {
      const run = (): void => {
        action()
        this.hide()
      }
      return toolButton({ type, icon: type, label: this.t(label), tooltip: '', run })
    }
    const unlink = button('unlink', 'Remove link', () => {
      if (holdsSource(block, link)) this.kivo.transact(() => block.unlink(link))
    })
    const jump = link.href ? [button('jump', 'Open link', () => this.host.jumpClick?.(link))] : []
    this.container.replaceChildren(toolbar(this.t('Link'), [unlink, ...jump]))
  }
}
