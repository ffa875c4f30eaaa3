/**
 * What the pages of all formats have room for below a heading, in points. Pandoc writes pictures as large as they are, and
 * pages and the cells of tables cut them.
 */
const WIDTH = 430
const HEIGHT = 540
/** What a cell leaves free beside its picture. */
const CELL_PADDING = 12

/** Where a table begins, has a column and ends in each format, and the width and the height of a picture. */
const PARTS: Readonly<Record<string, RegExp>> = {
  docx: /(<w:tbl>)|(<w:gridCol )|(<\/w:tbl>)|(<(?:wp:extent|a:ext) cx=")(\d+)(" cy=")(\d+)/g,
  odt: /(<table:table )|(<table:table-column )|(<\/table:table>)|(<draw:frame [^<>]*svg:width=")([\d.]+)((?:pt|in)" svg:height=")([\d.]+)/g,
  rtf: /(?<!\\)(?:(\\trowd)|(\\cellx)|(\\row\b)|(\\picwgoal)(\d+)(\\pichgoal)(\d+))/g,
}

/** How many of a format's units make a point. */
const UNITS: Readonly<Record<string, number>> = { docx: 12_700, rtf: 20 }
const INCH = 1 / 72

/** A text of a format, in which no picture is larger than its page, or than its column when all are equal. */
export function withFittingPictures(text: string, target: string): string {
  const parts = PARTS[target]
  if (!parts) return text
  /** Those of the tables around the place, the outermost first. */
  const columns: number[] = []
  return text.replace(parts, (found, table, column, end, start, width, between, height) => {
    if (table) columns.push(0)
    else if (column) columns.push((columns.pop() ?? 0) + 1)
    else if (end) columns.pop()
    if (!start) return found
    const room = columns.reduce((left, count) => left / Math.max(count, 1) - CELL_PADDING, WIDTH)
    const unit = between.startsWith('in') ? INCH : (UNITS[target] ?? 1)
    const scale = Math.min((Math.max(room, CELL_PADDING) * unit) / width, (HEIGHT * unit) / height)
    const scaled = (length: string) => (Number(length) * scale).toFixed(unit > 1 ? 0 : 2)
    return scale < 1 ? start + scaled(width) + between + scaled(height) : found
  })
}
