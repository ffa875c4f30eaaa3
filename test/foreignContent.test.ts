/*
 * Hands readers and converters of text to `findGrowth` and passes when it reports nothing for
 * them. Each is wrapped as a function of one string, which it sets into a small piece of Markdown,
 * HTML, SVG, XML or a pandoc tree, often one whose opening is left without an end. The pandoc
 * trees are built by hand as literals, so the conversions get their input straight from here. Some
 * tests leave the choice of strings to `findGrowth`, others hand over their own.
 */
import { isEndlessFile } from '@quirelle/drawings'
import { expect, test, vi } from 'vitest'
import type { Element } from '#common/pandocTree'
import { transformFootnotes } from '../kivo/src/export/footnotes'
import { parseInline } from '../kivo/src/inline/parseInline'
import { SearchQuery } from '../kivo/src/search/searchQuery'
import { ExportMarkdown } from '../kivo/src/state/exportMarkdown'
import { MarkdownToState } from '../kivo/src/state/markdownToState'
import { CHARACTERS, findGrowth } from '../kivo/src/testing/growth'
import { parseSequence } from '../kivo/src/utils/diagram/sequence/parseSequence'
import { createPlatformPath } from '../src/common/platformPath'
import { decodeFile, guessEncoding } from '../src/main/filesystem/encoding'
import { convertLineEndings } from '../src/main/filesystem/markdown'
import { harmless } from '../src/main/ipc/pandoc/harmless'
import { withReadableParts } from '../src/main/ipc/pandoc/readableParts'
import { forTarget } from '../src/main/ipc/pandoc/targets'
import { unwrappedOpenDocument, unwrappedWord } from '../src/main/ipc/pandoc/unwrapped'
import { withWholeLists } from '../src/main/ipc/pandoc/wordLists'

vi.mock('../src/main/i18n', () => ({ t: (key: string) => key, getCurrentLanguage: () => 'en' }))

const NONE = ['', [], []] as const
/**
 * A block must stand at the top of a pandoc document. Inline elements therefore go through
 * `inParagraph` first, while a `CodeBlock` is put in as it is.
 */
const treeOf = (element: Element) => ({ 'pandoc-api-version': [1, 23], meta: {}, blocks: [element] })
const inParagraph = (...c: Element[]): Element => ({ t: 'Para', c })

/**
 * The same text goes where pandoc keeps it for each kind: twice in `words`, plain and inside
 * emphasis, and twice in a link, as its address and its title.
 */
const ELEMENTS: Readonly<Record<string, (text: string) => Element>> = {
  words: (text) => inParagraph({ t: 'Str', c: text }, { t: 'Emph', c: [{ t: 'Str', c: text }] }),
  code: (text) => inParagraph({ t: 'Code', c: [NONE, text] }),
  'a block of code': (text) => ({ t: 'CodeBlock', c: [NONE, text] }),
  'a formula': (text) => inParagraph({ t: 'Math', c: [{ t: 'InlineMath' }, text] }),
  'a link': (text) => inParagraph({ t: 'Link', c: [NONE, [{ t: 'Str', c: 'a' }], [text, text]] }),
}

const judge = (drawing: string) => isEndlessFile(Buffer.from(drawing))
/**
 * Goes there and back, so one call covers both the parser and the export of what it parsed.
 */
const markdownOf = (text: string) => new ExportMarkdown({}).generate(new MarkdownToState({}).generate(text))

/** What reads the texts of others, by the name of what it reads. */
const READERS: Readonly<Record<string, (text: string) => unknown>> = {
  'a document': (text) => markdownOf(`${text}x`),
  'a heading': (text) => parseInline(`# ${text}x`, { profile: 'atx-heading' }),
  'a quote': (text) => markdownOf(`> ${text}x`),
  'an alert': (text) => markdownOf(`> [!NOTE]\n> ${text}x`),
  'a table': (text) => markdownOf(`| a |\n| - |\n| ${text.replaceAll('\n', ' ')}x |`),
  'a table head': (text) => markdownOf(`| a |\n| -${text.replaceAll('\n', ' ')}x |`),
  'a block of HTML': (text) => markdownOf(`<div>\n${text}x`),
  'footnotes of an export': (text) =>
    transformFootnotes(`<div class="footnote-block" data-identifier="a">${text}x`),
  'a search': (text) => new SearchQuery('a', { isWholeWord: true }).matchString(text),
  'a sequence diagram': (text) => parseSequence(`participant ${text.replaceAll('\n', ' ')}x`),
  'a drawing': (text) => judge(`<svg><style>${text}</style><path a="${text}"/>${text}`),
  'a path': (text) => [false, true].map((isWindows) => createPlatformPath(isWindows).dirname(`${text}x`)),
  'bytes of unknown encoding': (text) => {
    // The last byte, E9, would begin a sequence of three bytes in UTF-8. Nothing follows it, so
    // the bytes are never valid UTF-8, whatever the text before them.
    const bytes = Buffer.from(`${text}\xe9`, 'latin1')
    return convertLineEndings(decodeFile(bytes, guessEncoding(bytes, true)).text, 'crlf')
  },
  'a Word file': (text) => unwrappedWord(`<w:p a="${text}x`),
  'lists of a Word file': (text) => withWholeLists(`<w:numPr><w:ilvl a="${text}x`, `<w:num a="${text}x`),
  'an OpenDocument file': (text) => unwrappedOpenDocument(`<text:p a="${text}x`),
}

test.each(Object.entries(READERS))('%s costs as much as it is long', async (_, read) => {
  expect(await findGrowth(read)).toEqual([])
})

test('so does a text with marks of formulas that begin and end none', async () => {
  expect(await findGrowth(markdownOf, ['`\n    $$\n', '`\n$$\n', 'a $$\n$$\n', '$$\n$$ b\n'])).toEqual([])
})

test.each(['docx', 'org', 'rst', 'mediawiki', 'textile', 'epub3'] as const)(
  'an export to %s costs as much as its text is long',
  async (target) => {
    // The name goes to `expect` as its message, since one test covers all elements of a target.
    // The first that fails ends the loop.
    for (const [name, element] of Object.entries(ELEMENTS)) {
      // The tree is built anew in each call, so nothing a conversion might change in it reaches
      // the next one. `forTarget` works on what `harmless` returns.
      const convert = (text: string) => forTarget(harmless(treeOf(element(`${text}x`)), target), target, true)
      // Marks are looked for in words: pairs of them mean nothing elsewhere.
      expect(await findGrowth(convert, name === 'words' ? undefined : CHARACTERS), name).toEqual([])
    }
  },
)

test('an import costs as much as its text is long', async () => {
  for (const [name, element] of Object.entries(ELEMENTS)) {
    const found = await findGrowth((text) => withReadableParts(treeOf(element(`${text}x`))))
    expect(found, name).toEqual([])
  }
})

test('what names parts of a drawing again and again costs as much as it is long', async () => {
  // Pieces that refer to each other or open without closing. Three copies of `*{mask:url(#a)}<g>`
  // put three rules into the style and three nested groups after it: nine pairs, if each rule were
  // tried on each group.
  const repeated = [
    'url(#a)',
    'a,',
    '&#97;',
    '<!ENTITY ',
    '<!ENTITY a "',
    '<g>',
    '.a{mask:url(#a)}',
    '*{mask:url(#a)}<g>',
    '<a b="" ',
  ]
  expect(await findGrowth((text) => judge(`<svg><style>${text}</style>${text}`), repeated)).toEqual([])
})
