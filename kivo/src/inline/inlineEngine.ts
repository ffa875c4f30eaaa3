import type { BlockCursor, Engine, InlineRendering, SearchHighlight, TextBlock } from '../engine'
import { hasEmojiNames } from '../utils/emoji'
import { ImageResources } from './imageResources'
import { joinedTokens, type ReadText } from './joinedTokens'
import { findContentDOM, getTextContent, offsetAt, type PagePosition } from './pagePosition'
import { type BlockProfile, parseInline, profileForBlock } from './parseInline'
import { prepareReadingLinks } from './readingLinks'
import { type ReadingSpan, readingSpans } from './readingSpans'
import { ReferenceDefinitionIndex } from './references'
import type { Drawing } from './renderer/drawing'
import { holdsOnlyDisplayMath } from './renderer/math'
import { TextView } from './textView'
import type { InlineLabels, InlineToken } from './token'
import { typedInTokens } from './typedInTokens'

/** A shorter text is read anew in less than a millisecond. */
const LONG = 20_000
/** A text that ends with so many characters of another one has probably come from there. */
const SAME_END = 1000

/** The tokens of a text, with what they depend on. */
interface ParsedText extends ReadText {
  readonly labels: InlineLabels
  readonly view: number | undefined
}

const nothing = (): ReadText => ({ text: '', tokens: [] })

/** Shows the inline Markdown of texts as what it means, and knows what their references and images stand for. */
export class InlineEngine implements InlineRendering {
  readonly images = new ImageResources(() => this.kivo.editor.scrollPage?.renderAgain())
  labels: InlineLabels = new Map()
  private readonly definitions = new ReferenceDefinitionIndex()
  private readonly parsed = new WeakMap<TextBlock, ParsedText>()
  /** The blocks whose long texts were read last. */
  private longBlocks: readonly WeakRef<TextBlock>[] = []
  private views = new WeakMap<Element, TextView>()
  /** While the user types, the browser edits the drawn texts by itself. */
  private readonly pageEdits = new MutationObserver((edits) => this.noticePageEdits(edits))

  /** What `offsetAt` found last. It holds until something is written on the page. */
  private found: (PagePosition & { readonly element: HTMLElement; readonly place: number }) | null = null

  constructor(private readonly kivo: Engine) {
    this.pageEdits.observe(kivo.domNode, { childList: true, characterData: true, subtree: true })
  }

  /**
   * Draws a text, with the marks of the syntax that the cursor or a search match touches. While an input method composes
   * in it, the text stays as it is.
   */
  patch(
    content: TextBlock,
    cursor?: BlockCursor | null,
    highlights: readonly SearchHighlight[] = this.kivo.editor.searchModule.renderedHighlights(content),
  ): void {
    const { domNode, text, blockName } = content
    if (!domNode || content.isComposed) return
    const { options, isReadOnly, i18n, editor } = this.kivo
    const references = this.collectReferenceDefinitions()
    this.followChange(content)
    const tokens = this.tokensOf(content)

    this.draw(domNode, () =>
      this.viewOf(content, domNode).draw(tokens, {
        text,
        caret: cursor && !isReadOnly ? [cursor.start.offset, cursor.end.offset] : [],
        highlights,
        isReading: isReadOnly,
        softNewlineAsSpace: options.softNewlineAsSpace,
        customCss: options.customCss,
        references,
        selectedImage: editor.selection.selectedImageIn(content),
        isHeading: blockName === 'atxheading.content',
        isDisplayMath: blockName === 'paragraph.content' && holdsOnlyDisplayMath(tokens),
        images: this.images,
        hasEmojiNames: hasEmojiNames(),
        translate: (key) => i18n.t(key),
      }),
    )
  }

  /** Draws what the window shows of a long text after a jump. */
  showWindow({ domNode }: TextBlock): void {
    if (domNode) this.views.get(domNode)?.showWindow()
  }

  /** The text of a block as it stands in the page, with what the browser has written there by itself. */
  shownTextOf({ domNode }: TextBlock): string {
    this.noticePageEdits(this.pageEdits.takeRecords())
    return domNode ? (this.views.get(domNode)?.shownText ?? getTextContent(domNode)) : ''
  }

  /**
   * The offset into the text of a block that a position in its element stands for. A key asks some ten times for that of the
   * caret.
   */
  offsetAt({ domNode }: TextBlock, position: PagePosition): number {
    this.noticePageEdits(this.pageEdits.takeRecords())
    if (!domNode) return 0
    const { node, offset } = position
    const { found } = this
    if (found?.element === domNode && found.node === node && found.offset === offset) return found.place
    const place = this.views.get(domNode)?.offsetAt(position) ?? offsetAt(domNode, position)
    this.found = domNode.isConnected ? { element: domNode, node, offset, place } : null
    return place
  }

