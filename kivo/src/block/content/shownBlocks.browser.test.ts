/*
 * Plays steps of a writer in an editor page and compares the Markdown that comes out with an
 * expected string, where a bar stands for the caret and two bars for the ends of a selection.
 * Nearly all cases go through one helper, which opens a page, takes the steps in order, checks the
 * page after each and finally asks that everything can be undone. The cases are about text whose
 * meaning hangs on its surroundings: the same signs may be a list, HTML, a formula, an alert or
 * plain text, depending on the lines around them, the options and whether the caret has left.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { keepingSelection } from '../../commands/keepingSelection'
import type { FormatType, ParagraphAction } from '../../config/actions'
import type { KivoOptions } from '../../config/options'
import { offer } from '../../testing/paste'
import { press, TestPage } from '../../testing/press'
import { expectReadAsShown } from '../../testing/readAsShown'

/** Keys as `press` takes them, or something else that a writer does. */
type Step = string | ((page: TestPage) => unknown)

/**
 * Gives back a function, so the paste happens when its turn comes and lands wherever the steps
 * before it have left the selection.
 */
const paste =
  (text: string): Step =>
  () =>
    offer({ text })
/**
 * Runs the command itself and presses no shortcut, so these cases don't depend on key bindings.
 */
const format =
  (type: FormatType): Step =>
  ({ kivo }) =>
    kivo.format(type)
const convert =
  (type: ParagraphAction): Step =>
  ({ kivo }) =>
    kivo.updateParagraph(type)
/**
 * In a string of keys the quotation mark encloses what is typed, so a typed quotation mark needs a
 * step of its own.
 */
const quote: Step = () => userEvent.keyboard('"')
const replaceAll =
  (text: string, by: string): Step =>
  ({ kivo }) => {
    // The search comes first, since the replacement works on what it has found. With both flags
    // false, every match is replaced and the text is taken literally. Only text is matched, not
    // list markers: in '- [ ] -<div>', replacing '-' by '- ' changes the second dash alone.
    kivo.search(text)
    kivo.replace(by, { isSingle: false, isRegexp: false })
  }
/** Drags the second block to the end of the document. */
const dragAway: Step = ({ kivo }) => {
  const block = kivo.editor.scrollPage?.children[1]
  // Moving 'c' from between two lists makes them neighbours, so '1. d' goes on as '3. d'. Without
  // a second block nothing moves, and the comparison at the end would fail.
  kivo.transact(() => keepingSelection(kivo, () => block?.parent && block.insertInto(block.parent)))
}

/** After each step, what is saved reads as what the window shows; and all of it can be undone. */
async function write(
  before: string,
  steps: readonly Step[],
  options: Partial<KivoOptions> = {},
): Promise<string> {
  // Footnotes are on because many cases hold '[^1]: '. The options of a case are spread last and
  // win over this.
  const page = new TestPage(before, { footnote: true, ...options })
  try {
    // A string counts as one step however many keys it names, so the checks below run after its
    // last key. Splitting it into several entries adds checks in between.
    for (const step of steps) {
      if (typeof step === 'string') await page.press(step)
      else await step(page)
      page.expectTreeShowsDocument()
      expectReadAsShown(page.kivo)
    }
    // Read before the check of undoing, which may leave the page showing something else.
    const after = page.shown
    page.expectAllCanBeUndone()
    return after
  } finally {
    // Runs after a failed check too, so that no page is left open for the next case.
    page.close()
  }
}

