/*
 * Moves random blocks within and between two open editors, by clipboard or by dragging, and checks
 * that their lines and those around them survive. The texts are drawn from DIALECTS or are foreign
 * prose. move takes a run of blocks and pastes it on a new line, drag shifts one block with
 * moveBlock, and both compare sources through expectMoved. Blocks that would merge with their new
 * neighbours are passed over beforehand by takesIn. The moves pile up in the same editors until
 * both histories are undone at the end.
 */
import { expect } from 'vitest'
import { Block } from '../../kivo/src/block/base/block'
import { moveBlock } from '../../kivo/src/commands/wholeBlocks'
import type { Kivo } from '../../kivo/src/kivo'
import type { TextPoint } from '../../kivo/src/selection/types'
import { isBlankParagraph, isIndentedCode } from '../../kivo/src/state/blockBoundaries'
import { type BlockState, childrenOf, isAnyListState } from '../../kivo/src/state/blockState'
import { openEditor, sourceOf } from '../../kivo/src/testing/editor'
import { foreignProse } from '../../kivo/src/testing/foreignText'
import { offer, ownBlocks, take } from '../../kivo/src/testing/paste'
import { testRandomly } from '../../kivo/src/testing/randomTest'
import { seededNumbers, seededRandom } from '../../kivo/src/testing/seededRandom'
import { changedLines, meaningOf } from './comparison'
import { DIALECTS } from './dialects'

const MOVES = 6
/**
 * Counted in lines. Prose that reaches it is replaced by the README text.
 */
const LONGEST = 200

testRandomly(
  'blocks that are dragged, or cut or copied and pasted, here or in another document, keep their lines, and so do all others',
  [1, 2, 3, 4, 5, 6, 7, 8, 990720800, 119969132, 1017474433, 140745147],
  async (seed) => {
    const draw = seededNumbers(seed)
    const names = Object.keys(DIALECTS)
    const lines = await foreignProse(seededRandom(seed))
    const prose = lines.length < LONGEST ? lines.join('\n') : (DIALECTS.README ?? '')
    // The limit is three above the number of names, and an index beyond them gives the prose.
    const texts = [0, 1].map(() => DIALECTS[names[draw(names.length + 3)] ?? ''] ?? prose)
    const documents = texts.map((markdown) => openEditor(markdown))
    try {
      for (let count = 0; count < MOVES; count++) {
        // Both draws may give the same editor, so blocks can also be pasted into the document they
        // were cut from.
        const [from, to] = [documents[draw(2)], documents[draw(2)]]
        if (from && to && draw(4) > 0) move(from, to, draw)
        else if (from) drag(from, draw)
      }
      for (const [index, kivo] of documents.entries()) {
        while (kivo.editor.history.canUndo()) kivo.undo()
        expect(sourceOf(kivo)).toBe(texts[index])
      }
    } finally {
      for (const kivo of documents) kivo.destroy()
    }
  },
)

/** Moves or copies some blocks to a new line below another one. */
function move(from: Kivo, to: Kivo, draw: (limit: number) => number): void {
  const isCut = draw(2) === 0
  const records = from.getState()
  // Stops short of the last block, so the selection spans at least two. Of five blocks, a first of
  // 3 gives a last of 4 whatever is drawn next.
  const first = draw(records.length - 1)
  const last = Math.min(records.length - 1, first + 1 + draw(3))
  // An item or a quote stays there when all its texts are cut.
  const kept = 'children' in (records[first] ?? {}) ? first + 1 : first
  // Passes over a choice whose neighbours above and below would run together once it is cut.
  // Copies are held to the same rule.
  if (takesIn(records.slice(0, kept), records.slice(last + 1))) return
  from.focus()
  from.setSelection({
    kind: 'text',
    anchor: edgeOf(records[first], [first], 'start'),
    focus: edgeOf(records[last], [last], 'end'),
  })
  const before = sourceOf(from)
  const text = take(isCut ? 'cut' : 'copy')
  // Blocks without any text leave nothing to paste. A cut made by then is undone at the end of the
  // test.
  if (!text.trim()) return
  expect(before, `taken from ${first} to ${last}`).toContain(text.trim())
  const left = sourceOf(from)
  if (isCut) expectMoved(left, before, text, `cut ${first} to ${last}`)
  else expect(left).toBe(before)

  // Read after the cut, as both editors may be one and its indices may have shifted.
  const places = to.getState()
  const index = draw(places.length)
  const [above, blocks] = [places.slice(0, index + 1), records.slice(first, last + 1)]
  // Looks at both seams: the target with the first moved block, and the moved blocks with what
  // follows the target.
  if (takesIn(above, blocks) || takesIn(blocks, places.slice(index + 1))) return
  to.focus()
  const end = edgeOf(places[index], [index], 'end')
  to.setSelection({ kind: 'text', anchor: end, focus: end })
  // The new line is made before target is read, so the comparison below sees the paste alone.
  to.insertParagraph('after', '', true)
  const target = sourceOf(to)
  offer(ownBlocks(text))
  const after = sourceOf(to)
  expectMoved(target, after, text, `pasted below ${index}`)
  const { jsonState } = to.editor
  expect(meaningOf(jsonState, after).trim(), after).toBe(meaningOf(jsonState, to.getMarkdown()).trim())
}

