/** `text` takes the place of a part of another text, given as offsets in UTF-16 units. */
export interface TextEdit {
  readonly from: number
  readonly to: number
  readonly text: string
}

/** The edits stand in the order of the text, and the offsets of all are those of `before`. */
export function applyEdits(before: string, edits: readonly TextEdit[]): string {
  let after = ''
  let position = 0
  for (const { from, to, text } of edits) {
    after += before.slice(position, from) + text
    position = to
  }
  return after + before.slice(position)
}
