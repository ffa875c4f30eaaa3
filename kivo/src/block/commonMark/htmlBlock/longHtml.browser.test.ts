/*
 * Checks that HTML read in parts ends up as the same markup that the sanitiser gives for the whole
 * text, and that a page fills and empties those parts as it scrolls. The first tests drive
 * `LongHtml` by itself: they fill each part by hand, and the number of parts tells whether an
 * element was divided at all. The last two build a page of 400 pixels in height, where layout
 * decides what is filled, so they wait for frames after a scroll or a click before they look.
 */
import '../../../assets/style.css'
import { expect, test } from 'vitest'
import { PREVIEW_SANITIZE_CONFIG } from '../../../config/sanitizeConfig'
import { getCursorCoords } from '../../../selection/cursorCoords'
import { click, frames } from '../../../testing/mouse'
import { TestPage } from '../../../testing/press'
import { sanitize } from '../../../utils/sanitize'
import { LongHtml } from './longHtml'

/** What is taken out or changed, by itself, for where it stands, or for what else there is. */
const HOSTILE = `
loose text &lt;b&gt; <b>bold</b><br>
<img src=x onerror=alert(1) align=right>
<a href=" &#x6A;avascript:x()" target=_blank>a</a>
<svg><script>x()</script><a xlink:href="javascript:x()"><text>a</text></a></svg>
<svg></p><style><a id="</style><img src=1 onerror=alert(1)>">
<svg><mask id=m><rect mask="url(#m)" style="clip-path:url(#m)"/></mask></svg>
<svg><linearGradient id=g></linearGradient><pattern id=p><rect fill="url(#g)"/><rect fill="url(#p)"/></pattern></svg>
<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=alert(1)&gt;">
<form id=a action=x><input name=attributes><button formaction=x>a</button></form>
<form><math><mtext></form><form><mglyph><style></math><img src onerror=alert(1)>
<my-app class="pk-x a" is=b>custom <b>a</b></my-app>
<template><img src=x onerror=x()><p>a</p></template>
<noscript><p title="</noscript><img src=x onerror=alert(1)>">
<style>* { color: red }</style><title>a <b>c</b></title>
<select><option selected>a<selectedcontent></selectedcontent></option><style></select><img src=x onerror=x()>
<div style="columns:2"><div style="columns:3;filter:blur(1px)"><p style="filter:blur(2px)">a</p></div></div>
<table>loose<tr><td colspan=900 rowspan=900><table><tr><td colspan=3 rowspan=9999>a</table></table>
<!-- a <b> comment --><!--><img src=x onerror=x()>-->
<p id=pk-x class="pk-active a" title="--><img src=x onerror=x()>">unclosed <b><i>formats
<xp>a tag that is being written
</div>`
  .trim()
  .split('\n')
/**
 * The tags stay open, so the lines put behind them land in the innermost element. The one with
 * `<tbody` gets rows instead of paragraphs.
 */
const AROUND = `<div>
<div style="columns:2"><section style="filter:blur(1px)">
<ul>
<details open><summary>a</summary>
<table><tr><td><div>
<table valign=top><thead><tr><td>a</thead><tbody class="pk-x a">
<div><form>
<svg><foreignObject><div>`.split('\n')

/** The same numbers in each run. */
function* numbers(): Generator<number, never> {
  // Yields 1, 48271, 182605794 and so on. The state stays below the modulus, so the product stays
  // near 1e14 at most, which a number holds exactly.
  for (let state = 1; ; state = (state * 48_271) % 2_147_483_647) yield state
}

test('what is read in parts is as safe as what is read at once, and loses no more', () => {
  const random = numbers()
  const oneOf = (texts: readonly string[]): string => texts[random.next().value % texts.length] ?? ''
  let parts = 0
  for (let run = 0; run < 100; run += 1) {
    const few = [oneOf(HOSTILE), oneOf(HOSTILE)]
    const around = oneOf(AROUND)
    const isTable = around.includes('<tbody')
    const lines = Array.from({ length: isTable ? 2100 : 700 }, (_, index) =>
      index % 9 === 0 ? oneOf(few) : `<p>${index}</p>`,
    )
    const html = around + (isTable ? lines.map((line) => `<tr><td>${line}`) : lines).join('\n')
    parts += expectSameInParts(html)
  }
  // If nothing were divided, each comparison would hold without having tested any part.
  expect(parts).toBeGreaterThan(100)
})

