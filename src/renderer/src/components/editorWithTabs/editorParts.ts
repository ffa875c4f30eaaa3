import { listenForCommands } from './engineCommands'
import { followPreferences } from './engineOptions'
import { handleExports } from './exportRequests'
import { findInDocument } from './findInDocument'
import { offerTools } from './floatingTools'
import { followCaret } from './followCaret'
import { followLinks } from './followLinks'
import { followActiveHeading, reportSelection } from './followSelection'
import { copyHeadingLinks } from './headingLinks'
import { receiveImages, viewMedia } from './images'
import { offerReadingMenu } from './readingMenu'
import type { RenderedEditor } from './renderedEditor'
import { offerSelectedText } from './selectedText'

/**
 * What the rendered view does beside showing the document. Each part begins when the engine is there, and returns the
 * function that ends it.
 */
export const EDITOR_PARTS: readonly ((editor: RenderedEditor) => () => void)[] = [
  followPreferences,
  listenForCommands,
  copyHeadingLinks,
  followCaret,
  followLinks,
  offerTools,
  reportSelection,
  offerSelectedText,
  followActiveHeading,
  findInDocument,
  offerReadingMenu,
  receiveImages,
  viewMedia,
  handleExports,
]
