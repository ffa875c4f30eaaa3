/*
 * Checks a page that reads from the right in a real browser: where code, formulas, boxes and bars
 * stand, where a menu opens, how table columns and rows move, and which way the arrow keys lead.
 * `openFromRight` opens the document first and turns it afterwards; only the last test keeps the
 * default direction. Positions come from `placeOf`, which measures rendered text, while table
 * edits are read back from the Markdown, where the order of columns does not depend on the
 * direction.
 */
import { expect, test } from 'vitest'
import { showExport } from './testing/showExport'
import { ToolPage } from './ui/testing/toolPage'

async function openFromRight(markdown: string): Promise<ToolPage> {
  const page = await ToolPage.open(markdown)
  page.kivo.domNode.dir = 'rtl'
  return page
}

/** Where a text is seen. */
function placeOf(root: Element, text: string): DOMRect {
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const { currentNode: node } = texts
    const start = node.textContent?.indexOf(text) ?? -1
    // The text has to lie within one text node: one that runs over two is not found.
    if (start < 0) continue
    const range = node.ownerDocument?.createRange() ?? document.createRange()
    range.setStart(node, start)
    range.setEnd(node, start + text.length)
    const place = range.getBoundingClientRect()
    // A copy without width, such as one that is not displayed, is passed over for the next node.
    if (place.width > 0) return place
  }
  return expect.unreachable(`"${text}" is not shown`)
}

const DOCUMENT = 'שלום `a-b;` וגם $5-3=2$\n\n```\nf(x);\n```\n\n- [ ] משימה\n\n> ציטוט'

test.each([
  ['editor', async () => (await openFromRight(`${DOCUMENT}\n\n¦`)).kivo.domNode],
  ['export', () => showExport(DOCUMENT, 500, 'rtl')],
])(
  'in the %s code and formulas read from the left, and boxes and bars stand at the right',
  async (_, open) => {
    const root = await open()
    const shown = (text: string) => placeOf(root, text)
    await expect.poll(() => root.querySelector('.katex')).not.toBeNull()
    // KaTeX can write a formula as MathML too, so the digits are sought in its visible part.
    const formula = root.querySelector('.katex-html') ?? root
    expect(placeOf(formula, '5').left).toBeLessThan(placeOf(formula, '2').left)
    expect(shown('a').left).toBeLessThan(shown(';').left)
    expect(shown('f').left).toBeLessThan(shown(');').left)
    const box = root.querySelector('input')?.getBoundingClientRect()
    // The box is to the right of its text: with its left edge at 310 and the text ending at 300,
    // the gap is 10.
    const gap = (box?.left ?? 0) - shown('משימה').right
    expect(gap).toBeGreaterThanOrEqual(0)
    expect(gap).toBeLessThan(20)
    const quote = root.querySelector('blockquote')?.getBoundingClientRect()
    expect((quote?.right ?? 0) - shown('ציטוט').right).toBeGreaterThan(10)
  },
)

test('the menu behind "/" opens at the caret', async () => {
  const page = await openFromRight('|')
  await page.press('"/"')
  const menu = await page.find('.pk-quick-insert')
  await expect
    .poll(() => Math.abs(menu.getBoundingClientRect().right - placeOf(page.kivo.domNode, '/').right))
    .toBeLessThan(5)
})

const TABLE = '| a | b | c |\n| - | - | - |\n| d | e | f¦ |'

test('a column is inserted on the side that its button names', async () => {
  const page = await openFromRight(TABLE)
  await page.hover('.pk-table-cell', { y: 0, dy: -4 })
  await page.click('.pk-table-column-tools .insert.left')
  // Columns run from the right, so left of `a` is behind it in the Markdown.
  expect(page.shown.split('\n')[0]?.replaceAll(' ', '')).toBe('|a|¦|b|c|')
})

test('a column and a row land where they are dropped', async () => {
  const page = await openFromRight(TABLE)
  await page.hover('.pk-table-cell', { index: 3, y: 1, dy: 8 })
  await page.drag('.pk-table-drag-bar', await page.pointAt('.pk-table-cell', { index: 4 }), '.pk-drag-cell')
  await expect.poll(() => page.shown.split('\n')[0]?.replaceAll(' ', '')).toBe('|b|a|c|')
  await page.hover('.pk-table-cell', { index: 5, x: 0, dx: -8 })
  await page.drag('.pk-table-drag-bar', await page.pointAt('.pk-table-cell', { index: 2 }), '.pk-drag-cell')
  // This is the first row below the delimiter: the old header, pushed down by the row dropped
  // there.
  await expect.poll(() => page.shown.split('\n')[2]?.replaceAll(' ', '')).toBe('|b|a|c|')
})

test.each(['ArrowLeft', 'ArrowRight', 'Control+ArrowLeft', 'Shift+ArrowLeft', 'Shift+ArrowRight'])(
  '%s leads through code to the end of the document, and never back',
  async (key) => {
    const markdown = 'אב גד\n\n```js\nab\ncd\n```\n\nהו\n\n- ז\n- ח'
    // Left leads forward here and so starts before the text; right starts behind it.
    const page = await openFromRight(key.endsWith('Left') ? `¦${markdown}` : `${markdown}¦`)
    const texts = new Set<unknown>()
    const places: string[] = []
    for (;;) {
      const { focus } = page.kivo.editor.selection.getTextSelection() ?? expect.fail()
      const place = `${focus.path.join('.')} ${focus.offset}`
      // A key that moves nothing more ends the loop, while a place seen earlier fails the test
      // instead of going round for ever.
      if (place === places.at(-1)) break
      expect(places).not.toContain(place)
      places.push(place)
      texts.add(focus.block)
      await page.press(key)
    }
    // A caret stuck in the code would end the loop as well, so the number of texts visited is
    // checked.
    expect(texts.size).toBeGreaterThanOrEqual(6)
  },
)

test.each(['[ב](http://a.b)', '[ב][b]', '<u>ב</u>'])(
  'the words around %s follow each other from the right, also in a document that reads from the left',
  async (word) => {
    const { kivo } = await ToolPage.open(`א ${word} ג\n\n[b]: c\n\n¦`)
    const [first, second, third] = ['א', 'ב', 'ג'].map((letter) => placeOf(kivo.domNode, letter).left)
    expect([third, second, first]).toEqual([first, second, third].toSorted((a = 0, b = 0) => a - b))
  },
)
