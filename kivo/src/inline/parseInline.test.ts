/*
 * Checks `parseInline` by writing its token trees out in forms that can be compared. For
 * CommonMark, `documentToHtml` moves reference definitions into a map, parses the remaining
 * paragraphs with it and renders them, and the result has to equal the HTML of the specification
 * or of another parser. For other syntax, `outline` turns a tree into a short bracket notation.
 * Random texts also go through `faultIn`, which compares ranges with the source, and long
 * repetitive texts are timed.
 */
import { HtmlRenderer, Parser } from 'commonmark'
import { tests as commonMarkExamples } from 'commonmark-spec'
import { describe, expect, test } from 'vitest'
import { INLINE_FORMAT_ROWS } from '../config/inlineFormats'
import type { KivoOptions } from '../config/options'
import { seededNumbers } from '../testing/seededRandom'
import { escapeHTML } from '../utils/escape'
import { parseInline } from './parseInline'
import { getReferenceDefinition, normalizeReferenceLabel } from './references'
import type { InlineLabels, InlineToken, ReferenceInfo } from './token'

/**
 * Options missing here keep their defaults. Tests that depend on `superSubScript` add it
 * themselves.
 */
const EVERYTHING = {
  footnote: true,
  texMathGfm: true,
  texMathSingleBackslash: true,
  texMathDoubleBackslash: true,
  highlightSyntax: true,
  inlineDiff: true,
}

const LABELS: InlineLabels = new Map([['a', { href: '/a', title: 'T' }]])

/**
 * The list is split at each blank, so pieces that contain one have to stand in `BLANKS`. Half
 * links such as "](u)" and "[a][" let random joining produce complete ones often.
 */
const MARKS =
  '* ** *** _ __ " ` `` [ ] ( ) ](u) ]( ![ [a] [a][ < > <br> </i> <x:y> <!-- --> \\ \\\\ &amp; & ! . é “ a a'.split(
    ' ',
  )
const BLANKS = [' ', 'b ', ' c', '<a x="', '(u "t")', '\n', '  \n', '\\\n']
/**
 * Only the coverage test uses these, as it compares with no other parser.
 */
const EXTRA_MARKS =
  '<b> </b> <picture> <source> </picture> ~ ~~ $ $$ ^ == {+ +} [- -] [^ \\( \\) :smile: : www.a.bc https://x.yz/q_w a@b.cd # 中 ： 😀'.split(
    ' ',
  )

describe('CommonMark', () => {
  const inlineSections =
    /^(?:Backslash|Entity|Code spans|Emphasis|Links|Images|Autolinks|Raw HTML|Hard|Soft|Textual)/
  // `documentToHtml` knows no blocks but paragraphs, so examples whose HTML has anything else at
  // the top are left out. The specification writes a tab as "→".
  const examples = commonMarkExamples
    .filter(({ section, html }) => inlineSections.test(section) && /^(?:<p>.*?<\/p>\n)+$/s.test(html))
    .map(({ markdown, html }) => [markdown, html].map((text) => text.replaceAll('→', '\t')))

  test('every inline example of the CommonMark specification', () => {
    // Should the section names or the filter stop matching, the list would be empty and the next
    // check would pass without testing anything.
    expect(examples.length).toBeGreaterThan(300)
    expect(examples.filter(([markdown = '', html]) => documentToHtml(markdown) !== html)).toEqual([])
  })

  test('random texts, against another parser', () => {
    const parser = new Parser()
    const renderer = new HtmlRenderer()
    // "x", "y" and "z" keep blanks and block marks away from the edges of the lines, and no empty
    // line can arise: "\n *" becomes "x\ny*z", which is one paragraph. The definition behind it
    // gives "[a]" something to refer to.
    for (const text of randomTexts([...MARKS, ...BLANKS], 4000)) {
      // How a line begins is the block parser's business.
      const document = `x${text.replace(/\n[ \t]*/g, '\ny')}z\n\n[a]: /a "T"\n`
      const expected = withoutAlt(renderer.render(parser.parse(document)))
      const found = withoutAlt(documentToHtml(document))
      if (found !== expected) expect(found, document).toBe(expected)
    }
  })
})

