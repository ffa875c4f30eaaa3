/*
 * Runs `pasteBlocks` on records, without an editor. Each case is Markdown with `¦` at the caret or
 * around a selection; it is read into records, the paste is done on them, and the result is
 * written back with a mark at the new caret. The groups cover text that joins on both sides,
 * blocks that can take in no text, and lists that meet lists.
 */
import { describe, expect, test } from 'vitest'
import { MarkdownToState } from '../state/markdownToState'
import { readWithCaret, writeWithCaret } from '../testing/caretInMarkdown'
import { pasteBlocks } from './pasteBlocks'
import { placeOf, pointOf } from './recordTree'

const OPTIONS = { githubAlerts: true, footnote: true }

/** Pastes Markdown at a mark, or between two, and leaves one where the caret is. */
function paste(pasted: string, before: string): string {
  const { records, points } = readWithCaret(before, '¦', OPTIONS)
  // A single mark is a caret, as `end` falls back to `start`. Only the position of `start` is
  // passed on, so two marks have to stand in the same text.
  const [start, end = start] = points.map(placeOf)
  if (!start || !end) throw new Error('A mark is needed')
  const blocks = new MarkdownToState(OPTIONS).generate(pasted)
  const result = pasteBlocks(records, { at: start.at, start: start.offset, end: end.offset }, blocks)
  return writeWithCaret({ records: result.records, points: [pointOf(result.caret)] }, '¦', OPTIONS)
}

const CODE = '```\nx\n```'
const TABLE = '| x   |\n| --- |\n| y   |'

describe('blocks go on with the text before the caret, and the text behind it goes on with them', () => {
  // For `lines into a heading`, `x` joins the title in front of its closing ` #`, and `y` starts a
  // paragraph that takes the `b` from behind the caret. A title with text below it leaves a
  // footnote when nothing stands behind the caret.
  test.each([
    ['a line', 'x', 'a¦b', 'ax¦b'],
    ['paragraphs', 'x\n\ny', 'a¦b', 'ax\n\ny¦b'],
    ['a section into a note', '# x\n\ny', 'a\n\n[^1]: b\n\n    ¦', 'a\n\n[^1]: b\n\n# x\n\ny¦'],
    ['a heading in a text', '# x #', 'a¦b', 'ax¦b'],
    ['a heading alone', '# x #\n\ny', '¦', '# x #\n\ny¦'],
    ['a list', '- x\n  - y', 'a¦b', 'a\n\n- x\n  - y¦b'],
    ['a quote', '> x', 'a¦b', 'a\n\n> x¦b'],
    ['over a selection', 'x', 'a¦b¦c', 'ax¦c'],
    ['lines into a heading', 'x\ny', '# a¦b #', '# ax #\n\ny¦b'],
    ['before the marks of a heading', 'x', '# ¦a', '# x¦a'],
    ['into an underlined heading', 'x\n\ny', 'a¦b\n===', 'ax\n===\n\ny¦b'],
    ['a rule', 'x', '---¦', '---\n\nx¦'],
    ['into a quote', 'x\n\ny', '> a¦b', '> ax\n>\n> y¦b'],
    ['into an empty task', '# x', '- [ ] ¦', '- [ ] x¦'],
  ])('%s', (_, pasted, before, after) => {
    expect(paste(pasted, before)).toBe(after)
  })
})

describe('text behind the caret gets a paragraph of its own below', () => {
  test.each([
    ['code', CODE],
    ['a formula', '$$\nx\n$$'],
    ['a rule', '---'],
    ['a table', TABLE],
    ['HTML', '<p>x</p>'],
    ['a heading', 'y\n\n# x'],
    ['a definition', '[x]: http://a.b'],
    ['a footnote', '[^1]: x'],
  ])('%s', (_, pasted) => {
    expect(paste(pasted, '¦a')).toBe(`${pasted}\n\n¦a`)
  })

  // The paragraph for `b` has to stay within the item; otherwise it would cut the list in two
  // before `c`.
  test('in a list item, too', () => {
    expect(paste(CODE, '- a¦b\n- c')).toBe('- a\n  ```\n  x\n  ```\n  ¦b\n- c')
  })
})

describe('a list pasted into a list', () => {
  // `z` is no item, so the list ends before it and `c` starts another. A task with text keeps its
  // own box, and the pasted one becomes the next item; only an empty task is replaced.
  test.each([
    ['adds its items', '- x\n- y', '- a¦b\n- c', '- ax\n- y¦b\n- c'],
    ['takes what is below it along', '- x\n  - y\n\nz', '- a¦\n- c', '- ax\n  - y\n\nz¦\n\n- c'],
    ['keeps what is below the caret', '- x\n- y', '- a¦\n  - b', '- ax\n  - b\n- y¦'],
    ['adds tasks', '- [x] x', '- [ ] a¦b', '- [ ] a\n- [x] x¦b'],
    ['takes the place of an empty task', '- [x] x', '- [ ] ¦\n- [ ] a', '- [x] x¦\n- [ ] a'],
    ['stays a list of its own when it has other marks', '* x', '- a¦', '- a\n  * x¦'],
    ['takes the place of an empty list', '1. x', '- ¦', '1. x¦'],
  ])('%s', (_, pasted, before, after) => {
    expect(paste(pasted, before)).toBe(after)
  })
})
