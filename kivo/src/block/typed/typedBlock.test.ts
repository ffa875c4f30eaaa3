/*
 * Checks which block a line becomes while it is written, and which one opens at Enter. For the
 * first, `typeInto` feeds a text with a marked caret to `typedBlock` and puts the lines around the
 * block back as paragraphs, so that one string shows the kind, the split and the text kept. For
 * the second, `blockOnEnter` gets the whole text, and its state is exported the same way.
 */
import { expect, test } from 'vitest'
import { KIVO_DEFAULT_OPTIONS } from '../../config/options'
import type { BlockState } from '../../state/blockState'
import { ExportMarkdown } from '../../state/exportMarkdown'
import { blockOnEnter } from './blockOnEnter'
import { typedBlock } from './typedBlock'

const paragraph = (text: string): BlockState => ({ name: 'paragraph', text })

const options = {
  ...KIVO_DEFAULT_OPTIONS,
  preferLooseListItem: false,
  fancyLists: true,
  multilineBlockquote: false,
}

/** Writes a character before "|" in a paragraph; returns the kind of block with its Markdown. */
function typeInto(written: string, changes: Partial<typeof options & { isInItem: boolean }> = {}): string {
  const { isInItem = false, ...others } = changes
  const text = written.replace('|', '')
  const place = { host: paragraph(text), isInItem }
  // The place is that of the character just typed, not of the caret: in "a\n## |b\nc" the bar is
  // at 5, so 4 is passed, the blank behind "##", and the second line is read.
  const typed = typedBlock(text, written.indexOf('|') - 1, place, { ...options, ...others })
  if (!typed) return 'text'
  const { before, state, after } = typed
  const states = [...(before ? [paragraph(before)] : []), state, ...(after ? [paragraph(after)] : [])]
  return `${state.name}: ${new ExportMarkdown({ fancyLists: true }).generate(states).trimEnd()}`
}

// Similar rows differ by what may still follow. "- - -" stays a list because "- - -x" is one,
// whereas "---x" is none, so "---" is a rule at once. Below a text the same three marks underline
// a heading, but not below an empty line.
test.each([
  ['- |', 'bullet-list: -'],
  ['   + ab|', 'bullet-list: + ab'],
  ['12. |', 'order-list: 12.'],
  ['3) a|', 'order-list: 3) a'],
  ['-|', 'text'],
  ['- - -|', 'bullet-list: - \\- -'],
  ['---|', 'thematic-break: ---'],
  ['_ _ _|', 'thematic-break: _ _ _'],
  ['***-|', 'text'],
  ['a\n***|', 'thematic-break: a\n\n***'],
  ['### |', 'atx-heading: ###'],
  ['#|', 'atx-heading: #'],
  ['#h|', 'text'],
  ['a\n## |b\nc', 'atx-heading: a\n\n## b\n\nc'],
  ['a\\\n## |b\\\nc', 'atx-heading: a\n\n## b\n\nc'],
  ['Title\n===|', 'setext-heading: Title\n==='],
  ['a\nb\n---|', 'setext-heading: a\nb\n---'],
  ['a\n--|', 'text'],
  ['a\n=== |\nb', 'setext-heading: a\n=== \n\nb'],
  ['a\n=== b|', 'text'],
  ['\n---|', 'thematic-break: ---'],
  ['> |', 'block-quote: >'],
  ['>|', 'text'],
  ['a\n> b|', 'block-quote: a\n\n> b'],
  ['    |', 'code-block: '],
  ['a\n1. |', 'order-list: a\n\n1.'],
  ['a\n1986. |', 'text'],
  ['a|\n- b', 'text'],
  ['a. |', 'order-list: a.'],
  ['A. |', 'text'],
  ['A.  |', 'order-list: A.'],
  ['(1) |', 'order-list: (1)'],
  ['[ ] |', 'text'],
  ['```|', 'text'],
  ['<div>|', 'text'],
])('%j becomes %j', (text, expected) => {
  expect(typeInto(text)).toBe(expected)
})

test('some syntax depends on where it is typed, and on the options', () => {
  expect(typeInto('[ ] |', { isInItem: true })).toContain('task-list-item')
  expect(typeInto('a. |', { isInItem: true })).toBe('order-list: a.')
  // Inside an item a letter has to start its list at 1, so "a. " passes and "b. " does not.
  expect(typeInto('b. |', { isInItem: true })).toBe('text')
  expect(typeInto('a. |', { fancyLists: false })).toBe('text')
  expect(typeInto('>>|', { multilineBlockquote: true })).toBe('text')
})

test.each([
  ['$$', 'math-block'],
  ['```js title="a"', 'code-block ```js title="a"\n\n```'],
  ['~~~~', 'code-block ~~~~\n\n~~~~'],
  ['```js\nlet a', 'code-block ```js\nlet a\n```'],
  ['~~~mermaid', 'diagram ```mermaid\n\n```'],
  ['| a | b \\| c |', 'table | a   | b \\| c |'],
  ['| a \\| b |', null],
  ['<div class="a">', 'html-block <div class="a">\n\n</div>'],
  ['<br>', null],
  ['<DIV>', null],
  ['a <div>', null],
  ['>>>', null],
])('Enter after %j opens %j', (text, expected) => {
  const opened = blockOnEnter(text, options)
  const markdown = opened && `${opened.state.name} ${new ExportMarkdown().generate([opened.state]).trimEnd()}`
  // Null has to be exact, but other rows need only contain the expected part, so "math-block"
  // checks the kind alone.
  if (expected === null) expect(opened).toBe(null)
  else expect(markdown).toContain(expected)
})
