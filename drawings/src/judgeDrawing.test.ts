/*
 * Runs markup through isEndlessFile, first with drawings that must be refused and then with ones
 * that must pass. Most refused ones share a shape: nine levels, each of which names the next one
 * ten times or so, by a use, a mask, a pattern or a rule. The answer does not tell which limit was
 * hit, so a case can also turn true by another error than the one that its name suggests.
 */
import { expect, test } from 'vitest'
import { isEndlessFile } from './endlessPicture'

/**
 * Makes one byte of each character, while the bytes are read as UTF-8. So the markup in these
 * tests has to stay within ASCII.
 */
const isEndless = (markup: string) =>
  isEndlessFile(Uint8Array.from(markup, (character) => character.charCodeAt(0)))
const drawing = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`
const levels = (part: (level: number) => string): string =>
  drawing(`${Array.from({ length: 9 }, (_, level) => part(level)).join('')}<path id="a9"/>`)
const uses = levels((level) => `<g id="a${level}">${`<use href="#a${level + 1}"/>`.repeat(10)}</g>`)
const masks = (mask: (level: number) => string) =>
  levels((l) => `<mask id="a${l}">${`<path class="x c${l}" ${mask(l)}/>`.repeat(10)}</mask>`)
/**
 * Replaces only the first ">", the end of the svg tag, so the style sheet stands before the masks.
 * Rule l finds its paths by the class c and l, as in ".c3" for those in a3.
 */
const styled = (rule: (level: number) => string) =>
  masks(() => '').replace(
    '>',
    `><style>${Array.from({ length: 9 }, (_, level) => rule(level)).join('')}</style>`,
  )
const shadows = 'drop-shadow(1px 1px red) '.repeat(40)

// Some cases never get as far as counting shapes. A set for href, a declared entity and a quoted
// text with braces are refused at sight, and 50,000 rules with as many elements make 2,500 million
// comparisons, where 100 million are allowed.
test.each([
  ['uses', uses],
  ['escaped uses', uses.replaceAll('href="#a', `href='&#x23;%61`).replaceAll('"/>', `'/>`)],
  ['uses that are set later', uses.replaceAll('<use href=', '<set attributeName="href" to=')],
  ['masks', masks((l) => `mask="url(&quot;#a${l + 1}&quot;)"`)],
  [
    'masks that others inherit',
    levels(
      (l) => `<mask id="a${l}"><g mask="url(#a${l + 1})">${'<path mask="inherit"/>'.repeat(10)}</g></mask>`,
    ),
  ],
  [
    'patterns that others inherit',
    levels((l) => `<pattern id="a${l}"><g fill="url(#a${l + 1})">${'<path/>'.repeat(10)}</g></pattern>`),
  ],
  [
    'markers on each corner',
    levels(
      (l) => `<marker id="a${l}"><path d="M0 0${'h1'.repeat(99)}" marker-mid="url(#a${l + 1})"/></marker>`,
    ),
  ],
  ['clip paths by class', styled((l) => `.c${l}{clip-path:url(#a${l + 1})}`)],
  ['masks by a long selector', styled((l) => `.c${l},${'b,'.repeat(600)}b{mask:url(#a${l + 1})}`)],
  ['masks behind another rule', styled((l) => `.c${l}{b{}mask:url(#a${l + 1})}`)],
  ['masks behind a text', styled((l) => `.c${l}{--a:"} b{";mask:url(#a${l + 1})}`)],
  ['escaped masks', styled((l) => `path.c${l}{mask:u\\72l(&#x23;a${l + 1})}`)],
  ['rules', drawing(`<style>${'*{mask:url(#a)}'.repeat(50_000)}</style>${'<g/>'.repeat(50_000)}`)],
  ['shadows of shadows', drawing(`<path><set attributeName="filter" to="${shadows}"/></path>`)],
  ['shadows of shadows by class', drawing(`<style>.a{filter:${shadows};b{}}</style>`)],
  ['filter that takes each step twice', drawing(`<filter>${'<feBlend/><filter/>'.repeat(40)}</filter>`)],
  ['filter of thousands of steps', drawing(`<filter>${'<feMorphology radius="90"/>'.repeat(2000)}</filter>`)],
  ['columns', drawing(`<foreignObject>${'<p style="columns:3">'.repeat(25)}`)],
  ['columns by class', drawing(`<style>p{column-width:9px}</style><foreignObject>${'<p>'.repeat(25)}`)],
  ['entities', `<!DOCTYPE svg [<!ENTITY a "<use href='#b'/>">]><svg>&a;</svg>`],
  ['declared attributes', `<!DOCTYPE svg [<!ATTLIST use href CDATA "#a1">]>${uses}`],
  ['tags', drawing('<a/>'.repeat(1_100_000))],
])('a drawing without end is found by its %s', (_, markup) => {
  expect(isEndless(markup)).toBe(true)
})

/**
 * Each of the six groups is clipped by c, which counts as 3 shapes: itself, the use and the path.
 * With 20,000 paths, each group adds about 3 × 20,000, so all come to some 380,000, still under
 * the million.
 */
const inGroups = (shapes: string) =>
  `${'<g class="b">'.repeat(6)}${shapes}${'</g>'.repeat(6)}<clipPath id="c"><use href="#a"/></clipPath>`

// These come close to what is refused. The filters have 18 steps each, 9 of them joining, and the
// count starts anew with each filter. The 100,000 open comments cost one search, as reading stops
// at the first that has no end.
test.each([
  [
    'many shapes with a gradient',
    drawing(`<linearGradient id="g"><stop/></linearGradient>${'<path fill="url(#g)"/>'.repeat(50_000)}`),
  ],
  [
    'many shapes in groups that are clipped',
    drawing(`<style><![CDATA[.b{clip-path:url(#c)}]]></style>${inGroups('<path id="a"/>'.repeat(20_000))}`),
  ],
  [
    'hundreds of filters with a dozen steps',
    drawing(`<filter>${'<feOffset/><feBlend in2="SourceGraphic"/>'.repeat(9)}</filter>`.repeat(500)),
  ],
  [
    'boxes beside one another',
    drawing(
      '<style>p{filter:drop-shadow(0 0 red)}</style><foreignObject><p aria-label="Columns: 2" ' +
        'style="display:grid;grid-template-columns:1fr 2fr;column-count:auto;column-gap:9px"/></foreignObject>',
    ),
  ],
  ['a shape within itself', drawing('<g id="a"><use href="#a"/><use href="#a"/></g>')],
  ['a drawing that breaks off', `<svg>${'<!-- '.repeat(100_000)}<path id="a" d="`],
  ['namespaces as entities', '<!DOCTYPE svg [<!ENTITY ns "http://www.w3.org/2000/svg">]><svg xmlns="&ns;"/>'],
  [
    'a rule for hundreds of elements with a hundred thousand addresses',
    drawing(`<style>${'a '.repeat(500)}{mask:${'url(#a)'.repeat(100_000)}}</style>`),
  ],
])('%s can be shown', (_, markup) => {
  const start = Date.now()
  expect(isEndless(markup)).toBe(false)
  // A right answer that comes too late fails as well, since the reading itself must not hold up
  // the window.
  expect(Date.now() - start).toBeLessThan(20_000)
})