// Each row changes text so that its block must become another kind, or must not. '|---|' wrapped
// in brackets is no longer a rule but a paragraph; '#' with an ideographic space opens no heading,
// as Markdown wants a space or tab there. Setext headings show their own rule: three pasted breaks
// part the paragraph 'ab' in two, but leave a single break in the heading 'ab'. In
// 'One\ntwo\n---', the empty line made by Shift+Enter is dropped when Backspace makes a paragraph,
// so both lines stay together.
test.each<[string, readonly Step[], string]>([
  ['|# Old title|', [paste('New')], 'New|'],
  ['|# Old title|', ['"("'], '(|# Old title|)'],
  ['|# Old title|', ['"*"'], '*|# Old title|*'],
  ['# |Old title', ['Home', paste('http://a.b')], '# http://a.b|Old title'],
  ['|---|', ['"("'], '(|---|)'],
  ['#| Title', ['"-"', 'Backspace'], '# |Title'],
  ['|T\n\n- a\n  - |b\n  1. c', [paste('1. x')], '- 1\\. x|b\n  1. c'],
  ['###| x\n\n# |One', ['Enter', 'Backspace'], '|One'],
  ['One|\ntwo\n---', ['Shift+Enter ArrowUp Home Backspace'], '|One\ntwo'],
  ['|* * *\n\na', ['Delete Control+z Control+End'], '* * *\n\na|'],
  ['|- - -\n\na', ['Delete', 'Control+End'], '- \\-\n\na|'],
  ['a|\nb\n\nc', ['Shift+Enter Control+z Control+Shift+z Control+End'], 'a\n\nb\n\nc|'],
  ['|', ['"#\u3000x"'], '#\u3000x|'],
  ['|Title', ['"# "'], '# |Title'],
  ['#tag| Title', ['Control+Backspace', '"note"'], '#note| Title'],
  ['- |', [paste('[ ] milk')], '- [ ] milk|'],
  ['- |one\n- two', ['Shift+Enter "[ ] "'], '- [ ] |one\n- two'],
  ['- |one\n- two', ['"  [ ] "'], '- [ ] |one\n- two'],
  ['|\n\nb', ['"[^1]: x" ArrowDown'], '[^1]: x\n\nb|'],
  ['|\n\nb', ['"[a]: x" Shift+Enter "[b]: y" Control+End'], '[a]: x\n[b]: y\n\nb|'],
  ['|\n\nb', ['"[a]: x" Shift+Enter "y" Control+End'], '[a]: x\ny\n\nb|'],
  ['|\n\nb', ['"[a]: x" Shift+Enter Control+End'], '[a]: x\n\nb|'],
  ['|Title\n===\n\nb', ['"<div>" Control+End'], '<div>Title\n===\n\nb|'],
  ['a\n|Title\n---\n\nb', ['"</div>" Control+End'], 'a\n\n</div>Title\n---\n\nb|'],
  ['|[a]: x\n\nb', ['Shift+Enter Control+End'], '[a]: x\n\nb|'],
  ['---\na: 1|\n---\n\nb', ['Enter "---" Enter "c" Control+End'], '---\na: 1\n---\n\nc\n\nb|'],
  ['- [ ] |\n\nb', ['"<div>x</div>" Control+End'], '- [ ] <div>x</div>\n\nb|'],
  ['- [ ] $$|\n  y\n  $$\n\nb', ['"x" Backspace Control+End'], '- [ ] $$\n  y\n  $$\n\nb|'],
  ['- [ ] |\n\nb', ['"<div>" Shift+Enter "---" Control+End'], '- [ ] \n  <div>\n  ---\n\nb|'],
  ['- [ ] \n\n  |a\n  ---\n\nb', ['"<div>" Control+End'], '- [ ] \n\n  <div>a\n  ---\n\nb|'],
  ['<!-- a\n\n# b -->|\n\nc', ['Backspace Control+End'], '\\<!-- a\n\n# b --\n\nc|'],
  ['<!-- a\n\n# b|', ['ArrowDown "x"'], '\\<!-- a\n\n# b\n\nx|'],
  ['<!-- x\n\n<!-- y -->|\n\nb', ['Control+Home Backspace Control+End'], '\\<!-- x\n\n\\<!-- y -->\n\nb|'],
  ['-<div>\nx\n\nb|', [replaceAll('-', '- ')], '- <div>\n  x\n\nb|'],
  ['- [ ] -<div>\n  x\n\nb|', [replaceAll('-', '- ')], '- [ ] - <div>\n  x\n\nb|'],
  ['$$\na\n\nb|\n$$', [convert('reset-to-paragraph')], 'a|\n\nb'],
  ['a|b\n\nc', [paste('\n\n\n')], 'a\n\n|b\n\nc'],
  ['|b', [paste('\n\n'), 'Control+Home', paste('- x\n\ny')], '- x\n\ny|\n\nb'],
  ['a|b\n===\n\nc', [paste('\n\n\n')], 'a\n|b\n===\n\nc'],
  ['1. |---\n\nb', [paste('\n\n')], '1. |---\n\nb'],
  ['|a\n\nb\n\n|---\n\nc', [paste('http://a.b')], 'http://a.b|\n\n---\n\nc'],
  ['[^1]: a|\n\nb', ['Enter "[^2]: x" ArrowDown'], '[^1]: a\n\n[^2]: x\n\nb|'],
  ['[^1]: a|\n\nb', ['Enter', paste('[^2]: x\n\n    y')], '[^1]: a\n\n[^2]: x\n\n    y|\n\nb'],
  ['[^1]: |\n\nb', [paste('[^2]: x\n[^3]: y')], '[^1]:\n\n[^2]: x\n\n[^3]: y|\n\nb'],
  ['[^1]: a|\n\nb', [paste('[^2]: x\n    y\n\nc')], '[^1]: a\n\n    c|\n\n[^2]: x\n    y\n\nb'],
  ['[^1]: |a\n\n    [^2]: x\n\nb', ['Backspace Control+End'], 'a\n\n[^2]: x\n\nb|'],
  ['[^1]: |a\n\n    [^2]: x\n\nb', [convert('reset-to-paragraph')], '|a\n\n[^2]: x\n\nb'],
])('the block of %j follows its text, whoever changes that', async (before, steps, after) => {
  // The expected string holds the caret as well, so a right text with the caret in a wrong place
  // fails.
  expect(await write(before, steps)).toBe(after)
})

