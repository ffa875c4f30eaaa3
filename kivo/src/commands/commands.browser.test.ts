/*
 * Checks the commands that act on blocks, inline formats, table cells and images by running them
 * on short Markdown texts and comparing what comes out. In these texts | marks the caret, or two
 * of them the ends of a selection, and ¦ does so where the pipes of a table would be mistaken for
 * it. Rows with marks compare text and selection in one string through runCommand. The test for
 * selected cells drives a TestPage itself and compares the Markdown alone.
 */
import { describe, expect, test } from 'vitest'
import type { ParagraphAction } from '../config/actions'
import type { Kivo } from '../kivo'
import { TestPage } from '../testing/press'
import { runCommand } from '../testing/runCommand'

/**
 * Replacing the fence in this text with a string pattern changes the first match only, so the rows
 * get the mark at the opening fence while the closing one stays whole.
 */
const CODE = '```\n\n```'

describe('a paragraph command', () => {
  // Choosing the level that a heading already has makes it a paragraph: "heading 2" turns ## abc
  // ## into abc. A # at the end of a text gets a backslash when the text becomes a heading, or it
  // would be read as closing marks. The number of a one-item list can be part of its text, so 12.
  // Mai becomes a bullet with 12\. Mai, whereas the numbers of a list of two are dropped.
  test.each<[ParagraphAction, string, string]>([
    ['heading 1', 'ab|cde', '# ab|cde'],
    ['heading 1', '## ab|c ##', '# ab|c ##'],
    ['heading 2', '## ab|c ##', 'ab|c'],
    ['heading 1', 'ab |', '# ab |'],
    ['heading 1', '# ab |', 'ab |'],
    ['heading 2', 'a\nb|', '## a b|'],
    ['heading 2', 'a #|', '## a \\#|'],
    ['heading 2', '## a| \\##', 'a| ##'],
    ['upgrade heading', 'a #|\n---', '# a \\#|'],
    ['heading 2', '> - a|b', '> - ## a|b'],
    ['upgrade heading', 'a|b', '###### a|b'],
    ['upgrade heading', '# a|', '# a|'],
    ['upgrade heading', 'a|b\n---', '# a|b'],
    ['degrade heading', '###### a|b', 'a|b'],
    ['degrade heading', 'a|', 'a|'],
    ['paragraph', '> # a|b', '> a|b'],
    ['paragraph', 'a|b\n===', 'a|b'],
    ['paragraph', '---|\n\na', '|\n\na'],
    ['blockquote', 'a|b', '> a|b'],
    ['blockquote', '# a|b', '# ab\n\n> |'],
    ['blockquote', '> a|b\n>\n> c', 'a|b\n\nc'],
    ['blockquote', '> > a|b', '> a|b'],
    ['blockquote', '- a|b', '- > a|b'],
    ['blockquote', 'a|\n\n- b\n\nc|d', '> |a\n>\n> - b\n>\n> cd|'],
    ['blockquote', '- a|a\n- b|b\n\nc', '> - |aa\n> - bb|\n\nc'],
    ['blockquote', '> a|a\n>\n> b|b\n>\n> c', 'a|a\n\nb|b\n\nc'],
    ['ul-bullet', 'a|b', '- a|b'],
    ['ul-bullet', '[ ] a|b', '- [ ] a|b'],
    ['ol-order', '[x] a|\n\nb|', '1. [x] |a\n2. b|'],
    ['ul-bullet', '|a\n\n|b', '- |a|\n\nb'],
    ['ul-bullet', '- a\n- b|b\n- c', 'a\n\nb|b\n\nc'],
    ['ul-bullet', '- a\n  - b|b', '- a\n\n  b|b'],
    ['ul-bullet', '1. a\n2. b|b', '- a\n- b|b'],
    ['ul-bullet', '- a\n  1. b|b', '- a\n  - b|b'],
    ['ol-order', '> - a|b\n> - c', '> 1. a|b\n> 2. c'],
    ['ol-order', '- a|a\n- b|b', '1. a|a\n2. b|b'],
    ['ul-task', '3. a|\n\n4. b', '- [ ] a|\n\n- [ ] b'],
    ['ul-bullet', '12. Mai|', '- 12\\. Mai|'],
    ['ol-order', '- [x] a|\n- [ ] b', '1. a|\n2. b'],
    ['ul-task', 'a|\n\n# b\n\nc|', '- [ ] |a\n- [ ] \n  # b\n- [ ] c|'],
    ['ol-order', '> a|\n>\n> b|', '> 1. |a\n> 2. b|'],
    ['pre', 'a|b', `ab\n\n${CODE.replace('```', '```|')}`],
    ['pre', '|', CODE.replace('```', '```|')],
    ['pre', 'a|\n\n- b|', '```|\na\n\n- b\n```'],
    ['pre', '```js\na|b\n```', 'a|b'],
    ['pre', '```\n|- a\n- b\n```', '|- a\n\\- b'],
    ['hr', 'a|', 'a\n\n---\n\n|'],
    ['hr', '# |', '---\n\n|'],
    ['html', '|', '<div>\n|\n</div>'],
    ['mathblock', '|', '$$\n|\n$$'],
    ['vega-lite', 'a|', 'a\n\n```vega-lite\n|\n```'],
    ['front-matter', 'a|', '---\n|\n---\n\na'],
    ['front-matter', '---\na: 1\n---\n\nb|', '---\na: 1\n---\n\nb|'],
    ['table', 'a|', 'a|'],
    ['loose-list-item', '- a|\n- b', '- a|\n\n- b'],
    ['loose-list-item', '> - a\n>\n>   - b|\n>\n> - c', '> - a\n>   - b|\n> - c'],
    ['reset-to-paragraph', '- [x] a\n- [ ] b|b\n  - c', 'a\n\nb|b\n\n- c'],
    ['reset-to-paragraph', '12. Mai|', '12\\. Mai|'],
    ['reset-to-paragraph', '[^1]: a|\n\n    b', 'a|\n\nb'],
  ])('%s in %j', (type, before, expected) => {
    // The footnote option serves the row with [^1]:, whose two blocks are taken out of the
    // definition.
    expect(runCommand(before, (kivo) => kivo.updateParagraph(type), { footnote: true })).toBe(expected)
  })

  // With alerts on, "paragraph" in a quoted heading removes the quote and keeps the heading; the
  // same input in the table above keeps the quote and loses the heading.
  test.each<[ParagraphAction, string, string]>([
    ['github-alert TIP', 'a|b', '> [!TIP]\n> a|b'],
    ['github-alert TIP', '- a|', '- a|'],
    ['paragraph', '> [!NOTE]\n> a|b\n>\n> c', 'a|b\n\nc'],
    ['paragraph', '> # a|b', '# a|b'],
    ['blockquote', '> [!NOTE]\n> - a|b', '> - a|b'],
    ['blockquote', 'a|\n\n> [!NOTE]\n> b|', '> |a\n>\n> > [!NOTE]\n> > b|'],
  ])('%s in %j, with alerts', (type, before, expected) => {
    expect(runCommand(before, (kivo) => kivo.updateParagraph(type), { githubAlerts: true })).toBe(expected)
  })
})

