/*
 * Derives editor settings from a seed or from a caller's random source, so that the same seed or
 * sequence of numbers gives the same settings again.
 */
import { DEFAULT_FEATURES, type KivoOptions } from '../config/options'

/** How a person has lists indented. */
export const listIndentationFor = (seed: number): KivoOptions['listIndentation'] =>
  ([1, 4, 'tab'] as const)[seed % 3] ?? 1

/** Settings of a person, which `random` chooses. */
export function anyOptions(random: () => number): Partial<KivoOptions> {
  // `random` must stay below 1: at 1 the index would be past the end, and the cast would hide the
  // `undefined`.
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
  const isOn = (): boolean => random() < 0.5
  // One draw decides twice: 0.3 leaves all options unset, 0.6 sets `fancyLists` to true, 0.8 to
  // false.
  const choice = random()
  if (choice < 0.5) return {}
  return {
    ...Object.fromEntries(Object.keys(DEFAULT_FEATURES).map((name) => [name, isOn()])),
    fancyLists: choice < 0.75,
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
