/*
 * Checks in a browser what keys do in and around headings, with Markdown before and after as the
 * measure. Each row holds the keys, the source they are pressed in and the expected result.
 */
import { expect, test } from 'vitest'
import { press } from '../../testing/press'

// One "|" stands for the caret and two enclose a selection, while quoted keys are typed as text.
// So Enter in "## T|itl|e" first drops "itl", then leaves "## T" with "e" in a paragraph below. If
// nothing of the title remains before the caret, as in "|Tit|le" over "===", the heading itself is
// gone.
test.each([
  // The marks of a line stay with the heading, the rest of its title goes below.
  ['Enter', '## Ti|tle ##', '## Ti ##\n\n|tle'],
  ['Enter', '## Title #|#', '## Title #\n\n|#'],
  ['Enter ArrowUp "x"', '## |Title', 'x|\n\n## Title'],
  ['Enter', '## T|itl|e', '## T\n\n|e'],
  ['Enter', '#|# T|itle', '#\n\n|itle'],
  ['Enter', '# |', '|'],
  ['Enter', '> - # a|b', '> - # a\n>   |b'],
  ['Enter', 'Ti|tle\n===', 'Ti\n===\n\n|tle'],
  ['Enter ArrowUp "x"', '|Title\n===', 'x|\n\nTitle\n==='],
  ['Enter', '|Tit|le\n===', '|le'],
  ['Shift+Enter', '# a|b', '# a<br/>|b'],
  ['Shift+Enter', '## |ab', '## <br/>|ab'],
  ['ArrowLeft ArrowLeft Shift+Enter', '## |ab', '## <br/>|ab'],
  ['Shift+Enter', 'a|b\n===', 'a\n|b\n==='],
  ['Shift+Enter Shift+Enter', 'a|b\n===', 'a\n===\n\n|b'],
  ['Home Backspace', '### Title| ###', '|Title'],
  ['Home Backspace', '# 1. Title|', '|1. Title'],
  ['Backspace', '## |Title', '|Title'],
  ['Backspace', '|Title\n---', '|Title'],
  ['Home Backspace Backspace', 'a\n\n# b|', 'a|b'],
  ['Delete', '# a|\n\nb\nc', '# a|b c'],
  ['Delete', '# a|\n\n# b', '# a|\n\n# b'],
  ['Delete', '## a ##|\n\nb', '## a|b ##'],
  ['Backspace', '## a ##\n\n|b', '## a|b ##'],
  ['Delete', 'a|\n===\n\nb\nc', 'a|b\nc\n==='],
  ['Tab "x"', '# a|b', '# ax|b'],
  ['Shift+Tab "x"', 'a|b\n===', 'ax|b\n==='],
  ['ArrowDown', 'a|\n\n## b', 'a\n\n## |b'],
  ['"#"', '#| a', '##| a'],
  ['Home "#"', '# a|', '#|# a'],
  ['Home "xy"', '## a|', '## xy|a'],
  ['Home "(x) "', '## a|', '## (x) |a'],
  ['Home <👍> "x"', '## a|', '## 👍x|a'],
  ['Home ">"', '# a|', '> |# a'],
  ['"# " "a" Enter "b"', '|', '# a\n\nb|'],
])('%s in %j', async (keys, before, after) => {
  expect(await press(keys, before)).toBe(after)
})
