/*
 * Checks in a browser what becomes of the closing marks that the editor adds behind typed opening
 * ones, and of the empty pairs that a format command puts around the caret. Such marks show in the
 * page before the Markdown has them. Typing a closer or moving the caret over it keeps it, while
 * leaving the text another way drops it. The tables send keys into a text and compare what is
 * left. In the first one ¦ is the caret, as its texts contain the bars of tables; a TestPage shows
 * the caret as |. Tests that mix keys with commands, clicks or pasting hold such a page and close
 * it at the end.
 */
import { expect, test } from 'vitest'
import type { FormatType } from '../../config/actions'
import { click, pointAt } from '../../testing/mouse'
import { offer } from '../../testing/paste'
import { press, TestPage } from '../../testing/press'

/**
 * Tells text to be typed from the name of a format by its opening quote. As a type guard it also
 * narrows the other branch, so that what is passed to the format command can only be a FormatType.
 */
const isText = (step: FormatType | `"${string}"`): step is `"${string}"` => step.startsWith('"')

// Each row has the keys, the text before and the text after; what stands in quotes is typed, the
// rest is pressed. The way out of a pair decides about its closer: behind "**a " ArrowRight passes
// the marks, so they stay and x follows them as in **a **x, while ArrowDown leaves only the two
// stars that were typed. Deleting an opener takes its waiting closer along: after "(a", Home and
// Delete leave a. Marks that open nothing, as in *.js, ~/notes or '90s, have to end up without a
// partner.
test.each([
  ['" (v2)"', 'See (the docs¦) now', 'See (the docs (v2)) now'],
  ['"(" Backspace', 'run f(a¦) now', 'run f(a) now'],
  ['"The (*.js) files" Enter', '¦', 'The (*.js) files'],
  ['"Call `foo(` now" Enter', '¦', 'Call `foo(` now'],
  ['"$$/$.x" Enter', '¦', '$$/$.x'],
  ['"**) see below" Enter', '¦', '**) see below'],
  ['"In ~/notes and the office" Home "Look: " End " now"', '¦', 'Look: In ~/notes and the office now'],
  ['"in the \'90s" ArrowUp End "x" ArrowDown End " now"', 'a\n\n¦', "ax\n\nin the '90s now"],
  ['"$HOME" Control+ArrowLeft ArrowLeft ArrowLeft End " now"', 'a ¦', 'a $HOME now'],
  ['"(a" ArrowRight ArrowLeft ArrowLeft Home " b" End " c"', '¦', 'b(a) c'],
  ['"**a" ArrowRight " b"', '¦', '**a** b'],
  ['"**a" Tab " b"', '¦', '**a** b'],
  ['"(a" Home Delete', '¦', 'a'],
  ['"(a" Shift+Home Backspace ")"', '¦', ')'],
  ['"(a" Shift+Home Backspace ")"', '```\n¦\n```', '```\n)\n```'],
  ['"(abc" Shift+ArrowLeft Shift+ArrowLeft "d" ArrowDown', 'x ¦ yz\n\nb', 'x (ad yz\n\nb'],
  ['"(abc" Shift+ArrowLeft Shift+ArrowLeft "d)"', '```\nx ¦ yz\n```', '```\nx (ad) yz\n```'],
  ['"(a b" Control+ArrowLeft ")"', '¦', '(a )b'],
  ['"(b c" Control+Backspace Control+Backspace Control+Backspace "x" End "y"', 'a ¦', 'a xy'],
  ['"(b" Control+Shift+ArrowLeft Control+Shift+ArrowLeft "x" End "y"', 'a ¦', 'a xy'],
  ['"**a " ArrowRight "x" Enter', '¦', '**a **x'],
  ['"**a " ArrowDown', '¦\n\nb', '**a \n\nb'],
  ['" **b" ArrowDown', 'a¦ c** d', 'a **b c** d'],
  ['" **b" ArrowDown', 'a¦ **c** d', 'a **b **c** d'],
  ['" **b" ArrowRight " x" ArrowDown', 'a¦ c** d', 'a **b** x c** d'],
  ['"**b" ArrowDown', '¦ src/**/c', '**b src/**/c'],
  ['" b\\" ArrowDown', '*a¦* c', '*a b\\* c'],
  ['" (" ArrowDown', '**a¦**c', '**a (**c'],
  ['" " Backspace Backspace ArrowDown', '**a¦** c', 'c'],
  ['" max_depth of"', 'a _b¦_ c', 'a _b max_depth of_ c'],
  ['" 2*3*4 d"', 'a **b¦** c', 'a **b 2*3*4 d** c'],
  ['"(a" End " b" Enter', '¦', '(a) b'],
  ['"**a" End "** b" Enter', '¦', '**a** b'],
  ['"(a" End ")" ArrowDown', '¦', '(a)'],
  ['"(" End " (a" End ")" ArrowDown', '¦word', '(word (a))'],
  ['"word" ArrowDown', 'a <¦https://b.cd¦> e', 'a word e'],
  ['"https://f.gh" ArrowDown', 'a <¦https://b.cd¦> e', 'a <https://f.gh> e'],
  ['Delete "word" ArrowDown', 'a <¦https://b.cd¦> e', 'a word e'],
  ['"\'s boat" ArrowDown', '**Eva**¦ left', "**Eva**'s boat left"],
  ['"*" ArrowDown', 'all ¦.md files', 'all *.md files'],
  ['"(" ArrowDown', 'a ¦word¦ c', 'a (word) c'],
  ['"(b) d" ArrowDown', 'a ¦word¦ c', 'a (b) d c'],
  ['"**b** d" ArrowDown', 'a ¦word¦ c', 'a **b** d c'],
  ['"**bd**" Backspace Backspace Backspace', 'a ¦word¦ c', 'a **b c'],
  ['"*b* " ArrowDown', 'a **¦word¦** c', 'a ***b***  c'],
  ['"**b" Control+Backspace "c** d" ArrowDown', '¦', '**c** d'],
  ['"**b**" Control+Backspace "c** d" ArrowDown', '¦', '**c** d'],
  ['"`b c`" Control+Backspace "d` e" ArrowDown', '¦', '`b d` e'],
  ['"*b **c***" Control+Backspace "d*** e" ArrowDown', '¦', '*b **d*** e'],
  ['"$b$" Control+Backspace "c$ d" ArrowDown', '¦', '$c$ d'],
  ['"(**b" Enter Backspace "c**) d" ArrowDown', '¦', '(**bc**) d'],
  ['"[b](c" Enter Backspace "d) e" ArrowDown', '¦', '[b](cd) e'],
  ['"**b" Shift+Enter Backspace "c** d" ArrowDown', '¦', '**bc** d'],
  ['"(b" Backspace Backspace', 'a **¦word¦** c', 'a  c'],
  ['"`b`" Backspace Backspace Backspace "d"', 'a **¦word¦** c', 'a **d** c'],
  ['"(d) e" ArrowDown', 'a **b ¦word** c¦', 'a **b** (d) e'],
  ['" *b" Shift+Home "(c)" ArrowDown', '## a¦', '(c)'],
  ['"*d* e" ArrowDown', 'a **b ¦word** c¦', 'a **b** *d* e'],
  ['"`d`" ArrowDown', 'a ¦b *word¦ c*', 'a `d` *c*'],
  ['"~/d" ArrowDown', 'a ¦word¦ c', 'a ~/d c'],
  ['"* b"', '¦word¦', '* b'],
  ['"(" <b に> ")"', 'a ¦word¦ c', 'a (に) c'],
  ['"(a" End <b に> ArrowDown', '¦', '(a)に'],
  ['"(a" End <b に> ArrowDown', '```\n¦\n```', '```\n(a)に\n```'],
  ['"(a" Shift+Home <b に>', '¦', 'に'],
  ['<b >', 'a **¦word¦** c', 'a  c'],
  ['"(" ArrowRight Shift+ArrowLeft "b" ArrowDown', 'a ¦word¦ c', 'a (worb) c'],
  ['"$$" Enter "b"', '¦word¦', '$$\nb\n$$'],
  ['"(" Enter', '| ¦word¦ |\n| --- |\n| b |', '| (word) |\n| ------ |\n| b     |'],
  ['"{" Enter "b" Enter "}"', '```\n¦word¦\n```', '```\n{\n    b\n}\n```'],
  ['"(b" Home Backspace', 'a\n\n¦', 'a(b'],
  ['"(b" Shift+ArrowUp "c"', 'a\n\n¦', 'ac'],
  ['"see [a" ArrowDown', '¦\n\nb', 'see [a\n\nb'],
  ['"a (b" Shift+Tab "c" ArrowUp', '- a\n  - ¦', '- a\n- a (bc'],
  ['"*.js" Tab "b"', '| ¦ |  |\n| --- | --- |', '| *.js | b  |\n| ---- | --- |'],
  ['"~/x" ArrowDown', '| ¦ |\n| --- |', '| ~/x |\n| --- |'],
  ['"(a" ArrowDown Control+z', '¦\n\nb', 'b'],
  ['"(a " Control+z Control+Shift+z "b)"', '¦', '(a b)'],
  ['"(a b" Control+z ")"', '¦', '(a)'],
  ['"f(a" ArrowUp', '```\n\n¦\n```', '```\n\nf(a\n```'],
  ['"f(a," Enter "b)"', '```\n¦\n```', '```\nf(a,\nb)\n```'],
  ['"a {" Enter "b" Enter "}"', '```\n¦\n```', '```\na {\n    b\n}\n```'],
])('%s in %j leaves %j', async (keys, before, after) => {
  // Replacing a string changes only its first match, so a selection left at the end would keep its
  // second ¦ and fail the row. Where the caret stands is not compared, and trim hides blanks and
  // empty lines at both ends. A case that depends on those needs a test that reads the state.
  expect((await press(keys, before)).replace('¦', '').trim()).toBe(after)
})