describe('beyond CommonMark', () => {
  // A row without options is parsed with the defaults. The expected string is in the notation of
  // `outline`.
  test.each<[text: string, expected: string, options?: Partial<KivoOptions>]>([
    // Block prefixes
    ['## Title ##', '[header ## ]Title[tail_header  ##]'],
    ['# #', '[header # ][tail_header #]'],
    ['# a#', '[header # ]a#'],
    ['---', '[hr ---]'],
    ['[b]: /url "Title"', '[reference_definition [b]: /url "Title"]'],
    // Strikethrough, superscript, subscript
    ['~~a~~ ~~~b~~~ ~~c~', '[del a] ~~~b~~~ ~~c~'],
    ['H~2~O, x^2^, ~a b~', 'H[super_sub_script 2]O, x[super_sub_script 2], ~a b~'],
    ['~a~', '[del a]', { superSubScript: false }],
    // Chinese, Japanese and Korean text has no blanks around emphasis
    ['例子**"加粗"**例子', '例子[strong "加粗"]例子'],
    ['例子**"加粗"**例子', '例子**"加粗"**例子', { cjkEmphasis: false }],
    ['报告_部门_终稿.docx', '报告_部门_终稿.docx'],
    ['**注意：**Note', '[strong 注意：]Note'],
    // Formulas and amounts of money
    ['$x$ $$y$$ $ x$ $x $ $x$1', '[inline_math x] [inline_math y] $ x$ $x $ $x$1'],
    ['$5 and $10', '$5 and $10'],
    [
      'R$5, R$ 20; (US$), A$ 9; 5$/kg, 6$/kg; a 5$-note, 6$',
      'R$5, R$ 20; (US$), A$ 9; 5$/kg, 6$/kg; a 5$-note, 6$',
    ],
    ['H$_2$O, 10$^\\circ$C, 设$x$', 'H[inline_math _2]O, 10[inline_math ^\\circ]C, 设[inline_math x]'],
    ['$`x`$', '[inline_math x]', EVERYTHING],
    ['\\(x\\) \\\\[y\\\\] \\(z', '[inline_math x] [inline_math y] [backlash](z', EVERYTHING],
    // Highlights, changes, footnotes, emoji
    ['==a==b', '==a==b'],
    ['==a *b*== ==c\\==', '[mark a [em b]] ==c[backlash]==', EVERYTHING],
    ['{+new+} [-old-] {+ +}', '[inline_diff new] [inline_diff old] {+ +}', EVERYTHING],
    ['[^1] a[^1]', '[^1] a[footnote_identifier 1]', EVERYTHING],
    ['![^1][^2] ![^1](b)', '![footnote_identifier 1][footnote_identifier 2] [image ![^1](b)]', EVERYTHING],
    ['![^1](b c) ![^a_b_][d]', '![footnote_identifier 1](b c) ![footnote_identifier a_b_][d]', EVERYTHING],
    [':smile: a:smile: _:tada: b_', '[emoji smile] a:smile: [em [emoji tada] b]'],
    // Bare addresses
    ['(www.a.bc/d(e)).', '([auto_link_extension www.a.bc/d(e)]).'],
    ['a\nhttps://b.cd', 'a[soft_line_break \n][auto_link_extension https://b.cd]'],
    ['_a https://b.cd/e_f_g_', '[em a [auto_link_extension https://b.cd/e_f_g]]'],
    ['_foo@bar.com_ xwww.a.bc', '[em [auto_link_extension foo@bar.com]] xwww.a.bc'],
    ['==see https://a.bc/d==', '[mark see [auto_link_extension https://a.bc/d]]', EVERYTHING],
    ['[see www.a.bc](x)', '[link see www.a.bc]'],
    ['**[a](https://b.cd)**、c', '[strong [link a]]、c'],
    // Tags hold what stands between them, and nothing crosses their edge
    ['<b>*x* y</b><br>', '[html_tag [em x] y][html_tag <br>]'],
    ['<b>a *b</b> c*', '[html_tag a *b] c*'],
    ['*a <b>b* c</b>', '[em a [html_tag <b>]b] c[html_tag </b>]'],
    // The sources of a picture belong to its tag
    ['<picture>\n<source a="*"> <source/><img></picture>', '[html_tag [html_tag <img>]]'],
    ['<video><source></video>', '[html_tag [html_tag <source>]]'],
  ])('%s', (text, expected, options) => {
    expect(outline(parseInline(text, { labels: LABELS, options }))).toBe(expected)
  })

  test('offsets of code leave out the blanks that make room for backticks', () => {
    // Counted from 0, the opening backtick stands at 2, the blank at 3 and "b" at 4. The token has
    // index 1 because the text "a " comes first.
    expect(parseInline('a ` b `')[1]).toMatchObject({ content: 'b', contentRange: { start: 4, end: 5 } })
  })

  test('the description of an image is plain text, nested images included', () => {
    expect(parseInline('![a ![*b*](c)](d)')).toMatchObject([
      { type: 'image', attrs: { src: 'd', alt: 'a b' } },
    ])
  })

  test('only harmless attributes of a tag are kept', () => {
    const [image] = parseInline('<img src="a&amp;b" width="050" onclick="x" SRC="y">')
    // The first of the two `src` attributes wins and its entity is decoded, while the width loses
    // its leading zero.
    expect(image).toMatchObject({ attrs: { title: '', alt: '', src: 'a&b', width: '50' } })
    // `toMatchObject` ignores properties it was not given, so the absence of `onclick` needs a
    // check of its own.
    expect(image).not.toHaveProperty('attrs.onclick')
  })
})

