/*
 * Presses keys in an editor that runs in a real browser and compares the Markdown source that
 * comes out, with "|" where the caret stands. The tables mostly hold the keys, the source before
 * and the source after, and hand them to press; TestPage or openEditor serve where a test needs
 * several steps, a click, an input method or an option. Lists that are typed from nothing are
 * expected without blank lines between their items, so these tests set preferLooseListItem to
 * false. A backslash behind a number, as in "12\. Mai", shows that it has stayed text and begins
 * no item.
 */
import { describe, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { openEditor } from '../../testing/editor'
import { click, pointAt } from '../../testing/mouse'
import { compose, press, TestPage } from '../../testing/press'

/** Types lines with Enter between them. */
const type = (lines: string, before = '|'): Promise<string> =>
  press(
    lines
      .split('\n')
      .map((line) => (line ? `"${line}"` : ''))
      .join(' Enter '),
    before,
    { preferLooseListItem: false },
  )

// No row uses Tab or Shift+Tab here: blanks and marks within the lines alone have to say on which
// level each one stands.
describe('lines that are typed as in a file', () => {
  test.each([
    ['bullets', '- a\n- b\n- c'],
    ['stars', '* a\n  * b\n* c'],
    ['tasks', '- [ ] a\n- [x] b\n- c\n- [ ] d'],
    ['levels of two blanks', '- a\n  - b\n    - c\n    - d\n  - e\n- f'],
    ['several marks', '> - a\n> - b\n>   - c'],
    ['a text below an item', '- a\n\n  b\n\n- c'],
    ['a text below inner items', '- a\n  - b\n\nc'],
    ['a quote in a quote', '> a\n>\n> > b\n> >\n> > c\n>\n> d'],
  ])('%s', async (_, lines) => {
    // What comes out is what was typed, although Enter has written part of it already. Behind "-
    // a", Enter begins the next item, so the "- " of "- b" is accepted as its marker and taken out
    // of the text, which leaves "b" instead of "- - b".
    expect(await type(lines)).toBe(`${lines}|`)
  })

  // The structure is that of the typed lines, but the source is written in the editor's own way.
  // Repeated "1." become 1, 2, 3, and levels of four blanks become levels of two. "* b" below "-
  // a" begins a list within the item that Enter has made, hence "- * b", and the later "- d"
  // returns to the outer list.
  test.each([
    ['the same number for every item', '1. a\n1. b\n1. c', '1. a\n2. b\n3. c|'],
    ['levels of four blanks', '- a\n    - b\n        - c\n    - d\n- e', '- a\n  - b\n    - c\n  - d\n- e|'],
    ['bullets below numbers', '1. a\n   - b\n   - c\n2. d', '1. a\n   - b\n   - c\n2. d|'],
    ['a list inside for another bullet', '- a\n* b\n* c\n- d', '- a\n- * b\n  * c\n- d|'],
    ['a paragraph for a line that goes on', '- a\n  b\n- c', '- a\n\n  b\n\n- c|'],
  ])('%s', async (_, lines, after) => {
    expect(await type(lines)).toBe(after)
  })
})

// Rows are the keys, the source before and the source after. Loaded lines such as "3. mai: a"
// parse as items, and an edit beside them must not count them anew. Only some of the lines that
// become text need a backslash: in CommonMark, a list can interrupt a paragraph only if it starts
// with 1, so "4. mai: b" right below "3\. mai: a" is text as it stands. Lists that do count from
// 1, such as "1. Januar" and "2. Februar", go on with 3.
test.each([
  ['Enter "x"', '3. mai: a\n4. mai: b|\n5. mai: c', '3\\. mai: a\n4. mai: b\n\nx|\n5. mai: c'],
  ['Home Shift+ArrowDown Delete', '3. mai: a|\n4. mai: b\n5. mai: c', '|4. mai: b\n5. mai: c'],
  ['Enter "x" Enter "6. mai: "', '3. mai: a\n4. mai: b|', '3\\. mai: a\n4. mai: b\n\nx\n\n6\\. mai: |'],
  ['Enter "4. mai: x"', '3. mai: a|\n5. mai: c', '3\\. mai: a\n\n4\\. mai: x|\n5. mai: c'],
  ['Home Backspace', '3. mai: a\n\n6. mai: c|', '3\\. mai: a|6. mai: c'],
  ['Enter "1. juni x"', '1. a|\n2. b', '1. a\n2. 1\\. juni x|\n3. b'],
  ['Enter "2. juni x"', '1. a|\n2. b', '1. a\n2. 2\\. juni x|\n3. b'],
  ['Enter "1. juni" Enter "5. juni"', '1. a|\n2. b', '1. a\n2. 1\\. juni\n3. 5\\. juni|\n4. b'],
  ['Home Backspace Enter', '3. mai\na|\n\n6. mai', '3\\. mai\n\n|a\n\n6\\. mai'],
  ['ArrowUp End Shift+Home "4. mai 2024"', '3. mai\n|a', '4\\. mai 2024|\na'],
  ['Enter Enter "x"', '1872. a|\n1880. b\n1914. c', '1872\\. a\n\nx|\n1880. b\n1914. c'],
  ['Enter "14. 6. x"', '12. 6. a\n13. 6. b|', '12\\. 6. a\n13. 6. b\n\n14\\. 6. x|'],
  ['"x"', '3. mai: a|\n5. mai: b', '3\\. mai: ax|\n5. mai: b'],
  ['Enter "x"', '- 5. Juni: a|\n- 9. Juni: b', '- 5\\. Juni: a\n- x|\n- 9\\. Juni: b'],
  ['Shift+Tab', '- a\n  - 2. Team|', '- a\n- 2\\. Team|'],
  ['Home Tab', '1. a\n2. Juni: b|\n3. c', '1. a\n   1. |Juni: b\n2. c'],
  ['Shift+Tab', '- a\n  - 5. Juni: b|', '- a\n- 5\\. Juni: b|'],
  ['Enter "x"', '1. Januar\n2. Februar|', '1. Januar\n2. Februar\n3. x|'],
  ['Enter "x"', '1. 1. a\n   2. b|\n2. 1. c', '1. 1. a\n   2. b\n   3. x|\n2. 1. c'],
])('%s changes no date in a diary or a chronicle from a file: %j', async (keys, before, after) => {
  expect(await press(keys, before)).toBe(after)
})

// A loaded list has no mark that was typed by hand, so nextLevel lets any of "-", "*" and "+"
// repeat it. The source keeps the "*" of the list and does not begin a second one for "-".
test.each([
  ['Enter "- b" Enter "- c"', '* a|', '* a\n* b\n* c|'],
  ['Enter Shift+Tab "- c"', '* a\n  * b|\n  * x\n* y', '* a\n  * b\n* c|\n  * x\n* y'],
])('any bullet repeats that of a list which somebody else has marked: %s', async (keys, before, after) => {
  expect(await press(keys, before)).toBe(after)
})

// What stood below the caret has to survive. A typed item goes between its neighbours, and the
// inner items of the one above move below the new one if that takes their place. "[ ] b" stays
// text in the last row, because Enter has begun a second paragraph there, and a box counts only in
// the first one of a task.
describe('a line that is typed in the middle of a list', () => {
  test.each([
    ['- b', '- a|\n- c', '- a\n- b|\n- c'],
    ['  - b', '- a|\n- c', '- a\n  - b|\n- c'],
    ['- b', '- a\n  - x|\n  - y\n- c', '- a\n  - x\n  - b|\n  - y\n- c'],
    ['- b', '- a|\n  - x\n- c', '- a\n  - b|\n  - x\n- c'],
    ['- [x] b', '- [ ] a|\n- [ ] c', '- [ ] a\n- [x] b|\n- [ ] c'],
    ['[x] b', '- [ ] a|c', '- [ ] a\n- [x] b|c'],
    ['!!! tip\n      b', '- x\n\n  a|', '- x\n\n  a\n\n  !!! tip\n\n      b|'],
    ['[ ] b', '- [x] a|\n  - [x] c', '- [x] a\n\n  [ ] b|\n\n  - [x] c'],
  ])('%s in %j', async (line, before, after) => {
    // The line break in front makes an empty first line, for which type presses nothing, so the
    // keys begin with Enter at the caret of the source before.
    expect(await type(`\n${line}`, before)).toBe(after)
  })
})

// The first Backspace deletes the selected word, the second one the empty paragraph. Then the two
// dates are neighbours, and both are escaped so that they don't become items of one list.
test('days whose text between them is deleted stay', async () => {
  expect(await press('Backspace Backspace', '14. Mai\n\n¦rain¦\n\n18. Mai')).toBe('14\\. Mai¦\n\n18\\. Mai')
})

// 5 does not follow 2, so the new line is no item. That shows that the numbers above it are words,
// too, and they become text with it. In the second row, "2. jan.: b" needs no backslash, as it
// goes on below a line of text.
test.each([
  ['the only entry makes text of both', 'a\n\n2. Mai|', 'a\n\n2\\. Mai\n\n5\\. Mai|'],
  ['days in a row makes text of all', '1. jan.: a\n2. jan.: b|', '1\\. jan.: a\n2. jan.: b\n\n5\\. Mai|'],
])('a date below %s in a diary from a file', async (_, before, after) => {
  expect(await press('Enter "5. Mai"', before)).toBe(after)
})

// Rows are the source before, the markers of the two typed lines and the source after. A number
// without blanks goes inside the item, whereas in the last row two blanks lead "b" in and their
// absence leads "c" out again.
test.each([
  ['- a|', '1.', '2.', '- a\n  1. b\n  2. c|'],
  ['1. a|', '1.', '2.', '1. a\n   1. b\n   2. c|'],
  ['- a|', '  -', '-', '- a\n  - b\n- c|'],
])(
  'below %j, %s and %s in lines of their own make a list as in a text',
  async (before, first, next, after) => {
    const keys = `Shift+Enter "${first} b" Shift+Enter "${next} c"`
    expect(await press(keys, before, { preferLooseListItem: false })).toBe(after)
  },
)

// The first Enter goes on in the quote, and the second one leaves the quote but not the item
// around it. Its blank lines make the list loose, which is why one stands before "- d" as well.
test('what follows a quote that was begun in a line of an item stays in that', async () => {
  const keys = 'Shift+Enter "> b" Enter Enter "c"'
  expect(await press(keys, '- a|\n- d')).toBe('- a\n\n  > b\n\n  c|\n\n- d')
})

// Rows are a name, the keys and the source after. Many names go on with the sentence of the row
// above, so their order matters. Whether a wrong number leaves the list depends on who wrote the
// one above: after a typed "1. Ann", "12. Ben" becomes a paragraph below the list, but after
// "Feste", whose 2 came from Enter, "12. Mai: Ben" is the text of item 3. In the first row,
// undoing reverts the conversion alone, since that is a step of its own, and so "- " remains as
// text.
test.each([
  ['undoing what was accepted leaves it as text', '"- a" Enter "- " Control+z "b"', '- a\n- \\- b|'],
  [
    'the wide blank that sets in a Japanese paragraph is text',
    '"- a" Enter Enter "\u3000b"',
    '- a\n\n\u3000b|',
  ],
  ['Backspace takes back no more than the marker', '"- a" Enter "- " Backspace', '- a\n\n|'],
  [
    'a number that is neither the first one nor the next stays',
    '"1. Ann" Enter "12. Ben"',
    '1. Ann\n\n12\\. Ben|',
  ],
  ['also below two in a row', '"3. a" Enter "4. b" Enter "7. c"', '3. a\n4. b\n\n7\\. c|'],
  [
    'it is the text of the next item where Enter has written the numbers',
    '"1. Plan" Enter "Feste" Enter "12. Mai: Ben" Enter "Ann"',
    '1. Plan\n2. Feste\n3. 12\\. Mai: Ben\n4. Ann|',
  ],
  [
    'all items may be typed with the first one, also below tasks',
    '"1. [ ] a" Enter "1. [x] b" Enter "1. c" Enter "1. d"',
    '1. [ ] a\n2. [x] b\n3. c\n4. d|',
  ],
  [
    'the number above it is a word, too, if it begins a list of its own',
    '"12. Mai" Enter "15. Mai" Enter "17. Mai"',
    '12\\. Mai\n\n15\\. Mai\n\n17\\. Mai|',
  ],
  [
    'a number behind it shows that both are words',
    '"3. 4. x" Enter "1. 05. 27" Enter "z"',
    '3\\. 4. x\n\n1\\. 05. 27\n\nz|',
  ],
  [
    'but a new list may begin with a name or a floor',
    '"1. August Meyer" Enter "x" Enter Enter "a" Enter "1. 2. floor" Enter "1. 2027. x"',
    '1. August Meyer\n2. x\n\na\n\n1. 2\\. floor\n2. 2027\\. x|',
  ],
  [
    'so does a month, also alone in its line',
    '"12. 6." Enter "rain" Enter "1. juli" Enter "sun" Enter "2. juli: sea" Enter "3. juli: x"',
    '12\\. 6.\n\nrain\n\n1\\. juli\n\nsun\n\n2\\. juli: sea\n\n3\\. juli: x|',
  ],
  [
    'also below a list that the 1. goes on with',
    '"1. a" Enter "b" Enter Enter "1. juli" Enter "x"',
    '1. a\n2. b\n\n1\\. juli\n\nx|',
  ],
  ['and below the line above it', '"Ann" Shift+Enter "1. juli 2024" Enter "x"', 'Ann\n1\\. juli 2024\n\nx|'],
  ['or another day', '"24. - 26. mai tur" Enter "x"', '24\\. - 26. mai tur\n\nx|'],
  ['without accents', '"8. maja" Enter "x"', '8\\. maja\n\nx|'],
  [
    'left by another key than Enter',
    '"1. a" Enter "b" Enter Enter "1. juli" ArrowUp',
    '1. a\n2. b|\n\n1\\. juli',
  ],
  ['or in its short form', '"8. jan. a" Enter "9. jan. b"', '8\\. jan. a\n\n9\\. jan. b|'],
  ['or before other words', '"sun" Home "2. juli: "', '2\\. juli: |sun'],
  ['but no longer word', '"1. Maier" Enter "Juliane" Enter "juli"', '1. Maier\n2. Juliane\n3. juli|'],
  ['a year is always one', '"2025. 01. 17. x" Enter "y"', '2025\\. 01. 17. x\n\ny|'],
  ['so is the same date typed twice', '"3. Juni" Enter "3. Juni"', '3\\. Juni\n\n3\\. Juni|'],
  [
    'and in an item, where it begins no list',
    '"- 12. Mai" Enter "15. Mai" Enter Tab "2. Juni" Enter "Ann"',
    '- 12\\. Mai\n- 15\\. Mai\n  - 2\\. Juni\n  - Ann|',
  ],
  [
    'and below an item that was set in by blanks',
    '"- Mai" Enter "  - 12. Mai" Enter "15. Mai"',
    '- Mai\n  - 12\\. Mai\n  - 15\\. Mai|',
  ],
  ['and below an item that begins with a number', '"- 1. Ann" Enter "15. Ben"', '- 1. Ann\n- 15\\. Ben|'],
  ['and beside a number that Tab has set in', '"1. Ann" Enter Tab "12. Ben"', '1. Ann\n   1. 12\\. Ben|'],
  ['and below a list that was left', '"12. a" Enter Enter Enter "15. b"', '12. a\n\n15\\. b|'],
  ['a marker that is typed later begins a list inside', '"- a" Enter "b" Home "- "', '- a\n- - |b'],
  [
    'Enter leaves one level for those who let it write the marks',
    '"> a" Enter "- b" Enter Enter "c"',
    '> a\n>\n> - b\n>\n> c|',
  ],
  ['a marker behind Tab is that of the inner item', '"- a" Enter Tab "- b"', '- a\n  - b|'],
  [
    'of another kind, it begins a list on that level',
    '"1. a" Enter Tab "- b" Enter "- c"',
    '1. a\n   - b\n   - c|',
  ],
  [
    'those who type no blanks stay on the level that Tab has chosen',
    '"- a" Enter Tab "- b" Enter "- c" Enter Shift+Tab "- d"',
    '- a\n  - b\n  - c\n- d|',
  ],
  [
    'an item that Enter has begun becomes one of the list to which Shift+Tab leads',
    '"1. a" Enter Tab "- [ ] b" Enter Shift+Tab "c" Enter Tab "d"',
    '1. a\n   - [ ] b\n2. c\n   1. d|',
  ],
  ['and so behind Shift+Tab', '"- a" Enter Tab "b" Enter Shift+Tab "1. c"', '- a\n  - b\n1. c|'],
])('%s', async (_, keys, after) => {
  // The document is empty at first, so all marks in the result come from the keys and none from a
  // loaded list.
  expect(await press(keys, '|', { preferLooseListItem: false })).toBe(after)
})

// Rows are a name, the keys, the source before and the source after. A marker without blanks must
// not be read as standing at column 0, which would pull it out to the outermost list. One of
// another kind begins a list in the item that Enter has made: "1. c" below "b" gives "- 1. c".
test.each([
  ['a date in a task', '"- [ ] a" Enter "1. Mai" Enter "b"', '|', '- [ ] a\n- [ ] 1. Mai\n- [ ] b|'],
  ['a task', '"- a" Enter Tab "b" Enter "- [ ] c" Enter "d"', '|', '- a\n  - b\n  - [ ] c\n  - [ ] d|'],
  ['a number', '"- a" Enter Tab "b" Enter "1. c" Enter "d"', '|', '- a\n  - b\n  - 1. c\n    2. d|'],
  [
    'a quote',
    '"- a" Enter Tab "b" Enter "> 50% c" Enter "d"',
    '|',
    '- a\n  - b\n  - > 50% c\n    >\n    > d|',
  ],
  [
    'a text below a quote',
    'Enter "> c" Enter Enter "d"',
    '- a\n\n  > b|',
    '- a\n\n  > b\n  >\n  > c\n\n  d|',
  ],
  ['a number among others', 'Enter "1. c"', '- a\n  - b|\n  - x\n- y', '- a\n  - b\n  - 1. c|\n  - x\n- y'],
  [
    'a text below inner items',
    '"- a" Enter Tab "b" Enter Enter "c" Enter Enter "d" Enter "e"',
    '|',
    '- a\n\n  - b\n\n  c\n\n- d\n\n- e|',
  ],
  [
    'a first item inside',
    'Enter "- c"',
    '1. a\n2. b|\n   - x\n   - y\n3. z',
    '1. a\n2. b\n   - c|\n   - x\n   - y\n3. z',
  ],
  [
    'one among its like',
    'Enter "- c"',
    '- a\n- b|\n  - x\n  - y\n- z',
    '- a\n- b\n  - c|\n  - x\n  - y\n- z',
  ],
  [
    'one of another kind above a text',
    'Enter Tab "- c" Enter "d"',
    '1. a|\n\n   b\n\n2. z',
    '1. a\n\n   - c\n   - d|\n\n   b\n\n2. z',
  ],
  ['or above others', 'Enter Tab "1. c"', '* a|\n  * x\n  * y', '* a\n  1. c|\n  * x\n  * y'],
])(
  'without blanks, %s stays on the level to which Enter and Tab have led',
  async (_, keys, before, after) => {
    expect(await press(keys, before, { preferLooseListItem: false })).toBe(after)
  },
)

// A marker may lead out to the outer list only if its line is the last thing in the inner one. "-
// c" below "- b" goes out when nothing follows, but stays inside when "- x" does, as that would
// otherwise be cut off from its list.
test.each([
  ['"2. c"', '1. a\n   - b|', '1. a\n   - b\n2. c|'],
  ['Enter "- c"', '- a\n  - b|', '- a\n  - b\n- c|'],
  ['Enter "- c"', '- a\n  - b|\n  - x', '- a\n  - b\n  - c|\n  - x'],
  ['"- c"', '- a\n  1. b|\n  2. x', '- a\n  1. b\n  2. - c|\n  3. x'],
])(
  'a marker of the list around goes on with that where nothing else follows: %s in %j',
  async (keys, before, after) => {
    // Enter is put before the keys of each row, so a row holds only what is typed in the new line.
    expect(await press(`Enter ${keys}`, before, { preferLooseListItem: false })).toBe(after)
  },
)

// While Enter has an item open below "2. a", "d" counts as the fourth. Once the line turns out to
// be no item of that list, "d" has to be 3 again, although its list now begins there.
test.each([
  ['"2. a" Enter "3. d" ArrowUp End Enter "   - b" Enter "* c"', '2. a\n   - b\n* c|\n3. d'],
  ['"2. a" Enter "3. d" ArrowUp End Enter "12. c"', '2. a\n\n12\\. c|\n\n3. d'],
])('the items below a line that ends their list keep their numbers: %s', async (keys, after) => {
  expect(await press(keys, '|', { preferLooseListItem: false })).toBe(after)
})

// Rows are a name, the source before, the keys and the source after. In an emptied item, its own
// marker is taken as a repetition: "2. zwei" in the second item leaves "zwei". Another bullet
// begins a list inside, and a number that is not that of the item, such as 12 in the first one,
// stays as its text.
test.each([
  ['an item', '- one\n- two|', 'Home Shift+End "- zwei"', '- one\n- zwei|'],
  ['the first one', '|', '"- tw" Backspace Backspace "- zwei" Enter "- drei"', '- zwei\n- drei|'],
  [
    'one with a number',
    '1. one\n2. two|\n3. three',
    'Home Shift+End "2. zwei"',
    '1. one\n2. zwei|\n3. three',
  ],
  ['a number that is meant', '1. one|', 'Home Shift+End "12. Mai"', '1. 12\\. Mai|'],
  ['one below another item', '1. one\n2. two|', 'Home Shift+End "1. Mai"', '1. one\n2. 1\\. Mai|'],
  [
    'a mark that is taken back',
    '- one\n- two|',
    'Home Shift+End "- " Backspace Backspace "zwei"',
    '- one\n- zwei|',
  ],
  ['a task', '- [ ] one\n- [ ] two|', 'Home Shift+End Delete "- [x] zwei"', '- [ ] one\n- [x] zwei|'],
  ['a quote', '> one|', 'Home Shift+End "> eins"', '> eins|'],
  ['a list inside, by another mark', '- a|', 'Backspace "* b"', '- * b|'],
  ['a list inside, by the mark of an empty item', '|', '"- - a"', '- - a|'],
])('%s that is emptied and typed anew stands where it was', async (_, before, keys, after) => {
  expect(await press(keys, before, { preferLooseListItem: false })).toBe(after)
})

// Each row is a list of lines of any length, which the test gets as separate arguments; its name
// shows the first two.
test.each([
  ['- Anna', '- Ben', '- me'],
  ['1. When?', '2. Who?', '3. Fish?'],
  ['- [ ] tea', '- [x] milk'],
  ['- Anna', '  - cake', '  - tea', '- Ben'],
])('%j, %j … stand as typed, though Shift+Enter ends their lines', async (...lines) => {
  // The line "all:" stays a paragraph of its own, so a blank line parts it from the list in the
  // expected source.
  const keys = lines.map((line) => `"${line}"`).join(' Shift+Enter ')
  const after = `\n${lines.join('\n')}|`
  expect(await press(`"all:" Shift+Enter ${keys}`, '|', { preferLooseListItem: false })).toBe(
    `all:\n${after}`,
  )
  // Without a line above, the list begins the document. Backspace then deletes one character, as
  // "- me" becomes "- m", and does not take back the list.
  expect(await press(`${keys} Backspace`, '|', { preferLooseListItem: false })).toBe(
    `${lines.join('\n').slice(0, -1)}|`,
  )
})

// No key ends this line, so the click has to decide that "1. juli" is a date. The caret lands at
// offset 4 of "The end", right before "end".
test('a click elsewhere leaves a month as it was typed, too', async () => {
  const page = new TestPage('- a|\n\nThe end')
  await page.press('Enter Enter "1. juli"')
  await click(pointAt(page.kivo, 'The end', 4))
  expect(page.shown).toBe('- a\n\n1\\. juli\n\nThe |end')
  page.expectAllCanBeUndone()
  page.close()
})

// Two bars mark a selection, which the new date replaces. The "x" behind Enter shows that the line
// is no item, as it would be the next one otherwise. The last row needs no backslash, because its
// date goes on with the paragraph of "a".
test.each([
  ['a\n\n|5. mai|. Sun.\n\nb', '6. mai', 'a\n\n6\\. mai. Sun.\n\nx|\n\nb'],
  ['a\n\n|5. 6|. Sun.\n\nb', '7. 6', 'a\n\n7\\. 6. Sun.\n\nx|\n\nb'],
  ['a\n|5. mai|: sun\nb', '6. mai', 'a\n6. mai: sun\n\nx|\nb'],
])('a date that is typed anew before its words stays one: %j', async (before, date, after) => {
  expect(await press(`"${date}" End Enter "x"`, before)).toBe(after)
})

// The date is typed right above a list, which must neither take it in as an item nor count on from
// 12.
test('a date above a list leaves its items their numbers', async () => {
  expect(await press('"12. Mai"', '|\n\n1. one')).toBe('12\\. Mai|\n\n1. one')
})

// takeTypedLine looks for a finished word only in the part that it had seen before. That matters
// when a line arrives in one piece: "  - [x] c" contains "x] ", a letter followed by a blank
// further on, and would count as decided if all of it were searched.
test('a line that an input method writes at once counts like one of keys', async () => {
  const page = new TestPage('- a|', { preferLooseListItem: false })
  for (const line of ['- b', '  - [x] c', '- e']) {
    await page.press('Enter')
    await compose([line])
  }
  expect(page.shown).toBe('- a\n- b\n  - [x] c\n- e|')
  page.expectAllCanBeUndone()
  page.close()
})

// Rows are a loaded source and the lines that are typed at its end. Their blanks are measured
// against the columns of that source, even where its levels are four or more blanks wide, and the
// result has to equal both parts joined, character by character.
test.each([
  ['- a\n    - b', ['    - c', '        - d', '- e']],
  ['1. a\n    - b\n        - c', ['        - d', '    - e', '2. f']],
  ['- a\n  - b\n    - c', ['    - d', '      - e', '  - f']],
  ['- a\n     - b\n       b\n     - c', ['          - d']],
  ['1. a', ['', '   ```sh', '   npm i', '     x', '   ```', '2. b']],
])('what is typed below %j stands by the columns that the file has', async (before, lines) => {
  // The source must be the same for both widths, so the option may not change the columns of a
  // list that the file has set. The keyboard function reads "{" and "[" as the start of a key
  // name, so a new row with one of these would have to double it.
  for (const listIndentation of [1, 4]) {
    const kivo = openEditor(before, { listIndentation })
    kivo.domNode.focus()
    await userEvent.keyboard('{Control>}{End}{/Control}')
    for (const line of lines) await userEvent.keyboard(`{Enter}${line}`)
    kivo.flush()
    expect(kivo.editor.jsonState.getSource()).toBe([before, ...lines].join('\n'))
    kivo.destroy()
  }
})
