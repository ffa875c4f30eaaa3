/*
 * Builds the menu anew for the block named by each opening event: the kinds it can become, then
 * the entries that act on it as a whole. Apart from copying, entries run through change, which
 * closes the menu and makes the edit in one transaction. Turning into another kind tries alerts
 * first, then lists, and then replaces the block using its text. Throughout, the caret is kept in
 * its text where that is possible and placed anew where it is not.
 */
import type { Block } from '../../block/base/block'
import { isListBlock, type ListBlock } from '../../block/base/listBlock'
import { isAtxHeading } from '../../block/base/nodeKinds'
import { titleAsText } from '../../block/commonMark/headingLine'
import { SetextHeadingContent } from '../../block/content/setextHeadingContent'
import { convertGithubAlert } from '../../block/gfm/githubAlertConversion'
import { isListName, type ListName } from '../../block/transforms/newList'
import { canTurnInto, replaceBlockByLabel } from '../../block/transforms/turnInto'
import { CopyType } from '../../clipboard/types'
import { convertList, unwrap } from '../../commands/containers'
import { keepingSelection } from '../../commands/keepingSelection'
import { addParagraph, duplicateBlock, removeBlock } from '../../commands/wholeBlocks'
import type { BlockLabel } from '../../config/actions'
import { element } from '../../inline/renderer/element'
import type { Kivo } from '../../kivo'
import { isOsx, isWin } from '../../utils/platform'
import { BaseFloat, getShortcutHint, keepInWindow, type ShortcutOptions } from '../base/baseFloat'
import { ClicksThrough } from '../base/clicksThrough'
import { control, group, iconWrapper, lines, markPressed, menu, shortcutHint } from '../base/controls'
import { renderIcon } from '../base/icons'
import { chordHint, labelOfBlock, MENU_ITEMS, type MenuItem, renderMenuIcon } from './menuConfig'

const COMMAND_KEY = isOsx ? '⌘' : '⌃'

/**
 * Each key is at once the entry's class and the name under which the host may give it another
 * shortcut; hint is passed along as the engine's own key. The run functions receive the block
 * inside a transaction.
 */
const FRONT_MENU = {
  duplicate: {
    text: 'Duplicate',
    icon: 'copy',
    hint: isOsx ? '⇧⌘E' : isWin ? 'Ctrl+Alt+D' : 'Ctrl+Shift+E',
    run: duplicateBlock,
  },
  new: { text: 'New Paragraph', icon: 'paragraph', hint: `⇧${COMMAND_KEY}N`, run: addParagraph },
  delete: { text: 'Delete', icon: 'delete', hint: `⇧${COMMAND_KEY}D`, run: removeBlock },
} as const

/**
 * Each row holds the class of the entry, its text and the type that the clipboard is asked for.
 */
const COPY_AS_MENU = [
  ['copy-as-markdown', 'Markdown', CopyType.COPY_AS_MARKDOWN],
  ['copy-as-html', 'HTML', CopyType.COPY_AS_HTML],
  ['copy-as-rich', 'Rich Text', CopyType.COPY_AS_RICH],
] as const

/** The menu of a top-level block: the kinds that it can become, and what can be done with it as a whole. */
export class ParagraphFrontMenu extends BaseFloat {
  static readonly pluginName = 'frontMenu'

  protected override readonly closesAtKeys = true
  private block: Block | null = null

  constructor(
    kivo: Kivo,
    private readonly host: ShortcutOptions = {},
  ) {
    super(kivo, 'pk-front-menu', { placement: 'bottom', offsetOptions: { mainAxis: 0 }, ...host })
    kivo.on('kivo-front-menu', ({ reference, block }) => {
      // The click that opens the menu still has to pass the page, where it hides every tool.
      setTimeout(() => {
        // Set before the menu is shown, because its entries read this field when they are pressed.
        this.block = block
        this.render(block)
        this.show(reference, block)
      })
    })
    kivo.on('shortcut-hints-change', () => {
      // Redraws only an open menu whose block is still in the document.
      if (this.status && this.block?.outMostBlock) this.render(this.block)
    })
    // The submenu lies inside the container, so moving the pointer into it does not count as
    // leaving.
    this.container.addEventListener('mouseleave', () => this.hide())
  }

  private render(block: Block): void {
    // If the block can become nothing else, as with front matter, the row of kinds and its divider
    // are both left out.
    const kinds = MENU_ITEMS.filter(({ label }) => canTurnInto(block, label))
    const buttons = kinds.map((kind) => this.renderKind(block, kind))
    const entries = [
      ...(buttons.length > 0 ? [element('li', 'turn-into-menu', buttons), element('li', 'divider')] : []),
      ...(block.blockName === 'frontmatter' ? [] : [this.renderEntry('duplicate'), this.renderCopyAs()]),
      this.renderEntry('new'),
      this.renderEntry('delete'),
    ]
    this.container.replaceChildren(menu(this.t('Block menu'), entries))
  }

