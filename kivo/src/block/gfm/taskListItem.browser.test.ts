/*
 * Clicks the boxes of tasks in a real page and checks which tasks are done, where they stand and
 * how they look. The stylesheet is loaded because the last test reads computed colours.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import '../../assets/style.css'
import type { KivoOptions } from '../../config/options'
import { TestPage } from '../../testing/press'

/**
 * The boxes count from 0 in document order: a, b, c, d, e. Only d is done at the start, and e
 * stands beside a, so no click on the others may reach it.
 */
const NESTED = '- [ ] a|\n  - [ ] b\n    - [ ] c\n  - [x] d\n- [ ] e'

/** Clicks the box of the task at `index`, counted through the document; returns which tasks are done then. */
async function check(index: number, markdown: string, options: Partial<KivoOptions>): Promise<string> {
  const page = new TestPage(markdown, options)
  const boxes = [...page.kivo.domNode.querySelectorAll<HTMLInputElement>('.pk-task-list-checkbox')]
  const box = boxes[index]
  if (box) await userEvent.click(box)
  // Collects the letter behind each ticked box, "ad" for a and d; without a tick there is no match
  // and the result is empty.
  const done =
    page.kivo
      .getMarkdown()
      .match(/(?<=\[x\] )\w/g)
      ?.join('') ?? ''
  page.expectAllCanBeUndone()
  page.close()
  return done
}

// With autoCheck, a click on c completes b, and as d is done already, a follows. A click on d
// unticks it, and a stays open.
test.each<[string, number, Partial<KivoOptions>, string]>([
  ['one task alone', 0, {}, 'ad'],
  ['the tasks below it', 0, { autoCheck: true }, 'abcd'],
  ['the tasks above it when all below are done', 2, { autoCheck: true }, 'abcd'],
  ['the tasks above it as not done', 3, { autoCheck: true }, ''],
  ['nothing while the document is read', 0, { readOnly: true }, 'd'],
])('a click checks %s', async (_, index, options, done) => {
  expect(await check(index, NESTED, options)).toBe(done)
})

test('checked tasks go behind the others, each in its order, but in numbered lists', async () => {
  const page = new TestPage('- [x] a|\n- [ ] b\n- [x] c\n- [ ] d\n\n1. [ ] e\n2. [ ] f', {
    autoMoveCheckedToEnd: true,
  })
  for (const index of [1, 4]) {
    // Looked up anew in each round, because the first click moves items. Ticking b sends d to the
    // front, but the four items still come first, so index 4 is e.
    const box = page.kivo.domNode.querySelectorAll('input')[index]
    if (box) await userEvent.click(box)
  }
  expect(page.shown).toBe('- [ ] d\n- [x] a\n- [x] b\n- [x] c\n1. [x] |e\n2. [ ] f')
  page.expectAllCanBeUndone()
  page.close()
})

test('a task whose text begins like a heading shows all of it', () => {
  const page = new TestPage('- [ ] # a #\n\nb|')
  const text = page.kivo.domNode.querySelector('.pk-content')
  // The null says that no part of the text is hidden as a marker.
  expect([text?.textContent, text?.querySelector('.pk-hide')]).toEqual(['# a #', null])
  page.close()
})

test('a done task looks done, and the open ones below it do not', () => {
  const page = new TestPage('- [x] a|\n  - [ ] b\n- [ ] c')
  // A colour of its own tells the text of done tasks from all other text. As b lies inside a, it
  // would show there too if it were inherited.
  page.kivo.domNode.style.setProperty('--editor-color-50', 'rgb(1, 2, 3)')
  const texts = [...page.kivo.domNode.querySelectorAll('.pk-paragraph')]
  expect(texts.map((text) => getComputedStyle(text).color === 'rgb(1, 2, 3)')).toEqual([true, false, false])
  page.close()
})
