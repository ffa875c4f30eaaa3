/*
 * Types random keys into an open editor and checks that the rest of the Markdown stays where it
 * was. The three tests share a path: a seed drives the draws, linesIn turns the block state into
 * places where lines end, one is drawn, and pressAt sets the caret there, sends the keys and gives
 * back the source. The first test compares lines before and after, the second looks for the end of
 * a box, and the third compares two readings of list levels, levelsIn by blocks and
 * levelsByColumns by margins.
 */
import { expect } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../../kivo/src/kivo'
import { type BlockState, childrenOf } from '../../kivo/src/state/blockState'
import { listIndentationFor } from '../../kivo/src/testing/anyOptions'
import { openEditor, sourceOf } from '../../kivo/src/testing/editor'
import { testRandomly } from '../../kivo/src/testing/randomTest'
import { seededNumbers } from '../../kivo/src/testing/seededRandom'
import { DIALECTS } from './dialects'

type Draw = (limit: number) => number

interface Line {
  readonly record: BlockState
  /**
   * Leads through indices and 'children' to the text field of the record, for instance [2,
   * 'children', 0, 'text'].
   */
  readonly path: readonly (string | number)[]
  /** Its end in the text. */
  readonly offset: number
}

const SHIFT_ENTER = '{Shift>}{Enter}{/Shift}'
const IN_TEXT = ['{Enter}new', `${SHIFT_ENTER}new`, `${SHIFT_ENTER}new${SHIFT_ENTER}newer`, ' new']
const IN_SOURCE = ['{Enter}', '{Enter}new', '{Enter}{Enter}new', ' new']
const IN_LIST = [
  ...['{Enter}new', '{Enter}{Tab}new', '{Enter}new{Enter}{Tab}newer', '{Enter}{Tab}new{Enter}{Tab}newer'],
  ...['{Enter}{Shift>}{Tab}{/Shift}new', `${SHIFT_ENTER}new`, '{Home}{Tab}', '{Home}{Backspace}'],
]

testRandomly(
  'what is added behind a line of a foreign document leaves all others there, in their order',
  [1, 2, 3, 673994582],
  async (seed) => {
    const draw = seededNumbers(seed)
    for (const [name, markdown] of Object.entries(DIALECTS)) {
      const kivo = openEditor(markdown, { listIndentation: listIndentationFor(seed) })
      try {
        const all = linesIn(kivo.getState()).filter(({ record }) => canBeAddedTo(record))
        const setIn = all.filter(isSetIn)
        // Lines that are set in are preferred. All lines are used when 0 is drawn or when none is
        // set in.
        const lines = draw(3) > 0 && setIn.length > 0 ? setIn : all
        const line = lines[draw(lines.length)]
        if (!line) continue
        const choice = line.record.name === 'paragraph' ? IN_TEXT : IN_SOURCE
        const keys = choice[draw(choice.length)] ?? ''
        const after = await pressAt(kivo, line, keys)
        const own = lineOf(line)
        const told = `${name}: ${keys} behind ${own}\n${after}`
        // Lines that hold the words of the chosen one are left out, since the keys change that
        // line and a twin could not be told from it. The words are never empty, as linesIn gives
        // lines with a visible character; an empty string would be found in every line and leave
        // nothing to check.
        const others = markdown.split('\n').filter((text) => !text.includes(own.trim()))
        expect(missingLines(others, after), told).toEqual([])
        const indentation = /^[ \t]+/.exec(own)?.[0] ?? ''
        // A break within a paragraph has to keep the margin: behind '  text' the source must hold
        // '  new'.
        if (keys.startsWith(SHIFT_ENTER)) expect(after, told).toContain(`${indentation}new`)
        // The keys may make several steps of history, so undoing goes on until none is left.
        while (kivo.editor.history.canUndo()) kivo.undo()
        expect(sourceOf(kivo)).toBe(markdown)
      } finally {
        kivo.destroy()
      }
    }
  },
)

/** What other programs end their boxes and elements with, right below what these hold. */
const ENDS = [':::', '</Tabs>', '{% endtab %}', '{{< /tab >}}']
const HELD = [
  'text',
  'text\nmore',
  '- a',
  '- a\n- b',
  '1. a\n2. b',
  '- a\n  - b',
  '- a\n\n  b',
  '> text',
  '> - a',
]
const BEGUN = [
  ...[
    '{Enter}- new',
    '{Enter}- new{Enter}newer{Enter}{Enter}newest',
    '{Enter}> new',
    '{Enter}new',
    '{Enter}',
  ],
  ...[
    '{Enter}{Enter}new',
    '{Enter}{Tab}new',
    '{Enter}{Tab}new{Enter}newer',
    '{Tab}',
    '{Enter}1. new{Enter}newer',
  ],
]