  private renderKind(block: Block, kind: MenuItem): HTMLElement {
    const { label } = kind
    const title = this.t(kind.title)
    const icon = iconWrapper(renderMenuIcon(label))
    // The tooltip carries what the bare icon cannot: the name, a sample or description, and the
    // key.
    icon.title = lines(title, kind.subTitle, getShortcutHint(this.host, label, chordHint(kind)))
    // "github-alert TIP" becomes the one class "github-alert-TIP". Other labels keep their space
    // and give two classes, such as "atx-heading" and "2".
    const classes = label.replace('github-alert ', 'github-alert-')
    const button = element('div', `turn-into-item ${classes}`, [icon])
    markPressed(button, label === labelOfBlock(block))
    return control(button, 'button', title, () => this.change((served) => turnInto(served, label)))
  }

  private renderEntry(label: keyof typeof FRONT_MENU): HTMLElement {
    const { text, icon, hint, run } = FRONT_MENU[label]
    const entry = element('li', `item ${label}`, [
      iconWrapper(renderIcon(icon)),
      element('span', 'text', [this.t(text)]),
      ...shortcutHint(getShortcutHint(this.host, label, hint)),
    ])
    return control(entry, 'menuitem', this.t(text), () => this.change(run))
  }

  private renderCopyAs(): HTMLElement {
    const title = this.t('Copy as')
    const formats = COPY_AS_MENU.map(([label, text, type]) =>
      control(element('li', `item ${label}`, [this.t(text)]), 'menuitem', this.t(text), () => {
        // Copying leaves the document as it is, so it needs no transaction and does not go through
        // change.
        if (this.block?.outMostBlock) void this.kivo.editor.clipboard.copyBlockAs(this.block, type)
        this.hide()
      }),
    )
    const submenu = menu(title, formats)
    submenu.classList.add('copy-as-menu')
    const parts = [
      iconWrapper(renderIcon('copy')),
      element('span', 'text', [title]),
      element('span', 'arrow', ['▸']),
    ]
    const entry = group('menuitem', title, element('li', 'item copy-as', [...parts, submenu]))
    entry.ariaHasPopup = 'menu'
    const clicksThrough = new ClicksThrough(submenu)
    entry.addEventListener('mouseenter', (event) => {
      // Has to come before the measuring below, as it may move the submenu.
      keepInWindow(submenu)
      // In a narrow window it opens over its own entry.
      const { left, right } = submenu.getBoundingClientRect()
      // Only the horizontal position is compared: with a submenu from 100 to 250, a pointer at 120
      // is over it, and a click meant for the entry would otherwise hit one of the formats.
      if (left <= event.clientX && event.clientX < right) clicksThrough.begin()
    })
    return entry
  }

  /**
   * Closes the menu first and then edits. If the block has left the document in the meantime,
   * closing is all that happens.
   */
  private change(action: (block: Block) => void): void {
    const { block } = this
    this.hide()
    if (block?.outMostBlock) this.kivo.transact(() => action(block))
  }
}

function turnInto(block: Block, label: BlockLabel): void {
  const { kivo } = block
  // Comes first because an alert is not converted by its text like the blocks below; true means
  // that the work is done.
  if (convertGithubAlert(block, label)) return
  if (isListBlock(block) && isListName(label)) {
    turnListInto(block, label)
    return
  }
  // A block's own kind changes nothing here, unlike for lists and alerts, which are handled above.
  // A block without text content of its own has nothing to hand over either.
  if (label === labelOfBlock(block) || !block.content) return
  // Has to run before the text is read below, so that the new block does not take over the empty
  // lines.
  if (block.content instanceof SetextHeadingContent) block.content.dropEmptyLines()
  // For a heading the text includes its marks, so they are taken off: "## ab" hands over "ab", and
  // turned into a first-level heading it becomes "# ab" and not "# ## ab".
  const text = isAtxHeading(block) ? titleAsText(block.content.text) : block.content.text
  const replace = (): void => replaceBlockByLabel({ kivo, block, label, text })
  // The caret of an empty paragraph has no characters to stay with: the new block places it.
  if (text.trim() && holdsSelection(block)) keepingSelection(kivo, replace)
  else replace()
}

/** A list's own kind takes the list away from its items. */
function turnListInto(list: ListBlock, name: ListName): void {
  const { kivo, meta } = list
  // A list that has a marker keeps it: "* a" becomes "* [ ] a" as a task list. Only a list without
  // one, such as an ordered list, takes the marker from the options.
  const bulletListMarker = 'marker' in meta ? meta.marker : kivo.options.bulletListMarker
  // Fetched before the conversion, while the list still leads to its first item.
  const first = list.firstContentInDescendant()
  const convert = (): void =>
    name === list.blockName ? unwrap(list) : convertList(list, name, { ...kivo.options, bulletListMarker })
  // A selection within one block can be kept through the conversion. One that spans several
  // blocks, or none at all, is replaced by a caret at the start of the first item.
  if (kivo.editor.selection.getTextSelection()?.isSelectionInSameBlock) {
    keepingSelection(kivo, convert)
    return
  }
  convert()
  first?.setCursor(0, 0, true)
}

/**
 * True only if the whole text selection lies in this block's own content. Comparing the anchor is
 * enough, since the second condition puts the other end in the same block. Without a text
 * selection it is false. The block needs content, which turnInto has checked by then.
 */
function holdsSelection(block: Block): boolean {
  const selection = block.kivo.editor.selection.getTextSelection()
  return selection?.anchor.block === block.content && selection.isSelectionInSameBlock
}
