/*
 * Opens long paragraphs in a real page and checks that they behave as one undivided text, although
 * they stand in passages of which those far from the window are left undrawn. The tests share one
 * page variable, which has to be set before anything is pressed and is closed after each test.
 * Seams are read from the page once, at opening, so after typing or a change of width they tell
 * where passages met before. Drawing and fitting of lines go on in later frames, which is why many
 * tests wait for frames or poll before they read the page.
 */
import '../assets/style.css'
import { afterEach, expect, test } from 'vitest'
import type { Content } from '../block/base/content'
import { resolveEndpoint } from '../selection/dom'
import { frames } from '../testing/mouse'
import { TestPage } from '../testing/press'
import { getNodeAndOffset } from './pagePosition'
import { parseInline } from './parseInline'

let page: TestPage
afterEach(() => page.close())

/** Opens a long paragraph, and returns it with the places at which its passages meet. */
function openLong(text: string): { readonly content: Content; readonly seams: readonly number[] } {
  // The leading bar is not part of the text: tests below compare the content with the text alone.
  page = new TestPage(`|${text}`)
  const content = page.kivo.editor.scrollPage?.firstContentInDescendant()
  if (!content) throw new Error('The document has no text')
  let end = 0
  // Sums up the lengths of the passages. Lengths of 6000, 5900 and 400 would give the ends 6000,
  // 11900 and 12300, of which the last is the end of the text and no seam. A text that is not
  // divided has no passages and gives no seams.
  const seams = [...content.domNode.querySelectorAll('.pk-passage')].map(({ textContent }) => {
    end += textContent.length
    return end
  })
  return { content, seams: seams.slice(0, -1) }
}

const repeat = (count: number, part: (index: number) => string): string =>
  Array.from({ length: count }, (_, index) => part(index)).join('')

/**
 * Each line has 27 characters, a number and a line break. With the last break trimmed, that makes
 * 12,289 characters.
 */
const POEM = repeat(400, (index) => `a line of a **long** poem, ${index}\n`).trimEnd()

test.each([
  ['a poem', POEM],
  ['a paragraph of links', repeat(1500, (index) => `[${index}](u) `).trimEnd()],
  ['a paragraph with tags of line breaks', 'word<br>'.repeat(2000)],
  ['a paragraph without line breaks', 'some words and others. '.repeat(6000).trimEnd()],
  ['the address of a picture that it holds', `[s]: data:image/png;base64,${'iVBORw0K'.repeat(5000)}`],
  ['a format around thousands of others', `*${repeat(5000, (index) => `**${index}** `)}a*`],
  ['a text without blanks', '長い文章。'.repeat(20_000)],
  ['a heading of backslashes', `# ${'\\'.repeat(100_000)}`],
  ['character references without blanks', '&amp;'.repeat(20_000)],
])('of %s, only what is near the window is drawn, and places map at its seams', (_, text) => {
  const { content, seams } = openLong(text)
  expect(seams.length).toBeGreaterThan(1)
  expect([...content.domNode.querySelectorAll('.pk-passage')].at(-1)?.childElementCount).toBe(0)
  // A seam is both the end of one element and the start of the next, so an offset there has two
  // possible positions in the page. Both neighbours are tried too, so that a slip by one shows.
  const offsets = seams.flatMap((seam) => [seam - 1, seam, seam + 1])
  const returned = (): unknown[] =>
    offsets.map((offset) => {
      const place = getNodeAndOffset(content.domNode, offset)
      return resolveEndpoint(place.node, place.offset)?.offset
    })
  expect(returned()).toEqual(offsets)
  // The caret changes what is drawn around it, so the same offsets have to map again through other
  // nodes.
  content.setCursor(seams[1] ?? 0, seams[1] ?? 0, true)
  expect(returned()).toEqual(offsets)
})

test.each(['`a`', '*a* ', '**a*b*** '])(
  'a cell with thousands of %s shows its source, and can be written in',
  async (format) => {
    const text = format.repeat(5000).trimEnd()
    // A bar divides cells here, so another sign marks the place behind the text where the letter
    // is typed.
    page = new TestPage(`| a |\n| - |\n| ${text}¦ |`)
    const cell = [...page.kivo.domNode.querySelectorAll('td')].at(-1)
    // Drawn formats would need at least one element each, thus thousands. So few mean that the
    // source stands there as text.
    expect(cell?.querySelectorAll('*').length).toBeLessThan(10)
    await page.press('"x"')
    expect(cell?.textContent).toBe(`${text}x`)
    page.expectAllCanBeUndone()
  },
)

