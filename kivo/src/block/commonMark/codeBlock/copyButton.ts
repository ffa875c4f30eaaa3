/*
 * Puts a button beside a block of code that copies the text it was last given. The owner passes
 * each new text to follow, which also hides the button while there is none. A click hands the text
 * to the host's clipboardWriteText option if that is set, and otherwise to the editor's own
 * clipboard.
 */
import type { Engine, Path } from '../../../engine'
import { TreeNode } from '../../base/treeNode'
import { showCopyFeedback } from '../../copyFeedback'
import { followFocus } from '../../unseenButton'

const ICON = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 20" fill="none" stroke="#888c93" stroke-width="1.4" ' +
    'stroke-linejoin="round"><rect x="7" y="7" width="10" height="10" rx="1.6"/>' +
    '<path d="M13 7V4.6A1.6 1.6 0 0 0 11.4 3H4.6A1.6 1.6 0 0 0 3 4.6v6.8A1.6 1.6 0 0 0 4.6 13H7"/></svg>',
)}`

/** Copies the code that it stands beside. */
export class CopyButton extends TreeNode {
  static readonly blockName = 'code-copy'

  private text = ''

  constructor(kivo: Engine) {
    super(kivo, 'button', 'pk-code-copy')
    const { domNode } = this
    domNode.setAttribute('type', 'button')
    domNode.contentEditable = 'false'
    domNode.title = domNode.ariaLabel = this.label
    const icon = document.createElement('img')
    icon.alt = ''
    icon.src = ICON
    domNode.append(icon)
    followFocus(domNode)
    // The caret stays where it is.
    domNode.addEventListener('mousedown', (event) => event.preventDefault())
    domNode.addEventListener('click', (event) => {
      event.preventDefault()
      event.stopPropagation()
      void this.copy()
    })
  }

  /**
   * The button has no place of its own in the document, so it answers with its parent's, or with
   * an empty path while it is detached.
   */
  override get path(): Path {
    return this.parent?.path ?? []
  }

  private get label(): string {
    return this.kivo.i18n.t('Copy content')
  }

  /** Takes over the code; without any there is nothing to copy. */
  follow(text: string): void {
    this.text = text
    this.domNode.hidden = text === ''
  }

  private async copy(): Promise<void> {
    const { kivo, text, domNode } = this
    const { clipboardWriteText } = kivo.options
    if (!clipboardWriteText) {
      kivo.editor.clipboard.copy('copyCodeContent', text)
      return
    }
    // A rejected promise counts as a failure, and so does any result but true, such as undefined.
    // Only this branch shows feedback here.
    const result = await clipboardWriteText(text).catch(() => false)
    showCopyFeedback(domNode, result === true, this.label, kivo.i18n)
  }
}