test.each(INLINE_FORMAT_ROWS)('the marks of the format "%s" are read as it', (name, { marks }) => {
  // With `superSubScript` on, a single "~" on each side would give a `super_sub_script` instead of
  // a `del`.
  const options = { ...EVERYTHING, superSubScript: false }
  const types = marks.map((mark) => parseInline(`${mark}b${mark}`, { options })[0]?.type)
  expect(types).toEqual(marks.map(() => name))
})

test('the tokens of any text cover it once and in order', () => {
  for (const text of randomTexts([...MARKS, ...BLANKS, ...EXTRA_MARKS], 6000)) {
    // The parity of the length switches `superSubScript`, so both readings of "~" occur without a
    // third run for each text.
    for (const options of [{}, { ...EVERYTHING, superSubScript: text.length % 2 === 0 }]) {
      const tokens = parseInline(text, { labels: LABELS, options })
      const fault = faultIn(tokens, text, 0, text.length)
      if (fault) expect.fail(`${JSON.stringify(text)}: ${fault}`)
    }
  }
})

test('no text takes more than linear time', () => {
  const unclosed = [
    '[a](',
    '[a](<b',
    '[[',
    '![a][',
    '*a ',
    '*a_b ',
    '`a``',
    '<a ',
    '<!--',
    '$$a',
    '{+a ',
    '*www.a.bc',
    '<b>*a ',
  ]
  // All openers stand before a single "a" and all closers behind it, which gives 10,000 levels
  // where the syntax nests. Code that recurses once per level could run out of stack here.
  const nested = [
    ['![', '](b)'],
    ['*', '*'],
    ['<b>*a ', ' b*</b>'],
    ['[a](', ')'],
    ['www.a.bc/', '&a;'],
  ]
  const texts = [
    ...unclosed.map((piece) => piece.repeat(10_000)),
    ...nested.map(([opener = '', closer = '']) => `${opener.repeat(10_000)}a${closer.repeat(10_000)}`),
  ]
  for (const text of texts) {
    // CPU time is measured instead of elapsed time, so waiting for other processes does not count.
    // It comes in microseconds, hence the division by 1000.
    const start = process.cpuUsage()
    parseInline(text, { labels: LABELS, options: EVERYTHING })
    // It takes some milliseconds; going back over the text for each piece would take minutes.
    expect(process.cpuUsage(start).user / 1000, text.slice(0, 20)).toBeLessThan(1000)
  }
})