test('the caret crosses a seam as it does any line, and what is typed there stands where it was typed', async () => {
  const { content, seams } = openLong(POEM)
  const [seam = 0] = seams
  const caret = (): number | undefined => content.getCursor()?.focus.offset
  content.setCursor(seam - 1, seam - 1, true)
  await page.press('ArrowRight')
  expect(caret()).toBe(seam)
  // The x goes in before the last character of the passage, and the arrow then steps over that
  // character, so the caret stands at seam + 1. Down and up have to lead back to the same place.
  await page.press('ArrowLeft "x" ArrowRight ArrowDown ArrowUp')
  expect(caret()).toBe(seam + 1)
  // Backspace takes the character that stood before the seam, so x, y and the new line break
  // replace it in the expected text.
  await page.press('Backspace "y" Shift+Enter')
  expect(content.text).toBe(`${POEM.slice(0, seam - 1)}xy\n${POEM.slice(seam)}`)
  page.expectAllCanBeUndone()
})

test.each([
  ['in a format', 22_504],
  ['behind a format', 22_508],
])('a long text that is split %s, typed in and joined is read as a new one', async (_, place) => {
  // Adding 1000 keeps all numbers at four digits, so each piece with its blank takes 9 characters.
  // Piece 2500 starts at 22,500: the place 22,504 lies between the digits of 3500, and 22,508
  // right behind its closing marks.
  const { content } = openLong(repeat(5000, (index) => `**${index + 1000}** `).trimEnd())
  const { editor } = page.kivo
  content.setCursor(place, place, true)
  for (const keys of ['Enter', '"x y" ArrowUp "z"', 'ArrowDown Home Backspace', '"a" Enter', 'Backspace']) {
    await page.press(keys)
    // After each step the tokens of all texts are compared with those of a fresh parse, so a wrong
    // token shows at the keys that caused it.
    for (let text = editor.scrollPage?.firstContentInDescendant(); text; text = text.nextContentInContext())
      expect(editor.inlineEngine.tokensOf(text), keys).toEqual(parseInline(text.text))
  }
  page.expectAllCanBeUndone()
})

test('of a text that is joined to a long one, only the start is drawn', () => {
  const { content } = openLong(POEM)
  content.replaceText(`${POEM}\n${POEM}`)
  expect([...content.domNode.querySelectorAll('.pk-passage')].at(-1)?.childElementCount).toBe(0)
})

test('empty paragraphs come and go above a long text without drawing it anew', async () => {
  const { content, seams } = openLong(POEM.repeat(3))
  const seam = seams[10] ?? 0
  const passages = (): Element[] => [...document.querySelectorAll('.pk-passage')]
  content.setCursor(seam + 5, seam + 5, true)
  await page.press('Enter')
  const below = passages()
  // Two empty paragraphs come and go above the lower part. The elements are compared by identity,
  // so a passage that was built anew would fail even with the same content.
  await page.press('Enter Enter Backspace Backspace')
  expect(passages().every((passage, index) => passage === below[index])).toBe(true)
  await page.press('Backspace')
  expect(content.text).toBe(POEM.repeat(3))
  page.expectAllCanBeUndone()
})

const LINE = 'a line of a poem\n'

// A line has 17 characters with its break, and the seam is the start of a line. Up from there
// leads 17 back, and left only over the break. From seam - 1, the end of a line, down leads 17 on
// to the end of the next.
test.each([
  ['ArrowUp', 0, -LINE.length],
  ['ArrowLeft', 0, -1],
  ['Shift+ArrowDown', -1, LINE.length],
  ['Control+Backspace', 0, -1],
])('at a seam that the window has left, %s does what it does in sight', async (keys, distance, moved) => {
  const { content, seams } = openLong(`${LINE.repeat(3000)}end`)
  const place = (seams[3] ?? 0) + distance
  content.setCursor(place, place, true)
  await frames()
  // Takes the seam out of the window while the caret stays there, so the key has to work where the
  // browser may have skipped the layout.
  scrollTo(0, 0)
  await frames()
  await page.press(keys)
  expect(content.getCursor()?.focus.offset).toBe(place + moved)
})

test('a passage that comes near with its first composed letter leaves it to the input method', async () => {
  const { content, seams } = openLong(`${LINE.repeat(3000)}end`)
  await frames()
  const [, , , place = 0] = seams
  content.setCursor(place, place, true)
  // No frame is awaited after the caret is set, so the passage comes near while the composition
  // begins. It ends as one character, hence place + 1.
  await page.press('<n に 日>')
  expect(content.getCursor()?.focus.offset).toBe(place + 1)
})

