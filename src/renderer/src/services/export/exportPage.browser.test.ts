/*
 * Builds export pages from Markdown and checks them as a browser shows them. `exported` writes the
 * page out as HTML and parses it again, so that the assertions see what survives in a file. The
 * tests of styles go further and measure computed styles, once in a frame and once in the test's
 * own window with `MarkdownPrint`. They read their theme from a faked file system.
 */
import '../../testing/fakeMain'
import { KIVO_DEFAULT_OPTIONS } from 'kivo'
import { describe, expect, onTestFinished, test } from 'vitest'
import { getCssForOptions } from './exportCss'
import { buildExportPage, pageToHtml, type StyledHtmlOptions } from './exportPage'
import type { ExportOptions } from './options'
import { MarkdownPrint } from './printService'

/**
 * `inlineDiff` has to be on for `{+ a +}` to become an insertion.
 */
const engine = { options: { ...KIVO_DEFAULT_OPTIONS, inlineDiff: true } }
const MARGINS = { pageMarginTop: 20, pageMarginRight: 15, pageMarginBottom: 10, pageMarginLeft: 5 }

/** As a reader's browser gets it. */
async function exported(markdown: string, options: StyledHtmlOptions = {}): Promise<Document> {
  // An empty `tocOptions` is enough to ask for a table of contents, because its presence is what
  // counts. A test's own value replaces it.
  const page = await buildExportPage(engine, markdown, { tocOptions: {}, ...options })
  return new DOMParser().parseFromString(pageToHtml(page), 'text/html')
}

describe('the table of contents', () => {
  // Each item becomes its link followed by the outlines of its sublist. A missing list gives an
  // empty array, which ends the recursion.
  const outline = (list: Element | null): unknown[] =>
    Array.from(list?.children ?? [], (item) => [
      item.querySelector('a')?.getAttribute('href'),
      ...outline(item.querySelector('ul')),
    ])

  // `### a` comes before any higher heading and so stands at the outermost level. `##### b` goes
  // directly under `## b` despite the skipped ranks, and its repeated name gets the suffix `-1`.
  test.each([
    [false, [['#a'], ['#b', ['#b-1'], ['#c']]]],
    [true, [['#a'], ['#top', ['#b', ['#b-1'], ['#c']]]]],
  ])('nests by rank, with the top headings: %s', async (tocIncludeTopHeading, expected) => {
    const page = await exported('[TOC]\n\n### a\n# top\n## b\n##### b\n### c', {
      tocOptions: { tocIncludeTopHeading },
    })
    expect(outline(page.querySelector('.toc-list'))).toEqual(expected)
  })

  // Labels keep emphasis but lose links, classes and styles; a formula shows its source and a
  // picture its alternative text. `$&` would insert the match if a label were used as a
  // replacement string.
  test.each([
    ['**Energy** $E = mc^2$ ![Logo](a.png)', '<strong>Energy</strong> E = mc^2 Logo'],
    ['[a](b.md) <span class="x" style="color:red">c</span>', 'a <span>c</span>'],
    ['{+ a +}', '<ins class="idiff addition"> a </ins>'],
    ['A$&B \\<b>', 'A$&amp;B &lt;b&gt;'],
  ])('labels %s', async (heading, label) => {
    expect((await exported(`[TOC]\n\n## ${heading}`)).querySelector('.toc-h2')?.innerHTML).toBe(label)
  })

  // The last column joins the texts of the article's direct children with `|`, where `toc` stands
  // for the generated table.
  test.each([
    [
      'takes the first marker only',
      '<p align="center" title=">"> [toc] </p>\n\n[TOC]\n\n## a',
      'toc|[TOC]|a',
    ],
    ['splits a paragraph at the marker', 'b\n[TOC]\nc\n\n## a', 'b|toc|c|a'],
    ['leaves code alone', '```\nb\n[TOC]\n```\n\n`[TOC]`\n\n## a', 'b\n[TOC]|[TOC]|a'],
    ['leaves a marker within a line alone', '*b* [TOC]\n\n## a', 'b [TOC]|a'],
    ['leaves the marker when nothing is listed', '[TOC]\n\n# a', '[TOC]|a'],
  ])('%s', async (_, markdown, expected) => {
    const blocks = (await exported(markdown)).querySelectorAll('article > *')
    const texts = Array.from(blocks, (block) =>
      block.matches('.toc-container') ? 'toc' : block.textContent.trim(),
    )
    expect(texts.join('|')).toBe(expected)
  })
})

