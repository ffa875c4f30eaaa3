/*
 * Runs the export in a real browser, from Markdown to a bare article or a whole page. Most tests
 * parse the returned HTML into a separate document and query it there. Those about sizes, line
 * breaks or folded text go through `showExport`, because only what is laid out has them. Diagrams
 * are drawn by the real renderers, except where one test makes their loading fail. After each test
 * the folder of images is cleared, and no container for rendering may be left in the page.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { KIVO_DEFAULT_OPTIONS, type KivoOptions } from '../config/options'
import { openEditor } from '../testing/editor'
import { showExport } from '../testing/showExport'
import { loadRenderer } from '../utils/diagram/renderDiagram'
import { sanitizer } from '../utils/sanitize'
import { MarkdownToHtml } from './markdownToHtml'

// With `spy: true` the module keeps its real functions, so diagrams are drawn as usual while
// `loadRenderer` can still be told to fail once.
vi.mock('../utils/diagram/renderDiagram', { spy: true })

/**
 * The folder is not passed, so the constructor takes it from `DIRNAME` at this moment. A test has
 * to set that global before it calls this.
 */
const exporter = (markdown: string, options: Partial<KivoOptions> = {}): MarkdownToHtml =>
  new MarkdownToHtml(markdown, { options: { ...KIVO_DEFAULT_OPTIONS, ...options } })

/**
 * Scripts of a document made by `DOMParser` do not run and nothing in it is laid out, so it serves
 * for checks of structure only.
 */
const parse = (html: string): Document => new DOMParser().parseFromString(html, 'text/html')

afterEach(() => {
  // The next exporter would read a value left here, and its relative images would get another
  // address.
  globalThis.DIRNAME = undefined
  expect(document.querySelector('.pk-render-container')).toBeNull()
})

test('an article names its headings, each once', async () => {
  const { html, headings } = await exporter(
    '# Hi **you**\n\n> ## Hi you\n\n<h2 id="intro">x</h2>\n\n# Intro\n\n# !\n\n# $x^2$',
  ).renderHtmlWithHeadings()
  expect(html).toMatch(/^<article class="markdown-body"><h1 id="hi-you">Hi <strong>you<\/strong><\/h1>/)
  // The second "Hi you" gets a number although it is in a quote. "Intro" has to give way to the id
  // that the HTML brought along, and "!" leaves nothing to make a name from. The slice leaves out
  // the formula.
  expect(headings.map(({ slug }) => slug).slice(0, 5)).toEqual([
    'hi-you',
    'hi-you-1',
    'intro',
    'intro-1',
    'heading',
  ])
  expect(headings[0]).toEqual({
    lvl: 1,
    content: 'Hi you',
    contentHtml: 'Hi <strong>you</strong>',
    slug: 'hi-you',
  })
  // The sanitizer drops the MathML that holds the source, so the source is moved to `aria-label`
  // before.
  expect(headings.at(-1)?.contentHtml).toContain('aria-label="x^2"')
})

test('links find the headings that they find in the editor', async () => {
  const markdown = [
    '[a](#tea--cake) [b](#usage-1) <a href="#caf%C3%A9">c</a> [d](#named) [e](#the-x2-law)',
    '<h2>Usage</h2>\n\n## Tea & cake\n\n> ## Usage\n\n## Café[^1]\n\n<b id="named">n</b>',
    '## The $x^2$ law ![drawn](x.png)\n\n[^1]: n',
  ].join('\n\n')
  const article = parse(await exporter(markdown, { footnote: true }).renderHtml())
  // An `href` may be percent-encoded while an id is not: `#caf%C3%A9` has to be decoded to find
  // `café`. `#named` belongs to no heading and must still lead to its own element.
  const found = Array.from(
    article.querySelectorAll('article > p:first-child > a'),
    (link) =>
      article.getElementById(decodeURIComponent(link.getAttribute('href')?.slice(1) ?? ''))?.textContent,
  )
  expect(found).toEqual(['Tea & cake', 'Usage', 'Café1', 'n', expect.stringMatching(/^The .* law $/)])

  const kivo = openEditor(markdown, { footnote: true })
  const headings = [...article.querySelectorAll('h2')].map(({ id }) => [id, kivo.findAnchor(id)])
  // Five headings give five pairs of an id and what the editor finds for it. Ten different values
  // mean that no two ids are the same and no two lead to the same place.
  expect(new Set(headings.flat()).size).toBe(10)
  kivo.destroy()
})

test('images are found from the folder of the document, and only during an export', async () => {
  globalThis.DIRNAME = '/docs'
  const article = parse(await exporter('![](a.png) <img src="b/c.png"> ![](https://d.e/f.png)').renderHtml())
  expect([...article.images].map((image) => image.getAttribute('src'))).toEqual([
    'file:///docs/a.png',
    'file:///docs/b/c.png',
    'https://d.e/f.png',
  ])
  // The hook that resolves images sits on the shared sanitizer during an export. Had it stayed
  // there, this address would be resolved as well.
  expect(sanitizer.sanitize('<img src="a.png">')).toBe('<img src="a.png">')
})

