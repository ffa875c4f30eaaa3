/** Indentation is measured in columns: a tab reaches to the next multiple of this. */
export const TAB_STOP = 4

/** Indentation that makes code of a line, or keeps it in the paragraph above, whatever it begins with. */
export const CODE_INDENT = 4

const columnAfter = (column: number, character: string | undefined) =>
  character === '\t' ? column + TAB_STOP - (column % TAB_STOP) : column + 1

/** The columns that `prefix` spans when it begins at `startColumn`. */
export function indentationWidth(prefix: string, startColumn = 0): number {
  let column = startColumn
  for (const character of prefix) column = columnAfter(column, character)
  return column - startColumn
}

/** An indentation of exactly `columns` columns from `startColumn`, with as many tabs as fit. */
export function indentWithTabs(columns: number, startColumn = 0): string {
  const end = startColumn + columns
  const tabs = Math.floor(end / TAB_STOP) - Math.floor(startColumn / TAB_STOP)
  return tabs > 0 ? '\t'.repeat(tabs) + ' '.repeat(end % TAB_STOP) : ' '.repeat(columns)
}

/**
 * Takes up to `columns` columns of indentation from a line that begins at `startColumn`. Of a tab that reaches further,
 * the columns beyond stay as spaces.
 */
export function removeIndent(value: string, columns: number, startColumn = 0): string {
  const end = startColumn + columns
  let column = startColumn
  let index = 0
  while (column < end && (value[index] === ' ' || value[index] === '\t')) {
    column = columnAfter(column, value[index])
    index++
  }
  return ' '.repeat(Math.max(0, column - end)) + value.slice(index)
}
