import type { Engine } from '../engine'
import { contentPath, inOrder } from '../selection/state'
import { applyEdit } from './applyEdit'
import { type Place, placeOf, type Records } from './recordTree'

interface Cut {
  readonly text: string
  readonly before: Records
  readonly after: Records
  /** Where the selection ended before the cut, and the selection that it left. */
  readonly end: Place
  readonly left: string
}

/**
 * A cut that is pasted where it was made gives back what was there. Its Markdown alone cannot: it does not record how
 * deep in lists, quotes and tables the selection began and ended.
 */
export class LastCut {
  private cut: Cut | null = null

  constructor(private readonly kivo: Engine) {}

  /** Runs `cut`, which takes away what was copied as `text`. */
  remember(text: string, cut: () => void): void {
    const { editor } = this.kivo
    editor.finishOpening()
    const end = this.endOfSelection()
    const before = editor.transactions.candidateState
    cut()
    this.cut = end && { text, before, after: editor.transactions.candidateState, end, left: this.selected }
  }

  /** False when another text is pasted, elsewhere, or after another change. */
  putBack(text: string): boolean {
    const { cut, kivo } = this
    if (cut?.text !== text || cut.after !== kivo.editor.transactions.candidateState) return false
    if (cut.left !== this.selected) return false
    kivo.transact(() => applyEdit(kivo, cut.after, { records: cut.before, caret: cut.end }))
    return true
  }

  private endOfSelection(): Place | null {
    const { selection } = this.kivo.editor
    const { table, range } = selection.tableContext ?? {}
    const cell = range && table?.cellAt(range.endRow, range.endColumn)?.firstChild
    if (cell) return placeOf({ path: contentPath(cell), offset: cell.text.length })
    const ends = selection.getTextSelection()
    return ends && placeOf(inOrder(ends)[1])
  }

  private get selected(): string {
    return JSON.stringify(this.kivo.editor.selection.getSelectionState())
  }
}
