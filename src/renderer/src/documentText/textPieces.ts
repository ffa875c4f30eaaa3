import { commonStart } from 'kivo'
import type { SaveFormat } from '#common/applicationState/records'
import { adjustTrailingNewlines } from '#common/filesystem/markdownFile'
import type { TextEdit } from '#common/textEdits'
import { changedPart } from './changedPart'

export type Pieces = readonly string[]

/**
 * A text with the strings that it was joined from. Joining costs nothing, but the first look at a character of the result
 * copies all of it, and so does comparing it with a text of the same length. What runs while somebody types in a book
 * reads the pieces, of which all but one are the same as before.
 */
export interface DocumentText {
  readonly markdown: string
  readonly pieces: Pieces
}

/** This many characters are compared in one task. */
const STRETCH = 64_000
/** This many characters are seldom the same by chance. */
const ANCHOR = 64

/** `join` would copy. */
const concatenate = (pieces: Pieces): string => pieces.reduce((text, piece) => text + piece, '')

/** Frozen, so that Vue does not look into it. */
export function documentText(pieces: Pieces): DocumentText {
  return Object.freeze({ markdown: concatenate(pieces), pieces })
}

export function isSameText(a: DocumentText, b: DocumentText): boolean {
  if (a === b) return true
  if (a.markdown.length !== b.markdown.length) return false
  const index = a.pieces.findIndex((piece, position) => piece !== b.pieces[position])
  if (index < 0) return true
  // Two pieces that begin at the same place differ in their text, or only in where they end.
  return a.pieces[index]?.length !== b.pieces[index]?.length && a.markdown === b.markdown
}

/** `adjustTrailingNewlines`, with a look at the last pieces only. */
export function adjustEnd(text: DocumentText, mode: SaveFormat['trimTrailingNewline']): DocumentText {
  const { pieces } = text
  const last = Math.max(
    0,
    pieces.findLastIndex((piece) => /[^\r\n]/.test(piece)),
  )
  const [kept = '', ...lineEnds] = pieces.slice(last)
  const end = kept.slice(-2) + lineEnds.join('')
  if (adjustTrailingNewlines(end, mode) === end) return text
  const adjusted = adjustTrailingNewlines(mode === 0 ? kept : `${kept}\n`, mode)
  return documentText([...pieces.slice(0, last), adjusted])
}

/** The edits that were asked for last: the main process gets them, and the worker that hashes the text. */
let last:
  | { readonly before: Pieces; readonly after: Pieces; readonly edits: Promise<readonly TextEdit[]> }
  | undefined

/** The edits that make one text of another. A long comparison lets other tasks run in between. */
export function editsBetween(before: Pieces, after: Pieces): Promise<readonly TextEdit[]> {
  if (last?.before !== before || last.after !== after) last = { before, after, edits: compare(before, after) }
  return last.edits
}

async function compare(before: Pieces, after: Pieces): Promise<readonly TextEdit[]> {
  const shorter = Math.min(before.length, after.length)
  let [start, behind, offset] = [0, 0, 0]
  for (; start < shorter && before[start] === after[start]; start += 1) offset += before[start]?.length ?? 0
  while (start + behind < shorter && before.at(-1 - behind) === after.at(-1 - behind)) behind += 1
  const old = concatenate(before.slice(start, before.length - behind))
  const changed = after.slice(start, after.length - behind)
  const edits = changed.length > 2 ? await scatteredEdits(old, changed) : [changedPart(old, changed.join(''))]
  return edits.map(({ from, to, text }) => ({ from: offset + from, to: offset + to, text }))
}

/** The first edit has the engine write a whole document in its own way, which differs in a line here and there. */
async function scatteredEdits(old: string, pieces: Pieces): Promise<readonly TextEdit[]> {
  const comparison = new Comparison(old)
  let compared = 0
  for (const piece of pieces) {
    comparison.add(piece)
    compared += piece.length
    if (compared < STRETCH) continue
    compared = 0
    await scheduler.postTask(() => {})
  }
  return comparison.end()
}

/** Follows a new text through an old one. Where they differ, it looks further and further ahead for where they meet. */
class Comparison {
  readonly #edits: TextEdit[] = []
  /** How far the old text is accounted for. */
  #position = 0
  /** The new text since the point where the two began to differ. Joining much of it would take longer than sending it. */
  #added: string[] = []
  #addedLength = 0

  constructor(private readonly old: string) {}

  add(piece: string): void {
    for (let rest = piece; rest; ) {
      if (this.#addedLength === 0) {
        const ahead = this.old.slice(this.#position, this.#position + rest.length)
        const same = commonStart(ahead, rest, ahead.length)
        this.#position += same
        rest = rest.slice(same)
      }
      // Steps that grow keep the search linear for texts that have nothing in common.
      const step = Math.max(ANCHOR, this.#addedLength >> 3)
      const text = rest.slice(0, step)
      this.#added.push(text)
      this.#addedLength += text.length
      rest = rest.slice(step)
      if (rest.length >= ANCHOR) this.#meetAt(rest.slice(0, ANCHOR))
    }
  }

  end(): readonly TextEdit[] {
    this.#replaceUpTo(this.old.length)
    return this.#edits
  }

  #meetAt(anchor: string): void {
    const from = this.#position
    const distance = this.old
      .slice(from, from + Math.min(2 * this.#addedLength + ANCHOR, STRETCH))
      .indexOf(anchor)
    if (distance >= 0) this.#replaceUpTo(from + distance)
  }

  #replaceUpTo(to: number): void {
    const texts = this.#addedLength < STRETCH ? [this.#added.join('')] : this.#added
    for (const text of texts) {
      this.#edits.push({ from: this.#position, to, text })
      this.#position = to
    }
    this.#added = []
    this.#addedLength = 0
  }
}
