/*
 * Opens documents with git's conflict marks and solves the conflicts as one would in a text
 * editor, by selecting whole lines with the keyboard and deleting them. The source that is left
 * has to consist of the lines that were not deleted, and the blocks have to be those that a fresh
 * reading of that source gives. `stepsOf` tells which lines go for a solution, `removeLines` takes
 * them out, and `leaveConflict` moves the caret away before the final comparison. The first tests
 * go through fixed cases, the last through random ones.
 */
import '../assets/style.css'
import { describe, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../kivo'
import { MarkdownToState } from '../state/markdownToState'
import { openEditor, sourceOf, treeState } from '../testing/editor'
import { textsOf } from '../testing/mouse'
import { testRandomly } from '../testing/randomTest'
import { seededNumbers } from '../testing/seededRandom'

type Solution = 'ours' | 'theirs' | 'both'

const MARKS = ['<<<<<<< HEAD', '=======', '>>>>>>> next'] as const

/** Removes lines from the first that begins with `mark` on, by the keys that do so in any text editor. */
async function removeLines(kivo: Kivo, mark: string, count = 1): Promise<void> {
  // The line break put in front lets a mark on the first line be found like any other.
  const block = textsOf(kivo).find(({ text }) => `\n${text}`.includes(`\n${mark}`))
  if (!block) throw new Error(`No line begins with ${mark}`)
  // The added line break makes up for the one that is searched for: in "a\n=======" the result is
  // 2, just where the mark begins.
  const start = `\n${block.text}`.indexOf(`\n${mark}`)
  block.setCursor(start, start, true)
  // From the start of the line, each arrow takes one more line together with its break, so that no
  // empty line stays behind.
  await userEvent.keyboard(`{Home}{Shift>}${'{ArrowDown}'.repeat(count)}{/Shift}{Delete}`)
}

/** The end of the document stands apart from it. */
function leaveConflict(kivo: Kivo): void {
  textsOf(kivo).at(-1)?.setCursor(0, 0, true)
  kivo.editor.selection.flush()
}

/** What is removed to solve a conflict, from the top to the bottom: the first line, and how many. */
function stepsOf(solution: Solution, ours: string, theirs: string): readonly [mark: string, count: number][] {
  const [first, middle, last] = MARKS
  // An empty version counts as one row, as it also takes up a line between the marks.
  const rows = (text: string): number => text.split('\n').length
  if (solution === 'both') return MARKS.map((mark) => [mark, 1])
  // The 2 stands for the marks around the version that goes. With a single line in `theirs`, three
  // lines are removed from the middle mark on.
  return solution === 'ours'
    ? [
        [first, 1],
        [middle, rows(theirs) + 2],
      ]
    : [
        [first, rows(ours) + 2],
        [last, 1],
      ]
}

const joined = (above: string, versions: readonly string[], below: string): string =>
  [above, ...versions, below].join('\n')

// Each row holds a name, the text above, both versions and the text below. Several cut through a
// block, so that the marks stand inside a list item, a table or a fence.
describe.each([
  ['items', '1. Stop.\n2. Copy.', '3. Install.', '3. Install, then wait.', '4. Start.\n\nend\n'],
  ['items of a loose list', '1. Stop.\n\n2. Copy.\n', '3. Install.', '3. Wait.', '\n4. Start.\n\nend\n'],
  ['rows of a table', '|a|b|\n|:--|--|\n| 1 | 2 |', '| 3 |  4 |', '| 3 | 5 |', '| 6 | 7 |\n\nend\n'],
  ['lines of an item', '* a\n* long', '  and one', '  and two', '  and more\n* b\n\n\nend\n'],
  ['lines in an item', '- a\n\n  long', '  and one', '  and two', '  more\n\n  b\n- c\n\nend\n'],
  ['code', '# a\n', '```js\na\n\n# b\n```', '```js\n\nc\n```', '\nend\n'],
  ['code of a step', '1. a\n\n   ```sh', '   b', '   c', '   ```\n\n2. d\n\nend\n'],
  ['the languages of code', 'a\n', '```js', '```ts', 'a\n\n# b\n```\n\nend\n'],
  ['lines of code', '```js\na\n', 'b', 'c', '\n# d\n```\n'],
  ['sections', 'a\n', '# b\n\n- c\n- d\n\ne', '# f\n\n1. g\n\nh\n', 'i\n\n# j'],
])('a merge conflict between %s', (_, above, ours, theirs, below) => {
  test.each<[Solution, string[]]>([
    ['ours', [ours]],
    ['theirs', [theirs]],
    ['both', [ours, theirs]],
  ])('leaves nothing else when it is solved as %s', async (solution, kept) => {
    const kivo = openEditor(joined(above, [MARKS[0], ours, MARKS[1], theirs, MARKS[2]], below))
    const start = kivo.getState()
    const solved = joined(above, kept, below)
    for (const [mark, count] of stepsOf(solution, ours, theirs)) await removeLines(kivo, mark, count)
    // Compared with the caret still in place and again after it has left, as neither may add or
    // lose a character.
    expect(sourceOf(kivo)).toBe(solved)
    leaveConflict(kivo)
    expect(sourceOf(kivo)).toBe(solved)
    expect(kivo.getState()).toEqual(new MarkdownToState(kivo.options).generate(solved))
    expect(treeState(kivo)).toEqual(kivo.getState())
    while (kivo.editor.history.canUndo()) kivo.undo()
    expect(kivo.getState()).toEqual(start)
    kivo.destroy()
  })
})

const PARTS = [
  'a',
  'b\nc',
  '# d',
  '- e\n- f',
  '- g\n  1. h',
  '> i',
  '```js\nj\n\nk\n```',
  '- ~~~\n  j\n  ~~~\n- k',
  '| l |m|\n| --- | --- |\n| n | o |',
  '| p | q |',
  '2. r\n3. s',
  '  t\n  u',
  '\n  v',
  'w\n',
  '',
]

testRandomly(
  'a file with merge conflicts has the lines that are left, also when it is opened again meanwhile',
  [1, 2, 3, 4, 662422915],
  async (seed) => {
    const draw = seededNumbers(seed)
    const part = (): string => PARTS[draw(PARTS.length)] ?? ''
    for (let count = 0; count < 8; count++) {
      let markdown = `${part()}\n${part()}\n\nend\n`
      const conflicts = Array.from({ length: 1 + draw(2) }, () => ({ ours: part(), theirs: part() }))
      // Each conflict is put above the ones before it, so the last one drawn stands at the top.
      for (const { ours, theirs } of conflicts)
        markdown = joined(part(), [MARKS[0], ours, MARKS[1], theirs, MARKS[2]], markdown)
      const done = [markdown]
      let kivo = openEditor(markdown)
      let start = kivo.getState()
      let lines = markdown.split('\n')
      try {
        // Reversed, the conflicts go from the top down. This has to be so, because `removeLines`
        // and `indexOf` both find the first mark, which must belong to the conflict being solved.
        for (const { ours, theirs } of conflicts.reverse()) {
          const solution = (['ours', 'theirs', 'both'] as const)[draw(3)] ?? 'both'
          for (const [mark, rows] of stepsOf(solution, ours, theirs)) {
            done.push(`without ${rows} from ${mark}`)
            await removeLines(kivo, mark, rows)
            // The same removal on plain lines, as the measure for the editor.
            lines = lines.toSpliced(lines.indexOf(mark), rows)
            expect(withoutGaps(sourceOf(kivo))).toBe(withoutGaps(lines.join('\n')))
            expect(treeState(kivo)).toEqual(kivo.getState())
            // After about one step in three the source is opened again, often with a conflict half
            // solved.
            if (draw(3) > 0) continue
            done.push('opened again')
            const source = sourceOf(kivo)
            kivo.destroy()
            kivo = openEditor(source)
            // The new editor has a history of its own, so undoing everything leads back to this
            // state and not to the first.
            start = kivo.getState()
          }
        }
        leaveConflict(kivo)
        expect(withoutGaps(sourceOf(kivo))).toBe(withoutGaps(lines.join('\n')))
        // Read from the editor's own source and not from `lines`, which may differ from it in
        // blank lines.
        expect(kivo.getState()).toEqual(new MarkdownToState(kivo.options).generate(sourceOf(kivo)))
        while (kivo.editor.history.canUndo()) kivo.undo()
        expect(kivo.getState()).toEqual(start)
      } catch (error) {
        throw new Error(`After ${done.join('\n')}: ${error}`, { cause: error })
      } finally {
        kivo.destroy()
      }
    }
  },
)

/** Of several blank lines at an end of what is being solved, one is left. */
const withoutGaps = (text: string): string => text.replace(/\n{3,}/g, '\n\n').trim()
