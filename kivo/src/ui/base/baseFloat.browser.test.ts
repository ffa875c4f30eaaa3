import { expect, test } from 'vitest'
import { page as browserPage } from 'vitest/browser'
import { click } from '../../testing/mouse'
import { ToolPage } from '../testing/toolPage'

const canvas = Object.assign(document.createElement('canvas'), { width: 200, height: 900 })
const TALL = `![](${canvas.toDataURL()})`
const LINES = 'a\n\nb\n\nc\n\nd word|\n\ne\n\nf'

async function openBlockMenu(page: ToolPage): Promise<void> {
  await page.hover('.pk-paragraph', { index: 3, x: 0, dx: 5 })
  await page.click('.pk-front-button')
}

test.each<[tool: string, before: string, open: (page: ToolPage) => Promise<void>]>([
  ['.pk-image-toolbar', `|a\n\n${TALL}`, (page) => page.click('.pk-image-container img')],
  [
    '.pk-image-selector',
    `|a\n\n${TALL}`,
    async (page) => {
      await page.click('.pk-image-container img')
      await page.click('.pk-image-toolbar .edit')
    },
  ],
  ['.pk-front-menu', LINES, openBlockMenu],
  [
    '.copy-as-menu',
    LINES,
    async (page) => {
      page.kivo.domNode.style.marginLeft = '300px'
      await openBlockMenu(page)
      await page.hover('.pk-front-menu .copy-as')
    },
  ],
  [
    '.pk-color-panel',
    LINES,
    async (page) => {
      await page.press('Shift+ArrowLeft')
      await page.hover('.pk-color-caret')
    },
  ],
  ['.pk-quick-insert', LINES.replace('d word', ''), (page) => page.press('"/"')],
])('%s stays inside a small window', async (tool, before, open) => {
  const page = await ToolPage.open(before)
  await browserPage.viewport(480, 360)
  Object.assign(page.kivo.domNode.style, { height: '320px', marginTop: '20px' })
  page.kivo.domNode.scrollTop = before.includes(TALL) ? 400 : 0
  await open(page)
  await expect
    .poll(async () => {
      const { left, top, right, bottom, width } = (await page.find(tool)).getBoundingClientRect()
      return width > 0 && Math.min(left, top, innerWidth - right, innerHeight - bottom) >= 0
    })
    .toBe(true)
})

test.each<[tool: string, before: string, open: (page: ToolPage) => Promise<void>]>([
  ['.pk-front-button', `a|\n\n${TALL}`, (page) => page.hover('.pk-paragraph', { index: 1, y: 0.7 })],
  ['.pk-image-toolbar', `a|\n\n${TALL}`, (page) => page.click('.pk-image-container img', { y: 0.7 })],
  [
    '.pk-preview-tools',
    `a|\n\n<div style="height: 900px">b</div>`,
    (page) => page.hover('.pk-html-block', { y: 0.7 }),
  ],
  [
    '.pk-format-picker',
    `|${'word '.repeat(5000)}`,
    async (page) => {
      page.kivo.selectAll()
      page.kivo.domNode.scrollTop = 400
    },
  ],
])(
  '%s stays clear of what is above the document when its place has left the view',
  async (tool, before, open) => {
    const page = await ToolPage.open(before)
    await expect.poll(() => page.kivo.domNode.scrollHeight).toBeGreaterThan(1000)
    const scrolled = new Promise((resolve) =>
      page.kivo.domNode.addEventListener('scroll', resolve, { once: true }),
    )
    page.kivo.domNode.scrollTop = 400
    // Scrolling hides what the mouse has brought.
    await scrolled
    await open(page)
    const { top } = page.kivo.domNode.getBoundingClientRect()
    await expect
      .poll(async () => (await page.find(tool)).getBoundingClientRect().top)
      .toBeGreaterThanOrEqual(top)
  },
)

const TABLE = '| a | b |\n| - | - |\n| c | d |'

test.each<[button: string, before: string, open: (page: ToolPage) => Promise<void>]>([
  [
    '.pk-table-column-tools .delete',
    `¦x\n\n${TABLE}`,
    (page) => page.hover('.pk-table-cell', { y: 0, dy: -4 }),
  ],
  ['.pk-table-drag-bar', `¦x\n\n${TABLE}`, (page) => page.hover('.pk-table-cell', { index: 2, y: 1, dy: 8 })],
  ['.pk-preview-tools .delete', '|x\n\n$$\na\n$$', (page) => page.hover('.pk-math-block')],
  ['.pk-link-tools .unlink', '|x\n\na [b](#c)\n\nd', (page) => page.hover('.pk-link')],
  ['.pk-color-panel .pk-color-reset', '|x|', (page) => page.hover('.pk-color-caret')],
  ['.pk-front-button', '|x', (page) => page.hover('.pk-paragraph')],
])('a click goes through %s until there was time to see it', async (button, before, open) => {
  const page = await ToolPage.open(before)
  const markdown = page.kivo.getMarkdown()
  await open(page)
  const point = await page.pointAt(button)
  await click(point)
  expect(page.kivo.getMarkdown()).toBe(markdown)
  expect(page.tools).toEqual([])
})
