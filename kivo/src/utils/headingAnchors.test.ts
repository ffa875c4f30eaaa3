/*
 * Checks how headings become anchors and how links find them again.
 */
import { expect, test } from 'vitest'
import { generateGithubSlug, HeadingAnchors } from './headingAnchors'

test.each([
  ['Step 1: Install', 'step-1-install'],
  ['  A --  B ', 'a-b'],
  ['snake_case Ünïcödé', 'snake_case-ünïcödé'],
  ['標題\u3000一', '標題-一'],
  ['🎉 Party', '-party'],
])('%s', (heading, slug) => {
  expect(generateGithubSlug(heading)).toBe(slug)
})

test('every form of an anchor finds its heading, and no id stands for two', () => {
  const texts = ['Tea & cake', 'Usage', 'Café', 'Usage', 'Tea cake', '!', 'Usage 1', 'Tea & cake', '?']
  const anchors = new HeadingAnchors([...texts.map((text) => ({ text })), { text: 'Usage', id: 'café' }])
  expect(anchors.ids.map((id) => anchors.find(id))).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9])
  // The second "Usage" takes usage-1, so "Usage 1" moves on to usage-1-1. An id given in HTML
  // comes before names, so café leads to the last heading. "100%" cannot be decoded, is looked up
  // as written and finds nothing.
  const found = ['tea--cake', 'tea--cake-1', 'tea-cake', 'usage', 'usage-1', 'usage-1-1', 'caf%C3%A9', '100%']
  expect(found.map((anchor) => anchors.find(anchor))).toEqual([0, 7, 4, 1, 3, 6, 9, -1])
})