// The rows hold keys alone, typed into an empty paragraph above 'b'. An unclosed '<!-- x' is
// escaped, since as a comment it would swallow 'b' too, while '<!-- x -->' stays HTML. Enter after
// '<div>' brings '</div>' on a line of its own, and Control+a with 'x' replaces both but not 'b'.
test.each<[string, string]>([
  ['"<div>" Enter', '<div>\n</div>\n\nb|'],
  ['"<div>" Enter "x"', '<div>\nx\n</div>\n\nb|'],
  ['"<div>" Enter "x" Enter Enter "*y*" Enter', '<div>\nx\n\n*y*\n\n</div>\n\nb|'],
  ['"<div>" Enter Control+a "x"', 'x\n\nb|'],
  ['"<!-- x"', '\\<!-- x\n\nb|'],
  ['"<!-- x -->"', '<!-- x -->\n\nb|'],
  ['"<div>" Enter Control+a "<!-- x"', '\\<!-- x\n\nb|'],
  ['"<p>" Enter "x" Control+Home "<!--"', '\\<!--<p>\nx\n\\</p>\n\nb|'],
  ['"<p>" Enter "x" Control+Home "<! y" Control+End Control+z', '<!<p>\nx\n\n</p>\n\nb|'],
  ['"a    <div>" Home ArrowRight Enter', 'a\n\n<div>\n\nb|'],
  ['"a" Shift+Enter "<div>" Shift+Enter "b" ArrowUp', 'a\n\n<div>\nb\n\nb|'],
])('HTML written with %s is what it is read as, once the caret has left it', async (keys, after) => {
  // Control+End takes the caret down to 'b', which is what settles the text; that is why each
  // expected string ends in 'b|'.
  expect(await write('|\n\nb', [`${keys} Control+End`])).toBe(after)
})

