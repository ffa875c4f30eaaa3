import { EVENT_KEYS } from '../../config/constants'
import type { BlockCursor, Engine, SearchHighlight } from '../../engine'
import { BREAK_TAG, onOneLine } from '../../inline/oneLine'
import { isTable, isTableCell } from '../../selection/tableBlocks'
import { type BlockState, emptyStates } from '../../state/blockState'
import { takeKey } from '../../utils/events'
import { isOsx } from '../../utils/platform'
import { entryOffset } from '../base/arrowKeys'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import type { Table } from '../gfm/table/table'
import type { TableBodyCell } from '../gfm/table/tableCell'
import { insertBreakTag } from '../keys/breakTag'
import { leaveRow, noteLine, takeRow, typedRowOf, withCells } from '../typed/typedRows'
import { Format } from './formattedText'

/** The text of a table's cell: one line of Markdown, and never anything else than text. */
export class TableCellContent extends Format {
  constructor(kivo: Engine, text: string) {
    super(kivo, text, 'table.cell.content', 'pk-table-cell-content')
  }

  get table(): Table {
    const table = this.closestBlock('table')
    if (isTable(table)) return table
    throw new Error(`${this.blockName} is in no table`)
  }

  private get cell(): TableBodyCell {
    if (isTableCell(this.parent)) return this.parent
    throw new Error(`${this.blockName} is in no cell`)
  }

  override getAnchor(): Table {
    return this.table
  }

  override fitText(text: string): string {
    return onOneLine(text, BREAK_TAG)
  }

  /**
   * In a file, the backslash before a bar is no part of a cell's text, not even in code and formulas. So it goes as soon as it
   * is written; but a line that begins with a bar may become a row, and is read as one.
   */
  override checkInlineUpdate(): void {
    if (/^[ >]*\\?\|/.test(this.text)) return
    const escapes = [...this.text.matchAll(/\\[\\|]/g)].filter(([signs]) => signs === '\\|')
    const changes = escapes.map(({ index }) => ({ start: index, end: index + 1, insert: '' }))
    if (changes.length > 0) this.editBeside(changes)
  }

  override update(cursor?: BlockCursor | null, highlights?: readonly SearchHighlight[]): void {
    super.update(cursor, highlights)
    if (isTableCell(this.parent)) this.parent.table?.makeRoom(this.parent)
  }

  override inputHandler(event: InputEvent | CompositionEvent): void {
    noteLine(this, this.text)
    super.inputHandler(event)
    if (typedRowOf(this) !== null) this.kivo.editor.undecidedText.waitAsWhole(this)
  }

  override leaveText(): void {
    leaveRow(this)
  }

  override recordsWhenLeft(records: readonly BlockState[]): readonly BlockState[] {
    return withCells(this, records)
  }

  protected override enterHandler(event: KeyboardEvent): void {
    this.kivo.editor.closers.leave()
    if (event.shiftKey) {
      insertBreakTag(this, event)
      return
    }
    if (takeRow(this, event)) return
    takeKey(event)
    const { cell, table, kivo } = this
    if (isOsx ? event.metaKey : event.ctrlKey) {
      kivo.editor.history.markInputBoundary('insertParagraph', '\n')
      moveCaret(table.insertRow(cell.rowOffset + 1), 0)
    } else {
      moveCaret(this.cellInRow(1, 0) ?? this.textBelow(), 0)
    }
  }

  /** Up and down always go to another row. */
  protected override arrowHandler(event: KeyboardEvent): void {
    const { columnOffset } = this.cell
    if (event.key === EVENT_KEYS.ArrowUp) {
      takeKey(event)
      const target = this.cellInRow(-1, columnOffset) ?? this.table.previousContentInContext(true)
      moveCaret(target, target?.text.length ?? 0)
    } else if (event.key === EVENT_KEYS.ArrowDown) {
      takeKey(event)
      const target = this.cellInRow(1, columnOffset) ?? this.textBelow()
      moveCaret(target, target ? entryOffset(target, event) : 0)
    } else {
      super.arrowHandler(event)
    }
  }

  protected override tabHandler(event: KeyboardEvent): void {
    takeKey(event)
    moveCaret(event.shiftKey ? this.previousContentInContext(true) : this.nextContentInContext(true), 0)
  }

  protected override backspaceHandler(event: KeyboardEvent): void {
    if (this.getCursor()?.end.offset !== 0) {
      super.backspaceHandler(event)
      return
    }
    takeKey(event)
    // Who holds the key empties this cell, and no other.
    if (event.repeat) return
    const { cell, table, kivo } = this
    if (cell === table.cellAt(0, 0) && table.isEmpty()) {
      kivo.editor.history.cutoff()
      moveCaret(table.replaceWith(createBlock(kivo, emptyStates.paragraph)).content, 0)
    } else {
      const previous = this.previousContentInContext(true)
      moveCaret(previous, previous?.text.length ?? 0)
    }
  }

  /** What follows is not joined to a cell. */
  protected override deleteHandler(event: KeyboardEvent): void {
    const cursor = this.getCursor()
    if (cursor?.isCollapsed && cursor.end.offset === this.text.length) event.preventDefault()
    else super.deleteHandler(event)
  }

  private cellInRow(distance: -1 | 1, column: number): Content | null {
    return this.table.cellAt(this.cell.rowOffset + distance, column)?.firstChild ?? null
  }

  /** The text after the table. At the end of the document there is room for one. */
  private textBelow(): Content | null {
    const { kivo, table, scrollPage } = this
    const next = table.nextContentInContext(true)
    return next ?? scrollPage?.insertBefore(createBlock(kivo, emptyStates.paragraph)).content ?? null
  }
}

/** The browser scrolls to the caret only when it moves it itself. */
function moveCaret(target: Content | null, offset: number): void {
  target?.setCursor(offset, offset, true)
  target?.domNode.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' })
}
