/*
 * Lists the kinds of blocks that the menus offer and answers questions about them: which label a
 * key event means, which label a block has, which icon a label gets and how its key is written.
 * The label ties all of this together and is compared as a plain string. What labelOfBlock builds
 * therefore has to be spelled exactly as in MENU_CONFIG, or a block's own kind is no longer
 * recognised and its icon falls back to that of a paragraph.
 */
import type { Block } from '../../block/base/block'
import { isHeadingBlock } from '../../block/base/nodeKinds'
import { DiagramBlock } from '../../block/extra/diagram/diagramBlock'
import { alertTypeFromLabel, githubAlertBlockType } from '../../block/gfm/githubAlertConversion'
import type { BlockLabel } from '../../config/actions'
import { ALERT_TYPES, type AlertType } from '../../config/blockKinds'
import type { InterfaceText } from '../../config/locale'
import { element } from '../../inline/renderer/element'
import { githubAlertIcon } from '../../utils/githubAlert'
import { isOsx } from '../../utils/platform'
import { type IconName, renderIcon } from '../base/icons'

/** A kind of block as the menus offer it. */
export interface MenuItem {
  /** The word by which the block transforms and the host's shortcuts know it. */
  readonly label: BlockLabel
  readonly title: InterfaceText
  /**
   * The front menu shows this as it stands, while the title goes through translation.
   */
  readonly subTitle: string
  /** Alerts have their own. */
  readonly icon: IconName | null
  /** The engine's own key for it, pressed with Meta. */
  readonly chord?: { readonly code: string; readonly modifier?: 'alt' | 'shift' }
}

export interface MenuSection {
  readonly name: InterfaceText
  readonly children: readonly MenuItem[]
}

/**
 * An item without a key gets no chord property at all, rather than one set to undefined.
 */
const item = (
  label: BlockLabel,
  title: InterfaceText,
  subTitle: string,
  icon: IconName | null,
  chord?: MenuItem['chord'],
): MenuItem => ({ label, title, subTitle, icon, ...(chord && { chord }) })

const alt = (code: string): MenuItem['chord'] => ({ code, modifier: 'alt' })

const ALERT_SUBTITLES: Readonly<Record<AlertType, string>> = {
  NOTE: 'Supplementary information',
  TIP: 'Helpful advice',
  IMPORTANT: 'Key information',
  WARNING: 'Problems needing attention',
  CAUTION: 'Risks and negative outcomes',
}

/**
 * The order counts, since MENU_ITEMS keeps it and the front menu lists its kinds by it. Two items
 * must not share a code and modifier: getLabelFromEvent returns the first match, so the later one
 * could not be reached by its key.
 */
export const MENU_CONFIG: readonly MenuSection[] = [
  {
    name: 'basic blocks',
    children: [
      item('paragraph', 'Paragraph', 'Lorem Ipsum text', 'paragraph', { code: 'Digit0' }),
      item('thematic-break', 'Horizontal Line', '---', 'horizontal_line', alt('Minus')),
      item('frontmatter', 'Front Matter', '--- Lorem Ipsum ---', 'front_matter', alt('KeyY')),
    ],
  },
  {
    name: 'headings',
    children: ([1, 2, 3, 4, 5, 6] as const).map((level) =>
      item(
        `atx-heading ${level}`,
        `Heading ${level}`,
        `${'#'.repeat(level)} Lorem Ipsum...`,
        `heading_${level}`,
        {
          code: `Digit${level}`,
        },
      ),
    ),
  },
  {
    name: 'advanced blocks',
    children: [
      item('table', 'Table Block', '|Lorem | Ipsum |', 'new_table', { code: 'KeyT', modifier: 'shift' }),
      item('math-block', 'Display Math', '$$ Lorem Ipsum $$', 'math', alt('KeyM')),
      item('html-block', 'HTML Block', '<div> Lorem Ipsum </div>', 'html', alt('KeyJ')),
      item('code-block', 'Code Block', '```java Lorem Ipsum ```', 'code', alt('KeyC')),
      item('block-quote', 'Quote Block', '>Lorem Ipsum ...', 'quote_block', alt('KeyQ')),
    ],
  },
  {
    name: 'GitHub Alerts',
    children: ALERT_TYPES.map((type) =>
      item(`github-alert ${type}`, `GitHub Alert: ${type}`, ALERT_SUBTITLES[type], null),
    ),
  },
  {
    name: 'list blocks',
    children: [
      item('order-list', 'Order List', '1. Lorem Ipsum ...', 'order_list', alt('KeyO')),
      item('bullet-list', 'Bullet List', '- Lorem Ipsum ...', 'bullet_list', alt('KeyU')),
      item('task-list', 'To-do List', '- [x] Lorem Ipsum ...', 'todolist', alt('KeyX')),
    ],
  },
  {
    name: 'diagrams',
    children: [
      item('diagram vega-lite', 'Vega Chart', 'By vega-lite', 'chart'),
      item('diagram mermaid', 'Mermaid', 'By mermaid', 'mermaid'),
      item('diagram plantuml', 'Plantuml', 'By plantuml', 'plantuml'),
      item('diagram flowchart', 'Flowchart', 'By flowchart.js', 'flowchart'),
      item('diagram sequence', 'Sequence', 'By kivo', 'sequence'),
    ],
  },
]

