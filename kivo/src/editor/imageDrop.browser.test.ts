/*
 * Drops images, files and text from outside on the editor and checks what the document becomes.
 * Web images and text go through the browser's debugging protocol, which makes real drags that
 * need an enter and an over before the drop. Files are put into a made-up drop event instead, with
 * the host's answers given as options. In both ways the shared page holds the editor, and its text
 * is read back with the caret marked.
 */
import type {} from '@vitest/browser-playwright'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import type { KivoOptions } from '../config/options'
import { TestPage } from '../testing/press'
import { isImageDrag } from './imageDrop'

let page: TestPage
afterEach(() => page.close())

const open = (markdown: string, options: Partial<KivoOptions> = {}) => {
  page = new TestPage(markdown, options)
}

const ghost = () => document.getElementById('pk-dragover-ghost')

interface DragData {
  readonly items: { mimeType: string; data: string }[]
  readonly files?: string[]
}

/** Drags something from outside over a paragraph, and drops it there. */
async function dragTo(
  text: string,
  half: 'up' | 'down',
  data: DragData,
  types: readonly ('dragEnter' | 'dragOver' | 'drop')[] = ['dragEnter', 'dragOver', 'drop'],
) {
  const block = [...page.kivo.domNode.querySelectorAll('.pk-content')].find(
    (element) => element.textContent === text,
  )
  if (!block) throw new Error(`No paragraph reads ${text}`)
  const send = (type: (typeof types)[number]): Promise<unknown> => {
    const { left, top, height } = block.getBoundingClientRect()
    // The protocol counts from the corner of the outer page, while the block is measured inside
    // the test's frame, which may be shown scaled. With a frame 400 pixels wide for an inner width
    // of 800 the scale is 0.5, so a block at left 99 is hit 50 pixels from the frame's edge.
    const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect()
    const scale = frame.width / window.innerWidth
    const y = half === 'up' ? top + 2 : top + height - 2
    return cdp().send('Input.dispatchDragEvent', {
      type,
      x: frame.left + (left + 1) * scale,
      y: frame.top + y * scale,
      data: { ...data, dragOperationsMask: 1 },
    })
  }
  for (const type of types) {
    let isHeard = false
    // A drop that comes before the page has answered to the drag is refused: it only leaves the page then.
    for (const name of type === 'drop' ? ['drop', 'dragleave'] : [type.toLowerCase()])
      window.addEventListener(name, () => (isHeard = true), { capture: true, once: true })
    await send(type)
    // A busy browser may lose what is dragged. Only a drop is not sent again at once, since both could arrive.
    const again = type === 'drop' ? 0 : window.setInterval(() => void send(type), 3000)
    const isAnswered = await vi.waitUntil(() => isHeard, { timeout: 40_000 }).catch(() => false)
    clearInterval(again)
    // A drop without an answer starts again from dragEnter, since undefined brings back the
    // default types; a drag without a drop repeats its own.
    if (!isAnswered) return dragTo(text, half, data, type === 'drop' ? undefined : types)
  }
}

/** As browsers give an image that stands in a link. */
const WEB_IMAGE: DragData = {
  items: [
    { mimeType: 'text/uri-list', data: 'https://a.bc/page' },
    { mimeType: 'text/html', data: '<img src="https://a.bc/d">' },
  ],
}

test('an image of a web page gets a paragraph of its own', async () => {
  open('a|\n\nb')
  // Without the drop the bar stays on the page and can be measured against the paragraph.
  await dragTo('b', 'up', WEB_IMAGE, ['dragEnter', 'dragOver'])
  const paragraph = page.kivo.editor.scrollPage?.find(1)?.domNode.getBoundingClientRect()
  expect(ghost()?.getBoundingClientRect().width).toBe(paragraph?.width)
  await dragTo('b', 'up', WEB_IMAGE, ['drop'])
  // The address is that of the img element; the one in the list of addresses belongs to the link
  // around it.
  await expect.poll(() => page.shown).toBe('a\n\n![](https://a.bc/d)|\n\nb')
  expect(ghost()).toBe(null)
  page.expectAllCanBeUndone()
})

test('an image that is dropped on front matter goes below it', async () => {
  open('---\na: b\n---\n\nc|')
  // The pointer is in the upper half, which would mean above the block, but front matter has to
  // stay first.
  await dragTo('a: b', 'up', WEB_IMAGE)
  await expect.poll(() => page.shown).toBe('---\na: b\n---\n\n![](https://a.bc/d)|\n\nc')
})

test('text of another program is pasted where it is dropped', async () => {
  open('a|\n\nbc')
  // The pointer is one pixel inside the left edge, so the text goes in before bc, which then
  // follows the last item.
  await dragTo('bc', 'down', { items: [{ mimeType: 'text/plain', data: '- x\n- y' }] })
  await expect.poll(() => page.shown).toBe('a\n\n- x\n- y|bc')
  page.expectAllCanBeUndone()
})