// The first row types the formula line by line. In the second, Enter parts the closing '$$' from
// 'x', which completes the formula above and leaves 'x' a paragraph.
test.each<[string, readonly Step[], string]>([
  ['|\n\nb', ['"$$" Shift+Enter "y" Shift+Enter "$$" Control+End'], '$$\ny\n$$\n\nb|'],
  ['$$\ny\n$$|x\n\nb', ['Enter'], '$$\ny\n$$\n\n|x\n\nb'],
])('the lines of a formula in %j are one once it is whole', async (before, steps, after) => {
  expect(await write(before, steps)).toBe(after)
})

// Each row needs the option beside it to be read this way. The second opens a plain fence first
// and goes back up to add 'math', and has to end like the first, where the word was there from the
// start.
test.each<[Partial<KivoOptions>, string, string]>([
  [{ texMathGfm: true }, '"```math" Enter "x"', '```math\nx\n```\n\nb|'],
  [{ texMathGfm: true }, '"```" Enter ArrowUp "math" Enter "x"', '```math\nx\n```\n\nb|'],
  [{ multilineBlockquote: true }, '">>>" Shift+Enter "x" Shift+Enter ">>>"', '>>>\nx\n>>>\n\nb|'],
])('with %j, %s is what it is read as', async (options, keys, after) => {
  expect(await write('|\n\nb', [`${keys} Control+End`], options)).toBe(after)
})

test('HTML that a paste has completed is read as such', async () => {
  const steps: Step = async (page) => {
    // The last pasted sign lands right before 'div>x', so pasted and old text together make the
    // tag '<div>'.
    offer({ text: 'a\n\n<' })
    await page.press('Control+End')
  }
  expect(await write('|div>x\n\nb', [steps])).toBe('a\n\n<div>x\n\nb|')
})

// Shift+Enter leaves the caret on an empty line between 'a' and 'b' within one paragraph. In
// Markdown such a line parts paragraphs, so both the block and its copy come out as two, with the
// caret in the copy.
test('an empty line that waits for its text parts the copy of the others', async () => {
  const steps: Step = async (page) => {
    await page.press('Shift+Enter')
    page.kivo.duplicate()
  }
  expect(await write('a|\nb', [steps])).toBe('a\n\nb\n\n|a\n\nb')
})

// The first entry of a row merely completes the name of the test, so the callback ignores it.
test.each<[string, (page: TestPage) => unknown, string]>([
  ['duplicated', ({ kivo }) => kivo.duplicate(), '<div>x\n\n<div>x\n\nb|'],
  ['quoted', ({ kivo }) => kivo.updateParagraph('blockquote'), '> <div>x\n\nb|'],
])('HTML that is %s while it is written is read as such', async (_, change, after) => {
  const steps: Step = async (page) => {
    await page.press('"<div>x"')
    // Comes while the caret is still in '<div>x', before its text has been settled. Only the next
    // key leaves it, and the copy and the quoted text must then be read as HTML as well.
    change(page)
    await page.press('Control+End')
  }
  expect(await write('|\n\nb', [steps])).toBe(after)
})

