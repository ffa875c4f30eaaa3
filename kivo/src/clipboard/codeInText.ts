import { marksFor } from '../inline/formats/markerPairs'

/** Lines of code for a place that holds no blocks: each is a word of code. */
export function codeInText(code: string): string {
  const lines = code.split('\n').map((line) => {
    const word = line.trimEnd()
    const [[start, end]] = marksFor('inline_code', word)
    return word && start + word + end
  })
  return lines.join('\n')
}
