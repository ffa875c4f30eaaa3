import { ALERT_TYPES, DIAGRAM_TYPES, HEADING_LEVELS } from './blockKinds'
import type { InlineFormatName } from './inlineFormats'

/** What `updateParagraph` can be asked for, in the words of the host's menus. */
export type ParagraphAction =
  BlockAction | 'upgrade heading' | 'degrade heading' | 'loose-list-item' | 'reset-to-paragraph'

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