// Each text is switched for itself, so one command can make b strong and take the marks off c.
// Rules and code blocks between the ends are passed over, and a link across two texts changes
// nothing, as it has a single address.
test.each([
  ['strong', 'a|b|c', 'a**|b|**c'],
  ['strong', 'a|b\n\nc|d', 'a**|b**\n\n**c|**d'],
  ['strong', '> a|b\n>\n> **c**|d', '> a**|b**\n>\n> c|d'],
  ['strong', '|## ab|', '## **|ab|**'],
  ['strong', '## a |', '## a **|**'],
  ['em', '- a|b\n\n---\n\n```\nc\n```\n\nd|e', '- a*|b*\n\n---\n\n```\nc\n```\n\n*d|*e'],
  ['link', 'a|b\n\nc|d', 'a|b\n\nc|d'],
  ['link', 'a|b|c', 'a[b](|)c'],
] as const)('%s in %j', (type, before, expected) => {
  expect(runCommand(before, (kivo) => kivo.format(type))).toBe(expected)
})

test.each<[string, (kivo: Kivo) => void, number, string]>([
  ['bold', (kivo) => kivo.format('strong'), 0, '| **a** | b   |\n| ----- | --- |\n| c     | d   |'],
  ['bold', (kivo) => kivo.format('strong'), 1, '| **a** | b   |\n| ----- | --- |\n| **c** | d   |'],
  ['a link', (kivo) => kivo.format('link'), 0, '| [a]() | b   |\n| ----- | --- |\n| c     | d   |'],
  [
    'another paragraph',
    (kivo) => kivo.insertParagraph('after', 'x'),
    1,
    '| a   | b   |\n| --- | --- |\n| c   | d   |\n\nx',
  ],
])('%s for selected cells', (_, command, row, after) => {
  const page = new TestPage('| a¦ | b |\n| --- | --- |\n| c | d |')
  // Both ends lie in the first column: focus row 0 selects one cell, which is formatted as a text
  // selection, and row 1 selects two, which go through the path for several cells.
  const [anchor, focus] = [
    { row: 0, column: 0 },
    { row, column: 0 },
  ]
  page.kivo.setSelection({ kind: 'table', tablePath: [0], anchor, focus })
  command(page.kivo)
  // The Markdown of the document ends with a line break that the expected texts leave out.
  expect(page.kivo.getMarkdown()).toBe(`${after}\n`)
  page.close()
})

