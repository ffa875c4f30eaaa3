/*
 * Gives its caller what only a page can do: reading and writing the clipboard, catching pasted
 * files, converting images on a canvas, and fetching. The calls stand alone except for a paste,
 * where expectPaste has to run before the paste arrives and pastedFiles then returns the promise
 * it left behind.
 */
import type { PageServices } from '../transport/pageServices'
import { pageBytes } from './bytes'
import type { FilePaths } from './filePaths'
import { requestServices } from './requests'

/** In milliseconds. */
const PASTE_LIMIT = 500

export function pageServices(filePaths: FilePaths): PageServices {
  let pasted: Promise<readonly string[]> = Promise.resolve([])
  return {
    async readClipboard() {
      // Read unsanitised: the browser would remove what it considers unsafe.
      const read: (options: object) => Promise<ClipboardItem[]> = navigator.clipboard.read.bind(
        navigator.clipboard,
      )
      return Promise.all((await read({ unsanitized: ['text/html'] })).map(readItem))
    },
    async writeClipboard(data) {
      const parts = [...data].map(([type, content]) => [type, new Blob([content as BlobPart], { type })])
      await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(parts))])
    },
    // The focused, editable element receives the paste, and preventDefault keeps the content out
    // of it. Whichever comes first, the paste event or the time limit, settles the promise; the
    // later one has no effect. The element is removed either way.
    expectPaste() {
      const target = document.body.appendChild(document.createElement('div'))
      target.contentEditable = 'true'
      target.focus()
      pasted = new Promise<readonly string[]>((resolve) => {
        target.addEventListener('paste', (event) => {
          event.preventDefault()
          resolve(filePaths.learn([...(event.clipboardData?.files ?? [])]))
        })
        // With nothing on the clipboard nothing is pasted.
        setTimeout(resolve, PASTE_LIMIT, [])
      }).finally(() => target.remove())
    },
    pastedFiles: () => pasted,
    ...requestServices(),
    async encodePng(image) {
      // An image that cannot be drawn gives null here, while decodeIcon rejects.
      const context = await draw(image).catch(() => null)
      // A blob is encoded in idle time, for which a page that is not shown waits a second.
      return context && pageBytes.toBytes(context.canvas.toDataURL().replace(/^.*?,/, ''))
    },
    catchUp() {},
    async decodeIcon(image) {
      const context = await draw(image)
      const { width, height } = context.canvas
      const bytes = context.getImageData(0, 0, width, height).data
      const pixels = Array.from({ length: width * height }, (_, index) => {
        // Packs a pixel as alpha, red, green, blue. Opaque red is (255 * 256 + 255) * 65536 =
        // 4294901760. Multiplying keeps it positive, where a 32-bit shift would turn it negative.
        const [red = 0, green = 0, blue = 0, alpha = 0] = bytes.slice(index * 4, index * 4 + 4)
        return ((alpha * 256 + red) * 256 + green) * 256 + blue
      })
      return [width, height, ...pixels]
    },
  }
}

async function draw(image: Uint8Array): Promise<CanvasRenderingContext2D> {
  const picture = await createImageBitmap(new Blob([image as BlobPart]))
  const canvas = document.createElement('canvas')
  canvas.width = picture.width
  canvas.height = picture.height
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('The image cannot be drawn')
  context.drawImage(picture, 0, 0)
  // Frees the decoded bitmap; the canvas has its own copy of the pixels by now.
  picture.close()
  return context
}

async function readItem(item: ClipboardItem): Promise<ReadonlyMap<string, string | Uint8Array>> {
  const data = item.types.map(async (type): Promise<[string, string | Uint8Array]> => {
    const blob = await item.getType(type)
    return [type, type.startsWith('text/') ? await blob.text() : new Uint8Array(await blob.arrayBuffer())]
  })
  return new Map(await Promise.all(data))
}