test('an added closer is not stored before it is typed', async () => {
  const page = new TestPage('All |')
  const { kivo } = page
  const changes: string[] = []
  kivo.on('json-change', () => changes.push(kivo.getMarkdown().trimEnd()))
  await page.press('"*new"')
  // The page already shows the second star behind the caret, but the Markdown ends with "new".
  // Both are read at the same moment, so the difference is the closer alone.
  expect([page.shown, kivo.getMarkdown()]).toEqual(['All *new|*', 'All *new\n'])
  await page.press('"*"')
  expect(page.shown).toBe('All *new*|')
  expect(changes.at(-1)).toBe('All *new*')
  await page.press('" (b"')
  // Drops the waiting parenthesis without any key. It must not come back: in the next step End
  // keeps the closer of "_c", and the older "(" stays open in the page as well as in the last
  // recorded change.
  kivo.editor.closers.dropUnused()
  expect(page.shown).toBe('All *new* (b|')
  await page.press('" _c" End')
  expect(page.shown).toBe('All *new* (b _c_|')
  expect(changes.at(-1)).toBe('All *new* (b _c_')
  page.close()
})

// One word stands before the typed path and one behind it. For the second, the text in front of
// the click gets shorter when the closer goes, and the caret still has to land in the same
// paragraph, where End finds its end.
test.each([['In'], ['more']])(
  'a click into %j takes the closer of the pair along that it leaves',
  async (word) => {
    const page = new TestPage('In | and more')
    await page.press('"~/notes"')
    await click(pointAt(page.kivo, word, 1))
    await page.press('End " x"')
    expect(page.shown).toBe('In ~/notes and more x|')
    page.expectAllCanBeUndone()
    page.close()
  },
)

