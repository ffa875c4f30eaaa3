import type { TextMatch } from './searchQuery'

/**
 * The replacement for a match of an expression, with its groups in place of "$0" to "$99". A number without a group
 * stays as it is written.
 */
export function buildRegexValue(
  { match, subMatches }: Pick<TextMatch, 'match' | 'subMatches'>,
  replacement: string,
): string {
  const groups = [match, ...subMatches]
  return replacement.replace(/(?<!\\)\$(0|[1-9]\d?)/g, (reference, number: string) => {
    if (Number(number) < groups.length) return groups[Number(number)] ?? ''
    const [digit = '', rest = ''] = number
    return Number(digit) < groups.length ? (groups[Number(digit)] ?? '') + rest : reference
  })
}
