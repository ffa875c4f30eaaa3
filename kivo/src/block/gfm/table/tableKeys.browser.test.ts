/*
 * Presses keys in tables written as Markdown and compares the Markdown that comes out. The caret
 * is written as ¦, since a plain bar would part two cells, and two of them enclose a selection.
 * The first group covers the keys within a table, the second how the caret leaves a table that
 * stands in a quote or a list, and the third how bars typed with backslashes are shown in a cell.
 */
import { describe, expect, test } from 'vitest'
import { press, TestPage } from '../../../testing/press'
import { expectReadAsShown } from '../../../testing/readAsShown'

/** A table with these rows, the first of them the header. An underscore is an empty cell. */
const table = (header: string, ...rows: string[]): string => {
  // Each space parts two cells, so no cell can hold one. Underscores go first and leave the space
  // beside them: "x _" becomes "x ", then "x | ", and at last a row whose second cell is empty.
  const line = (texts: string): string => `| ${texts.replaceAll('_', '').replaceAll(' ', ' | ')} |`
  // The dashes replace whole words, caret and underscore included, before line removes the
  // underscores. So "a¦ _" still gives two columns.
  return [line(header), line(header.replace(/\S+/g, '---')), ...rows.map(line)].join('\n')
}

/** With columns as narrow as they can be. */
const compact = (markdown: string): string => markdown.replace(/ +/g, ' ').replace(/-{3,}/g, '---')

/**
 * The rows without a caret, for cases in which it ends up outside the table.
 */
const AB = ['a b', 'c d'] as const

describe('in a table', () => {
  // Keys, the text before and the text after. A letter typed after the key shows where the caret
  // has gone: Enter and ArrowDown in the last row make a paragraph when nothing follows, while Tab
  // in the last cell stays there.
  test.each([
    ['Enter', table('a¦a b', 'c d'), table('aa b', '¦c d')],
    ['Enter', `${table('a b', 'c d¦')}\n\ne`, `${table(...AB)}\n\n¦e`],
    ['Enter "e"', table('a b', 'c¦ d'), `${table(...AB)}\n\ne¦`],
    ['Control+Enter "x"', table('a b¦', 'c d'), table('a b', 'x¦ _', 'c d')],
    ['Shift+Enter', table('a¦x b', 'c d'), table('a<br/>¦x b', 'c d')],
    ['Shift+Enter', table('a¦x¦z b', 'c d'), table('a<br/>¦z b', 'c d')],
    ['Tab', table('a¦ b', 'c d'), table('a ¦b', 'c d')],
    ['Tab', table('a b¦', 'c d'), table('a b', '¦c d')],
    ['Tab', `${table('a b', 'c d¦')}\n\ne`, `${table(...AB)}\n\n¦e`],
    ['Tab', table('a b', 'c d¦'), table('a b', 'c d¦')],
    ['Shift+Tab', table('a b', 'c¦ d'), table('a ¦b', 'c d')],
    ['Backspace', table('a b', 'cx¦ d'), table('a b', 'c¦ d')],
    ['Backspace', table('a b', '¦c d'), table('a b¦', 'c d')],
    ['Backspace', `e\n\n${table('¦a b', 'c d')}`, `e¦\n\n${table(...AB)}`],
    ['Backspace', table('¦a b', 'c d'), table('¦a b', 'c d')],
    ['Backspace "x"', `e\n\n${table('¦ _', '_ _')}`, 'e\n\nx¦'],
    ['Backspace', table('_ ¦', '_ _'), table('¦ _', '_ _')],
    ['Delete', table('¦xa b', 'c d'), table('¦a b', 'c d')],
    ['Delete', table('a¦ b', 'c d'), table('a¦ b', 'c d')],
    ['Delete', `${table('a b', 'c d¦')}\n\ne`, `${table('a b', 'c d¦')}\n\ne`],
    ['ArrowDown', table('a ¦b', 'c d'), table('a b', 'c ¦d')],
    ['Shift+ArrowDown', table('a ¦b', 'c d'), table('a b', 'c ¦d')],
    ['ArrowUp', table('a b', 'c d¦'), table('a b¦', 'c d')],
    ['ArrowUp', table('a b¦', 'c d'), table('a b¦', 'c d')],
    ['ArrowUp', `> e\n\n${table('a b¦', 'c d')}`, `> e¦\n\n${table(...AB)}`],
    ['ArrowDown', `${table('a b', '¦c d')}\n\n# e`, `${table(...AB)}\n\n# ¦e`],
    ['ArrowDown "e"', table('a b', '¦c d'), `${table(...AB)}\n\ne¦`],
    ['ArrowRight', table('a¦ b', 'c d'), table('a ¦b', 'c d')],
    ['ArrowLeft', table('a b', '¦c d'), table('a b¦', 'c d')],
    ['"- x"', table('¦ b', 'c d'), table('-x¦ b', 'c d').replace('x', ' x')],
    ['"|"', table('a¦ b', 'c d'), table('a\\|¦ b', 'c d')],
    ['<n に> <g ご>', table('a b', '¦ d'), table('a b', 'にご¦ d')],
  ])('%s in %j', async (keys, before, after) => {
    // Both sides are compacted, so the padding of the columns does not count.
    expect(compact(await press(keys, before))).toBe(compact(after))
  })
})

// The prefix is put on every line of the table but the first, which has its own in the template.
// An "x" without indentation at the end proves that the new paragraph stands outside the list.
test.each([
  ['ArrowDown', `> ${table('a', 'b¦').replaceAll('\n', '\n> ')}\n>\n> c`, /> ¦c$/],
  ['ArrowDown', `> ${table('a', 'b¦').replaceAll('\n', '\n> ')}\n\nc`, /\n\n¦c$/],
  ['ArrowDown "x"', `- ${table('a', 'b¦').replaceAll('\n', '\n  ')}`, /\n\nx¦$/],
  ['ArrowUp', `> c\n>\n> ${table('a¦', 'b').replaceAll('\n', '\n> ')}`, /^> c¦\n/],
])('%s leaves a table inside another block: %j', async (keys, before, after) => {
  expect(await press(keys, before)).toMatch(after)
})

// The literals double each backslash: '\\|' stands for the two keys \ and |. In code and formulas
// the bar is shown without its backslash. In plain text \| becomes a bar too, but a bar behind two
// backslashes keeps both.
test.each([
  ['a formula', '"$\\|x\\|$"', '$|x|$'],
  ['code', '"`a\\|b`"', '`a|b`'],
  ['a text', '"a\\\\|b \\| c"', 'a\\\\|b | c'],
  ['a row', '"| `a\\|b` |" Enter ArrowUp', '`a|b`'],
  ['what a deletion has joined', '"`a\\x|`" ArrowLeft ArrowLeft Backspace', '`a|`'],
])('the window shows %s with bars as the file means it', async (_, keys, text) => {
  const page = new TestPage('| a |\n| --- |\n| ¦ |')
  try {
    await page.press(keys)
    expect(page.kivo.editor.activeContentBlock?.text).toBe(text)
    expectReadAsShown(page.kivo)
    page.expectAllCanBeUndone()
  } finally {
    // The page is closed even if an expectation fails, so it does not stay behind for the next
    // case.
    page.close()
  }
})
