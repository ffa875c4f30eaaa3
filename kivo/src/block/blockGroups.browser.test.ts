/*
 * Runs an editor in a real browser and compares the `.pk-group` elements on the page with the
 * block tree while blocks come and go, the caret jumps and the window scrolls. Each test must
 * assign the shared `kivo`, because the hook after it destroys that editor. Drawing and layout
 * follow some frames later, so several checks poll or wait for frames.
 */
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../kivo'
import type { BlockState } from '../state/blockState'
import { openEditor, textWithCaret, treeState } from '../testing/editor'
import { seededRandom } from '../testing/seededRandom'
import { createBlock } from './base/blockTypes'

let kivo: Kivo
afterEach(() => kivo.destroy())

/**
 * The blank line between them makes each a block of its own, so `block 150` is the child at offset
 * 150.
 */
const paragraphs = (count: number) =>
  Array.from({ length: count }, (_, index) => `block ${index}`).join('\n\n')
const paragraph = (text: string): BlockState => ({ name: 'paragraph', text })
const groups = () => [...kivo.domNode.querySelectorAll('.pk-group')]

test('groups split and merge as blocks come and go, and the caret stays in its text', async () => {
  kivo = openEditor(paragraphs(300))
  const page = kivo.editor.scrollPage
  if (!page) throw new Error('The editor has no tree')
  const caretBlock = page.find(150)
  caretBlock?.content?.setCursor(3, 3, true)
  const random = seededRandom(5)
  for (const grows of [true, false]) {
    for (let round = 0; round < 290; round++) {
      // Gives the caret block's offset plus -1, 0 or 1, so all changes crowd around the caret and
      // its group must split and shrink repeatedly.
      const near = page.offset(caretBlock ?? page) + Math.floor(random() * 3) - 1
      const block = page.find(near)
      if (grows) page.insertBefore(createBlock(kivo, paragraph(`new ${round}`)), block)
      else if (block !== caretBlock) block?.remove()
    }
    kivo.flush()
    expect(groups().every((group) => group.childElementCount > 0 && group.childElementCount <= 101)).toBe(
      true,
    )
    expect(groups().flatMap((group) => [...group.children])).toEqual(page.map((block) => block.domNode))
    expect(treeState(kivo)).toEqual(kivo.getState())
    await userEvent.keyboard('x')
    // Each pass types one x at offset 3: `blox|ck 150` after the insertions, `bloxx|ck 150` after
    // the removals.
    expect(textWithCaret(kivo)).toMatch(/^blox+\|ck 150$/)
  }
})

test('the keys for the ends of the document reach blocks that the browser has not laid out', async () => {
  kivo = openEditor(paragraphs(1000))
  await userEvent.keyboard('{Control>}{End}{/Control}x')
  expect(textWithCaret(kivo)).toBe('block 999x|')
  const caret = document.getSelection()?.getRangeAt(0).getBoundingClientRect()
  expect(caret?.top).toBeLessThan(window.innerHeight)
  await userEvent.keyboard('{Control>}{Shift>}{Home}{/Shift}{/Control}')
  const state = kivo.getSelectionState()
  expect(state).toMatchObject({ anchor: { path: [999, 'text'] }, focus: { path: [0, 'text'], offset: 0 } })
})

test('where the caret was put while a long document was still being read, the text is drawn', async () => {
  kivo = openEditor(Array.from({ length: 20_000 }, (_, index) => `block ${index} **b**`).join('\n\n'))
  await new Promise(requestAnimationFrame)
  const caret = { path: [9000, 'text'], offset: 3 }
  kivo.setSelection({ kind: 'text', anchor: caret, focus: caret })
  // A neighbour is watched, not the caret's own block, and `strong` appears only once the inline
  // view is drawn, since far blocks show plain text.
  const neighbour = kivo.editor.scrollPage?.find(9005)?.domNode
  await expect.poll(() => neighbour?.querySelector('strong')).toBeTruthy()
})

test('wherever the window has been, the browser can skip the far groups in bundles again', async () => {
  kivo = openEditor(paragraphs(5000))
  kivo.editor.finishOpening()
  const bundles = [...kivo.domNode.querySelectorAll('.pk-bundle')]
  // A group inside is asked, because `checkVisibility` reports skipping by an ancestor, not by the
  // element's own `content-visibility`.
  const isSkipped = (bundle: Element) =>
    !bundle.firstElementChild?.checkVisibility({ contentVisibilityAuto: true })
  // Waiting for each bundle to open proves that the window was there; the last one stays near it,
  // so the final check leaves it out.
  for (const bundle of bundles) {
    bundle.children[10]?.scrollIntoView()
    await expect.poll(() => isSkipped(bundle)).toBe(false)
  }
  // The first has the caret.
  await expect.poll(() => bundles.slice(1, -1).every(isSkipped)).toBe(true)
})

test('many blocks that come or go far from the window stand in order, and the page is as high as they are', async () => {
  kivo = openEditor(paragraphs(3000))
  const page = kivo.editor.scrollPage
  if (!page) throw new Error('The editor has no tree')
  const expectPageFits = async () => {
    kivo.flush()
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    const { height } = page.domNode.getBoundingClientRect()
    expect(groups().flatMap((group) => [...group.children])).toEqual(page.map((block) => block.domNode))
    const sum = groups().reduce((sum, group) => sum + group.getBoundingClientRect().height, 0)
    // Passes when the ratio is within 0.005 of 1: 1.004 fits, 1.006 does not.
    expect(height / sum).toBeCloseTo(1, 2)
  }
  await expectPageFits()
  // One transaction lets a single undo bring back all 900 blocks. `slice` copies the live child
  // list, so the removals do not disturb the loop.
  kivo.transact(() => {
    for (const block of page.children.slice(1500, 2400)) block.remove()
  })
  await expectPageFits()
  kivo.undo()
  expect(page.length()).toBe(3000)
  await expectPageFits()
})
