/*
 * Checks cutRange by reading Markdown into records, cutting between two places and writing the
 * result back with the caret marked. The large suite pairs each start with each end and puts the
 * expected text together from what the two leave, so a new row is tried against the whole other
 * list. The smaller tests pin what that scheme does not express: rules, the marks of headings,
 * cells of one table and a cut of the whole document.
 */
import { describe, expect, test } from 'vitest'
import { readWithCaret, writeWithCaret } from '../testing/caretInMarkdown'
import { cutRange } from './cutRange'
import { placeOf, pointOf } from './recordTree'

const OPTIONS = { githubAlerts: true, footnote: true }

/** Cuts between two marks and leaves one where the caret is. */
function cut(markdown: string): string {
  const { records, points } = readWithCaret(markdown, '¦', OPTIONS)
  const [start, end] = points.map(placeOf)
  if (!start || !end) throw new Error('Two marks are needed')
  const result = cutRange(records, start, end)
  return writeWithCaret({ records: result.records, points: [pointOf(result.caret)] }, '¦', OPTIONS)
}

const TABLE = '| x | y |\n| --- | --- |\n| z | w |'

/** Where a cut starts, and what it leaves there; "+" is where text from below joins. */
const STARTS: readonly (readonly [name: string, before: string, left: string])[] = [
  ['a paragraph', 'a¦b', 'a¦+'],
  ['a heading', '# a¦b #', '# a¦+'],
  ['an underlined heading', 'a¦b\n===', 'a¦+\n==='],
  ['an item', '- x\n- a¦b\n- y', '- x\n- a¦+'],
  ['a nested item', '- x\n  1. a¦b\n  2. y', '- x\n  1. a¦+'],
  ['a task', '- [x] a¦b\n  - [ ] y', '- [x] a¦+'],
  ['a quote', '> a¦b\n>\n> y', '> a¦+'],
  ['an alert', '> [!TIP]\n> a¦b\n>\n> y', '> [!TIP]\n> a¦+'],
  ['a footnote', '[^1]: a¦b\n\n    y', '[^1]: a¦+'],
  ['code', '```js\na¦b\n```', '```js\na¦\n```'],
  ['a language', '```j¦s\nab\n```', 'j¦+'],
  ['a formula', '$$\na¦b\n$$', '$$\na¦\n$$'],
  ['HTML', '<p>\na¦b</p>', '<p>\na¦'],
  ['a cell', TABLE.replace('x', 'a¦b'), '| a¦+ |     |\n| --- | --- |\n|     |     |'],
  // Nothing is left of these.
  ['the start of a paragraph', '¦a', ''],
  ['the start of a list', '- ¦a\n- x', ''],
  ['the start of code', '```\n¦a\n```', ''],
  ['the start of a table', TABLE.replace('x', '¦a'), ''],
]

/** Where a cut ends, what is left there, and what of it can join the text above, with what then stays below. */
const ENDS: readonly (readonly [
  name: string,
  before: string,
  left: string,
  joined?: string,
  below?: string,
])[] = [
  ['a paragraph', 'c¦d', '¦d', 'd', ''],
  ['a heading', '# c¦d #', '# ¦d #', 'd', ''],
  ['an underlined heading', 'c¦d\n===', '¦d\n===', 'd', ''],
  ['an item', '+ x\n+ c¦d\n+ y', '+ ¦d\n+ y', 'd', '+ y'],
  ['an item with a list', '+ c¦d\n  + y', '+ ¦d\n  + y', 'd', '+ y'],
  ['a nested item', '+ x\n  + c¦d\n  + y\n+ z', '+ ¦d\n+ y\n+ z', 'd', '+ y\n+ z'],
  ['a quote', '> x\n>\n> c¦d\n>\n> y', '> ¦d\n>\n> y', 'd', '> y'],
  ['a footnote', '[^2]: c¦d\n\n    y', '[^2]: ¦d\n\n    y', 'd', '[^2]: y'],
  ['code', '```js\nc¦d\n```', '```js\n¦d\n```'],
  ['a language', '```j¦s\ncd\n```', '```¦s\ncd\n```'],
  ['a formula', '$$\nc¦d\n$$', '$$\n¦d\n$$'],
  ['a cell', TABLE.replace('y', 'c¦d'), '|     | ¦d  |\n| --- | --- |\n| z   | w   |'],
]

