/*
 * Drives an editor in a real browser and checks where the caret comes to and what typing,
 * composing and selecting do to the text. Each test gets an editor of its own in `kivo`, which is
 * destroyed afterwards. A test fills it with one paragraph and places the selection, sends keys or
 * a composition, and compares offsets or the text with "|" at the caret. In the tables of the
 * typing tests, "|" likewise marks the caret or the two ends of a selection.
 */
import '../assets/style.css'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import type { Kivo } from '../kivo'
import { openEditor, textWithCaret } from '../testing/editor'
import { graphemeClusters } from '../utils/grapheme'
import { getTextContent } from './pagePosition'

/**
 * The image data is in the address itself, so showing it needs no network.
 */
const PICTURE = '![p](data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==)'

/** In the tables a picture is written as "P". */
const withPictures = (text: string): string => text.replaceAll('P', PICTURE)

let kivo: Kivo
// With pairing on, typing an opening mark could add its closing one, and the expected texts would
// not hold.
beforeEach(() => {
  kivo = openEditor('', {
    footnote: true,
    autoPairBracket: false,
    autoPairMarkdownSyntax: false,
    autoPairQuote: false,
  })
})
afterEach(() => kivo.destroy())

/**
 * Without `focus` it sets a mere caret; a `focus` before `anchor` selects backwards. The frame
 * lets the browser catch up before keys are sent.
 */
async function select(text: string, anchor: number, focus = anchor): Promise<void> {
  kivo.setContent([{ name: 'paragraph', text }], true)
  kivo.editor.activeContentBlock?.setCursor(anchor, focus, true)
  await new Promise(requestAnimationFrame)
}

/**
 * Acts as an input method does: "ni" stands there provisionally until the final text replaces it.
 */
async function compose(text: string): Promise<void> {
  await cdp().send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 })
  await cdp().send('Input.insertText', { text })
}

/** Where the caret stands, and where it comes to with each press of the key. */
async function placesOnTheWay(key: string, presses: number): Promise<(number | undefined)[]> {
  // Undefined when there is no text selection, which fails the comparison with the expected
  // offsets.
  const place = () => kivo.editor.selection.getTextSelection()?.focus.offset
  const places = [place()]
  for (let press = 0; press < presses; press++) {
    await userEvent.keyboard(key)
    places.push(place())
  }
  return places
}

