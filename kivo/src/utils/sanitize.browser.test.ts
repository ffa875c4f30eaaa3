/*
 * Runs hostile and ordinary HTML through `sanitize` in a real browser, whose own parser, layout
 * and painting decide the outcome. Some tests compare the resulting markup, others put it into an
 * element and read what the browser makes of it, and one attaches it to the page and takes the
 * time. Small builders make short sources whose cost multiplies with each level. Tests with
 * ordinary content stand beside them, so that a stricter limit cannot pass unnoticed.
 */
import { describe, expect, test } from 'vitest'
import { EXPORT_SANITIZE_CONFIG, PREVIEW_SANITIZE_CONFIG } from '../config/sanitizeConfig'
import { sanitize } from './sanitize'

// In the first case `escapeInBlockHtml` turns only the pair of title tags into text, and the `<b>`
// between them stays markup. In the last, `disarm` takes out the property under its name without
// the prefix.
test.each([
  ['<title>a <b>c</b></title>', '&lt;title&gt;a <b>c</b>&lt;/title&gt;'],
  ['<b onclick="x()" contenteditable>a</b>', '<b>a</b>'],
  ['<a href="javascript:x()">a</a>', '<a>a</a>'],
  ['<p style="color: red; -webkit-app-region: drag">a</p>', '<p style="color: red;">a</p>'],
])('%s', (html, safe) => {
  expect(sanitize(html, PREVIEW_SANITIZE_CONFIG, false)).toBe(safe)
})

describe('no style sheet of a document reaches the application', () => {
  // Three of these get past `escapeInBlockHtml` as live tags and are left to the sanitiser: the
  // `<` within an attribute, which its pattern does not match, the sheet that is never closed, and
  // the one inside a title, whose content is copied as it is.
  test.each([
    '<STYLE>* { color: red }</STYLE>',
    '<style title=">">* { color: red }</style>',
    '<style title="<">* { color: red }</style>',
    '<p>a</p><style>* { color: red }',
    '<title><style>* { color: red }</style></title>',
    '<svg><style>* { color: red }</style></svg>',
  ])('%s', (html) => {
    // Parsing the result once more also finds a sheet that would only come into being on
    // insertion.
    const element = document.createElement('div')
    element.innerHTML = sanitize(html, PREVIEW_SANITIZE_CONFIG, false)
    expect(element.querySelector('style')).toBeNull()
  })
})

test('without HTML everything is text', () => {
  expect(sanitize('<b>a</b>', PREVIEW_SANITIZE_CONFIG, true)).toBe('&lt;b&gt;a&lt;/b&gt;')
})

// The two configurations differ here: the preview keeps the link but drops its address.
test('exported HTML may point to files', () => {
  const html = '<a href="file:///a.md">a</a>'
  expect(sanitize(html, EXPORT_SANITIZE_CONFIG, false)).toBe(html)
  expect(sanitize(html, PREVIEW_SANITIZE_CONFIG, false)).toBe('<a>a</a>')
})

/**
 * Each of nine groups uses the next one ten times, so drawing `a0` alone means drawing `a8` 10^8
 * times.
 */
const uses = Array.from({ length: 9 }, (_, l) => `<g id="a${l}">${`<use href="#a${l + 1}"/>`.repeat(10)}</g>`)
const inSource = (drawing: string) =>
  `data:image/svg+xml;base64,${btoa(`<svg xmlns="http://www.w3.org/2000/svg">${drawing}</svg>`)}`

// In the escaped cases `\64 ` is CSS for the letter "d", which `slice(1)` has cut from "data:". A
// search for the plain address would miss them.
test.each([
  ['a picture', (src: string) => `<img src="${src}">`],
  ['a choice of pictures', (src: string) => `<img srcset="a.png 2x,${src} 1x">`],
  ['a style', (src: string) => `<ul style="list-style-image: url('${src}')"></ul>`],
  ['an escaped style', (src: string) => `<p style="background: url(\\64 ${src.slice(1)})"></p>`],
  [
    'a property of its own',
    (src: string) => `<p style="--a: url(\\64 ${src.slice(1)}); background: var(--a)"></p>`,
  ],
  ['a drawing', (src: string) => `<svg><image href="${src}"></image></svg>`],
  ['a shape', (src: string) => `<svg><path mask="url(${src}#a0)"></path></svg>`],
  ['a table', (src: string) => `<table background="${src}"></table>`],
])('%s shows no drawing without end', (_, show) => {
  const shown = (drawing: string) => sanitize(show(inSource(drawing)), PREVIEW_SANITIZE_CONFIG, false)
  // Base64 hides the drawing itself, but its media type stays readable in the address, so a
  // picture that was kept would show here.
  expect(shown(uses.join(''))).not.toContain('svg+xml')
})

// The counterpart to the test above: a harmless drawing has to come through unchanged, and so does
// a reference in `fill` outside of a pattern.
test('other drawings are shown wherever they stand', () => {
  const src = inSource('<path/>')
  const html =
    `<p style="background: url(&quot;${src}&quot;);"><img src="${src}"></p>` +
    `<svg><image href="${src}"></image><path fill="url(#a)"></path></svg>`
  expect(sanitize(html, PREVIEW_SANITIZE_CONFIG, false)).toBe(html)
})

/**
 * The tags are left open, so the parser puts all twelve inside one another. Two columns at each
 * level can make 2^12 = 4096 of them.
 */
