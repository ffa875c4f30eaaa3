/** What stands in braces, with others in it. */
export const GROUP = '\\{(?:[^{}]|\\{(?:[^{}]|\\{(?:[^{}]|\\{[^{}]*\\})*\\})*\\})*\\}'
/** Code, in which nothing is a command. */
export const CODE = '\\\\begin\\{(verbatim|lstlisting|minted)\\}.*?\\\\end\\{\\1\\}'

const LONG_TABLE = new RegExp(`${CODE}|(\\\\begin\\{longtable\\}.*?)(?=\\\\end\\{longtable\\})`, 'gs')
const HEAD_OR_FOOT = /(\\end(?:firsthead|head|foot|lastfoot))(?![a-z])/
/** Text without an end to its table would need more memory than an expression gets. */
const LONGEST_TABLE = 1_000_000
const OTHER_THAN_TABLE = '(?!\\\\(?:begin|end)\\{(?:tabular|longtable)).'
const INNER_TABLE = `\\\\begin\\{tabular\\}(?:\\[[^\\]]*\\])?\\s*${GROUP}((?:${OTHER_THAN_TABLE}){0,${LONGEST_TABLE}})\\\\end\\{tabular\\}`
/** What has several lines in a cell. */
const LINES = new RegExp(
  `${INNER_TABLE}|\\\\(?:makecell|shortstack|thead|parbox(?:\\[[^\\]]*\\])*\\s*\\{[^{}]*\\})\\*?\\s*(?:\\[[^\\]]*\\])?\\s*(${GROUP})`,
  'gs',
)
const OUTER_TABLE = new RegExp(
  `${CODE}|(?<=\\\\begin\\{(?:tabular|longtable))(?:${OTHER_THAN_TABLE}|${INNER_TABLE}){0,${LONGEST_TABLE}}(?=\\\\end\\{(?:tabular|longtable))`,
  'gs',
)
/** Or code, in which a table is none. */
const TABLE = new RegExp(`${CODE}|(\\\\begin\\{(?:tabular|longtable)\\}(?:\\[[^\\]]*\\])?)(${GROUP})`, 'gs')
const END_OF_LINE = /\\\\(?:\[[^\]]*\])?\s*|(?<!\\)&/g
/** A column, with what stands before or after each of its cells, or between two. */
const COLUMN = new RegExp(
  `[@!]\\s*${GROUP}|<\\s*(${GROUP})|(?:>\\s*(${GROUP}))?\\s*([a-z])(?:\\[[^\\]]*\\])?(?:\\s*${GROUP})*`,
  'gi',
)
const COMMENT = /(?<!\\)%.*\n/g

/** A text in LaTeX with tables that pandoc can read. It takes one for text when it does not know one of its columns. */
export const readableTables = (text: string): string =>
  text
    .replace(LONG_TABLE, (all: string, _code, table = '') => (table ? withOneHead(table) : all))
    .replace(OUTER_TABLE, (all: string, code?: string) => (code ? all : all.replace(LINES, inOneLine)))
    .replace(TABLE, (all: string, _code, start = '', columns = '') =>
      start ? `${start}{${plainColumns(columns.slice(1, -1).replace(COMMENT, ''))}}` : all,
    )

/** A table over several pages without what each of them repeats. Pandoc would take it for rows, and lose the cell behind it. */
function withOneHead(table: string): string {
  const [head = '', ...parts] = table.split(HEAD_OR_FOOT)
  if (!parts[0]?.endsWith('head')) return table
  const rows = parts.pop() ?? ''
  const foot = parts.at(-1)?.endsWith('foot') ? (parts.at(-2) ?? '') : ''
  const hasWords = foot.includes('{') || foot.includes('&')
  return `${head}\\endhead${hasWords ? `${rows.replace(/\\\\\s*$/, '')}\\\\${foot}` : rows}`
}

/** Pandoc knows those that are repeated. */
const plainColumns = (columns: string): string =>
  /\*\s*\{/.test(columns)
    ? columns
    : columns.replace(COLUMN, (_, after = '', before = '', kind = '') => {
        if (!kind) return hasText(after) ? `<${after}` : ''
        const start = hasText(before) ? `>${before}` : ''
        if (/[rSD]/.test(kind) || before.includes('\\raggedleft')) return `${start}r`
        return start + (kind === 'c' || before.includes('\\centering') ? 'c' : 'l')
      })

/** Whether more than commands stands there. Behind these, pandoc would lose a cell that covers several columns. */
const hasText = (group: string): boolean => /[^\s{}]/.test(group.replace(/\\[a-z]+(?:\s*\{[^{}]*\})*/gi, ''))

/** Pandoc would take the lines of a cell for rows, or refuse the whole text. */
const inOneLine = (_: string, table = '', lines = ''): string =>
  `\\/{${(table || lines).replace(END_OF_LINE, ' ')}}`
