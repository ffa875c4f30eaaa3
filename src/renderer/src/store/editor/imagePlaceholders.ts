import type { ImagePlaceholder } from '../../bus'
import { type DocumentText, documentText } from '../../documentText/textPieces'

/** Every placeholder contains this. */
const MARK = 'loading-pk-'

/** The latest first. They are kept for good: a tab that is not shown, or an undo, can hold a placeholder for any time. */
const placeholders: ImagePlaceholder[] = []

/** Pieces of the text being written that are known to hold none: all of it would be searched at every pause. */
let clean: ReadonlySet<string> = new Set()

export function addPlaceholder(placeholder: ImagePlaceholder): void {
  placeholders.unshift(placeholder)
}

/**
 * A tab's text as it is saved and exported. While an image is copied or uploaded, the views know it by a name in place of
 * its description, and that name must not leave the page.
 */
export function withoutPlaceholders(text: DocumentText): DocumentText {
  if (placeholders.length === 0) return text
  const { pieces } = text
  const marked = new Set(pieces.filter((piece) => !clean.has(piece) && piece.includes(MARK)))
  if (pieces.length > 1) clean = new Set(pieces.filter((piece) => !marked.has(piece)))
  if (marked.size === 0) return text
  return documentText(pieces.map((piece) => (marked.has(piece) ? describeImages(piece) : piece)))
}

function describeImages(text: string): string {
  return placeholders.reduce(
    (rest, { placeholder, markdown }) => rest.replaceAll(placeholder, () => markdown),
    text,
  )
}