/**
 * Holds only the kinds whose HTML name cannot be derived from the label. Headings are worked out
 * in tagOf, where "atx-heading 2" becomes "h2".
 */
const TAGS: Readonly<Record<string, string>> = {
  'thematic-break': 'hr',
  'order-list': 'ol',
  'bullet-list': 'ul',
}

/** The name of a kind of block in HTML, by which many people know it; for most kinds the label. */
export const tagOf = (label: string): string => TAGS[label] ?? label.replace('atx-heading ', 'h')

/**
 * The sections in one flat list, for lookups by label or key.
 */
export const MENU_ITEMS: readonly MenuItem[] = MENU_CONFIG.flatMap(({ children }) => children)

const SYMBOLS = isOsx ? { alt: '⌥', shift: '⇧', meta: '⌘' } : { alt: 'Alt', shift: 'Shift', meta: 'Ctrl' }

/** The item's own key as it is shown. */
export function chordHint({ chord }: MenuItem): string {
  if (!chord) return ''
  // The last character of the code is the key: "Digit3" gives "3" and "KeyT" gives "T". "Minus"
  // would give "s", so it has a case of its own. The table's chord reads "⇧+⌘+T" on a Mac and
  // "Shift+Ctrl+T" elsewhere.
  const key = chord.code === 'Minus' ? '-' : chord.code.slice(-1)
  return [...(chord.modifier ? [SYMBOLS[chord.modifier]] : []), SYMBOLS.meta, key].join('+')
}

/**
 * Compares the code of the physical key and not the character, which Alt can change: on a Mac, Alt
 * with a letter types a symbol.
 */
export function getLabelFromEvent({
  code,
  metaKey,
  altKey,
  shiftKey,
}: KeyboardEvent): BlockLabel | undefined {
  if (!metaKey) return undefined
  // Both modifiers have to match exactly. A chord without one needs Alt and Shift to be up, so
  // Meta with Digit1 means the first heading, but with Alt held as well it finds nothing.
  return MENU_ITEMS.find(
    ({ chord }) =>
      chord?.code === code &&
      altKey === (chord.modifier === 'alt') &&
      shiftKey === (chord.modifier === 'shift'),
  )?.label
}

/** The label under which the menus know the block's kind. */
export function labelOfBlock(block: Block): string {
  // Alerts and diagrams come first because their labels carry a type that the block's name alone
  // does not give, such as "github-alert TIP". The result may be a label that no menu item has,
  // since any other block just answers with its name.
  const alert = githubAlertBlockType(block)
  if (alert) return `github-alert ${alert}`
  if (block instanceof DiagramBlock) return `diagram ${block.meta.type}`
  const { blockName } = block
  // Any heading is named by its level, so one of level 2 is "atx-heading 2" whatever its own block
  // name is.
  return isHeadingBlock(block) ? `atx-heading ${block.meta.level}` : blockName
}

/** The icon of the kind of block that a label names. */
export function renderMenuIcon(label: string): HTMLElement {
  const alert = alertTypeFromLabel(label)
  if (!alert) {
    // A label that no item has gets the paragraph icon but keeps a class of its own. Spaces become
    // dashes, so "atx-heading 1" gives "icon-atx-heading-1" as one class and not two.
    const icon = MENU_ITEMS.find((each) => each.label === label)?.icon
    return renderIcon(icon ?? 'paragraph', `icon-${label.replaceAll(' ', '-')}`)
  }
  const icon = element('i', 'icon pk-alert-menu-icon')
  // The alert icon comes as markup, unlike the others, which renderIcon builds by name.
  icon.innerHTML = githubAlertIcon(alert)
  return icon
}