// The second text starts with a selection, which the typed marks replace. In both cases the pasted
// word has to leave the closer waiting, so that the two stars typed later go over it and are not
// added to it.
test.each(['|', '|old|'])(
  'a pasted word goes between marks that are still to be closed: %s',
  async (before) => {
    const page = new TestPage(before)
    await page.press('"**"')
    offer({ text: 'word' })
    await page.press('" and** y"')
    expect(page.shown).toBe('**word and** y|')
    page.expectAllCanBeUndone()
    page.close()
  },
)

test.each(['word', 'http://c.d'])(
  '%s, pasted behind a mark that waits to be closed, accepts it',
  async (text) => {
    const page = new TestPage('|\n\nb')
    // End puts the caret behind the closer while that is still waiting. ArrowDown would drop it if
    // the pasted text had not settled it, so the parenthesis in the result shows that pasting
    // counts like typing.
    await page.press('"(a" End')
    offer({ text })
    await page.press('ArrowDown')
    expect(page.shown).toBe(`(a)${text}\n\nb|`)
    page.expectAllCanBeUndone()
    page.close()
  },
)

test('a word that is corrected leaves the marks behind it to be typed over', async () => {
  const page = new TestPage('|')
  await page.press('"**wrod" ArrowLeft')
  // The correction changes the text in front of the waiting marks without a key. If they lost
  // their state by that, the stars typed next would stand beside them instead of replacing them.
  page.kivo.replaceCurrentWordInlineUnsafe('wrod', 'word')
  await page.press('"** y"')
  expect(page.shown).toBe('**word** y|')
  page.expectAllCanBeUndone()
  page.close()
})

