import { cdp, userEvent } from 'vitest/browser'

/** Keys that write a word at once, as those of a phone do: one by one they would take long. */
const WORDS = /(\p{L}{2,}|\p{Extended_Pictographic})/u

/** Types lines as they stand in a file, with Enter between them. */
export async function typeLines(lines: readonly string[]): Promise<void> {
  for (const [index, line] of lines.entries()) {
    if (index > 0) await userEvent.keyboard('{Enter}')
    for (const [place, part] of line.split(WORDS).entries())
      if (place % 2 === 1) await cdp().send('Input.insertText', { text: part })
      else if (part) await userEvent.keyboard(part.replace(/[{[]/g, '$&$&'))
  }
}
