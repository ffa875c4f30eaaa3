/*
 * Mounts the outline alone, in a host of fixed size, and checks folding, marking, following,
 * resizing and the floating card. The tests play the editor's part: they write headings and the
 * active slug to the store, and listen on the bus for the jumps that clicks ask for. What is drawn
 * is polled, because the component updates later than the store.
 */
import type {} from '@vitest/browser-playwright'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { nextTick } from 'vue'
import { emitter, subscribe } from '../../../bus'
import { createDocumentState, useEditorStore } from '../../../store/editor'
import { useLayoutStore } from '../../../store/layout'
import { beginPage } from '../../../testing/fakeMain'
import { mount } from '../../../testing/mount'
import '../../../assets/styles/index.css'
import Outline from './index.vue'

let editor: ReturnType<typeof useEditorStore>
let host: HTMLElement

beforeEach(async () => {
  beginPage()
  await page.viewport(1100, 500)
  editor = useEditorStore()
  editor.UPDATE_CURRENT_FILE(createDocumentState())
  host = mount(Outline, 'display: flex; width: 1000px; height: 400px')
})

/** Headings as Markdown has them. `rendering` stands for the blocks, which a tab switch makes anew. */
function list(headings: readonly string[], rendering = ''): void {
  editor.UPDATE_TOC(
    headings.map((heading, index) => {
      const content = heading.replace(/^#+ /, '')
      // Two levels are enough here: anything deeper than "#" counts as level 2.
      const lvl = heading.startsWith('##') ? 2 : 1
      // The slug is the rendering followed by the index, so the same heading gets another slug
      // after a new rendering, as "1" becomes "again3" in the first test when two places are
      // gained.
      return { content, contentHtml: content, lvl, slug: `${rendering}${index}`, githubSlug: content }
    }),
  )
}

const find = (selector: string) => host.querySelector<HTMLElement>(selector) ?? expect.fail(`No ${selector}`)
/**
 * Returns a polling assertion that does nothing unless it is awaited with a matcher.
 */
const shown = (selector = '.label') =>
  expect.poll(() => [...host.querySelectorAll(selector)].map(({ textContent }) => textContent))

test('a fold belongs to its heading and tab, and shows where the caret is', async () => {
  const headings = ['# Intro', '## a', '# Intro', '## b']
  list(headings)
  await shown().toHaveLength(4)
  // Only headings with something below them can be folded, so the second arrow is that of the
  // second "Intro".
  await userEvent.click(host.querySelectorAll('[aria-expanded] > .arrow')[1] ?? expect.fail())
  // The key is the text and how many equal headings come before it. Folding must not mark the
  // document as edited.
  expect(editor.currentFile).toMatchObject({ tocCollapsedKeys: ['["Intro",1]'], isSaved: true })
  // Every heading moves down by one and gets a new slug, so a fold kept by slug or index would be
  // lost here.
  list(['# New', ...headings], 'again')
  // This is "## b", which is hidden in the folded "Intro", so the mark has to appear on that
  // heading instead.
  editor.SET_ACTIVE_HEADING('again4')
  await shown().toEqual(['New', 'Intro', 'a', 'Intro'])
  expect(find('.current .label').dataset.tocKey).toBe('["Intro",1]')
  // Another document has no folds of its own, so all five headings are back.
  editor.UPDATE_CURRENT_FILE(createDocumentState())
  await shown().toHaveLength(5)
})

test('with forced colours, the current heading has an edge', async () => {
  list(['# a', '# b'])
  editor.SET_ACTIVE_HEADING('1')
  await shown('.current').toEqual(['b'])
  const forceColors = (value: string) =>
    cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] })
  // The emulation belongs to the page and not to the test, so it has to be taken back for the
  // tests that follow.
  onTestFinished(async () => void (await forceColors('none')))
  await forceColors('active')
  const edges = [...host.querySelectorAll('.toc-entry')].map((entry) => getComputedStyle(entry).outlineStyle)
  expect(edges).toEqual(['none', 'solid'])
})

test('a heading keeps its emphasis and nothing else', async () => {
  list(['# <em class="x" onclick="x()">a</em><a href="b">b</a><img src="c">'])
  await shown().toEqual(['ab'])
  // The emphasis loses its attributes, the link leaves only its text, and the image is gone.
  expect(find('.label').innerHTML).toBe('<em>a</em>b')
})

