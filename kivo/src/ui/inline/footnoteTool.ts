import type { Block } from '../../block/base/block'
import { createBlock } from '../../block/base/blockTypes'
import { element } from '../../inline/renderer/element'
import type { Kivo } from '../../kivo'
import { emptyStates } from '../../state/blockState'
import { shortScroll } from '../../utils/dom'
import { BaseFloat, type FloatToolOptions } from '../base/baseFloat'
import { group, textButton } from '../base/controls'
import { closeWithBlock } from '../base/servedBlock'

const PREVIEW_MAX_LENGTH = 100

/** Below a footnote's reference that was clicked: how its definition begins and the way there, or an offer to write it. */
export class FootnoteTool extends BaseFloat {
  static readonly pluginName = 'footnoteTool'

  private definition: Block | null = null

  constructor(kivo: Kivo, options: FloatToolOptions = {}) {
    super(kivo, 'pk-footnote-tool', { placement: 'bottom', offsetOptions: { mainAxis: 5 }, ...options })
    this.floatBox.classList.add('pk-footnote-tool-container')
    kivo.on('kivo-footnote-tool', ({ reference, identifier, footnotes, block }) => {
      // The click draws the text anew, and on its way through the page it hides every tool.
      const rect = reference.getBoundingClientRect()
      setTimeout(() => {
        this.definition = footnotes.get(identifier) ?? null
        this.render(identifier, this.definition)
        this.show({ getBoundingClientRect: () => rect }, block)
      })
    })
    closeWithBlock(
      kivo,
      () => this.definition,
      () => this.hide(),
    )
  }

  private render(identifier: string, definition: Block | null): void {
    const text = definition
      ? previewOf(definition) || 'Input the footnote definition...'
      : `Can't find footnote with syntax [^${identifier}]:`
    const action = textButton('btn', definition ? 'Go to' : 'Create', () => {
      this.hide()
      this.goTo(definition ?? this.create(identifier))
    })
    const row = element('div', '', [element('span', 'text', [text]), action])
    this.container.replaceChildren(group('dialog', `[^${identifier}]`, row))
  }

  private create(identifier: string): Block | undefined {
    const { kivo } = this
    return kivo.transact(() => {
      const state = { name: 'footnote', meta: { identifier }, children: [emptyStates.paragraph] } as const
      const made = kivo.editor.scrollPage?.insertBefore(createBlock(kivo, state))
      made?.firstContentInDescendant()?.setCursor(0, 0, true)
      return made
    })
  }

  private goTo(definition: Block | undefined): void {
    if (!definition?.outMostBlock) return
    const { domNode } = definition
    definition.firstContentInDescendant()?.setCursor(0, 0, true)
    // On a long way the blocks that pass get their real heights, and a smooth scroll would end beside its aim.
    const isNear = Math.abs(domNode.getBoundingClientRect().top) < 2 * window.innerHeight
    domNode.scrollIntoView({ block: 'center', behavior: isNear ? shortScroll() : 'instant' })
  }
}

function previewOf(definition: Block): string {
  const texts = [...definition.descendants()].map((node) => (node.isContent() ? node.text : ''))
  return texts.join('').slice(0, PREVIEW_MAX_LENGTH)
}
