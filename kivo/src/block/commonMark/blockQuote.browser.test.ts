/*
 * Compares the spacing of the first 45 blocks in quotes of 50 and 300 paragraphs, one on each side
 * of the length at which layout changes, then edits the long one.
 */
import '../../assets/style.css'
import { expect, test } from 'vitest'
import { frames, textWith } from '../../testing/mouse'
import { TestPage } from '../../testing/press'

const quote = (paragraphs: number): string =>
  Array.from(
    { length: paragraphs },
    (_, index) => `> ${index === 3 ? '# ' : ''}text ${index}${index === 5 ? '|' : ''}`,
  ).join('\n>\n')

/** How far each block stands from the one before. */
function distances(page: TestPage): number[] {
  const tops = Array.from({ length: 45 }, (_, index) => {
    const text = textWith(page.kivo, index === 3 ? '# text 3' : `text ${index}`)
    return text.domNode.getBoundingClientRect().top
  })
  // After `slice(1)`, `index` points at the block before: tops of 10 and 42.4 give 32.
  return tops.slice(1).map((top, index) => Math.round(top - (tops[index] ?? 0)))
}

test('a long quote looks like a short one, and is edited like it', async () => {
  const short = new TestPage(quote(50))
  await frames()
  const expected = distances(short)
  short.close()
  const page = new TestPage(quote(300))
  await frames(5)
  expect(distances(page)).toEqual(expected)
  // Enter and `x` are taken back by the two Backspaces, so Delete then joins the next paragraph.
  await page.press('Enter "x" Backspace Backspace Delete')
  expect(page.shown).toContain('> text 5|text 6\n>\n> text 7')
  page.expectAllCanBeUndone()
  page.close()
})