/** Drags a block below another one. */
function drag(kivo: Kivo, draw: (limit: number) => number): void {
  const { scrollPage, jsonState } = kivo.editor
  const records = jsonState.rawState
  const [place, goal] = [draw(records.length), draw(records.length)]
  const others = records.toSpliced(place, 1)
  const [block, target, record] = [scrollPage?.find(place), scrollPage?.find(goal), records[place]]
  // Counts the blocks of others down to the target. From 1 to below 3, the target has moved up to
  // 2 there, so slice(0, 3) ends with it. From 3 to below 1 it has kept its place, and slice(0, 2)
  // does.
  const below = goal > place ? goal : goal + 1
  if (!(block instanceof Block && target instanceof Block) || !record || place === goal) return
  // The blocks around the gap must not merge, nor the block with those above its new place. The
  // next check looks at what follows it.
  if (takesIn(others.slice(0, place), others.slice(place)) || takesIn(others.slice(0, below), [record]))
    return
  if (takesIn([record], others.slice(below)) || isBlankParagraph(record)) return
  if (record.name === 'frontmatter') return
  // All three are read before the move, since the drag changes the state and the last check still
  // needs the old parts.
  const [before, text, rest] = [sourceOf(kivo), jsonState.copySource([record]), jsonState.copySource(others)]
  // The parts must make up the source before the drag too, otherwise the check behind it would
  // prove nothing.
  expectMoved(rest, before, text, `drags ${place}`)
  kivo.transact(() => moveBlock(block, 'down', target))
  expectMoved(rest, sourceOf(kivo), text, `dragged ${place} below ${goal}`)
}

/** Whether blocks cannot stay as they are below others: a list goes on with code and with the items of its like. */
function takesIn(blocks: readonly BlockState[], next: readonly BlockState[]): boolean {
  // Blank paragraphs do not end a list, so the nearest blocks with content on either side are
  // compared.
  const above = blocks.findLast((state) => !isBlankParagraph(state))
  const below = next.find((state) => !isBlankParagraph(state))
  if (!above || !below) return false
  const isOpen = isAnyListState(above) || above.name === 'footnote' || isIndentedCode(above)
  return isOpen && (isIndentedCode(below) || below.name === 'order-list')
}

/**
 * One text is the other without some lines, but for empty ones and for the marker of an item that has lost its text. Below a
 * list, a block may lose its margin.
 */
function expectMoved(without: string, withAll: string, moved: string, what: string): void {
  const [wanted, block, lines] = [linesOf(without), linesOf(moved), linesOf(withAll)]
  const arrived = new Set(block.map((line) => line.trimStart()))
  // Nothing may be left of a document with empty items only.
  const isSame = [...lines, ''].some((_, start) => {
    // Puts the block in at this place. One place where the lines agree is enough.
    const expected = wanted.toSpliced(start, 0, ...block)
    // Items that join those of another list are set in as these are, and a list may join its own copy.
    const changed = lines.filter((line, index) => !arrived.has(line.trimStart()) && line !== expected[index])
    const isMargin = lines.every((line, index) => line.trimStart() === expected[index]?.trimStart())
    // Texts must agree line by line without their margins, and at most two lines outside the block
    // may have another margin.
    return lines.length === expected.length && isMargin && changed.length < 3
  })
  // Serves the message alone and has no say in the result.
  const { removed, added } = changedLines(withAll, without)
  const told = `${what}:\n${moved}\nwith:\n${removed.join('\n')}\n\nwithout:\n${added.join('\n')}\n\nin\n${withAll}`
  if (!isSame) throw new Error(told)
}

/**
 * Drops lines without words, such as '> ', '2. ' and '- [ ] ', so these may come and go with a
 * move.
 */
const linesOf = (text: string): string[] =>
  text.split('\n').filter((line) => !/^[ \t>]*(?:[-+*]|\d+[.)])?[ \t]*(?:\[[ x]\])?[ \t]*$/.test(line))

function edgeOf(state: BlockState | undefined, path: (string | number)[], edge: 'start' | 'end'): TextPoint {
  if (!state) return { path: [0, 'text'], offset: 0 }
  if ('text' in state) return { path: [...path, 'text'], offset: edge === 'start' ? 0 : state.text.length }
  const children = childrenOf(state)
  // Goes down by the first or last child until a block has a text. The end of a list at 2 with two
  // items of one paragraph is [2, 'children', 1, 'children', 0, 'text']. Where a child is missing,
  // the start of the first block is given.
  const place = edge === 'start' ? 0 : children.length - 1
  return edgeOf(children[place], [...path, 'children', place], edge)
}