// The command comes first and puts empty marks at the caret, then the keys fill or leave them. A
// star that is typed as text is escaped where it would be read as part of the marks, as in **5
// €\***. A blank at the start goes outside: with em, " b" becomes a blank and then *b*. Without
// any text, nothing of the marks may remain.
test.each([
  ['strong', '"b" Enter', '**b**'],
  ['strong', '"b**" ArrowUp', '**b**'],
  ['strong', '"b*" Backspace " d" ArrowUp', '**b d**'],
  ['strong', '"5 €*" Enter', '**5 €\\***'],
  ['strong', '"5 €* net" ArrowUp', '**5 €\\* net**'],
  ['strong', '"b" Control+Delete ArrowUp', '**b**'],
  ['strong', '"b" Control+Shift+ArrowLeft " d** e" ArrowUp', ' **d** e'],
  ['em', '" b" ArrowUp', ' *b*'],
  ['u', '"b" Shift+End "d" ArrowUp', '<u>bd</u>'],
  ['u', 'Control+ArrowRight "b" ArrowUp', 'b'],
  ['strong', 'Enter', ''],
  ['u', 'ArrowUp', ''],
  ['inline_code', '"b" ArrowUp', '`b`'],
] as const)('the marks of %s with %s leave %j', async (type, keys, after) => {
  const page = new TestPage('a\n\nc |')
  page.kivo.format(type)
  await page.press(keys)
  // Both sides lose their blanks at the end, since Enter adds an empty paragraph and an empty
  // result leaves the blank behind c.
  expect(page.shown.replace('|', '').trimEnd()).toBe(`a\n\nc ${after}`.trimEnd())
  page.expectAllCanBeUndone()
  page.close()
})

test.each([
  [['strong', 'em'], '"a " Enter', '***a*** '],
  [['em'], '"a " ArrowLeft Backspace "b" ArrowUp', '*b* '],
  [['strong'], '"a " ArrowLeft Backspace ArrowRight "b" ArrowUp', ' **b**'],
] as const)('%j stay with what %s writes', async (types, keys, after) => {
  const page = new TestPage('c\n\n|')
  for (const type of types) page.kivo.format(type)
  await page.press(keys)
  page.kivo.flush()
  // Reads the state, not the trimmed page, because the blank outside the marks is what counts
  // here. Index 1 is the paragraph below c.
  expect(page.kivo.getState()[1]).toMatchObject({ name: 'paragraph', text: after })
  page.expectAllCanBeUndone()
  page.close()
})

