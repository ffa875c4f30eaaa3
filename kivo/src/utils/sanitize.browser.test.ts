import { describe, expect, test } from 'vitest'
import { EXPORT_SANITIZE_CONFIG, PREVIEW_SANITIZE_CONFIG } from '../config/sanitizeConfig'
import { sanitize } from './sanitize'

test.each([
  ['<title>a <b>c</b></title>', '&lt;title&gt;a <b>c</b>&lt;/title&gt;'],
  ['<b onclick="x()" contenteditable>a</b>', '<b>a</b>'],
  ['<a href="javascript:x()">a</a>', '<a>a</a>'],
])('%s', (html, safe) => {
  expect(sanitize(html, PREVIEW_SANITIZE_CONFIG, false)).toBe(safe)
})

describe('no style sheet of a document reaches the application', () => {
  test.each([
    '<STYLE>* { color: red }</STYLE>',
    '<style title=">">* { color: red }</style>',
    '<style title="<">* { color: red }</style>',
    '<p>a</p><style>* { color: red }',
    '<title><style>* { color: red }</style></title>',
    '<svg><style>* { color: red }</style></svg>',
  ])('%s', (html) => {
    const element = document.createElement('div')
    element.innerHTML = sanitize(html, PREVIEW_SANITIZE_CONFIG, false)
    expect(element.querySelector('style')).toBeNull()
  })
})

test('without HTML everything is text', () => {
  expect(sanitize('<b>a</b>', PREVIEW_SANITIZE_CONFIG, true)).toBe('&lt;b&gt;a&lt;/b&gt;')
})

test('exported HTML may point to files', () => {
  const html = '<a href="file:///a.md">a</a>'
  expect(sanitize(html, EXPORT_SANITIZE_CONFIG, false)).toBe(html)
  expect(sanitize(html, PREVIEW_SANITIZE_CONFIG, false)).toBe('<a>a</a>')
})
