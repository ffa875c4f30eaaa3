/*
 * Converts the first block of a page by a menu label and compares the text and its selection
 * marks, then restores quotes from parsed HTML.
 */
import { expect, test } from 'vitest'
import { TestPage } from '../../testing/press'
import { convertGithubAlert } from './githubAlertConversion'
import { restoreAlertQuotes } from './githubAlertHtml'

// A list below the marker gives the alert a blank line after it, hence the empty "> " line in the
// second row. The last two rows stay unchanged: a list cannot be converted, and a quote with meta
// is not a plain one.
test.each([
  ['a paragraph', 'a|b', 'github-alert NOTE', '> [!NOTE]\n> a|b'],
  ['a quote that begins with a list', '> - a|', 'github-alert note', '> [!NOTE]\n> \n> - a|'],
  ['an alert', '> [!WARNING]\n> a|b|', 'github-alert CAUTION', '> [!CAUTION]\n> a|b|'],
  ['an alert', '> [!WARNING]\n> a\n>\n> b|', 'block-quote', '> a\n>\n> b|'],
  ['an alert', '> [!WARNING]\n> a\n>\n> - b|', 'paragraph', 'a\n\n- b|'],
  ['a paragraph in a list', '- a|', 'github-alert NOTE', '- a|'],
  ['a quote between fences', '>>>\na|\n>>>', 'github-alert NOTE', '>>>\na|\n>>>'],
])('%s %j becomes %s', (_, before, label, after) => {
  const page = new TestPage(before, { githubAlerts: true, multilineBlockquote: true })
  const block = page.kivo.editor.scrollPage?.find(0)
  if (block) convertGithubAlert(block, label)
  expect(page.shown).toBe(after)
  page.expectAllCanBeUndone()
  page.close()
})

test('copied alerts become the quotes that they are in Markdown', () => {
  const restored = (source: string) => {
    const { body } = new DOMParser().parseFromString(source, 'text/html')
    restoreAlertQuotes(body)
    return body.innerHTML
  }
  const html = (classes: string) =>
    `<div class="${classes}"><p class="markdown-alert-title">Warning</p><p>a</p></div>`
  expect(restored(html('markdown-alert markdown-alert-warning'))).toBe(
    '<blockquote><p>[!WARNING]</p><p>a</p></blockquote>',
  )
  // Without a class for its type the alert is skipped before its title is removed, so the HTML
  // stays whole.
  expect(restored(html('markdown-alert'))).toBe(html('markdown-alert'))
})
