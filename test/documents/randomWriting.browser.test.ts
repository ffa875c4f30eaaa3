import { expect } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../../kivo/src/kivo'
import { isBlankParagraph } from '../../kivo/src/state/blockBoundaries'
import { type BlockState, childrenOf } from '../../kivo/src/state/blockState'
import type { JSONState } from '../../kivo/src/state/jsonState'
import { openEditor, sourceOf } from '../../kivo/src/testing/editor'
import { foreignProse } from '../../kivo/src/testing/foreignText'
import { testRandomly } from '../../kivo/src/testing/randomTest'
import { seededNumbers, seededRandom } from '../../kivo/src/testing/seededRandom'
import { changedLines, meaningOf } from './comparison'
import { DIALECTS } from './dialects'

const KEYS = [
  ...['word', ' and more', '{Enter}', '{Backspace}', '{Delete}', '{Enter}new{Enter}{Enter}text'],
  ...['{Home}{Backspace}', '{End}{Delete}', '{End}{Enter}x', '{Tab}', '{Shift>}{Tab}{/Shift}'],
]
const EDITS = 8
const LONGEST = 200

testRandomly(
  'whatever is written in a foreign document changes its own blocks only, and undoing all of it nothing',
  [1, 2, 211686556, 461249510, 583754816, 449217374, 1001816972, 637638713, 893783129, 395661119],
  async (seed) => {
    const draw = seededNumbers(seed)
    const names = Object.keys(DIALECTS)
    const name = names[draw(names.length + 3)]
    const lines = (await foreignProse(seededRandom(seed))).slice(0, LONGEST)
    const markdown = name ? (DIALECTS[name] ?? '') : lines.join('\n')
    const kivo = openEditor(markdown)
    try {
      await write(kivo, draw)
      while (kivo.editor.history.canUndo()) kivo.undo()
      expect(sourceOf(kivo)).toBe(markdown)
    } finally {
      kivo.destroy()
    }
  },
)

async function write(kivo: Kivo, draw: (limit: number) => number): Promise<void> {
  const { jsonState } = kivo.editor
  const authors = new Set(sourceOf(kivo).split('\n'))
  for (let count = 0; count < EDITS; count++) {
    goSomewhere(kivo, draw)
    const before = sourceOf(kivo)
    // What the caret has left may be several blocks now.
    const index = Number(kivo.editor.activeContentBlock?.path[0] ?? 0)
    const records = jsonState.rawState
    const sourceUpTo = (end: number) => jsonState.getSource(records.slice(0, end))
    const edit = draw(KEYS.length + 3)
    const keys = KEYS[edit]
    if (keys) await userEvent.keyboard(keys)
    else if (edit === KEYS.length) kivo.duplicate()
    else if (edit === KEYS.length + 1) kivo.deleteParagraph()
    else kivo.insertParagraph('after', 'inserted')
    const after = sourceOf(kivo)
    // How a block is written also depends on those around it, which others may have parted from it before.
    let below = index + 2 + Math.max(0, records.length - jsonState.rawState.length)
    // No file holds an empty paragraph: the block under it stands next to those above.
    while (isBlankParagraph(records[below - 1])) below++
    // The empty lines at the end of the document are written below any of its blocks.
    const textAbove = index > 1 ? sourceUpTo(index - 1).trimEnd() : ''
    const above = textAbove ? textAbove.split('\n').length : 0
    const near = before.split('\n').slice(above, sourceUpTo(below).split('\n').length)
    const { removed, added } = changedLines(before, after)
    const told = `${keys ?? edit} in block ${index}:\n- ${removed.join('\n- ')}\n+ ${added.join('\n+ ')}\n\n${before}`
    // What was typed is set in like the author's lines around it, until these join others.
    const isSetIn = (line: string) => !authors.has(line) && added.some((own) => own.trim() === line.trim())
    for (const line of removed) if (!isSetIn(line)) expect(near, told).toContain(line)
    if (!jsonState.rawState.some((state) => hasOpenHtml(jsonState, state)))
      expect(meaningOf(jsonState, after), told).toBe(meaningOf(jsonState, kivo.getMarkdown()))
  }
}

/**
 * Whether a key has taken the end from a block of HTML such as `</script>`. In every program, that takes in all that follows
 * it: no way of writing the document keeps the two apart.
 */
function hasOpenHtml(jsonState: JSONState, state: BlockState): boolean {
  return state.name === 'html-block'
    ? jsonState.markdownToState(`${state.text}\n\nx`).length === 1
    : childrenOf(state).some((child) => hasOpenHtml(jsonState, child))
}

/** Puts the caret into a text. */
function goSomewhere(kivo: Kivo, draw: (limit: number) => number): void {
  const texts: [(string | number)[], string][] = []
  const collect = (records: readonly unknown[], path: (string | number)[]) => {
    for (const [place, record] of records.entries()) {
      if (typeof record !== 'object' || record === null) continue
      const own = [...path, place]
      if ('children' in record && Array.isArray(record.children))
        collect(record.children, [...own, 'children'])
      else if ('text' in record && typeof record.text === 'string')
        texts.push([[...own, 'text'], record.text])
    }
  }
  collect(kivo.getState(), [])
  const [path, text] = texts[draw(texts.length)] ?? [[0, 'text'], '']
  const words = [...text.matchAll(/[a-z]{3}/gi)]
  const point = { path, offset: (words[draw(words.length || 1)]?.index ?? -1) + 1 }
  kivo.setSelection({ kind: 'text', anchor: point, focus: point })
}
