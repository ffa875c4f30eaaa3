/*
 * Table-driven checks of switching inline formats and colours over a selection, comparing the
 * exact text and where the selection lies afterwards. Each row goes through `edit`, which takes
 * the bars out of the text, hands plain text and offsets to a command, and puts bars back into the
 * result. `toggled` runs in the first suite and `recolor` in the second, both with a real parse of
 * the text rather than prepared tokens. A null in the expected column means that the command
 * returns null instead of a change.
 */
import { describe, expect, test } from 'vitest'
import type { FormatType } from '../../config/actions'
import { parseInline } from '../parseInline'
import type { SourceRange } from '../token'
import { recolor } from './colorFormat'
import { toggled } from './inlineFormat'

/** Reads "|" in a text as the caret, or twice as the ends of the selection, and writes them back. */
function edit(
  marked: string,
  change: (source: {
    text: string
    start: number
    end: number
  }) => { text: string; start: number; end: number } | null,
): string | null {
  // `after` has no default, since undefined is what tells a caret from a selection. With "|text|"
  // it is an empty string, which still counts as a selection. Pieces behind a third bar would be
  // dropped, so a row cannot hold a bar as part of its text.
  const [before = '', selected = '', after] = marked.split('|')
  // Offsets count in the text without bars: "a| b |c" becomes "a b c" with start 1 and end 4, so
  // the blanks are selected too.
  const source =
    after === undefined
      ? { text: before + selected, start: before.length, end: before.length }
      : { text: before + selected + after, start: before.length, end: before.length + selected.length }
  const result = change(source)
  if (!result) return null
  const { text, start, end } = result
  // An empty range is written with one bar, however it came about. For "a **b** c" with 4 and 5
  // this gives "a **|b|** c".
  return `${text.slice(0, start)}|${start < end ? `${text.slice(start, end)}|` : ''}${text.slice(end)}`
}

describe('a format', () => {
  const options = { highlightSyntax: true }
  // Text that a command has changed is read with the same options as the text it began with.
  const parse = (text: string) => parseInline(text, { options })

  // Backslashes are doubled for the string literal, so 'a\\|\nb' is a caret between one backslash
  // and the line end. There the new marks must go before the backslash, which would otherwise
  // escape the first star and no longer break the line. An unchanged text is not the same as null:
  // "clear" beside formats that it does not reach gives its input back.
  test.each<[FormatType, string, string | null]>([
    ['strong', 'a |b| c', 'a **|b|** c'],
    ['strong', '|a word.|', '**|a word.|**'],
    ['strong', 'a| b |c', 'a **|b|** c'],
    ['strong', 'a|  |c', null],
    ['strong', 'a |\n b', 'a **|**\n b'],
    ['inline_code', 'a\\\n| b', 'a\\\n`|` b'],
    ['strong', 'a\\|\nb', 'a**|**\\\nb'],
    ['u', 'a|  |c', 'a<u>|  |</u>c'],
    ['mark', '/** S. */ a b|c d /** P. */ c|d', null],
    ['strong', '/** S|et */ <In, O|ut> { /** Get */', null],
    ['em', 'a |**kwargs| b', 'a _|**kwargs|_ b'],
    ['inline_code', 'a ` |b| c', 'a ` ``|b|`` c'],
    ['inline_code', '_a_|b|', null],
    ['u', '|<b>|a', null],
    ['strong', '|</details>|', null],
    ['strong', '**|`a`|**`: b`', '|`a|: b`'],
    ['strong', '**|a|**_b_', '|a|*b*'],
    ['strong', 'a |', 'a **|**'],
    ['strong', '**b|ol|d**', 'b|ol|d'],
    ['strong', '**bold**|', 'bold|'],
    ['strong', 'a|, b|', 'a, **|b|**'],
    ['strong', 'a|, |b', null],
    ['em', '|a-|b', '*|a|*-b'],
    ['strong', 'a| **b** |c', 'a| b |c'],
    ['strong', 'a |***b***| c', 'a |*b*| c'],
    ['strong', '**a|** b', '**a**| b'],
    ['strong', '**a |** b', '**a** | b'],
    ['em', '***a|***', '***a*|**'],
    ['strong', '***a*|**', '***a***|'],
    ['strong', 'a ***b**|*', 'a *b|*'],
    ['em', '*|**a***', '|**a**'],
    ['u', '<u>a|</u>', '<u>a</u>|'],
    ['em', '**|**', '***|***'],
    ['em', '***|***', '**|**'],
    ['strong', '**ab|c** de|f', '**ab|c de|**f'],
    ['strong', '**a**|b|', '**a|b|**'],
    ['strong', '**a** |b| **c**', '**a** **|b|** **c**'],
    ['em', '**ab|c** de|f', '*|**abc** de|*f'],
    ['em', 'a |b **c| d**', 'a *|b **c**|* **d**'],
    ['em', '**a |b** c| d', '**a** *|**b** c|* d'],
    ['em', '<u>a |b</u> c|', '<u>a</u> *|<u>b</u> c|*'],
    ['u', '*a |b* ~~c| d~~', '*a* <u>|*b* ~~c~~|</u> ~~d~~'],
    ['strong', 'a *b |c* d *e| f* g', 'a *b* **|*c* d *e*|** *f* g'],
    ['em', '**a|** b|', '**a** *|b|*'],
    ['em', '|a **|b**', '*|a|* **b**'],
    ['em', 'a **b |c**|', 'a **b *|c|***'],
    ['strong', 'a **b|** c|', 'a **b** **|c|**'],
    ['em', '**a|b|c**', '**a*|b|*c**'],
    ['em', 'a `b|c|d` e', 'a *|`bcd`|* e'],
    ['em', 'a `b|c` d', 'a *`b|c`* d'],
    ['em', 'a [b|c|d](e) f', 'a [b*|c|*d](e) f'],
    ['em', 'a [b](|c|) d', 'a *|[b](c)|* d'],
    ['em', 'a \\|*b|', 'a *|\\*b|*'],
    ['strong', '|(re)|start', '(**|re|**)start'],
    ['strong', 'call |do_|it', 'call **|do|**_it'],
    ['inline_math', 'a|b|2', null],
    ['inline_math', '|*a*| b', '$|*a*|$ b'],
    ['strong', '|# a|', '# **|a|**'],
    ['strong', '|[a](b) `c`|', '**|[a](b) `c`|**'],
    ['strong', '|a\\|', '**|a|**\\'],
    ['strong', '## a | ##', '## a **|** ##'],
    ['u', '## |a  ##|', '## <u>|a|</u>  ##'],
    ['strong', '[a]: |b|', null],
    ['inline_code', 'a |b`c| d', 'a ``|b`c|`` d'],
    ['inline_code', 'a |`b| d', 'a `` |`b| `` d'],
    ['inline_code', 'a ``b`|c``', 'a b`|c'],
    ['link', '|text|', '[text](|)'],
    ['link', 'a [b|c](d)', 'a b|c'],
    ['link', 'a |b]|', null],
    ['link', '|![](p.png)|', '[![](p.png)](|)'],
    ['image', '|text|', '![text](|)'],
    ['image', '![a|b](c) d', 'a|b d'],
    ['image', '![a](b)|', '![a](b)![](|)'],
    ['image', '|![a](b)', '![](|)![a](b)'],
    ['image', 'a |![](b)| c', null],
    ['image', '|a <img src="b">|', null],
    ['u', 'a |b| c', 'a <u>|b|</u> c'],
    ['u', 'a <u>b|c</u>', 'a b|c'],
    ['mark', 'a |b|', 'a <mark>|b|</mark>'],
    ['mark', 'a ==b|c==', 'a b|c'],
    ['mark', 'a <mark>b|c</mark>', 'a b|c'],
    ['clear', '|**a *b* c**|', '|a b c|'],
    ['clear', '**a** |b| *c*', '**a** |b| *c*'],
    ['clear', '**a**|b|', 'a|b|'],
    ['clear', '<span style="color:red">a|b</span>', 'a|b'],
  ])('%s over "%s" gives "%s"', (type, before, after) => {
    // Called without an argument, `parse` reads the row's own text; with one, it reads a changed
    // text, so that the tokens' offsets fit whatever text is being looked at.
    expect(
      edit(before, ({ text, start, end }) =>
        toggled({ text, parse: (other = text) => parse(other) }, { start, end }, type),
      ),
    ).toBe(after)
  })
})