// The factor scatters the numbers, as in 0, 919, 838, 757, so that words differ in length and
// lines break at uneven places.
test.each([
  ['words', repeat(30_000, (index) => `${(index * 7919) % 1000} `)],
  [
    'Chinese with a few blanks',
    repeat(1000, (index) => `有${'字'.repeat(index % 7)} ab${'，这也是一段'.repeat(9)}。`),
  ],
])(
  'a passage of %s in the window ends where a line of the whole text does, also when its lines have changed',
  async (_, text) => {
    const { content } = openLong(text.trimEnd())
    const { domNode } = content
    const [first, second] = domNode.querySelectorAll('.pk-passage')
    /** How far from the edge the second passage would begin if the text were not divided. */
    const indent = (): number => {
      // The copy has the same class and width, so its lines break as those of the whole text
      // would. Being positioned absolutely, it does not push the real text about.
      const undivided = document.createElement('span')
      undivided.className = domNode.className
      undivided.textContent = content.text
      undivided.style.cssText = `position: absolute; top: 0; width: ${domNode.getBoundingClientRect().width}px`
      domNode.after(undivided)
      const range = document.createRange()
      const start = first?.textContent.length ?? 0
      range.setStart(undivided.firstChild ?? undivided, start)
      range.setEnd(undivided.firstChild ?? undivided, start + 1)
      // At a break the character may have a box on either side, and the last is the one on the new
      // line. Without a box the result is not a number, which fails the comparison with 0.
      const { left = Number.NaN } = [...range.getClientRects()].at(-1) ?? {}
      const distance = left - undivided.getBoundingClientRect().left
      undivided.remove()
      return Math.round(distance)
    }
    /** Until it has been laid out, the browser guesses where it is. */
    const indentInWindow = async (): Promise<number> => {
      second?.scrollIntoView()
      await frames()
      return indent()
    }
    await expect.poll(indentInWindow).toBe(0)
    // Typing shortly before the seam moves the line ends behind it, so the seam has to follow
    // after each word.
    const place = (first?.textContent.length ?? 0) - 100
    content.setCursor(place, place, true)
    for (const word of ['12', '3', '45678', '9']) {
      await page.press(`"${word}"`)
      await expect.poll(indent).toBe(0)
    }
  },
)

test('the caret stays at its letter when lines before it move from one passage to the next', async () => {
  const { content, seams } = openLong(repeat(30_000, (index) => `${(index * 7919) % 1000} `).trimEnd())
  const place = (seams[0] ?? 0) + 300
  content.setCursor(place, place, true)
  const [, second] = content.domNode.querySelectorAll('.pk-passage')
  const before = second?.textContent.length
  // A narrower text breaks at other places, so the seam moves and the caret's letter may change
  // its passage. The changed length of the second passage shows that this has happened.
  content.domNode.style.width = '333px'
  const lengthInWindow = async (): Promise<number | undefined> => {
    second?.scrollIntoView()
    await frames()
    return second?.textContent.length
  }
  await expect.poll(lengthInWindow).not.toBe(before)
  await page.press('"x"')
  expect(content.text.slice(0, place + 1).at(-1)).toBe('x')
})

test('the passages behind a key stay as they are', async () => {
  const { content } = openLong(POEM)
  content.setCursor(5, 5, true)
  const before = [...content.domNode.querySelectorAll('.pk-passage')]
  await page.press('"x"')
  expect([...content.domNode.querySelectorAll('.pk-passage')]).toEqual(before)
})

/** How far from the edge each passage in the window would begin if they all stood in one run of lines. */
function indentsOf({ domNode }: Content): number[] {
  const undivided = document.createElement('span')
  undivided.className = domNode.className
  undivided.style.cssText = `position: absolute; top: 0; width: ${domNode.getBoundingClientRect().width}px`
  const passages = [...domNode.querySelectorAll('.pk-passage')].filter(
    (one) => one.getBoundingClientRect().top < innerHeight,
  )
  const copies = passages.map((passage) => {
    const copy = passage.cloneNode(true)
    if (!(copy instanceof HTMLElement)) throw new Error('A passage is an element')
    // Replaces the styles of the copies, so that they flow on from one another. A passage that
    // ended in the middle of a line would make the next copy begin further right than 0.
    for (const part of [copy, ...copy.querySelectorAll<HTMLElement>('.pk-hidden-end')])
      part.style.cssText = 'display: inline'
    return copy
  })
  undivided.append(...copies)
  domNode.after(undivided)
  const { left } = undivided.getBoundingClientRect()
  const indents = copies.map((copy) => Math.round((copy.getClientRects()[0]?.left ?? Number.NaN) - left))
  undivided.remove()
  return indents
}

