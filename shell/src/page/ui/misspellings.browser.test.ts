/*
 * Runs `Misspellings` on editable elements in a real browser and reads the result from the
 * highlight registry, since the document itself stays unchanged. `edit` builds the page and starts
 * a checker with a small fixed set of wrong words. Checks run after a pause and in idle time, so
 * the tests poll for the expected words, or wait 600 ms to show that nothing has changed.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Misspellings } from './misspellings'

const WRONG = new Set(['wrold', 'speling', 'teh', 'splitt'])
/**
 * Set by `edit`. Each test has to call it, as `afterEach` stops the checker.
 */
let checker: Misspellings

/** What is underlined, in the order of the document. */
function underlines(): Range[] {
  // The marks are static ranges, which can neither be compared nor turned into text, so live
  // ranges are made from them.
  const ranges = [...(CSS.highlights.get('misspelling') ?? [])].map((mark) => {
    const range = new Range()
    range.setStart(mark.startContainer, mark.startOffset)
    range.setEnd(mark.endContainer, mark.endOffset)
    return range
  })
  return ranges.sort((a, b) => a.compareBoundaryPoints(Range.START_TO_START, b))
}
const underlined = () => underlines().map(String)

function edit(html: string): HTMLElement {
  document.body.innerHTML = `<div contenteditable spellcheck="true">${html}</div>`
  const editor = document.body.firstElementChild as HTMLElement
  checker = new Misspellings(
    async (words) => words.filter((word) => WRONG.has(word)),
    async () => null,
  )
  // The checker is already listening, so this focus is what makes it watch the editor.
  editor.focus()
  return editor
}

/** A part of a text in lines of its own. */
const part = (html: string) => `<span style="display: block">${html}</span>`
const LINES = part('some words ').repeat(100)

/**
 * Compares the whole list, so a word too many fails as well. Without arguments it waits until
 * nothing is underlined.
 */
const expectUnderlined = (...words: string[]) => vi.waitFor(() => expect(underlined()).toEqual(words), 60_000)

afterEach(() => checker.stop())

describe('misspelt words', () => {
  test('are underlined without a change to the document', async () => {
    const html =
      '<p>Hello wr<b>old</b></p><ul><li>a speling<ul><li>splitt</li></ul></li></ul><p spellcheck="false">teh</p>'
    const editor = edit(html)
    await expectUnderlined('wrold', 'speling', 'splitt')
    expect(editor.innerHTML).toBe(html)
  })

  test('are looked for in each part of a text that stands in lines of its own', async () => {
    // The first part ends in `te` and the next begins with `h`: read as one text they would give
    // the wrong word `teh`.
    const parts = part('a speling of te') + part('h <b>wro</b>ld')
    edit(`<p><span>a ${part('splitt')}</span></p><p>${part(parts)}</p>`)
    await expectUnderlined('splitt', 'speling', 'wrold')
  })

  test('are left alone while they are typed, and marked once the caret has left them', async () => {
    edit('<p>good</p>')
    await userEvent.keyboard('{End} teh')
    await new Promise((resolve) => setTimeout(resolve, 600))
    expect(underlined()).toEqual([])
    // `teh` covers offsets 5 to 8 and the caret stands at 8, which still counts as being typed.
    // The blank moves it to 9.
    await userEvent.keyboard(' ')
    await expectUnderlined('teh')
  })

  test.each([
    ['paragraphs', `<p>wrold</p>${'<p>some words</p>'.repeat(400)}<p>speling</p>`],
    ['parts', `<p><span>${part(part('wrold ') + LINES)}${part(LINES + part('speling'))}</span></p>`],
  ])('are looked for in %s near the window only, also after scrolling', async (_, html) => {
    edit(html)
    await expectUnderlined('wrold')
    // Scrolls as far as possible. The first word is then too far from the window and loses its
    // underline, so only the last one is expected.
    document.scrollingElement?.scrollTo(0, 1e6)
    await expectUnderlined('speling')
  })

  test.each([
    ['lines', '<span>some words</span><br>'.repeat(1000)],
    ['words', 'some words '.repeat(10_000)],
  ])(
    'are looked for near the window only in a paragraph of many %s, and stay where they are',
    async (_, filler) => {
      const editor = edit(`<p>a wrold ${filler} speling</p>`)
      await expectUnderlined('wrold')
      const [mark] = CSS.highlights.get('misspelling') ?? []
      const end = editor.querySelector('p')?.lastChild
      // Changes the paragraph far below the window: the new word must not be marked yet, and the
      // mark at the top has to stay.
      if (end) end.nodeValue += ' teh'
      await new Promise((resolve) => setTimeout(resolve, 600))
      expect([...(CSS.highlights.get('misspelling') ?? [])]).toEqual([mark])
      document.scrollingElement?.scrollTo(0, 1e6)
      await expectUnderlined('speling', 'teh')
    },
  )

  test('are replaced by one edit that can be undone', async () => {
    const editor = edit('<p>hello wrold again</p>')
    await expectUnderlined('wrold')
    const { x = 0, y = 0 } = underlines()[0]?.getBoundingClientRect() ?? {}
    // Has to come before `replace`, which works on the word found here. The 8 pixels move the
    // point from the corner into the word.
    expect(checker.wordAt(x + 8, y + 8)).toBe('wrold')
    const edits: string[] = []
    editor.addEventListener('input', (event) => edits.push((event as InputEvent).inputType))
    checker.replace('world')
    expect(editor.textContent).toBe('hello world again')
    expect(edits).toEqual(['insertText'])
    await userEvent.keyboard('{Control>}z{/Control}')
    expect(editor.textContent).toBe('hello wrold again')
  })

  test('are forgotten when spell checking is switched off for the element', async () => {
    const editor = edit('<p>wrold</p>')
    await expectUnderlined('wrold')
    // Sets the `spellcheck` attribute, which the checker observes.
    editor.spellcheck = false
    await expectUnderlined()
  })
})