test.each([
  ['em', '**a|b**'],
  ['strong', '**a|** b'],
  ['u', 'a `b|`'],
  ['strong', '[a](b|c)'],
  ['em', '/*|*\n\n* a'],
] as const)('%s twice leaves %j', (type, text) => {
  // The Markdown is compared in here, against what the editor itself wrote before the first
  // switch; the caret is checked by the outer comparison.
  const switchTwice = (kivo: Kivo): void => {
    const saved = kivo.getMarkdown()
    kivo.format(type)
    kivo.format(type)
    expect(kivo.getMarkdown()).toBe(saved)
  }
  expect(runCommand(text, switchTwice)).toBe(text)
})

// Table sizes are cut to whole numbers and raised to at least two rows and one column: NaN rows
// give 2, and 1.5 columns give 1. The empty paragraph in the quote gives way to the table, while a
// text keeps its place above it. Deleting the block between two ordered lists joins them, so the
// second 1. becomes 2. In an image address a space is encoded, but an existing %20 is not encoded
// again.
test.each<[string, string, (kivo: Kivo) => void, string]>([
  ['duplicate', '- a|\n- b', (kivo) => kivo.duplicate(), '- a\n- b\n- a\n- |b'],
  ['insertParagraph', '- a|\n- b', (kivo) => kivo.insertParagraph('before', 'x'), '- |x\n\n  a\n\n- b'],
  ['insertParagraph', '- a|\n- b', (kivo) => kivo.insertParagraph('after', 'x', true), '- a\n- b\n\n|x'],
  [
    'insertParagraph',
    '---\na: 1|\n---\n\nb',
    (kivo) => kivo.insertParagraph('before'),
    '---\na: 1|\n---\n\nb',
  ],
  ['deleteParagraph', '- a\n- b\n\nc|', (kivo) => kivo.deleteParagraph(), '- a\n- |b'],
  ['deleteParagraph', '1. a\n\nb|\n\n1. c', (kivo) => kivo.deleteParagraph(), '1. |a\n2. c'],
  ['deleteParagraph', 'a|', (kivo) => kivo.deleteParagraph(), '|'],
  [
    'createTable',
    'a¦',
    (kivo) => kivo.createTable({ rows: 1, columns: 0 }),
    'a\n\n| ¦   |\n| --- |\n|     |',
  ],
  [
    'createTable',
    '> ¦',
    (kivo) => kivo.createTable({ rows: Number.NaN, columns: 1.5 }),
    '> | ¦   |\n> | --- |\n> |     |',
  ],
  ['insertImage', 'a|b', (kivo) => kivo.insertImage({ src: '/x y/sea.png' }), 'a![|sea|](/x%20y/sea.png)b'],
  [
    'insertImage',
    'a|b|',
    (kivo) => kivo.insertImage({ src: 'http://x.org/%20ü' }),
    'a![|b|](http://x.org/%20%C3%BC)',
  ],
  ['a correction', 'a teh| b', (kivo) => kivo.replaceCurrentWordInlineUnsafe('the', 'x'), 'a teh| b'],
])('%s in %j', (_, before, command, expected) => {
  expect(runCommand(before, command)).toBe(expected)
})