describe('a colour', () => {
  const red = '<span style="color:red">'
  const yellow = '<span style="background-color:yellow">'
  // Results are compared character by character, so the order of the two declarations matters
  // here, as does the missing blank behind the semicolon.
  const both = '<span style="color:red;background-color:yellow">'

  // Setting the colour that the selection already has takes it away, as null does. Only the text
  // colour changes: red over "ab" in a yellow "abcd" splits the span, and the first half gets both
  // declarations while "cd" keeps its yellow.
  test.each<[string, string | null, string | null]>([
    ['a |b| c', 'red', `a ${red}|b|</span> c`],
    [`${red}|ab|</span>`, 'RED', '|ab|'],
    [`${red}|ab|</span>`, null, '|ab|'],
    [`${yellow}|ab|cd</span>`, 'red', `${both}|ab|</span>${yellow}cd</span>`],
    [`${both}|ab|</span>${yellow}cd</span>`, 'red', `${yellow}|ab|</span>${yellow}cd</span>`],
    [
      `a|b ${red}cd</span> e|f`,
      'blue',
      'a<span style="color:blue">|b </span><span style="color:blue">cd</span><span style="color:blue"> e|</span>f',
    ],
    ['a |b **c| d** e', 'red', `a ${red}|b **c**|</span> **d** e`],
    ['a **b |c| d** e', 'red', `a **b ${red}|c|</span> d** e`],
    ['a **b|** c|', 'red', `a **b**${red}| c|</span>`],
    ['a **b |c**|', 'red', `a **b ${red}|c|</span>**`],
    ['|C:\\|', 'red', null],
    ['/*|* a|', 'red', null],
    [`a |b **${red}c</span> d** e|`, 'blue', 'a <span style="color:blue">|b **c d** e|</span>'],
    [`${red}a **b |c| d** e</span>`, 'red', `${red}a </span>|**b c d**|${red} e</span>`],
    [`${yellow}a **b |c| d** e</span>`, 'red', `${yellow}a **b ${red}|c|</span> d** e</span>`],
  ])('over "%s" set to %s gives "%s"', (before, value, after) => {
    // The value is put in lower case before the call, so the row with "RED" finds the red span and
    // removes it. The last `?? null` turns the undefined that a null value leaves behind back into
    // null, which clears the colour.
    const change = ({ text, ...selected }: SourceRange & { text: string }) =>
      recolor(
        { text, parse: (other = text) => parseInline(other) },
        selected,
        'color',
        value?.toLowerCase() ?? null,
      )
    expect(edit(before, change)).toBe(after)
  })
})
