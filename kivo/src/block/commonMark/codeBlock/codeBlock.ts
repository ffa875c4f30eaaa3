/*
 * Builds an editable code block from two children, the language input and the code, and keeps its
 * metadata and CSS classes in step with them. The current language lives in the input, and the
 * other metadata in a private field that is replaced as a whole. Showing a source creates the copy
 * button on the first call and hands it the text on each one. A block that turns from indented to
 * fenced changes its own field and records the same change as operations on its path.
 */
import type { Engine } from '../../../engine'
import type { BlockState, CodeBlockMeta, CodeBlockState } from '../../../state/blockState'
import { textChange } from '../../../utils/textChange'
import { Block } from '../../base/block'
import type { TreeNode } from '../../base/treeNode'
import type { CodeBlockContent, SourceOwner } from '../../content/codeBlockContent'
import { LangInputContent } from '../../content/langInputContent'
import { Code } from '../code/code'
import { CopyButton } from './copyButton'

/** Code with the language that it is written in. */
export class CodeBlock extends Block<LangInputContent | Code> implements SourceOwner {
  static readonly blockName = 'code-block'

  static create(kivo: Engine, state: CodeBlockState): CodeBlock {
    return new CodeBlock(kivo, state)
  }

  private readonly languageInput: LangInputContent
  private readonly code: Code
  /** Made when the code is first drawn: a document can hold thousands of code blocks out of sight. */
  private copyButton: CopyButton | null = null

  constructor(
    kivo: Engine,
    { text, meta }: CodeBlockState,
    private properties: CodeBlockMeta = meta,
  ) {
    super(kivo, 'pre', 'pk-code-block')
    this.languageInput = new LangInputContent(kivo, meta.lang, this)
    this.code = new Code(kivo, text, this)
    this.append(this.languageInput, this.code)
    this.domNode.classList.toggle('pk-line-numbers', kivo.options.codeBlockLineNumbers)
    this.showType()
  }

  /**
   * The lang setter edits the input and leaves the stored properties alone, so their lang can be
   * out of date. A fenced block therefore answers with a copy that holds the input's text.
   */
  get meta(): CodeBlockMeta {
    return this.properties.type === 'fenced'
      ? { ...this.properties, lang: this.languageInput.text }
      : this.properties
  }

  override get content(): CodeBlockContent | null {
    return this.code.firstChild
  }

  /** The info string: the language, and whatever stands behind it. */
  get lang(): string {
    return this.languageInput.text
  }

  set lang(lang: string) {
    if (!this.kivo.canMutate) return
    this.languageInput.edit(textChange(this.lang, lang))
    this.languageInput.update()
    this.content?.update()
  }

  showSource(text: string): void {
    if (!this.copyButton) {
      this.copyButton = new CopyButton(this.kivo)
      this.appendAttachment(this.copyButton)
    }
    this.copyButton.follow(text)
  }

  override getState(): CodeBlockState {
    return { name: 'code-block', meta: this.meta, text: this.content?.text ?? '' }
  }

  /**
   * Any other kind of state is refused before something has changed. The properties have to be
   * replaced before showType, which reads them. The code's own text is not taken over here.
   */
  protected override followProperties(state: BlockState): boolean {
    if (state.name !== 'code-block') return false
    this.properties = state.meta
    this.languageInput.replaceText(state.meta.lang)
    this.content?.update()
    this.showType()
    return true
  }

  /**
   * The input is reached by the key 'lang', whatever its position among the children.
   */
  protected override step(key: number | string): TreeNode | null {
    return key === 'lang' ? this.languageInput : super.step(key)
  }

  /** Indented code has no place for a language. */
  makeFenced(): void {
    const { type } = this.properties
    if (type === 'fenced' || !this.kivo.canMutate) return
    // Captured while the block is still as it was. For a block with the path [2], the operations
    // then replace [2, 'meta', 'type'] and insert a backtick at [2, 'meta', 'fenceChar'].
    this.transactions.captureSelection()
    this.properties = { type: 'fenced', lang: '', fenceChar: '`' }
    const path = [...this.path, 'meta']
    this.transactions.replaceOperation([...path, 'type'], type, 'fenced')
    this.transactions.insertValueOperation([...path, 'fenceChar'], '`')
    this.showType()
  }

  private showType(): void {
    const { properties, domNode } = this
    const isFenced = properties.type === 'fenced'
    domNode.classList.toggle('pk-fenced-code', isFenced)
    domNode.classList.toggle('pk-indented-code', !isFenced)
    domNode.classList.toggle('pk-tilde-fence', isFenced && properties.fenceChar === '~')
  }
}
