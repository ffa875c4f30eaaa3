import { CLASS_NAMES } from '../../config/classNames'
import { emojiOfName } from '../../utils/emoji'
import type { CharacterReferenceToken, MarkedLeafToken, SourceRange } from '../token'
import { type Drawing, highlightClass } from './drawing'
import { element, readAloud, withoutSpellcheck } from './element'

/** `&amp;` and the like: the character that it stands for, or the source while the caret is there. */
export const characterReference = (
  { range, content }: CharacterReferenceToken,
  drawing: Drawing,
): HTMLElement[] => [renderedCharacter(drawing, range, content, CLASS_NAMES.PK_HTML_ESCAPE)]

/** `:name:`: the emoji of that name. A name that no emoji has is marked as a mistake and always shows. */
export function emoji({ range, content }: MarkedLeafToken, drawing: Drawing): HTMLElement[] {
  const glyph = emojiOfName(content)
  const isRevealed = drawing.isRevealed(range)
  if (glyph && !isRevealed) return [renderedCharacter(drawing, range, glyph, 'pk-reading-emoji')]

  const { start, end } = range
  const state = glyph || !drawing.settings.hasEmojiNames ? CLASS_NAMES.PK_GRAY : CLASS_NAMES.PK_WARN
  const colonClass = `${state} ${CLASS_NAMES.PK_EMOJI_MARKER}`
  const nameClass = `${CLASS_NAMES.PK_INLINE_RULE} ${CLASS_NAMES.PK_EMOJI_MARKED_TEXT}`
  const name = withoutSpellcheck(
    element('span', glyph ? nameClass : `${state} ${nameClass}`, drawing.source(start + 1, end - 1)),
  )
  if (glyph) name.dataset.emoji = glyph
  return [
    element('span', colonClass, drawing.source(start, start + 1)),
    name,
    element('span', colonClass, drawing.source(end - 1, end)),
  ]
}

/** The style sheet draws the character in place of the source, which stays in the element. */
function renderedCharacter(
  drawing: Drawing,
  range: SourceRange,
  character: string,
  kind: string,
): HTMLElement {
  const matches = drawing.settings.isReading ? drawing.matchesIn(range) : []
  const highlight = matches.length > 0 ? ` ${highlightClass(matches.some(({ active }) => active))}` : ''
  const source = element('span', CLASS_NAMES.PK_HTML_ESCAPE_MARKER, drawing.source(range.start, range.end))
  const rendered = element('span', `${drawing.markClass(range)} ${kind} pk-rendered-character${highlight}`, [
    readAloud(source, drawing.isRevealed(range)),
  ])
  rendered.dataset.character = character
  return rendered
}