const nested = (style: string): string => `${`<div style="${style}">`.repeat(12)}${'text '.repeat(50)}`
/**
 * Each box is pulled up by 1990 of its 2000 pixels, so two hundred of them lie almost on top of
 * one another.
 */
const stacked = (style: string): string =>
  `<div style="height:2000px;margin-top:-1990px;${style}"><p style="height:3000px">text</p></div>`.repeat(200)
/**
 * Eight patterns, each filling ten paths with the next: one tile of `p0` asks for `p7` 10^7 times.
 */
const patterns = Array.from(
  { length: 8 },
  (_, level) =>
    `<pattern id=p${level} width=1 height=1>${`<path fill="url(#p${level + 1})"/>`.repeat(10)}</pattern>`,
)

test.each([
  ['columns', nested('columns:2')],
  ['columns by width', nested('column-width:9px')],
  ['filters', nested('filter:blur(9px)')],
  ['filters of what lies behind', nested('backdrop-filter:blur(9px)')],
  ['filters of layers', stacked('filter:blur(90px);will-change:transform')],
  ['blended layers', stacked('mix-blend-mode:difference;transform:rotateX(1deg)')],
  ['shadows', `<p style="text-shadow:${'1px 1px 9px red,'.repeat(300)}0 0 red">a</p>`],
  ['spans', `<table>${`<tr>${'<td colspan=1000 rowspan=9999>a</td>'.repeat(10)}</tr>`.repeat(100)}</table>`],
  [
    'columns in a low box',
    `<div style="height:1px;display:flex"><p style="columns:2">${'a<br>'.repeat(2000)}</p></div>`,
  ],
  ['patterns', `<svg>${patterns.join('')}<rect fill="url(#p0)" width=90 height=90 /></svg>`],
])('%s within one another or by the hundred do not stop the window', async (_, html) => {
  // Only an element within the page is laid out and painted, which is what this test measures.
  const element = document.body.appendChild(document.createElement('div'))
  const start = performance.now()
  element.innerHTML = sanitize(html, PREVIEW_SANITIZE_CONFIG, false)
  // Asking for the size forces the layout at once, so that its time counts.
  element.getBoundingClientRect()
  // Painting comes after the script, hence the wait for ten frames.
  for (let frame = 0; frame < 10; frame += 1) await new Promise(requestAnimationFrame)
  expect(performance.now() - start).toBeLessThan(5000)
  element.remove()
})

/**
 * Each shadow is cast by the picture together with the shadows before it, so forty of them double
 * the work forty times.
 */
const shadows = 'drop-shadow(1px 1px 2px red) '.repeat(40)

test.each([
  ['a style', `<p style="filter: ${shadows}">a</p>`],
  ['a property of its own', `<p style="--a: ${shadows}; filter: var(--a)">a</p>`],
  ['an attribute', `<svg><path filter="${shadows}"></path></svg>`],
  ['a drawing', `<svg><filter id="f">${'<feBlend></feBlend>'.repeat(40)}</filter></svg>`],
])('%s has no filter that doubles the work again and again', (_, html) => {
  // The `<filter>` element itself may stay, since without an id nothing can refer to it.
  expect(sanitize(html, PREVIEW_SANITIZE_CONFIG, false)).not.toMatch(/filter[:=]|id=/)
})

test('of a few boxes that scroll, not of hundreds, the browser draws effects anew in each frame', () => {
  const element = document.createElement('div')
  element.innerHTML = sanitize(
    '<p style="opacity: 0.5"><b style="overflow: auto">a</b></p>'.repeat(99),
    PREVIEW_SANITIZE_CONFIG,
    false,
  )
  const faded = Array.from(element.querySelectorAll('p'), ({ style }) => style.opacity !== '')
  // Only the first and the last of the 99 are checked, which leaves open where the limit lies.
  expect([faded[0], faded.at(-1)]).toEqual([true, false])
})

test('what is laid out with care stays as it is', () => {
  const html =
    '<div style="columns: 2; filter: invert(1)"><p style="text-shadow: 0 0 2px red">a</p></div>' +
    '<b style="transform: translate3d(-50%, 9px, 0px) rotate(9deg)">b</b>' +
    '<table><tbody><tr><td colspan="100" rowspan="2">b</td></tr></tbody></table>' +
    '<svg><linearGradient id="g"></linearGradient><pattern id="p"><rect fill="url(#g)" stroke="#fff"></rect></pattern>' +
    '<filter id="f"><feOffset></feOffset><feBlend in2="SourceGraphic"></feBlend></filter></svg>'
  const element = document.createElement('div')
  element.innerHTML = sanitize(html, PREVIEW_SANITIZE_CONFIG, false)
  expect(element.querySelector('div')?.getAttribute('style')).toBe('columns: 2; filter: invert(1)')
  expect(element.querySelector('p')?.style.textShadow).not.toBe('')
  // The move has no depth, so it comes back in its flat form with the same effect.
  expect(element.querySelector('b')?.style.transform).toBe('translate(-50%, 9px) rotate(9deg)')
  expect(element.querySelector('td')?.colSpan).toBe(100)
  // `unnestDefinitions` would write `none` into the style here; a gradient and a plain colour are
  // allowed within a pattern.
  expect(element.querySelector('rect')?.style.fill).toBe('')
  expect(element.querySelector('filter')?.id).toBe('f')
})