test('readers drop nothing', async () => {
  open('a|\n\nb', { readOnly: true })
  await dragTo('b', 'up', WEB_IMAGE)
  expect(page.kivo.getMarkdown()).toBe('a\n\nb\n')
})

describe('a file', () => {
  /** Real files cannot be dragged into a page by the protocol; the event is the same. */
  const drop = (
    options: Partial<KivoOptions>,
    beside: DragData['items'] = [],
    half: 'up' | 'down' = 'down',
    names = ['a [1].png'],
  ) => {
    open('a|\n\nb', options)
    const dataTransfer = new DataTransfer()
    for (const { mimeType, data } of beside) dataTransfer.setData(mimeType, data)
    for (const name of names) dataTransfer.items.add(new File(['x'], name, { type: 'image/png' }))
    // Web data beside the file brings in types other than images, so this also covers the second
    // way in which a drag counts as one of images.
    expect(isImageDrag(dataTransfer)).toBe(true)
    const target = page.kivo.editor.scrollPage?.find(1)?.content?.domNode
    const { top, bottom } = target?.getBoundingClientRect() ?? new DOMRect()
    const clientY = half === 'up' ? top + 1 : bottom - 1
    target?.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true, clientY }))
  }
  const getPathForFile = () => '/home/a 1.png'

  test('is there at once under its name', () => {
    drop({ getPathForFile })
    // Nothing is awaited: with a path at hand and no host to ask, the image is inserted while the
    // event is still being handled.
    expect(page.shown).toBe('a\n\nb\n\n![a \\[1\\].png](/home/a%201.png)|')
  })

  test.each([
    ['up', 'a\n\n![1](/1.png)\n\n![2](/2.png)|\n\nb'],
    ['down', 'a\n\nb\n\n![1](/1.png)\n\n![2](/2.png)|'],
  ] as const)('arrives with the others, in their order: %s', async (half, after) => {
    const imageAction = async ({ src }: { src: string }) => src
    drop({ getPathForFile: ({ name }) => `/${name}.png`, imageAction }, [], half, ['1', '2'])
    await expect.poll(() => page.shown).toBe(after)
    // A single undo has to take back both images.
    page.kivo.undo()
    expect(page.kivo.getMarkdown()).toBe('a\n\nb\n')
  })

  test('that comes from a web page keeps its address', async () => {
    // An empty path means that the file is nowhere on the disk. Together with a web address this
    // makes the drop count as a web image, so the file itself is passed over.
    drop({ getPathForFile: () => '' }, [
      ...WEB_IMAGE.items,
      { mimeType: 'text/plain', data: 'https://a.bc/page' },
    ])
    await expect.poll(() => page.shown).toBe('a\n\nb\n\n![](https://a.bc/d)|')
  })

  test('gets the address under which the host stores it', async () => {
    drop({ getPathForFile, imageAction: async () => 'images/1.png' })
    // Until the host has answered, a placeholder stands in the text; the undo below has to remove
    // it along with the image that replaced it.
    expect(page.kivo.getMarkdown()).toContain('![loading-')
    await expect.poll(() => page.shown).toContain('![a \\[1\\].png](images/1.png)')
    page.kivo.undo()
    expect(page.kivo.getMarkdown()).toBe('a\n\nb\n')
  })

  test.each([
    ['waits for the host', async () => true, 'a\n\nb\n\n![a \\[1\\].png](/home/a%201.png)|'],
    ['stays out when the host says so', async () => false, 'a|\n\nb'],
  ])('%s', async (_, beforeImageDrop, after) => {
    drop({ getPathForFile, beforeImageDrop })
    expect(page.shown).toBe('a|\n\nb')
    // A fixed wait, as the refused drop changes nothing that could be polled for.
    await new Promise((resolve) => setTimeout(resolve, 20))
    expect(page.shown).toBe(after)
  })

  test('that comes with others is left to the host', () => {
    open('a|\n\nb', { getPathForFile })
    const dataTransfer = new DataTransfer()
    for (const type of ['image/png', 'text/markdown'])
      dataTransfer.items.add(new File(['x'], 'name', { type }))
    const event = new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true })
    page.kivo.editor.scrollPage?.find(1)?.content?.domNode.dispatchEvent(event)
    // The event can be cancelled, so false here shows that the editor left it alone.
    expect([event.defaultPrevented, page.shown]).toEqual([false, 'a|\n\nb'])
  })

  test('is reported when the host fails', async () => {
    const failed = vi.fn()
    drop({ getPathForFile, beforeImageDrop: () => Promise.reject('no') })
    // Listening after the drop is soon enough, because a rejected promise is reported after the
    // running code has ended.
    page.kivo.on('image-drop-error', failed)
    await expect.poll(() => failed.mock.calls).toEqual([['no']])
  })
})
