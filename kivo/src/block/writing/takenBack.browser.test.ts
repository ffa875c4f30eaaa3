/*
 * Types markers that begin a block, takes the block back with undo or Backspace, and compares the
 * Markdown that results. A marker that stays as text is expected with a backslash, so that it
 * cannot be read as a block again.
 */
import { expect, test } from 'vitest'
import { press } from '../../testing/press'

// One undo leaves the typed blank: two more after "12. " make three, while a second undo takes
// that blank too. Backspace keeps "12. " as text, but nothing of "1. ".
test.each([
  ['"12. " Control+z "Mai"', '|', '12\\. Mai|'],
  ['"12. " Control+z Control+z " Mai"', '|', '12\\. Mai|'],
  ['"12. " Control+z "  Mai"', '|', '12\\.   Mai|'],
  ['"12. " Backspace "Mai"', '|', '12\\. Mai|'],
  ['"12. " Backspace "Mai"', '11. a\n\n|', '11. a\n\n12\\. Mai|'],
  ['"1. " Backspace "Mai"', '|', 'Mai|'],
  ['Enter Enter "- " Backspace', '- a|\n  - b', '- a\n\n|\n\n- b'],
  ['"- " Control+z "a" Enter "b"', '|', '\\- a\n\nb|'],
  ['"#" Control+z " a"', '|', '\\# a|'],
  ['"> " Control+z "a"', '|', '\\> a|'],
  ['"> " Control+z', '|# a', '# >|a'],
  ['"---" Control+z Enter "a"', '|', '\\---\n\na|'],
  ['"[x] " Control+z "b"', '- a\n- |', '- a\n- \\[x] b|'],
  ['"```js" Enter Control+z Enter "a"', '|', '\\```js\n\na|'],
  ['"$$" Enter Control+z Enter "a"', '|', '\\$$\n\na|'],
  ['"<div>" Enter Control+z Enter "a"', '|', '\\<div>\n\na|'],
  ['"12. " Control+z Control+Shift+z "Mai"', '|', '12. Mai|'],
])('%s in %j', async (keys, before, after) => {
  // The "|" is part of the compared string, so a caret in the wrong place fails a row even when
  // its text is right.
  expect(await press(keys, before, { preferLooseListItem: false })).toBe(after)
})
