let segmenter: Intl.Segmenter | undefined

/**
 * The word that holds the character at an offset, or the blank or mark there. For the first one the browser loads its tables,
 * for which no start should wait.
 */
export function segmentAt(text: string, offset: number): Intl.SegmentData | undefined {
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'word' })
  return segmenter.segment(text).containing(offset)
}
