/*
 * Cuts, copies, pastes and types list items in an open editor and compares the source with what is
 * expected. In the first test a tree of Item values is the model: linesOf writes it as Markdown,
 * changed makes the same move on the tree, and both texts must be equal. The second test has no
 * model for its foreign documents and looks for the moved lines among the others with
 * expectLinesAmong. Both run within inDocument, which undoes what is left and destroys the editor.
 */
import { expect } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../../kivo/src/kivo'
import type { TextPoint } from '../../kivo/src/selection/types'
import { type BlockState, childrenOf } from '../../kivo/src/state/blockState'
import { listIndentationFor } from '../../kivo/src/testing/anyOptions'
import { openEditor, sourceOf } from '../../kivo/src/testing/editor'
import { offer, ownBlocks, take } from '../../kivo/src/testing/paste'
import { testRandomly } from '../../kivo/src/testing/randomTest'
import { seededNumbers } from '../../kivo/src/testing/seededRandom'
import { DIALECTS } from './dialects'

type Draw = (limit: number) => number

interface Item {
  /**
   * Random letters, by which pointAt finds the item in the editor, so two items must not share
   * them.
   */
  readonly text: string
  /** A second text, as only loose lists have them. */
  readonly more: string
  readonly items: readonly Item[]
}

/** How somebody writes lists. */
interface Style {
  readonly marker: string
  /**
   * Whether the numbers count up. Otherwise the marker is repeated as it is.
   */
  readonly isCounted: boolean
  /**
   * The margin of what stands in an item, put before it once for each level.
   */
  readonly step: string
  /** Whether blank lines part the items of the first level. */
  readonly isLoose: boolean
}

testRandomly(
  'items that are moved, pasted or typed leave all other lines of a list as they were',
  [1, 2, 3, 4, 251400889, 847971052, 972956638, 28586822],
  async (seed) => {
    const draw = seededNumbers(seed)
    for (let count = 0; count < 10; count++) {
      const style = anyStyle(draw)
      const start = anyItems(draw, style)
      const write = (items: readonly Item[]) => `# Title\n\n${linesOf(items, style).join('\n')}\n\nend\n`
      const markdown = write(start)
      await inDocument(markdown, seed, async (kivo) => {
        const { items, text, moved } = takeItems(kivo, start, style, draw)
        const before = sourceOf(kivo)
        // After a cut, the source must be what the model without the item is written as. In the
        // other cases nothing may have changed yet.
        expect(before, `cut ${text} from\n${markdown}`).toBe(write(items))

        const places = pathsOf(items)
        const place = places[draw(places.length)] ?? [0]
        const target = itemAt(items, place)
        // Typing is tried when nothing was taken and the target is a single text, as Enter and a
        // word then add a plain sibling right below.
        const isTyped = !text && !hasMore(target) && target.items.length === 0
        // A loose list needs blank lines wherever it goes.
        if (!isTyped && place.length > 1 && moved.some(hasMore)) return
        // A cut down to the next item ends with the bare marker of that item, which needs a text
        // behind it, so it is pasted at a start. Just the last sign of the marker is compared,
        // because the number may differ: '3. \n' ends with '. \n' as well.
        const isAbove = !isTyped && (text.endsWith(`${style.marker.slice(-1)} \n`) || draw(2) === 0)
        select(kivo, pointAt(kivo, target.text, isAbove ? 'start' : 'end'))
        const added = isTyped ? [{ text: 'new', more: '', items: [] }] : moved
        const isLoose = style.isLoose && place.length === 1
        // Nested items show how the document sets its levels in, so the pasted text may then come
        // with another step. Without them it uses the step of the document.
        const others = items.some((item) => item.items.length > 0) ? { ...anyStyle(draw), isLoose } : style
        // What belongs to an item must be set in beyond its marker. Two spaces do not suffice
        // below '1.', so a tab is taken instead.
        const step = others.step.length > style.marker.length || others.step === '\t' ? others.step : '\t'
        const lines = text || `${linesOf(moved, { ...style, isLoose, step }).join('\n')}\n`
        // A paste below the target begins with a line break, which parts its first item from the
        // text that the caret stands behind.
        if (isTyped) await userEvent.keyboard('{Enter}new')
        else offer(ownBlocks(isAbove ? lines : `\n${lines}`))
        // The whole tree is written anew, so numbers that count up are expected to do so behind
        // the added items too.
        const wanted = write(changed(items, place, (own) => (isAbove ? [...added, own] : [own, ...added])))
        const told = `${JSON.stringify(lines)} ${isAbove ? 'above' : 'below'} ${target.text} in\n${before}`
        expect(sourceOf(kivo), told).toBe(wanted)
        if (isTyped) return
        // One step back must take away the whole paste and leave the cut before it as it is.
        kivo.undo()
        expect(sourceOf(kivo)).toBe(before)
      })
    }
  },
)

