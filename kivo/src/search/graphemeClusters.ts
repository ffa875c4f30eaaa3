import type { TextMatch } from './searchQuery'

let segmenter: Intl.Segmenter | undefined

/** Whether a text can hold characters of several code units: accents of their own, joined emoji, ends of lines. */
const mayHaveMultiUnitClusters = (text: string): boolean => /[\u0300-\uffff\r]/.test(text)

/**
 * Keeps matches from cutting a character in two, such as a letter from its accent. They are dropped then, or with
 * `expand` take in the whole character.
 */
export function alignToGraphemeClusters(
  text: string,
  matches: readonly TextMatch[],
  expand: boolean,
): readonly TextMatch[] {
  if (matches.length === 0 || !mayHaveMultiUnitClusters(text)) return matches
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' })
  const clusters = segmenter.segment(text)
  const startBefore = (index: number): number => clusters.containing(index)?.index ?? index
  const endBehind = (index: number): number => {
    const cluster = clusters.containing(index)
    return cluster && cluster.index < index ? cluster.index + cluster.segment.length : index
  }

  const aligned: TextMatch[] = []
  for (const found of matches) {
    const start = startBefore(found.index)
    const end = endBehind(found.index + found.match.length)
    const isWhole = start === found.index && end === found.index + found.match.length
    if (!isWhole && (!expand || !found.match)) continue
    const previous = aligned.at(-1)
    if (!previous || start >= previous.index + previous.match.length)
      aligned.push(isWhole ? found : { ...found, index: start, match: text.slice(start, end) })
    else if (end > previous.index + previous.match.length)
      aligned[aligned.length - 1] = { ...previous, match: text.slice(previous.index, end) }
  }
  return aligned
}
