/*
 * Presses keys in a real browser on small Markdown documents and compares the Markdown that is
 * left, along with its caret, to what a row expects. The tables come first, one for each sequence
 * of keys, and `keyRules` turns each row into a test. Loose tables follow for round trips, longer
 * typing and input methods. Each case hands its own text to `press`, or opens its own `TestPage`,
 * so rows share no state and their order does not matter. A change to how Enter, Backspace, Delete
 * or Tab treats marks, items or quotes shows here as a different string.
 */
import { describe, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { press, TestPage } from '../../testing/press'

/**
 * Both documents are Markdown with the caret written into them as "|", and two of these signs
 * enclose a selection. Where the bars of a table are part of the text, "¦" stands for the caret
 * instead, as in "| a¦ |". The first string just names the case in the report.
 */
type Row = readonly [place: string, before: string, after: string]

/** Presses the keys in each of the documents. */
function keyRules(keys: string, rows: readonly Row[]): void {
  // The keys name the group, so a failure reads as keys, then case, then document. Two tables with
  // the same keys, as there are for Delete, become two groups of the same name.
  describe(keys, () => {
    // The title takes the first two strings of a row. "%j" writes the document as JSON, which
    // keeps its line feeds visible as "\n" and the title on one line.
    test.each(rows)('%s: %j', async (_, before, after) => {
      // The comparison is exact: a lost blank, another kind of mark or a caret one place off fails
      // the row. `githubAlerts` has to be on, since `openAlert` asks for it before it looks at the
      // text; without it, "> [!tip]|" would not become an alert.
      expect(await press(keys, before, { githubAlerts: true, highlightSyntax: true })).toBe(after)
    })
  })
}

// Enter first asks whether the line means more than its words, then whether it stands in an item
// or a quote, and otherwise splits the text. Formats close above and open again below: "**a|b**"
// would leave "**a**" and "**b**". In "- [x] |a" nothing stands before the caret, so `splitItem`
// puts a new item above and the tick stays with "a". The empty item in "1. a, 2. |, 3. c" leaves
// its list, and the part below counts from 1 again. Where a line ":::" follows in an item,
// `isInBox` keeps a new item from taking that line along.
keyRules('Enter', [
  ['formula of several lines', 'so $$a\n= b|\n= c$$', 'so $$a\n= b\n|\n= c$$'],
  ['formula that is begun', 'so $$\\begin{cases}\\text{if $a$}|', 'so $$\\begin{cases}\\text{if $a$}\n|'],
  ['between two formats of a kind', '*a* |*b*', '*a* \n\n|*b*'],
  ['address between brackets', 'a <https://b|.cd> e', 'a https://b\n\n|.cd e'],
  ['reference', 'a [b|c]\n\n[bc]: d', 'a [b][bc]\n\n|[c][bc]\n\n[bc]: d'],
  ['ends of links', '<https://a.b|>', '<https://a.b>\n\n|'],
  ['paragraph', 'a|b', 'a\n\n|b'],
  ['line that opens a box for another program', '{{< a >}}|\n    b', '{{< a >}}\n\n    |\n    b'],
  ['selection', 'a|b|c', 'a\n\n|c'],
  ['format', '**a *b|c* d**', '**a *b***\n\n|***c* d**'],
  ['end of a text with a format', '[a|](b) c', '[a](b)\n\n| c'],
  ['start of a text with a format', 'a **|b**', 'a \n\n|**b**'],
  ['selection that ends in a format', 'a|b **c|d**', 'a\n\n|**d**'],
  ['behind a blank in a format', '**a |b** c', '**a** \n\n|**b** c'],
  ['behind a blank at the end of a format', '**a |** b', '**a** \n\n| b'],
  ['behind a blank at the end of a format in a link', '[**a |** b](c)', '[**a**](c) \n\n| [b](c)'],
  ['behind a blank before a format', 'a |**b**', 'a \n\n|**b**'],
  ['middle of a mark', 'a **b*|* c', 'a **b**\n\n| c'],
  ['before what reads as an item', 'a |- b', 'a \n\n|- b'],
  ['before a box in an item', '- a |[ ] b', '- a \n- [ ] |b'],
  ['before what is text in a task', '- [ ] a |- b', '- [ ] a \n- [ ] |- b'],
  ['format in an item', '- <u>a|b</u>', '- <u>a</u>\n- |<u>b</u>'],
  ['format in a heading', '# **a|b** #', '# **a** #\n\n|**b**'],
  ['start of a heading with a format', '# **|a**', '# **|a**'],
  ['quote', '> a|b', '> a\n>\n> |b'],
  ['empty paragraph between others of a quote', '> a\n>\n> |\n>\n> b', '> a\n\n|\n\n> b'],
  ['empty first paragraph of a quote', '> |\n>\n> b', '|\n\n> b'],
  ['empty quote', '> |', '|'],
  ['end of an alert', '> [!TIP]\n> a\n>\n> |', '> [!TIP]\n> a\n\n|'],
  ['marker of an alert', '> [!tip]|\n>\n> a', '> [!TIP]\n> |a'],
  ['marker of an alert further down', '> a\n>\n> [!tip]|', '> a\n>\n> [!tip]\n>\n> |'],
  ['item', '- a|b', '- a\n- |b'],
  ['numbered item', '3) a|', '3) a\n4) |'],
  ['checked task', '- [x] a|b', '- [x] a\n- [ ] |b'],
  ['start of a checked task', '- [x] |a\n- [ ] b', '- [ ] \n- [x] |a\n- [ ] b'],
  ['item with a nested list', '- a|\n  - b', '- a\n\n  |\n\n  - b'],
  ['second paragraph of an item', '- a\n\n  b|c', '- a\n\n  b\n\n  |c'],
  ['empty only item', '- |', '|'],
  ['empty first item', '- |\n- b', '|\n\n- b'],
  ['empty last item', '- a\n- |', '- a\n\n|'],
  ['empty item between others', '1. a\n2. |\n3. c', '1. a\n\n|\n\n1. c'],
  ['empty nested item', '- a\n  - |', '- a\n\n  |'],
  ['empty paragraph that ends an item', '- a\n\n  |', '- a\n\n- |'],
  ['line of a box', '!!! tip\n    a|b\n    c\n\nd', '!!! tip\n    a\n\n    |b\n    c\n\nd'],
  ['title of a box', '!!! tip|\n    a', '!!! tip\n\n    |\n    a'],
  ['line of a box in an item', '- a\n\n  !!! tip\n        b|c', '- a\n\n  !!! tip\n        b\n\n        |c'],
  ['title of a box there', '- a\n\n  !!! tip|\n        b', '- a\n\n  !!! tip\n\n        |\n        b'],
  ['last line of a box', '!!! tip\n    a|\n\nb', '!!! tip\n    a\n\n|\n\nb'],
  ['rule', '-|--', '---\n\n|'],
  ['start of a rule', '|---', '|---'],
  ['source of an image', '![a](b|c)d', '![a](bc)\n\n|d'],
  ['box in an item', '- ::: tip\n  a|\n  :::', '- ::: tip\n  a\n\n  |\n  :::'],
  ['last blank of a formula', '$$ x^2| $$ (3)', '$$ x^2 $$\n\n| (3)'],
  ['first blank of a link', 'a [ |b](c)', 'a \n\n|[ b](c)'],
  ['line below a break', 'a\\\n|b', 'a\n\n|b'],
  ['line of an item below a break', '- a\\\n  |b', '- a\n- |b'],
])

// Enter at the end of a first line leaves a text below that begins with an empty line. That line
// may stay while the caret is in it, and goes once the caret has moved on. For a line feed, four
// blanks and "b", `startOf` gives 5, so the blanks go too; if they stayed, "b" would be read as
// indented code.
keyRules('Enter ArrowDown End', [
  ['end of a line: the empty one goes with the caret', 'a|\nb\n\nc', 'a\n\nb|\n\nc'],
  ['end of a line in an item', '- a|\n  b\n- c', '- a\n- b|\n- c'],
  ['end of a line above one that is set in', 'a|\n    b\n\nc', 'a\n\nb|\n\nc'],
])

// Once "b" is deleted, the backslash behind "a" breaks a line that has nothing below it. It goes
// when Enter divides the text, or "a" would keep a stray backslash as its last character.
keyRules('Shift+Home Delete Enter "x"', [['last line below a break', 'a\\\nb|\n\nc', 'a\n\nx|\n\nc']])

// A paragraph takes a line feed, but a heading or a cell is a single line of Markdown and so takes
// "<br/>". Marks never span a break that is put inside them here: "`a|b`" becomes two pieces of
// code around it. Inside the address of an image or in the middle of a mark, the break moves
// behind the whole of it, because a break there would destroy the syntax. In an item or a box, the
// new line is set in like the one above.
keyRules('Shift+Enter', [
  ['code in a heading', '# `a|b`', '# `a`<br/>|`b`'],
  ['image in a heading', '# [![a](b|c)](d) e', '# [![a](bc)](d)<br/>| e'],
  ['reference picture in a heading', '# ![a][b|c] d\n\n[bc]: e', '# ![a][bc]<br/>| d\n\n[bc]: e'],
  ['address in a heading', '# <https://b|.cd>', '# https://b<br/>|.cd'],
  ['source of an image', '![a](b|c)d', '![a](bc)\n|d'],
  ['paragraph', 'a|b', 'a\n|b'],
  ['selection', 'a|b|c', 'a\n|c'],
  ['end of the text', 'a|', 'a\n|'],
  ['behind a line break', 'a  \n|b', 'a\n\n|b'],
  ['selection that ends in a format', 'a|b **c|d**', 'a\n|**d**'],
  ['end of a format', '**a b|** c', '**a b**\n| c'],
  ['middle of a mark', 'a **b*|* c', 'a **b**\n| c'],
  ['start of a format in a cell', '| **¦a** |\n| --- |', '| <br/>¦**a** |\n| ----------- |'],
  ['item', '- a|b', '- a\n  |b'],
  ['line that is set in', '!!! tip\n    a|b', '!!! tip\n    a\n    |b'],
  ['end of the line above one that is set in', '!!! tip|\n    a', '!!! tip\n    |\n    a'],
])

// One press takes one sign as a reader sees it: the family is three emoji held together by two
// joiners, yet goes at once. Behind a closing mark, the letter inside goes; behind an opening one,
// the mark itself loses a character. A format that loses its last letter loses its marks, too.
// Where neighbours would run together, something is put between them: "`a`b``c``" without its "b"
// would have three backticks in a row, so a blank stays there. Likewise "a!" before a link gets a
// backslash, as "![" would begin an image.
keyRules('Backspace', [
  ['text', 'ab|c', 'a|c'],
  ['character of many code points', 'a👨‍👩‍👧|', 'a|'],
  ['end of a format', 'a **bc**|', 'a **b|**'],
  ['mark at the start of a format', 'a **|bc**', 'a *|bc**'],
  ['mark at the start of a text', '`|ab`', '|ab`'],
  ['mark at the start of a heading', '# **|a** b', '# *|a** b'],
  ['mark in an item', '- a <u>|bc</u>', '- a <u|bc</u>'],
  ['mark of the inner format', '***|a* b**', '**|a* b**'],
  ['all text of a format', 'a **|b c|** d', 'a | d'],
  ['all text of nested formats', '***|b|***', '|'],
  ['all text of the inner format', '**a *|b|* c**', '**a | c**'],
  ['a word of a format', '**a |b|**', '**a |**'],
  ['all text of a link in a heading', '# a [|b|](c)', '# a |'],
  ['last letter of a formula', 'a $$ x| $$ b', 'a | b'],
  ['last letter of a format', 'a <sub>b|</sub>', 'a |'],
  ['first word of a format', 'a **b| c** d', 'a | **c** d'],
  ['first word of nested formats', '***|a|* b** c', '| **b** c'],
  ['text up to the middle of a format', 'a|b **c|d** e', 'a|**d** e'],
  ['text up to a comma in a format', 'a| *b|, c* d', 'a|, *c* d'],
  ['text up to the full stop of a format', 'a| **b|.** c', 'a|. c'],
  ['text up to a hyphen in a format', "a's| *b|-c d* e", "a's|-*c d* e"],
  ['words up to a full stop that is left alone', 'a |b **c|.** d', 'a |. d'],
  ['blank behind a price in a format', 'a **29 €**| |b c', 'a **29** €|b c'],
  ['blank before a format that begins with a comma', 'a |*, b* c', 'a|, *b* c'],
  ['blank between an exclamation and a link', 'a! |[b](c)', 'a\\!|[b](c)'],
  ['text from the middle of a format', '[a |b](c) d|e', '[a](c) |e'],
  ['text between two formats of a kind', '*a|b* c *d|e*', '*a|e*'],
  ['marks by themselves', 'a |**|b** c', 'a |b** c'],
  ['text up to the middle of a mark', 'a| *|*b** c', 'a|**b** c'],
  ['text from the middle of a mark', '~~a~|~ b|', '~~a~~|'],
  ['escaped character', 'a\\_|b', 'a|b'],
  ['line break with a backslash', 'a\\\n|b', 'a|b'],
  ['start of the document', '|a', '|a'],
  ['paragraph below another', 'a\n\n|b', 'a|b'],
  ['paragraph whose format goes on', '***a** b*\n\n|*c* d', '***a** b|c* d'],
  ['paragraph below a heading whose format goes on', '# **a** #\n\n|**b**', '# **a|b** #'],
  ['paragraph below a heading whose line it would close', '# a\n\n|b #', '# a|b \\#'],
  ['paragraph below a list', '- a\n  - b\n\n|c', '- a\n  - b|c'],
  ['paragraph below a rule', '---\n\n|a', '|a'],
  ['paragraph below a rule that is all of a quote', '> ---\n\n|a', '|a'],
  ['only paragraph of a quote', '> |a', '|a'],
  ['first paragraph of a quote', '> |a\n>\n> b', '|a\n\n> b'],
  ['second paragraph of a quote', '> a\n>\n> |b', '> a|b'],
  ['first paragraph of an alert', '> [!TIP]\n> |a', '> |a'],
  ['only item', '- |a\n  - b', '|a\n\n- b'],
  ['first item', '- |a\n- b', '|a\n\n- b'],
  ['second item', '- a\n- |b\n- c', '- a|b\n- c'],
  ['second item of a loose list', '- a\n\n- |b', '- a\n\n  |b'],
  ['first item of a list within another', '- a\n  - |b\n  - c\n- d', '- a|b\n  - c\n- d'],
  ['item that begins an item', '- a\n- - |b', '- a\n- |b'],
  ['item with sub-items below others', '- a\n  - b\n- |\n  - c\n- d', '- a\n  - b|\n  - c\n- d'],
  ['date', 'a\n\n12. |Mai', 'a\n\n|12. Mai'],
  ['second paragraph of an item', '- a\n\n  |b', '- a|b'],
  ['task', '- [x] |a', '|a'],
  ['task below an empty one', '- [ ] \n- [x] |a', '- [x] |a'],
  ['start of a rule', '|---', '|'],
  ['end of a rule', '---|', '--|'],
  ['line break in a heading', '# **a<br/>|b**', '# **a|b**'],
  ['first letter of a heading', 'a\n\n## |b ##', 'a\n\n|b'],
  ['first letter of a heading, before a format', '## |**b** c', '|**b** c'],
  ['paragraph between parts of a list', '1. a\n\n|b\n\n1. c', '1. a|b\n2. c'],
  ['item between formulas of nested formats', '- **$a$**\n- |**$b$**', '- **$a$| $b$**'],
  ['text between two formulas', '$a$| b |$c$', '$a$| $c$'],
  ['letter between code', '`a`b|``c``', '`a`| ``c``'],
])

// The blank that had to stay between two formulas or formats must not be doubled by the next one
// typed. With "**a** |**b**", the typed blank, "x" and blank give exactly one blank on each side
// of "x".
keyRules('Backspace " x "', [
  ['paragraph between formulas', '$a$\n\n|$b$', '$a$ x |$b$'],
  ['blank between formulas', '$a$ |$b$', '$a$ x |$b$'],
  ['blank between formats', '**a** |**b**', '**a** x |**b**'],
])

// The first press removes "b". The second would remove the blank, but the backticks on both sides
// would then join, so the text stays as it is and `deleteCharacter` sets the caret behind the
// blank. The third steps over the mark and takes "c". Without that move of the caret, Delete would
// be stuck before the blank for good.
keyRules('Delete Delete Delete', [['text between code', '`a`|b `cd`', '`a` `|d`']])

// At the end of a text, Delete joins the next paragraph through `joinParagraph`. For "a|" above an
// item "b" with a sub-item "c", "b" goes to the text, the list of "c" moves right behind it, and
// the emptied item is removed. A rule is no paragraph and stays. Two parts of a list that come to
// touch are one list again and are numbered on. "_" cannot begin a format inside a word, hence
// "*d*" where "_cd_" has lost its start and now follows "a" directly.
keyRules('Delete', [
  ['selection up to a word in "_"', 'a| b _c|d_ e', 'a|*d* e'],
  ['selection between formats', '**a**| |**b**', '**a|b**'],
  ['text', 'a|bc', 'a|c'],
  ['start of a format', '|**ab**', '**|b**'],
  ['mark at the end of a format', 'a **bc|** d', 'a **bc|* d'],
  ['mark at the end of a text', '`ab|`\n\nc', '`ab|\n\nc'],
  ['mark in a cell', '| ~~ab¦~~ |\n| ------ |', '| ~~ab¦~ |\n| ------ |'],
  ['first letter, which is a word', '*|a b* c', '| *b* c'],
  ['line break in a cell', '| a¦<br/>b |\n| --- |', '| a¦b |\n| --- |'],
  ['end of the document', 'a|', 'a|'],
  ['paragraph above another', 'a|\n\nb', 'a|b'],
  ['heading above a line break with a backslash', '# a|\n\nb\\\nc', '# a|b c'],
  ['paragraph above a list', 'a|\n\n- b\n- c', 'a|b\n\n- c'],
  ['paragraph above an item with a list', 'a|\n\n- b\n  - c', 'a|b\n\n- c'],
  ['paragraph above a quote', 'a|\n\n> b', 'a|b'],
  ['paragraph above a rule', 'a|\n\n---', 'a|\n\n---'],
  ['item above another', '- a|\n- b\n- c', '- a|b\n- c'],
  ['item above its list', '- a|\n  - b\n  - c', '- a|b\n  - c'],
  ['last item', '- a|\n\nb', '- a|b'],
  ['item above the rest of its list', '1. a|\n\nb\n\n1. c', '1. a|b\n2. c'],
  ['selection from an item to another list', '1. a\n2. |b\n\nc\n\n1. |d\n2. e', '1. a\n2. |d\n3. e'],
  ['selection between parts of a list', '1. a|\n\nb|\n\n1. c', '1. a|\n2. c'],
  ['rule', '---|\n\na', '---|\n\na'],
])

// The first line is emptied, and Backspace at the start of the document has nothing to join. The
// line "=======" below "b" is also how Markdown underlines a heading, so this row makes sure that
// the remaining lines keep their text.
keyRules('ArrowUp Home Shift+End Delete Backspace', [
  [
    'first mark of a merge conflict: the others stay',
    '<<<<<<< a\nb|\n=======\nc\n>>>>>>> d',
    '|\nb\n=======\nc\n>>>>>>> d',
  ],
])

// `deleteBackward` steps aside when Control is held. The browser picks the word without knowing
// about marks, and `withoutLostMarks` then widens or corrects the range. So "**two**" goes with
// its marks, "two\_three" counts as one word, and a word that begins before a format is taken
// across its opening mark. In an address, the part behind the blank goes and the link remains.
keyRules('Control+Backspace', [
  ['format', 'one **two** |three', 'one |three'],
  ['last word of a format', 'one **a *two three*** |four', 'one **a *two*** |four'],
  ['word that begins before a format', 'one t<u>wo</u> |three', 'one |three'],
  ['link at the end', 'one [two](u)|', 'one |'],
  ['address of a link', 'one [two](u v|)', 'one [two](u |)'],
  ['punctuation behind a format', '**one**, |two', '**one**|two'],
  ['word with an escaped character', 'one two\\_three |four', 'one |four'],
  ['formula', 'one $x + y$ |two', 'one |two'],
  ['start of a format', 'one **|two**', '|**two**'],
  ['start of a text with a format', '**|one**', '**|one**'],
  ['cell', '| a |\n| --- |\n| one **two** ¦x |', '| a      |\n| ------ |\n| one ¦x |'],
])

// The blank before the caret's word goes with the word, unless a format begins there and keeps
// other words: "one| _two three_" leaves "one| _three_". A word that is half in a format loses
// just the half behind the caret.
keyRules('Control+Delete', [
  ['format', 'one| **two** three', 'one| three'],
  ['first word of a format', 'one| _two three_', 'one| _three_'],
  ['word behind a format', '**one|** two three', '**one**| three'],
  ['rest of a word that begins with a format', '**on|**e two', '**on**| two'],
])

// The word, its marks and the caret come back with a single undo, although the browser's deletion
// was corrected afterwards.
keyRules('Control+Backspace Control+z', [['format', 'one **two** |three', 'one **two** |three']])

// Backspace makes plain text of an item or a heading. While the caret is there, "12. Mai" is shown
// without a backslash; once the caret leaves, "12\." is written, because the line would otherwise
// be read as a list again.
keyRules('Backspace ArrowUp', [
  ['date', 'a\n\n12. |Mai', '|a\n\n12\\. Mai'],
  ['heading with a number', 'a\n\n## |2. b', '|a\n\n2\\. b'],
])
// With "a " gone, the number stands at the start of its block. Enter there adds neither a
// backslash nor an empty paragraph above.
keyRules('Shift+Home Delete Enter', [['words before a number', 'a |2. b', '|2. b']])
// The first press turns the item into text, the second joins it to "a". The number comes along as
// words and needs no backslash in the middle of a line.
keyRules('Backspace Backspace', [['date', 'a\n\n12. |Mai', 'a|12. Mai']])
// The caret stands before a backslash that breaks a line of its own. `wholeToken` finds the break
// there, so one press takes both the backslash and the line feed; half of it would leave a plain
// sign.
keyRules('Delete', [['line without a text that ends with a backslash', 'a\\\n|\\\nb', 'a\\\n|b']])
// The counterpart from above: `joinNextParagraph` asks `withOwnNumber` first, so the 12 is kept as
// part of the text. A bullet in the same place is dropped.
keyRules('Delete', [['date below a text', 'a |\n\n12. Mai', 'a |12. Mai']])

// What is deleted as a whole leaves no format behind for the next letter. `withoutRange` treats a
// formula that way even if just its inner text was selected, so "x" is a plain letter. A bold text
// emptied from inside behaves differently: there the next letter is bold.
keyRules('Delete "x"', [
  ['formula', 'a $|y z|$ b', 'a x| b'],
  ['address', '|https://a.bc|', 'x|'],
  ['item that ends with an address', '- |see www.a.bc|', '- x|'],
])

// The selection of the line includes the marks around its text, so link and format are gone for
// good and "x" is typed plainly.
keyRules('Home Shift+End Delete "x"', [
  ['link', '- [a](b)|', '- x|'],
  ['format', 'a\n**b**|', 'a\nx|'],
])

// The first Delete empties the line, the second removes it. Beside an empty line, a soft break
// counts as a whole token, and so its line feed and the four blanks before "c" go in one press
// instead of five.
keyRules('Home Shift+End Delete Delete', [
  ['line of a box', '!!! tip\n    a\n    b|\n    c', '!!! tip\n    a\n    |c'],
])

// The same from the other side: the break above the empty line goes with its blanks, and the caret
// lands behind "a".
keyRules('Home Shift+End Delete Backspace', [
  ['line of a box', '!!! tip\n    a\n    b|\n    c', '!!! tip\n    a|\n    c'],
])

// Selecting the word first must leave the same text as Control+Backspace does, with no empty
// "****" behind.
keyRules('Control+Shift+ArrowLeft Delete', [['format', 'one **two** |three', 'one |three']])

// Part of a format is replaced inside that format: of "two three", "three" gives way to "x", which
// stays bold although the caret began behind the closing mark.
keyRules('Control+Shift+ArrowLeft "x"', [
  ['end of a format', 'one **two three**| four', 'one **two x|** four'],
  ['first sign of a format', 'one **!|two** three', 'one **x|two** three'],
])

// It depends on where the selection begins. Right before the format, its first word is replaced
// within it. One blank earlier, the selection covers that blank and the whole link, so "x" is
// plain text and joins "one".
keyRules('Control+Shift+ArrowRight "x"', [
  ['start of a format', 'one |**two three** four', 'one **x| three** four'],
  ['text before a format', 'one| [two](u) three', 'onex| three'],
])

// A mark typed over a selection encloses it and keeps it selected. The code has to go inside the
// bold marks, since code can be bold but marks inside code are mere signs.
keyRules('Control+Shift+ArrowLeft "`"', [['format', 'one **two**|', 'one **`|two|`**']])
// The selection is " two " with both blanks. The backticks go around the word alone, so the "x"
// that follows replaces "two" and the blanks still part the words.
keyRules('"`" "x"', [['text between blanks', 'one| two |three', 'one `x|` three']])

// Moving by words stops at a quotation mark or a comma beside a format. The letter typed there
// tells on which side of the mark the caret really is.
keyRules('Control+ArrowLeft "x"', [
  ['first sign of an underline', 'one <u>"|two"</u> three', 'one <u>x|"two"</u> three'],
  ['sign behind a format', 'one **two**, |three', 'one **two**x|, three'],
])

// Behind the last word of a format the caret stays inside if text follows, but leaves it at the
// end of the text. A formula is left in both cases. Where a word touches a format without a blank,
// the caret stops before the marks.
keyRules('Control+ArrowRight "x"', [
  ['format', 'one| **two** three', 'one **twox|** three'],
  ['formula', 'one| $y$ three', 'one $y$x| three'],
  ['format at the end', 'one| **two**', 'one **two**x|'],
  ['word right before a format', '|中文**粗体**', '中文x|**粗体**'],
  ['last sign of an underline', 'one <u>two|!</u> three', 'one <u>two!x|</u> three'],
  ['last sign of a link', 'one [two|!](u) three', 'one [two!x|](u) three'],
])

// Tab has several meanings, by place: at the start of an item it moves the item below the one
// above, at the end of a format or link it steps out, and within words it writes four blanks. A
// first item has none above to go under and stays. Selected items move together or not at all, so
// a selection that starts in such an item changes nothing. Numbers follow: "2. b" becomes "1. b"
// one level down, and "3. c" becomes "2. c".
keyRules('Tab', [
  ['code that is set in by tabs', '```make\na:\n\tb\nc:\n|\n```', '```make\na:\n\tb\nc:\n\t|\n```'],
  ['selection that ends a format', 'a **b|c** d|e', 'a **b**    |e'],
  ['start of a format', 'a **|b**', 'a     |**b**'],
  ['end of a highlight', '==a|== b', '==a==| b'],
  ['text', 'a|b', 'a    |b'],
  ['start of a paragraph', '|ab', '    |ab'],
  ['selection over paragraphs', 'a|b\n\nc|d', '    a|b\n\n    c|d'],
  ['end of a format', 'a **b|** c', 'a **b**| c'],
  ['end of the text of a link', '[a|](b)', '[a](|b)'],
  ['end of a link', '[a](b|)', '[a](b)|'],
  ['start of an item', '- a\n- |b', '- a\n  - |b'],
  ['start of an item below a nested list', '- a\n  - b\n- |c', '- a\n  - b\n  - |c'],
  ['first letter of an item, in a format', '- a\n- **|b**', '- a\n  - **|b**'],
  ['first letter of the first item, in a link', '- [|a](b)', '- [|a](b)'],
  ['start of a numbered item', '1. a\n2. |b\n3. c', '1. a\n   1. |b\n2. c'],
  ['first item', '- |a', '- |a'],
  ['text of an item', '- a\n- b|c', '- a\n- b    |c'],
  ['selection in an item', '- a\n- b|c|', '- a\n  - b|c|'],
  ['selection over items', '- a\n- b|b\n- c|c', '- a\n  - b|b\n  - c|c'],
  [
    'selection over an item and one within it',
    '- a\n- b|b\n  - c|c\n  - d',
    '- a\n  - b|b\n    - c|c\n    - d',
  ],
  ['selection up to an item within the selected one', '- a\n- |b\n  - |c', '- a\n  - |b\n    - |c'],
  [
    'selection that goes on in the lists around it',
    '- a\n  - b\n    - c\n    - d|d\n    - e\n  - f\n- g\n  - h|h\n- i',
    '- a\n  - b\n    - c\n      - d|d\n      - e\n    - f\n  - g\n    - h|h\n- i',
  ],
  ['selection from the first item within another', '- a\n  - b|b\n- c|c', '- a\n  - b|b\n- c|c'],
  ['selection up to the next item', '- a\n- |b\n- |c', '- a\n  - |b\n- |c'],
  ['selection from a list to a paragraph', '- a\n- b|b\n\nc|c', '- a\n- b|b\n\nc|c'],
])

// An item that moves out takes those below it along as its own sub-items; "d" below "c" would
// otherwise change its place in the reading order or its parent. With a top-level item at its
// start, a selection stays as it is. Selected lines of a text lose their indentation, while a
// caret alone changes nothing.
keyRules('Shift+Tab', [
  ['text', 'a|b', 'a|b'],
  ['selected lines', 'a|b\n  c|d', 'a|b\nc|d'],
  ['nested item', '- a\n  - b|', '- a\n- b|'],
  ['nested item with others below it', '- a\n  - b\n  - c|\n  - d\n- e', '- a\n  - b\n- c|\n  - d\n- e'],
  ['nested number with others below it', '1. a\n   1. b|\n   2. c\n2. d', '1. a\n2. b|\n   1. c\n3. d'],
  ['item that begins an item', '- - |a\n  - b', '- |a\n  - b'],
  ['item below one that begins an item', '- - a\n  - |b\n  - c', '- - a\n- |b\n  - c'],
  ['nested task in a plain list', '- a\n  - [x] |b\n- c', '- a\n- [x] |b\n- c'],
  [
    'nested task that begins with an empty line',
    '- a\n  - [x] |\n\n    b\n- c',
    '- a\n\n- [x] |\n\n  b\n\n- c',
  ],
  ['top-level item', '- |a', '- |a'],
  ['selection over a nested item and one within it', '- a\n  - b|b\n    - c|c', '- a\n- b|b\n  - c|c'],
  ['selection that begins in a top-level item', '- a|\n  - b|', '- a|\n  - b|'],
  ['selection over nested items', '- a\n  - b|b\n  - c|c\n  - d', '- a\n- b|b\n- c|c\n  - d'],
])

// Shift+Tab has to undo Tab exactly, including different indentation of the lines and a selection
// over items of several lists. Before and after are therefore the same in these rows.
keyRules('Tab Shift+Tab', [
  ['all lines of a text', '|a\n    b\n  c|', '|a\n    b\n  c|'],
  ['first lines of a text', '|a\nb|c\nd', '|a\nb|c\nd'],
  ['start of a text', '> |a\n> b', '> |a\n> b'],
  ['several texts', 'a|b\nc\n\nd|e\nf', 'a|b\nc\n\nd|e\nf'],
  [
    'items of several lists',
    '- a\n  - b\n  - c|c\n- d\n  - e|e\n- f',
    '- a\n  - b\n  - c|c\n- d\n  - e|e\n- f',
  ],
])

// The new item becomes the first sub-item, above those that were there, and not the last. Below a
// ticked task it begins with an empty box. A list that did not exist yet is made before the
// remaining text of the item.
keyRules('Enter Tab "x"', [
  ['sub-point above others', '- a\n- b|\n  - c\n- d', '- a\n- b\n  - x|\n  - c\n- d'],
  ['first topic of a quote', '> - a|\n>   1. b', '> - a\n>   1. x|\n>   2. b'],
  ['topic with tasks', '- [x] a|\n  - [x] b', '- [x] a\n  - [ ] x|\n  - [x] b'],
  ['text above others of an item', '- a\n\n- b|\n\n  c', '- a\n\n- b\n\n  - x|\n\n  c'],
])
// The second Enter takes the empty item out of its list, and Tab brings it back in. It has to
// return to the place it left: "x" follows "c" directly, and "d" stays on its level.
keyRules('Enter Enter Tab "x"', [
  ['sub-point', '- a\n- b\n  - c|\n- d', '- a\n- b\n  - c\n  - x|\n- d'],
  ['topic with sub-points', '- a\n- b|\n  - c\n- d', '- a\n- b\n  - x|\n  - c\n- d'],
])
// Moving out and in again ends where Enter had put the item, between "b" and "c".
keyRules('Enter Shift+Tab Tab "x"', [['sub-point', '- a\n  - b|\n  - c', '- a\n  - b\n  - x|\n  - c']])
// The second Enter and Shift+Tab lead out by one level between them, not two: "x" stands beside
// "b", not beside "a".
keyRules('Enter Enter Shift+Tab "x"', [
  ['sub-point', '- a\n  - b\n    - c|\n  - d', '- a\n  - b\n    - c\n  - x|\n  - d'],
])
// The items or texts below the new one move under it, so they keep their place in the document. In
// a numbered list, "x" takes the number 2 without a box, and "d" goes from 2 to 3.
keyRules('Enter Shift+Tab "x"', [
  ['task above others', '1. a\n   - [ ] b|\n   - [ ] c\n2. d', '1. a\n   - [ ] b\n2. x|\n   - [ ] c\n3. d'],
  ['task above a text', '- a\n\n  - [ ] b|\n\n  c', '- a\n\n  - [ ] b\n\n- x|\n\n  c'],
])
// Control with a bracket does the same as Shift+Tab, and "Control+]" further down the same as Tab.
keyRules('Control+[', [['nested item', '- a\n  - b|\n- c', '- a\n- b|\n- c']])

// Backspace gives back the list as it was before Enter, instead of going through the levels one by
// one.
keyRules('Enter Tab Backspace', [['sub-point above others', '- a|\n  - b', '- a|\n  - b']])
// Back on the outer level, the new item keeps "b" as its sub-item, since "b" comes after it.
keyRules('Enter Tab Shift+Tab', [['sub-point above others', '- a|\n  - b', '- a\n- |\n  - b']])

// Two levels in and two out must leave no blank behind.
keyRules('Tab Tab Shift+Tab Shift+Tab', [['all lines of a text', '|a\nb|', '|a\nb|']])

// At the end of a format, the key leaves the marks without passing a letter; at its start, it
// enters them. The backslash that breaks a line is no place to stop, so one press leads from "a"
// to the next line.
keyRules('ArrowRight "x"', [
  ['end of a format', '**b|**', '**b**x|'],
  ['start of a format', 'a |**b**', 'a **x|b**'],
  ['end of an underlined text', '<u>b|</u>', '<u>b</u>x|'],
  ['line that ends with a backslash', 'a|\\\nb', 'a\\\nx|b'],
])

// A rule has no text to set in, so it stays as it is.
keyRules('Control+]', [
  ['item', '- a\n- b|', '- a\n  - b|'],
  ['rule', '---|', '---|'],
])

// After Enter, a rest such as "- b", "# b" or "3. b" may be read as an item or a heading.
// Backspace must bring back the very text and not what the block became, also where that has
// joined a list below: "3. b" above "1. c" must not change those numbers.
test.each([
  'a |- b',
  '> a |# b',
  'a |# b\nc',
  'a\n|3. b',
  'a =|> b,\n  c',
  '- a |- b',
  '- a `b|c`\n- d',
  '- a|b\n  - c',
  '<https://x|.yz>',
  'a [b|c](d) e',
  '<span style="color:red">a|b</span>',
  '**a |b** c',
  '## ab |cd ##',
  '- [x] |a\n- [ ] b',
  'a |- b\n\n- c',
  'a |3. b\n\n1. c\n2. d',
])('Enter, then Backspace, leaves %j', async (text) => {
  // One string serves as input and expectation, so the caret must return to its place as well.
  expect(await press('Enter Backspace', text)).toBe(text)
})

// The third string is left out where the keys should restore the text. Shift alone between Enter
// and Backspace must not make the split forgotten. With ArrowUp, the caret leaves what Enter has
// brought to the start: "14. b" above "15. c" stays a list because the numbers go on, while above
// "17. c" it gets a backslash and remains words.
test.each<[string, string, string?]>([
  ['Enter Enter Backspace Backspace', 'In May |1999. It was nice.'],
  ['Enter Shift Backspace', 'In May |1999. It was nice.'],
  ['Enter End "x" Home Backspace', 'a |3. b', 'a |3. bx'],
  ['Enter Shift Backspace', '- a |3. b\n- c'],
  ['Enter ArrowLeft Delete', 'a |3. b\n\n1. c'],
  ['Enter "x"', 'a |3. b', 'a \n\nx|3. b'],
  ['Enter ArrowUp', 'a\n|14. b\n15. c', '|a\n\n14. b\n15. c'],
  ['Enter ArrowUp', 'a|\n14. b\n15. c', '|a\n\n14. b\n15. c'],
  ['Enter ArrowUp', 'a\n|14. b\n17. c', '|a\n\n14\\. b\n17. c'],
  ['Enter ArrowUp', 'Suite |# 3', '|Suite \n\n\\# 3'],
  ['Enter ArrowUp', '> He paid |> 90 lei', '> |He paid \n>\n> \\> 90 lei'],
])(
  '%s in %j loses no number or sign that Enter has brought to the start of a block',
  async (keys, before, after = before) => {
    // `after` falls back to `before` in the parameters above, so rows with two strings check that
    // nothing has changed.
    expect(await press(keys, before)).toBe(after)
  },
)

// The first of the five repeats empties the cell. The others find no text before the caret and
// must stop there; going on would delete "a" in the cell to the left.
test('Backspace that is held empties no other cell', async () => {
  // `{Backspace>5/}` is the notation of user-event for a key that is held, repeats five times and
  // is then released. The page is opened by hand here, so that its keyboard can be used directly.
  const page = new TestPage('| a | b¦ |\n| --- | --- |')
  await userEvent.keyboard('{Backspace>5/}')
  expect(page.shown).toBe('| a   | ¦   |\n| --- | --- |')
  page.close()
})

// Text in quotes is typed letter by letter, names are single keys, and angle brackets hold what an
// input method shows in turn, as in "<n に>".
describe('typing', () => {
  // These rows check what several keys do together. A bracket that typing "(" has closed by itself
  // goes with one Backspace, and so does a sign that was only just written. A format that lost its
  // last letter to Backspace is still meant for the next one: "$x|$" becomes "$y|$". Amounts,
  // paths and names, such as "$5 and $6" or "~/notes", have to stay words. The order of the keys
  // matters: the same letter after End or an arrow key may land outside the format.
  test.each([
    ['"- a" Enter "b" Enter Enter "c"', '|', '- a\n- b\n\nc|'],
    ['Enter Enter Enter "c"', '- a\n  - b|', '- a\n  - b\n- c|'],
    ['Home Shift+ArrowDown Delete', 'a\n|b\n\n## c', 'a\n|\n\n## c'],
    ['Shift+ArrowDown "x"', '|a\n\n```js\nb\n```', 'x|\n\n```js\nb\n```'],
    ['Shift+ArrowDown Enter "x"', '¦a\n\n| b   |\n| --- |', 'x¦\n\n| b   |\n| --- |'],
    ['Shift+ArrowDown <n に>', '|a\n\nb', 'に|\n\nb'],
    ['"- [ ] " ArrowDown Home "- [ ] "', '|a\nb', '- [ ] a\n- [ ] |b'],
    ['Shift+Enter "---" Shift " " Shift "b"', 'a|', 'a\n--- b|'],
    ['Shift+Enter "b"', '<img src="a">|', '<img\nsrc="a">\nb|'],
    ['Enter "- " End Enter "x"', 'a |b', 'a \n\n- b\n- x|'],
    ['Enter Enter "x"', '14. a\n15. b|\n16. c', '14. a\n15. b\n\nx|\n\n16. c'],
    ['Enter Enter "c"', '- a\n  - b|\n- d', '- a\n\n  - b\n\n  c|\n\n- d'],
    ['"- [x] a" Enter "b"', '|', '- [x] a\n- [ ] b|'],
    ['"> 1. a" Enter "b"', '|', '> 1. a\n> 2. b|'],
    ['"[ ] "', '1. a\n2. |b\n3. c', '1. a\n2. [ ] |b\n3. c'],
    ['"[ ] " Control+z "x"', '1. |a\n2. b', '1. \\[ ] x|a\n2. b'],
    ['"---" Enter "a"', '|', '---\n\na|'],
    ['"***" Enter "a"', '|', '***\n\na|'],
    ['"---" Enter Backspace', '|a', '---|a'],
    ['Enter "b"', '|a', 'b|a'],
    ['Enter <n に>', '|a', 'に|a'],
    ['Enter Enter Backspace', '1. a|\n2. b', '1. a|\n2. b'],
    ['Enter "- " Backspace', 'a |b', 'a \n\n|b'],
    ['Enter "1. " Backspace Backspace', '- a |b\n- c', '- a |b\n- c'],
    ['"***a***"', '|', '***a***|'],
    ['"ab" Backspace Backspace', 'a/*|*', 'a/*|*'],
    ['")" Backspace', '/**| a. */ {/** b', '/**| a. */ {/** b'],
    ['")x" Backspace Backspace', '![a](b|c)', '![a](b|c)'],
    ['"\\_" Backspace', 'a|b', 'a\\|b'],
    ['Shift+Enter Backspace', 'a\n|b', 'a\n|b'],
    ['Enter Backspace', '!!! tip\n    a|b\n    c', '!!! tip\n    a|b\n    c'],
    ['End Enter "x"', 'a|\\\nb', 'a\n\nx|\\\nb'],
    ['Enter Backspace', '1. !!! tip\n        a|b\n        c', '1. !!! tip\n        a|b\n        c'],
    ['Shift+Enter Backspace', 'a\n[|b](u)', 'a\n[|b](u)'],
    ['Shift+Enter Backspace', '# `a| b` c', '# `a| b` c'],
    ['Shift+Enter Backspace', 'a\\|\nb', 'a\\|\nb'],
    ['Shift+Enter Backspace', 'a **b|** c', 'a **b|** c'],
    ['">" Backspace', 'a\n|  b\nc', 'a\n|  b\nc'],
    ['">" Backspace', '[a]: b\n|[c]: d', '[a]: b\n|[c]: d'],
    ['"- " Backspace', 'a\n|b\nc', 'a\n-|b\nc'],
    ['"-" Backspace', 'Title\n--|', 'Title\n--|'],
    ['"]!" Backspace Backspace', '*|**', '*|**'],
    ['"*" Delete Control+z Backspace', 'a |bc* d', 'a |bc* d'],
    ['Control+a "[b] c"', '# a|', '[b] c|'],
    ['"\\:$/" Backspace Backspace Backspace', 'a|', 'a\\|'],
    ['Backspace "b" ArrowLeft "\\(" Backspace Backspace', 'ab|c', 'a|bc'],
    ['"*<" Backspace Backspace', '*|*a**', '*|*a**'],
    ['"(_x" Backspace Backspace Backspace', '_a | b_', '_a | b_'],
    ['End "c"', 'a| _b_', 'a *b*c|'],
    ['"c"', 'a |b __c|d__ e', 'a c|**d** e'],
    ['"c"', '|**a|, b** d', 'c|, **b** d'],
    ['Backspace "-2"', 'a $1|$ b', 'a $-2|$ b'],
    ['"_a_b"', '|', '_a_b|'],
    ['"c"', "*l'|a* b|", "*l*'c|"],
    ['Delete ArrowUp', 'a\n\n*b **c |d|***.', 'a|\n\n*b **c*** .'],
    ['"# a" Enter "b"', '|', '# a\n\nb|'],
    ['"#tag"', '|', '#tag|'],
    ['"**" End', 'a |b |c', 'a **b** c|'],
    ['"*c*"', '|a `b |` d', '*c*| d'],
    ['End " *c* d"', 'a|b\\\ne', 'ab *c* d|\\\ne'],
    ['End " *c* d"', 'a|b  \ne', 'ab *c* d|  \ne'],
    ['End End " c"', '**a|b**  \ne', '**ab** c|  \ne'],
    ['" c"', 'ab |\ne', 'ab  c|\ne'],
    ['End <n に>', 'a|b  \ne', 'abに|  \ne'],
    ['"क्या "', 'राम |मीरा', 'राम क्या |मीरा'],
    ['"<!-- a b" ArrowLeft Enter', '|', '\\<!-- a \n\n|b'],
    ['"see ~/notes and $HOME." Enter "b"', '|', 'see ~/notes and $HOME.\n\nb|'],
    ['"*.md" Enter "_private" Enter "\'90s" Enter "b"', '- |', "- *.md\n- _private\n- '90s\n- b|"],
    ['"**a" Shift+Enter "cd ~/notes" Shift+Enter "\'90s" Shift+Enter "b"', '|', "**a\ncd ~/notes\n'90s\nb|"],
    ['"**a" Shift+Enter "b** c"', '|', '**a\nb** c|'],
    ['"~~a" Shift+Enter "b" Shift+Enter "c~~"', '# |', '# ~~a<br/>b<br/>c~~|'],
    ['" $HOME" Shift+Enter "b"', '# a|', '# a $HOME<br/>b|'],
    ['"**a" Enter "b"', '|', '**a\n\nb|'],
    ['" ~/c" Shift+Enter "d"', '| a¦ |\n| --- |', '| a ~/c<br/>d¦ |\n| ------------ |'],
    ['" ~/c" Enter "d"', '| a¦ |\n| --- |\n| b |', '| a ~/c |\n| ----- |\n| d¦b   |'],
    ['"*a* b" ArrowLeft ArrowLeft ArrowLeft Enter', '|', '*a*\n\n| b'],
    ['"(" Backspace', 'a | b', 'a | b'],
    ['"(" Delete', 'a | b', 'a | b'],
    ['"(" Backspace', 'f(a|) b', 'f(a|) b'],
    ['"ab" Enter "c"', '**|**', '**ab**\n\nc|'],
    ['"x" Backspace "ab"', 'a **|**', 'a **ab|**'],
    ['Backspace "y"', '$x|$', '$y|$'],
    ['"x"', '*a|b  \nc  \nd*', '*ax|b  \nc  \nd*'],
    ['"$x" Control+Backspace "y"', '|', '$y|$'],
    ['Control+Backspace "y"', '$x|$ b', '$y|$ b'],
    ['"*bc*" ArrowDown ArrowUp End Backspace', 'a |\n\nd', 'a *b|*\n\nd'],
    ['Control+Backspace', 'a **bc|**', 'a |'],
    ['Control+Backspace "x"', '**ab| c** d', '**x| c** d'],
    ['Control+Backspace "x"', 'a **b cd|** e', 'a **b x|** e'],
    ['Backspace Shift+End "x"', 'a **b|** c', 'a x|'],
    ['Control+Backspace Home', '**b cd|** e', '|**b**  e'],
    ['Backspace ArrowDown', '***b |cd|*** e\n\nf', '***b***  e\n\nf|'],
    ['Backspace ArrowDown', 'a\n|b|\n\u2003c', 'a\n\n|\u2003c'],
    ['" " End', 'a *b|* c', 'a *b*  c|'],
    ['" " Control+Delete "x"', 'a *b|* c d', 'a *b* x| d'],
    ['" " Shift+End "x"', 'a *b|* c', 'a *b x|*'],
    ['" c*"', '**b|*', '**b c*|*'],
    ['" c*"', '*b|*', '*b c*|'],
    ['" *c* " End', 'a **b|** d', 'a **b *c***  d|'],
    ['" c**" Backspace Backspace', '**b|** d', '**b c|** d'],
    ['Control+Delete "x"', '*|**ab c***', '***x| c***'],
    ['Backspace "x"', '# |a| b', '# x| b'],
    ['Backspace "x"', '# **|a| b**', '# **x| b**'],
    ['Backspace "x"', 'a\\_|b', 'ax|b'],
    ['Shift+ArrowLeft "x"', 'a\\_|b', 'ax|b'],
    ['" "', 'a**|b** c', 'a |**b** c'],
    ['"`b"', 'a | c `d', 'a `b| c `d'],
    ['End "x"', '| a¦b<br/>c |\n| --- |', '| abx¦<br/>c |\n| ---------- |'],
    ['Shift+End Backspace', '# a|b<br/>c', '# a|<br/>c'],
    ['ArrowRight ArrowRight "x"', '# a|b<br/>c', '# ab<br/>x|c'],
    ['ArrowLeft "x"', '# a<br/>|b', '# ax|<br/>b'],
    ['Shift+Enter Backspace', '| a¦b |\n| --- |', '| a¦b |\n| --- |'],
    ['"a" Shift+Enter "---" "b"', '|', 'a\n---b|'],
    ['"    a"', '|', '    a|'],
    ['Enter Enter "b" Control+Shift+End "x"', '<div>\na|\n</div>\n\nc', '<div>\na\n\nbx|'],
    ['"```js" Enter "a"', '|', '```js\na|\n```'],
    ['"~~~" Enter "a"', '|', '~~~\na|\n~~~'],
    ['"b"', '- [ ] # a|', '- [ ] # ab|'],
    ['Backspace ArrowDown', '- [ ] 1. ab|\n\nc', '- [ ] 1. a\n\nc|'],
    ['Backspace "b"', '#| a', 'b| a'],
    ['"a" Shift+Enter "> b"', '|', 'a\n\n> b|'],
    ['"x" Shift+Enter "y" Backspace Backspace "z"', 'a|', 'axz|'],
    ['Shift+ArrowLeft "x"', '| a   |\n| --- |\n\n$$\n¦b\n$$', '| a   |\n| --- |\n\n$$\nx¦b\n$$'],
    ['Shift+ArrowRight "x"', '$$\nb¦\n$$\n\n| a   |\n| --- |', '$$\nbx¦\n$$\n\n| a   |\n| --- |'],
    [
      'Control+Shift+ArrowLeft "x"',
      '| a   |\n| --- |\n\n```sequence\n¦b\n```',
      '| a   |\n| --- |\n\n```sequence\nx¦b\n```',
    ],
    [
      'Control+Shift+ArrowLeft <n に>',
      '| a   |\n| --- |\n\n```sequence\n¦b\n```',
      '| a   |\n| --- |\n\n```sequence\nに¦b\n```',
    ],
    ['"*"', 'a |b| c', 'a *|b|* c'],
    ['"* "', 'a |b* c', 'a * |b* c'],
    ['"`/a"', '``, not |`', '``, not `/a|`'],
    ['"*"', 'a |b\\|\nc', 'a *|b|*\\\nc'],
    ['"xy" Control+z', 'a |b **c| d** e', 'a |b **c| d** e'],
    ['"x"', 'a |b **c| d** e', 'a x| **d** e'],
    ['"x"', 'a **|b c|** d', 'a **x|** d'],
    ['" x"', 'a **|b|** c', 'a  **x|** c'],
    ['" x"', 'a **|b| c** d', 'a  **x| c** d'],
    ['Delete', 'a |() b', 'a |) b'],
    ['"2x"', 'a $|$', 'a $2x|$'],
    ['"$5 and $6"', 'a |', 'a $5 and $6|'],
    ['"x"', 'a\nb |cd|', 'a\nb x|'],
    ['"x"', 'a *|*b**', 'a x|**b**'],
    [`"'"`, 'a |"|b"', `a '|b"`],
    ['ArrowRight <n に 日>', 'a **b|** c', 'a **b**日| c'],
    ['Backspace Backspace "x"', 'a ![](b.png)|', 'a x|'],
    ['Delete Delete "x"', 'a |![](b.png) c', 'a x| c'],
    ['"xyz" Control+z', 'a|b\n\n- c|d', 'a|b\n\n- c|d'],
    ['" " Control+z', 'a|b\n\n- c|d', 'a|b\n\n- c|d'],
    ['<n に> Control+z', 'a|b\n\n- c|d', 'a|b\n\n- c|d'],
    ['Control+a Control+a', '$$\na\n$$\n\nb|\n\n```\nc\n```', '$$\n|a\n$$\n\nb\n\n```\nc|\n```'],
  ])('%s in %j', async (keys, before, after) => {
    // Lists are expected without empty lines between their items, such as "- a" right above "- b",
    // and the option is set here for the whole table.
    expect(await press(keys, before, { preferLooseListItem: false })).toBe(after)
  })
})

// While such a method composes, the browser changes the text itself, and the editor has to settle
// marks and selection around what comes out.
describe('an input method writes', () => {
  // Each row has a name of its own, which is all that the title shows. Within angle brackets, the
  // last form is the one that counts: "n" is replaced by "に". An empty last form, as in "<n に >",
  // cancels the input, and the "x" after it must find the text and caret untouched. Over a
  // selection, the old text goes first, with the marks that have lost their words. The "1." that
  // is composed makes a list once a blank follows, as typed letters would.
  test.each([
    ['in an empty paragraph', '<n に> <g ご>', '|', 'にご|'],
    ['in a format', '<n に>', '**a|b**', '**aに|b**'],
    ['over a selection that ends in a format', '<n に>', '**a|b** c|d', '**a**に|d'],
    ['behind a format', '<n に>', '**a**|', '**a**に|'],
    ['over a selection', '<n に>', 'a |**b**| c', 'a に| c'],
    ['over the last line', '<n に>', 'a\n|b|', 'a\nに|'],
    ['over a selection that begins in a rule', 'Shift+ArrowUp <n に>', '---\n\nabc|', '---\n\nに|'],
    ['over the text behind a line break', '<n に>', 'a<br>|b|', 'a<br>に|'],
    ['on an empty last line', 'Shift+Enter <n に> <g ご>', 'a|', 'a\nにご|'],
    ['in a formula', '<n に>', '$a|$', '$aに|$'],
    ['beside an image', '<n に>', '![](a.png)|', '![](a.png)に|'],
    ['in a list in a quote', 'Enter <n に> Enter <g ご>', '> - a|', '> - a\n> - に\n> - ご|'],
    ['a marker that makes a list', '<1 1.> " a"', '|', '1. a|'],
    ['before letters that join with its own', '<म् मो> <ह् हा>', 'राम |मीरा', 'राम मोहा|मीरा'],
    ['nothing when it is cancelled', '<n に > "x"', 'a|b', 'ax|b'],
  ])('%s', async (_, keys, before, after) => {
    // The same option as for typing, since a row here also makes new items with Enter.
    expect(await press(keys, before, { preferLooseListItem: false })).toBe(after)
  })
})
