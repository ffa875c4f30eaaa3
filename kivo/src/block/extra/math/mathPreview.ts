/*
 * Draws LaTeX source into the preview's element: a notice if it is empty, otherwise the formula or
 * the message of the error that stopped it. The typesetter is loaded when first needed, and
 * `update` then starts the drawing again.
 */
import { CLASS_NAMES } from '../../../config/classNames'
import type { Engine } from '../../../engine'
import { element } from '../../../inline/renderer/element'
import { getTypesetter, limitedMacros, loadTypesetter } from '../../../utils/typesetter'
import { Preview } from '../../commonMark/code/preview'

export class MathPreview extends Preview {
  static readonly blockName = 'math-preview'

  constructor(kivo: Engine, source: string) {
    super(kivo, 'pk-math-preview', source)
  }

  protected override render(): void {
    const { domNode, source, kivo } = this
    if (!source) {
      const notice = `< ${kivo.i18n.t('Empty Mathematical Formula')} >`
      domNode.replaceChildren(element('div', CLASS_NAMES.PK_EMPTY, [notice]))
      return
    }
    const katex = getTypesetter()
    if (!katex) {
      void loadTypesetter().then(() => this.update())
      return
    }
    try {
      // KaTeX throws on source it cannot parse unless told otherwise, and the catch below relies
      // on that. `strict: false` lets it accept input that LaTeX itself would not, without a
      // warning.
      katex.render(source, domNode, { displayMode: true, strict: false, macros: limitedMacros() })
    } catch (error) {
      const message = error instanceof Error ? error.message : kivo.i18n.t('Invalid Mathematical Formula')
      domNode.replaceChildren(element('div', CLASS_NAMES.PK_MATH_ERROR, [message]))
    }
  }
}
