/*
 * Opens a sample of each kind of block, looks for that kind in the state, compares the state with
 * the tree, and expects the same Markdown back. The type of the samples demands an entry for each
 * name, so a new kind does not compile without one.
 */
import { expect, test } from 'vitest'
import { type BlockState, type BlockStateName, childrenOf } from '../state/blockState'
import { openEditor, treeState } from '../testing/editor'

const TABLE = '| a   |\n| --- |'

/** Every kind of block as it is written. A new one that no rule reads would come back as something else. */
const SAMPLES: Readonly<Record<BlockStateName, string>> = {
  paragraph: 'a',
  'atx-heading': '# a',
  'setext-heading': 'a\n===',
  'thematic-break': '---',
  'block-quote': '> a',
  'github-alert': '> [!TIP]\n> a',
  'bullet-list': '- a',
  'order-list': '1. a',
  'list-item': '- a',
  'task-list': '- [ ] a',
  'task-list-item': '- [x] a',
  table: TABLE,
  'table.row': TABLE,
  'table.cell': TABLE,
  'code-block': '```\na\n```',
  'html-block': '<div>\na\n</div>',
  'math-block': '$$\na\n$$',
  diagram: '```mermaid\na\n```',
  footnote: '[^1]: a',
  frontmatter: '---\na: b\n---',
}

/**
 * Collects names at any depth, since an item or a cell is found only inside its list or table.
 */
const namesIn = (state: BlockState): string[] => [state.name, ...childrenOf(state).flatMap(namesIn)]

test.each(Object.entries(SAMPLES))('a block "%s" is read, shown and written', (name, sample) => {
  // The paragraph behind the sample shows that the block ends where it should.
  const markdown = `${sample}\n\nb\n`
  const kivo = openEditor(markdown, { footnote: true, githubAlerts: true })
  expect(kivo.getState().flatMap(namesIn)).toContain(name)
  expect(treeState(kivo)).toEqual(kivo.getState())
  expect(kivo.getMarkdown()).toBe(markdown)
  kivo.destroy()
})
