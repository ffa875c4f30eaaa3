/*
 * Checks folded headings through the whole editor: what they hide, how the hidden section follows
 * edits, and what opens it again. Most tests open the same small document, click the toggle beside
 * a heading and compare the texts still in view, the Markdown or the place of the caret.
 * Visibility is asked of the browser, so the result depends on the styles added before the tests.
 */
import { afterEach, beforeAll, describe, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../kivo'
import { openEditor, textWithCaret } from '../testing/editor'
import { offer } from '../testing/paste'
import { unfoldAllSections } from './folding'

let kivo: Kivo
afterEach(() => kivo.destroy())
// These tests do not import the editor's stylesheet. Without these rules a folded block would stay
// visible, and the empty toggle would have no size to be clicked.
beforeAll(() => {
  document.head.appendChild(document.createElement('style')).textContent =
    '.pk-folded-content { display: none } .pk-fold-toggle { display: inline-block; width: 1em; height: 1em }'
})

/**
 * Tests address the top-level blocks by index: intro 0, A 1, a 2, B 3, b 4, quote 5, C 6, c 7. The
 * underlined C has the same rank as A, so the section of A covers 2 to 5 and that of B covers 4
 * and 5.
 */
const DOCUMENT = `intro

# A

a

## B

b

> quote

C
===

c`

/** The texts that are in view. */
const shown = (): string =>
  [...kivo.domNode.querySelectorAll<HTMLElement>('.pk-content')]
    .filter((element) => element.checkVisibility())
    .map(({ textContent }) => textContent)
    .join(' ')

/**
 * Takes the first heading written with `#` whose text contains the given string, so `A` finds `#
 * A` even when `# A2` comes later. Underlined headings such as C are not searched.
 */
const toggle = (heading: string): HTMLElement => {
  const element = [...kivo.domNode.querySelectorAll('.pk-atx-heading')].find(({ textContent }) =>
    textContent.includes(heading),
  )
  const button = element?.querySelector('.pk-fold-toggle')
  if (!(button instanceof HTMLElement)) throw new Error(`No toggle beside ${heading}`)
  return button
}

describe('a folded heading', () => {
  test('hides its section up to the next heading of its rank, and a fold inside stays', async () => {
    kivo = openEditor(DOCUMENT)
    await userEvent.click(toggle('B'))
    expect(shown()).toBe('intro # A a ## B C c')
    await userEvent.click(toggle('A'))
    expect(shown()).toBe('intro # A C c')
    expect(toggle('A').ariaExpanded).toBe('false')
    await userEvent.click(toggle('A'))
    // B was folded before A, so opening A brings back `## B` but neither `b` nor the quote.
    expect(shown()).toBe('intro # A a ## B C c')
    expect([toggle('A').ariaExpanded, toggle('B').ariaLabel]).toEqual(['true', 'Unfold this section'])
  })

  test('keeps its end while the document changes', async () => {
    kivo = openEditor('# A\n\na\n\nb')
    await userEvent.click(toggle('A'))
    const page = kivo.editor.scrollPage
    // With `b` gone the section ends at `a`, so a paragraph that then appears behind `a` is
    // outside it and stays in view.
    page?.lastChild?.remove()
    kivo.replaceContent('# A\n\na\n\nafter')
    expect(shown()).toBe('# A after')
    // This time the new paragraph stands between the heading and `a`, the end of the section, and
    // so is hidden with it.
    kivo.replaceContent('# A\n\ninside\n\na\n\nafter')
    expect(shown()).toBe('# A after')
    // A heading of the same rank cuts the section short: only `inside` stays hidden, and `a` comes
    // back into view below `# A2`.
    kivo.replaceContent('# A\n\ninside\n\n# A2\n\na\n\nafter')
    expect(shown()).toBe('# A # A2 a after')
  })

  test('takes the caret out of its section and lets it pass', async () => {
    kivo = openEditor(DOCUMENT)
    kivo.setSelection({
      kind: 'text',
      anchor: { path: [2, 'text'], offset: 1 },
      focus: { path: [2, 'text'], offset: 1 },
    })
    await userEvent.click(toggle('A'))
    expect(textWithCaret(kivo)).toBe('# A|')
    await userEvent.keyboard('{ArrowDown}')
    // The caret goes from block 1 straight to block 6, over the four hidden ones.
    expect(textWithCaret(kivo)).toBe('C|')
  })

  test('goes on below its section', async () => {
    kivo = openEditor(DOCUMENT)
    await userEvent.click(toggle('A'))
    await userEvent.keyboard('{ArrowDown}{End}{Enter}D')
    expect(shown()).toBe('intro # A # D C c')
    // The new heading stands behind the quote, the last hidden block. Directly below `# A` it
    // would have taken over the section.
    expect(kivo.getMarkdown()).toContain('> quote\n\n# D\n\nC')
  })

  test('keeps its section when another one is pasted behind its title', async () => {
    kivo = openEditor(DOCUMENT)
    await userEvent.click(toggle('A'))
    await userEvent.keyboard('{ArrowDown}{End}')
    offer({ text: '# D\n\nd\n' })
    expect(shown()).toBe('intro # A # D d C c')
    expect(kivo.getMarkdown()).toContain('> quote\n\n# D\n\nd\n\nC')
  })

  // Each row has the keys, the start of the selection and the texts in view afterwards. An empty
  // first paragraph accounts for the leading space. In the third row the cut section is pasted at
  // the end and appears unfolded; in the last, only the title is selected, so the section stays.
  test.each([
    ['{Delete}', [0, 0], ' C c'],
    ['x', [0, 1], 'ix C c'],
    ['{Control>}x{End}{/Control}{Enter}{Control>}v{/Control}', [0, 0], ' C c intro # A # a ## B b quote'],
    ['x', [1, 2], 'intro # x # C c'],
  ] as const)(
    'goes along whole with what is selected up to its end, unless only its own words are: %s',
    async (keys, [block, offset], after) => {
      // The closing `#` puts the end of the title at offset 3, before the end of the line, so the
      // selection need not reach the last character to take the section along.
      kivo = openEditor(DOCUMENT.replace('# A', '# A #'))
      await userEvent.click(toggle('A'))
      const [anchor, focus] = [
        { path: [block, 'text'], offset },
        { path: [1, 'text'], offset: 3 },
      ]
      kivo.setSelection({ kind: 'text', anchor, focus })
      await userEvent.keyboard(keys)
      expect(shown()).toBe(after)
    },
  )

  test.each([
    ['the shortcut', () => userEvent.keyboard('{Control>}{Shift>}[[{/Shift}{/Control}')],
    ['Delete at its end', () => userEvent.keyboard('{Delete}')],
    [
      'a selection inside',
      () =>
        kivo.setSelection({
          kind: 'text',
          anchor: { path: [2, 'text'], offset: 0 },
          focus: { path: [2, 'text'], offset: 1 },
        }),
    ],
    ['Shift and an arrow', () => userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}')],
    ['a search', () => kivo.editor.scrollPage && unfoldAllSections(kivo.editor.scrollPage)],
  ])('is opened by %s', async (_, open) => {
    kivo = openEditor(DOCUMENT)
    // Offset 3 is the end of `# A`. The shortcut folds the heading from there, and the first row
    // uses the same shortcut to open it.
    kivo.editor.scrollPage?.find(1)?.content?.setCursor(3, 3)
    await userEvent.keyboard('{Control>}{Shift>}[[{/Shift}{/Control}')
    expect(toggle('A').ariaExpanded).toBe('false')
    await open()
    expect(toggle('A').ariaExpanded).toBe('true')
  })
})

test('a rule that Backspace takes from below a folded section is shown first', async () => {
  kivo = openEditor('# A\n\na\n\n***\n\n# B')
  await userEvent.click(toggle('A'))
  kivo.editor.scrollPage?.lastContentInDescendant()?.setCursor(0, 0)
  // Together the two Backspaces take the `# ` of B and the rule, which is the last block hidden by
  // A. Hence A must open, or something unseen would be deleted.
  await userEvent.keyboard('{Home}{Backspace}{Backspace}')
  expect([toggle('A').ariaExpanded, kivo.getMarkdown()]).toEqual(['true', '# A\n\na\n\nB\n'])
})

test('folds come back in the same document, and what does not fit is left out', async () => {
  kivo = openEditor(DOCUMENT)
  await userEvent.click(toggle('B'))
  await userEvent.click(toggle('A'))
  const state = kivo.getHeadingFoldState()
  // The order is that of the document, although B was folded first. Both sections end with the
  // quote, the block at index 5.
  expect(state).toEqual([
    { path: [1], end: 5 },
    { path: [3], end: 5 },
  ])
  kivo.setContent(DOCUMENT)
  // Two entries are added that cannot apply: no block has index 99, and block 0 is a paragraph,
  // not a heading.
  kivo.setHeadingFoldState([...state, { path: [99], end: 100 }, { path: [0], end: 1 }])
  expect(shown()).toBe('intro # A C c')
  expect(kivo.getHeadingFoldState()).toEqual(state)
})

test('a long section leaves no space behind, and is drawn where it comes back', async () => {
  const paragraphs = Array.from({ length: 3000 }, (_, index) => `*${index}*`).join('\n\n')
  kivo = openEditor(`# A\n\n${paragraphs}\n\n# B`)
  const end = kivo.editor.scrollPage?.lastChild
  await userEvent.click(toggle('A'))
  await new Promise(requestAnimationFrame)
  // B must move up to just below A. Space still reserved for the 3000 hidden paragraphs would push
  // it far down.
  expect(end?.domNode.getBoundingClientRect().top).toBeLessThan(300)
  const inside = { path: [1500, 'text'], offset: 1 }
  // A selection inside the section opens it. The position is read right after this, without
  // waiting for a frame, and more than 30,000 pixels means over 10 for each paragraph.
  kivo.setSelection({ kind: 'text', anchor: inside, focus: inside })
  expect(end?.domNode.getBoundingClientRect().top).toBeGreaterThan(30_000)
  // The emphasis of a paragraph near the caret may be drawn a little later than its space is
  // reserved, so this is polled.
  await expect.poll(() => kivo.editor.scrollPage?.find(1502)?.domNode.querySelector('em')).not.toBe(null)
})