testRandomly(
  'what is begun, left or nested right above the end of a box leaves that at its place',
  [1, 2, 3, 4],
  async (seed) => {
    const draw = seededNumbers(seed)
    for (let count = 0; count < 10; count++) {
      const end = ENDS[draw(ENDS.length)] ?? ''
      // No blank line parts the end from the held blocks, so it could be read as going on with
      // their last text.
      const markdown = `begin\n\n${HELD[draw(HELD.length)]}\n${end}\n\nend\n`
      const kivo = openEditor(markdown)
      try {
        // Leaves out the first and last paragraph and the four ends: ':::' goes by its colon,
        // '</Tabs>' and '{{< /tab >}}' by '<', '{% endtab %}' by 'end'.
        const lines = linesIn(kivo.getState()).filter((line) => !/begin|end|:|</.test(lineOf(line)))
        const line = lines[draw(lines.length)]
        const keys = BEGUN[draw(BEGUN.length)] ?? ''
        if (!line) continue
        // The keys are pressed while this message is put together, so it has to stay above the
        // checks and below the test for a line.
        const told = `${keys} behind ${lineOf(line)}\n${markdown}\n${await pressAt(kivo, line, keys)}`
        // Then somebody goes on elsewhere.
        await userEvent.keyboard('{Control>}{End}{/Control}')
        // The end must be a whole line. With a margin or a marker before it, it would be another
        // element of this array.
        expect(sourceOf(kivo).split('\n'), told).toContain(end)
        // getState gives the top level, and textOf gives '' for blocks without a text. An end that
        // slid into an item or a quote is therefore not found, and the empty fallback fails the
        // check.
        const [record] = kivo.getState().filter((block) => textOf(block).includes(end))
        expect(textOf(record ?? { name: 'paragraph', text: '' }), told).toContain(end)
      } finally {
        kivo.destroy()
      }
    }
  },
)

testRandomly(
  'an item that is added leaves the others on their level, also for readers that go by columns',
  [1, 2, 3, 4, 801409918],
  async (seed) => {
    const draw = seededNumbers(seed)
    for (let count = 0; count < 10; count++) {
      const markdown = `- a\n    - b\n\n${anyList(draw).join('\n')}\n\nend\n`
      const kivo = openEditor(markdown, { listIndentation: listIndentationFor(seed) })
      try {
        const levels = levelsIn(kivo.getState())
        // Both readings have to agree before a key is pressed, otherwise a difference afterwards
        // would say nothing about the keys.
        expect(levelsByColumns(markdown), markdown).toEqual(levels)
        // Drops 'a' and 'b' of the fixed list at the top and 'end' at the bottom, so the keys go
        // into the random list.
        const lines = linesIn(kivo.getState()).slice(2, -1)
        const line = lines[draw(lines.length)]
        const keys = IN_LIST[draw(IN_LIST.length)] ?? ''
        const after = line ? await pressAt(kivo, line, keys) : markdown
        expect(levelsByColumns(after), `${keys}\n${markdown}\n${after}`).toEqual(levelsIn(kivo.getState()))
      } finally {
        kivo.destroy()
      }
    }
  },
)

/** In cells and headings, the keys lead elsewhere. A formula cannot be parted, and a text above dashes becomes a header. */
const canBeAddedTo = (record: BlockState): boolean =>
  record.name === 'code-block' || (record.name === 'paragraph' && !/\$|\n\|-/.test(record.text))

const textOf = (record: BlockState): string => ('text' in record ? record.text : '')

/**
 * The part of the line up to the offset: for 'ab\ncd' and 5 it is 'cd'.
 */
const lineOf = ({ record, offset }: Line): string => textOf(record).slice(0, offset).split('\n').at(-1) ?? ''

/** Other programs may know by its indentation what a line belongs to. */
const isSetIn = (line: Line): boolean =>
  (line.record.name === 'code-block' && line.record.meta.type === 'indented') || /^[ \t]/.test(lineOf(line))

function linesIn(records: readonly BlockState[], path: readonly (string | number)[] = []): Line[] {
  return records.flatMap((record, index) => {
    const own = [...path, index]
    // One match for each line with a visible character, reaching over trailing blanks: 'ab
    // \n\ncd' gives the offsets 4 and 8, and nothing for the empty line.
    const ends = [...textOf(record).matchAll(/(?<=\S)[ \t]*(?=\n|$)/g)]
    return [
      ...ends.map((end) => ({ record, path: [...own, 'text'], offset: end.index + end[0].length })),
      ...linesIn(childrenOf(record), [...own, 'children']),
    ]
  })
}