test('passages of formats meet without a trace, however often the window has become wider or narrower', async () => {
  const { content } = openLong(repeat(1000, (index) => `**${(index * 7919) % 1000}** `).trimEnd())
  await frames()
  for (let change = 0; change < 20; change++) {
    // As 7 and 20 have no common divisor, the 20 changes go through all widths from 400 to 780
    // once, in leaps: 400, 540, 680, 420.
    content.domNode.style.width = `${400 + ((change * 7) % 20) * 20}px`
    await frames()
  }
  await frames()
  // The set must hold exactly 0, so the test also fails if no passage was measured.
  expect(new Set(indentsOf(content))).toEqual(new Set([0]))
})

test('passages that are shorter than a line are joined, and then the text rests', async () => {
  const { domNode } = openLong(repeat(1500, () => '$x$ a ').trimEnd()).content
  domNode.style.width = '1000px'
  let changes = 0
  new MutationObserver(({ length }) => (changes += length)).observe(domNode, {
    childList: true,
    subtree: true,
  })
  const countChanges = async (): Promise<number> => {
    const before = changes
    await frames(10)
    return changes - before
  }
  // Waits until the joining has begun, or the quiet before it would pass for rest. Then ten frames
  // must go by without a change, which never happens if passages are joined and divided in turn.
  await expect.poll(countChanges).toBeGreaterThan(0)
  await expect.poll(countChanges).toBe(0)
})

test('while the user types, formats beside the window are not drawn, and nothing moves for it', async () => {
  const { content } = openLong(repeat(5000, (index) => `**${(index * 7919) % 1000}** `).trimEnd())
  const { domNode } = content
  const areDrawn = (): boolean[] =>
    [...domNode.querySelectorAll('.pk-passage')].map((passage) => passage.querySelector('strong') !== null)
  // Scrolling down and back has more passages drawn than typing needs, so that there is something
  // to spare.
  for (const place of [2 * innerHeight, 0]) {
    scrollTo(0, place)
    for (const _ of [1, 2, 3]) await frames()
  }
  const [drawn, { height }] = [areDrawn(), domNode.getBoundingClientRect()]
  await page.press('"x"')
  const left = areDrawn()
  expect(left.filter(Boolean).length).toBeLessThan(drawn.filter(Boolean).length)
  // A spared passage keeps the height that it had when drawn, so the text below does not jump.
  expect(domNode.getBoundingClientRect().height).toBe(height)
  domNode.querySelectorAll('.pk-passage')[left.indexOf(false)]?.scrollIntoView()
  await expect.poll(() => areDrawn()[left.indexOf(false)]).toBe(true)
})

test('a long text that has left the page is not drawn any further', async () => {
  const { domNode } = openLong(repeat(5000, (index) => `**${index}** `).trimEnd()).content
  await frames()
  const countDrawn = (): number => domNode.querySelectorAll('strong').length
  const drawn = countDrawn()
  // Out of the page all boxes have the same place, and everything could seem to be in the window.
  domNode.remove()
  for (const _ of [1, 2, 3]) await frames()
  expect(countDrawn()).toBeLessThanOrEqual(drawn)
})

/** Drawn, it takes much less room than its source. */
const LINKS = repeat(
  6000,
  (index) => `[**${index}**](https://example.org/an/address/that/is/much/longer/${index}) `,
).trimEnd()

const plainInWindow = ({ domNode }: Content): Element[] =>
  [...domNode.querySelectorAll('.pk-passage')].filter((passage) => {
    const { top, bottom } = passage.getBoundingClientRect()
    // Each link holds a bold number, so a passage without one still shows its source.
    return bottom > 0 && top < innerHeight && !passage.querySelector('strong')
  })

test('after a jump into a long text, none of its source is seen', async () => {
  const { content } = openLong(LINKS)
  for (const part of [0.2, 0.4, 0.6, 0.8]) {
    // The height is read anew for each jump, since drawing makes the text shorter than its source.
    scrollTo(0, part * document.documentElement.scrollHeight)
    await frames(2)
    for (const _ of [1, 2, 3]) {
      await frames(1)
      expect(plainInWindow(content)).toEqual([])
    }
  }
})

test('nor when a letter brings the window back to the caret', async () => {
  const { content, seams } = openLong(LINKS)
  const plain: number[] = []
  document.addEventListener('input', () =>
    requestAnimationFrame(() => setTimeout(() => plain.push(plainInWindow(content).length))),
  )
  for (const place of seams.slice(20, 24)) {
    // Each letter typed before shifts the text by one, which the 500 characters behind the seam
    // easily take up.
    content.setCursor(place + 500, place + 500, true)
    await frames(4)
    scrollBy(0, -innerHeight)
    await frames(4)
    await page.press('"x"')
  }
  await frames()
  // One count for each of the four letters: a missing count would fail as well as a passage in
  // plain source.
  expect(plain).toEqual([0, 0, 0, 0])
})
