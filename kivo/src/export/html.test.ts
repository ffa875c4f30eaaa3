/*
 * Pins down the two kinds of HTML that Markdown turns into. For the clipboard, formulas, emoji
 * names and code stay as they are written, and whole results are compared. For an export they are
 * typeset, drawn and coloured, which needs the typesetter and the emoji names loaded first; there
 * only telling parts are compared, as the rest belongs to the libraries.
 */
import { expect, test, vi } from 'vitest'
import type { SyntaxOptions } from '../config/syntaxOptions'
import { loadEmojiNames } from '../utils/emoji'
import { loadTypesetter } from '../utils/typesetter'
import { getClipBoardHtml, getHighlightHtml } from './html'

/**
 * The clipboard cases start from these options, and one that needs something off overrides just
 * that.
 */
const EVERYTHING: Partial<SyntaxOptions> = {
  footnote: true,
  texMathGfm: true,
  highlightSyntax: true,
  inlineDiff: true,
  multilineBlockquote: true,
  githubAlerts: true,
  fancyLists: true,
}

// Each row holds a name, the Markdown, the expected HTML and, if need be, its own options. Line
// ends within a paragraph become `<br>` here, where an export keeps them as they are. A list that
// begins with `b)` gets `start="2" type="a"`: the letter is turned into its position.
test.each<[string, string, string, Partial<SyntaxOptions>?]>([
  [
    'front matter',
    '---\na: <b>\n---\n',
    '<pre class="front-matter" data-style="-" data-lang="yaml">\na: &lt;b&gt;\n</pre>\n',
  ],
  ['formulas and names of emoji', '$a<b$ :smile:', '<p>$a&lt;b$ :smile:</p>\n'],
  [
    'a formula in a fence, without the dollars',
    '```math\na<b\n```',
    '<pre class="multiple-math" data-math-style="gfm">a&lt;b</pre>\n',
    { texMathDollars: false },
  ],
  [
    'marks, changes and scripts',
    '==a== {+<b>+} x^2^',
    '<p><mark>a</mark> <ins class="idiff addition">&lt;b&gt;</ins> x<sup>2</sup></p>\n',
  ],
  ['words in angle brackets', '<Your name>\n\nb', '<p>&lt;Your name&gt;</p>\n<p>b</p>\n'],
  ['an element with Markdown in it', '<center>\n\nb\n\n</center>', '<center><p>b</p>\n</center>'],
  ['emphasis in Chinese text', '**注意：**Note', '<p><strong>注意：</strong>Note</p>\n'],
  [
    'a reference and its definition below',
    '[a]\n\n> [a]: b%20c "d"',
    '<p><a href="b%20c" title="d">a</a></p>\n<blockquote>\n</blockquote>\n',
  ],
  [
    'a footnote',
    'a[^1]\n\n[^1]: b',
    '<p>a<sup>1</sup></p>\n<div class="footnote-block" data-identifier="1"><p><sup>1</sup> b</p>\n</div>\n',
  ],
  [
    'letters as numbers',
    'b) x\n   - y',
    '<ol start="2" type="a" class="fancy-list-lower-alpha-paren">\n<li>x<ul><li>y</li></ul></li>\n</ol>\n',
  ],
  [
    'numbers in parentheses',
    '7) x',
    '<ol start="7" type="1" class="fancy-list-decimal-paren">\n<li>x</li>\n</ol>\n',
    { fancyLists: false },
  ],
  [
    'an alert where they are off',
    '> [!TIP]\n> a',
    '<blockquote>\n<p>[!TIP]<br>a</p>\n</blockquote>\n',
    { githubAlerts: false },
  ],
  [
    'an address that begins a line',
    'a\nhttp://b.cd/e_f_',
    '<p>a<br><a href="http://b.cd/e_f">http://b.cd/e_f</a>_</p>\n',
  ],
  [
    'words in angle brackets',
    'Dear <name>, a <b> is </i> a <svg> <!-- or not --> and <b>this</b>',
    '<p>Dear &lt;name&gt;, a &lt;b&gt; is &lt;/i&gt; a &lt;svg&gt; <!-- or not --> and <b>this</b></p>\n',
  ],
  [
    'HTML around Markdown, and none that goes on for ever',
    '<details>\n\na</details>\n\n<div><b>\n\nc\n\n</div>\n\n<i>',
    '<details><p>a</details></p>\n<div><b></b><p>c</p>\n</div><i></i>',
  ],
  ['tabs in nested code', '- ```\n  \ta\n  ```', '<ul>\n<li><pre><code>\ta\n</code></pre>\n</li>\n</ul>\n'],
])('the clipboard holds %s', (_, markdown, html, options) => {
  expect(getClipBoardHtml(markdown, { ...EVERYTHING, ...options })).toBe(html)
})

test('an export draws formulas, emoji and alerts', async () => {
  // Until both are loaded, the formula and `:smile:` would come out as source, and the first
  // expectations would fail.
  await Promise.all([loadTypesetter(), loadEmojiNames()])
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const html = await getHighlightHtml(
    '$$a$$\n\n:smile:\n\n> [!TIP]\n> **b**\n\n```mermaid x\na-->b\n```\n\n```none\n<c>\n```',
    EVERYTHING,
  )
  expect(html).toMatch(/^<p><span class="katex-display">/)
  expect(html).toContain('<p>😄</p>')
  // The dot matches no line end, so whatever stands before the title has to be on the same line as
  // the opening tag.
  expect(html).toMatch(
    /<div class="markdown-alert markdown-alert-tip">.*Tip<\/p>\n<p><strong>b<\/strong><\/p>\n<\/div>/,
  )
  expect(html).toContain('<code class="language-mermaid">a--&gt;b')
  expect(html).toContain('<code class="language-none">&lt;c&gt;')
  // Just one warning: the diagram is skipped before its language is looked up, while `none` is
  // looked up and has no grammar. The code is exported either way.
  expect(warn.mock.calls).toEqual([['Unable to find grammar for "none".']])
  warn.mockRestore()
})

test('an export shows a formula with a mistake as it is written', async () => {
  await loadTypesetter()
  // KaTeX is told not to throw, so it returns the escaped source in an element whose title is the
  // message. The pattern leaves the message and the style open.
  const html = await getHighlightHtml(String.raw`$$\begin{alignat}x&=y\end{alignat}$$`)
  expect(html).toMatch(/class="katex-error" title="[^"]+" style="[^"]+">\\begin\{alignat\}x&amp;=y/)
})
