/*
 * Rebuilds a table and tells the callback in which column each cell begins, counting the columns
 * that earlier cells of the row and taller ones above take up.
 */
import type { Element, Row, TableContent } from '#common/pandocTree'

type Rewrite = (blocks: readonly Element[], column: number) => readonly Element[]

/** A table with the blocks of each of its cells rewritten. */
export function mapCells(table: TableContent, rewrite: Rewrite): TableContent {
  const [attributes, caption, columns, [headName, head], bodies, [footName, foot]] = table
  // Each call starts with nothing covered, so a tall cell cannot reach from one group of rows into
  // the next.
  const rewritten = (rows: readonly Row[]) => rewrittenRows(rows, columns.length, rewrite)
  return [
    attributes,
    caption,
    columns,
    [headName, rewritten(head)],
    bodies.map(
      ([name, count, headRows, rows]) => [name, count, rewritten(headRows), rewritten(rows)] as const,
    ),
    [footName, rewritten(foot)],
  ]
}

function rewrittenRows(rows: readonly Row[], width: number, rewrite: Rewrite): readonly Row[] {
  /** For each column, how many rows the cell in it still covers. */
  const covered = Array<number>(width).fill(0)
  return rows.map(([name, cells]): Row => {
    let column = 0
    const row = cells.map(([attributes, alignment, height, span, blocks]) => {
      // Beyond the last column the count is undefined, which ends the search.
      while (covered[column]) column++
      covered.fill(height, column, column + span)
      return [attributes, alignment, height, span, rewrite(blocks, column)] as const
    })
    // A cell of height 2 in column 0 leaves 1 here, so the next row's first cell begins in column
    // 1.
    for (const [index, count] of covered.entries()) covered[index] = Math.max(count - 1, 0)
    return [name, row]
  })
}
