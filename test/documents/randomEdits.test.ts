/*
 * Edits Markdown texts at random on the state alone, with no editor open, and checks the source
 * after each step. The texts come from DIALECTS and from files found in the installed packages.
 * For each of them, edit asks nextEdit for an operation that fits the current state, applies it,
 * and lets the edit itself judge the lines that changed. The inverses are gathered on the way and
 * applied in reverse at the end, where each must bring back the source from before its step.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { editOp, insertOp, type JSONOp, removeOp, replaceOp } from 'ot-json1'
import { expect } from 'vitest'
import { KIVO_DEFAULT_OPTIONS } from '../../kivo/src/config/options'
import { type BlockState, childrenOf } from '../../kivo/src/state/blockState'
import { JSONState } from '../../kivo/src/state/jsonState'
import { invertOn } from '../../kivo/src/state/operations'
import { testRandomly } from '../../kivo/src/testing/randomTest'
import { seededNumbers } from '../../kivo/src/testing/seededRandom'
import { codePointLength } from '../../kivo/src/utils/textDiff'
import { changedLines, meaningOf } from './comparison'
import { DIALECTS } from './dialects'

type Path = readonly (string | number)[]

const PACKAGES = join(import.meta.dirname, '../../node_modules')
/** No text holds it. */
const TYPED = 'zqx'
const EDITS = 12
/**
 * Counted in UTF-16 units; texts of this length or more are skipped.
 */
const LONGEST = 60_000

/**
 * Read once as the module loads. A seed picks files by their index in this list, so it finds the
 * same ones only while the packages hold the same files.
 */
const foreignDocuments = readdirSync(PACKAGES, { recursive: true, encoding: 'utf8' })
  .filter((path) => /\.(?:md|markdown|mdx)$/i.test(path))
  .map((path) => join(PACKAGES, path))

/** As it is at first, and with all that can be switched on. */
const SYNTAXES = [
  KIVO_DEFAULT_OPTIONS,
  {
    ...KIVO_DEFAULT_OPTIONS,
    ...{ footnote: true, texMathGfm: true, multilineBlockquote: true, githubAlerts: true, fancyLists: true },
  },
] as const

testRandomly(
  'an edit changes its own lines, undoing it none, and what is written reads as the document',
  [1, 2, 3, 4],
  (seed) => {
    const draw = seededNumbers(seed)
    const names = Array.from({ length: 10 }, () => foreignDocuments[draw(foreignDocuments.length)] ?? '')
    // Line ends become '\n' first, and it is this text that getSource has to give back.
    const foreign = names.map((name) => [name, readFileSync(name, 'utf8').replace(/\r\n?/g, '\n')] as const)
    for (const [name, markdown] of [...Object.entries(DIALECTS), ...foreign])
      if (markdown.length < LONGEST && !markdown.includes(TYPED)) edit(name, markdown, draw)
  },
)

function edit(name: string, markdown: string, draw: (limit: number) => number): void {
  const options = SYNTAXES[draw(SYNTAXES.length)] ?? KIVO_DEFAULT_OPTIONS
  const document = new JSONState({ options }, markdown)
  expect(document.getSource(), name).toBe(markdown)
  const steps: { readonly before: string; readonly inverse: JSONOp }[] = []
  for (let count = 0; count < EDITS; count++) {
    const { what, operation, isAllowed } = nextEdit(document.rawState, draw)
    const before = document.getSource()
    // Has to be taken before the operation is applied, from the state that still holds what gets
    // replaced or removed.
    steps.push({ before, inverse: invertOn(operation, document.rawState) })
    document.apply(operation)
    const after = document.getSource()
    const { removed, added } = changedLines(before, after)
    const told = `${name}, ${what}:\n- ${removed.join('\n- ')}\n+ ${added.join('\n+ ')}`
    expect(isAllowed(removed, added), told).toBe(true)
    // The source and the output of getMarkdown may differ as texts but must come to the same
    // meaning.
    expect(meaningOf(document, after), told).toBe(meaningOf(document, document.getMarkdown()))
  }
  // An inverse fits the state right after its own step, so the last one goes first.
  for (const { before, inverse } of steps.reverse()) {
    document.apply(inverse)
    const after = document.getSource()
    expect(after, `${name}, undone: ${JSON.stringify(changedLines(before, after))}`).toBe(before)
  }
}

interface Edit {
  readonly what: string
  readonly operation: JSONOp
  /** Whether the edit may replace these lines by others. */
  isAllowed(removed: readonly string[], added: readonly string[]): boolean
}

