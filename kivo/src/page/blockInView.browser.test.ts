/*
 * Compares blockInView, which remembers its last answer for each document, with a plain search
 * through the paragraphs, while typing, undo and scrolling move the blocks.
 */
import '../assets/style.css'
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { frames, textWith } from '../testing/mouse'
import { TestPage } from '../testing/press'
import { blockInView } from './blockInView'

let page: TestPage
afterEach(() => page.close())

test('the first block in view is found again after others were written above and below it', async () => {
  page = new TestPage(`${'above\n\n'.repeat(40)}cut|\n\nfirst\n\n${'below\n\n'.repeat(40)}`)
  const { domNode: view, editor } = page.kivo
  Object.assign(view.style, { height: '300px', minHeight: '0', overflow: 'auto' })
  await frames()
  textWith(page.kivo, 'cut').domNode.scrollIntoView()
  // Five pixels further, "cut" begins above the view, so "first" is the first block to begin in
  // it.
  view.scrollTop += 5
  await frames()
  const found = () => {
    const box = view.getBoundingClientRect()
    const blocks = [...view.querySelectorAll('.pk-paragraph')]
    const first = blocks.find((block) => block.getBoundingClientRect().top >= box.top)
    const block = editor.scrollPage && blockInView(editor.scrollPage.domNode, box)
    expect(block?.domNode).toBe(first)
    return first?.textContent
  }
  expect(found()).toBe('first')
  // The new paragraph comes between "cut" and "first", so the remembered block must not be
  // returned again.
  await userEvent.keyboard('{Enter}new')
  expect(found()).not.toBe('first')
  for (const keys of ['x', '{ArrowDown}{Enter}', '{Control>}z{/Control}']) {
    await userEvent.keyboard(keys)
    found()
  }
  // Scrolling changes the document's top relative to the view, which rules out the remembered
  // block.
  view.scrollTop += 200
  expect(found()).toBe('below')
})
