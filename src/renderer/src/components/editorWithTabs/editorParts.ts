import { listenForCommands } from './editorCommands'
import { followPreferences } from './engineOptions'
import { followCaret } from './followCaret'
import { followLinks } from './followLinks'
import { copyHeadingLinks } from './headingLinks'
import type { RenderedEditor } from './renderedEditor'

/**
 * What the rendered view does beside showing the document. Each part begins when the engine is there, and answers the
 * function that ends it. Further parts are added here.
 */
export const EDITOR_PARTS: readonly ((editor: RenderedEditor) => () => void)[] = [
  followPreferences,
  listenForCommands,
  copyHeadingLinks,
  followCaret,
  followLinks,
]
