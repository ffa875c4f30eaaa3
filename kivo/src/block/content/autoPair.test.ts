/*
 * Replays keystrokes on a plain string, with no editor or page, to pin down when closing
 * characters appear, are typed over or vanish. A simulator carries the text, the caret and one
 * flag from key to key and passes the state before and after each key to completePair. Tables of
 * short cases and whole sentences run through it; the pair chosen for a selection is checked
 * directly.
 */
import { describe, expect, test } from 'vitest'
import { parseInline } from '../../inline/parseInline'
import { completePair, selectionPairForKey, type TypedText } from './autoPair'

const ALL = { autoPairBracket: true, autoPairMarkdownSyntax: true, autoPairQuote: true }

type Place = 'text' | 'code'

/** Does to a text with the caret at "|" what the page does, "<" for Backspace and ">" for Delete, and completes it. */
function type(keys: string, start = '|', place: Place = 'text', options = ALL): string {
  let caret = start.indexOf('|')
  let text = start.replace('|', '')
  // Must outlive the single key: a blank or a figure takes closers away only if the key just
  // before brought them.
  let isCloserNew = false
  for (const key of keys) {
    // Parsed anew for each key, because completePair judges the text as it stood before the input.
    const before = { text, isCloserNew, tokens: place === 'text' ? parseInline(text) : null }
    // In "(|)", "<" replaces the range 0 to 1 with nothing, leaving ")" for completePair to
    // remove. Neither "<" nor ">" can therefore be typed as text here.
    const [from, to, data] =
      key === '<' ? [caret - 1, caret, ''] : key === '>' ? [caret, caret + 1, ''] : [caret, caret, key]
    const inputType =
      key === '<' ? 'deleteContentBackward' : key === '>' ? 'deleteContentForward' : 'insertText'
    const end = from + data.length
    const typed: TypedText = { text: text.slice(0, from) + data + text.slice(to), start: end, end }
    const completed = completePair(before, typed, { inputType, data: data || null }, options)
    isCloserNew = completed.text.length > typed.text.length
    text = completed.text
    caret = completed.start
  }
  return `${text.slice(0, caret)}|${text.slice(caret)}`
}

describe('closing characters', () => {
  // After "a ", each star finds an empty pair and adds another closer, up to "***|***". At the
  // start of a line the third star drops both closers, leaving "***|".
  test.each<[before: string, keys: string, after: string, place?: Place]>([
    ['|', '(', '(|)'],
    ['| a', '(', '(|) a'],
    ['|a', '(', '(|a'],
    ['\\|', '(', '\\(|'],
    ['(|)', ')', '()|'],
    ['a |', "'", "a '|'"],
    ['a|', "'", "a'|"],
    ['a |', '***', 'a ***|***'],
    ['|', '***', '***|'],
    ['|', '$$', '$$|'],
    ['|', '* ', '* |'],
    ['|', '`', '`|'],
    ['|word', '*', '*|word'],
    ['a |*b*', '*', 'a *|*b*'],
    ["'tis |", "''", "'tis ''|"],
    ['$|$', '2x', '$2x|$'],
    ['a |', '~~2', 'a ~~2|~~'],
    ['a **|**', ' ', 'a ** |**'],
    ['(|)', '<', '|'],
    ['(|)', '>', '|'],
    ['**|**', '<', '*|*'],
    ['**b*|*', '<', '**b|*'],
    ['|', '*', '*|', 'code'],
    ['a |*b', '*', 'a *|*b', 'code'],
    ['|', '("', '("|)', 'code'],
  ])('%s with %s gives %s in %s', (before, keys, after, place) => {
    expect(type(keys, before, place)).toBe(after)
  })

  test('go with their openers, though nothing is paired any more', () => {
    const off = { autoPairBracket: false, autoPairMarkdownSyntax: false, autoPairQuote: false }
    expect(type('(*"', '|', 'text', off)).toBe('(*"|')
    // Deletion never consults the options, so the closer still goes.
    expect(type('<', '(|)', 'text', off)).toBe('|')
  })
})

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
  '\'single\', "double" and \'both "in" one\'',
  '[a link](https://a.b/c_d_e) and ![an image](a.png "its title")',
  'f(x[1], {a: "b"})',
  '`code *with* stars` and ~~gone~~',
  '太字は**太字**、「*斜体*」。',
])('typing "%s" gives just that', (text) => {
  // A closer doubled or left behind would show up as extra text.
  expect(type(text)).toBe(`${text}|`)
})

test.each([
  ['(', ')', 'format'],
  ['`', '`', 'format'],
  ['*', null, 'codeblock.content'],
  ['"', '"', 'codeblock.content'],
  ['}', null, 'format'],
  ['Enter', null, 'format'],
])('the key %s closes a selection with %s in %s', (key, close, type) => {
  // A null close makes the expected value null as well.
  expect(selectionPairForKey(key, ALL, type)).toEqual(close && { open: key, close })
})
