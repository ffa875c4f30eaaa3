import type { ImagePlaceholder } from '../../bus'
import { piecesOf } from '../../documentText/textPieces'

/** Every placeholder contains this. */
const MARK = 'loading-'

/** The latest first. They are kept for good: a tab that is not shown, or an undo, can hold a placeholder for any time. */
const placeholders: ImagePlaceholder[] = []

export function addPlaceholder(placeholder: ImagePlaceholder): void {
  placeholders.unshift(placeholder)
}

/**
 * A tab's text as it is saved and exported. While an image is copied or uploaded, the views know it by a name in place of
 * its description, and that name must not leave the page.
 */
export function withoutPlaceholders(text: string): string {
  if (placeholders.length === 0 || !piecesOf(text).some((piece) => piece.includes(MARK))) return text
  return placeholders.reduce(
    (rest, { placeholder, markdown }) => rest.replaceAll(placeholder, () => markdown),
    text,
  )
}