  /** The inline Markdown of a text. It is shared, so never write to it, and good until the text changes. */
  tokensOf(content: TextBlock): readonly InlineToken[] {
    const known = this.knownOf(content)
    if (known?.text === content.text) return known.tokens
    const tokens = this.read(content.text, profileForBlock(content.blockName))
    this.remember(content, tokens)
    return tokens
  }

  /** Brings the tokens of a long text in line with what has changed, if that is sure to change nothing else. */
  private followChange(content: TextBlock): void {
    const { text } = content
    const known = this.knownOf(content)
    if (text.length < LONG || known?.text === text) return
    const read = (part: string): InlineToken[] => this.read(part, 'inline')
    const typed = known && typedInTokens(known.tokens, known.text, text, read)
    const source = typed ? undefined : this.sourceOfEnd(content)
    const tail = source && this.knownOf(source)
    const tokens = typed ?? joinedTokens(text, known ?? nothing(), tail ?? nothing(), read)
    if (!tokens) return
    this.remember(content, tokens)
    if (source && tail) this.remember(source, tail.tokens, tail.text.slice(0, tail.tokens.at(-1)?.range.end))
  }

  /** A block that has lost the end of its text to another one: when a text is split, or joined to the one before it. */
  private sourceOfEnd(content: TextBlock): TextBlock | undefined {
    const end = content.text.slice(-SAME_END)
    return this.longBlocks
      .map((block) => block.deref())
      .find((block) => {
        const known = block && this.knownOf(block)
        const isFree = block !== content && (known?.text !== block?.text || !block?.outMostBlock)
        return isFree && known?.text.endsWith(end)
      })
  }

  private read(text: string, profile: BlockProfile): InlineToken[] {
    return parseInline(text, { profile, labels: this.labels, options: this.kivo.options })
  }

  private remember(content: TextBlock, tokens: InlineToken[], text = content.text): void {
    this.parsed.set(content, { text, labels: this.labels, view: this.view, tokens })
    if (text.length < LONG) return
    const others = this.longBlocks.filter((block) => block.deref() !== content)
    this.longBlocks = [new WeakRef(content), ...others].slice(0, 3)
  }

  /** What was read of a block last, if it would still be read in the same way. */
  private knownOf(content: TextBlock): ParsedText | undefined {
    const known = this.parsed.get(content)
    return known?.labels === this.labels && known.view === this.view ? known : undefined
  }

  private get view(): number | undefined {
    return this.kivo.editor.scrollPage?.viewRevision
  }

  drawnTokensOf(content: TextBlock): readonly InlineToken[] {
    return this.drawingOf(content)?.settings.text === content.text ? this.tokensOf(content) : []
  }

  showsMarksOf(content: TextBlock, { range }: InlineToken): boolean {
    return this.drawingOf(content)?.isRevealed(range) ?? true
  }

  /** What a text shows when it is read, as a search finds it there. */
  readingSpansOf(content: TextBlock): readonly ReadingSpan[] {
    return readingSpans(this.tokensOf(content), this.kivo.options)
  }

  /** The document's reference definitions, with the edits that are still to be committed. */
  collectReferenceDefinitions(): InlineLabels {
    this.labels = this.definitions.collect(this.kivo.editor.transactions.candidateState)
    return this.labels
  }

  /** Ends the work for a page that is no longer there. */
  dispose(): void {
    this.pageEdits.disconnect()
    this.images.invalidate()
  }

  /** Loads all images again: their files may have changed, or have moved with the document. */
  invalidateImageCache(): void {
    this.images.invalidate()
    this.views = new WeakMap()
    this.kivo.editor.scrollPage?.renderAgain()
  }

  private drawingOf({ domNode }: TextBlock): Drawing | null {
    return (domNode && this.views.get(domNode)?.drawing) ?? null
  }

  private viewOf(content: TextBlock, element: HTMLElement): TextView {
    let view = this.views.get(element)
    if (!view) {
      view = new TextView(element, content, (draw) => this.draw(element, draw))
      this.views.set(element, view)
    }
    return view
  }

  private draw(element: HTMLElement, draw: () => void): void {
    this.noticePageEdits(this.pageEdits.takeRecords())
    draw()
    if (this.kivo.isReadOnly) prepareReadingLinks(element)
    // What this has changed is known.
    if (this.pageEdits.takeRecords().length > 0) this.found = null
  }

  private noticePageEdits(edits: readonly MutationRecord[]): void {
    if (edits.length > 0) this.found = null
    for (const edit of edits) {
      const content = findContentDOM(edit.target)
      const view = content && this.views.get(content)
      if (view) view.notice(edit)
    }
  }
}
