/** Documents that are one long block, by the number of its lines, items, rows, paragraphs or words. */

export const lines = (count: number, line: (index: number) => string): string =>
  Array.from({ length: count }, (_, index) => line(index)).join('\n')

/**
 * `count` leaves out the two lines of the fence.
 */
export const code = (count: number): string =>
  `\`\`\`js\n${lines(count, (index) => `const line${index} = log('${index}', { level: 'info' }) // a line`)}\n\`\`\`\n`
/**
 * There is no blank line within, as Markdown would end the HTML block there.
 */
export const html = (count: number): string =>
  `<div>\n${lines(count, (index) => `<p>a line ${index}</p>`)}\n</div>\n`
/** Behind some prose, with text between its paragraphs. */
export const looseHtml = (count: number): string =>
  `${'Some prose.\n\n'.repeat(8)}<div>\n${lines(count, (index) => `<p>a line ${index}</p> and text`)}\n</div>\n`
/** Behind some prose as well. */
export const htmlTable = (rows: number): string =>
  `${'Some prose.\n\n'.repeat(8)}<table>\n${lines(rows, (index) => `<tr><td>cell ${index}</td><td>more</td><td>and more</td></tr>`)}\n</table>\n`
export const list = (count: number): string =>
  `${lines(count, (index) => `- an item of a long list, ${index}`)}\n`
/**
 * The heading and the line of dashes come on top of `rows`.
 */
export const table = (rows: number): string =>
  `| One | Two | Three |\n| --- | --- | --- |\n${lines(rows, (index) => `| cell ${index} | more | and more |`)}\n`

/**
 * Without blank lines between them all lines form a single paragraph, and each has a misspelt
 * word.
 */
export const poem = (count: number): string =>
  `${lines(count, (index) => `the evning falls on silent hills, ${index}`)}\n`
/**
 * One paragraph on a single line: three words made from `w` and the index give "w0 w1 w2".
 */
export const words = (count: number, word: (index: number) => string): string =>
  `${Array.from({ length: count }, (_, index) => word(index)).join(' ')}\n`
/**
 * The bare `>` parts the paragraphs without ending the quote, so two paragraphs take four lines.
 */
export const quote = (paragraphs: number): string =>
  `${lines(paragraphs, (index) => `> A paragraph of a quote, with some words in it, ${index}\n>`)}\n`
