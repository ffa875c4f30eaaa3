/*
 * Sends text from elsewhere through pasting, the editor and the export, and checks that the time
 * it takes does not run away. Each way in is wrapped as a function of one text, so that
 * `findGrowth` can try the same characters on all of them.
 */
import { expect, test } from 'vitest'
import { HtmlToMarkdown } from './clipboard/htmlToMarkdown'
import { normalizePastedHtml } from './clipboard/pastedHtml'
import { KIVO_DEFAULT_OPTIONS, type KivoOptions } from './config/options'
import { MarkdownToHtml } from './export/markdownToHtml'
import { openEditor } from './testing/editor'
import { CHARACTERS, findGrowth } from './testing/growth'
import { escapeHTML } from './utils/escape'

const paste = (html: string, text: string, syntax: KivoOptions | null = null) =>
  new HtmlToMarkdown({ bulletListMarker: '-' }).generate(normalizePastedHtml(html, text), syntax)

function show(markdown: string): void {
  const kivo = openEditor(markdown)
  // Asking for a size makes the browser lay out the editor at once, so that this work counts too.
  kivo.domNode.getBoundingClientRect()
  kivo.destroy()
}

/**
 * The `x` puts a plain letter behind whatever is repeated, so that a run of spaces or marks does
 * not end the text. Headings and table rows end at a line break, so there it becomes a space and
 * the whole text stays in one block.
 */
const READERS: Readonly<Record<string, (text: string) => unknown>> = {
  'a pasted page': (text) => paste(`<p>${escapeHTML(text)}x</p>`, `${text}x`),
  'text of a word processor': (text) =>
    paste(`<p>${escapeHTML(text)}<b>x</b>`, `${text}x`, KIVO_DEFAULT_OPTIONS),
  'a pasted list': (text) => paste(`<ul><li>${escapeHTML(text)}x</ul>`, `${text}x`),
  'a pasted heading': (text) => paste(`<h1>${escapeHTML(text)}x</h1>`, `${text}x`),
  'a pasted table': (text) => paste(`<table><tr><td>${escapeHTML(text)}x</table>`, `${text}x`),
  'a pasted link': (text) => paste(`<a href="${escapeHTML(text)}x">${escapeHTML(text)}x</a>`, `${text}x`),
  'pasted code': (text) => paste(`<pre>${escapeHTML(text)}x</pre>`, `${text}x`),
  'a paragraph': (text) => show(`${text}x`),
  'a heading': (text) => show(`# ${text.replaceAll('\n', ' ')}x`),
  'a table': (text) => show(`| a |\n| - |\n| ${text.replaceAll('\n', ' ')}x |`),
  'a block of HTML': (text) => show(`<div title="${text.replaceAll('\n', ' ')}">\n${text}x`),
  'an exported heading': (text) => new MarkdownToHtml(`# ${text.replaceAll('\n', ' ')}x`).renderHtml(),
  'an export': (text) => new MarkdownToHtml(`${text}x`).renderHtml(),
  'an export of a style sheet': (text) => new MarkdownToHtml(`\`\`\`css\n${text}x\n\`\`\``).renderHtml(),
}

// No tag is closed, so 2000 repetitions nest at least 2000 levels deep.
test.each(['<ul><li>a', '<ol><li>a', '<blockquote>a', '<div>a', '<b>a<i>b'])(
  'a pasted page with thousands of %s within one another takes no time',
  (element) => {
    const start = performance.now()
    expect(paste(element.repeat(2000), '')).toContain('a')
    // The limit is generous, so that a slow machine passes and only time that explodes with the
    // depth fails.
    expect(performance.now() - start).toBeLessThan(15_000)
  },
)

test.each(Object.entries(READERS))('%s costs as much as it is long', async (_, read) => {
  expect(await findGrowth(read, CHARACTERS)).toEqual([])
})
