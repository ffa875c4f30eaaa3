/*
 * Turns a token and what it holds into DOM nodes. The walk goes over enter and exit events with a
 * stack of levels of its own: entering a token opens a level, and leaving it takes the nodes
 * gathered there as the children of the token's own drawing. The result is added to the level
 * around it, so that inner tokens are drawn before outer ones.
 */
import { isLiteralHtml } from '../literalHtml'
import { tokenEvents } from '../projections'
import { type InlineToken, isFormatToken } from '../token'
import { caretPlace, needsCaretPlace } from './caretPlace'
import { characterReference, emoji } from './characters'
import type { Drawing } from './drawing'
import { footnoteIdentifier, formatted, inlineCode, inlineDiff, superSubScript } from './formats'
import { htmlTag } from './html'
import { image, referenceImage } from './images'
import { hardLineBreak, softLineBreak } from './lineBreaks'
import { autoLink, bareAutoLink, link, referenceLink } from './links'
import { inlineMath } from './math'
import { backslash, blockPrefix, headingTail, plainText, text } from './prose'
import { referenceDefinition } from './referenceDefinition'

/** Tokens below this depth are shown as source: the browser fails on elements nested by the thousand. */
const DEEPEST = 100

/** What is drawn so far inside a token that holds others. */
interface Level {
  readonly drawn: ChildNode[]
  /**
   * The sibling drawn before, against which the next one is checked for a caret place.
   */
  last?: InlineToken
}

/** Draws a token with all that it holds. */
export function render(token: InlineToken, drawing: Drawing): ChildNode[] {
  // Stays at the bottom of the stack and ends up with the nodes of the token itself.
  const outermost: Level = { drawn: [] }
  const levels = [outermost]
  const isDrawnInside = (outer: InlineToken): boolean => levels.length <= DEEPEST && !isDrawnFromSource(outer)
  for (const { token: current, exiting } of tokenEvents([token], isDrawnInside)) {
    if (!exiting) {
      levels.push({ drawn: [] })
      continue
    }
    const inner = levels.pop()
    const level = levels.at(-1) ?? outermost
    // After the pop the stack holds the outermost level and one for each token around this one:
    // with 99 around it the length is 100, and the token is shown as its source. One without
    // children is still drawn as usual.
    const isTooDeep = levels.length >= DEEPEST && 'children' in current && current.children.length > 0
    const drawn = isTooDeep
      ? [plainText(drawing, current.range.start, current.range.end)]
      : renderToken(current, drawing, inner?.drawn ?? [])
    // The caret place has to go in before the current nodes, as it stands between the two
    // neighbours.
    if (level.last && needsCaretPlace(level.last, current, drawing)) level.drawn.push(caretPlace())
    // Spreading a long list into push could exceed the number of arguments that an engine takes.
    for (const child of drawn) level.drawn.push(child)
    level.last = current
  }
  return outermost.drawn
}

const isDrawnFromSource = (token: InlineToken): boolean =>
  token.type === 'html_tag' && (isLiteralHtml(token) || token.tag === 'ruby')

/**
 * Only formats, links, reference links and HTML tags take the drawn children; the other types are
 * drawn from the token alone.
 */
function renderToken(token: InlineToken, drawing: Drawing, children: ChildNode[]): ChildNode[] {
  if (isFormatToken(token)) return formatted(token, drawing, children)
  switch (token.type) {
    case 'text':
      return text(token, drawing)
    case 'backlash':
      return backslash(token, drawing)
    case 'header':
    case 'hr':
    case 'code_fence':
    case 'multiple_math':
      return blockPrefix(token, drawing)
    case 'tail_header':
      return headingTail(token, drawing)
    case 'reference_definition':
      return referenceDefinition(token, drawing)
    case 'inline_code':
      return inlineCode(token, drawing)
    case 'inline_diff':
      return inlineDiff(token, drawing)
    case 'super_sub_script':
      return superSubScript(token, drawing)
    case 'footnote_identifier':
      return footnoteIdentifier(token, drawing)
    case 'inline_math':
      return inlineMath(token, drawing)
    case 'emoji':
      return emoji(token, drawing)
    case 'html_escape':
      return characterReference(token, drawing)
    case 'soft_line_break':
      return softLineBreak(token, drawing)
    case 'hard_line_break':
      return hardLineBreak(token, drawing)
    case 'link':
      return link(token, drawing, children)
    case 'reference_link':
      return referenceLink(token, drawing, children)
    case 'auto_link':
      return autoLink(token, drawing)
    case 'auto_link_extension':
      return bareAutoLink(token, drawing)
    case 'image':
      return [image(token, drawing)]
    case 'reference_image':
      return referenceImage(token, drawing)
    case 'html_tag':
      return htmlTag(token, drawing, children)
  }
}
