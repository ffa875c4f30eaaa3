/*
 * Holds the one-line language field of a code block and passes what is typed there to the owning
 * block. Input is read back from the DOM and assigned to the owner's `lang`, while Enter and Tab
 * put the caret at the start of the code. When the field loses focus, text still being composed is
 * taken over first, and then the whole code block may be replaced by the block that its language
 * draws.
 */
import type { TextOp } from 'ot-text-unicode'
import type { BlockCursor, Engine, Path, SearchHighlight } from '../../engine'
import { keepSelection } from '../../inline/keepSelection'
import { getTextContent } from '../../inline/pagePosition'
import { drawnByFence } from '../../state/diagramState'
import { hasStackedMarks } from '../../utils/stackedMarks'
import { createBlock } from '../base/blockTypes'
import { Content } from '../base/content'
import { codeLineElement } from '../commonMark/code/codeLineElement'
import type { CodeBlock } from '../commonMark/codeBlock/codeBlock'

/** The info string of a code block, edited above the code. */
export class LangInputContent extends Content {
  constructor(
    kivo: Engine,
    text: string,
    private readonly owner: CodeBlock,
  ) {
    super(kivo, text, 'language-input', 'pk-language-input')
    this.domNode.spellcheck = false
    this.domNode.setAttribute('hint', kivo.i18n.t('Input Language Identifier...'))
  }

  override get path(): Path {
    return [...(this.parent?.path ?? []), 'meta', 'lang']
  }

  /**
   * The owner is made fenced before the edit is recorded, so that step comes first in every edit
   * recorded here.
   */
  protected override record(edit: TextOp): void {
    this.owner.makeFenced()
    super.record(edit)
  }

  /**
   * The field holds a single line, so "a\nb" becomes "a b"; the length stays the same and offsets
   * remain valid.
   */
  override fitText(text: string): string {
    return text.replaceAll('\n', ' ')
  }

  override getAnchor(): CodeBlock {
    return this.owner
  }

  /** Sets the language as if it had been typed. */
  updateLanguage(lang: string): void {
    // Taken before the language changes and put back by anchor and focus, so a backward selection
    // keeps its direction.
    const cursor = this.getCursor()
    this.owner.lang = lang
    if (cursor) this.setCursor(cursor.anchor.offset, cursor.focus.offset, true)
    this.kivo.eventCenter.emit('content-change', { block: this })
  }

  override inputHandler(event: InputEvent | CompositionEvent): void {
    // Half-composed text does not reach the owner from here; `blurHandler` takes it over if focus
    // leaves first.
    if (this.isComposed) return
    this.kivo.editor.history.markInputBoundary(
      'inputType' in event ? event.inputType : 'insertText',
      event.data,
    )
    this.updateLanguage(getTextContent(this.domNode))
  }

  override blurHandler(): void {
    super.blurHandler()
    if (this.isComposed) {
      // A click elsewhere accepts what is being composed.
      this.forgetComposition()
      this.owner.lang = getTextContent(this.domNode)
    }
    // The event that moves the caret away is not over yet.
    queueMicrotask(() => this.becomeDrawn())
  }

  protected override enterHandler(event: KeyboardEvent): void {
    this.moveToCode(event)
  }

  protected override tabHandler(event: KeyboardEvent): void {
    this.moveToCode(event)
  }

  protected override backspaceHandler(event: KeyboardEvent): void {
    const cursor = this.getCursor()
    // Anywhere but at offset 0, or with a selection, the browser deletes as usual.
    if (!cursor?.isCollapsed || cursor.start.offset > 0) return
    event.preventDefault()
    const previous = this.previousContentInContext()
    previous?.setCursor(previous.text.length, previous.text.length, true)
  }

  protected override render(
    _cursor?: BlockCursor | null,
    highlights: readonly SearchHighlight[] = this.kivo.editor.searchModule.renderedHighlights(this),
  ): void {
    const { text, domNode } = this
    domNode.classList.toggle('pk-stacked-marks', hasStackedMarks(text))
    const line = codeLineElement(text, [{ length: text.length, classes: '' }], 0, highlights)
    // Replacing the child nodes would drop a selection inside them, hence the wrapper.
    keepSelection(domNode, () => domNode.replaceChildren(...line.childNodes))
  }

  private moveToCode(event: KeyboardEvent): void {
    event.preventDefault()
    this.owner.content?.setCursor(0, 0, true)
  }

  /** Code in the language of a diagram or a formula is what it draws. */
  private becomeDrawn(): void {
    const { kivo, owner } = this
    const code = owner.content
    const state = drawnByFence(owner.lang, code?.text ?? '', kivo.options)
    // This runs in a microtask after the blur, when the owner may already be out of the document.
    if (!state || !owner.outMostBlock || !kivo.canMutate) return
    // Must be read before the replacement, while the old code content can still be the active one.
    const isInCode = kivo.editor.activeContentBlock === code
    kivo.transact(() => {
      const drawn = owner.replaceWith(createBlock(kivo, state))
      if (isInCode) drawn.content?.setCursor(0, 0, true)
    })
  }
}
