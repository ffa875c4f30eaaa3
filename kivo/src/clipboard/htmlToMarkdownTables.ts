/*
 * Adds Turndown rules that build a pipe table from the inside out: cells bring their closing bar,
 * the row sets the opening one, and sections pass rows on unchanged.
 */
import type TurndownService from 'turndown'

const ALIGNMENTS = new Map([
  ['left', ':---'],
  ['center', ':---:'],
  ['right', '---:'],
])

/** Writes tables as such. The first row is the header, and a cell is one line. */
export function addTableRules(service: TurndownService): void {
  service.addRule('tableCell', {
    filter: ['th', 'td'],
    replacement: (content) => ` ${cellText(content)} |`,
  })
  service.addRule('tableRow', {
    filter: 'tr',
    replacement: (content, row) => {
      // Found by position, so a table without thead gets its line of marks too.
      const isHeader = row.closest('table')?.querySelector('tr') === row
      const marks = [...row.children].map((cell) => ` ${alignmentOf(cell)} |`).join('')
      return `|${content}\n${isHeader ? `|${marks}\n` : ''}`
    },
  })
  service.addRule('tableSection', {
    filter: ['thead', 'tbody', 'tfoot'],
    replacement: (content) => content,
  })
  service.addRule('table', { filter: 'table', replacement: (content) => `\n\n${content}\n\n` })
}

/**
 * Trimming comes first, or blank lines around a paragraph would become breaks at the cell's edges.
 */
const cellText = (content: string): string =>
  content
    .trim()
    .replace(/(?: {2})?\n\s*/g, '<br/>')
    .replace(/\|/g, '\\|')

function alignmentOf(cell: Element): string {
  const alignment = cell instanceof HTMLElement ? cell.style.textAlign || cell.getAttribute('align') : ''
  // Other values, such as justify, give plain dashes.
  return ALIGNMENTS.get(alignment?.toLowerCase() ?? '') ?? '---'
}
