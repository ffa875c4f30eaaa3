/*
 * Offers languages while a fence line or the language field of a code block is being typed. Each
 * content change takes the first word of the info, searches with it, and either hides the list or
 * renders it anew. A chosen name reaches complete, which sets the language of an existing code
 * block or turns the paragraph into the block its fence line stands for. Both ways go through
 * withLanguage, so whatever follows the first word of the info is kept.
 */
import { createBlock } from '../../block/base/blockTypes'
import type { Content } from '../../block/base/content'
import { LangInputContent } from '../../block/content/langInputContent'
import { ParagraphContent } from '../../block/content/paragraphContent'
import { blockOnEnter } from '../../block/typed/blockOnEnter'
import { putTailBelow } from '../../block/typed/textBelow'
import { element } from '../../inline/renderer/element'
import type { Kivo } from '../../kivo'
import type { BlockState } from '../../state/blockState'
import { diagramTypeOfLang } from '../../state/diagramState'
import { firstWordOfInfo, parseFenceLine } from '../../utils/fence'
import { languageOfInfo } from '../../utils/highlight/languages'
import { searchLanguages } from '../../utils/highlight/searchLanguages'
import type { FloatToolOptions } from '../base/baseFloat'
import { CompletionList, typedItem } from '../base/baseScrollFloat'
import { iconWrapper } from '../base/controls'
import { loadFileIcons } from '../onDemand'

/** The languages that the word being typed behind a fence, or above a code block, may mean. */
export class CodeBlockLanguageSelector extends CompletionList<string> {
  static readonly pluginName = 'codePicker'

  constructor(kivo: Kivo, options: FloatToolOptions = {}) {
    super(kivo, 'pk-list-picker', { offsetOptions: { mainAxis: 0 }, ...options })
    kivo.on('content-change', ({ block }) => {
      const typed = firstWordOfInfo(infoOf(block))
      // Content that has left the document gets no names, which hides the list in the same way as
      // a word without matches.
      const names = block.outMostBlock ? searchLanguages(typed) : []
      if (names.length === 0) return this.hide()
      this.showFor(block)
      const meant = typedItem(typed.toLowerCase(), names, (name) => [name])
      this.renderList(this.t('Input Language Identifier...'), meant, () =>
        names.map((name) => this.renderItem(name)),
      )
    })
  }

  protected override complete(content: Content, name: string): void {
    const { kivo } = this
    kivo.transact(() => {
      if (content instanceof LangInputContent) {
        // The code block exists already, so only its language changes and the caret moves to the
        // start of the code.
        const code = content.getAnchor()
        code.lang = withLanguage(content.text, name)
        code.content?.setCursor(0, 0, true)
      } else if (content instanceof ParagraphContent) {
        // Comes before content.text is read, so the fence line is taken as this call leaves it.
        putTailBelow(content)
        const state = this.stateOfFence(content.text, name)
        // Without a state there is nothing to build: the paragraph stays and the caret is not
        // moved.
        const made = state && content.block.replaceWith(createBlock(kivo, state))
        made?.lastContentInDescendant()?.setCursor(0, 0, true)
      }
    })
  }

  /** What Enter would make of the line if it named that language. A diagram that is named in full stays one. */
  private stateOfFence(line: string, name: string): BlockState | undefined {
    // Splits the line by the length of its info: "```ja" has the info "ja", which leaves "```",
    // and the name "java" makes it "```java". If the typed word already names a diagram type, that
    // type wins over the chosen name.
    const { options } = this.kivo
    const info = parseFenceLine(line)?.info ?? ''
    const fence = line.slice(0, line.length - info.length)
    return blockOnEnter(fence + withLanguage(info, diagramTypeOfLang(firstWordOfInfo(info)) ?? name), options)
      ?.state
  }

  private renderItem(name: string): HTMLElement {
    const item = this.itemElement(name, [element('div', 'language', [name])])
    item.dataset.label = name
    // The item is returned at once and gets its icon when the icons have loaded. A name without a
    // class of its own is looked up again by the language it resolves to; if that fails too, it
    // stays without an icon.
    void loadFileIcons().then(({ getClassByLanguage }) => {
      const classes = getClassByLanguage(name) ?? getClassByLanguage(languageOfInfo(name))
      if (classes) item.append(iconWrapper(element('span', classes)))
    })
    return item
  }
}

/** What stands behind the fence; nothing in a text that is no such line. */
const infoOf = (content: Content): string =>
  content instanceof LangInputContent ? content.text : (parseFenceLine(content.text)?.info ?? '')

/**
 * Changes the first word only: "js {1}" with "ts" becomes "ts {1}", and an info without a word
 * stays as it is. The name comes from a function because a replacement string would give "$" a
 * special meaning.
 */
const withLanguage = (info: string, name: string): string => info.replace(/\S+/, () => name)
