/*
 * Builds short drawings that multiply when painted, and large or odd ones that do not, and checks
 * that the two kinds are told apart.
 */
import { expect, test } from 'vitest'
import { isEndlessDrawing } from './endlessDrawing'

/**
 * Joins levels 0 to 8, each of which refers to the next; the last reference ends at the single
 * path "a9".
 */
const levels = (part: (level: number) => string): string =>
  `<svg xmlns="http://www.w3.org/2000/svg">${Array.from({ length: 9 }, (_, level) => part(level)).join('')}<path id="a9"/></svg>`
/**
 * Ten uses on each of nine levels paint that path 10 ** 9 times, far above the limit of a million
 * shapes.
 */
const uses = levels((level) => `<g id="a${level}">${`<use href="#a${level + 1}"/>`.repeat(10)}</g>`)

test.each([
  ['uses', uses],
  ['escaped uses', uses.replaceAll('href="#', `href='&#x23;`).replaceAll('"/>', `'/>`)],
  ['masks', levels((l) => `<mask id="a${l}">${`<path mask="url(#a${l + 1})"/>`.repeat(10)}</mask>`)],
  [
    'clip paths by class',
    `<svg><style>${levels((l) => `.c${l}{clip-path:url(#a${l + 1})}`)}</style></svg>${levels(
      (l) => `<clipPath id="a${l}">${`<path class="x c${l}"/>`.repeat(10)}</clipPath>`,
    )}`,
  ],
  ['rules', `<svg><style>${'*{mask:url(#a)}'.repeat(50_000)}</style>${'<g/>'.repeat(50_000)}</svg>`],
  ['entities', `<!DOCTYPE svg [<!ENTITY a "<use href='#b'/>">]><svg>&a;</svg>`],
])('a drawing without end is found by its %s', (_, markup) => {
  // The case of the rules repeats nothing: 50,000 rules times 50,000 shapes exceed the allowed
  // comparisons.
  expect(isEndlessDrawing(markup)).toBe(true)
})

test.each([
  [
    'many shapes with a gradient',
    `<svg><linearGradient id="g"><stop/></linearGradient>${'<path fill="url(#g)"/>'.repeat(50_000)}</svg>`,
  ],
  ['a shape within itself', '<svg><g id="a"><use href="#a"/><use href="#a"/></g></svg>'],
  ['a drawing that breaks off', `<svg>${'<!-- '.repeat(100_000)}<path id="a" d="`],
  ['namespaces as entities', '<!DOCTYPE svg [<!ENTITY ns "http://www.w3.org/2000/svg">]><svg xmlns="&ns;"/>'],
])('%s can be shown', (_, markup) => {
  // The time counts too, as the long inputs would take far longer if each "<" led to a search
  // through the rest.
  const start = Date.now()
  expect(isEndlessDrawing(markup)).toBe(false)
  expect(Date.now() - start).toBeLessThan(20_000)
})
