import type { AlertType, DiagramType, HeadingLevel } from './blockKinds'
import type { InlineFormatName } from './inlineFormats'

/** What `updateParagraph` can be asked for, in the words of the host's menus. */
export type ParagraphAction =
  BlockAction | 'upgrade heading' | 'degrade heading' | 'loose-list-item' | 'reset-to-paragraph'

/** The paragraph actions that name a kind of block. */
export type BlockAction =
  | 'paragraph'
  | `heading ${HeadingLevel}`
  | 'blockquote'
  | 'pre'
  | 'mathblock'
  | 'html'
  | 'hr'
  | 'table'
  | 'front-matter'
  | 'ul-bullet'
  | 'ul-task'
  | 'ol-order'
  | 'ol-bullet'
  | DiagramType
  | `github-alert ${AlertType}`

/** What `format` switches on and off; "clear" takes every format away. */
export type FormatType =
  InlineFormatName | 'inline_code' | 'inline_math' | 'u' | 'sub' | 'sup' | 'link' | 'image' | 'clear'