// A format named a second time is switched off. The one that ends first has to be the innermost,
// whatever the order in which they began: strong, em and del begin together, then strong ends
// behind "ab" and del behind " c", which gives *~~**ab** c~~ d*. Blanks at the edge of a format
// move out of its marks. Code shows marks as they are, so a format that changes inside it leaves
// none there.
test.each<[string, readonly (FormatType | `"${string}"`)[], string]>([
  ['|', ['em', 'strong', '"ab "', 'em', '"c "'], '***ab* c** '],
  ['|', ['em', 'strong', '"ab"', 'em', '" c"'], '***ab* c**'],
  ['|', ['strong', 'em', 'del', '"ab"', 'strong', '" c"', 'del', '" d"'], '*~~**ab** c~~ d*'],
  ['|', ['u', 'strong', '"ab"', 'u', '"c"'], '**<u>ab</u>c**'],
  ['wo|rd', ['u', 'strong', '"ab"', 'u', '"c"'], 'wo<u>**ab**</u>crd'],
  ['wo|rd', ['strong', 'u', '"x"'], 'wo<u>**x**</u>rd'],
  ['**a|** b', ['em'], '**a** b'],
  ['|## a', ['strong', '"b"'], '## **b**a'],
  ['|', ['strong', '"Note:"', 'strong', '" text"'], '**Note:** text'],
  ['|', ['strong', '"2*3 = 6"'], '**2*3 = 6**'],
  ['|', ['strong', '"5 €*"', 'strong', '" net"'], '**5 €\\*** net'],
  // Markdown reads no closing mark between a sign and a letter, nor an opening one between a letter and a sign.
  ['|', ['strong', '"Note:"', 'strong', '"text"'], '**Note**:text'],
  ['|', ['"Er sagte"', 'strong', '": „Nein!“"', 'strong', '" und ging."'], 'Er sagte: „**Nein**!“ und ging.'],
  ['|', ['"a"', 'strong', '"(b)"'], 'a(**b**)'],
  ['|sum', ['strong', '"Note: "', 'strong', '"a "'], '**Note:** a sum'],
  ['|sum', ['strong', '"Note:"', 'strong', '" "'], '**Note:** sum'],
  // Here the older format would take one of the stars.
  ['*a |b*', ['strong', '"x!"', 'strong', '" "'], '*a **x**! b*'],
  ['|', ['em', 'inline_code', '"x"', 'em', '"z"'], '`x`z'],
  ['**a|b**', ['del', 'em'], '**ab**'],
  // The star behind the code would end a format that begins at those of the older one.
  ['**go word|**', ['em', 'inline_code', '"x"'], '**go word`x`**'],
  ['**go word|**', ['em', 'inline_code', '"x"', 'em', '" z"'], '**go word`x z`**'],
  // In the middle of a word the marks of the outer format mean nothing, and then neither do those right behind them.
  ['wo|rd', ['em', 'del', 'strong', '"x"', 'del', '" z"'], 'wo***x** z*rd'],
  [
    'a|b',
    ['strong', '"x"', 'inline_code', 'em', '" y"', 'inline_code', '" z"', 'strong', '"."'],
    'a**x` y` z**.b',
  ],
  ['*a| b*', ['em', 'del', 'inline_code', '"x"', 'em', '" z"'], 'a`x z` b'],
  ['|', ['em', '"x"', 'inline_code', 'del', '" y"', 'inline_code', '" z"', 'em', '"."'], 'x` y` z.'],
  ['a|b', ['strong', 'inline_code', '"c"', 'strong', '"d"'], 'a`cd`b'],
  ['**a|b** c', ['em', '"d"', 'u', '"e"', 'em', '"f"'], '**ad<u>ef</u>b** c'],
  ['**a|** b', ['em', '" "'], '**a**  b'],
  ['**a|** b', ['em', '"c "', 'em'], '**a*c***  b'],
  ['**a|** b', ['del', '"c "', 'del', '"d"'], '**a~~c~~ d** b'],
])('in %j, what %j write has the formats that were on', async (before, steps, after) => {
  const page = new TestPage(`${before}\n\nend`)
  for (const step of steps) {
    if (isText(step)) await page.press(step)
    else page.kivo.format(step)
  }
  // The added paragraph "end" gives the caret somewhere to go, so that the text is left and marks
  // still waiting in it are settled before it is compared.
  await page.press('ArrowDown')
  page.kivo.flush()
  expect(page.kivo.getState()[0]).toMatchObject({ text: after })
  page.expectAllCanBeUndone()
  page.close()
})

