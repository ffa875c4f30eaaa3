/*
 * Checks that a list of 500 items, and an item of 500 blocks, are drawn only in part, which the
 * `strong` elements present reveal, and that edits at number 350 still work and can be undone.
 */
import { expect, test, vi } from 'vitest'
import { TestPage } from '../../testing/press'

test('items of a long list are drawn when they come near, and can leave it', async () => {
  const items = Array.from({ length: 500 }, (_, index) => `- **${index}**${index === 350 ? '|' : ''}`)
  const page = new TestPage(items.join('\n'))
  const { domNode } = page.kivo
  const drawn = (): (string | null)[] =>
    [...domNode.querySelectorAll('strong')].map((text) => text.textContent)
  expect([drawn().includes('0'), drawn().includes('345')]).toEqual([true, false])
  domNode.querySelectorAll('.pk-item-group')[8]?.scrollIntoView()
  await vi.waitFor(() => expect(drawn()).toContain('345'), 60_000)

  await page.press('Enter "x" Enter Enter "y"')
  expect(page.shown.slice(page.shown.indexOf('- **350'))).toMatch(
    /^- \*\*350\*\*\n- x\n\ny\|\n\n- \*\*351\*\*\n/,
  )
  // The second `Enter` after `x` ends the list there. Items 351 to 499 form a new one of 149,
  // below the 200 from which a list counts as long, so all of them are drawn.
  const tail = domNode.querySelectorAll('ul')[1]
  expect(tail?.querySelectorAll('strong')).toHaveLength(149)
  page.expectAllCanBeUndone()
  page.close()
})

test('so are the blocks of a long item', async () => {
  const blocks = Array.from({ length: 500 }, (_, index) => `  **${index}**${index === 350 ? '|' : ''}`)
  const page = new TestPage(`- a\n\n${blocks.join('\n\n')}`)
  const { domNode } = page.kivo
  expect(domNode.querySelectorAll('strong').length).toBeLessThan(300)
  await page.press('Enter "x"')
  expect(page.shown).toContain('\n\n  **350**\n\n  x|\n\n  **351**\n')
  page.expectAllCanBeUndone()
  page.close()
})
