import { type InlineToken, isBreakTag, isFormatToken } from './token'

/** These are read in one go, up to their end. */
const WHOLE: ReadonlySet<InlineToken['type']> = new Set([
  'inline_code',
  'inline_math',
  'emoji',
  'auto_link',
  'html_escape',
  'soft_line_break',
  'hard_line_break',
])

/**
 * Whether something that begins in the first `count` tokens may end behind them: what is text because it has found no end may
 * find one in what comes behind it. `opener` finds such a beginning.
 */
export function isOpen(
  tokens: readonly InlineToken[],
  opener: RegExp,
  count: number = tokens.length,
): boolean {
  for (let index = 0; index < count; index++) {
    const token = tokens[index]
    if (token && mayGoOn(token, opener)) return true
  }
  return false
}

function mayGoOn(token: InlineToken, opener: RegExp): boolean {
  if (token.type === 'text' || token.type === 'auto_link_extension') return opener.test(token.raw)
  if (isFormatToken(token) || token.type === 'link') return isOpen(token.children, opener)
  return !WHOLE.has(token.type) && !isBreakTag(token)
}
