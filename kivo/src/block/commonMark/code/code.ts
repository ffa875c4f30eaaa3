import type { Engine, Path } from '../../../engine'
import { Parent } from '../../base/parent'
import { CodeBlockContent, type SourceOwner } from '../../content/codeBlockContent'

/** The element around a source text. It is a piece of its block and has no record of its own. */
export class Code extends Parent<CodeBlockContent> {
  static readonly blockName = 'code'

  constructor(kivo: Engine, text: string, owner: SourceOwner) {
    super(kivo, 'code', 'pk-code')
    this.domNode.spellcheck = false
    // Long lines scroll sideways. Code that scrolls to the caret would otherwise take this for the vertical scroller.
    this.domNode.style.overflowY = 'hidden'
    this.append(new CodeBlockContent(kivo, text, owner))
  }

  override get path(): Path {
    return this.parent?.path ?? []
  }
}