// A line break can move signs to the start of a line, where they would mean something. After the
// break in 'Sum: 3 + 4' the second line would open a list, so it is saved as '\\+ 4'; a lone '-'
// or '==' below 'Name' would underline a heading and gets a backslash too. Two separate '$$' are
// escaped so that they don't enclose what lies between them.
test.each<[string, readonly Step[], string]>([
  ['Sum: 3 |+ 4', ['Shift+Enter', 'ArrowUp'], '|Sum: 3 \n\\+ 4'],
  ['a |# x', ['Shift+Enter', 'ArrowUp'], '|a \n\\# x'],
  ['a |> x', ['Shift+Enter', 'ArrowUp'], '|a \n\\> x'],
  ['a |1. x', ['Shift+Enter', 'ArrowUp'], '|a \n1\\. x'],
  ['[ ] a|\nb', ['Shift+Enter ArrowRight'], '[ ] a\n\n|b'],
  ['Name|', ['Shift+Enter "-" Shift+Enter "Street"'], 'Name\n\\-\nStreet|'],
  ['Name|', ['Shift+Enter "==" Shift+Enter "Street"'], 'Name\n\\==\nStreet|'],
  ['|', ['"$$"', 'ArrowRight', '"$$"', 'ArrowRight', '"b"'], '\\$$\n\n\\$$\n\nb|'],
  ['a|', ['Shift+Enter "$$" Shift+Enter "b"', 'Enter "$$" ArrowRight "c"'], 'a\n\\$$\nb\n\n\\$$\n\nc|'],
  ['a|', ['" $$x" Shift+Enter "y" Shift+Enter "$$" Enter "b"'], 'a $$x\ny\n$$\n\nb|'],
  ['a|\n\n$$\nb\n$$', ['" $$x" Shift+Enter "y" Shift+Enter "$$ c"'], 'a $$x\ny\n$$ c|\n\n$$\nb\n$$'],
  ['a $5|\n\n$$\nb\n$$', ['Shift+Enter "$$" Shift+Enter "c"'], 'a $5\n\\$$\nc|\n\n$$\nb\n$$'],
  ['x|', [paste('\n\n<<<<<<< a\n=======\n\n>>>>>>> b'), 'ArrowUp'], 'x\n\n<<<<<<< a\n=======\n|\n>>>>>>> b'],
])('what is text in %j is saved as text', async (before, steps, after) => {
  expect(await write(before, steps)).toBe(after)
})

// Numbers follow from the place in the joined list: typing '1. ' before 'c' below two items gives
// '3. c', and Backspace right after it gives the paragraph back. Task items count along with the
// others: a new item 'x' after the first moves '[ ] b' from 2 to 3 and 'c' from 3 to 4.
test.each<[string, readonly Step[], string]>([
  ['1. a|\n2. b\n\nc\n\n1. d', [dragAway], '1. a|\n2. b\n3. d\n\nc'],
  ['1. a\n2. b\n\n|c', ['"1. "'], '1. a\n2. b\n3. |c'],
  ['1. a\n2. b\n\n|c', ['"1. "', 'Backspace'], '1. a\n2. b\n\n|c'],
  ['1. a\n2. b\n\n|c', [convert('ol-order')], '1. a\n2. b\n3. |c'],
  ['1. a\n2. b\n\n- c|', [convert('ol-order')], '1. a\n2. b\n3. c|'],
  ['1. a|\n2. b', [({ kivo }) => kivo.duplicate()], '1. a\n2. b\n3. a\n4. |b'],
  ['|[ ] milk\n\n1. a\n2. b', ['"1. "'], '1. [ ] |milk\n2. a\n3. b'],
  ['1. a|\n2. [ ] b\n3. c', ['Enter', '"x"'], '1. a\n2. x|\n3. [ ] b\n4. c'],
  ['1. a\n2. b|\n3. [ ] c\n4. d', ['Backspace Backspace'], '1. a|\n2. [ ] c\n3. d'],
])('lists that meet in %j go on as one', async (before, steps, after) => {
  expect(await write(before, steps)).toBe(after)
})

test('fancy lists that meet are counted apart', async () => {
  // Calls the key helper directly, so the checks after each step and the check of undoing don't
  // run here.
  const after = await press('"1. "', '1. a\n\n2. b\n\n|c', { fancyLists: true })
  // The empty comment keeps the lists apart. Without it, Markdown would read '1. c' as the third
  // item of the list above, whatever its number.
  expect(after).toBe('1. a\n\n2. b\n\n<!-- -->\n\n1. |c')
})

