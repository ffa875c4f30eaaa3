/*
 * Offers block kinds while a paragraph's text is a trigger followed by a query, and turns the
 * paragraph into the chosen kind. A content change leads to followTyping, which reads the query,
 * filters and searches the menu sections, shows the float and renders the list. Choosing an item
 * and pressing a keyboard chord both end in complete, so the two ways share one transaction. The
 * fields sections and query hold the last result, and a later render, such as after a change of
 * shortcut hints, draws from them without searching again.
 */
import Fuse from 'fuse.js'
import type { Content } from '../../block/base/content'
import { ParagraphContent } from '../../block/content/paragraphContent'
import { canInsertLabel } from '../../block/transforms/labelState'
import { replaceBlockByLabel } from '../../block/transforms/turnInto'
import { LONGEST_QUERY } from '../../config/constants'
import { element } from '../../inline/renderer/element'
import type { Kivo } from '../../kivo'
import { showCaret } from '../../selection/showCaret'
import { getShortcutHint, type ShortcutOptions } from '../base/baseFloat'
import { CompletionList, typedItem } from '../base/baseScrollFloat'
import { group, lines, shortcutHint } from '../base/controls'
import {
  chordHint,
  getLabelFromEvent,
  MENU_CONFIG,
  type MenuItem,
  type MenuSection,
  renderMenuIcon,
  tagOf,
} from './menuConfig'

/**
 * The whole text must be the trigger and its query, with no blank: "/head" gives "head", "/" gives
 * an empty query, and "/a b" gives no match, which closes the menu.
 */
const TRIGGER = /^[/、](\S*)$/
const KEYBOARD_NAVIGATION = 'pk-keyboard-navigation'

/** The kinds of block that a paragraph can become, behind a "/" at its start. What is typed after it narrows them. */
export class ParagraphQuickInsertMenu extends CompletionList<MenuItem> {
  static readonly pluginName = 'quickInsert'

  private sections: readonly MenuSection[] = []
  private query = ''
  /** The text that holds the trigger alone. */
  private hinted: Content | null = null

  constructor(
    kivo: Kivo,
    private readonly host: ShortcutOptions = {},
  ) {
    super(kivo, 'pk-quick-insert', host)
    kivo.on('content-change', ({ block }) => {
      if (block instanceof ParagraphContent) this.followTyping(block)
    })
    // An undo or a paste changes the text without any typing.
    kivo.on('json-change', () => {
      // A text of any length but one can no longer be the bare trigger, so the placeholder must
      // go.
      if (this.hinted && this.hinted.text.length !== 1) this.showHintIn(null)
    })
    kivo.on('shortcut-hints-change', () => {
      if (!this.status) return
      // Rendering builds new elements, so the active item and the scroll position are read first
      // and put back afterwards; otherwise the list would jump while it is open.
      const { activeItem } = this
      const { scrollTop } = this.scrollElement
      this.render()
      this.activate(activeItem)
      this.scrollElement.scrollTop = scrollTop
    })
    if (host.keyboardShortcuts !== false)
      kivo.eventCenter.attachDOMEvent(kivo.domNode, 'keydown', (event: KeyboardEvent) =>
        this.pressChord(event),
      )
    this.container.addEventListener('mousemove', () => this.container.classList.remove(KEYBOARD_NAVIGATION))
  }

  protected override pressInText(event: KeyboardEvent): void {
    // While this class is set, a pointer that merely rests on the list does not count as a press
    // in followTyping. The next mouse movement takes it off again.
    this.container.classList.add(KEYBOARD_NAVIGATION)
    super.pressInText(event)
  }

  override hide(): void {
    if (this.status) this.container.classList.remove(KEYBOARD_NAVIGATION)
    super.hide()
  }

  /**
   * Needs no more than a label, so pressChord can call it without a menu item. The active content
   * is read after the transaction because the paragraph has been replaced by then.
   */
  protected override complete(content: Content, { label }: Pick<MenuItem, 'label'>): void {
    const { kivo } = this
    if (!(content instanceof ParagraphContent)) return
    kivo.transact(() => replaceBlockByLabel({ kivo, block: content.block, label }))
    if (kivo.editor.activeContentBlock) showCaret(kivo.editor.activeContentBlock)
  }

  private followTyping(content: ParagraphContent): void {
    // A content that has no outermost block gets no query, just like a text that does not match,
    // and so closes the menu.
    const query = content.outMostBlock ? TRIGGER.exec(content.text)?.[1] : undefined
    // An empty query means the bare trigger, and undefined means none. The two must stay apart:
    // the first shows the placeholder and all offered items, the second hides the menu.
    this.showHintIn(query === '' ? content : null)
    if (query === undefined || query.length > LONGEST_QUERY) {
      this.hide()
      return
    }
    this.query = query
    const offered = MENU_CONFIG.map(({ name, children }) => ({
      name,
      children: children.filter(({ label }) => isOffered(label, content)),
    }))
    // Sections left without items are dropped, so an empty list of sections is what makes render
    // write "No result".
    this.sections = (query ? this.search(offered, query) : offered).filter(
      ({ children }) => children.length > 0,
    )
    // A press on the list first ends a composition, and is meant for the items that are shown.
    const isPressed = this.status && this.container.matches(`:hover:not(.${KEYBOARD_NAVIGATION})`)
    this.showFor(content)
    if (!isPressed) this.render()
  }