test.each(['height=300', 'width=1200 height=300', 'width=900'])(
  'a picture with %s keeps its shape on a narrow page',
  async (size) => {
    const drawing = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="400" height="100"/>')}`
    const article = await showExport(`<img src="${drawing}" ${size}>`, 500)
    const picture = article.querySelector('img')
    if (!picture) throw new Error('There is no picture')
    // The drawing is 400 by 100, hence the 4. Client sizes are whole pixels, which the tolerance
    // allows for. A box of another shape, such as 500 by 300, passes only if `object-fit` keeps
    // the drawing's proportions within it.
    const isInShape = Math.abs(picture.clientWidth / picture.clientHeight - 4) < 0.1
    expect(isInShape || getComputedStyle(picture).objectFit === 'contain').toBe(true)
  },
)

test('nothing of a document runs', async () => {
  const article = parse(
    await exporter(
      '<img src=x onerror=alert(1)> [a](javascript:alert(1)) a[^"><img onerror=alert(1)>]\n\n<script>alert(1)</script>',
      { footnote: true },
    ).renderHtml(),
  )
  expect(article.querySelector('script, [onerror], [href^="javascript"]')).toBeNull()
  // Written as text, the script is still there to read, so it was escaped and not just dropped.
  expect(article.body.textContent).toContain('<script>alert(1)</script>')
})

// Each piece leaves something open: a comment, an element, an attribute or foreign content. In one
// string with the blocks behind it, it could swallow them. The quotes around `d` matter for the
// open attribute, which would end at the first of them.
test.each([
  '<div>a <!-- b</div>',
  '<div>a <style>b</div>',
  '<div>a <xmp>b</div>',
  '<div>a</div><div title="b>c</div>',
  '<style>a <!-- b</style>',
  '<div>a <svg><title>b</div>',
  '<div><math><mi>a</div>',
])('%s takes no words of other blocks', async (html) => {
  const article = parse(await exporter(`${html}\n\nc "d" e\n\n> f`).renderHtml())
  expect(article.body.textContent.replace(/\s+/g, ' ')).toMatch(/c "d" e f $/)
  // As a direct child of the article, the quote has not slipped into an element that was left
  // open.
  expect(article.querySelector('article > blockquote')).not.toBeNull()
})

test('diagrams are drawn, and one with a mistake says so', async () => {
  const chart = { data: { values: [{ a: 'bar', b: 2 }] }, mark: 'bar', encoding: { x: { field: 'a' } } }
  // It is exported twice, because two drawings of the same source could get in the way of each
  // other's ids.
  const flow = '```flowchart\na=>start: first\nb=>end: second\na->b\n```'
  const article = parse(
    await exporter(
      [
        '```mermaid\ngraph LR\n  A[one] --> B[two]\n```',
        '<div class="mermaid">graph LR; C[three]</div>',
        '```mermaid\nno diagram\n```',
        `\`\`\`vega-lite\n${JSON.stringify(chart)}\n\`\`\``,
        '```vega-lite\n{\n```',
        flow,
        flow,
        '```sequence\na->b: c\n```',
        '```plantuml\na -> b\n```',
        '```js\nlet a\n```',
      ].join('\n\n'),
      { plantumlServer: 'http://localhost:1' },
    ).renderHtml(),
  )
  const drawings = [...article.querySelectorAll('article > div')]
  // A drawing is told by its `svg` or `img`. One that failed has neither, so its text is compared
  // instead.
  expect(
    drawings.map((drawing) => [
      drawing.classList[0],
      drawing.querySelector('svg, img')?.localName ?? drawing.textContent,
    ]),
  ).toEqual([
    ['mermaid', 'svg'],
    ['mermaid', 'svg'],
    ['mermaid', '< Invalid Diagram >'],
    ['vega-lite', 'svg'],
    ['vega-lite', '< Invalid Diagram >'],
    ['flowchart', 'svg'],
    ['flowchart', 'svg'],
    ['sequence', 'svg'],
    ['plantuml', 'img'],
  ])
  for (const use of article.querySelectorAll('.flowchart use')) {
    // SVG knows both spellings of the attribute. With neither, the empty id finds no element and
    // the test fails.
    const id = use.getAttribute('href') ?? use.getAttribute('xlink:href') ?? ''
    expect(article.getElementById(id.slice(1))).not.toBeNull()
  }
  expect(article.querySelector('code.language-js .token.keyword')?.textContent).toBe('let')
})