const withoutCaret = (markdown = ''): string => markdown.replace('¦', '')

describe.each(STARTS)('a cut from %s', (_, start, leftAbove) => {
  test.each(ENDS)('into %s', (_name, end, leftBelow, joined, below) => {
    // Text joins only when the end has some to give and the start has a "+" for it: "# a¦b #" into
    // the item "+ c¦d" leaves "# a¦d" and below it "+ y". Without a join the "+" is dropped.
    const joins = joined !== undefined && leftAbove.includes('+')
    const above = leftAbove.replace('+', joins ? joined : '')
    // There is one caret: it stays above if anything is left there, and only otherwise keeps its
    // mark below.
    const blocks = above ? [above, joins ? below : withoutCaret(leftBelow)] : [leftBelow]
    // An empty part drops out, as when a joined paragraph leaves nothing below.
    const expected = [...blocks, 'end'].filter(Boolean).join('\n\n')
    expect(normalize(cut(`${start}\n\nbetween\n\n${end}\n\nend`))).toBe(normalize(expected))
  })
})

/** Without what depends on the neighbours: blank lines, and the width of tables. */
const normalize = (markdown: string): string =>
  markdown.replace(/\n\n/g, '\n').replace(/ +\|/g, ' |').replace(/-+ \|/g, '--- |')

test.each<[string, [number, number], [number, number], string]>([
  ['rules stay when the cut begins behind them', [0, 3], [1, 1], '---\n\n¦b\n\n---\n\nc'],
  ['rules go when it ends in them', [1, 1], [2, 2], '---\n\na¦\n\nc'],
  ['rules stay when it ends before them', [1, 1], [2, 0], '---\n\na¦\n\n---\n\nc'],
])('%s', (_, [first, start], [last, end], after) => {
  const { records } = readWithCaret('---\n\nab\n\n---\n\nc', '¦', OPTIONS)
  // Offset 3 is the end of the rule "---": a cut from there keeps the rule, while one that ends at
  // offset 2, inside the second rule, takes that rule away.
  const result = cutRange(records, { at: [first], offset: start }, { at: [last], offset: end })
  expect(writeWithCaret({ records: result.records, points: [pointOf(result.caret)] }, '¦', OPTIONS)).toBe(
    after,
  )
})

test.each([
  ['# ¦a\n\nb\n\n- ¦c\n  - d', '- ¦c\n  - d'],
  ['# ¦a\n\nb\n\n## ¦c', '## ¦c'],
  ['# ¦a\n\nb¦c', '¦c'],
  ['# a¦b\n\nc¦d', '# a¦d'],
  ['# ¦a\n\nb\n\nc¦\n\nd', '¦\n\nd'],
])('only a whole title takes the marks of a heading along: %j', (before, after) => {
  // From "# ¦a" the title goes whole and its marks with it, so the next text keeps its own kind;
  // from "# a¦b" the heading stays and takes in "d".
  expect(cut(before)).toBe(after)
})

test('cells between two cells of a table are emptied, and all of a document leaves one paragraph', () => {
  // Here "d" joins "a" within the table, "x" between them is emptied, and "y" behind the end
  // stays.
  expect(normalize(cut('| a¦b | x |\n| --- | --- |\n| c¦d | y |'))).toBe('| a¦d | |\n| --- | --- |\n| | y |')
  expect(cut('- ¦a\n\n| b | c¦ |\n| --- | --- |')).toBe('¦')
  // The cut begins inside the rule, so it moves on to the start of the table; the only cell is cut
  // whole, the table goes with it, and the caret stands in an empty paragraph before "b".
  expect(cut('-¦--\n\n| x¦ |\n| --- |\n\nb')).toBe('---\n\n¦\n\nb')
})
