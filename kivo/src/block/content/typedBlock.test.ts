/*
 * Checks which block a paragraph turns into, once while its text is typed and once at Enter. Both
 * groups turn the resulting state into Markdown and compare it with a short string that begins
 * with the block's name, so a row shows the kind of block and its text together.
 */
import { expect, test } from 'vitest'
import type { BlockState } from '../../state/blockState'
import { ExportMarkdown } from '../../state/exportMarkdown'
import { blockOnEnter } from './blockOnEnter'
import { typedBlock } from './typedBlock'

const paragraph = (text: string): BlockState => ({ name: 'paragraph', text })

const options = {
  preferLooseListItem: false,
  fancyLists: true,
  multilineBlockquote: false,
  texMathDollars: true,
  texMathGfm: false,
}

/** Types the last character of a text into a paragraph; returns the kind of block with its Markdown. */
function typeInto(
  text: string,
  changes: Partial<typeof options & { isInListItem: boolean; host: BlockState }> = {},
): string {
  // The host defaults to a paragraph with the whole text; whatever else a test passes overrides
  // the shared options.
  const { isInListItem = false, host = paragraph(text), ...others } = changes
  const typed = typedBlock({ text, before: text.slice(0, -1), host, isInListItem }, { ...options, ...others })
  // Null and plain string results are returned as words, so "null" and "paragraph" are different
  // expectations.
  if (!typed || typeof typed === 'string') return String(typed)
  const { before, state, after } = typed
  // Text before and after the block is exported as paragraphs of its own, which is why "a\n##
  // b\nc" is expected with blank lines around the heading. An empty part adds no paragraph.
  const states = [...(before ? [paragraph(before)] : []), state, ...(after ? [paragraph(after)] : [])]
  return `${state.name}: ${new ExportMarkdown({ fancyLists: true }).generate(states).trimEnd()}`
}

// Neighbouring rows mark the limits: "a\n1986. " becomes a list but "a\n1986. b" stays text, and
// "A. " needs a second blank where "a. " does not.
test.each([
  ['- ', 'bullet-list: -'],
  ['   + ab', 'bullet-list: + ab'],
  ['12. ', 'order-list: 12.'],
  ['3) a', 'order-list: 3) a'],
  ['-', 'paragraph'],
  ['- - -', 'bullet-list: - \\- -'],
  ['---', 'thematic-break: ---'],
  ['_ _ _', 'thematic-break: _ _ _'],
  ['***-', 'paragraph'],
  ['a\n***', 'thematic-break: a\n\n***'],
  ['### ', 'atx-heading: ###'],
  ['#', 'atx-heading: #'],
  ['#h', 'paragraph'],
  ['a\n## b\nc', 'atx-heading: a\n\n## b\n\nc'],
  ['a\\\n## b\\\nc', 'atx-heading: a\n\n## b\n\nc'],
  ['Title\n===', 'setext-heading: Title\n==='],
  ['a\nb\n---', 'setext-heading: a\nb\n---'],
  ['a\n=== \nb', 'setext-heading: a\n=== \n\nb'],
  ['a\n=== b', 'paragraph'],
  ['\n---', 'thematic-break: ---'],
  ['> ', 'block-quote: >'],
  ['>', 'paragraph'],
  ['a\n> b', 'block-quote: a\n\n> b'],
  ['    ', 'code-block: '],
  ['a\n1. ', 'order-list: a\n\n1.'],
  ['a\n1986. ', 'order-list: a\n\n1986.'],
  ['a\n1986. b', 'paragraph'],
  ['a\n- b', 'bullet-list: a\n\n- b'],
  ['a. ', 'order-list: a.'],
  ['A. ', 'paragraph'],
  ['A.  ', 'order-list: A.'],
  ['(1) ', 'order-list: (1)'],
  ['[ ] ', 'task'],
])('%j becomes %j', (text, expected) => {
  expect(typeInto(text)).toBe(expected)
})

test('some syntax depends on where it is typed, and on the options', () => {
  expect(typeInto('a. ', { isInListItem: true })).toBe('order-list: a.')
  expect(typeInto('b. ', { isInListItem: true })).toBe('paragraph')
  expect(typeInto('a. ', { fancyLists: false })).toBe('paragraph')
  expect(typeInto('>>', { multilineBlockquote: true })).toBe('paragraph')
  // A heading that keeps its level gives null, as there is nothing to convert; a second "#"
  // changes level 1 to 2 and gives a new heading.
  expect(typeInto('# ab', { host: { name: 'atx-heading', meta: { level: 1 }, text: '# a' } })).toBe('null')
  expect(typeInto('## a', { host: { name: 'atx-heading', meta: { level: 1 }, text: '# a' } })).toBe(
    'atx-heading: ## a',
  )
})

// Null rows are texts at which Enter opens no block, such as a row whose only inner bar is escaped
// and which so has a single cell.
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
  // Other rows need only be contained in the output, so "math-block" checks the name alone and the
  // table row leaves out the lines that follow it.
  if (expected === null) expect(opened).toBe(null)
  else expect(markdown).toContain(expected)
})
