import type { BlockState } from '../../state/blockState'

/** The nodes that hold editable text. */
export type ContentName =
  | 'paragraph.content'
  | 'atxheading.content'
  | 'setextheading.content'
  | 'thematicbreak.content'
  | 'table.cell.content'
  | 'codeblock.content'
  | 'language-input'

/** The name of a node of the block tree: that of its record, of a text, or of a piece that has no record. */
export type BlockName =
  | BlockState['name']
  | ContentName
  | 'scrollpage'
  | 'table.inner'
  | 'code'
  | 'source-container'
  | 'code-copy'
  | 'diagram-preview'
  | 'math-preview'
  | 'html-preview'
  | 'task-list-checkbox'
  | 'heading-fold-toggle'
  | 'heading-copy-link'