/** Texts made of the given pieces, the same ones in every run. */
function* randomTexts(pieces: readonly string[], count: number): Generator<string> {
  const random = seededNumbers(1)
  for (let made = 0; made < count; made++) {
    // The added 1 keeps a draw of 0 from making an empty text.
    yield Array.from({ length: 1 + random(14) }, () => pieces[random(pieces.length)]).join('')
  }
}

function outline(tokens: readonly InlineToken[]): string {
  return tokens
    .map((token) => {
      if (token.type === 'text') return token.content
      // An element without children, such as "<br>", falls through and is shown by its source.
      if ('children' in token && token.children.length > 0)
        return `[${token.type} ${outline(token.children)}]`
      // The content of a header token is only the blank behind its "#" marks, so its source says
      // more: "[header ## ]".
      const isMarked = 'content' in token && token.content && token.type !== 'header'
      return token.type === 'backlash'
        ? '[backlash]'
        : `[${token.type} ${isMarked ? token.content : token.raw}]`
    })
    .join('')
}

/** The first place at which the tokens do not cover the text from `start` to `end` one after the other. */
function faultIn(tokens: readonly InlineToken[], text: string, start: number, end: number): string | null {
  // Where the next token has to begin. Ranges count from the start of the whole text at any depth,
  // so the recursion passes the same `text` on.
  let position = start
  for (const token of tokens) {
    const { raw, range } = token
    const isInPlace = range.start === position && raw === text.slice(range.start, range.end)
    if (!isInPlace) return `${token.type} at ${position}`
    position = range.end
    if (!('children' in token) || token.children.length === 0) continue
    const fault = faultIn(token.children, text, ...innerRange(token))
    if (fault) return fault
  }
  // Without this check, tokens that stop too early would go unnoticed.
  return position === end ? null : `the end of ${start} to ${end}`
}

/** The part of a container's text that its children cover. */
function innerRange(token: InlineToken): [start: number, end: number] {
  const { start, end } = token.range
  switch (token.type) {
    case 'html_tag':
      // An element without a closing tag ends with its children. For "<b>a</b>" at 0 the result is
      // 3 to 4.
      return [start + token.openTag.length, end - (token.closeTag ?? '').length]
    case 'link':
    case 'reference_link':
      return [start + 1, start + 1 + token.anchor.length]
    case 'strong':
    case 'em':
    case 'del':
    case 'mark':
      // Backslashes right before the closing marker are kept in `backlash` and not among the
      // children, so they are subtracted too.
      return [start + token.marker.length, end - token.marker.length - token.backlash.length]
    default:
      // A new kind of container fails here until its inner range is known, instead of passing
      // unchecked.
      throw new Error(`${token.type} holds no tokens`)
  }
}

/** Renders a document of paragraphs and reference definitions, with the syntax of CommonMark only. */
function documentToHtml(markdown: string): string {
  const labels = new Map<string, ReferenceInfo>()
  // Kept as source until all blocks are read, because a definition may come after the paragraph
  // that uses it.
  const paragraphs: string[] = []
  for (const block of markdown.trim().split(/\n{2,}/)) {
    const lines = block.split('\n')
    while (takeDefinition(lines, labels)) {}
    if (lines.length > 0) paragraphs.push(lines.join('\n'))
  }
  const options = { cjkEmphasis: false, superSubScript: false, texMathDollars: false }
  return paragraphs
    .map((text) => `<p>${toHtml(parseInline(text, { profile: 'inline', labels, options }), labels)}</p>\n`)
    .join('')
}

