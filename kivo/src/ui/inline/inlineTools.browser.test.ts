/*
 * Drives the floating tools for formats, links and footnotes in a real browser page. Each test
 * opens a `ToolPage` with Markdown in which `|` marks the caret or the two ends of the selection,
 * acts with pointer and keys, and compares the text written back in the same notation or the list
 * of tools shown. Options given to `Kivo.use` apply to editors opened afterwards, so they have to
 * be set before `ToolPage.open`.
 */
import { describe, expect, test, vi } from 'vitest'
import { Kivo } from '../../kivo'
import { ToolPage } from '../testing/toolPage'
import { InlineFormatToolbar, LinkTools } from '../tools'

describe('the format toolbar', () => {
  test.each([
    ['.strong', 'a **|bc|** d'],
    ['.link', 'a [bc](|) d'],
  ])('%s is a step of its own', async (button, after) => {
    const page = await ToolPage.open('a | d')
    await page.press('"bc" Shift+ArrowLeft Shift+ArrowLeft')
    await page.click(`.pk-format-picker ${button}`)
    // The second text still holds the typed `bc`: the typing must not be merged with the format.
    await page.expectStep(after, 'a bc d')
  })

  test('colours, shows the colours and takes them away', async () => {
    const page = await ToolPage.open('|ab|')
    await page.hover('.pk-color-caret')
    await page.click('[data-color="#e64340"]')
    // Picked without opening the panel or selecting again, so both must survive the first colour,
    // and the two colours must share one span.
    await page.click('[data-color="#fff3c4"]')
    expect(page.shown).toBe('<span style="color:#e64340;background-color:#fff3c4">|ab|</span>')
    await page.find('[data-color="#e64340"].active')
    await page.click('.pk-color-reset')
    expect(page.shown).toBe('|ab|')
  })

  test('keeps its colours open for a quick hand', async () => {
    const page = await ToolPage.open('|ab|')
    await page.hover('.pk-color-caret')
    await page.hover('[data-color="#e64340"]')
    // Long enough for a delayed closing to happen, if entering the swatch had not prevented it.
    await new Promise((resolve) => setTimeout(resolve, 900))
    await page.click('[data-color="#e64340"]')
    expect(page.shown).toBe('<span style="color:#e64340">|ab|</span>')
  })

  // A bare caret, a selection across two blocks, and a code block, whose text takes no formats.
  test.each(['a|b', 'a|b\n\nc|d', '```\n|ab|\n```'])('does not show in %j', async (before) => {
    expect((await ToolPage.open(before)).tools).toEqual([])
  })

  test('does not show for a match of a search, or for a reader', async () => {
    const { kivo } = await ToolPage.open('|ab ab')
    kivo.search('ab', { selectHighlight: true })
    // The selected text is checked too, since without a selection the bar would be missing for the
    // wrong reason.
    expect([kivo.getSelectedText(), kivo.ui.shownFloat.size]).toEqual(['ab', 0])
    kivo.setReadOnly(true)
    kivo.selectAll()
    expect(kivo.ui.shownFloat.size).toBe(0)
  })

  test('hides after more than 50 pixels of scrolling', async () => {
    const page = await ToolPage.open(`|ab|${'\n\nc'.repeat(100)}`)
    const scrollTo = async (top: number): Promise<string[]> => {
      // The listener is added before the position changes, so the event cannot be missed.
      const scrolled = new Promise((resolve) => page.kivo.domNode.addEventListener('scroll', resolve))
      page.kivo.domNode.scrollTop = top
      await scrolled
      return page.tools
    }
    page.kivo.editor.activeContentBlock?.setCursor(0, 1)
    expect(await scrollTo(50)).toEqual(['pk-format-picker'])
    expect(await scrollTo(52)).toEqual([])
  })

  test('has keys of its own, unless the host names the keys', async () => {
    const own = await ToolPage.open('|ab|')
    await own.press('Control+b')
    expect(own.shown).toBe('**|ab|**')
    own.close()

    const keys: Record<string, string> = {}
    Kivo.use(InlineFormatToolbar, { keyboardShortcuts: false, getShortcut: (type: string) => keys[type] })
    const hosted = await ToolPage.open('|ab|')
    // Registers the toolbar without options again, so that later tests get the default keys; the
    // page already open keeps the host's.
    Kivo.use(InlineFormatToolbar)
    await hosted.press('Control+b')
    // `keys` is still empty, so the tooltip is the label alone, without the built-in hint.
    expect([hosted.shown, (await hosted.find('.item.strong')).title]).toEqual(['|ab|', 'Emphasize'])
    keys.strong = 'F2'
    // The host's answer has changed without any event in the editor, so the open bar has to be
    // told to ask again.
    hosted.kivo.refreshShortcutHints()
    expect((await hosted.find('.item.strong')).title).toBe('Emphasize\nF2')
  })
})

