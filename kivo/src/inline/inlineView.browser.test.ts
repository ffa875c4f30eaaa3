/*
 * Drives the inline view in a real browser, from texts put into an editor to the nodes that stand
 * for them on the page. Most tests open a document through `openText`, draw its first text with
 * `content.update`, and inspect `domNode`. Two checks carry most of the weight: offsets must
 * survive the way to the page and back, and a text drawn in steps must equal one drawn from
 * nothing. The tests share the variable `kivo`, which has to hold an open editor when a test ends.
 */
import { textChange } from '../utils/textChange'
import '../assets/style.css'
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { Content } from '../block/base/content'
import type { KivoOptions } from '../config/options'
import type { Kivo } from '../kivo'
import { resolveEndpoint } from '../selection/dom'
import { isLegalOffset } from '../selection/state'
import { openEditor } from '../testing/editor'
import { seededRandom } from '../testing/seededRandom'
import { loadTypesetter } from '../utils/typesetter'
import { getNodeAndOffset, getTextContent } from './pagePosition'

/**
 * A data address carries the picture within itself, so these images load without a server.
 */
const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='

const ALL_SYNTAX: Partial<KivoOptions> = {
  footnote: true,
  texMathGfm: true,
  texMathSingleBackslash: true,
  texMathDoubleBackslash: true,
  highlightSyntax: true,
  inlineDiff: true,
}

/**
 * `afterEach` destroys only the editor held here last. A test that opens a second one must destroy
 * the first itself, as the random test does.
 */
let kivo: Kivo
afterEach(() => kivo.destroy())

/** Opens a document with one paragraph of this text, and definitions for the labels "ref" and "pic". */
function openText(text: string): Content {
  kivo = openEditor('', ALL_SYNTAX)
  // The blocks are handed over ready-made, so that a text such as `***` or `# heading ##` starts
  // out as the text of a paragraph.
  kivo.setContent([
    { name: 'paragraph', text },
    { name: 'paragraph', text: '[ref]: http://example.com "Title"' },
    { name: 'paragraph', text: `[pic]: ${PICTURE}` },
  ])
  const content = kivo.editor.scrollPage?.firstContentInDescendant()
  if (!content) throw new Error('The document has no text')
  return content
}

/** Every offset of the text goes to the page and comes back. */
function expectOffsetsToReturn(content: Content): void {
  const { text, domNode } = content
  // The page must hold the whole source, with the marks that are hidden from view; otherwise the
  // offsets behind a missing mark would shift.
  expect(getTextContent(domNode)).toBe(text)
  // The end of the text is a place too, hence the extra one: "ab" gives 0, 1 and 2. Offsets that
  // `isLegalOffset` refuses are left out.
  const offsets = Array.from({ length: text.length + 1 }, (_, offset) => offset).filter((offset) =>
    isLegalOffset(text, offset),
  )
  // A position that cannot be resolved gives undefined, which fails the comparison below.
  const returned = offsets.map((offset) => {
    const { node, offset: place } = getNodeAndOffset(domNode, offset)
    return resolveEndpoint(node, place)?.offset
  })
  expect(returned).toEqual(offsets)
}