testRandomly(
  'an item that is moved leaves all other lines of a foreign document',
  [1, 2, 3, 4, 251400889, 847971052, 972956638, 28586822],
  async (seed) => {
    const draw = seededNumbers(seed)
    for (const [name, markdown] of Object.entries(DIALECTS))
      await inDocument(markdown, seed, (kivo) => {
        // The selection ends at the start of the item below, so there must be one and it must
        // begin with a paragraph.
        const neighbours = startsOfItems(kivo.getState()).filter(({ next }) => next)
        const { start, next } = neighbours[draw(neighbours.length)] ?? {}
        if (!start || !next) return
        select(kivo, start, next)
        const text = take('cut')
        const left = sourceOf(kivo)
        // The last line is the start of the item below.
        const moved = text.trimEnd().split('\n').slice(0, -1)
        expectLinesAmong(markdown, left, moved, `${name}: cut ${text}`)
        // Collected anew, as the cut may have shifted the paths. Items with an empty text are left
        // out.
        const places = startsOfItems(kivo.getState()).filter(({ text }) => text)
        const place = places[draw(places.length)]
        if (!place) return
        select(kivo, place.start)
        offer(ownBlocks(text))
        expectLinesAmong(sourceOf(kivo), left, moved, `${name}: ${JSON.stringify(text)} above ${place.text}`)
      })
  },
)

/** Undoing everything gives back the document. */
async function inDocument(
  markdown: string,
  seed: number,
  edit: (kivo: Kivo) => Promise<void> | void,
): Promise<void> {
  const kivo = openEditor(markdown, { listIndentation: listIndentationFor(seed) })
  try {
    await edit(kivo)
    // Also runs when the edit returned early, and so takes back a cut that was not pasted
    // anywhere.
    while (kivo.editor.history.canUndo()) kivo.undo()
    expect(sourceOf(kivo)).toBe(markdown)
  } finally {
    kivo.destroy()
  }
}

/**
 * Without a focus the selection is a caret at the anchor.
 */
function select(kivo: Kivo, anchor: TextPoint, focus = anchor): void {
  kivo.focus()
  kivo.setSelection({ kind: 'text', anchor, focus })
}

/** Copies an item with all that is in it, cuts one down to the start of the next, or makes others that have no text yet. */
function takeItems(kivo: Kivo, items: readonly Item[], style: Style, draw: Draw) {
  const paths = pathsOf(items)
  const path = paths[draw(paths.length)] ?? [0]
  const item = itemAt(items, path)
  // An item of the first level has no parent to ask, so its siblings are the whole list.
  const siblings = path.length > 1 ? itemAt(items, path.slice(0, -1)).items : items
  const next = siblings[(path.at(-1) ?? 0) + 1]
  // A 0 copies and a 1 cuts. Other numbers, a 1 without a sibling below and a copy that lacks the
  // marker get to the last line, whose empty text tells the caller that nothing was taken.
  const kind = draw(4)
  if (kind === 0) {
    select(kivo, pointAt(kivo, item.text, 'start'), pointAt(kivo, lastTextOf(item), 'end'))
    const text = take('copy')
    // Of a single text, the words are copied.
    if (text.startsWith(style.marker)) return { items, text, moved: [item] }
  } else if (kind === 1 && next) {
    select(kivo, pointAt(kivo, item.text, 'start'), pointAt(kivo, next.text, 'start'))
    return { text: take('cut'), items: changed(items, path, () => []), moved: [item] }
  }
  // Starting at depth 2 keeps second texts out and leaves room for one nested level.
  return { items, text: '', moved: anyItems(draw, style, 2) }
}

function anyStyle(draw: Draw): Style {
  const marker = ['-', '*', '+', '1.', '1)'][draw(5)] ?? '-'
  // Two spaces are left out for '1.' and '1)', as the text behind these begins after three
  // columns.
  const steps = ['\t', '    ', '   ', '  '].slice(0, marker.length > 1 ? 3 : 4)
  const isCounted = marker.length > 1 && draw(2) === 0
  return { marker, isCounted, step: steps[draw(steps.length)] ?? '\t', isLoose: draw(3) === 0 }
}

function anyItems(draw: Draw, style: Style, depth = 1): Item[] {
  const anyWord = () => Array.from({ length: 9 }, () => String.fromCharCode(97 + draw(26))).join('')
  // The first level gets at least two items, the others at least one, and nesting ends at the
  // third level.
  return Array.from({ length: depth === 1 ? 2 + draw(4) : 1 + draw(3) }, () => ({
    text: anyWord(),
    more: style.isLoose && depth === 1 && draw(4) === 0 ? anyWord() : '',
    items: depth < 3 && draw(2) === 0 ? anyItems(draw, style, depth + 1) : [],
  }))
}