test('the parts of a list go on with its numbers', () => {
  const view = document.createElement('div')
  const long = new LongHtml(() => {})
  view.append(long.read(`<ol start=5>${'<li>a</li>\n'.repeat(350)}</ol>`, false))
  const parts = [...view.querySelectorAll<HTMLElement>('.pk-html-part')]
  for (const part of parts) long.fill(part)
  // 350 items make parts of 100, 100, 100 and 50, so the first items count 5, 5 + 100, 5 + 200 and
  // 5 + 300. The later parts have no items to ask until they are filled.
  expect(parts.map((part) => part.querySelector('li')?.value)).toEqual([5, 105, 205, 305])
})

const paragraphs = (count: number): string => '<p>a</p>'.repeat(count)

// A form answers `form.matches` with its field of that name, and calling that would throw. The 90
// paragraphs put the form behind the 80th element, from where on `contentsOfParts` asks whether
// something floats.
test.each([
  [
    'parentElement',
    '<form><input name=childElementCount><input name=parentElement><input name=parentElement>',
  ],
  ['matches', `${paragraphs(90)}<form><input name=matches></form>${paragraphs(300)}`],
  ['nextSibling', `<input form=f name=nextSibling>${paragraphs(90)}<form id=f></form>${paragraphs(300)}`],
])('a field named %s does not pass for that property of its form', (_, html) => {
  expectSameInParts(html)
})

test.each([
  ['placed in the whole element', `<div>${paragraphs(400)}<p style="position: absolute; top: 0">a</p>`],
  ['held in sight within it', `<div><p style="position:sticky;top:0">a</p>${paragraphs(400)}`],
  [
    'painted with colours from another drawing',
    `<div><svg><rect fill="url(#g)"/></svg>${paragraphs(400)}<svg><linearGradient id="g"/></svg>`,
  ],
  ['numbered', `<ul style="list-style: decimal">${'<li>a</li>'.repeat(400)}</ul>`],
  ['as high as several rows', `<table><tr><td rowspan=2>a${'<tr><td>a'.repeat(2500)}</table>`],
])('what is %s keeps that element in one piece', (_, html) => {
  // Each sample is long enough to be divided, with 400 children or 2501 rows, so 0 means that a
  // rule kept it whole.
  expect(expectSameInParts(html)).toBe(0)
})

// Each of the 400 nested divs ends in 300 paragraphs, so each is long and holds all those further
// in. `isStack` refuses holders with 24 ancestors or more before anything inside is searched. In
// the drawing, the pattern for `url(` gives up after nine characters without a `#`, so 200,000 of
// them cost linear time.
test.each([
  [
    'long elements within one another',
    `${'<div>'.repeat(400)}${paragraphs(9000)}${`${'<p>'.repeat(300)}</div>`.repeat(400)}`,
  ],
  [
    'a drawing that names its colours often',
    `<div>${paragraphs(300)}<svg>${'<path fill="url(#g)"/>'.repeat(20_000)}<path id=g d="${'url('.repeat(200_000)}"/>`,
  ],
])('%s takes little longer than when it is read at once', (_, html) => {
  const time = (run: () => unknown): number => {
    const start = performance.now()
    run()
    return performance.now() - start
  }
  const atOnce = time(() => sanitize(html, PREVIEW_SANITIZE_CONFIG, false))
  // The bound is a multiple of what the same machine has just needed, so it does not depend on how
  // fast that is.
  expect(time(() => new LongHtml(() => {}).read(html, false))).toBeLessThan(4 * atOnce)
})

/** Returns the number of parts. */
function expectSameInParts(html: string): number {
  const long = new LongHtml(() => {})
  const view = document.implementation.createHTMLDocument().createElement('div')
  view.append(long.read(html, false))
  // `LongHtml` adds this row for the column widths; the source has no such row, so it would spoil
  // the comparison.
  for (const row of view.querySelectorAll('.pk-widest-texts')) row.remove()
  let parts = 0
  // Looked up anew each time, because a filled part may itself hold parts. Unwrapping takes a part
  // out of the search, so the loop comes to an end.
  for (let part = partIn(view); part; part = partIn(view), parts += 1) {
    long.fill(part)
    part.replaceWith(...part.childNodes)
  }
  expect(view.innerHTML, html).toBe(sanitize(html, PREVIEW_SANITIZE_CONFIG, false))
  return parts
}