test.each([
  '',
  'plain',
  'ends in blanks  ',
  '**strong** and __strong__',
  '*em* _em_ ***both***',
  '~~del~~ ==mark== ~sub~ ^sup^',
  '*ends in \\\\*',
  '{+added+} [-removed-]',
  '`code` ``with ` tick`` ` padded `',
  '`code over\ntwo lines`',
  'a \\* b \\\\ c',
  '&amp; &copy; &#x1f600;',
  ':smile: :no_such_emoji:',
  'a[^note] b',
  'inline $x^2$ math $`y`$ \\(z\\)',
  '$$\\frac{1}{2}$$',
  '$\\broken{$',
  '[link](http://a.b "title") [](empty) [**bold** text](<c d>)',
  '[text][ref] [ref][] [ref]',
  '<http://a.b> <a@b.cd>',
  'www.example.com http://a.b/%20c a@b.cd',
  '[label]: <dest> "title" ',
  `![alt](${PICTURE})`,
  `a ![alt](${PICTURE} "t") b`,
  `![a](${PICTURE})![b](${PICTURE})`,
  `a\n![a](${PICTURE})\n![b](${PICTURE})\n`,
  `[![badge](${PICTURE})](http://a.b)`,
  '![]() ![alt]() ![broken](http://localhost:1/x.png)',
  '![alt][pic] ![pic]',
  `<img src="${PICTURE}" width="20"> <img>`,
  '<u>under</u> <kbd>k</kbd> <b></b> <div class="pk-content x">d</div>',
  `<a href="b"><picture><source media="c" srcset="d"><img src="${PICTURE}"></picture></a>`,
  '<a href="javascript:alert(1)">a</a> <button>b</button>',
  'a<br>b<br>',
  '<!-- comment --> </b> <i> <script>x</script>',
  '<ruby>漢<rt>kan</rt></ruby> 字',
  'soft\nbreak  \n  indented\\\nhard',
  'hard at end  \n',
  'two\n\nfeeds\n\n',
  '\n',
  '# heading ##',
  '***',
  '```js info',
  '$$',
  'family 👨‍👩‍👧 é e\u0301 𝒳 **👍🏽**',
  'שלום **עולם** abc `קוד` [קישור](http://a.b)',
  '**a *b ~~c `d` ==e== [f](g) ![h](i) <u>j $k$</u>~~***',
])('every offset of %j goes to the page and back', async (text) => {
  const content = openText(text)
  // Without a cursor or matches, no token is touched, so this checks the text with its marks
  // hidden.
  content.update()
  expectOffsetsToReturn(content)
  // The caret walks through the text and reveals the marks it touches. Each step builds on the
  // drawing before it, so pieces that are kept are tested along with those drawn anew.
  for (let offset = 0; offset <= text.length; offset++) {
    content.update({ start: { offset }, end: { offset } })
    expectOffsetsToReturn(content)
  }
  // A match of up to three characters moves along without a caret. For five characters the ranges
  // are 0–3, 1–4, 2–5, 3–5 and 4–5; an empty text has none.
  for (let start = 0; start < text.length; start++) {
    content.update(null, [{ start, end: Math.min(start + 3, text.length), active: true }])
    expectOffsetsToReturn(content)
  }
  kivo.setReadOnly(true)
  expectOffsetsToReturn(content)
})

test('far texts, which still stand there plain, map as well', () => {
  kivo = openEditor(Array.from({ length: 400 }, (_, index) => `**${index}**`).join('\n\n'))
  const far = kivo.editor.scrollPage?.lastContentInDescendant()
  // No child elements means that the bold text has not been drawn yet. A missing `far` fails here
  // as well, so the condition below cannot skip the check unnoticed.
  expect(far?.domNode.childElementCount).toBe(0)
  if (far) expectOffsetsToReturn(far)
})

/**
 * Many pieces are halves of a pair, so that random edits open, close and break syntax. The line
 * feed is listed twice, which doubles its chance of being picked.
 */
const PIECES = [
  ...[
    'a',
    'b c',
    ' ',
    '  ',
    '\n',
    '\n',
    '*',
    '**',
    '***',
    '_',
    '~',
    '~~',
    '==',
    '`',
    '``',
    '\\',
    '[',
    ']',
    '(',
    ')',
    '<',
    '>',
  ],
  ...[
    '$',
    '$$',
    '&amp;',
    ':smile:',
    '!',
    '![x](y.png)',
    '![]()',
    `![p](${PICTURE})`,
    '[r][ref]',
    '[ref]',
    '![i][pic]',
  ],
  ...[
    '<u>',
    '</u>',
    '<br>',
    '<b class="pk-hide">',
    '</b>',
    '<ruby>x<rt>y</rt></ruby>',
    'http://a.b',
    'c@d.ef',
    '[^1]',
  ],
  ...['{+', '+}', '^', '# ', '$x$', '👩‍👩‍👧', 'e\u0301', 'אב', '[l](m)', '[l](m "n")', '\\\n', '<!--', '-->'],
]

/** What is shown, but for the ids of pictures and of requests for them, which are never the same. */
function drawn({ domNode }: Content): Node {
  // The ids are removed from a copy, since the page itself must stay as drawn. Only the children
  // are copied: classes on the text's own element are not compared.
  const copy = document.createElement('div')
  copy.append(...[...domNode.childNodes].map((node) => node.cloneNode(true)))
  for (const picture of copy.querySelectorAll('.pk-inline-image')) picture.removeAttribute('id')
  for (const waiting of copy.querySelectorAll('[data-request]')) waiting.removeAttribute('data-request')
  return copy
}

