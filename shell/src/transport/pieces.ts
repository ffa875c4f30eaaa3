/** The browser copies a text several times. For one of this length it has memory at hand, which is three times as fast. */
export const PIECE_LENGTH = 20_000

/** The pieces of a long text. None ends within a character: the browser would take its halves for errors. */
export function* piecesOf(text: string, length = PIECE_LENGTH): Iterable<string> {
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + length
    if (/[\ud800-\udbff]/.test(text.charAt(end - 1))) end--
    yield text.slice(start, end)
  }
}