function linesOf(items: readonly Item[], style: Style, depth = 1): string[] {
  const { marker, isCounted, step, isLoose } = style
  // With '-' and four spaces, an item a that holds b gives '- a' and '    - b'. Lines from below
  // get one step at each level on the way up, while blank ones stay empty.
  return items.flatMap(({ text, more, items: inside }, index) => [
    ...(isLoose && depth === 1 && index > 0 ? [''] : []),
    `${isCounted ? marker.replace('1', `${index + 1}`) : marker} ${text}`,
    ...(more ? ['', step + more] : []),
    ...(more && inside.length > 0 ? [''] : []),
    ...linesOf(inside, style, depth + 1).map((line) => line && step + line),
  ])
}

/**
 * An item comes before those within it, as in [0], [0, 0], [1].
 */
const pathsOf = (items: readonly Item[], path: readonly number[] = []): (readonly number[])[] =>
  items.flatMap((item, index) => [[...path, index], ...pathsOf(item.items, [...path, index])])

function itemAt(items: readonly Item[], [index = 0, ...below]: readonly number[]): Item {
  const item = items[index]
  if (!item) throw new Error(`No item ${index}`)
  return below.length > 0 ? itemAt(item.items, below) : item
}

function changed(
  items: readonly Item[],
  [index = 0, ...below]: readonly number[],
  change: (item: Item) => readonly Item[],
): readonly Item[] {
  // Builds new lists along the path and leaves the given ones as they are. An empty result of
  // change removes the item, and a longer one adds siblings.
  return items.flatMap((item, place) => {
    if (place !== index) return item
    return below.length > 0 ? { ...item, items: changed(item.items, below, change) } : change(item)
  })
}

const hasMore = ({ more, items }: Item): boolean => more !== '' || items.some(hasMore)

/**
 * The text that stands last: down through the last nested items, then the second text if there is
 * one.
 */
function lastTextOf({ text, more, items }: Item): string {
  const last = items.at(-1)
  return last ? lastTextOf(last) : more || text
}

function pointAt(kivo: Kivo, text: string, edge: 'start' | 'end'): TextPoint {
  // Searches the page as it is now by the whole text, so paths that an earlier cut has shifted do
  // no harm.
  const content = [...(kivo.editor.scrollPage?.descendants() ?? [])].find(
    (node) => node.isContent() && node.text === text,
  )
  if (!content?.isContent()) throw new Error(`No text ${text}`)
  return { path: [...content.path, 'text'], offset: edge === 'start' ? 0 : text.length }
}

/** Where the items begin that begin with a text, and those below them. */
function startsOfItems(records: readonly BlockState[], path: readonly (string | number)[] = []) {
  // Gives null when there is no such item or when its first block is not a paragraph.
  const startOf = (item: BlockState | undefined, own: readonly (string | number)[]): TextPoint | null =>
    item && childrenOf(item)[0]?.name === 'paragraph'
      ? { path: [...own, 'children', 0, 'text'], offset: 0 }
      : null
  return records.flatMap((record, index): { start: TextPoint; next: TextPoint | null; text: string }[] => {
    const [own, children] = [[...path, index], childrenOf(record)]
    const inside = startsOfItems(children, [...own, 'children'])
    const [text] = children
    const start = record.name.endsWith('list-item') ? startOf(record, own) : null
    const next = startOf(records[index + 1], [...path, index + 1])
    // What lies within is kept even when the item itself is not.
    return start && text && 'text' in text ? [{ start, next, text: text.text }, ...inside] : inside
  })
}

/** One text is the other with `moved` lines in one place, which may have other markers and margins there. */
function expectLinesAmong(withAll: string, without: string, moved: readonly string[], told: string): void {
  const [lines = [], others = []] = [withAll, without].map((text) => text.split('\n').filter(hasText))
  const block = moved.filter(hasText)
  // Tries all places for the block, the end included. With the others a and c and the block b, the
  // lines a, b, c fit at place 1. The block is compared by its words, the rest by isSameLine.
  const isRight = [...others.keys(), others.length].some(
    (place) =>
      lines.length === others.length + block.length &&
      block.every((line, index) => wordsOf(line) === wordsOf(lines[place + index] ?? '')) &&
      lines.toSpliced(place, block.length).every((line, index) => isSameLine(line, others[index] ?? '')),
  )
  expect(isRight, `${told}\n${withAll}\nwithout\n${without}`).toBe(true)
}

/**
 * Margins and quote markers alone are no text, but the marker of an empty item is.
 */
const hasText = (line: string): boolean => /[^ \t>]/.test(line)

/**
 * Takes off the margin and a single marker: '  > 3. foo' becomes 'foo'.
 */
const wordsOf = (line: string): string => line.replace(/^[ \t>]*(?:(?:[-*+]|\d+[.)])(?:[ \t]+|$))?/, '')

/** Numbers count on, and below one that gets shorter, the text of its item follows. */
function isSameLine(line: string, other: string): boolean {
  const [own, others] = [line, other].map((text) => text.replace(/^([ \t>]*)\d+(?=[.)])/, '$11'))
  // When '10.' becomes '9.', the text below it moves from four columns to three, so the lengths
  // differ by one.
  return own === others || (line.trim() === other.trim() && Math.abs(line.length - other.length) === 1)
}
