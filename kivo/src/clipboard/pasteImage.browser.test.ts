/*
 * Pastes pictures and files into a `TestPage` and follows them until their final address is in the
 * text. Pictures go in as data, by the path of their file, or with the address that a host's
 * `imageAction` returns. That answer can come late, so `slowHost` lets a test edit, undo or switch
 * modes while the image still has its loading mark. Pasting over a selected image and pictures
 * from word processors are covered at the end.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { KivoOptions } from '../config/options'
import { offer } from '../testing/paste'
import { TestPage } from '../testing/press'

const PNG = Uint8Array.from(
  atob('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='),
  (character) => character.charCodeAt(0),
)
const picture = (name = 'photo.png'): File => new File([PNG], name, { type: 'image/png' })

let page: TestPage
// Each test has to open a page, since this closes the one opened last.
afterEach(() => page.close())

const open = (markdown: string, options: Partial<KivoOptions> = {}): TestPage => {
  page = new TestPage(markdown, options)
  return page
}

/** A host that stores images when it is told to. */
function slowHost() {
  // The promise runs its executor at once, so the real functions are in place before they are
  // returned. Every call of `imageAction` gets the same promise, and settling it answers them all.
  let resolve = (_src: string): void => {}
  let reject = (_error: unknown): void => {}
  const stored = new Promise<string>((...settle) => {
    ;[resolve, reject] = settle
  })
  return { resolve, reject, imageAction: vi.fn(() => stored) }
}

/**
 * The number in the loading mark varies and is cut off. A string only has to occur somewhere in
 * the text; only the patterns with `^` and `$` check all of it. The result must be awaited.
 */
const shown = (text: string | RegExp) =>
  expect.poll(() => page.shown.replace(/loading-pk-\d+/, 'loading')).toMatch(text)

test('a picture is pasted as itself, but only when there is no text beside it', async () => {
  open('a|b')
  offer({ files: [picture()] })
  await shown(/^a!\[\]\(data:image\/png;base64,iVB[^)]+\)\|b$/)
  // This text is just the name of the file, so the picture still goes in; the next one says
  // something of its own and wins over the picture.
  offer({ files: [picture()], text: 'photo.png' })
  await shown(/^a!\[\][^!]+!\[\]\(data:[^)]+\)\|b$/)
  offer({ files: [picture()], text: 'text' })
  await shown(/\)text\|b$/)
  page.expectAllCanBeUndone()
})

test.each([
  ['their names', 'a 1.png\nb.png'],
  ['their addresses', 'file:///home/a%201.png\nfile:///home/b.png\n'],
  ['nothing', undefined],
])('several pictures are pasted in their order, with %s beside them', async (_, text) => {
  // The answer is `dat` and the length of the data, which tells the pictures apart: three digits
  // for the PNG, two for the tiny SVG.
  open('c|d', { imageAction: async ({ src }) => src.slice(0, 3) + src.length })
  offer({
    files: [picture('a 1.png'), new File(['<svg/>'], 'b.png', { type: 'image/svg+xml' })],
    ...(text && { text }),
  })
  await shown(/^c!\[\]\(dat\d{3}\) !\[\]\(dat\d\d\)\|d$/)
  page.kivo.undo()
  expect(page.shown).toBe('c|d')
})

// Both files have the same bytes and type, so only the ending makes the difference: the `.bmp` is
// embedded as data, the `.png` is named by its path.
test('a copied file stays where it is, unless a document cannot name it', async () => {
  open('|', { clipboardFilePaths: async () => ['/home/a.bmp', '/home/b.png'] })
  offer({ files: [picture('a.bmp'), picture('b.png')], text: 'a.bmp\nb.png' })
  await shown(/^!\[\]\(data:[^)]+\) !\[\]\(\/home\/b.png\)\|$/)
})

