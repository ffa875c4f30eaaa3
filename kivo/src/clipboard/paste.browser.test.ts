/*
 * Pastes, cuts and copies in a live editor within a browser, and compares the Markdown that comes
 * of it with the place of the caret drawn in. The simpler cases are rows of what the clipboard
 * offers, the document before and the document after, and go through `paste`, which gives back the
 * drawn document. In a document `|` marks the caret and a pair of them a selection; beside a
 * table, which needs that character for its cells, `¦` does so. Cases that need keys, undo or
 * several steps open a page or an editor of their own, work on it in order and close it last.
 */
import { describe, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { getClipBoardHtml } from '../export/html'
import { openEditor, sourceOf } from '../testing/editor'
import { textWith } from '../testing/mouse'
import { type Offer, offer, ownBlocks, paste, take, takeAll } from '../testing/paste'
import { TestPage } from '../testing/press'
import { OWN_FORMAT } from './types'

// Neighbouring rows often offer the same text and change only the place, since the place decides
// what marks mean. `12. x` goes into `a |b` as it is, because a number within a line starts no
// list. In the empty item of `- a\n- |` a date becomes `12\. Mai`, or it would open a list inside
// the item. So a change to one rule should be read against the rows around it, not against a
// single one.
describe('pasted text', () => {
  // Numbers join a list only where they go on with it. Into `1. a\n2. |` the lines `2. x\n3. y`
  // come as steps 2 and 3, while `1. x\n2. y` would count from the start again and are kept as
  // words: `2. 1\. x` and `3. 2\. y`. Text with the editor's own format tells more: with `blocks`,
  // `3. x` is a step and takes the number of its new place, and with `words`, `1. Mai` stays a
  // date even below a list.
  test.each<[string, Offer | string, string, string]>([
    ['one line into a text', 'x', 'a|b', 'ax|b'],
    ['over a selection', 'x', 'a|b|c', 'ax|c'],
    ['over blocks', 'x\r\n\r\ny', 'a|b\n\n- c|d', 'ax\n\ny|d'],
    ['Markdown into a list', '- x\n- y', '- a|\n- b', '- ax\n- y|\n- b'],
    ['blanks', '  ', 'a|b', 'a  |b'],
    ['a line of a poem', { text: '\u2003x\n', other: [OWN_FORMAT, 'words'] }, '|a', '\u2003x\n|a'],
    ['words with their blanks', ' x ', 'a|b', 'a x |b'],
    ['marks of a heading into a line', '#', 'a |', 'a #|'],
    ['a text with such marks into a heading', 'x #\ny', '# a|', '# ax \\#\n\ny|'],
    ['a date into a line', '12. x', 'a |b', 'a 12. x|b'],
    ['a link behind an exclamation', '[x](y)', '**a!|** b', '**a\\![x](y)|** b'],
    ['an exclamation before a link', 'x\n\ny!', '|[a](b)', 'x\n\ny\\!|[a](b)'],
    ['a date of a page into a line', { html: '12. <b>x</b>', text: '12. x' }, 'a |b', 'a 12. **x**|b'],
    [
      'a date of a mail into a line',
      { html: '<pre class="moz-quote-pre">12. x</pre>', text: '12. x' },
      'a |b',
      'a 12. x|b',
    ],
    ['a date of a page into an item', { html: '<p>12. x', text: '12. x' }, '- a |b', '- a 12. x|b'],
    ['words between dashes into an item', '- x - ', '- a |b', '- a - x - |b'],
    ['a date before the text of an item', '12. x ', '- a\n- |b', '- a\n- 12\\. x |b'],
    ['a heading into a line', '# x', 'a |b', 'a x|b'],
    [
      'a line out of code into a line',
      { html: '<span style="white-space: pre;">npm run go\n</span><br>', text: 'npm run go\n' },
      'a |b',
      'a `npm run go`|b',
    ],
    ['a tab into a line', '\tbb', 'a|', 'a\tbb|'],
    ['items into a box', '- x\n- y\n', '!!! tip\n    a |\n    b', '!!! tip\n    a - x\n    - y|\n    b'],
    ['lines of a box above another', '    x\n    y\n', '!!! tip\n    |a', '!!! tip\n    x\n    y\n    |a'],
    [
      'lines out of a box into another',
      { text: 'x\n    y', other: [OWN_FORMAT, 'words'] },
      '!!! tip\n    |',
      '!!! tip\n    x\n    y|',
    ],
    ['a line with its end', 'two\n', 'one\n|three', 'one\ntwo\n|three'],
    ['a line with its start', '\ntwo', 'one|', 'one\ntwo|'],
    ['paragraphs with their end', 'ab\n\ncd\n\n', '|ef', 'ab\n\ncd\n\n|ef'],
    ['a paragraph with its start', '\n\nx\n', 'a|b', 'a\n\nx|b'],
    ['link definitions from further in', '\n    [x]: y\n    [z]: w\n', '|ab', '[x]: y\n[z]: w\n\n|ab'],
    ['link definitions behind a text', '    [x]: y\n    [z]: w', 'ab|', 'ab\n\n[x]: y\n[z]: w|'],
    ['items with their end', '- a\n- b\n- \n', '- z\n- |c', '- z\n- a\n- b\n- |c'],
    [
      'a whole item into an empty one of a list without blank lines',
      '- x\n\n- \n',
      '- a\n- |\n- b',
      '- a\n- x|\n- b',
    ],
    ['an item with the first of those inside', '- x\n  - y\n  - \n', '- |a', '- x\n  - y\n- |a'],
    ['items with their end behind a text', ownBlocks('x\n\n1. y\n2. \n'), 'a|', 'ax\n\n1. y|'],
    [
      'a table of HTML',
      ownBlocks('<table>\n<tr><td>x</td></tr>\n</table>'),
      '|',
      '<table>\n<tr><td>x</td></tr>\n</table>|',
    ],
    ['quoted ones', ownBlocks('> x\n>\n> 1. y\n> 2. \n'), 'a|', 'a\n\n> x\n>\n> 1. y|'],
    ['items with their start', '- \n- a\n', '- z|\n- c', '- z\n- a|\n- c'],
    ['tasks with their start', '- [ ] \n- [x] a\n', '- [ ] z|', '- [ ] z\n- [x] a|'],
    ['items with their start behind a title', '- \n- a\n- b\n', '# z|', '# z\n\n- a\n- b|'],
    ['whole items above another', '- x\n- y\n', '- |a\n  - b\n- c', '- x\n- y\n- |a\n  - b\n- c'],
    ['an item with the line feed before it', '\n- x', '- a|\n  - b', '- a\n  - b\n- x|'],
    ['a whole item above one that begins with a format', '- x\n', '- **|a**', '- x\n- |**a**'],
    ['whole items above a text', '- x\n- y\n', '|a', '- x\n- y\n\n|a'],
    ['a whole quote above a text', '> x\n>\n> y\n', '|a', '> x\n>\n> y\n\n|a'],
    [
      'the end of a line and an item behind the last task',
      '- \n- y\n',
      '- [ ] a\n- [ ] b|',
      '- [ ] a\n- [ ] b\n- y|',
    ],
    ['a topic behind the last item', '# x\n\n- y\n', '- a\n  - b|\n\nc', '- a\n  - b\n\n# x\n\n- y|\n\nc'],
    ['a topic into an item that Enter has begun', '# x\n\ny\n', '1. a\n2. |', '1. a\n\n# x\n\ny|'],
    ['a quoted paragraph into a list of the quote', '> x\n', '> - |a', '> - x\n> - |a'],
    ['a paragraph with its end above a task', ownBlocks('x\n\n'), '- [x] |a', '- [ ] x\n- [x] |a'],
    ['one with its list above a task', ownBlocks('x\n\n- y\n- \n'), '- [x] |a', '- [ ] x\n  - y\n- [x] |a'],
    ['items without boxes before a task', '- x\n- y', '- [x] |a', '- x\n- y\n- [x] |a'],
    ['open tasks before a ticked one', '- [ ] x\n- [ ] y', '- [x] |a', '- [ ] x\n- [ ] y\n- [x] |a'],
    [
      'a whole task into a cell',
      ownBlocks('- [x] x\n- [ ] \n'),
      '| ¦a |\n| --- |',
      '| - [x] x¦a |\n| --------- |',
    ],
    ['a whole item into code', ownBlocks('- x\n- \n'), '```\n|a\n```', '```\n- x\n|a\n```'],
    ['a title above a task', ownBlocks('# x\n\n'), '- [x] |a', '- [ ] x\n- [x] |a'],
    ['code above a step', ownBlocks('```\nx\n```\n\n'), '1. |a', '1. ```\n   x\n   ```\n2. |a'],
    ['a quoted one above an item', ownBlocks('> x\n\n'), '1. |a', '1. > x\n2. |a'],
    ['a line of another program above an item', 'x\n', '- |a', '- x\n- |a'],
    ['several ones above an item', ownBlocks('x\n\ny\n\n'), '- |a', '- x\n\n  y\n\n- |a'],
    ['tasks among other items', '- [ ] x\n- [x] y\n', '- a\n- |b', '- a\n- [ ] x\n- [x] y\n- |b'],
    [
      'items with blank lines as tasks without',
      '- x\n\n- y\n',
      '- [ ] a\n- [ ] |\n- [ ] b',
      '- [ ] a\n- [ ] x\n- [ ] y|\n- [ ] b',
    ],
    ['the only item into the only task', '- x\n', '- [ ] |', '- [ ] x|'],
    ['dates among bullets', '15. Juni: x\n22. Juni: y', '- a\n- |', '- a\n- 15\\. Juni: x\n- 22\\. Juni: y|'],
    ['a date as a topic', '12. Mai', '1. a\n2. |\n3. b', '1. a\n2. 12\\. Mai|\n3. b'],
    ['dates as topics', '12. Mai: x\n15. Juni: y', '1. a\n2. |', '1. a\n2. 12\\. Mai: x\n3. 15\\. Juni: y|'],
    ['a step with its number', '2. x', '1. a\n2. |', '1. a\n2. x|'],
    ['steps with theirs', '2. x\n3. y', '1. a\n2. |', '1. a\n2. x\n3. y|'],
    ['the first days of a month as topics', '1. x\n2. y', '1. a\n2. |', '1. a\n2. 1\\. x\n3. 2\\. y|'],
    [
      'below another line, as texts',
      'x\n1. y\n2. z',
      '1. a\n2. |',
      '1. a\n\n2. x\n\n   1\\. y\n\n   2\\. z|',
    ],
    ['and behind words', '1. x\n2. y', '1. a |', '1. a 1. x\n\n   2\\. y|'],
    [
      'steps with what belongs to them',
      'x\n\n1. y\n   - z\n2. u',
      '- a\n- |',
      '- a\n- x\n  1. y\n     - z\n  2. u|',
    ],
    [
      'three days as topics',
      '12. x\n13. y\n14. z',
      '1. a\n2. |',
      '1. a\n2. 12\\. x\n3. 13\\. y\n4. 14\\. z|',
    ],
    ['the first days of a month as bullets', '1. x\n2. y', '- a\n- |', '- a\n- 1\\. x\n- 2\\. y|'],
    ['an own step', { text: '3. x\n', other: [OWN_FORMAT, 'blocks'] }, '1. a\n2. |', '1. a\n2. x|'],
    ['a step of a page', { html: '<ol start="3"><li>x</li></ol>', text: 'x' }, '1. a\n2. |', '1. a\n2. x|'],
    ['a date in figures', '12. 11. 2026 x', '1. a\n2. |', '1. a\n2. 12\\. 11. 2026 x|'],
    [
      'dates in figures among bullets',
      '12. 11. 2026 x\n19. 11. 2026 y',
      '- a\n- |',
      '- a\n- 12\\. 11. 2026 x\n- 19\\. 11. 2026 y|',
    ],
    [
      'a date of a page as a topic',
      { html: '<p>12. Mai', text: '12. Mai' },
      '1. a\n2. |',
      '1. a\n2. 12\\. Mai|',
    ],
    [
      'prices of a word processor, of which none begins a formula',
      {
        html: '<meta name="generator" content="Some Office"><p><b>a</b> R$ 20, 5$.</p><p>$2 <b>b</b> 5$.</p>',
        text: 'a R$ 20, 5$.\n$2 b 5$.',
      },
      '|',
      '**a** R$ 20, 5$.\n\n$2 **b** 5\\$.|',
    ],
    ['days in a row', '3. mai: x\n4. mai: y', '|', '3\\. mai: x\n\n4\\. mai: y|'],
    ['a year below a list', '2026. x', '1. a\n\n|', '1. a\n\n2026\\. x|'],
    ['a year and more below a list', '2026. x\n\ny', '1. a\n\n|', '1. a\n\n2026\\. x\n\ny|'],
    ['a date above a list', '12. Mai', '|\n\n1. a', '12\\. Mai|\n\n1. a'],
    [
      'lines in the place of that of a note in an item',
      'x\ny',
      '1. a\n\n   !!! tip\n\n        |b|',
      '1. a\n\n   !!! tip\n\n        x\n        y|',
    ],
    ['the first of a month below a list', '1. Mai', '1. a\n2. b\n\n|', '1. a\n2. b\n\n1\\. Mai|'],
    [
      'and out of an own sentence',
      { text: '1. Mai', other: [OWN_FORMAT, 'words'] },
      '1. a\n2. b\n\n|',
      '1. a\n2. b\n\n1\\. Mai|',
    ],
    ['and into an item', { text: '1. Mai', other: [OWN_FORMAT, 'words'] }, '- a\n- |', '- a\n- 1\\. Mai|'],
    ['a text and later steps below a list', 'x\n\n3. y', '1. a\n\n|', '1. a\n\nx\n\n3. y|'],
    ['later steps and a text above a list', '3. x\n\ny', '|\n\n1. a', '3. x\n\ny|\n\n1. a'],
    ['steps above the next one', '2. x\n3. y', '|\n\n4. a', '2. x\n3. y|\n4. a'],
    [
      'own items above a list that begins elsewhere',
      ownBlocks('1. x\n'),
      '|\n\n3. a\n4. b',
      '3. x|\n4. a\n5. b',
    ],
    ['a step below the others', '2. x', '1. a\n\n|', '1. a\n2. x|'],
    [
      'a date out of an item into a sentence',
      { html: '<ul><li>31. x</li></ul>', text: '31. x' },
      'am |',
      'am 31. x|',
    ],
    [
      'a date in figures out of an item into a sentence',
      { html: '<ul><li>12. 6. x</li></ul>', text: '12. 6. x' },
      'am |',
      'am 12. 6. x|',
    ],
    [
      'days in an item',
      { html: '<ul><li>7. - 9. x</li><li>12. 6. y</li></ul>', text: '7. - 9. x\n12. 6. y' },
      '|',
      '- 7\\. - 9. x\n- 12\\. 6. y|',
    ],
    [
      'a bold date out of an item into a sentence',
      { html: '<ul><li><b>31. x</b> y</li></ul>', text: '31. x y' },
      'am |',
      'am **31. x** y|',
    ],
    ['an item with its end behind a title', ownBlocks('2. x\n\n'), '## a|', '## a\n\n2. x|'],
    ['a title with its number', '2. x', '## |', '## 2. x|'],
    ['an item of a page as a title', { html: '<ul><li>x</li></ul>', text: 'x' }, '## |', '## x|'],
    ['a line that begins with a date', 'am\n31. x', '|', 'am\n31. x|'],
    ['the first of a month as a bullet', '1. Mai', '- a\n- |', '- a\n- 1\\. Mai|'],
    ['and as a topic', '1. Mai', '1. a\n2. |', '1. a\n2. 1\\. Mai|'],
    ['a date and a paragraph behind words', '2. Mai\n\nx', '1. a |', '1. a 2. Mai\n\n   x|'],
    [
      'dates from the first of a month on',
      '1. Mai\n\n12. Juni',
      '- a\n- |',
      '- a\n- 1\\. Mai\n- 12\\. Juni|',
    ],
    ['a date as a task', '12. Mai', '- [ ] a\n- [ ] |', '- [ ] a\n- [ ] 12\\. Mai|'],
    ['items that begin and end with their like', '- **x**\n- **y**', '- **a|b**', '- **ax**\n- **y|b**'],
    ['lines of items that are set in', '    - x\n    - y\n', '- a|\n- b', '- a\n- x\n- y|\n- b'],
    ['words at the end of a line that a mark breaks', 'x', 'a\\|\nb', 'ax|\\\nb'],
    ['code into code', '- x\n\n- y', '```\na|b\n```', '```\na- x\n\n- y|b\n```'],
    ['into a language', 'js \nlet', '```|\na\n```', '```js |\na\n```'],
    ['a link into a link', '[x](http://y.z/w)', '[a](|)', '[a](http://y.z/w|)'],
    ['a link into the text of another', 'x [y](z)', '**[a|b](c)**', '**[a](c)x [y](z)|[b](c)**'],
    ['a link over a word of another', '[y](z)', '[a |b|](c)', '[a y|](c)'],
    ['a word over an address', 'x', 'a <|https://b.cd|> e', 'a x| e'],
    ['an address over another', 'http://x.yz', 'a <|https://b.cd|> e', 'a <http://x.yz|> e'],
    ['a format into its like', '**x** *y*', '**a|b**', '**ax *y*|b**'],
    ['an emphasis into a word of another format', '_x_', '**a|b**', '**a*x*|b**'],
    ['an emphasis into one with other marks', ' _x_', '*a|*b', '*a x|*b'],
    ['a format beside its like', '*x* y', '*a*|', '*ax* y|'],
    ['a formula beside others', '$x$', '$a$|$b$ c', '$a$ $x$| $b$ c'],
    ['a formula behind another', '$x$', '$a$|', '$a$ $x$|'],
    ['paragraphs before code', 'x\n\n`y`', '|`b`', 'x\n\n`y` |`b`'],
    ['a word with its blank at the end of a format', 'x ', '**a|** b', '**ax** | b'],
    ['a blank at the end of a format', ' ', '**a|** b', '**a** | b'],
    ['a format into a word of code', { html: '<b>x</b> &lt;y>', text: 'x <y>' }, '`a|b`', '`ax <y>|b`'],
    ['a title behind its like', '# **x**', 'a **b**|', 'a **bx**|'],
    ['a section behind a text', '# x\n\ny', 'a|', 'a\n\n# x\n\ny|'],
    ['paragraphs before their like', 'x\n\n**y**', '|**b**', 'x\n\n**y|b**'],
    ['paragraphs into a format', 'x\n\ny', '**a|b**', '**a**x\n\ny|**b**'],
    ['one element', '<ul>\n<li>x\n\n</li></ul>', 'a|', 'a\n\n<ul>\n<li>x\n\n</li></ul>|'],
    [
      'a text that is offered as HTML',
      { html: 'x <y@b.c>\n<script> *z', text: 'x <y@b.c>\n<script> *z' },
      'a\n\n|',
      'a\n\nx \\<y@b.c>\n\\<script> *z|',
    ],
    ['HTML without text', { html: '<p>x <i>y</i></p>' }, 'a|', 'ax *y*|'],
    ['a word with its blank', { html: '<b>x</b><span>&nbsp;</span>', text: 'x ' }, 'a |b', 'a **x** |b'],
    ['a word with the blank before', { html: '<span>&nbsp;</span>x', text: ' x' }, 'a| b', 'a x| b'],
    [
      'the words of a cell that were selected from the one before',
      { html: '<table><tr><td>x</td></tr></table>', text: '\tx' },
      'a |b',
      'a x|b',
    ],
    ['a word of code into a line', { html: '<pre>x y</pre>', text: 'x y' }, 'a |b', 'a `x y`|b'],
    [
      'a title in an item into a line',
      { html: '<ul><li><h3>x</h3></li><li></li></ul>', text: 'x' },
      'a |b',
      'a x|b',
    ],
    ['an item into a line', { html: '<ul><li>x <b>y</b></li></ul>', text: 'x y' }, 'a |b', 'a x **y**|b'],
    [
      'a quoted line into a line',
      { html: '<blockquote>x <b>y</b></blockquote>', text: 'x y' },
      'a |b',
      'a x **y**|b',
    ],
    [
      'an item of an item into a line',
      { html: '<ul><li><ul><li>x</li></ul></li></ul>', text: 'x' },
      'a |b',
      'a x|b',
    ],
    ['an item that the text sets in', { html: '<ul><li>x</li></ul>', text: '    x\n' }, '|', '- x|'],
    ['items into a line', { html: '<ul><li>x<li>y</ul>', text: 'x\ny' }, 'a|b', 'a\n\n- x\n- y|b'],
    [
      'items of a post that are set in',
      { html: '<span style="white-space: pre-wrap">  - x\n  - y</span>', text: '  - x\n  - y' },
      '|',
      '- x\n- y|',
    ],
    ['HTML over a list', { html: '<ol><li>x<li>y</ol>', text: 'x\ny' }, '- |a\n- b|', '1. x\n2. y|'],
    [
      'code from an editor',
      { text: 'a {\n  b\n}', html: '<div>a</div>', other: ['vscode-editor-data', '{"mode":"css"}'] },
      '|',
      '```css\na {\n  b\n}|\n```',
    ],
    [
      'Markdown from an editor',
      { text: '- a\n- b', html: '<div>- a</div>', other: ['vscode-editor-data', '{"mode":"markdown"}'] },
      '|',
      '- a\n- b|',
    ],
    ['front matter at the start', '---\na: b\n---\n\nc', '|', '---\na: b\n---\n\nc|'],
    ['a table', '<table><tr><td>x</td><td>y</td></tr></table>', '|', '| x   | y|  |\n| --- | --- |'],
  ])('%s', async (_, offered, before, after) => {
    // The caret is part of the compared string, so a right text with a misplaced caret fails as
    // well. For `a|b|c` and an offered `x`, the result `ax|c` says three things: `b` is gone, `x`
    // has its place, and typing goes on behind it.
    expect(await paste(offered, before)).toBe(after)
  })
})

// An unescaped `1987. x` at the start of a line would be read as an item of an ordered list, so
// numbers that are words need a backslash. Counting on by one does not settle it: `3. x\n4. y`
// stays a list, but `1987. x\n1988. y` and the days 12, 13 and 14 of a page do not. Lines that
// turn out to be words also become paragraphs of their own, hence the blank line between them.
// Only the editor's own format lets `3. x\n7. y` through as a list with its gap.
test.each<[string, Offer | string, string]>([
  ['years of a page', { html: '<p>1241. x<p>1526. y' }, '1241\\. x\n\n1526\\. y|'],
  ['a year of a page below a list', { html: '<ol><li>x<li>y</ol><p>2026. z' }, '1. x\n2. y\n\n2026\\. z|'],
  ['a year of a page above a list', { html: '<p>2026. x<ol><li>y<li>z</ol>' }, '2026\\. x\n\n1. y\n2. z|'],
  [
    'dates of a message',
    '12. Mai: x\n\n20. Juni: y\n\n3. Juli: z',
    '12\\. Mai: x\n\n20\\. Juni: y\n\n3\\. Juli: z|',
  ],
  ['years of a chronicle', '1987. x\n1988. y', '1987\\. x\n\n1988\\. y|'],
  ['dates of a quoted message', '> 10. Mai\n> 17. Mai', '> 10\\. Mai\n>\n> 17\\. Mai|'],
  ['dates in items', '- 02. 01. x\n- 10. 01. y', '- 02\\. 01. x\n- 10\\. 01. y|'],
  ['dates in figures', '2026. 11. 12. x\n2026. 11. 19. y', '2026\\. 11. 12. x\n\n2026\\. 11. 19. y|'],
  ['three days of a page', { html: '<p>12. x<p>13. y<p>14. z' }, '12\\. x\n\n13\\. y\n\n14\\. z|'],
  ['one range of days', '1. - 3. x', '1\\. - 3. x|'],
  ['ranges of dates', '12. - 14. Mai\n20. - 22. Juni', '12\\. - 14. Mai\n\n20\\. - 22. Juni|'],
  ['a list that counts on', '3. x\n4. y', '3. x\n4. y|'],
  ['a list of another syntax', '(1) x\n(2) y', '(1) x\n(2) y|'],
  ['a list of ones', '1. x\n1. y\n1. z', '1. x\n1. y\n1. z|'],
  ['the first of a month and later days', '1. x\n3. y\n12. z', '1\\. x\n\n3\\. y\n\n12\\. z|'],
  ['a day of a page with two entries', { html: '<p>1. x<p>1. y<p>2. z' }, '1\\. x\n\n1\\. y\n\n2\\. z|'],
  [
    'the first days of two months',
    { html: '<p>1. x<p>2. y<p>1. z<p>2. w' },
    '1\\. x\n\n2\\. y\n\n1\\. z\n\n2\\. w|',
  ],
  ['an own list', { text: '3. x\n7. y', other: [OWN_FORMAT, 'blocks'] }, '3. x\n7. y|'],
])('%s: its numbers are words where no list counts to them', async (_, offered, after) => {
  // Each row is pasted twice into an empty document, without and with `fancyLists`, and must give
  // the same text both times. What counts as a date or a step may therefore not depend on that
  // option, and `(1) x\n(2) y` has to come out unchanged under either value.
  for (const fancyLists of [false, true]) expect(await paste(offered, '|', { fancyLists })).toBe(after)
})

// With the caret before the first letter of a title, the paste can go into the heading or above
// it. Words go in: `x ` gives `## x |a`. Whole lines and blocks go above, and one line feed makes
// the difference: `x\n` gives `x\n\n## |a`, with the heading keeping its marks. A lone `#` is a
// sign and not an empty heading, so it goes in, too.
describe('before the title of a heading', () => {
  // The caret tells which end the paste has left it at. Behind a line with its end it stands
  // before the title, as in `## |a`; behind a heading or an item without one it stays at the last
  // pasted letter, as in `# x|`. The last row selects `a` first, so nothing stays above: `b` goes
  // on behind the `y`, and the marks of the heading stay with `x`.
  test.each<[string, Offer | string, string, string]>([
    ['a line with its end stands above', 'x\n', '|## a', 'x\n\n## |a'],
    ['lines stand above', 'x\ny', '## |**a** b', 'x\ny|\n\n## **a** b'],
    ['a heading stands above', '# x', '|## a', '# x|\n\n## a'],
    ['an item stands above', '- x', '|a\n===', '- x|\n\na\n==='],
    ['a rule stands above', '---', '|## a', '---\n\n## |a'],
    ['front matter stands above', '---\nx: y\n---\n\nz', '|# a', '---\nx: y\n---\n\nz|\n\n# a'],
    ['a paragraph of the same quote stands above', '> x\n', '> |# a', '> x\n>\n> # |a'],
    ['words go into it', 'x ', '|## a', '## x |a'],
    ['a sign goes into it', '#', '|## a', '## #|a'],
    ['words of another title go into it', { html: '<h1>x</h1>', text: 'x' }, '|## a', '## x|a'],
    ['blocks take the place of the letters selected there', 'x\n\ny', '## |a|b', '## x\n\ny|b'],
  ])('%s', async (_, offered, before, after) => {
    expect(await paste(offered, before)).toBe(after)
  })
})

// A caret cannot stand before the marks of a block, so a selection from the first letter of `## c`
// leaves out its `## `. When the selection runs over the end of the line, the marks have to come
// along, or the heading would arrive as a paragraph. Rows two and three take the same paragraph
// with its line end below and with the one above it, and both must end as `b\n\n|a`. Blocks that
// stay keep their own marks: in `## a\n\nb` the moved `b` becomes no heading.
test.each([
  ['# a\n\nb\n\n## c|\n\nd', 'Home Shift+ArrowDown Shift+ArrowDown', '## c\n\nd|\n\n# a\n\nb'],
  ['a\n\nb|', 'Enter ArrowUp Home Shift+ArrowDown', 'b\n\n|a'],
  ['a\n\nb|', 'Shift+Home Shift+ArrowLeft', 'b\n\n|a'],
  ['x\n\na\nb|\n\nc\nd', 'Home Shift+ArrowDown Shift+ArrowDown', 'b\n\nc\n|x\n\na\nd'],
  ['## a\n\nb|\n\nc', 'Home Shift+ArrowDown', 'b\n\n## |a\n\nc'],
  ['# a\n\n1. b|\n2. c', 'Home Shift+ArrowDown', '1. b\n\n# |a\n\n1. c'],
])('lines that are cut in %j come whole to another place', async (before, keys, after) => {
  const page = new TestPage(before)
  await page.press(keys)
  // `take` gives the text alone, and the offer below holds nothing else. Whether whole lines were
  // cut must therefore show in that text, and no HTML or own format helps the paste.
  const text = take('cut')
  await page.press('Control+Home')
  offer({ text })
  expect(page.shown).toBe(after)
  page.expectAllCanBeUndone()
  page.close()
})

// The selection that is pasted over begins at `b` and ends at the start of the block below, where
// a careless replacement would take the marks of that block or join it to the pasted text. The
// rows try a heading, a quote, an item, code, a table and a paragraph there, and each has to come
// through unchanged.
test.each(['### c', '> c', '- c', '```\nc\n```', '| c   |\n| --- |', 'c'])(
  'a paragraph takes the place of the one above %j, and of nothing below',
  async (below) => {
    // One of the blocks below is a table, whose `|` would be mistaken for a caret, so `¦` marks it
    // in all rows.
    const page = new TestPage(`¦a\n\nb\n\n${below}`)
    await page.press('Shift+ArrowDown')
    const text = take('copy')
    // The copied selection still ends at the start of `b`. `Home` gives it up there, and the next
    // key selects `b` with its line end, so that the copied `a` replaces just this paragraph.
    await page.press('Home Shift+ArrowDown')
    offer({ text })
    // `below` is written without a line end, so the blank end of the document is cut off before
    // both are compared.
    expect(page.kivo.getMarkdown().trimEnd()).toBe(`a\n\na\n\n${below}`)
    page.expectAllCanBeUndone()
    page.close()
  },
)

// These texts are full of signs that Markdown would read as formats, links, blocks or formulas,
// but in a word processor they are only letters. The test does not compare backslashes, as there
// can be several right ways to set them. It turns the pasted Markdown into HTML again and asks
// whether the same words come back and no element has been made out of them.
test.each([
  '_under_ a_b_c 2 * 3 **stars** ~~gone~~ ==seen== $x$ ***all***',
  '`code` [a](b) ![c](d) <b>e</b> &amp; :smile: \\*f\\ http://g.hi j',
  ...['# no title', '#tag', '- no item', '1. no number', '> no quote', '***', '```js', '[a]: b', '$$'],
])('text of a word processor stays what it is: %j', (text) => {
  const page = new TestPage('|')
  const { kivo } = page
  const words = document.createElement('p')
  // Set as text and read back through `innerHTML`, the signs of HTML arrive escaped: `<b>e</b>`
  // becomes `&lt;b&gt;e&lt;/b&gt;`. Put into the strings below as it is, `text` would bring real
  // elements with it, and the page would no longer say the same as its plain text.
  words.textContent = text
  // The third page is the hardest. It holds the text three times in one paragraph, the second time
  // bold and right behind the first, so a sign left open in one copy could find its partner in the
  // next, across the marks of the bold one.
  for (const [html, formats] of [
    [words.outerHTML, ''],
    [`<ul><li>${words.innerHTML}</li></ul>`, ''],
    [`<p>${words.innerHTML}<b>${words.innerHTML}</b> ${words.innerHTML}</p>`, 'strong'],
  ] as const) {
    // One page serves all three pastes, so each has to start from an empty document. Otherwise the
    // words of the paste before would be counted in the next comparison.
    kivo.setContent('', true)
    offer({ text, html: `<meta name="generator" content="Some Office">${html}` })
    const shell = document.createElement('div')
    shell.innerHTML = getClipBoardHtml(kivo.getMarkdown(), kivo.options)
    expect(shell.textContent.trim()).toBe(formats ? `${text}${text} ${text}` : text)
    const found = [...shell.querySelectorAll('p *, li *, h1, pre')].map(({ localName }) => localName)
    expect(found.filter((name) => !['p', 'a'].includes(name)).join()).toBe(formats)
  }
  page.close()
})

// `Enter` before the `a` leaves an empty item above it, and `ArrowUp` goes there. The pasted `x`
// fills that item and brings its own child `y`. The child `b` must stay below `a`, though the
// paste ends right before that item.
test('a topic that is pasted into the empty line above another leaves that its own', async () => {
  const page = new TestPage('- |a\n  - b')
  await page.press('Enter ArrowUp')
  offer({ text: '- x\n  - y' })
  expect(page.shown).toBe('- x\n  - y|\n- a\n  - b')
  page.expectAllCanBeUndone()
  page.close()
})

// The source of the file is compared here, character by character, so that moving one item does
// not rewrite the style of its author. Numbers that count are set anew by their place, so `two`
// becomes `1.` and `one` becomes `2.`, while a list of ones keeps its ones. A child that is set in
// by four blanks keeps all four. In the quote, the item with two paragraphs takes its blank lines
// along, each with its `>`.
test.each([
  ['1. one\n2. two\n3. three\n4. four\n', '1. two\n2. one\n3. three\n4. four\n'],
  ['1. one\n1. two\n1. three\n', '1. two\n1. one\n1. three\n'],
  ['- one\n- two\n    - a\n- three\n', '- two\n    - a\n- one\n- three\n'],
  [
    '> a\n>\n> - one\n> - two\n>\n>   b\n>\n> - three\n',
    '> a\n>\n> - two\n>\n>   b\n>\n> - one\n>\n> - three\n',
  ],
])('an item that is moved to the top changes no other line of the file: %j', (markdown, moved) => {
  const kivo = openEditor(markdown)
  // From the start of `two` to the start of `three` the selection holds the whole item with its
  // children and its line end, but no letter of the next item.
  const [anchor, focus] = ['two', 'three'].map((text) => ({
    path: [...textWith(kivo, text).path, 'text'],
    offset: 0,
  }))
  // Both places are there, as the list above has two texts. The check is for the type checker, to
  // which an entry of an array may be undefined.
  if (anchor && focus) kivo.setSelection({ kind: 'text', anchor, focus })
  const text = take('cut')
  textWith(kivo, 'one').setCursor(0, 0, true)
  offer({ text })
  kivo.flush()
  expect(kivo.getSourcePieces().join('')).toBe(moved)
  kivo.destroy()
})

// The paste goes into an empty item of a plain list, and its own line end must not lead out of the
// list again. `Enter` then has to start an item like the last pasted one: as a task, and four
// blanks in, beside `one more` rather than beside `none`.
test('what is added to tasks that are pasted below a plain list stands on their level', async () => {
  const kivo = openEditor('- none\n')
  textWith(kivo, 'none').setCursor(4, 4, true)
  await userEvent.keyboard('{Enter}')
  const tasks = '- [ ] a\n    - [ ] b\n    - [ ] one more\n'
  offer({ text: tasks })
  await userEvent.keyboard('{Enter}new')
  expect(sourceOf(kivo)).toBe(`- none\n${tasks}    - [ ] new\n`)
  kivo.destroy()
})

// The list of the document has one blank behind its dash and the pasted one has three, with
// children four blanks in. Joined into one list, the lines of both stay as they were written,
// instead of taking the look of the first.
test('items that join those of another list keep the lines of their author', () => {
  const kivo = openEditor('- one\n\ntwo\n')
  textWith(kivo, 'one').setCursor(3, 3)
  kivo.insertParagraph('after', '', true)
  offer({ text: '-   a\n    -   b\n-   c\n' })
  kivo.flush()
  // Two blocks are the list and the paragraph `two`. A third would mean that the pasted items had
  // formed a list of their own below the first, which the source alone might not show.
  expect(kivo.getState()).toHaveLength(2)
  expect(kivo.getSourcePieces().join('')).toBe('- one\n-   a\n    -   b\n-   c\n\ntwo\n')
  kivo.destroy()
})

/**
 * With two columns and two rows, this is larger than the table it is pasted into, which has a
 * single cell. So the table must grow in both directions, and the caret ends in the last new cell,
 * behind `w`.
 */
const CELLS = '| x | y |\n| --- | --- |\n| z | w |'

// A cell of a Markdown table is a single line, so blocks have to be folded. `x\n\ny` becomes
// `x<br/><br/>y`, and a block of code becomes one piece of inline code for each line, with its
// blanks kept but its language dropped.
describe('pasted into a table', () => {
  // Empty cells differ by where they come from. In the row of a page, `x`, nothing and `y` leave
  // the `b` in the middle standing, and the empty cell of the next row, to which the selection had
  // run over, leaves `d` alone. Among the editor's own cells an empty one is meant as such and
  // clears `b`.
  test.each<[string, Offer | string, string, string]>([
    ['lines', 'x\n\ny', '| a¦b |\n| --- |', '| ax<br/><br/>y¦b |\n| --------------- |'],
    ['a date of a page', { html: '12. x', text: '12. x' }, '| a ¦ |\n| --- |', '| a 12. x¦ |\n| -------- |'],
    ['a word of code', { html: '<pre>x</pre>', text: 'x' }, '| a¦b |\n| --- |', '| a`x`¦b |\n| ------ |'],
    ['code', '```js\na\n  b\n```', '| ¦ |\n| --- |', '| `a`<br/>`  b`¦ |\n| -------------- |'],
    [
      'code of a quote',
      '> ```\n> a\n>\n> b\n> ```',
      '| ¦ |\n| --- |',
      '| `a`<br/><br/>`b`¦ |\n| ----------------- |',
    ],
    [
      'a row that was selected up to the next one',
      { html: '<table><tr><td>x</td><td></td><td>y</td></tr><tr><td></td></tr></table>', text: 'x\t\ty\n' },
      '| a¦ | b | c |\n| --- | --- | --- |\n| d | e | f |',
      '| x   | b   | y¦  |\n| --- | --- | --- |\n| d   | e   | f   |',
    ],
    [
      'the words of a cell that were selected up to the next one',
      { html: '<table><tr><td>x</td><td></td></tr></table>', text: 'x\t' },
      '| a ¦ |\n| --- |',
      '| a x¦ |\n| ---- |',
    ],
    [
      'own cells, one of which is empty',
      { text: '| x |  |\n| --- | --- |', other: [OWN_FORMAT, 'blocks'] },
      '| ¦a | b |\n| --- | --- |',
      '| x   | ¦   |\n| --- | --- |',
    ],
    ['copied cells', `${CELLS}\n`, '| ¦a |\n| --- |', '| x   | y   |\n| --- | --- |\n| z   | w¦  |'],
  ])('%s', async (_, offered, before, after) => {
    expect(await paste(offered, before)).toBe(after)
  })
})

// The offered text has no line feed at its end, but the document must get one, whether it was
// empty or had a text before. The pattern has no flag for several lines, so its `$` is the end of
// the whole source, and a second line feed there would fail as well.
test.each(['|', 'a\n\nb|'])(
  'a document whose last blocks were pasted ends with a whole line: %j',
  (before) => {
    const page = new TestPage(before)
    offer({ text: '- x\n- y' })
    expect(page.kivo.getSourcePieces().join('')).toMatch(/- x\n- y\n$/)
    page.close()
  },
)

describe('over cells that were selected backwards,', () => {
  const select = (): TestPage => {
    const page = new TestPage('| a¦ | b |\n| --- | --- |\n| c | d |')
    // The anchor is `d` in the second row and the focus is `b` in the first. A paste that started
    // at the anchor would fill the lower cell first, so it has to start from the topmost cell
    // whatever the direction.
    page.kivo.setSelection({
      kind: 'table',
      tablePath: [0],
      anchor: { row: 1, column: 1 },
      focus: { row: 0, column: 1 },
    })
    return page
  }

  // A single word or address goes into the first cell only and leaves `d` as it is. Cells fill as
  // many as they are: `x` over `b` and `y` over `d`. The page with two columns starts at the
  // second one, so the table gets a third, and its empty first cell clears `b`.
  test.each<[string, Offer, string]>([
    ['a word replaces the first', { text: 'x' }, '| a   | x¦  |\n| --- | --- |\n| c   | d   |'],
    [
      'an address does, too',
      { text: 'http://x.y' },
      '| a   | http://x.y¦ |\n| --- | ----------- |\n| c   | d           |',
    ],
    [
      'cells replace as many',
      ownBlocks('| x |\n| --- |\n| y |'),
      '| a   | x   |\n| --- | --- |\n| c   | y¦  |',
    ],
    [
      'those of a page do so with empty ones',
      { html: '<table><tr><td></td><td>x</td></tr><tr><td>y</td><td>z</td></tr></table>', text: '\tx\ny\tz' },
      '| a   |     | x   |\n| --- | --- | --- |\n| c   | y   | z¦  |',
    ],
  ])('%s', (_, offered, after) => {
    const page = select()
    offer(offered)
    page.expectTreeShowsDocument()
    expect(page.shown).toBe(after)
    // One step back must undo the whole paste and bring back a selection of cells, not a caret in
    // one of them.
    page.kivo.undo()
    expect(page.kivo.getSelectionState()).toMatchObject({ kind: 'table' })
    page.close()
  })

  // Without such a sign of a spreadsheet, an empty cell beside a single word is taken for the edge
  // of a sloppy selection, and only the word is pasted. From a spreadsheet the row is meant as it
  // is: the empty cell clears `c`, and `2*3*4` goes into the second column. One backslash is
  // enough there, as in `2\*3*4` the other star has none to go with.
  test.each([
    '<meta name="generator" content="LibreOffice">',
    '<meta name=Generator content="Microsoft Excel 15">',
    '<google-sheets-html-origin>',
  ])('a row of %s keeps its only word in its place, and its signs', async (sheet) => {
    const html = `${sheet}<table><tr><td></td><td>2*3*4</td></tr></table>`
    expect(await paste({ html, text: '\t2*3*4' }, '| a | b |\n| --- | --- |\n| c¦ | d |')).toBe(
      '| a   | b       |\n| --- | ------- |\n|     | 2\\*3*4¦ |',
    )
  })

  // Nothing moves the selection between the cut and the paste, so the cells have to return to
  // where they were taken from, again from the upper one on. The caret behind `d` shows that the
  // last cell was filled last.
  test('what was cut from them comes back', () => {
    const page = select()
    offer(ownBlocks(take('cut')))
    expect(page.shown).toBe('| a   | b   |\n| --- | --- |\n| c   | d¦  |')
    page.close()
  })
})

// `c` and `d` belong to step 2 but stand behind its first line. The copy has neither the `2.` nor
// the three blanks that set them in, since both would make something else of them elsewhere.
test('the later paragraphs of an item are copied without its mark', async () => {
  const page = new TestPage('1. a\n2. b\n\n   c|\n\n   d')
  await page.press('Home Shift+ArrowDown Shift+End')
  expect(takeAll('copy').text).toBe('c\n\nd\n')
  page.close()
})

// The text for other programs reads `6. maj`, as a backslash would be seen in a message. The
// editor needs it again, since a line of the document that begins with `6. ` would be a step of a
// list. All flavours of the cut go back in through `takeAll`, and both days end in the one new
// item below `d`, the second set in by two blanks as a paragraph of it.
test('days that are moved keep their numbers, and none has a backslash in a message', async () => {
  const page = new TestPage('3. maj\na\n\n6. maj\nb|\n\n9. maj\nc\n\n- d')
  await page.press('Home ArrowUp Home Shift+ArrowDown Shift+ArrowDown Shift+ArrowDown Shift+End')
  const cut = takeAll('cut')
  expect(cut.text).toBe('6. maj\nb\n\n9. maj\nc\n')
  await page.press('Control+End Enter')
  offer(cut)
  expect(page.shown).toBe('3\\. maj\na\n\n- d\n\n- 6\\. maj\n  b\n\n  9\\. maj\n  c|')
  page.close()
})

// While the clipboard is awaited, the user can go on. If nothing happens, `x` replaces the
// selected `bc`. If `yz` was typed over it, the selection is gone, and `x` follows the typed
// letters instead of removing them. If another document was opened, the answer comes too late and
// is dropped, with the caret still at the start of `other`.
test.each<[string, (page: TestPage) => unknown, string]>([
  ['takes the place of what is selected', () => {}, 'ax|d'],
  ['replaces nothing that was typed meanwhile', (page) => page.press('"yz"'), 'ayzx|d'],
  ['stays out of another document', ({ kivo }) => kivo.setContent('other', true), '|other'],
])('a paste that has to wait for the clipboard %s', async (_, meanwhile, after) => {
  // This does nothing until the editor asks for the text of the clipboard, and only then becomes
  // the function that answers it. The editor must have asked before `x` is delivered, or the
  // answer would be lost and the paste would wait forever.
  let deliver = (_text: string): void => {}
  const page = new TestPage('a|bc|d', { clipboardText: () => new Promise((resolve) => (deliver = resolve)) })
  // The promise is kept and not awaited here, as it can end only after `deliver` has been called
  // further down.
  const pasted = page.kivo.pasteAsPlainText()
  await meanwhile(page)
  deliver('x')
  await pasted
  expect(page.shown).toBe(after)
  page.close()
})
