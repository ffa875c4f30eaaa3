/*
 * Runs HTML through `sanitize` with the export configuration and compares what is left: `file:`
 * and relative links stay, a `javascript:` address costs the link only its `href`, and MathML goes
 * with its content while SVG stays.
 */
import { expect, test } from 'vitest'
import { element } from './element'
import { EXPORT_SANITIZE_CONFIG, sanitize } from './sanitize'

test.each([
  ['<a href="file:///a.md">a</a>', '<a href="file:///a.md">a</a>'],
  ['<a href="javascript:alert(1)">a</a>', '<a>a</a>'],
  ['<a href="docs/a.md">a</a><a href="#top">b</a>', '<a href="docs/a.md">a</a><a href="#top">b</a>'],
  ['<p data-align="right" data-x="1" contenteditable="true">a</p>', '<p data-align="right">a</p>'],
  ['<math><mi>x</mi></math><svg><circle r="1"></circle></svg>', '<svg><circle r="1"></circle></svg>'],
])('an export keeps of %s what is safe', (html, clean) => {
  expect(element('div', '', sanitize(html, EXPORT_SANITIZE_CONFIG)).innerHTML).toBe(clean)
})
