/*
 * Checks what the previews of formulas, HTML blocks and diagrams show, and when they are drawn
 * again. `open` starts an editor and returns the preview element of the first block; the tests
 * then type, click or switch to reading and look at that same element. Formulas and diagrams are
 * awaited because their libraries load on demand, whereas HTML is compared at once.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Kivo } from '../../kivo'
import { openEditor } from '../../testing/editor'

/**
 * Shared by `open`, the helpers and the cleanup. A test should open one editor only, since the
 * cleanup destroys just the latest.
 */
let kivo: Kivo
afterEach(() => kivo.destroy())

function open(markdown: string, options: Parameters<typeof openEditor>[1] = {}): HTMLElement {
  kivo = openEditor(markdown, options)
  // The preview is an attachment of the block and not one of its children, so it is reached apart
  // from the editable content.
  const preview = kivo.editor.scrollPage?.firstChild?.attachments[0]?.domNode
  if (!preview) throw new Error('The first block has no preview')
  return preview
}

const code = (text: string, type: string): string => `\`\`\`${type}\n${text}\n\`\`\`\n`
/** The first diagram of a kind fetches its library. */
const eventually = (check: () => void): Promise<void> => vi.waitFor(check, 30_000)
const caretTo = (offset: number): void =>
  kivo.editor.scrollPage?.firstChild?.content?.setCursor(offset, offset)

describe('a formula', () => {
  test.each([
    ['is typeset', 'x^2', 'x2'],
    ['says what is wrong with it', '\\frac{a', "expected '}'"],
    ['says that it is empty', '', '< Empty Mathematical Formula >'],
  ])('%s', async (_, source, shown) => {
    const preview = open(`$$\n${source}\n$$`)
    await eventually(() => expect(preview.textContent).toContain(shown))
  })

  test('follows the typing', async () => {
    const preview = open('$$\nx\n$$')
    caretTo(1)
    // The source becomes `x^yz`. Without braces TeX raises only the next character, so the
    // superscript is `y` and not `yz`.
    await userEvent.keyboard('^yz')
    await eventually(() => expect(preview.querySelector('.msupsub')?.textContent).toBe('y'))
    kivo.undo()
    await eventually(() => expect(preview.querySelector('.msupsub')).toBeNull())
  })
})

describe('HTML', () => {
  test.each([
    ['is shown', '<div><b>a</b></div>', '<div><b>a</b></div>'],
    [
      'runs nothing',
      '<div onclick="a()"><img src="https://example.org/c.png" onerror="b()">c</div>',
      '<div><img src="https://example.org/c.png">c</div>',
    ],
    [
      'shows scripts and styles as text',
      '<div>\n<script>a()</script></div>',
      '<div>\n&lt;script&gt;a()&lt;/script&gt;</div>',
    ],
    ['ends what is left open', '<div><b>a', '<div><b>a</b></div>'],
    [
      'says that there is nothing to see',
      '<div>\n\n</div>',
      '<div class="pk-empty">&lt;Empty HTML Block&gt;</div>',
    ],
    [
      'shows its source where there is nothing else',
      '<Your name>\n<!-- a -->',
      '<div class="pk-html-tag">&lt;Your name&gt;\n&lt;!-- a --&gt;</div>',
    ],
    ['cannot be edited in place', '<div contenteditable="true">a</div>', '<div>a</div>'],
  ])('%s', (_, source, shown) => {
    // The whole markup is compared, so an attribute or element that should have been dropped
    // cannot slip through as it could in a search for a part.
    expect(open(source).innerHTML).toBe(shown)
  })

  test.each([
    ['the caret leaves it', () => kivo.editor.scrollPage?.lastContentInDescendant()?.setCursor(0, 0)],
    ['the document is only read', () => kivo.setReadOnly(true)],
  ])('is drawn anew when %s', async (_, leave) => {
    const preview = open('<p>a</p>\n\nb')
    // Offset 4 lies just behind the `a` in `<p>a`, so the typing makes the source `<p>axyz</p>`.
    caretTo(4)
    await userEvent.keyboard('xyz')
    await new Promise((resolve) => setTimeout(resolve, 500))
    // Half a second later the old text is still there: while the caret is in the source, typing
    // alone does not redraw the HTML.
    expect(preview.textContent).toBe('a')
    leave()
    await eventually(() => expect(preview.textContent).toBe('axyz'))
  })

  test('is text where it is switched off', () => {
    expect(open('<div><b>a</b></div>', { disableHtml: true }).innerHTML).toContain('&lt;b&gt;')
  })

  test('keeps the page where it is, and opens its source when it is clicked', async () => {
    const { href } = location
    // The button sits in a link inside a form, so an unhandled click could leave the page in two
    // ways. `force` skips the checks of whether the button can be clicked.
    const preview = open(
      '<div><form action="/b"><a href="https://example.org"><button>c</button></a></form></div>',
    )
    await userEvent.click(preview.querySelector('button') ?? preview, { force: true })
    expect(location.href).toBe(href)
    expect(kivo.editor.activeContentBlock).toBe(kivo.editor.scrollPage?.firstChild?.content)
  })
})

