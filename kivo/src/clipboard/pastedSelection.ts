import { BLOCKS, textsIn } from './pastedWhiteSpace'

/**
 * What browsers copy as HTML can lack the space between words that stand beside one another on the page, and can go on behind the
 * end of the selection (`goesOn`). The text beside it tells, as far as both have the same letters.
 */
export function followText(body: Element, text: string, goesOn: boolean): void {
  let place = 0
  let before: Text | null = null
  let isApart = true
  for (const node of textsIn(body)) {
    let isFirst = true
    for (const character of node.data) {
      if (!character.trim()) {
        isApart = true
        continue
      }
      const end = place
      while (place < text.length && !text[place]?.trim()) place++
      if (place >= text.length && before && isFirst && goesOn) removeFrom(body, node)
      if (!text.startsWith(character, place)) return
      if (isFirst && place > end && !isApart && isBesideText(before, node)) node.before(' ')
      place += character.length
      isFirst = false
      isApart = false
    }
    before = node
  }
}

/** Whether two texts stand in the same line. */
function isBesideText(before: Text | null, node: Text): boolean {
  const block = (text: Text) => text.parentElement?.closest(BLOCKS)
  if (!before || block(before) !== block(node)) return false
  const between = node.ownerDocument.createRange()
  between.setStartAfter(before)
  between.setEndBefore(node)
  return between.cloneContents().querySelector('br') === null
}

function removeFrom(body: Element, node: Text): void {
  const rest = body.ownerDocument.createRange()
  rest.setStartBefore(node)
  rest.setEndAfter(body.lastChild ?? node)
  rest.deleteContents()
}