async function pressAt(kivo: Kivo, { path, offset }: Line, keys: string): Promise<string> {
  const point = { path: [...path], offset }
  kivo.setSelection({ kind: 'text', anchor: point, focus: point })
  await userEvent.keyboard(keys)
  return sourceOf(kivo)
}

/** The lines that a text lacks below those before them. Numbers count on. */
function missingLines(lines: readonly string[], text: string): string[] {
  // There is one group, so '$11' means group 1 followed by the digit 1: '  3. x' and '  4. x' both
  // become '  1. x'.
  const counted = (line: string): string => line.replace(/^([ \t>]*)\d+(?=[.)])/, '$11')
  const left = text.split('\n').map(counted)
  return lines.filter((line) => {
    const place = left.indexOf(counted(line))
    // Drops the lines down to the found one, so later ones must follow it. Of 'a' and 'b' in the
    // text 'b\na', 'a' is found and 'b' is reported as missing.
    if (place >= 0) left.splice(0, place + 1)
    return place < 0 && line.trim() !== ''
  })
}

/** A list of one author, who sets levels in by four columns and sets off what follows another block of an item. */
function anyList(draw: Draw): string[] {
  const marker = ['-', '*', '1.'][draw(3)] ?? '-'
  // The wide gap lets the text begin after four columns: three spaces behind '-', two behind '1.'.
  const gap = draw(3) === 0 ? ' '.repeat(4 - marker.length) : ' '
  const indentation = draw(4) === 0 ? '\t' : '    '
  // Counts across all levels, so no two words of the list are alike and the maps of levels, which
  // are keyed by word, lose none.
  let words = 0
  const level = (depth: number, isSetApart: boolean): string[] => {
    // A list within an item can be loose only if the one around it is. Second texts occur just in
    // loose lists.
    const isLoose = isSetApart && draw(3) > 0
    return Array.from({ length: 1 + draw(3) }).flatMap((_, index) => {
      const inside: string[] = []
      if (isLoose && draw(3) === 0) inside.push('', `text${words++}`)
      if (depth < 3 && draw(3) === 0) inside.push(...(isLoose ? [''] : []), ...level(depth + 1, isLoose))
      return [
        ...(isLoose && index > 0 ? [''] : []),
        `${marker}${gap}item${words++}`,
        ...inside.map((line) => line && indentation + line),
      ]
    })
  }
  return level(1, true)
}

/** How many lists each word stands in. */
function levelsIn(records: readonly BlockState[], depth = 0): Record<string, number> {
  // Going into an item adds one, going into a list or a quote adds nothing: 'a' of the fixed list
  // gets 1, 'b' gets 2 and 'end' gets 0. A word that occurs twice keeps its last level.
  return Object.assign(
    {},
    ...records.map((record) => ({
      ...Object.fromEntries([...textOf(record).matchAll(/\w+/g)].map(([word]) => [word, depth])),
      ...levelsIn(childrenOf(record), record.name.endsWith('item') ? depth + 1 : depth),
    })),
  )
}

/**
 * The same for a program that takes the lines down to a blank one for one block, which stands where the first of them does: by
 * four columns for each level. In a text, markers mean nothing.
 */
function levelsByColumns(markdown: string): Record<string, number> {
  const levels: Record<string, number> = {}
  for (const block of markdown.split(/\n(?:[ \t]*\n)+/)) {
    const lines = block.replaceAll('\t', '    ').split('\n')
    // The '$' finds the end of a blank line, where search would otherwise give -1. Columns are
    // rounded down to whole levels: seven spaces count as one.
    const columnsOf = (line: string): number => Math.floor(line.search(/\S|$/) / 4)
    const isItem = (line: string): boolean => /^ *(?:[-*]|\d+\.) /.test(line)
    const [first = ''] = lines
    // A block that begins without a marker keeps this level throughout, so a second text set in by
    // four columns stands on level 1.
    let level = columnsOf(first)
    for (const line of lines) {
      // Below '- a', the line '    - b' gets max(0, 1) + 1 = 2. A line without a marker keeps the
      // level of the one before it.
      if (isItem(first) && isItem(line)) level = Math.max(columnsOf(first), columnsOf(line)) + 1
      // The number of an item is cut off, as it is not part of the texts that levelsIn reads.
      for (const [word] of line.replace(/^ *\d+\./, '').matchAll(/\w+/g)) levels[word] = level
    }
  }
  return levels
}
