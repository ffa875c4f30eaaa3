import { ALERT_TYPES, DIAGRAM_TYPES, HEADING_LEVELS } from './blockKinds'
import type { InlineFormatName } from './inlineFormats'

/** What `updateParagraph` can be asked for, in the words of the host's menus. */
export type ParagraphAction =
  BlockAction | 'upgrade heading' | 'degrade heading' | 'loose-list-item' | 'reset-to-paragraph'

/**
 * Most kinds of blocks have two names, and some three. A rule is a "thematic-break" to the engine: so its record, its class
 * and the tools call it. It is an "hr", as in HTML, where Markdown is read and where the host asks for it. The host's menus
 * and the ids of its commands have the words of its users: "horizontal-line".
 */
const BLOCK_ACTIONS = [
  ['paragraph', 'paragraph'],
  ...HEADING_LEVELS.map((level) => [`heading ${level}`, `atx-heading ${level}`] as const),
  ['blockquote', 'block-quote'],
  ['pre', 'code-block'],
  ['mathblock', 'math-block'],
  ['html', 'html-block'],
  ['hr', 'thematic-break'],
  ['table', 'table'],
  ['front-matter', 'frontmatter'],
  ['ul-bullet', 'bullet-list'],
  ['ul-task', 'task-list'],
  ['ol-order', 'order-list'],
  ['ol-bullet', 'order-list'],
  ...DIAGRAM_TYPES.map((type) => [type, `diagram ${type}`] as const),
  ...ALERT_TYPES.map((type) => [`github-alert ${type}`, `github-alert ${type}`] as const),
] as const

/** The paragraph actions that name a kind of block. */
export type BlockAction = (typeof BLOCK_ACTIONS)[number][0]

/** What the engine and its tools call the blocks that these actions name. */
export type BlockLabel = (typeof BLOCK_ACTIONS)[number][1]
export const BLOCK_LABELS: ReadonlyMap<string, BlockLabel> = new Map(BLOCK_ACTIONS)

/** What `format` switches on and off; "clear" takes every format away. */
export type FormatType =
  InlineFormatName | 'inline_code' | 'inline_math' | 'u' | 'sub' | 'sup' | 'link' | 'image' | 'clear'