/** Moves the definition that a paragraph begins with, if it does, from its lines to the labels. */
function takeDefinition(lines: string[], labels: Map<string, ReferenceInfo>): boolean {
  // The longest run of lines is tried first. With "[b]: /u" and a title on the next line, starting
  // from one line would accept the definition without its title and leave the title behind as
  // text.
  for (let count = lines.length; count > 0; count--) {
    const { label, info } = getReferenceDefinition({ text: lines.slice(0, count).join('\n') })
    if (label === null) continue
    // The first definition of a label counts, as CommonMark demands.
    if (!labels.has(label)) labels.set(label, info)
    // Shortens the caller's array, so its loop goes on with the next definition and ends when none
    // is left.
    lines.splice(0, count)
    return true
  }
  return false
}

/**
 * Removes the image description from both sides of the random comparison. The lookahead leaves a
 * following title in place.
 */
const withoutAlt = (html: string): string => html.replace(/ alt=".*?" ?(?=title=|\/>)/gs, ' ')

/**
 * The expected HTML has plain apostrophes, so their escape is undone.
 */
const escapeText = (text: string): string => escapeHTML(text).replaceAll('&#39;', "'")
/**
 * `encodeURI` also encodes the "%" of an existing escape: "%20" becomes "%2520" and is turned back
 * here, while a lone "%" stays "%25".
 */
const escapeAddress = (address: string): string =>
  escapeText(encodeURI(address).replace(/%25(?=[\dA-F]{2})/gi, '%'))

function toHtml(tokens: readonly InlineToken[], labels: InlineLabels): string {
  return tokens.map((token) => tokenToHtml(token, labels)).join('')
}

function tokenToHtml(token: InlineToken, labels: InlineLabels): string {
  const children = () => ('children' in token ? toHtml(token.children, labels) : '')
  // An empty title gives an empty string, and so no attribute.
  const titleOf = (title: string) => title && ` title="${escapeText(title)}"`
  switch (token.type) {
    case 'text':
    case 'html_escape':
      return escapeText(token.content)
    case 'backlash':
      return ''
    case 'inline_code':
      return `<code>${escapeText(token.content)}</code>`
    case 'em':
    case 'strong':
      // Each pair of backslashes before the closing marker stands for one, so half of them are
      // printed: two leave one.
      return `<${token.type}>${children()}${token.backlash.slice(token.backlash.length / 2)}</${token.type}>`
    case 'link':
      return `<a href="${escapeAddress(token.href)}"${titleOf(token.title)}>${children()}</a>`
    case 'image':
      return `<img src="${escapeAddress(token.src)}" alt="${escapeText(token.attrs.alt)}"${titleOf(token.title)} />`
    case 'reference_link':
    case 'reference_image': {
      // Labels are stored in normalized form, so the label as written has to be normalized before
      // the lookup.
      const { href, title } = labels.get(normalizeReferenceLabel(token.label)) ?? { href: '', title: '' }
      return token.type === 'reference_link'
        ? `<a href="${escapeAddress(href)}"${titleOf(title)}>${children()}</a>`
        : `<img src="${escapeAddress(href)}" alt="${escapeText(token.attrs.alt)}"${titleOf(title)} />`
    }
    case 'auto_link': {
      const address = token.isLink ? token.href : `mailto:${token.email}`
      // The slice takes off the angle brackets.
      return `<a href="${escapeAddress(address)}">${escapeText(token.raw.slice(1, -1))}</a>`
    }
    case 'html_tag':
      return token.openTag + children() + (token.closeTag ?? '')
    case 'soft_line_break':
      return '\n'
    case 'hard_line_break':
      return '<br />\n'
    default:
      // Other kinds come out as their escaped source, so a construct that CommonMark does not know
      // still reads as plain text.
      return escapeText(token.raw)
  }
}
