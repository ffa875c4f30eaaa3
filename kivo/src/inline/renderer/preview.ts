import { element } from './element'

/** Marks what shows the result of a source beside it: the only text of a content element that is not its block's. */
export const PREVIEW = 'pk-source-preview'

/** The style sheet lets the box float below the source that is being edited. */
export function preview(className: string, box: HTMLElement): HTMLElement {
  const made = element('span', `${className} ${PREVIEW}`, [box])
  made.contentEditable = 'false'
  return made
}