/** Marks of several characters, which one press of an arrow key leads past. */
const MARKS = /\*\*|~~|\$\$|\]\(|\\\*|<\/?\w+>/g

const TEXTS = [
  'a **b** c',
  '*a* `b` ~~c~~',
  'a [b](c) d',
  'a $x$ b',
  ':smile: &amp; \\* a',
  '<u>a</u> b',
  'www.a.de x',
]

test.each([...TEXTS, '![a](b) c', 'a<br>b'])('typing %j letter by letter gives just that', async (text) => {
  let typed = ''
  for (const key of text) {
    typed += key
    // In the syntax of `keyboard`, a doubled bracket or brace types a single one.
    await userEvent.keyboard(key === '[' || key === '{' ? key + key : key)
    expect(textWithCaret(kivo)).toBe(`${typed}|`)
    expect(getTextContent(kivo.domNode)).toBe(typed)
  }
})

test.each([
  ...TEXTS,
  '**a**\n**b**',
  'a\n\n`b`\n',
  '$x$',
  '<ruby>字<rt>ji</rt></ruby>a',
  '👩‍👩‍👧 **e\u0301** 𝒳',
  'P',
  'aPb',
  'PP',
  'a\nP\nPb',
  '**P**',
  '$$x$$ שלום **עולם** אב',
  '` a ` b',
])('the arrows come to every place of %j once, but not into marks', async (marked) => {
  const marks = [...marked.matchAll(MARKS)].map(({ index, 0: mark }) => [index, index + mark.length] as const)
  // The edges of a mark are places, its inside is not: "a **b** c" has 0, 1, 2, 4, 5, 7, 8 and 9.
  const isInMark = (place: number) => marks.some(([start, end]) => start < place && place < end)
  // Places are found in the short form and then converted, so a picture is a single step: in
  // "aPb", 2 becomes 1 plus the length of the picture's source.
  const places = [0, ...Array.from(graphemeClusters(marked), ({ end }) => end)]
    .filter((place) => !isInMark(place))
    .map((place) => withPictures(marked.slice(0, place)).length)
  await select(withPictures(marked), 0)
  expect(await placesOnTheWay('{ArrowRight}', places.length - 1)).toEqual(places)
  // Starts where the way to the right has ended, so the order of these two checks matters.
  expect(await placesOnTheWay('{ArrowLeft}', places.length - 1)).toEqual(places.toReversed())
})

test.each(['P a', 'PP a', 'P', 'a P', 'a<br>bPP', 'a\n'])(
  'Home and End lead to the edges of the last line of %j',
  async (marked) => {
    const text = withPictures(marked)
    // The greedy match runs to the last break, past line feeds too, and is empty without one. For
    // "a<br>bPP" the line starts at 5; for "a\n" it starts at the end, so neither key moves the
    // caret.
    const start = /(?:.*(?:<br>|\n))?/s.exec(text)?.[0].length
    await select(text, text.length)
    expect(await placesOnTheWay('{Home}', 1)).toEqual([text.length, start])
    expect(await placesOnTheWay('{End}', 1)).toEqual([start, text.length])
  },
)

test('they go the other way in a document that reads from the right', async () => {
  kivo.domNode.dir = 'rtl'
  await select('א **בג** [ד](u)', 0)
  // Left out are 3 and 7, inside the asterisks, and 12, inside "](".
  const places = [0, 1, 2, 4, 5, 6, 8, 9, 10, 11, 13, 14, 15]
  expect(await placesOnTheWay('{ArrowLeft}', 12)).toEqual(places)
  expect(await placesOnTheWay('{ArrowRight}', 12)).toEqual(places.toReversed())
})

test.each([
  '|P',
  'P|',
  'P|P',
  'a\n|P',
  'P|\nb',
  'a|P',
  'P|a',
  '**|P**',
  'a\n|',
  '|',
  'a<br>|',
  '<u>P|P</u>',
  '$x|$',
  '|$x$',
  '$x$|',
  '$x$| b',
  '$$x$$|',
  'a $x$|\nb',
  '<ruby>字<rt>j</rt></ruby>|b',
])('what is typed or composed at the caret of %j stands there', async (marked) => {
  const [before = '', after = ''] = marked.split('|').map(withPictures)
  await select(before + after, before.length)
  await userEvent.keyboard('xy')
  expect(textWithCaret(kivo)).toBe(`${before}xy|${after}`)
  // A single undo has to take back both letters and restore the caret, which also sets up the
  // composition that follows.
  kivo.undo()
  expect(textWithCaret(kivo)).toBe(`${before}|${after}`)
  await compose('你')
  // A key right after the composition shows that the caret really stands behind the composed text.
  await userEvent.keyboard('z')
  expect(textWithCaret(kivo)).toBe(`${before}你z|${after}`)
})

test.each([
  'a|\n|',
  '|a\n|',
  'a|P|',
  '|P|P',
  'P|P|',
  'a\n|P|',
  'a|\n|P',
  '|a P|b',
  'a|P\n|',
  '**|a|**',
  'a $x|$|',
  '|a[^1]|',
])('what is typed or composed over the selection in %j takes its place', async (marked) => {
  const [before = '', selected = '', after = ''] = marked.split('|').map(withPictures)
  const [start, end] = [before.length, before.length + selected.length]
  // Forwards and backwards, since the caret is at the other end of the selection each time.
  for (const [anchor, focus] of [[start, end] as const, [end, start] as const]) {
    await select(before + selected + after, anchor, focus)
    await userEvent.keyboard('xy')
    expect(textWithCaret(kivo)).toBe(`${before}xy|${after}`)
    await select(before + selected + after, anchor, focus)
    await compose('你')
    expect(textWithCaret(kivo)).toBe(`${before}你|${after}`)
  }
})

test('the caret goes down past an indent that the next word has wrapped behind', async () => {
  // Four blanks and 20 letters do not fit into 22 columns, so the word wraps. Offset 6 is both the
  // end of the indent and the start of the word, hence it is expected twice; 27 is just before
  // "b".
  const word = 'x'.repeat(20)
  await select(`a\n    ${word}\nb`, 0)
  const text = kivo.editor.activeContentBlock?.domNode
  Object.assign(text?.style ?? {}, { width: '22ch', fontFamily: 'monospace' })
  expect(await placesOnTheWay('{ArrowDown}', 3)).toEqual([0, 6, 6, 27])
})

test('a composition over the last mark of a formula, beside the result that floats there, takes its place', async () => {
  await select('a $x$', 5)
  // Selects the closing "$" backwards, from 5 to 4.
  await userEvent.keyboard('{Shift>}{ArrowLeft}{/Shift}')
  await compose('你')
  expect(textWithCaret(kivo)).toBe('a $x你|')
})

test('a line feed that is shown as a blank breaks no line, and stays a line feed', async () => {
  kivo.setOptions({ softNewlineAsSpace: true })
  await select('ab', 0)
  // The height to compare with: a line feed that broke the line would make the block taller.
  const oneLine = kivo.editor.activeContentBlock?.domNode.offsetHeight
  await select('a\nb', 2)
  await userEvent.keyboard('x')
  expect([textWithCaret(kivo), kivo.editor.activeContentBlock?.domNode.offsetHeight]).toEqual([
    'a\nx|b',
    oneLine,
  ])
})