// Here em is never switched off. The typed blank goes behind the marks of both formats, as a
// closing star right behind a blank closes nothing, and with the blank before b that makes two.
test('a format that is left within an older one keeps the marks of both before the blank', async () => {
  const page = new TestPage('**a|** b')
  page.kivo.format('em')
  await page.press('"c " ArrowDown')
  expect(page.kivo.getMarkdown().trimEnd()).toBe('**a*c***  b')
  page.expectAllCanBeUndone()
  page.close()
})

// Both formats wait at the caret when the selection is made. The next command applies to the
// selection alone: it gets strong, and nothing of the waiting em. Marks begin at a word, so the
// blank before "three" stays outside.
test.each([
  ['Control+Shift+ArrowLeft', 'one **|two|** three\n\nfour'],
  ['Shift+ArrowLeft', 'one tw**|o|** three\n\nfour'],
  ['Shift+ArrowDown', 'one two **|three**\n\n**four|**'],
  ['Control+a', '**|one two three|**\n\nfour'],
])('what %s selects right after a command for the caret is formatted instead', async (keys, after) => {
  const page = new TestPage('one two| three\n\nfour')
  for (const type of ['em', 'strong'] as const) page.kivo.format(type)
  await page.press(keys)
  page.kivo.format('strong')
  expect(page.shown).toBe(after)
  page.expectAllCanBeUndone()
  page.close()
})

// A command given twice cancels itself and leaves the others: strong, em, strong shows only *|*.
// Code is always the innermost, even when it was switched on first. The Markdown is still that of
// the text before, since no pair has a text yet.
test.each([
  ['**|Eva** left', ['em', 'em'], '**|Eva** left'],
  ['a |', ['strong', 'em', 'strong'], 'a *|*'],
  ['a |', ['u', 'strong'], 'a <u>**|**</u>'],
  ['a |', ['u', 'inline_code'], 'a <u>`|`</u>'],
  ['a |', ['inline_code', 'strong', 'em'], 'a ***`|`***'],
  ['a |', ['inline_code', 'u', 'inline_code'], 'a <u>|</u>'],
  ['a |', ['del', 'strong', 'del'], 'a **|**'],
  ['**a |b** c', ['em', 'inline_code'], '**a *`|`*b** c'],
  ['|', ['strong', 'strong'], '|'],
  ['|end', ['del', 'del'], '|end'],
  ['a | **b**', ['em', 'strong', 'em'], 'a **|** **b**'],
] as const)('in %j, %j have no marks but their own', async (before, types, after) => {
  const page = new TestPage(before)
  for (const type of types) page.kivo.format(type)
  expect([page.shown, page.kivo.getMarkdown()]).toEqual([after, `${before.replace('|', '')}\n`])
  page.close()
})

// The offset counts within the marks as shown. With strong, 3 lies between the last two of four
// stars, yet the letter has to go into the middle, as **x** and not ***x*.
test.each([
  ['u', '<u>', 1, '<u>x</u>'],
  ['u', '</u>', 2, '<u>x</u>'],
  ['strong', '****', 3, '**x**'],
] as const)(
  'a letter typed after a click into the marks of %s, %s at %i, parts none',
  async (type, marks, offset, after) => {
    const page = new TestPage('c |')
    page.kivo.format(type)
    await click(pointAt(page.kivo, marks, offset))
    await page.press('"x"')
    expect(page.kivo.getMarkdown()).toBe(`c ${after}\n`)
    page.close()
  },
)

test('a command leaves no marks without a text, whichever way the caret has gone', async () => {
  const page = new TestPage('|end')
  page.kivo.format('strong')
  // The line breaks behind e although ArrowRight came twice, so one of the two presses only led
  // out of the empty marks.
  await page.press('ArrowRight ArrowRight Shift+Enter')
  expect(page.shown).toBe('e\n|nd')
  page.expectAllCanBeUndone()
  page.close()
})
