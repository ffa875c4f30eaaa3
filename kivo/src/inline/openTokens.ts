import { type HtmlTagToken, type InlineToken, isBreakTag, isFormatToken } from './token'

/** These are read in one go, up to their end. */
const WHOLE: ReadonlySet<InlineToken['type']> = new Set([
  'inline_code',
  'inline_math',
  'emoji',
  'auto_link',
  'html_escape',
  'soft_line_break',
  'hard_line_break',
  'inline_diff',
  'super_sub_script',
  'footnote_identifier',
])

/** A link that begins so is a change instead, once the end of one comes behind it: "[-a](b) c-]". */
const CHANGE_START = /^\[[+-]/

/**
 * Whether something that begins in the first `count` tokens may end behind them: what is text because it has found no end may
 * find one in what comes behind it. `opener` finds such a beginning.
 */
export function isOpen(
  tokens: readonly InlineToken[],
  opener: RegExp,
  count: number = tokens.length,
  first = 0,
): boolean {
  for (let index = first; index < count; index++) {
    const token = tokens[index]
    if (token && mayGoOn(token, opener)) return true
  }
  return false
}

function mayGoOn(token: InlineToken, opener: RegExp): boolean {
  if (token.type === 'text' || token.type === 'auto_link_extension') return opener.test(token.raw)
  if (token.type === 'link' && CHANGE_START.test(token.raw)) return true
  if (isFormatToken(token) || token.type === 'link' || isClosedTag(token))
    return isOpen(token.children, opener)
  if (token.type === 'image') return opener.test(token.alt)
  return !WHOLE.has(token.type) && !isBreakTag(token)
}

/** Whether a token is an element with its closing tag. */
export const isClosedTag = (token: InlineToken): token is HtmlTagToken & { closeTag: string } =>
  token.type === 'html_tag' && token.closeTag !== undefined

/** Whether all of a text tells if it is a link definition: one word more or less can make it one. */
export const beginsLikeDefinition = (text: string): boolean =>
  /^ {0,3}\[(?!\])[^\]\\]*(?:\\.[^\]\\]*)*\]:/s.test(text)
