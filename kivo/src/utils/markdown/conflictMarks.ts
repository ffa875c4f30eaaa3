const [OURS, BASE, THEIRS, END] = [/^<{7}(?: |$)/, /^\|{7}(?: |$)/, /^={7}$/, /^>{7}(?: |$)/]

/** Whether a line looks like one that git writes between the versions of a text that it could not merge. */
export const isConflictMark = (line: string): boolean =>
  [OURS, BASE, THEIRS, END].some((mark) => mark.test(line))

/** The rows of such lines, where a text has the whole set of them. */
export function conflictMarksIn(lines: readonly string[]): ReadonlySet<number> {
  const rows = new Set<number>()
  let open: number[] = []
  let hasTheirs = false
  for (const [row, line] of lines.entries()) {
    if (OURS.test(line)) [open, hasTheirs] = [[row], false]
    else if (open.length === 0 || !isConflictMark(line)) continue
    else if (!END.test(line)) {
      open.push(row)
      hasTheirs ||= THEIRS.test(line)
    } else if (hasTheirs) {
      for (const mark of [...open, row]) rows.add(mark)
      open = []
    }
  }
  return rows
}
