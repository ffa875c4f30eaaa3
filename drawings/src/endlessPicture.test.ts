/*
 * Checks that a drawing of a thousand million shapes is refused however a data address encodes it.
 * The small builders turn markup into bytes, bytes into an address and an address into another
 * drawing, so the cases can stack them. The answer true also stands for a picture that takes too
 * long to read.
 */
import { expect, test } from 'vitest'
import { isEndlessPicture } from './endlessPicture'

/**
 * Each group uses the next one ten times, and a use counts as a shape itself. So ä8 stands for 1 +
 * 10 × 2 = 21 shapes, ä7 for 221 and ä3 for 2,222,221, which is over the limit of a million.
 */
const groups = Array.from(
  { length: 9 },
  (_, l) => `<g id="ä${l}">${`<use href="#ä${l + 1}"/>`.repeat(10)}</g>`,
)
const drawing = `<svg xmlns="http://www.w3.org/2000/svg">${groups.join('')}<path id="ä9"/></svg>`
const inUtf8 = (text: string) =>
  encodeURIComponent(text).replace(/%(..)/g, (_, code: string) => String.fromCharCode(Number(`0x${code}`)))
const inUtf16 = (text: string) =>
  Array.from(text, (letter) =>
    String.fromCharCode(letter.charCodeAt(0) & 255, letter.charCodeAt(0) >> 8),
  ).join('')
const inBase64 = (text: string, type = 'image/svg+xml;base64', encode = inUtf8) =>
  `data:${type},${btoa(encode(text))}`
/** Each level has to escape what the ones in it have escaped. */
const withinOthers = (levels: number): string =>
  levels === 0
    ? 'a'.repeat(1_000_000)
    : image(`data:image/svg+xml,${withinOthers(levels - 1).replace(/[%"<]/g, encodeURIComponent)}`)
const image = (address: string) => `<svg xmlns="http://www.w3.org/2000/svg"><image href="${address}"/></svg>`

// The 200 levels within one another hold a million characters each, which costs 62,500 steps a
// level, so the budget of 3,000,000 runs out before the fiftieth.
test.each([
  ['text', `data:image/svg+xml,${drawing.replaceAll('#', '%23')}`],
  ['text with a loose mark', `data:image/svg+xml,<!-- 100% -->${encodeURIComponent(drawing)}`],
  ['base64', inBase64(drawing)],
  [
    'an address with blanks and capitals',
    ` DA\nTA${inBase64(drawing, ' image/SVG+xml ;a=b; base64 ').slice(4)}`,
  ],
  ['UTF-16', inBase64(`\ufeff${drawing}`, undefined, inUtf16)],
  ['another drawing', inBase64(image(inBase64(drawing)))],
  [
    'a style of another drawing',
    inBase64(`<svg><style>a{b:image-set("${inBase64(drawing)}" 1x)}</style></svg>`),
  ],
  ['hundreds of others within one another', inBase64(withinOthers(200))],
  [
    'another drawing, as text',
    inBase64(
      image(
        `data:image/svg+xml,${drawing.replaceAll('#', '%23')}`
          .replaceAll('"', '&quot;')
          .replaceAll('<', '&lt;'),
      ),
    ),
  ],
])('a drawing without end is found in %s', (_, address) => {
  expect(isEndlessPicture(address)).toBe(true)
})

test('other pictures are none', () => {
  for (const address of [inBase64('<svg/>'), inBase64(drawing, 'image/png;base64'), 'data:', 'a.svg', ''])
    expect(isEndlessPicture(address)).toBe(false)
})
