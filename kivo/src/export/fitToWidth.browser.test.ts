/*
 * Checks in a real browser that wide tables and formulas fit an exported page. Each test renders
 * Markdown with `showExport` at a fixed width and compares the boxes of the laid-out parts, so the
 * results depend on the fonts that `beforeAll` adds first.
 */
import '../assets/style.css'
import { beforeAll, expect, test } from 'vitest'
import { showExport } from '../testing/showExport'
import { PAGE_STYLE } from './baseStyles'

// A host has the fonts of the exported page. Without them, the measured text could be in others of the same name.
beforeAll(() => {
  document.head.appendChild(document.createElement('style')).textContent = PAGE_STYLE
})

/**
 * The last cell is one word of 210 letters. The line feed at the start is needed too: the list
 * case turns it into the item `- a`.
 */
const TABLE = `
| Option | Format | Default | Description |
|---|---|---|---|
| \`maxLength\` | boolean | 30000 | ${'a long description '.repeat(20)} |
| b | b | b | ${'address'.repeat(30)} |`

test.each([
  ['only the longest word', 700, TABLE, 1],
  ['only the longest word in a list', 700, TABLE.replaceAll('\n', '\n  ').replace('\n', '- a\n'), 1],
  ['only the longest word of a narrow page, in smaller letters', 360, TABLE, 1],
  ['none of many columns', 700, `${'| category '.repeat(8)}|\n${'|---'.repeat(8)}|`, 0],
  ['all that are too long for a tiny page', 210, TABLE, 8],
])('a table breaks %s', async (_, width, markdown, broken) => {
  const article = await showExport(markdown, width)
  // Cells with several words may wrap anyway, so they do not count.
  const words = [...article.querySelectorAll('td, th')].filter(
    ({ textContent }) => !/\s/.test(textContent.trim()),
  )
  const inLines = words.filter((cell) => {
    const range = document.createRange()
    range.selectNodeContents(cell)
    // One line of text is lower than two font sizes, two lines are higher. On the tiny page the
    // four headers, `maxLength`, `boolean`, `30000` and the address break, which makes 8; each `b`
    // stays whole.
    return range.getBoundingClientRect().height > 2 * Number.parseFloat(getComputedStyle(cell).fontSize)
  })
  expect(inLines.map(({ textContent }) => textContent)).toHaveLength(broken)
  expect(article.ownerDocument.documentElement.scrollWidth).toBe(width)
})

const SUM = Array.from({ length: 16 }, (_, index) => `a_{${index}}x_{${index}}`).join('+')

test.each([
  SUM,
  `\\frac{${SUM}}{2}`,
  `\\text{${'a long text '.repeat(8)}}`,
  `${SUM}\\tag{1}`,
  `\\frac{${SUM}}{2}\\tag{1}`,
  `\\frac{${SUM}}{2}\\tag{a long name}`,
])('a page has room for the whole of %j', async (formula) => {
  // KaTeX accepts `\tag` in display formulas only, so the inline copy goes without it.
  const article = await showExport(`$$\n${formula}\n$$\n\na $${formula.replace(/\\tag.*/, '')}$`, 500)
  const page = article.getBoundingClientRect()
  for (const part of article.querySelectorAll('.base, .tag')) {
    const { left, right } = part.getBoundingClientRect()
    expect([left >= page.left, right <= page.right]).toEqual([true, true])
  }
})

test('the number of a long formula stands behind all of its lines, and ends with the last one', async () => {
  const article = await showExport(`$$\n\\int_0^1+${SUM}\\tag{a long name}\n$$`, 500)
  const number = article.querySelector('.tag')?.getBoundingClientRect()
  const formula = article.querySelector('.katex-display')?.getBoundingClientRect()
  expect(number?.bottom).toBeLessThan((formula?.bottom ?? 0) + 5)
  const ends = Array.from(article.querySelectorAll('.base'), (part) => part.getBoundingClientRect().right)
  expect(number?.left).toBeGreaterThanOrEqual(Math.max(...ends))
})

test('the lines of a long formula keep apart, and a short one takes no more room', async () => {
  const fractions = Array.from({ length: 16 }, () => '\\frac{ax^2}{b+c}').join('+')
  const article = await showExport(`$$\n${fractions}\n$$\n\na\n\n$$\n\\frac{a}{b}\\tag{1}\n$$\n\nb`, 500)
  const parts = Array.from(article.querySelectorAll('.base, p'), (part) => part.getBoundingClientRect())
  // Parts with the same top share a line, and the first of them stands for it.
  const lines = parts.filter(({ top }, index) => top !== parts[index - 1]?.top)
  const distances = lines.slice(1).map(({ top }, index) => Math.round(top - (lines[index]?.bottom ?? 0)))
  // Six lines give five distances: two within the long formula, then those around `a`, the short
  // formula and `b`.
  expect(distances).toEqual([8, 8, 16, 16, 16])
})
