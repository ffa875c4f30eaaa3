/*
 * Clicks a footnote's arrow in a long document, then checks the scroll position and the caret
 * behind the reference.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { openEditor, textWithCaret } from '../../testing/editor'

test('the arrow of a footnote leads the caret to a reference that is far from the window', async () => {
  const filler = 'Some text.\n\n'.repeat(400)
  // The code span holds the same characters but is no reference, so the search has to pass over
  // it.
  const kivo = openEditor(`\`[^1]\`\n\n${filler}far[^1]\n\n${filler}[^1]: note\n`, { footnote: true })
  onTestFinished(() => kivo.destroy())
  kivo.editor.finishOpening()
  kivo.domNode.querySelector<HTMLElement>('.pk-footnote-backlink')?.click()
  await vi.waitFor(() => {
    const top = document.getElementById('noteref-1')?.getBoundingClientRect().top
    expect(top).toBeGreaterThanOrEqual(0)
    expect(top).toBeLessThan(innerHeight)
  }, 60_000)
  expect(textWithCaret(kivo)).toBe('far[^1]|')
})