/**
 * Of the kinds, 0 to 4 type into a word, 5 switches a task, 6 adds a paragraph, 7 copies a block
 * and the others remove one. A kind that finds nothing to work on falls through: a 5 without tasks
 * ends as a removal, or as a new paragraph in a very short document.
 */
function nextEdit(records: readonly BlockState[], draw: (limit: number) => number): Edit {
  const isAnything = () => true
  // Front matter stays where it is.
  const first = records[0]?.name === 'frontmatter' ? 1 : 0
  // With front matter and three more blocks, 1 + draw(3) reaches the blocks 1 to 3.
  const index = first + draw(records.length - first)
  const leaves = leavesOf(records)
  const kind = draw(10)
  if (kind < 5 && leaves.length > 0) {
    const [path, text] = leaves[draw(leaves.length)] ?? [[], '']
    const words = [...text.matchAll(/[a-z]{3}/gi)]
    // The text type counts code points, while string indices count UTF-16 units. In '😀 word' the
    // match begins at index 3, the slice up to 4 holds three code points, and the letters go in
    // right behind the 'w'.
    const place = codePointLength(text.slice(0, (words[draw(words.length)]?.index ?? 0) + 1))
    return {
      what: 'a word',
      operation: editOp([...path, 'text'], 'text-unicode', [place, TYPED]),
      // Allows one line at most on either side, and both must be equal once the typed letters are
      // gone.
      isAllowed: ([was, ...others], [is, ...more]) =>
        others.length + more.length === 0 && withoutTyped(is) === withoutTyped(was),
    }
  }
  const tasks = tasksOf(records)
  // The limit stays at 1 without tasks. The lookup then gives undefined, and the empty default
  // leaves both names undefined.
  const [task, isChecked] = tasks[draw(tasks.length || 1)] ?? []
  // An open task has false here, so the value is compared with undefined instead of being tested
  // itself.
  if (kind === 5 && task && isChecked !== undefined)
    return {
      what: 'a task',
      operation: replaceOp([...task, 'meta', 'checked'], isChecked, !isChecked),
      isAllowed: (removed, added) => removed.length === 1 && added.length === 1,
    }
  // Also catches documents with a single block besides front matter, so the removal below never
  // takes the last one.
  if (kind === 6 || records.length < first + 2)
    return {
      what: 'a new paragraph',
      operation: insertOp([index], { name: 'paragraph', text: 'A new text' }),
      // Code that stood below other code is indented again.
      isAllowed: (removed, added) => {
        const texts = added.map((line) => line.trim())
        // Blank lines, bare fences and '<!-- -->' may go, and so may lines that come back with
        // another margin.
        return removed.every(
          (line) => /^(?:`+|~+|<!-- -->)?$/.test(line.trim()) || texts.includes(line.trim()),
        )
      },
    }
  // A deep copy, so the operation shares no object with the state.
  const copy = JSON.parse(JSON.stringify(records[index]))
  // The copy of an edited table is laid out by the engine.
  if (kind === 7 && copy.name !== 'table')
    return { what: 'a copy', operation: insertOp([index + 1], copy), isAllowed: isAnything }
  return { what: 'a removal', operation: removeOp([index], copy), isAllowed: isAnything }
}

/**
 * A longer word may change the padding of a table cell: '| wzqxord |' and '| word    |' both
 * become '| word |'.
 */
const withoutTyped = (line = ''): string => line.replaceAll(TYPED, '').replace(/ +(?=\|)/g, ' ')

function leavesOf(records: readonly BlockState[], path: Path = []): [Path, string][] {
  return records.flatMap((state, index): [Path, string][] => {
    const own = [...path, index]
    if (!('text' in state)) return leavesOf(childrenOf(state), [...own, 'children'])
    // In a tag, a letter more would open HTML that nothing closes.
    return state.name !== 'html-block' && /[a-z]{3}/i.test(state.text) ? [[own, state.text]] : []
  })
}

function tasksOf(records: readonly BlockState[], path: Path = []): [Path, boolean][] {
  return records.flatMap((state, index): [Path, boolean][] => {
    const own = [...path, index]
    // Plain items and other blocks are searched as well, and an outer task comes before those
    // within it.
    const inside = tasksOf(childrenOf(state), [...own, 'children'])
    return state.name === 'task-list-item' ? [[own, state.meta.checked], ...inside] : inside
  })
}
