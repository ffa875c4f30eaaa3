/*
 * Checks in a real layout that content with odd styles or formulas paints nothing over the blocks
 * beside it, and that ordinary content is left without a frame. Markdown is exported to a whole
 * page and shown in an iframe; its pixels are then compared with the positions of its paragraphs.
 */
import { afterEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { MarkdownToHtml } from './markdownToHtml'

const frame = document.createElement('iframe')
frame.style.cssText = 'width: 400px; height: 500px; border: 0'
// Taking the frame out makes the next `appendChild` load it anew, which is the event that `show`
// waits for.
afterEach(() => frame.remove())

/** Shows the exported page, and returns its article. */
async function show(markdown: string): Promise<Element> {
  frame.srcdoc = await new MarkdownToHtml(markdown).generate()
  await new Promise((resolve) => document.body.appendChild(frame).addEventListener('load', resolve))
  const article = frame.contentDocument?.querySelector('article')
  if (!article) throw new Error('There is no article')
  return article
}

/** The rows of the frame in which something is red. */
async function redRows(): Promise<number[]> {
  const picture = new Image()
  picture.src = `data:image/png;base64,${await page.screenshot({ element: frame, save: false })}`
  // An image that is not decoded yet would draw nothing on the canvas.
  await picture.decode()
  const { clientWidth: width, clientHeight: height } = frame
  const context = new OffscreenCanvas(width, height).getContext('2d')
  // Scaled to the size of the frame, a row of the picture is one CSS pixel on any screen, so that
  // rows compare with `getBoundingClientRect`.
  context?.drawImage(picture, 0, 0, width, height)
  // A pixel takes four values, red first and green next. White has 255 in both and does not count;
  // pure red has 255 and 0.
  const isRed = (value: number, at: number, row: Uint8ClampedArray) =>
    at % 4 === 0 && value > 200 && Number(row[at + 1]) < 80
  return [...Array(height).keys()].filter((y) => context?.getImageData(0, y, width, 1).data.some(isRed))
}

const COVER = 'position:fixed;inset:0;background:red'

test.each([
  `a <b style="${COVER}">b</b>`,
  `a <b class="katex"><b style="${COVER}">b</b></b>`,
  `a <b class="katex"><b class="katex-html"><b class="base">b<b style="${COVER}"></b></b></b></b>`,
  '<div><div style="margin:-40px 0;height:120px;background:red"></div></div>',
  '<div style="height:9px"><div style="height:120px;background:red"></div></div>',
  '<div style="background:red;box-shadow:0 0 0 60px red">a</div>',
  'a <b style="padding:60px 0;background:red">b</b>',
  `a <b style="color:red;font-size:40px">b${'\u0323'.repeat(30)}</b>`,
  'a <sup style="font-size:200px;background:red">b</sup>',
  '<div><svg height=9 overflow=visible><rect y=-90 width=90 height=200 fill=red /></svg></div>',
  String.raw`a $\color{red}\smash{\rule[-9em]{9em}{18em}}$`,
  String.raw`a $\color{red}\rule{1em}{1em}\kern4em\llap{\smash{\raisebox{3em}{\rule{3em}{1em}}}}$`,
  String.raw`a $\color{red}\rule{1em}{1em}\\[-5em]\rule{9em}{5em}$`,
  '$$\na\\tag{\\color{red}\\rule{3em}{9em}}\n$$',
])('%j draws nothing over its neighbours', async (markdown) => {
  const article = await show(`Above\n\n${markdown}\n\nBelow`)
  const top = article.firstElementChild?.getBoundingClientRect().bottom ?? 0
  const bottom = article.lastElementChild?.getBoundingClientRect().top ?? 0
  const rows = await redRows()
  // If the styles were lost on the way there would be no red at all, and the check below would
  // pass without testing anything.
  expect(rows).not.toEqual([])
  // An edge may fall within a pixel. With `top` at 50.4, row 50 may be red, while row 49 may not.
  expect(rows.filter((y) => y < top - 1 || y > bottom)).toEqual([])
})

test.each([
  '<img align=right style="width:9px;height:9px;margin:0 auto;border:1px solid">\n\na',
  '<div style="page-break-after:always"></div>',
  '<p style="text-align:center;padding:1em">a <b style="color:red">b</b><sup><a href="#c">c</a></sup></p>',
  'a $\\sqrt{\\frac{b}{c^2}}$\n\n$$\nd\\\\[2pt]\\overbrace{e}\\tag{1}\n$$',
  'Việt น้ำที่ ཧྐྵྨླྺྼྻྂ',
  '> [!NOTE]\n> - [x] a',
])('%j needs no frame', async (markdown) => {
  expect((await show(markdown)).querySelector('[style*="contain"]')).toBeNull()
})

test('pictures side by side share one frame', async () => {
  const article = await show('<img style="opacity:.5" width=9 height=9>\n<img width=9 height=9>')
  // One number for each child of the article: `[2]` is a single child that holds two elements.
  expect(Array.from(article.children, ({ children }) => children.length)).toEqual([2])
})
