/*
 * Makes random edits in documents of a hundred and more blocks, and checks after each that tree,
 * page and document agree and that the shown blocks keep their order. The edits sit in a table of
 * named actions, which share the page, the log of what was done and the last text cut. Scrolling
 * is one of them, so that edits also meet other parts of the page. At the end all must be
 * undoable.
 */
import { expect } from 'vitest'
import type { BlockNode } from '../engine'
import { getBlock } from '../page/getBlock'
import { createTextSelectionState } from '../selection/state'
import { textsOf } from '../testing/mouse'
import { offer } from '../testing/paste'
import { TestPage } from '../testing/press'
import { testRandomly } from '../testing/randomTest'
import { expectReadAsShown, isUndecided } from '../testing/readAsShown'
import { seededRandom } from '../testing/seededRandom'
import type { Parent } from './base/parent'
import { OrderList } from './commonMark/orderList'
import { Table } from './gfm/table/table'
import { TaskListItem } from './gfm/taskListItem'

const lines = (count: number, line: (index: number) => string): string =>
  Array.from({ length: count }, (_, index) => line(index)).join('\n')

/**
 * Long runs of one kind: bullet items, tasks nested in a numbered list, table rows, quoted
 * paragraphs, and loose tasks.
 */
const STARTS = [
  lines(260, (index) => `- **item** ${index}${index === 130 ? '¦' : ''}`),
  `3. one¦\n${lines(230, (index) => `   - [ ] nested ${index}`)}\n4. two\n${lines(220, (index) => `${index + 5}. more ${index}`)}`,
  `| a | b¦ |\n| --- | --: |\n${lines(130, (index) => `| c${index} | *d* |`)}`,
  `${lines(210, (index) => `> quoted ${index}\n>`)}\n> end¦`,
  `- [ ] task¦\n\n${lines(215, (index) => `- [ ] loose ${index}\n`)}\nafter`,
]

const KEYS = [
  ...['"a"', '"- "', 'Enter', 'Enter', 'Enter Enter', 'Backspace', 'Backspace', 'Delete', 'Tab', 'Tab'],
  ...['Shift+Tab', 'Shift+Tab', 'ArrowUp', 'ArrowDown', 'Home Backspace', 'End Delete', 'Shift+ArrowDown'],
  ...['Control+Home', 'Control+End', 'Control+Shift+[', 'Control+Enter'],
]
const TYPES = [
  ...(['paragraph', 'blockquote', 'ul-bullet', 'ol-order', 'ul-task'] as const),
  ...(['loose-list-item', 'reset-to-paragraph', 'heading 2', 'pre'] as const),
]
const SNIPPETS = [
  'word',
  'two\nlines',
  '- x\n  - y\n- z',
  '1. x\n2. y',
  '- [x] task',
  lines(90, (index) => `- p ${index}`),
]

testRandomly(
  'long lists, tables and quotes stay equal in tree, page and document, and all can be undone',
  [3, 10, 24, 38, 66],
  async (seed) => {
    const random = seededRandom(seed)
    const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)] as T
    const page = new TestPage(pick(STARTS), { autoCheck: random() < 0.5 })
    const { kivo } = page
    const { selection, clipboard } = kivo.editor
    // Keys and commands log their detail besides the name of the action, so they count twice
    // towards the 60 entries that end the run.
    const done: string[] = []
    let copied = 'copied'
    const edits: Record<string, () => unknown> = {
      keys: async () => {
        const keys = pick(KEYS)
        done.push(keys)
        await page.press(keys)
      },
      command: () => {
        const type = pick(TYPES)
        done.push(type)
        kivo.updateParagraph(type)
      },
      select: () => {
        const texts = textsOf(kivo)
        // Both ends are drawn from the same stretch of 1, 4 or 150 texts from here on, so
        // selections range from one block to a large part of the document. The focus may come
        // before the anchor.
        const near = Math.floor(random() * texts.length)
        const [anchor, focus] = [0, 1].map(() => {
          const block = pick(texts.slice(near, near + pick([1, 4, 150])))
          // Start and end of a text are favoured over a random place, as edits there can join
          // blocks.
          return { block, offset: pick([0, Math.floor(random() * block.text.length), block.text.length]) }
        })
        if (anchor && focus)
          selection.setSelection(createTextSelectionState(anchor, random() < 0.5 ? focus : anchor))
      },
      cut: () => {
        // Has to be read before the cut takes the selection away. An empty result keeps the
        // earlier text for pasting.
        copied = clipboard.getClipboardData().text || copied
        clipboard.cutHandler()
      },
      paste: () => void offer({ text: random() < 0.5 ? copied : pick(SNIPPETS) }),
      undo: () => kivo.undo(),
      redo: () => kivo.redo(),
      scroll: async () => {
        scrollTo(0, random() * document.documentElement.scrollHeight)
        // A timeout set in a frame callback runs after that callback, which gives the page time to
        // react to the scrolling.
        await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
      },
      table: () => {
        const table = kivo.editor.activeContentBlock?.closestBlock('table')
        if (!(table instanceof Table)) return
        const row = Math.floor(random() * table.rowCount)
        // The change and the caret placed after it form one transaction. A change that returns
        // nothing sets no caret.
        kivo.transact(() =>
          pick([
            () => table.insertRow(row),
            () => table.removeRow(row),
            () => table.insertColumn(1),
            () => table.removeColumn(0),
          ])()?.setCursor(0, 0),
        )
      },
      check: () => {
        const task = kivo.editor.activeContentBlock?.closestBlock('task-list-item')
        if (task instanceof TaskListItem) task.domNode.querySelector('input')?.click()
      },
    }
    try {
      while (done.length < 60) {
        // Keys get 0.3 of the rounds outright and a tenth of the rest, about 0.37 in all.
        const choice = random() < 0.3 ? 'keys' : pick(Object.keys(edits))
        done.push(choice)
        await edits[choice]?.()
        page.expectTreeShowsDocument()
        if (!isUndecided(kivo)) expectReadAsShown(kivo)
        // Item numbers may be written a moment after the edit, so pending promise callbacks run
        // before the order is checked.
        await Promise.resolve()
        if (kivo.editor.scrollPage) expectOrder(kivo.editor.scrollPage)
      }
      page.expectAllCanBeUndone()
    } catch (error) {
      throw new Error(`After ${done.slice(-12).join(' ')}: ${error}`, { cause: error })
    } finally {
      page.close()
    }
  },
)

/** What stands on the page stands there in the order of the tree, and with its number. */
function expectOrder(root: Parent): void {
  // Elements that belong to no block are dropped here.
  const shown = [...root.domNode.querySelectorAll('li, tr, p, blockquote')].flatMap(
    (element) => getBlock(element) ?? [],
  )
  const onPage = new Set<BlockNode>(shown)
  // Blocks without an element among those found are left out, as a long document need not show
  // them all.
  const inTree = [...root.descendants()].filter((node) => onPage.has(node))
  // A block shown twice, or shown though it has left the tree, makes the page's list the longer
  // one.
  expect(inTree.length).toBe(shown.length)
  expect(inTree.every((node, index) => node === shown[index])).toBe(true)
  // Only numbers that are written out are compared: the item at offset 2 of a list starting at 3
  // must carry 5.
  for (const node of inTree)
    if (node.parent instanceof OrderList && node.domNode.hasAttribute('value'))
      expect(Number(node.domNode.getAttribute('value'))).toBe(
        node.parent.meta.start + node.parent.offset(node),
      )
}
