import { Format } from '../../block/content/formattedText'
import type { BlockNode } from '../../engine'
import type { SourceRange } from '../../inline/token'

/**
 * Whether the source of an image or a link still stands where it stood when a tool opened for it. Otherwise a change at
 * that place would hit other text.
 */
export function holdsSource(
  block: BlockNode | null | undefined,
  { raw, range }: { readonly raw: string; readonly range: SourceRange | null },
): block is Format {
  if (!(block instanceof Format) || !block.outMostBlock || block.kivo.isReadOnly) return false
  return range !== null && block.text.slice(range.start, range.end) === raw
}
