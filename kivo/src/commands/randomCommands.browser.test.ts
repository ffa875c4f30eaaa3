/*
 * Drives an editor page through 90 random steps per seed, mixing key presses, paragraph actions
 * and direct commands. After each step the page's tree is checked against the document, and the
 * reading against what is shown unless the state is undecided. At the end everything must be
 * undoable. The names of the steps are gathered on the way, so that a failure tells what led to
 * it.
 */
import { unfoldAllSections } from '../block/folding'
import { Table } from '../block/gfm/table/table'
import type { ParagraphAction } from '../config/actions'
import type { Kivo } from '../kivo'
import { TestPage } from '../testing/press'
import { testRandomly } from '../testing/randomTest'
import { expectReadAsShown, isUndecided } from '../testing/readAsShown'
import { seededRandom } from '../testing/seededRandom'

const START = `intro

# One **two** ##

three

## Four

- five
- six

  | seven | eight |
  | ----- | ----: |
  | nine  | ten   |

Eleven
twelve
---

> # thirteen
>
> - [ ] fourteen¦

| fifteen | sixteen |
| ------- | ------- |
|         | x       |

\`\`\`js
code
\`\`\`

[a]: /b
[c]: /d "e"
f [a]

# last`

/**
 * An entry that stands here twice is drawn twice as often.
 */
const KEYS = [
  ...[
    '"a"',
    '" "',
    '"# "',
    '"## "',
    '"- "',
    '"|"',
    '"---"',
    '"<"',
    '<n に 日>',
    'Enter',
    'Enter',
    'Shift+Enter',
  ],
  ...['Control+Enter', 'Backspace', 'Backspace', 'Backspace', 'Delete', 'Delete', 'Tab', 'Shift+Tab'],
  ...[
    'ArrowUp',
    'ArrowUp',
    'ArrowDown',
    'ArrowDown',
    'ArrowLeft',
    'ArrowRight',
    'Home',
    'End',
    'Control+Home',
  ],
  ...[
    'Shift+ArrowDown',
    'Shift+ArrowUp',
    'Shift+ArrowLeft',
    'Control+z',
    'Control+Shift+z',
    'Control+Shift+[',
  ],
]
const TYPES: readonly ParagraphAction[] = [
  'paragraph',
  'heading 1',
  'heading 3',
  'upgrade heading',
  'degrade heading',
  'blockquote',
  'pre',
  'hr',
  'ul-bullet',
  'ol-order',
  'ul-task',
  'loose-list-item',
  'reset-to-paragraph',
  'front-matter',
  'html',
  'github-alert TIP',
  'mathblock',
]

testRandomly(
  'random keys and commands leave tree, page and document equal, and all can be undone',
  [
    ...Array.from({ length: 8 }, (_, index) => index * 53 + 5),
    226370646,
    810109682,
    552974000,
    25092444,
    31992220,
    219080848,
    693393772,
    569591273,
    231876097,
    679377121,
    498817789,
  ],
  async (seed) => {
    // Every choice draws from this one generator, so a seed replays its run. Adding to the lists
    // or reordering the draws changes what the fixed seeds replay.
    const random = seededRandom(seed)
    const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
    const commands: Record<string, (kivo: Kivo) => unknown> = {
      format: (kivo) => kivo.format(pick(['strong', 'em', 'inline_code', 'link', 'clear'])),
      duplicate: (kivo) => kivo.duplicate(),
      insertParagraph: (kivo) => kivo.insertParagraph(pick(['before', 'after']), 'new', random() < 0.5),
      deleteParagraph: (kivo) => kivo.deleteParagraph(),
      createTable: (kivo) => kivo.createTable({ rows: 2, columns: 2 }),
      insertImage: (kivo) => kivo.insertImage({ src: 'a.png' }),
      table: (kivo) => kivo.transact(() => changeTable(kivo, Math.floor(random() * 5))),
    }
    const page = new TestPage(START, { githubAlerts: true })
    const { kivo } = page
    const done: string[] = []
    try {
      // A skipped key adds nothing to the list, so 90 counts the steps that were really tried.
      while (done.length < 90) {
        const choice = random()
        // Of the draws, about 60% are keys, 25% paragraph actions and 15% commands.
        if (choice < 0.6) {
          const keys = pick(KEYS)
          if (keys.startsWith('<') && !kivo.editor.selection.getTextSelection()?.isSelectionInSameBlock)
            continue
          done.push(keys)
          await page.press(keys)
        } else if (choice < 0.85) {
          const type = pick(TYPES)
          // Noted before it runs, so that a step that throws is itself in the message.
          done.push(type)
          kivo.updateParagraph(type)
        } else {
          const name = pick(Object.keys(commands))
          done.push(name)
          commands[name]?.(kivo)
        }
        page.expectTreeShowsDocument()
        if (!isUndecided(kivo)) expectReadAsShown(kivo)
      }
      // What is folded is no part of the document, and blocks that are built anew are not folded.
      if (kivo.editor.scrollPage) unfoldAllSections(kivo.editor.scrollPage)
      page.expectAllCanBeUndone()
    } catch (error) {
      // Twelve steps keep the message short; the cause keeps the original error.
      throw new Error(`After ${done.slice(-12).join(' ')}: ${error}`, { cause: error })
    } finally {
      page.close()
    }
  },
)

function changeTable(kivo: Kivo, offset: number): void {
  const table = kivo.editor.activeContentBlock?.closestBlock('table')
  if (!(table instanceof Table)) return
  const changes = [
    () => table.insertRow(offset),
    () => table.insertColumn(offset),
    () => table.removeRow(0),
    () => table.removeColumn(1),
  ]
  // Offsets 0 to 3 pick a change; 4 is past the end and aligns the first column instead. The
  // offset is also the place of insertion, so rows go in at 0 and columns at 1.
  const change = changes[offset]
  if (change) change()?.setCursor(0, 0)
  else table.alignColumn(0, 'right')
}
