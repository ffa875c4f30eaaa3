/*
 * Checks heading slugs: an emoji is dropped after trimming, so the space behind it becomes a
 * leading hyphen.
 */
import { expect, test } from 'vitest'
import { generateGithubSlug } from './headingSlug'

test.each([
  ['Step 1: Install', 'step-1-install'],
  ['  A --  B ', 'a-b'],
  ['snake_case Ünïcödé', 'snake_case-ünïcödé'],
  ['標題\u3000一', '標題-一'],
  ['🎉 Party', '-party'],
])('%s', (heading, slug) => {
  expect(generateGithubSlug(heading)).toBe(slug)
})