// With this option letters count as list markers, so 'J.' alone on its line needs a backslash, and
// so does 'a. y' on the second line of an item. 'J. Smith' is saved as typed.
test.each<[string, readonly Step[], string]>([
  ['Yours,\n\n|', ['"J." Enter "J. Smith"'], 'Yours,\n\nJ\\.\n\nJ. Smith|'],
  ['> |\n\nb', ['"q." ArrowDown'], '> q\\.\n\nb|'],
  ['- |\n\nb', ['"x" Shift+Enter "a. y" ArrowDown'], '- x\n  a\\. y\n\nb|'],
])('where lists may be fancy, what is text in %j is saved as text', async (before, steps, after) => {
  expect(await write(before, steps, { fancyLists: true })).toBe(after)
})

// Letters are given anew when a list comes to stand by itself in an item: 'c.' and 'd.' taken out
// of their quote become 'a.' and 'b.'. When the middle item of three is joined to the first, the
// last one is left as a list of its own, again from 'a.', behind an empty comment.
test.each<[string, readonly Step[], string]>([
  ['- > c. |x\n  > d. y', [convert('blockquote')], '- a. |x\n  b. y'],
  ['- a. x|\n  b. [ ] y', ['Enter Enter "z"'], '- a. x\n\n  z|\n\n  a. [ ] y'],
  ['- a. x\n  b. [ ] |y\n  c. z', ['Backspace'], '- a. x|y\n\n  <!-- -->\n\n  a. z'],
])('in an item, the fancy list of %j counts from the start', async (before, steps, after) => {
  expect(await write(before, steps, { fancyLists: true })).toBe(after)
})

// Deleting 'Apples' from 'Apples - red' leaves text that looks like a list item. While the caret
// stays, it remains a paragraph, so typing 'Pears' gives 'Pears - red'; once ArrowDown leaves it,
// it is saved as '\\- red'. A marker the writer types does convert: '-' over 'See' makes the list
// item 'there'. Formats wait in the same way: the marks around a deleted 'Rome' take in 'Oslo',
// but are gone when the caret has been elsewhere in between.
test.each<[string, readonly Step[], string]>([
  ['Apples| - red', ['Backspace '.repeat(6), '"Pears"'], 'Pears| - red'],
  ['3| + 4 = 7', ['Control+Backspace', '"5"'], '5| + 4 = 7'],
  ['|Am| 3. Mai', [({ kivo }) => kivo.editor.clipboard.cutHandler(), '"Im"'], 'Im| 3. Mai'],
  ['Apples| - red\n\nb', ['Control+Backspace', 'ArrowDown'], '\\- red\n\n|b'],
  [
    '|**Apples**| > red\n\nb',
    [({ kivo }) => kivo.editor.clipboard.cutHandler(), 'ArrowDown'],
    '\\> red\n\n|b',
  ],
  ['Apples |# red\n\nb', ['Backspace '.repeat(7), 'ArrowDown'], '\\# red\n\n|b'],
  ['|Am |3. Mai\n\nb', ['Delete', 'ArrowDown'], '3\\. Mai\n\n|b'],
  ['# </p|>b', ['Control+Backspace '.repeat(3), '"x"'], 'x|>b'],
  ['# </p|>b\n\nc', ['Control+Backspace '.repeat(3), 'ArrowDown'], '> b\n\n|c'],
  ['|# |- b\n\nc', ['Backspace', 'ArrowDown'], '- b\n\n|c'],
  ['+|- red', ['Backspace', 'End', 'Enter'], '- red\n\n- |'],
  ['Apples| - red\n\nb', ['Control+Backspace', 'Enter', '"Pears"'], 'Pears| - red\n\nb'],
  ['Apples| - red\n\nb', ['Control+Backspace', 'Shift+Enter', 'ArrowUp', '"x"'], 'x|\n \\- red\n\nb'],
  ['a\nAm| 3. Mai', ['Control+Backspace', 'Enter', 'Backspace', '"Im"'], 'a\nIm| 3. Mai'],
  ['- |Am| 3. Mai\n- b', ['Backspace', 'Enter', '"Im"'], '- \n- Im| 3. Mai\n- b'],
  ['- [x] Apples| - red\n- [ ] b', ['Control+Backspace', 'ArrowDown'], '- [x] - red\n- [ ] |b'],
  ['- a| [x] b', ['Backspace', '"c"'], '- c| [x] b'],
  ['|See| there', ['"1.5"'], '1.5| there'],
  ['|See| there\n\nb', ['"-" ArrowDown'], '- there\n\nb|'],
  ['a **Rome|**', ['Control+Backspace', '"Oslo"'], 'a **Oslo|**'],
  ['a **old Rome**| b', ['Control+Backspace', '"Oslo"'], 'a **old Oslo|** b'],
  ['a [old Rome](b)|', ['Control+Backspace', '"Oslo"'], 'a [old Oslo|](b)'],
  ['a |**old Rome** b', ['Control+Delete', '"new"'], 'a **new| Rome** b'],
  ['a |**old Rome** b', ['Delete Delete Delete Delete', '"new "'], 'a **new |Rome** b'],
  ['a [|Rome|](b)', ['Delete', '"Oslo"'], 'a [Oslo|](b)'],
  ['a **Rome|**\n\nb', ['Control+Backspace', 'Control+End', 'Control+Home End "x"'], 'a x|\n\nb'],
])('correcting a word in %j converts nothing', async (before, steps, after) => {
  expect(await write(before, steps)).toBe(after)
})

