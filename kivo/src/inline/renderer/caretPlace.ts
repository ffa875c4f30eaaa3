import type { InlineToken } from '../token'
import { isBreakTag, isImageToken } from '../token'
import type { Drawing } from './drawing'
import { element } from './element'
import { isShownAsSource } from './images'

const CARET_PLACE = 'pk-caret-place'

/**
 * An empty box on the line for the caret to stand in where no text can hold it: beside a picture, and on an empty last
 * line. What is typed there would otherwise end up on another line, or in another paragraph. The line break in it does not
 * show, but without it the browser fails to replace a selection that ends here.
 */
export function caretPlace(): HTMLElement {
  const place = element('span', CARET_PLACE, [document.createElement('br')])
  place.style.display = 'inline-block'
  place.style.minWidth = '1px'
  return place
}

/** Whether the element is such a place, and nothing has been typed there yet. */
export const isCaretPlace = (element: Element): boolean =>
  element.classList.contains(CARET_PLACE) && element.textContent === ''

/** Whether the caret needs a place of its own between two neighbours; `before` is undefined at the start of the block. */
export const needsCaretPlace = (
  before: InlineToken | undefined,
  after: InlineToken,
  drawing: Drawing,
): boolean => isPicture(after, drawing) && (!before || isPicture(before, drawing) || endsLine(before))

/** The same for the end of the block. */
export const needsCaretPlaceBehind = (last: InlineToken, drawing: Drawing): boolean =>
  !drawing.settings.isReading && (isPicture(last, drawing) || endsLine(last))

const isPicture = (token: InlineToken, drawing: Drawing): boolean =>
  !drawing.settings.isReading && isImageToken(token) && !isShownAsSource(token, drawing)

const endsLine = (token: InlineToken): boolean => token.raw.endsWith('\n') || isBreakTag(token)