  /**
   * At most one content carries the placeholder: the previous one loses it before the new one is
   * remembered.
   */
  private showHintIn(content: Content | null): void {
    this.hinted?.domNode.removeAttribute('placeholder')
    this.hinted = content
    content?.domNode.setAttribute('placeholder', this.t('Search keyword...'))
  }

  /** The section with the best match comes first. English titles find their items in every language. */
  private search(sections: readonly MenuSection[], query: string): MenuSection[] {
    const keys = [
      'title',
      { name: 'shownTitle', getFn: ({ title }: MenuItem) => this.t(title) },
      { name: 'shownSubTitle', getFn: ({ subTitle }: MenuItem) => this.kivo.i18n.find(subTitle) },
      { name: 'names', getFn: (item: MenuItem) => this.namesOf(item) },
    ]
    return sections
      .map(({ name, children }) => {
        // Fuse scores run from 0 for a perfect match to 1 for none, so ascending order puts the
        // best section first. A section without matches counts as 1 and sorts to the end;
        // followTyping then removes it.
        const matches = new Fuse(children, { keys, includeScore: true, threshold: 0.35 }).search(query)
        return { name, children: matches.map(({ item }) => item), score: matches[0]?.score ?? 1 }
      })
      .sort((a, b) => a.score - b.score)
  }

  /** A title can be typed from any of its words on, without blanks and accents; syntax as its sample begins. */
  private readonly namesOf = ({ title, subTitle, label }: MenuItem): string[] => [
    ...[title, this.t(title), label, tagOf(label)].flatMap(typedForms),
    subTitle,
  ]

  private render(): void {
    const items = this.sections.flatMap(({ children }) => children)
    // The query is reduced in the same way as the names it is compared with. One without letters
    // or digits, such as "$$", has no reduced form and is used as typed.
    const [typed = this.query] = typedForms(this.query)
    this.renderList(this.t('Type / to insert...'), typedItem(typed, items, this.namesOf), () =>
      this.sections.length > 0
        ? this.sections.map((section) => this.renderSection(section))
        : [element('div', 'no-result', [this.t('No result')])],
    )
  }

  private renderSection({ name, children }: MenuSection): HTMLElement {
    // Capitals depend on the language: in Turkish "i" becomes "İ", which plain upper-casing would
    // miss.
    const title = element('div', 'title', [this.t(name).toLocaleUpperCase(this.kivo.i18n.lang)])
    const items = children.map((item) => this.renderItem(item))
    return group('group', this.t(name), element('section', '', [title, ...items]))
  }

  private renderItem(item: MenuItem): HTMLElement {
    const title = this.t(item.title)
    const description = element('div', 'description', [element('div', 'big-title', [title])])
    description.title = lines(title, this.kivo.i18n.find(item.subTitle))
    const made = this.itemElement(item, [
      element('div', 'icon-container', [renderMenuIcon(item.label)]),
      description,
      ...shortcutHint(getShortcutHint(this.host, item.label, chordHint(item))),
    ])
    made.dataset.label = item.label
    made.addEventListener('mousemove', () => this.activate(item))
    return made
  }

  private pressChord(event: KeyboardEvent): void {
    const label = getLabelFromEvent(event)
    const selection = label && !this.kivo.isReadOnly ? this.kivo.editor.selection.getTextSelection() : null
    const content = selection?.isSelectionInSameBlock ? selection.anchor.block : null
    // A chord acts on an empty paragraph in an editable document. In every other case the method
    // returns before preventDefault, so the key keeps its usual effect.
    if (!label || !(content instanceof ParagraphContent) || content.text !== '') return
    event.preventDefault()
    this.complete(content, { label })
  }
}

/** The letters and digits of a text, from each of its words on. */
function typedForms(text: string): string[] {
  // NFD splits an accented letter into letter and mark, and the marks are then removed:
  // "Überschrift" becomes "uberschrift".
  const plain = text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()
  const words = plain.split(/[^\p{L}\p{N}]+/u).filter(Boolean)
  return words.map((_, index) => words.slice(index).join(''))
}

function isOffered(label: string, { block, kivo }: ParagraphContent): boolean {
  // Front matter can stand only at the very start of the document, so the paragraph must be an
  // outermost block and the first child.
  if (label === 'frontmatter') return kivo.options.frontMatter && block.isOutMostBlock && block.isFirstChild()
  return canInsertLabel(label, kivo) && (block.isOutMostBlock || !label.startsWith('github-alert '))
}
