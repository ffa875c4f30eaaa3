/*
 * Looks up block starts twice with one `BlockStarts`, the second time after an edit that opens a
 * fence.
 */
import { Text } from '@codemirror/state'
import { expect, test } from 'vitest'
import { BlockStarts } from './highlightInView'

/**
 * 2502 characters, more than `SPACING`, so the block after it can be a start.
 */
const FILLER = `${'word '.repeat(500)}\n\n`

test('parsing begins near the view, but not in a fence, also one that was opened since', () => {
  const starts = new BlockStarts()
  const lineAbove = (markdown: string) => {
    const text = Text.of(markdown.split('\n'))
    return text.lineAt(starts.above(text, text.length)).text
  }
  const rest = `${FILLER}- \`\`\`js\n  a\n  \`\`\`\n\n${FILLER}last`
  expect(lineAbove(`${FILLER}first\n${rest}`)).toBe('last')
  starts.forget(FILLER.length)
  expect(lineAbove(`${FILLER}\`\`\`\`\n${rest}`)).toBe('````')
})
