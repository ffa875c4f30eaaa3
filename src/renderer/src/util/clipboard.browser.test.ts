/*
 * Runs the image copy in a real browser, with the fake bridge's clipboard replaced by functions
 * that log their calls, and checks how image addresses become paths. The fake comes first because
 * the clipboard module's imports read the bridge as they load.
 */
import '../testing/fakeMain'
import { expect, test } from 'vitest'
import { clipboardImagePath, copyImageToClipboard, readImagePng } from './clipboard'

// The query is dropped and escapes are decoded for files only; a host becomes the start of a
// network path.
test.each([
  ['file:///C:/source%20folder/a%23b.png?pkcache=1', 'C:/source folder/a#b.png'],
  ['file://server/share/a%20b.png', '//server/share/a b.png'],
  ['https://host/a%20b.png', 'https://host/a%20b.png'],
])('the image at %s is %s', (source, expected) => {
  expect(clipboardImagePath(source, true)).toBe(expected)
})

// The columns are ticket, size, whether the view is current, outcome and logged calls. A side of
// 8000 gives 64,000,000 pixels, above the limit of 40,000,000; a quote as size breaks the SVG's
// markup. Once there is a ticket, "cancel" comes last even after a successful write.
test.each([
  ['is written', 1, 20, true, true, ['write', 'cancel']],
  ['is not read without a ticket', null, 0, true, false, []],
  ['is dropped when its view has closed', 1, 20, false, false, ['cancel']],
  ['is refused when it is huge', 1, 8000, true, 'Image dimensions are too large', ['cancel']],
  ['fails when it is no image', 1, '"', true, 'Image could not be decoded', ['cancel']],
])('a copied image %s', async (_, ticket, size, isCurrent, outcome, expected) => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}"/>`
  const calls: string[] = []
  Object.assign(desktopBridge.clipboard, {
    beginImageCopy: async () => ticket,
    readImageSource: async () => ({ ok: true, mime: 'image/svg+xml', data: new TextEncoder().encode(svg) }),
    // The second byte of a PNG is "P", so true also shows that the SVG was converted.
    writeImage: async (png: Uint8Array) => calls.push('write') > 0 && png[1] === 'P'.charCodeAt(0),
    cancelImageCopy: async () => calls.push('cancel'),
  })
  const copied = copyImageToClipboard(
    () => readImagePng('a.svg'),
    {},
    () => isCurrent,
  )
  // A failure becomes its message, so one comparison covers results and errors.
  expect(await copied.catch((error: Error) => error.message)).toBe(outcome)
  expect(calls).toEqual(expected)
})