test('an export without its renderers fails, and leaves nothing behind', async () => {
  // Only the next call is refused. Unlike a mistake in a diagram, which becomes a message in the
  // article, a renderer that cannot be loaded rejects the whole export.
  vi.mocked(loadRenderer).mockRejectedValueOnce(new Error('not there'))
  await expect(exporter('```mermaid\na\n```').renderHtml()).rejects.toThrow('not there')
})

describe('a page', () => {
  test('holds all that it shows', async () => {
    const html = await exporter('$x$', {
      softNewlineAsSpace: true,
      codeFontFamily: 'Mine; } </style><b>',
    }).generate({
      title: 'a < b & "c"',
      extraCSS: 'p::after { content: "</style><b>" }',
      dir: 'rtl',
    })
    const page = parse(html)
    // The font name and the extra style sheet both try to end their element and open a `<b>`. That
    // none is found shows that both stayed within their styles.
    expect([page.title, page.dir, page.querySelector('b'), page.querySelector('link')]).toEqual([
      'a < b & "c"',
      'rtl',
      null,
      null,
    ])
    expect(html.match(/<\/?body>/g)).toEqual(['<body>', '</body>'])
    const styles = [...page.querySelectorAll('style')].map((style) => style.textContent ?? '')
    // In a CSS string `\/` means the same as `/`, so the content is unchanged while the HTML
    // parser sees no end tag.
    expect(styles.at(-1)).toBe('p::after { content: "<\\/style><b>" }')
    const [, formulas = '', code = ''] = styles
    // The lookahead matches every `url(` that does not go on with embedded font data, so `null`
    // means that no font is loaded from elsewhere.
    expect(formulas.match(/url\((?!data:font\/woff2;base64,d09GM)/g)).toBeNull()
    expect(formulas.match(/url\(data:/g)).toHaveLength(20)
    expect(code).toContain('.token.comment')
  })

  test.each([
    ['keeps the lines of a text', 'a\nb  c', 'a\nb  c'],
    ['keeps the lines of a heading', 'a\nb\n---', 'a\nb'],
    ['keeps the lines of a list', '- a\n  b\n- > c\n- d', 'a\nb\n\nc\n\nd'],
    ['folds those of HTML', '<p>\n<a>a</a>\n<a>b</a>\n</p>\n<ul><li>\nc\nd</li></ul>', 'a b\n\nc d'],
    ['folds those of HTML in a list', '- <div>\n  a\n  b\n  </div>', 'a b'],
    ['keeps those of a text within HTML', '<div>\na\nb\n\nc\nd\n\n</div>', 'a b\n\nc\nd'],
  ])('%s', async (_, markdown, text) => {
    // biome-ignore lint/performance/useDomNodeTextContent: only rendered text shows what is folded.
    const { innerText } = await showExport(markdown, 500)
    // `innerText` puts an empty line between paragraphs, which is where the `\n\n` in the expected
    // texts comes from.
    expect(innerText.trim()).toBe(text)
  })

  test('draws the arrow above a letter', async () => {
    const arrow = (await showExport('$\\vec{F}$', 500)).querySelector('.katex svg')
    // An arrow without a width would be in the HTML and yet not be seen, so its drawn size is
    // measured.
    expect(arrow?.getBoundingClientRect().width).toBeGreaterThan(5)
  })

  test('begins no line with the comma behind a formula, and breaks a long one', async () => {
    const article = await showExport('aaa $f=2$, aaa $a=b=c=d=e=f$.', 500)
    const [short, long] = article.querySelectorAll('.katex-html')
    const comma = document.createRange()
    // The text behind the first formula begins with the comma, so the range from 0 to 1 holds just
    // that character.
    comma.setStart(short?.parentNode?.nextSibling ?? article, 0)
    comma.setEnd(comma.startContainer, 1)
    // Going through the widths pixel by pixel moves the break to many places, among them the one
    // right behind the formula.
    for (let width = 60; width < 120; width++) {
      article.style.cssText = `width: ${width}px; min-width: 0; padding: 0`
      const end = short?.lastElementChild?.getBoundingClientRect()
      // On a line of its own the comma would start at the left edge, far from the formula's end. A
      // precision of 0 allows less than half a pixel between them.
      expect(comma.getBoundingClientRect().left).toBeCloseTo(end?.right ?? 0, 0)
    }
    // The article is still 119 pixels wide here. The last part of the long formula lies below its
    // first, so it was broken.
    expect(long?.firstElementChild?.getBoundingClientRect().top).toBeLessThan(
      long?.lastElementChild?.getBoundingClientRect().top ?? 0,
    )
  })

  test('can take its basic looks from public servers', async () => {
    const page = parse(await exporter('a').generate({ inlineStyles: false }))
    // `integrity` lets the browser refuse a style sheet whose content is not the expected one.
    expect(page.querySelectorAll('link[rel="stylesheet"][integrity]')).toHaveLength(3)
  })
})