test('a long outline draws what is seen, and follows the caret unless an entry was clicked', async () => {
  list(Array.from({ length: 5000 }, (_, index) => `# h${index}`))
  editor.SET_ACTIVE_HEADING('4000')
  await shown('.current').toEqual(['h4000'])
  // Far fewer entries than the 5000 headings may be in the page.
  expect(host.querySelectorAll('.label').length).toBeLessThan(100)

  const scrolled = vi.fn()
  onTestFinished(subscribe('scroll-to-header', scrolled))
  await userEvent.click(find('.current'))
  expect(scrolled).toHaveBeenCalledWith('4000')
  editor.SET_ACTIVE_HEADING('10')
  // Gives a wrong scroll three frames to happen. Without them the next check could pass too early.
  for (const _ of [1, 2, 3]) await new Promise(requestAnimationFrame)
  await shown().toContain('h4000')

  const body = host.appendChild(Object.assign(document.createElement('div'), { className: 'document-body' }))
  // Turning the wheel over the document ends the hold that the click put on the outline.
  body.dispatchEvent(new WheelEvent('wheel'))
  editor.SET_ACTIVE_HEADING('11')
  await shown('.current').toEqual(['h11'])
})

test('the width leaves room for the document, and comes back', async () => {
  const layout = useLayoutStore()
  const width = () => expect.poll(() => find('.outline').offsetWidth)
  find('.outline-resizer').focus()
  await userEvent.keyboard('{End}')
  // Rooms of 800 and 500 both leave 320 to the document, as 800 - 480 and 500 - 180. Back at 1000
  // the outline has its 600 again, so the narrow rooms have not overwritten the chosen width.
  for (const [room, wanted] of [
    [800, 480],
    [500, 180],
    // Without room for both, the outline floats.
    [400, 0],
    [1000, 600],
  ]) {
    host.style.width = `${room}px`
    await width().toBe(wanted)
  }
  layout.outlinePosition = 'right'
  find('.outline-resizer').focus()
  // On the right side the outline grows towards the left, so ArrowLeft widens it from the smallest
  // width.
  await userEvent.keyboard('{Home}{ArrowLeft}')
  await width().toBe(190)
})

test('the floating card opens with the focus and closes with Escape; folding all docks it', async () => {
  const layout = useLayoutStore()
  layout.showToc = false
  list(['# a', '# b'])
  await nextTick()
  // Neither heading has anything below it, so there is nothing to fold and the card stays
  // undocked.
  emitter.emit('outline:set-all-expanded', false)
  expect(layout.showToc).toBe(false)

  find('.outline-toggle').focus()
  await expect.poll(() => find('.outline-body').inert).toBe(false)
  await userEvent.keyboard('{Escape}')
  // The card is closed although the focus is still on the button that opened it.
  expect([find('.outline-body').inert, document.activeElement]).toEqual([true, find('.outline-toggle')])

  list(['# a', '## b'])
  // Now "a" has a heading below it, so folding has an effect, and the outline is docked to show
  // it.
  emitter.emit('outline:set-all-expanded', false)
  expect(layout.showToc).toBe(true)
  await shown().toEqual(['a'])
})

test('a click goes through the floating card until there was time to see it, which stays for the pointer', async () => {
  useLayoutStore().showToc = false
  list(['# a', '# b'])
  await nextTick()
  const chosen = vi.fn()
  onTestFinished(subscribe('scroll-to-header', chosen))
  await userEvent.hover(find('.outline-toggle'), { force: true })
  await expect.poll(() => find('.outline-body').inert).toBe(false)
  const { left, top } = find('.label').getBoundingClientRect()
  // Asks the browser what a click would hit just inside the label. While the card lets clicks
  // through, that is something beneath it.
  const isOnCard = () => document.elementFromPoint(left + 2, top + 2)?.closest('.outline-body') !== null
  expect(isOnCard()).toBe(false)
  // The pointer leaves the button for the place of the label, and the card has to stay open under
  // it.
  await userEvent.hover(host, { position: { x: left + 2, y: top + 2 }, force: true })
  await expect.poll(isOnCard).toBe(true)
  await userEvent.click(find('.label'))
  expect(chosen).toHaveBeenCalledWith('0')
})
