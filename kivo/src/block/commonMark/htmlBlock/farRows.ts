import { FAR, NEAR } from '../../../page/groupBundles'

/** Taken out of the page, these would stop or load anew. */
const PLAYING = 'audio, video, iframe'

/**
 * Which parts of tables are far from the window, and how high they are. `near` is one that the window has come near to: their
 * distance from it holds even while the browser has yet to scroll by what has been added above.
 */
export function farRows(
  parts: Iterable<HTMLElement>,
  near: HTMLElement,
): { part: HTMLElement; height: number }[] {
  const far: { part: HTMLElement; height: number }[] = []
  const place = near.getBoundingClientRect()
  const reach = (NEAR + 1 + FAR) * innerHeight
  const rows = document.createRange()
  const selection = document.getSelection()
  for (const part of parts) {
    rows.selectNodeContents(part)
    const { top, bottom, height } = rows.getBoundingClientRect()
    const isFar = height > 0 && (bottom < place.top - reach || top > place.bottom + reach)
    if (isFar && !selection?.containsNode(part, true) && !part.querySelector(PLAYING))
      far.push({ part, height })
  }
  return far
}

/** A row without height that gives the columns the width which some rows need: it holds their longest texts and words. */
export function widestTexts(rows: Iterable<Element>): HTMLTableRowElement {
  const columns: { text: string; word: string; name: string }[] = []
  for (const row of rows) {
    if (!(row instanceof HTMLTableRowElement)) continue
    for (const [index, { localName, textContent }] of [...row.cells].entries()) {
      const words = textContent.trim().split(/\s+/)
      const { text, word, name } = columns[index] ?? { text: '', word: '', name: localName }
      columns[index] = { text: longest([text, words.join(' ')]), word: longest([word, ...words]), name }
    }
  }
  const widest = document.createElement('tr')
  widest.className = 'pk-widest-texts'
  for (const { text, word, name } of columns) {
    const cell = document.createElement(name)
    cell.textContent = `${text}\n${word}`
    widest.append(cell)
  }
  return widest
}

const longest = (texts: readonly string[]): string =>
  texts.reduce((found, text) => (text.length > found.length ? text : found))
