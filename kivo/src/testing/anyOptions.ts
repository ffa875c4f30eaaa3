import { DEFAULT_FEATURES, type KivoOptions } from '../config/options'

/**
 * Settings of a person, which `random` chooses. Fancy lists are missing: a comment can come to stand between two of them, which
 * the window doesn't show before the document is opened again.
 */
export function anyOptions(random: () => number): Partial<KivoOptions> {
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
  const isOn = (): boolean => random() < 0.5
  if (isOn()) return {}
  return {
    ...Object.fromEntries(Object.keys(DEFAULT_FEATURES).map((name) => [name, isOn()])),
    multilineBlockquote: isOn(),
    githubAlerts: isOn(),
    preferLooseListItem: isOn(),
    autoPairBracket: isOn(),
    autoPairMarkdownSyntax: isOn(),
    autoPairQuote: isOn(),
    bulletListMarker: pick(['-', '*', '+']),
    orderListDelimiter: pick(['.', ')']),
    tabSize: pick([2, 4, 'tab']),
    listIndentation: pick([1, 2, 4, 'tab']),
  }
}