describe('the tools of a link', () => {
  test.each([
    ['a [*b* $x$](http://x.org) c', 'a *b* $x$| c'],
    ['a[_b_](http://x.org)', 'a*b*|'],
    ['a <a href="http://x.org">*b*</a> c', 'a *b*| c'],
  ])('leave the text of %j as it looks', async (before, after) => {
    const page = await ToolPage.open(`|${before}`)
    await page.hover('.pk-link, a')
    await page.click('.pk-link-tools .unlink')
    await page.expectStep(after, before)
  })

  test('change nothing once the link has moved', async () => {
    const page = await ToolPage.open('|a [long text](#b) c')
    await page.hover('.pk-link')
    const unlink = await page.find('.pk-link-tools .unlink')
    // The image goes in at the caret before the link and shifts it, while the button found earlier
    // still holds the old position.
    page.kivo.insertImage({ src: 'x' })
    const moved = page.shown
    unlink.click()
    expect(page.shown).toBe(moved)
  })

  test('leave a click on the next line to the text', async () => {
    const page = await ToolPage.open('|a [text](#b)\n\nnext line')
    await page.hover('.pk-link')
    // Thirty pixels lower lies the next paragraph, where the tools would cover the text; the caret
    // must land there.
    await page.click('.pk-link', { dy: 30 })
    expect(page.shown).toMatch(/^a \[text\]\(#b\)\n\nn.*\|/)
  })

  test('make way for a click that follows the next link', async () => {
    const page = await ToolPage.open('|a [one](#b)\n\n[two](#c)')
    await page.hover('.pk-link')
    const unlink = await page.find('.pk-link-tools .unlink')
    // It has to bubble, because the listener is on the container around the button.
    unlink.dispatchEvent(new MouseEvent('mousemove', { bubbles: true, ctrlKey: true }))
    expect(page.tools).toEqual([])
  })

  test('hand the link to the host', async () => {
    const jumpClick = vi.fn()
    Kivo.use(LinkTools, { jumpClick })
    const page = await ToolPage.open('|a [b](#c)')
    await page.hover('.pk-link')
    await page.click('.pk-link-tools .jump')
    expect(jumpClick).toHaveBeenCalledWith(expect.objectContaining({ href: '#c' }))
  })
})

describe('the tool of a footnote', () => {
  test('leads to a definition far below', async () => {
    // Five hundred paragraphs put the definition more than two window heights away, where the tool
    // jumps instead of scrolling smoothly.
    const page = await ToolPage.open(`|a[^1]${'\n\nb'.repeat(500)}\n\n[^1]: note`, { footnote: true })
    await page.click('.pk-inline-footnote-identifier')
    expect((await page.find('.pk-footnote-tool .text')).textContent).toBe('note')
    await page.click('.pk-footnote-tool .btn')
    expect(page.shown.endsWith('[^1]: |note')).toBe(true)
    await expect.element(await page.find('.pk-footnote')).toBeInViewport()
  })

  test('closes when another program changes the definition', async () => {
    const page = await ToolPage.open('|a[^1]\n\n[^1]: note', { footnote: true })
    await page.click('.pk-inline-footnote-identifier')
    await page.find('.pk-footnote-tool .btn')
    // The new text has no definition for `1` any more, so the open tool would lead to a block that
    // is gone.
    page.kivo.replaceContent('new\n\na[^1]\n\n[^2]: other')
    expect(page.tools).toEqual([])
  })

  test('writes one that is missing', async () => {
    const page = await ToolPage.open('|a[^1]', { footnote: true })
    await page.click('.pk-inline-footnote-identifier')
    await page.click('.pk-footnote-tool .btn')
    // The definition is added at the end with the caret in it, as one step from the text without
    // it.
    await page.expectStep('a[^1]\n\n[^1]: |', 'a[^1]')
  })
})