/**
 * The caret stands in the middle of a sentence, so typed signs have text on both sides, and 'b'
 * gives ArrowDown a place to go.
 */
const FILES = 'Remove the| files and go home.\n\nb'

// Typing an opening sign can bring a closing one, which must be gone if the writer goes on without
// using it: '*.log' keeps its single star, and the link without a closing bracket stays without
// one. Formats that overlap have to be nested when saved: with strong ended while emphasis goes
// on, the emphasis is closed and opened again, as in '**a *b*** *c* d'. Backspace after a format
// deletes its last letter and not a mark, so 'saw' becomes 'sa' in bold.
test.each<[string, readonly Step[], string]>([
  [FILES, ['" *.log" End " Now." ArrowDown'], 'Remove the *.log files and go home. Now.\n\nb|'],
  [
    FILES,
    ['" 27"', quote, '" wide" End " Now." ArrowDown'],
    'Remove the 27" wide files and go home. Now.\n\nb|',
  ],
  [FILES, ['" :(" End " Now." ArrowDown'], 'Remove the :( files and go home. Now.\n\nb|'],
  ['the |files', [quote, 'Control+ArrowRight', quote, 'End'], 'the "files"|'],
  [
    '|',
    [format('strong'), '"Anna"', format('em'), format('strong'), '" speaks"', format('em'), '" now."'],
    '**Anna** *speaks* now.|',
  ],
  [
    '|',
    [format('strong'), '"a "', format('em'), '"b "', format('strong'), '"c "', format('em'), '"d"'],
    '**a *b*** *c* d|',
  ],
  ['It is |', [format('u'), '"here" Control+ArrowRight " now." Enter "x"'], 'It is <u>here</u> now.\n\nx|'],
  ['|', ['"[docs](http://a.b/c" Enter'], '[docs](http://a.b/c\n\n|'],
  ['|', ['"![sea](http://a.b/c" Enter'], '![sea](http://a.b/c\n\n|'],
  ['|', ['"We "', format('strong'), '"saw"', format('strong'), 'Backspace'], 'We **sa|**'],
  ['|', ['"We **saw" End Backspace'], 'We **sa|**'],
  ['We saw **Rome**|', ['Backspace '.repeat(4), '"Oslo"'], 'We saw **Oslo|**'],
  ['a |**Rome** b', ['Delete '.repeat(4), '"Oslo"'], 'a **Oslo|** b'],
  ['a |**old Rome** b\n\nc', ['Delete Delete Delete', 'Control+End'], 'a  **Rome** b\n\nc|'],
  ['We pay **now**|', [format('del'), 'Control+Backspace', '"then"', 'Enter'], 'We pay **then**\n\n|'],
])('a mark that nobody typed in %j never stays', async (before, steps, after) => {
  expect(await write(before, steps)).toBe(after)
})

