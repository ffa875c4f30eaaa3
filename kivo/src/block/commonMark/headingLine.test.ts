/*
 * Checks how a heading line is taken apart, given another level and split.
 */
import { expect, test } from 'vitest'
import { atxHeadingBody, atxHeadingBodyRange, changeAtxHeadingLevel, splitAtxHeading } from './headingLine'

test.each([
  ['  ## Title ##', 'Title', 5],
  ['# a #b #', 'a #b', 2],
  ['# a#', 'a#', 2],
  ['# #', '', 2],
  ['#', '', 1],
  ['#a', '#a', 0],
])('the title of %j is %j', (line, title, start) => {
  expect(atxHeadingBody(line)).toBe(title)
  // The range has to fit the title exactly: "  ## Title ##" gives 5 to 10.
  expect(atxHeadingBodyRange(line)).toEqual({ start, end: start + title.length })
})

test('a heading line gets another level and is split without losing its marks', () => {
  expect(changeAtxHeadingLevel('  ## Title ##', 4)).toBe('  #### Title ##')
  expect(changeAtxHeadingLevel('Title', 2)).toBe('## Title')
  expect(splitAtxHeading('## Title ##', 5, 6)).toEqual({ head: '## Ti', tail: 'le', suffix: ' ##' })
  // The selection ends at 10, behind the title's end at 8, so the remaining "#" becomes text.
  expect(splitAtxHeading('## Title ##', 5, 10)).toEqual({ head: '## Ti', tail: '#', suffix: '' })
})
