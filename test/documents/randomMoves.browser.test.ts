import { expect } from 'vitest'
import type { Kivo } from '../../kivo/src/kivo'
import type { TextPoint } from '../../kivo/src/selection/types'
import { isBlankParagraph, isIndentedCode } from '../../kivo/src/state/blockBoundaries'
import { type BlockState, childrenOf, isAnyListState } from '../../kivo/src/state/blockState'
import { openEditor } from '../../kivo/src/testing/editor'
import { foreignProse } from '../../kivo/src/testing/foreignText'
import { offer, take } from '../../kivo/src/testing/paste'
import { testRandomly } from '../../kivo/src/testing/randomTest'
import { seededNumbers, seededRandom } from '../../kivo/src/testing/seededRandom'
import { changedLines, meaningOf } from './comparison'
import { DIALECTS } from './dialects'

const MOVES = 6
const LONGEST = 200

testRandomly(
  'blocks that are cut or copied and pasted, here or in another document, keep their lines, and so do all others',
  [1, 2, 3, 4, 5, 6, 7, 8],
  async (seed) => {
    const draw = seededNumbers(seed)
    const names = Object.keys(DIALECTS)
    const lines = await foreignProse(seededRandom(seed))
    const prose = lines.length < LONGEST ? lines.join('\n') : (DIALECTS.README ?? '')
    const texts = [0, 1].map(() => DIALECTS[names[draw(names.length + 3)] ?? ''] ?? prose)
    const documents = texts.map((markdown) => openEditor(markdown))
    try {
      for (let count = 0; count < MOVES; count++) {
        const [from, to] = [documents[draw(2)], documents[draw(2)]]
        if (from && to) move(from, to, draw)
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

function sourceOf(kivo: Kivo): string {
  kivo.flush()
  return kivo.getSourcePieces().join('')
}

/** Moves or copies some blocks to a new line below another one. */
function move(from: Kivo, to: Kivo, draw: (limit: number) => number): void {
  const isCut = draw(2) === 0
  const records = from.getState()
  const first = draw(records.length - 1)
  const last = Math.min(records.length - 1, first + 1 + draw(3))
  // An item or a quote stays there when all its texts are cut.
  const kept = 'children' in (records[first] ?? {}) ? first + 1 : first
  if (takesIn(records.slice(0, kept), records.slice(last + 1))) return
  from.focus()
  from.setSelection({
    kind: 'text',
    anchor: edgeOf(records[first], [first], 'start'),
    focus: edgeOf(records[last], [last], 'end'),
  })
  const before = sourceOf(from)
  const text = take(isCut ? 'cut' : 'copy')
  const moved = text.trim()
  if (!moved) return
  expect(before, `taken from ${first} to ${last}`).toContain(moved)
  const left = sourceOf(from)
  if (isCut) expectMoved(left, before, moved, `cut ${first} to ${last}`)
  else expect(left).toBe(before)

  const places = to.getState()
  const index = draw(places.length)
  const [above, blocks] = [places.slice(0, index + 1), records.slice(first, last + 1)]
  if (takesIn(above, blocks) || takesIn(blocks, places.slice(index + 1))) return
  to.focus()
  const end = edgeOf(places[index], [index], 'end')
  to.setSelection({ kind: 'text', anchor: end, focus: end })
  to.insertParagraph('after', '', true)
  const target = sourceOf(to)
  offer({ text })
  const after = sourceOf(to)
  expectMoved(target, after, moved, `pasted below ${index}`)
  const { jsonState } = to.editor
  expect(meaningOf(jsonState, after), after).toBe(meaningOf(jsonState, to.getMarkdown()))
}

/** Whether blocks cannot stay as they are below others: a list goes on with them, and so does code. */
function takesIn(blocks: readonly BlockState[], next: readonly BlockState[]): boolean {
  const above = blocks.findLast((state) => !isBlankParagraph(state))
  const below = next.find((state) => !isBlankParagraph(state))
  const isOpen = above && (isAnyListState(above) || above.name === 'footnote' || isIndentedCode(above))
  return isOpen === true && below !== undefined && (isAnyListState(below) || isIndentedCode(below))
}

/**
 * One text is the other without some lines, but for empty ones and for the marker of an item that has lost its text. Below a
 * list, a block may lose its margin.
 */
function expectMoved(without: string, withAll: string, moved: string, what: string): void {
  const rests = withoutBlock(withAll, moved).map(linesOf)
  const wanted = linesOf(without)
  const isSame = rests.some((lines) => {
    const others = lines.filter((line, index) => line !== wanted[index])
    const isAlike = (line: string) => line.trimStart() === wanted[lines.indexOf(line)]?.trimStart()
    return lines.length === wanted.length && others.length < 2 && others.every(isAlike)
  })
  const { removed, added } = changedLines(withAll, without)
  const told = `${what}:\n${moved}\n\nwith:\n${removed.join('\n')}\n\nwithout:\n${added.join('\n')}\n\nin\n${withAll}`
  if (!isSame) throw new Error(told)
}

/** A text without some lines, wherever these stand in it. */
function withoutBlock(text: string, block: string): string[] {
  const rests: string[] = []
  for (let place = text.indexOf(block); place >= 0; place = text.indexOf(block, place + 1)) {
    rests.push(`${text.slice(0, place)}\n${text.slice(place + block.length)}`)
  }
  return rests
}

const linesOf = (text: string): string[] =>
  text.split('\n').filter((line) => !/^[ \t>]*(?:[-+*]|\d+[.)])?[ \t]*(?:\[[ x]\])?[ \t]*$/.test(line))

function edgeOf(state: BlockState | undefined, path: (string | number)[], edge: 'start' | 'end'): TextPoint {
  if (!state) return { path: [0, 'text'], offset: 0 }
  if ('text' in state) return { path: [...path, 'text'], offset: edge === 'start' ? 0 : state.text.length }
  const children = childrenOf(state)
  const place = edge === 'start' ? 0 : children.length - 1
  return edgeOf(children[place], [...path, 'children', place], edge)
}
