/*
 * Runs a real editor in the browser and checks what becomes of the pictures in its text: their
 * state classes, shape, caching, retries and upload previews. Each test starts with a fresh editor
 * whose first content block is kept in shared variables, and most put a text there through one
 * helper that edits, redraws and hands back the picture's element. Loading is asynchronous, so a
 * plain `expect` checks what is there right after drawing, while `expect.poll` waits for what a
 * load brings.
 */
import { textChange } from '../utils/textChange'
import '../assets/style.css'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Content } from '../block/base/content'
import { MarkdownToHtml } from '../export/markdownToHtml'
import type { InlineEngine } from '../inline/inlineEngine'
import type { Kivo } from '../kivo'
import { openEditor } from '../testing/editor'
import { loadImage } from '../utils/image'

// With `spy` the real functions still run, so pictures do load; one test replaces a single call of
// `loadImage`.
vi.mock('../utils/image', { spy: true })

/**
 * The size is part of the address, so pictures of different sizes also have different addresses,
 * and none needs a server.
 */
const svg = (width: number, height: number) =>
  `data:image/svg+xml;base64,${btoa(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`)}`

let kivo: Kivo
let inlineEngine: InlineEngine
let content: Content
beforeEach(() => {
  kivo = openEditor('text')
  inlineEngine = kivo.editor.inlineEngine
  const first = kivo.editor.scrollPage?.firstContentInDescendant()
  if (!first) throw new Error('The document has no text')
  content = first
})
afterEach(() => kivo.destroy())

/**
 * Replaces the whole text of the block. The element returned belongs to this drawing, so call it
 * again after a change instead of keeping the old one.
 */
function show(text: string): Element {
  content.edit(textChange(content.text, text))
  content.update()
  const picture = content.domNode.querySelector('.pk-inline-image')
  if (!picture) throw new Error('There is no picture')
  return picture
}
/**
 * Leaves out the first class and keeps the order of the rest, so an alignment such as `center` is
 * expected before the state.
 */
const state = (picture: Element) => [...picture.classList].slice(1).join(' ')

test.each([
  [`![a](${svg(200, 120)})`, 'pk-image-success'],
  [`![a](${svg(200, 20)})`, 'pk-image-success pk-small-image'],
  [`<img src="${svg(200, 120)}" data-align="center" width="50">`, 'center pk-image-success'],
  ['![a](http://localhost:1/a.png)', 'pk-image-fail'],
  ['![a](javascript:alert(1))', 'pk-empty-image'],
  ['<img src="x" data-align="pk-content">', 'pk-empty-image'],
  [`![loading-pk-1](${svg(200, 120)})`, 'pk-image-success'],
])('%j ends as %j', async (text, expected) => {
  const picture = show(text)
  await expect.poll(() => state(picture)).toBe(expected)
  // Drawn a second time, the same text must have its final state without any waiting.
  expect(state(show(text))).toBe(expected)
})

// The file itself is 200 by 100, a shape of 2, so 2000 / 500 = 4 and 60 / 20 = 3 can only come
// from the attributes.
test.each([
  ['width="2000" height="500"', 4],
  ['width="60" height="20"', 3],
])('a picture with %s keeps that shape, however narrow the text', async (sizes, shape) => {
  const source = `<img src="${svg(200, 100)}" ${sizes}>`
  kivo.setContent(`a ${source}\n\n<div>\n${source}\n</div>`)
  const page = new DOMParser().parseFromString(await new MarkdownToHtml(source, kivo).generate(), 'text/html')
  const exported = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => exported.remove())
  // A parsed document has no layout, so the exported page is moved into the live one together with
  // its styles to be measured.
  exported.append(...page.querySelectorAll('style'), ...page.body.children)
  const shapes = () =>
    Array.from(
      document.querySelectorAll(':is(.pk-image-container, .pk-html-preview, article) img'),
      (image) => {
        const { width, height } = image.getBoundingClientRect()
        // A picture without a size yet gives 0 / 0, which is NaN and keeps the poll waiting.
        return Math.round(width / height)
      },
    )
  await expect.poll(shapes).toEqual([shape, shape, shape])
})

test('a picture is there at once when it is drawn again, until its file may have changed', async () => {
  const source = `![a](${svg(30, 150)})`
  const first = show(source)
  await expect.poll(() => first.querySelector('img')?.style.width).toBe('30px')
  show(`**b** ${source}`)
  expect(content.domNode.querySelector('img')?.isConnected).toBe(true)
  inlineEngine.invalidateImageCache()
  expect(content.domNode.querySelector('img')).toBe(null)
  await expect.poll(() => content.domNode.querySelector('img')).not.toBe(null)
})

test.each([`![a](${svg(200, 120)})`, `**![a][b]**\n\n[b]: ${svg(200, 120)}`])(
  '%j comes back when its file changes again while it is loaded',
  async (source) => {
    kivo.setContent(source)
    const shown = () => kivo.domNode.querySelectorAll('img').length
    await expect.poll(shown).toBe(1)
    kivo.invalidateImageCache()
    // The second call comes while the picture is still being loaded again after the first.
    kivo.invalidateImageCache()
    expect(shown()).toBe(0)
    await expect.poll(shown).toBe(1)
  },
)

test('a picture that was missing is tried again when the text around it is edited', async () => {
  const source = '![a](http://localhost:1/a.png)'
  const picture = show(source)
  await expect.poll(() => state(picture)).toBe('pk-image-fail')
  vi.mocked(loadImage).mockResolvedValueOnce({ url: svg(200, 120), width: 200, height: 120 })
  // For this one edit the clock stands ten seconds later than the failure. The old state still
  // shows right after it, as the new attempt has yet to answer.
  const later = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 10_000)
  expect(state(show(`${source} more`))).toBe('pk-image-fail')
  later.mockRestore()
  await expect.poll(() => content.domNode.querySelector('img')?.src).toBe(svg(200, 120))
})

test('an upload shows its preview until the stored image has been loaded', async () => {
  const id = inlineEngine.images.startUpload()
  const [local, stored] = [svg(100, 100), svg(101, 101)]
  inlineEngine.images.setPreview(id, local)
  const uploading = show(`![${id}](http://localhost:1/a.png)`)
  expect(uploading.matches(`.pk-image-uploading[data-id="${id}"]`)).toBe(true)
  expect(uploading.querySelector('img')?.src).toBe(local)

  inlineEngine.images.endUpload(id)
  // A preview can also be set for an address, here the stored one, and is shown until that address
  // has been requested and the text drawn again.
  inlineEngine.images.setPreview(stored, local)
  expect(show(`![a](${stored})`).querySelector('img')?.src).toBe(local)
  await inlineEngine.images.request(stored)
  kivo.editor.scrollPage?.renderAgain()
  expect(content.domNode.querySelector('img')?.src).toBe(stored)
})
