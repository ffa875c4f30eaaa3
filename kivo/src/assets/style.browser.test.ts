/*
 * Opens editors from short Markdown texts and checks through computed styles and measured
 * rectangles what the style sheet makes of them. The tests destroy their own editors, and what
 * they change outside them, such as emulated media or an added button, is undone as well, because
 * the page is shared.
 */
import { expect, test } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import './style.css'
import { openEditor } from '../testing/editor'

const forceColors = (value: string) =>
  cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] })

/** What a reader can tell elements apart by. */
function lookOf(element: Element, pseudo?: string): string {
  const { color, backgroundColor, outline, textDecorationLine } = getComputedStyle(element, pseudo)
  return [color, backgroundColor, outline, textDecorationLine].join()
}

test('with forced colours, everything that is marked can still be told from plain text', async () => {
  const kivo = openEditor(
    'plain\n\nword [link](https://a.example) <mark>marked</mark> word\n\n> quote\n\n```\ncode\n```',
  )
  kivo.search('word')
  await forceColors('active')
  try {
    // A missing element fails the test under its selector, so nothing absent is compared.
    const find = (selector: string) => kivo.domNode.querySelector(selector) ?? expect.fail(selector)
    const plain = lookOf(find('.pk-paragraph'))
    const looks = ['.pk-highlight', '.pk-selection', '.pk-link', 'mark', '.pk-code-block'].map((selector) =>
      lookOf(find(selector)),
    )
    const bar = lookOf(find('.pk-block-quote'), '::before')
    // Keeps the second and later of equal looks. The marked pieces must therefore differ from one
    // another too, not just from the paragraph.
    expect([plain, ...looks, bar].filter((look, index, all) => all.indexOf(look) !== index)).toEqual([])
  } finally {
    await forceColors('none')
    kivo.destroy()
  }
})

test('whatever has the focus by keys shows it', async () => {
  const kivo = openEditor('# title\n\n- [ ] task\n\n```\ncode\n```')
  const after = document.body.appendChild(document.createElement('button'))
  after.focus()
  const rings: [string | undefined, string][] = []
  // Walks backwards from a button behind the editor until the focus reaches the editor's root, so
  // the names below are in reverse page order.
  for (;;) {
    await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
    const { activeElement } = document
    if (!activeElement || activeElement === kivo.domNode) break
    rings.push([activeElement.classList[0], getComputedStyle(activeElement).outlineStyle])
  }
  expect(rings).toEqual(
    ['pk-code-copy', 'pk-task-list-checkbox', 'pk-icon', 'pk-icon'].map((name) => [name, 'solid']),
  )
  after.remove()
  kivo.destroy()
})

test('a rule is a line only, however its marks are written', () => {
  const kivo = openEditor('a\n\n***\n\n- - -')
  const marks = [...kivo.domNode.querySelectorAll('.pk-thematic-break .pk-content > *')]
  // A transparent colour is computed as black with zero alpha; there is one such mark for each of
  // the two rules.
  expect(marks.map((mark) => getComputedStyle(mark).color)).toEqual(['rgba(0, 0, 0, 0)', 'rgba(0, 0, 0, 0)'])
  kivo.destroy()
})

const SUM = Array.from({ length: 40 }, (_, index) => `a_{${index}}`).join('+')

test.each([
  ['a short formula', '$$\na\\tag{1}\n$$'],
  ['one that can be scrolled', `$$\n${SUM}\\tag{1}\n$$`],
  ['one with a long name', `$$\n${SUM}\\tag{a long name}\n$$`],
  ['one that breaks', `$$${SUM}\\tag{1}$$`],
])('the number of %s stands behind it, at the edge', async (_, markdown) => {
  const kivo = openEditor(`${markdown}\n\nb`)
  const placesOf = (selector: string) =>
    Array.from(kivo.domNode.querySelectorAll(selector), (element) => element.getBoundingClientRect())
  // The formula may be drawn after the editor has opened, so its number is awaited before anything
  // is measured.
  await expect.poll(() => placesOf('.tag')).toHaveLength(1)
  const [number] = placesOf('.tag')
  // A formula is laid out in several bases, and the one that reaches furthest right decides.
  expect(number?.left).toBeGreaterThanOrEqual(Math.max(...placesOf('.base').map(({ right }) => right)))
  expect(number?.right).toBeGreaterThanOrEqual(placesOf('.katex-display')[0]?.right ?? 0)
  kivo.destroy()
})
