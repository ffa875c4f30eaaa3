import { expect, test, vi } from 'vitest'
import { TestPage } from '../../testing/press'

test('items of a long list are drawn when they come near, and can leave it', async () => {
  const items = Array.from({ length: 500 }, (_, index) => `- **${index}**${index === 350 ? '|' : ''}`)
  const page = new TestPage(items.join('\n'))
  const { domNode } = page.kivo
  const isDrawn = (index: number): boolean =>
    domNode.querySelectorAll('li')[index]?.querySelector('strong') !== null
  expect([isDrawn(0), isDrawn(345), isDrawn(499)]).toEqual([true, false, false])
  domNode.querySelectorAll('li')[350]?.scrollIntoView()
  await vi.waitFor(() => expect(isDrawn(345)).toBe(true), 10_000)

  await page.press('Enter "x" Enter Enter "y"')
  expect(page.shown.slice(page.shown.indexOf('- **350'))).toMatch(
    /^- \*\*350\*\*\n- x\n\ny\|\n\n- \*\*351\*\*\n/,
  )
  const tail = domNode.querySelectorAll('ul')[1]
  expect(tail?.querySelectorAll('strong')).toHaveLength(149)
  page.expectAllCanBeUndone()
  page.close()
})