describe('an image that the host stores', () => {
  const clipboardFilePaths = async () => ['/home/a b.png']

  test('is there at once, gets its address while the user types on, and goes with one undo', async () => {
    const host = slowHost()
    open('a|b', { ...host, clipboardFilePaths })
    offer({})
    await shown('a![loading](/home/a%20b.png)|b')
    // The host gets the path with its plain space; only the Markdown has `%20`.
    expect(host.imageAction).toHaveBeenCalledWith({ src: '/home/a b.png', alt: '', title: '' })
    // Typing on both sides moves the image, so the stored address has to find it at its new place
    // without moving the caret.
    await userEvent.keyboard('cd{Home}e')
    host.resolve('images/1.png')
    await shown(/^e\|a!\[\]\(images\/1.png\)cdb$/)
    page.kivo.undo()
    page.kivo.undo()
    // Two undos take back `e` and `cd`. The image keeps its stored address in these earlier
    // states, too, so undo never brings the loading mark back.
    expect(page.shown).toBe('a![](images/1.png)|b')
    page.kivo.undo()
    expect(page.shown).toBe('a|b')
    page.expectAllCanBeUndone()
  })

  test('is taken back when it cannot be stored, and the host is notified', async () => {
    const host = slowHost()
    open('a|b', { ...host, clipboardFilePaths })
    const failed = vi.fn()
    page.kivo.on('image-drop-error', failed)
    offer({})
    await shown('loading')
    host.reject('disk full')
    await shown('a|b')
    expect(failed).toHaveBeenCalledWith('disk full')
    // Taking the image back leaves it to be redone, then with the path of the file and without the
    // loading mark.
    page.kivo.redo()
    await shown('a![](/home/a%20b.png)|b')
  })

  test('gets its address when it comes back after it was deleted', async () => {
    const host = slowHost()
    open('a\n\n|b', { ...host, clipboardFilePaths })
    offer({})
    await shown('loading')
    page.kivo.editor.scrollPage?.lastChild?.remove()
    // Brings the removal into the history before the host answers, so that the image is in no
    // block when its address arrives.
    page.kivo.flush()
    host.resolve('1.png')
    await new Promise((resolve) => setTimeout(resolve, 50))
    expect(page.kivo.getMarkdown()).toBe('a\n')
    page.kivo.undo()
    await shown('a\n\n![](1.png)')
    page.kivo.undo()
    expect(page.kivo.getMarkdown()).toBe('a\n\nb\n')
  })

  test('leaves every step undoable when its block has become another kind meanwhile', async () => {
    const host = slowHost()
    open('a|b', { ...host, clipboardFilePaths })
    offer({})
    await shown('loading')
    // The paragraph gives way to a heading, so the address has to reach the image in the new
    // block.
    page.kivo.updateParagraph('heading 2')
    host.resolve('1.png')
    await expect.poll(() => page.kivo.getMarkdown()).toBe('## a![](1.png)b\n')
    page.expectAllCanBeUndone()
  })

  test('is finished after a switch to reading mode', async () => {
    const host = slowHost()
    open('a|b', { ...host, clipboardFilePaths })
    offer({})
    await shown('loading')
    page.kivo.setReadOnly(true)
    // The address still has to be written in reading mode, or the loading mark would stay in the
    // document.
    host.resolve('1.png')
    await expect.poll(() => page.kivo.getMarkdown()).toBe('a![](1.png)b\n')
  })
})

describe('over a selected image', () => {
  const selectImage = async (markdown: string, options?: Partial<KivoOptions>) => {
    open(markdown, options)
    // `![](a.png)` has ten characters and follows the `a`, hence 1 to 11. If the selection were
    // refused, the paste would go to the caret behind the image, so the result is checked.
    const range = { start: 1, end: 11 }
    expect(page.kivo.setSelection({ kind: 'image', path: [0, 'text'], range, raw: '![](a.png)' })).toBe(true)
  }

  test.each([
    ['text takes its place', { text: 'y' }, 'ay|b'],
    ['a picture takes its place', { files: [picture()] }, /^a!\[\]\(data:[^)]+\)b$/],
  ])('%s', async (_, offered, after) => {
    await selectImage('a![](a.png)|b')
    offer(offered)
    await shown(after)
    page.expectAllCanBeUndone()
  })
})

test('pictures that a word processor has put into files are stored, or the user hears of them', async () => {
  const leftOut = vi.fn()
  open('a|', {
    pastedPictureAction: async (src) => (src === 'file:///tmp/x.png' ? 'my images/1.png' : ''),
  })
  page.kivo.on('pictures-left-out', leftOut)
  offer({ html: '<p>b <img src="file:///tmp/x.png"></p>', text: 'b' })
  await expect.poll(() => page.shown).toBe('ab ![](my%20images/1.png)|')
  // Checked before the second paste, whose picture gets an empty answer: that one is left out of
  // the text and reported once.
  expect(leftOut).not.toHaveBeenCalled()
  offer({ html: '<p>c<img src="file:///etc/y.png"></p>', text: 'c' })
  await expect.poll(() => page.shown).toBe('ab ![](my%20images/1.png)c|')
  expect(leftOut).toHaveBeenCalledTimes(1)
})
