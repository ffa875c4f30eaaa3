/*
 * Runs followLinks on a real editor in a browser and checks where a clicked link leads. Each test
 * first calls open, which fills the store and sets the editor and the stop function that the
 * cleanup relies on, and then clicks the link with Control held. What follows is measured in a
 * view 400 pixels high or read from the messages sent to the main process.
 */
import 'kivo/style.css'
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { createDocumentState, useEditorStore } from '../../store/editor'
import { beginPage, main } from '../../testing/fakeMain'
import { followLinks } from './followLinks'
import { RenderedEditor } from './renderedEditor'

/**
 * Each line ends in a newline and is joined by another, so this makes 400 paragraphs. Their
 * lengths run from 0 to 69 repeated words, so their heights differ.
 */
const LINES = Array.from({ length: 400 }, (_, line) => `line ${line} ${'long '.repeat(line % 70)}\n`).join(
  '\n',
)

let editor: RenderedEditor
let stop: () => void

function open(link: string): void {
  beginPage()
  // The quoted heading comes first, so the equal one below it has the slug ending in -1 and is the
  // second h2.
  const markdown = `[link](${link})\n\n> ## Très loin\n\n${LINES}\n## Très loin\n\n${LINES}\n<a name="end"></a>end`
  useEditorStore().UPDATE_CURRENT_FILE(createDocumentState({ markdown, pathname: '/notes/a.md' }, 'a'))
  const host = document.body.appendChild(document.createElement('div'))
  host.style.cssText = 'position: fixed; inset: 0 0 auto; height: 400px; min-height: 0; overflow: auto'
  editor = new RenderedEditor(host, {})
  stop = followLinks(editor)
}
afterEach(() => {
  stop()
  editor.destroy()
})

const follow = async () => {
  const link = editor.container.querySelector('.pk-link')
  if (link) await userEvent.click(link, { modifiers: ['Control'] })
}

test('a link to a heading goes there, however far it is', async () => {
  open('#tr%C3%A8s-loin-1')
  await follow()
  const heading = editor.container.querySelectorAll('h2')[1]
  // A precision of -1 accepts a difference of less than 5 pixels.
  await vi.waitFor(() => expect(heading?.getBoundingClientRect().top).toBeCloseTo(24, -1), 60_000)
  expect(main.sent.filter(([name]) => name === 'lv::format-link-click')).toEqual([])
})

test('a link to a name in HTML goes there, also when that was never shown', async () => {
  open('#end')
  await follow()
  const end = () => editor.container.querySelector('.pk-container > :last-child')?.getBoundingClientRect()
  await expect.poll(() => end()?.bottom).toBeLessThan(400)
})

test('every other link is opened by the main process', async () => {
  open('b.md#part')
  await follow()
  expect(main.sent).toContainEqual([
    'lv::format-link-click',
    { data: { href: 'b.md#part', text: 'link' }, dirname: '/notes' },
  ])
})