// The folder is a plain path, so its `#`, `?` and `%` get escaped: `%25` becomes `%2525`. The link
// is already a URL and keeps its `%20`. A quote in the folder's name must stay within the
// attribute, or the page would count a picture.
test.each([
  ['/docs', 'my%20notes.md#intro', 'file:///docs/my%20notes.md#intro'],
  ['/a #?%25/b', '../c.pdf', 'file:///a %23%3F%2525/c.pdf'],
  ['/d"><img src=x onerror=alert(1)>', 'a.md', 'file:///d"><img src=x onerror=alert(1)>/a.md'],
  ['/docs', '/etc/a.md', 'file:///etc/a.md'],
  ['/docs', '#top', '#top'],
  ['/docs', 'mailto:a@b.c', 'mailto:a@b.c'],
  ['', 'a.md', 'a.md'],
])('from the folder %j, the link %s leads to %s', async (folder, href, expected) => {
  const page = await exported(`[a](${href})`, { folder })
  expect([page.links[0]?.getAttribute('href'), page.images.length]).toEqual([expected, 0])
})

test('header and footer go around the article, without what would run', async () => {
  const page = await exported('text', {
    header: { type: 1, center: '<script>alert(1)</script><b>Safe</b>' },
    footer: { type: 2, right: 'right' },
    headerFooterStyled: false,
  })
  expect(page.querySelector('thead.page-header.single.simple .header-content')?.innerHTML).toBe('<b>Safe</b>')
  // The real footer stands beside the table, directly in the body; the table's foot holds a
  // placeholder for its space.
  expect(page.querySelector('body > .page-footer.simple .footer-content-right')?.textContent).toBe('right')
  expect(page.querySelector('tfoot + tbody article.markdown-body')?.textContent.trim()).toBe('text')
})

describe('the chosen styles', () => {
  const options: Omit<ExportOptions, 'type'> = {
    ...MARGINS,
    theme: 'own.css',
    fontFamily: 'A"b',
    fontSize: 14,
  }
  // This runs when the tests are collected, before the first of them starts. The path below must
  // match the folder of user themes under `userDataPath`.
  Object.assign(window.quirelle, { paths: { userDataPath: '/user' } })
  Object.assign(fileUtils, {
    isFile: async (file: string) => file === '/user/themes/export/own.css',
    readFile: async () => 'body { color: red } body > .x, .markdown-body { font-size: 99px; color: green }',
  })

  test("put the user's font over their theme, and hide front matter", async () => {
    const extraCss = await getCssForOptions({ ...options, type: 'styledHtml' })
    const frame = document.body.appendChild(document.createElement('iframe'))
    onTestFinished(() => frame.remove())
    frame.srcdoc = pageToHtml(await buildExportPage(engine, '---\na: b\n---\ntext', { extraCss }))
    // Styles can be measured once the frame has loaded. No `await` stands between setting `srcdoc`
    // and listening, so the event is not missed.
    await new Promise((resolve) => frame.addEventListener('load', resolve))
    // The order is that of the document: the article first, then the front matter inside it.
    const [article, frontMatter] = Array.from(
      frame.contentDocument?.querySelectorAll('article, pre') ?? [],
      (part) => getComputedStyle(part),
    )
    // The theme asks for 99px and green. The chosen size comes later and wins, while the colour
    // stays because no option sets one.
    expect([article?.color, article?.fontSize, frontMatter?.display]).toEqual([
      'rgb(0, 128, 0)',
      '14px',
      'none',
    ])
    expect(article?.fontFamily).toContain('"Noto Sans Math", "A\\"b"')
  })

  test('do not reach the window while it is ready to print', async () => {
    const extraCss = await getCssForOptions({ ...options, type: 'styledHtml' })
    const printView = new MarkdownPrint()
    const missing = await printView.renderMarkdown(
      await buildExportPage(engine, '![](http://localhost:1/a.png)', { extraCss, dir: 'rtl' }),
    )
    const container = document.querySelector<HTMLElement>('.print-container')
    expect([container?.dir, container?.checkVisibility(), getComputedStyle(document.body).color]).toEqual([
      'rtl',
      false,
      'rgb(0, 0, 0)',
    ])
    // Nothing is served at that address; the picture is reported by its source and the rendering
    // still succeeds.
    expect(missing).toEqual(['http://localhost:1/a.png'])
    // The fonts have to be ready before printing, although the text that uses them is not visible
    // yet.
    const loaded = [...document.fonts].filter(({ status }) => status === 'loaded').map(({ family }) => family)
    for (const family of ['Open Sans', 'KaTeX_Main', 'Noto Music']) expect(loaded.join()).toContain(family)
    printView.clearup()
    expect(container?.isConnected).toBe(false)
  })
})
