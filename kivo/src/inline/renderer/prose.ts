import { CLASS_NAMES } from '../../config/classNames'
import type { BackslashToken, BlockPrefixToken, HeadingTailToken, SourceRange, TextToken } from '../token'
import type { Drawing } from './drawing'
import { element, withoutSpellcheck } from './element'

const ALWAYS_SHOWN = `${CLASS_NAMES.PK_GRAY} ${CLASS_NAMES.PK_REMOVE}`

/** Text as it is read. Blanks that end the block take no room until the caret comes to them. */
export function text({ range: { start, end }, content }: TextToken, drawing: Drawing): ChildNode[] {
  const readEnd = start + content.length
  if (readEnd === end || drawing.isRevealed({ start, end })) return [plainText(drawing, start, end)]
  return [plainText(drawing, start, readEnd), drawing.mark(CLASS_NAMES.PK_HIDE, readEnd, end)]
}

/** In a long text, an element that nothing needs would cost time at each key. */
export function plainText(drawing: Drawing, start: number, end: number): ChildNode {
  const source = drawing.source(start, end)
  const [only] = source
  if (drawing.isDivided && source.length === 1 && typeof only === 'string')
    return document.createTextNode(only)
  return element('span', 'pk-plain-text', source)
}

/** Only the escaping backslash: the character behind it is text. */
export const backslash = ({ range }: BackslashToken, drawing: Drawing): HTMLElement[] => [
  drawing.mark(drawing.markClass(range), range.start, range.end),
]

/** A run of backslashes that escape each other: every second one is read. */
export function backslashRun(
  drawing: Drawing,
  markClass: string,
  { start, end }: SourceRange,
): HTMLElement[] {
  return Array.from({ length: end - start }, (_, index) => {
    const offset = start + index
    return index % 2 === 0
      ? drawing.mark(markClass, offset, offset + 1)
      : element('span', CLASS_NAMES.PK_BACKLASH, drawing.source(offset, offset + 1))
  })
}

/** What opens a block. But for a heading's "#" run, it stays in sight: it is all that the block has. */
export function blockPrefix(token: BlockPrefixToken, drawing: Drawing): ChildNode[] {
  const { type, marker, content, range } = token
  const { start, end } = range
  switch (type) {
    case 'header':
      return drawing.settings.isHeading
        ? headingPrefix(drawing, start, end - content.length, end)
        : [plainText(drawing, start, end)]
    case 'code_fence': {
      const language = element('span', CLASS_NAMES.PK_LANGUAGE, drawing.source(marker.length, end))
      return [drawing.mark(CLASS_NAMES.PK_GRAY, start, marker.length), withoutSpellcheck(language)]
    }
    case 'hr':
    case 'multiple_math':
      return [element('span', ALWAYS_SHOWN, drawing.source(start, end))]
  }
}

/** The blanks behind the "#" run stay, so that the caret can stand before the text; the style sheet closes the gap. */
function headingPrefix(drawing: Drawing, start: number, markEnd: number, end: number): HTMLElement[] {
  const markClass = drawing.markClass({ start, end: markEnd })
  const isHidden = markClass === CLASS_NAMES.PK_HIDE
  return [
    drawing.mark(markClass, start, markEnd),
    drawing.mark(isHidden ? CLASS_NAMES.PK_HEADER_TIGHT_SPACE : markClass, markEnd, end),
  ]
}

export const headingTail = ({ range }: HeadingTailToken, drawing: Drawing): ChildNode[] => [
  drawing.settings.isHeading
    ? drawing.mark(drawing.markClass(range), range.start, range.end)
    : plainText(drawing, range.start, range.end),
]
