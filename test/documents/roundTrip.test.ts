/*
 * Parses Markdown into state, writes it back and checks that the result still renders to the same
 * visible HTML. READMEs are rendered with markdown-it, the specification's examples with
 * commonmark, and both pass through the same clean-up of white space before they are compared.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { HtmlRenderer, Parser } from 'commonmark'
import MarkdownIt from 'markdown-it'
import { expect, test } from 'vitest'
import { ExportMarkdown } from '../../kivo/src/state/exportMarkdown'
import { MarkdownToState } from '../../kivo/src/state/markdownToState'

const save = (markdown: string) => new ExportMarkdown().generate(new MarkdownToState().generate(markdown))

/** The HTML without what no reader sees: white space beside blocks, and the line feed of an empty code block. */
const visibleHtml = (html: string) =>
  html
    .replace(/(<code[^>]*>)\n<\/code>/g, '$1</code>')
    .replace(
      /\s*(<\/?(?:p|li|ul|ol|blockquote|pre|h\d|hr|div|table|thead|tbody|tr|td|th)\b[^>]*>)\s*/g,
      '\n$1\n',
    )
    .replace(/[ \t]*\n\s*/g, '\n')
    .trim()

function readmesOf(packages: string): [name: string, markdown: string][] {
  // The search goes into nested folders too. A byte order mark and CR line ends are taken off
  // here, so neither can count as a difference later.
  return readdirSync(packages, { recursive: true, encoding: 'utf8' })
    .filter((path) => /(?:^|[\\/])readme\.(?:md|markdown)$/i.test(path))
    .map((path) => [
      path,
      readFileSync(join(packages, path), 'utf8')
        .replace(/^\uFEFF/, '')
        .replace(/\r\n?/g, '\n'),
    ])
}

test('the READMEs of all installed packages keep their meaning when they are saved, and change once at most', () => {
  const renderer = new MarkdownIt({ html: true })
  const readmes = readmesOf(join(import.meta.dirname, '../../node_modules'))
  // A wrong or empty folder would otherwise let the loop pass without checking a single file.
  expect(readmes.length).toBeGreaterThan(100)
  for (const [name, markdown] of readmes) {
    const saved = save(markdown)
    expect(visibleHtml(renderer.render(saved)), name).toBe(visibleHtml(renderer.render(markdown)))
    // The first save may write the Markdown in another way, but its result has to be stable:
    // saving that again must give the same text, character by character.
    expect(save(saved), name).toBe(saved)
  }
})

test('so do the examples of the CommonMark specification', () => {
  const render = (markdown: string) => visibleHtml(new HtmlRenderer().render(new Parser().parse(markdown)))
  const { tests }: { tests: { markdown: string; number: number }[] } = createRequire(import.meta.url)(
    'commonmark-spec',
  )
  expect(tests.length).toBeGreaterThan(600)
  for (const { markdown, number } of tests) {
    const saved = save(markdown)
    expect(render(saved), `example ${number}`).toBe(render(markdown))
    expect(save(saved), `example ${number}`).toBe(saved)
  }
})