// A quote inside a list item or another quote is no alert, even if it begins with '[!NOTE]'.
// Backspace before the text around it lifts it to the top level, where it becomes one. The signs
// of the quote stay the same, so it is mainly the check of the tree after each step that tells a
// quote from an alert.
test.each<[string, readonly Step[], string]>([
  ['- |a\n\n  > [!NOTE]\n  > b', ['Backspace'], '|a\n\n> [!NOTE]\n> b'],
  ['> |a\n>\n> [!note]\n> \n> - b', ['Backspace'], '|a\n\n> [!note]\n> \n> - b'],
  ['> |a\n>\n> c\n\nb', ['"[!TIP]" Shift+Enter ArrowDown'], '> [!TIP]\n> a\n>\n> |c\n\nb'],
  ['> > |[!TIP]\n> > a\n\nb', ['Backspace Control+End'], '> [!TIP]\n> a\n\nb|'],
  ['<div>\n\n> > |[!TIP]\n> > a\n\nb', ['Backspace Control+End'], '<div>\n\n> [!TIP]\n> a\n\nb|'],
])('with alerts, a quote in %j that is read as one becomes one', async (before, steps, after) => {
  expect(await write(before, steps, { githubAlerts: true })).toBe(after)
})

// Here the alert is not touched itself; something elsewhere changes how it is read. A definition
// '[!tip]: x' turns '[!TIP]' into a link, as labels match regardless of case, while '[!tip]: x y'
// is no definition and changes nothing. Several rows begin or end in the middle of such a change,
// by completing a '<div>' above the alert or by breaking one with an 'x' before it.
test.each<[string, string, string]>([
  ['|\n\n> [!TIP]\n> a\n\nb', '"<div>" Control+End', '<div>\n\n> [!TIP]\n> a\n\nb|'],
  [
    '|\n\n> [!TIP]\n> a\n\nb',
    'ArrowDown Shift+Enter Control+Home "<div>" Control+End',
    '<div>\n\n> [!TIP]\n> a\n\nb|',
  ],
  ['<div>\n\n|\n\n> [!TIP]\n> a\n\nb', '"</div>" Control+End', '<div>\n\n</div>\n\n> [!TIP]\n> a\n\nb|'],
  ['<div>\n\n> [!TIP]\n> a\n\nb|', 'Control+Home "x" Control+End', 'x<div>\n\n> [!TIP]\n> a\n\nb|'],
  ['<div>\n\n|b\n\n> [!TIP]\n> - a', 'Shift+Control+Home Delete', '|b\n\n> [!TIP]\n> \n> - a'],
  ['<div>\n\n> |\n\nb', '"[!TIP]" Enter "a"', '<div>\n\n> [!TIP]\n> a|\n\nb'],
  ['> [!TIP]\n> a\n\n|', '"[!tip]: x"', '> [!TIP]\n> a\n\n[!tip]: x|'],
  ['> [!TIP]\n> \n> a|\n\n[!tip]: x', 'Control+End Backspace', '> [!TIP]\n> \n> a\n\n[!tip]: |'],
  ['> [!TIP]\n> a\n\n|', '"[!tip]: x y"', '> [!TIP]\n> a\n\n[!tip]: x y|'],
  [
    '> [!TIP]\n> a\n\nb\n\n|',
    '"[!tip]: x" Shift+Enter "y" Control+Home',
    '> [!TIP]\n> |a\n\nb\n\n[!tip]: x\ny',
  ],
])('with alerts, what is written in %j decides what others are', async (before, keys, after) => {
  // The keys of a row form a single step, so the tree is compared once, after the last of them.
  expect(await write(before, [keys], { githubAlerts: true })).toBe(after)
})
