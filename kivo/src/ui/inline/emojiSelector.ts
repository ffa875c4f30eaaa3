/*
 * Offers emoji for the name being typed and puts the chosen one into its block. An event brings
 * the text, its place and the block; `offer` searches and renders the matches by category. The
 * search module is loaded at the first request, so an answer can come late, and the request
 * counter decides whether it is still wanted.
 */
import type { ReferenceElement } from '@floating-ui/dom'
import type { Format } from '../../block/content/formattedText'
import { element } from '../../inline/renderer/element'
import type { Kivo } from '../../kivo'
import { pinnedTo } from '../base/baseFloat'
import { BaseScrollFloat, typedItem } from '../base/baseScrollFloat'
import { group } from '../base/controls'
import type { Emoji, EmojiRecord } from './emojiSearch'

/** The emoji that the name being typed between two colons may mean. */
export class EmojiSelector extends BaseScrollFloat<EmojiRecord> {
  static readonly pluginName = 'emojiPicker'

  private emoji: Emoji | null = null
  private block: Format | null = null
  /** Counts the requests and the hidings: what was asked for while the emoji were loading may be out of date. */
  private request = 0

  constructor(kivo: Kivo) {
    super(kivo, 'pk-emoji-picker', { placement: 'bottom', offsetOptions: { mainAxis: 12 } })
    kivo.on('kivo-emoji-picker', ({ emojiText, reference, block }) => {
      // Text that is only spaces passes by both branches and leaves the float as it is.
      if (!emojiText || !reference || !block) this.hide()
      else if (emojiText.trim()) void this.offer(emojiText.trim(), pinnedTo(block.domNode, reference), block)
    })
    kivo.on('selection-change', ({ selection }) => {
      // The float belongs to one block, so a selection that starts in another one, or is not in
      // text, closes it.
      if (selection?.kind !== 'text' || selection.context.anchorBlock !== this.block) this.hide()
    })
  }

  override hide(): void {
    // Makes a request that is still loading out of date, so it cannot show the float after this.
    this.request++
    super.hide()
  }

  protected override choose({ names: [name] }: EmojiRecord): void {
    const { block } = this
    // The emoji goes in by its first name, and only while the block has an outermost block.
    if (name && block?.outMostBlock) this.kivo.editor.transact(() => block.setEmoji(name), true)
  }

  private async offer(query: string, reference: ReferenceElement, block: Format): Promise<void> {
    const request = ++this.request
    this.block = block
    // Only the first load waits; later calls run straight through. If request 5 arrives while 4 is
    // loading, 4 finds the counter at 5 and stops.
    this.emoji ??= new (await import('./emojiSearch')).Emoji()
    if (request !== this.request) return
    const groups = this.emoji.search(query)
    if (groups.size === 0) return this.hide()
    this.show(reference)
    const found = [...groups.values()].flat()
    // Tags are tried only when no name fits, so a name wins even over a tag in an earlier
    // category.
    const meant = typedItem(query, found, ({ names }) => names) ?? typedItem(query, found, ({ tags }) => tags)
    this.renderList(this.t('Emoji'), meant, () =>
      [...groups].map(([category, records]) => this.renderSection(this.kivo.i18n.find(category), records)),
    )
  }

  private renderSection(title: string, records: readonly EmojiRecord[]): HTMLElement {
    const items = records.map((record) => {
      const item = this.itemElement(record, [element('span', '', [record.emoji])])
      item.dataset.label = record.names[0]
      item.title = record.description
      // Names the item for screen readers by its description instead of the bare character.
      item.ariaLabel = record.description
      return item
    })
    const children = [element('div', 'title', [title]), element('div', 'emoji-wrapper', items)]
    return group('group', title, element('section', '', children))
  }
}