describe('a diagram', () => {
  test('is drawn, and named for those who cannot see it', async () => {
    const preview = open(code('Title: A name\na->b: c', 'sequence'))
    await eventually(() => expect(preview.ariaLabel).toBe('A name'))
    // A digit right after the origin shows that the size was measured; a failed calculation would
    // put `NaN` there.
    expect(preview.querySelector('svg')?.getAttribute('viewBox')).toMatch(/^0 0 \d/)
  })

  test('shows what is wrong, as text', async () => {
    const preview = open(code('<b>a</b>', 'sequence'))
    await eventually(() => expect(preview.textContent).toContain('Invalid Diagram Code'))
    // The source is itself markup, so a `b` element would mean that the message had been inserted
    // as HTML.
    expect(preview.querySelector('b')).toBeNull()
    caretTo(0)
    // Selects the single line of the source and writes a valid diagram over it, which must replace
    // the error.
    await userEvent.keyboard('{Shift>}{End}{/Shift}a->b')
    await eventually(() => expect(preview.querySelector('svg')).not.toBeNull())
  })

  test('that is drawn slowly does not replace a newer one', async () => {
    const preview = open(code('graph LR\n  slow-->b', 'mermaid'))
    const [diagram] = kivo.editor.scrollPage?.firstChild?.attachments ?? []
    // Narrows the attachment to something with an `update` method, so that the test can start
    // drawings without waiting for the typing to be handled.
    if (!diagram || !('update' in diagram) || typeof diagram.update !== 'function')
      throw new Error('No preview')
    diagram.update('graph LR\n  newer-->b')
    diagram.update('')
    // The notice must appear at once, although the earlier drawings may still be under way.
    expect(preview.textContent).toContain('Empty Diagram')
    diagram.update('graph LR\n  newest-->b')
    await eventually(() => expect(preview.textContent).toContain('newest'))
    // A single `svg` shows that neither of the older drawings was added when it finished late.
    expect(preview.querySelectorAll('svg')).toHaveLength(1)
  })

  test('opens its source for an author, and itself for a reader', async () => {
    const preview = open(code('a->b', 'sequence'))
    await eventually(() => expect(preview.role).toBe('img'))
    await userEvent.click(preview)
    expect(kivo.editor.activeContentBlock?.text).toBe('a->b')
    const shown = vi.fn()
    // Registered after the first click, so the one call expected below can come only from the
    // click made while reading.
    kivo.on('preview-diagram', shown)
    kivo.setReadOnly(true)
    await userEvent.click(preview)
    // The diagram has no title, so its label is the general `Diagram` and not a name of its own.
    expect(shown).toHaveBeenCalledExactlyOnceWith({
      type: 'sequence',
      code: 'a->b',
      preview,
      label: 'Diagram',
    })
  })
})
