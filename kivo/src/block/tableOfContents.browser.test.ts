/*
 * Checks the outline and the copy-link button of headings in a running editor. Items are compared
 * by identity as well as by content, because `getTOC` hands back the same objects while nothing
 * they depend on has changed.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../kivo'
import { openEditor } from '../testing/editor'
import { headingElement } from './tableOfContents'

let kivo: Kivo
afterEach(() => kivo.destroy())

test('the outline lists the top-level headings as they read', async () => {
  kivo = openEditor(
    '## **Bold** & [a link][x] ![alt](b.png) ##\n\n> # quoted\n\nTwo\nlines\n---\n\n# H^2^\n\n[x]: /x\n\nend',
  )
  const toc = kivo.getTOC()
  expect(toc).toMatchObject([
    {
      content: 'Bold & a link alt',
      contentHtml: '<strong>Bold</strong> &amp; a link alt',
      lvl: 2,
      githubSlug: 'bold-a-link-alt',
    },
    { content: 'Two lines', lvl: 2 },
    { content: 'H2', contentHtml: 'H<sup>2</sup>', lvl: 1 },
  ])
  expect(new Set(toc.map(({ slug }) => slug)).size).toBe(3)

  // Only the first heading's record changes here. Its block lives on and keeps its slug; the other
  // two items come from the cache.
  await userEvent.keyboard('{End}x')
  const changed = kivo.getTOC()
  expect(changed[0]?.slug).toBe(toc[0]?.slug)
  expect([changed[1] === toc[1], changed[2] === toc[2]]).toEqual([true, true])
  // Typing in the last paragraph leaves places, labels and features as they were, so even the list
  // is the same object.
  await userEvent.keyboard('{Control>}{End}{/Control}y')
  expect(kivo.getTOC()).toBe(changed)
  // Options are part of the cache key, so the unchanged record is parsed anew.
  kivo.setOptions({ superSubScript: false })
  expect(kivo.getTOC()[2]?.content).toBe('H^2^')
})

test.each([
  ['an undo', true],
  ['an undo that comes before anybody asks', false],
])('%s brings the outline back, with the headings that are there now', async (_, isAsked) => {
  kivo = openEditor('# One\n\n## [Two]\n\n[two]: /x')
  const contents = () => kivo.getTOC().map(({ contentHtml }) => contentHtml)
  const before = contents()
  await userEvent.keyboard('{Control>}aa{/Control}x')
  if (isAsked) expect(contents()).toEqual([])
  // The records return with new blocks. If nobody asked in between, the remembered outline still
  // holds the old headings, and the comparison with the page's children has to notice.
  kivo.undo()
  expect(contents()).toEqual(before)
  expect(kivo.getTOC().map((item) => headingElement(item)?.textContent)).toEqual(['# One', '## [Two]'])
})

test('a heading asks the host for a link and shows how it went, also to a reader', async () => {
  kivo = openEditor('a\n\nHeading\n===')
  kivo.setReadOnly(true)
  const copied = vi.fn()
  kivo.on('heading-copy-link', copied)
  const button = kivo.domNode.querySelector<HTMLElement>('.pk-copy-header-link')
  button?.focus()
  await userEvent.keyboard('{Enter}')
  expect(copied).toHaveBeenCalledExactlyOnceWith({
    key: kivo.getTOC()[0]?.slug,
    anchor: 'heading',
    onCopied: expect.any(Function),
  })

  vi.useFakeTimers()
  const report = copied.mock.lastCall?.[0].onCopied
  report(false)
  expect(button?.title).toBe('Copy failed. Please try again.')
  vi.advanceTimersByTime(1500)
  report(true)
  expect([button?.title, button?.className]).toEqual(['Copied', expect.stringContaining('pk-copy-success')])
  // Now 3000 ms after the first report but 1500 after the second: the later report has to start
  // the wait afresh. At 3000 after the second, the usual title is back.
  vi.advanceTimersByTime(1500)
  expect(button?.title).toBe('Copied')
  vi.advanceTimersByTime(1500)
  expect(button?.title).toBe('Copy anchor link to this heading')
  vi.useRealTimers()
})