const partIn = (view: Element): HTMLElement | null => view.querySelector<HTMLElement>('.pk-html-part')

test('a part of a long HTML block is there as soon as the window or a link leads to it', async () => {
  const lines = Array.from({ length: 3000 }, (_, index) => `<h2 id="v${index}">${index}</h2>\nloose text`)
  const page = new TestPage(`|x\n\n<div>\n${lines.join('\n')}\n</div>`)
  const view = page.kivo.domNode
  Object.assign(view.style, { height: '400px', minHeight: '0', overflow: 'auto' })
  await frames()
  expect(view.querySelectorAll('h2').length).toBeLessThan(1000)
  // Nothing has scrolled towards heading 2000, so the search itself has to bring its part in.
  expect(page.kivo.findAnchor('v2000')?.textContent).toBe('2000')

  view.scrollTop = view.scrollHeight
  await frames()
  const { left, bottom } = view.getBoundingClientRect()
  const seen = document.elementFromPoint(left + 50, bottom - 200)
  expect(seen?.closest('.pk-html-part')?.textContent).toContain('2999')

  // A click leads to where its source says the same.
  const inView = ({ top }: DOMRect) => top > view.getBoundingClientRect().top
  const heading = [...view.querySelectorAll('h2')].find((shown) => inView(shown.getBoundingClientRect()))
  const place = heading?.getBoundingClientRect() ?? new DOMRect()
  // One pixel inside the left edge puts the caret before the first digit. For heading 2990 the
  // source line then reads `<h2 id="v2990">x2990</h2>` once x is typed.
  await click([place.left + 1, place.top + place.height / 2])
  await frames()
  const { top } = getCursorCoords() ?? new DOMRect()
  expect(top).toBeGreaterThan(view.getBoundingClientRect().top)
  expect(top).toBeLessThan(bottom)
  await page.press('"x"')
  const source = page.kivo.editor.activeContentBlock?.text.split('\n')
  expect(source?.find((line) => line.includes('>x'))).toContain(`>x${heading?.textContent}</h2>`)
  page.close()
})

test('of a long table only the rows near the window are laid out, in columns as wide as for all of them', async () => {
  const rows = Array.from(
    { length: 2000 },
    (_, index) => `<tr><td>${index}<td>${'a word '.repeat(index % 9)}`,
  )
  // The last row, far from the window at first, has the longest text of the first column. Its
  // width must count from the start.
  const table = `<table>${rows.join('\n')}<tr><td>the longest<td>anEvenLongerWord</table>`
  const page = new TestPage(`|x\n\n${table}`)
  const view = page.kivo.domNode
  Object.assign(view.style, { height: '400px', minHeight: '0', overflow: 'auto' })
  await frames()
  // The same table in one piece, laid out in the same place, gives the width to expect. It is
  // removed before the scrolling, or its rows would be counted too.
  const whole = document.createElement('div')
  whole.innerHTML = table
  view.querySelector('.pk-html-preview')?.append(whole)
  // Takes the first row of each filled part, so a part with columns of its own width would show up
  // as a second value in the set.
  const widths = () =>
    [...view.querySelectorAll('tr:first-child')].map(({ children }) => children[0]?.clientWidth)
  const width = whole.querySelector('td')?.clientWidth
  whole.remove()

  const { left, top } = view.getBoundingClientRect()
  const seen = () => document.elementFromPoint(left + 50, top + 200)?.closest('tr')
  // Each step is longer than the view is high, first down and then back up, so rows that were
  // emptied have to return as well.
  for (const distance of [...Array(40).fill(900), ...Array(40).fill(-700)]) {
    view.scrollTop += distance
    await frames()
    expect(new Set(widths())).toEqual(new Set([width]))
    expect(seen()?.textContent).toMatch(/^\d/)
    // Of 2001 rows. Without emptying the parts left behind, the count would grow with the distance
    // scrolled.
    expect(view.querySelectorAll('tr').length).toBeLessThan(800)
  }
  page.close()
})
