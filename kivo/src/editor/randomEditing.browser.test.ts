/*
 * Applies ninety random edits to a small document for each seed, typed keys mixed with direct
 * calls on the editor, and compares the block tree with the document's state after each. Every
 * choice draws from one seeded source, so adding a key, an edit or a draw changes what the listed
 * seeds do. Last, the history is walked to both ends, where the same states must come back.
 */
import { expect } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Block } from '../block/base/block'
import { createBlock } from '../block/base/blockTypes'
import type { Kivo } from '../kivo'
import { openEditor, treeState } from '../testing/editor'
import { testRandomly } from '../testing/randomTest'
import { expectNoEmptyEnds, expectReadAsShown, isUndecided } from '../testing/readAsShown'
import { seededRandom } from '../testing/seededRandom'

const TEXT = `one **two** three

- four
- five

  six
  1. seven

> eight
> - [ ] nine`

/**
 * Doubled entries are twice as likely to be drawn. In `[[ ] ` the first bracket escapes the
 * second, so what is typed is `[ ] `.
 */
const KEYS = [
  ...['a', 'b c', '*', '- ', '1. ', '> ', '[[ ] ', '{Backspace}', '{Backspace}', '{Delete}'],
  ...['{Enter}', '{Enter}', '{Shift>}{Enter}{/Shift}', '{Shift>}{Tab}{/Shift}'],
  ...['{ArrowLeft}', '{ArrowRight}', '{ArrowDown}', '{ArrowUp}', '{Home}', '{End}'],
  ...['{Control>}{Backspace}{/Control}', '{Control>}{End}{/Control}', '{Shift>}{ArrowLeft}{/Shift}x'],
]

testRandomly(
  'random editing keeps tree and document equal, and undoing all of it gives the start',
  [3, 17, 192, 526304510, 481240223, 602649522],
  async (seed) => {
    const kivo = openEditor(TEXT)
    try {
      await editAtRandom(kivo, seededRandom(seed))
    } finally {
      kivo.destroy()
    }
  },
)

async function editAtRandom(kivo: Kivo, random: () => number): Promise<void> {
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
  const start = kivo.getState()

  // Asked anew at each use, because the edits replace, move and remove these blocks.
  const blocks = (): readonly Block[] => kivo.editor.scrollPage?.children ?? []
  // Typing fills eight of the fourteen places, and each of them draws its key when it is called.
  const edits: (() => unknown)[] = [
    ...Array(8).fill(() => userEvent.keyboard(pick(KEYS))),
    () =>
      pick(blocks()).replaceWith(createBlock(kivo, { name: 'paragraph', text: pick(['', 'new', 'text']) })),
    () => kivo.transact(() => move(pick(blocks()), pick(blocks()))),
    () => blocks().length > 2 && pick(blocks()).remove(),
    () => kivo.replaceContent(`${kivo.getMarkdown()}\n\nreplaced`),
    () => kivo.undo(),
    () => kivo.redo(),
  ]
  for (let round = 0; round < 90; round++) {
    await pick(edits)()
    kivo.flush()
    expect(treeState(kivo)).toEqual(kivo.getState())
    if (!isUndecided(kivo)) expectReadAsShown(kivo)
    expectNoEmptyEnds(kivo)
  }
  const { history } = kivo.editor
  // The rounds may end in the middle of the history, so it is first redone to its newest state,
  // which the second comparison needs.
  while (history.canRedo()) kivo.redo()
  const end = kivo.getState()
  while (history.canUndo()) kivo.undo()
  expect([kivo.getState(), treeState(kivo)]).toEqual([start, start])
  while (history.canRedo()) kivo.redo()
  expect([kivo.getState(), treeState(kivo)]).toEqual([end, end])
}

function move(block: Block, reference: Block): void {
  if (reference.parent) block.insertInto(reference.parent, reference)
}
