/*
 * Replays keystrokes without a browser: each key first makes the plain edit, then completePair
 * turns the texts before and after it into the result that the next key starts from. Added closers
 * travel along in that result, so a case can tell a mark that was added from one that stood there
 * already. Starts and results are single strings with "|" at the caret. The last table checks the
 * pair put around a selection, which needs no typing.
 */
import { describe, expect, test } from 'vitest'
import { parseInline } from '../../inline/parseInline'
import { edited } from '../../utils/textChange'
import { completePair, selectionPairForKey, type TypedText } from './autoPair'

const ALL = { autoPairBracket: true, autoPairMarkdownSyntax: true, autoPairQuote: true }

type Place = 'text' | 'code'

/** Types into a text at "|" as the browser does, "<" for Backspace and ">" for Delete, and completes it. */
function type(keys: string, start = '|', place: Place = 'text', options = ALL): string {
  // No closer is waiting at first, so a bracket in the start text counts as the author's: ")"
  // typed in "(|)" gives "()|)".
  let typed: TypedText = edited({ text: start.replace('|', '') }, [], start.indexOf('|'))
  for (const key of keys) {
    const { text, start: caret, closers = [] } = typed
    // Parsed again for each key, as the syntax must be that of the text just before the input.
    // Null tokens keep Markdown's markers from being paired.
    const before = { text, closers, tokens: place === 'text' ? parseInline(text) : null }
    // Backspace in "(|)" covers 0 to 1, Delete 1 to 2; a character replaces the empty range at the
    // caret.
    const [from, to, data] =
      key === '<' ? [caret - 1, caret, ''] : key === '>' ? [caret, caret + 1, ''] : [caret, caret, key]
    const inputType =
      key === '<' ? 'deleteContentBackward' : key === '>' ? 'deleteContentForward' : 'insertText'
    const shown = edited({ text }, [{ start: from, end: to, insert: data }], from + data.length)
    typed = completePair(before, shown, { inputType, data: data || null }, options)
  }
  return `${typed.text.slice(0, typed.start)}|${typed.text.slice(typed.start)}`
}

describe('closing characters', () => {
  // "***" shows how the line matters: behind "a " each star adds a pair, but at the start of a
  // line the third one finds "**" before it and takes the waiting stars away.
  test.each<[before: string, keys: string, after: string, place?: Place]>([
    ['|', '(', '(|)'],
    ['| a', '(', '(|) a'],
    ['|a', '(', '(|a'],
    ['\\|', '(', '\\(|'],
    ['|', '()', '()|'],
    ['(|)', ')', '()|)'],
    ['a |', "'", "a '|'"],
    ['a|', "'", "a'|"],
    ['René|', "'", "René'|"],
    ['**Eva**| left', "'", "**Eva**'| left"],
    ['[docs](u)|', "'s", "[docs](u)'s|"],
    ['a |', '***', 'a ***|***'],
    ['|', '***', '***|'],
    ['|', '$$', '$$|'],
    ['|', '* ', '* |'],
    ['|', '`', '`|'],
    ['|word', '*', '*|word'],
    ['all |.md', '*', 'all *|.md'],
    ['снейк|', '_', 'снейк_|'],
    ['a |*b*', '*', 'a *|*b*'],
    ["'tis |", "''", "'tis ''|"],
    ['"No!|', '"', '"No!"|'],
    ['|', '$2x', '$2x|'],
    ['a |', '~$2', 'a ~$2|'],
    ['a |', '~/b', 'a ~/b|'],
    ['a |', "'90s", "a '90s|"],
    ['a | b', "'n", "a 'n| b"],
    ['a |', '*.md', 'a *.md|'],
    ['a |', '~~2', 'a ~~2|~~'],
    ['a |', '** ', 'a ** |'],
    ['|', '(*.js) b', '(*.js) b|'],
    ['|', '`*.js` b', '`*.js` b|'],
    ['|', '`(` b', '`(` b|'],
    ['|', '(<', '|'],
    ['|', '(>', '|'],
    ['f(a| b', '(<', 'f(a| b'],
    ['f(a|) b', '(<', 'f(a|) b'],
    ['a |', '**<', 'a *|*'],
    ['log(list|)', '.map(f)', 'log(list.map(f)|)', 'code'],
    ['|', '*', '*|', 'code'],
    ['a |*b', '*', 'a *|*b', 'code'],
    ['|', '("', '("|)', 'code'],
    ['|', '"\\""', '"\\""|', 'code'],
    ['f(1,|', '"', 'f(1,"|"', 'code'],
  ])('%s with %s gives %s in %s', (before, keys, after, place) => {
    // A row without a fourth value passes undefined, so that the default, 'text', applies.
    expect(type(keys, before, place)).toBe(after)
  })

  test('do not come when nothing is paired', () => {
    const off = { autoPairBracket: false, autoPairMarkdownSyntax: false, autoPairQuote: false }
    expect(type('(*"', '|', 'text', off)).toBe('(*"|')
    // The ")" here was not added, so Backspace leaves it alone.
    expect(type('(<', 'f(a|)', 'text', off)).toBe('f(a|)')
  })
})

// Whatever is added on the way must be typed over or gone by the end: in "2 * 3" the star brings
// another, and the blank behind it removes that one.
test.each([
  'a **bold**, *slanted* and ***both***.',
  '**bold **text',
  '*Hello!* he said.',
  '**a *b* c** d',
  '**"quoted"** (*and* more)',
  '2 * 3 * 4 is 24, 2*3*4 too',
  '2 ** 3 ** 1 is 8, and __ is a gap',
  'snake_case_name and _this_ __that__',
  'It costs $5 or ~6 dollars, or $a + b$.',
  '"Hello!" "Don\'t," she said, "it\'s the dogs\' bowl."',
  "'90s or '5 apples!' he said",
  '\'single\', "double" and \'both "in" one\'',
  '[a link](https://a.b/c_d_e) and ![an image](a.png "its title")',
  'f(x[1], {a: "b"})',
  '`code *with* stars` and ~~gone~~',
  '太字は**太字**、「*斜体*」。',
])('typing "%s" gives just that', (text) => {
  expect(type(text)).toBe(`${text}|`)
})

// Brackets and quotes go by their options in any block, the other marks only in 'format'.
test.each([
  ['(', ')', 'format'],
  ['`', '`', 'format'],
  ['*', null, 'codeblock.content'],
  ['"', '"', 'codeblock.content'],
  ['}', null, 'format'],
  ['Enter', null, 'format'],
])('the key %s closes a selection with %s in %s', (key, close, type) => {
  expect(selectionPairForKey(key, ALL, type)).toEqual(close && { open: key, close })
})
