/*
 * Checks which labels a block may turn into, what the document looks like afterwards, and how a
 * late answer from the table picker is treated. `canTurnInto` is asked directly, without changing
 * anything, while the replacements go through `replaceBlockByLabel`.
 */
import { expect, test, vi } from 'vitest'
import type { BlockLabel } from '../../config/actions'
import type { KivoOptions } from '../../config/options'
import type { Kivo } from '../../kivo'
import { openEditor } from '../../testing/editor'
import { runCommand } from '../../testing/runCommand'
import { canTurnInto, replaceBlockByLabel } from './turnInto'

const firstBlock = (kivo: Kivo) => {
  const block = kivo.editor.scrollPage?.firstChild
  if (!block) throw new Error('No block')
  return block
}

// Text narrows the choice: a paragraph with `a` is refused `code-block`, which cannot hold it,
// while an empty one is accepted. A quote becomes a paragraph only with `githubAlerts` on, because
// that conversion belongs to the alerts.
test.each<[string, string, boolean, Partial<KivoOptions>?]>([
  ['a', 'atx-heading 2', true],
  ['a', 'code-block', false],
  ['', 'code-block', true],
  ['', 'frontmatter', false],
  ['', 'math-block', false, { texMathDollars: false }],
  ['', 'github-alert TIP', false],
  ['a', 'github-alert TIP', true, { githubAlerts: true }],
  ['# a', 'paragraph', true],
  ['# a', 'bullet-list', false],
  ['- a', 'order-list', true],
  ['- a', 'paragraph', false],
  ['> a', 'paragraph', false],
  ['> a', 'paragraph', true, { githubAlerts: true }],
  ['a\n===', 'paragraph', false],
])('%j into "%s": %s', (markdown, label, expected, options = {}) => {
  const kivo = openEditor(markdown, options)
  expect(canTurnInto(firstBlock(kivo), label)).toBe(expected)
  kivo.destroy()
})

test.each<[string, BlockLabel, string, Partial<KivoOptions>?]>([
  ['/|', 'order-list', '1) |', { orderListDelimiter: ')' }],
  ['/|', 'order-list', '1. |', { orderListDelimiter: ':' }],
  ['/|', 'bullet-list', '* |', { bulletListMarker: '*' }],
  ['a\n\n/|', 'frontmatter', '+++\n|\n+++\n\na', { frontmatterType: '+' }],
  ['/|', 'diagram sequence', '```sequence\n|\n```'],
])('%j becomes "%s"', (before, label, after, options) => {
  const replaceLast = (kivo: Kivo): void =>
    kivo.transact(() => {
      // The last block holds the typed `/`. In the front matter case the new block goes to the
      // start instead, and this one is merely emptied.
      const block = kivo.editor.scrollPage?.lastChild
      if (block) replaceBlockByLabel({ kivo, block, label })
    })
  expect(runCommand(before, replaceLast, options)).toBe(after)
})

test('a table of the picked size takes the place of the paragraph, unless that has been written in', () => {
  const kivo = openEditor('/')
  const ask = vi.fn()
  kivo.on('kivo-table-picker', ask)
  replaceBlockByLabel({ kivo, block: firstBlock(kivo), label: 'table' })
  // The picker's callback is kept so that the test can answer late, and twice.
  const [preselection, , pick] = ask.mock.lastCall ?? []
  expect(preselection).toEqual({ row: -1, column: -1 })
  const content = firstBlock(kivo).content
  content?.edit({ start: 0, end: 1, insert: 'written' })
  // The text went from `/` to `written`, so the answer is dropped.
  pick(2, 1)
  expect(firstBlock(kivo).blockName).toBe('paragraph')
  // A blank text differs from `/` too, but nothing would be lost, so the table is made. Picks
  // count from 0: `pick(2, 1)` asks for 3 rows and 2 columns.
  content?.edit({ start: 0, end: content.text.length, insert: ' ' })
  pick(2, 1)
  expect(kivo.getState()).toMatchObject([{ name: 'table', children: Array(3).fill({ name: 'table.row' }) }])
  kivo.destroy()
})