test('random text, drawn step by step, looks as if it had been drawn at once', () => {
  // The fixed seed gives the same edits on each run, so a failure can be repeated.
  const random = seededRandom(7)
  const pick = (count: number): number => Math.floor(random() * count)
  let content = openText('')
  for (let round = 0; round < 60; round++) {
    const before = content.text
    // Splitting by code points keeps an edit from cutting a surrogate pair in half.
    const characters = Array.from(before)
    // About four rounds in ten remove up to seven characters, and about seven in ten insert a
    // piece; a round may do both or neither.
    const removed = random() < 0.6 ? 0 : pick(8)
    const added = random() < 0.7 ? (PIECES[pick(PIECES.length)] ?? '') : ''
    characters.splice(pick(characters.length + 1), removed, added)
    // Beyond 120 characters the first 60 are dropped: 125 become 65. This keeps the text short and
    // also tests a large removal at its start.
    content.edit(textChange(before, characters.slice(characters.length > 120 ? 60 : 0).join('')))
    kivo.flush()
    if (!content.outMostBlock) {
      // The text has made its paragraph another block.
      kivo.destroy()
      // Goes on with the text from before the edit, which was still a paragraph.
      content = openText(before)
      continue
    }
    // The two are not sorted, so the selection may also run backwards.
    const [start, end] = [pick(content.text.length + 1), pick(content.text.length + 1)]
    const caret = { start: { offset: start }, end: { offset: end } }
    const cursor = random() < 0.3 ? null : caret
    content.update(cursor)
    const stepByStep = drawn(content)
    expectOffsetsToReturn(content)

    // Removing the nodes leaves nothing to reuse: `InlineView` counts removed nodes as touched and
    // draws their pieces again. The same cursor then has to give the same nodes.
    content.domNode.replaceChildren()
    content.update(cursor)
    expect(stepByStep.isEqualNode(drawn(content)), JSON.stringify(content.text)).toBe(true)
  }
})

test('a key press changes only what stands around the caret', async () => {
  await loadTypesetter()
  const content = openText('word **bold** `code` [link](http://a.b) $x$ ![p](x.png)\n'.repeat(40))
  content.update()
  const before = [...content.domNode.querySelectorAll('*')]
  // Each line has 56 characters and "bold" starts at its offset 7, so the first one from 1000 on
  // is at 18 × 56 + 7 = 1015, with plenty of text on both sides.
  const caret = content.text.indexOf('bold', 1000)
  content.setCursor(caret, caret, true)
  await userEvent.keyboard('x*')
  const changed = before.filter((element) => !element.isConnected)
  // Proves that both keys arrived; without this, a page where nothing happened would pass the
  // count below.
  expect(content.text.slice(caret, caret + 6)).toBe('x*bold')
  expect(changed.length).toBeLessThan(5)
})

test('emphasis nested by the thousand is drawn, and its text is there', () => {
  // Each half has 2000 × 7 characters, 28,000 together, which is above `LONG` in the engine, so
  // the path for long texts is taken too.
  const text = `${'**a *b '.repeat(2000)}${' c* d**'.repeat(2000)}`
  const content = openText(text)
  content.update()
  expect(getTextContent(content.domNode)).toBe(text)
  expect(content.domNode.querySelector('em strong em')).not.toBe(null)
})

test('what a document brings along cannot pass for the engine, or run', () => {
  const content = openText(
    '<b class="pk-content a lv-notification" id="pk-1">x</b> <i onclick="alert(1)" style="color: red">y</i> ' +
      '<a href="javascript:alert(1)">z</a> <ruby class="pk-hide el-overlay">a<rt onclick="b">c</rt></ruby> [&lt;b&gt;](a "<b>")',
  )
  kivo.setOptions({ customCss: 'b.a { color: red }' }, true)
  content.update()
  const { domNode } = content
  // The foreign classes `pk-content` and `lv-notification` are gone, while `a`, which the custom
  // CSS names, has stayed.
  expect(domNode.querySelector('b')?.className).toBe('pk-inline-rule pk-raw-html a')
  expect(
    domNode.querySelector('#pk-1, [onclick], [href^=javascript], ruby.pk-hide, .el-overlay, .pk-link b'),
  ).toBe(null)
  expect(domNode.querySelector('i')?.style.color).toBe('red')
})

test.each([
  ['stacked accents', `a${'\u0323'.repeat(60)}`, true],
  ['accents with joiners between them', `a${'\u0323\u200d'.repeat(60)}`, true],
  ['accents as references', `a${'&#803;'.repeat(60)}`, true],
  ['real scripts and emoji', 'Việt น้ำที่ ཧྐྵྨླྺྼྻྂ 👩‍❤️‍👩'.normalize('NFD'), false],
])('a text with %s is clipped to its block, or not', (_, text, isClipped) => {
  const content = openText(text)
  expect(getComputedStyle(content.domNode).clipPath !== 'none').toBe(isClipped)
  // Clipping must end with its cause: the class for it is set or removed with each drawing.
  content.replaceText('a')
  expect(getComputedStyle(content.domNode).clipPath).toBe('none')
})
