/*
 * Pins down what two sanitizer configurations let through, by comparing whole output strings.
 */
import { expect, test } from 'vitest'
import { EXPORT_SANITIZE_CONFIG, sanitize, TOC_SANITIZE_CONFIG } from './sanitize'

// Input first, then the expected output. A `javascript:` address costs the link its `href` but not
// its text, while `file:`, relative and fragment addresses stay. `math` goes together with its
// content.
test.each([
  ['<a href="file:///a.md">a</a>', '<a href="file:///a.md">a</a>'],
  ['<a href="javascript:alert(1)">a</a>', '<a>a</a>'],
  ['<a href="docs/a.md">a</a><a href="#top">b</a>', '<a href="docs/a.md">a</a><a href="#top">b</a>'],
  ['<p data-align="right" data-x="1" contenteditable="true">a</p>', '<p data-align="right">a</p>'],
  ['<math><mi>x</mi></math><svg><circle r="1"></circle></svg>', '<svg><circle r="1"></circle></svg>'],
])('an export keeps of %s what is safe', (html, clean) => {
  expect(sanitize(html, EXPORT_SANITIZE_CONFIG)).toBe(clean)
})

// The link is unwrapped and its `code` stays, the image vanishes, and the `span` loses its class.
test('an entry of a table of contents keeps its emphasis and nothing that acts', () => {
  const html = '<strong>a</strong> <a href="#b"><code>b</code></a> <img src="c.png"><span class="d">d</span>'
  expect(sanitize(html, TOC_SANITIZE_CONFIG)).toBe('<strong>a</strong> <code>b</code> <span>d</span>')
})
