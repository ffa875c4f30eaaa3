import type { PandocTarget } from '#common/pandocFormats'
import { type Element, NO_ATTRIBUTES } from '#common/pandocTree'
import { withReadableAnchors } from './anchors'
import { withRewritten } from './archive'
import { withColumnWidths } from './columnWidths'
import { forLatex, withMarks, withProgram } from './latex'
import { withFittingTables } from './latexTables'
import { withReadableNesting } from './nestedBlocks'
import { withFoundPlaces } from './org'
import { withFittingPictures } from './pictureSizes'
import { withPlainWords } from './plainWords'
import { forRestructuredText } from './restructuredText'
import { type DocumentTree, findAll, mapLists } from './tree'
import { withWikiMarks } from './wikiMarks'
import { withWriterFormula } from './writerFormulas'

/** A style for highlighted words, which a Word file has until it is finished. */
const MARK = 'Mark'
const MARK_STYLE = `<style:style style:name="${MARK}" style:family="text"><style:text-properties fo:background-color="#ffff00" /></style:style>`
const RIGHT_TO_LEFT = { t: 'MetaString', c: 'rtl' } as const

/** In these a heading ends with its line. */
const ONE_LINE_HEADINGS = ['rst', 'org', 'mediawiki', 'textile']

/** In these, programs do not look at the words of a table for the widths of its columns. */
const SHARED_LINES = ['docx', 'odt', 'rtf']

/** A document as pandoc can write it in a format. What pandoc cannot, `finished` does afterwards. */
export function forTarget(source: DocumentTree, target: PandocTarget, isRightToLeft: boolean): DocumentTree {
  const written = withReadableAnchors(source, target)
  const fitting = SHARED_LINES.includes(target) ? withColumnWidths(written, target === 'odt') : written
  const nested = withReadableNesting(fitting, target)
  const document = ONE_LINE_HEADINGS.includes(target)
    ? mapLists(nested, (list) => list.map(withOneLine))
    : nested
  if (target === 'rst') return forRestructuredText(document)
  const marked =
    target === 'docx' || target === 'odt'
      ? mapLists(document, (list) => list.flatMap((element) => withMarkStyle(element, target)))
      : target === 'epub3'
        ? withReachableLinks(withOpening(document))
        : withPlainWords(
            withWikiMarks(target === 'org' ? withFoundPlaces(document) : document, target),
            target,
          )
  if (target === 'latex') return forLatex(withFittingTables(marked))
  if (!isRightToLeft || !(target in FINISHING)) return marked
  const { meta, ...directed } = mapLists(marked, (list) =>
    list.flatMap((element) => withDirection(element, target)),
  )
  return { ...directed, meta: { ...meta, dir: RIGHT_TO_LEFT, 'page-progression-direction': RIGHT_TO_LEFT } }
}

function withOneLine(element: Element): Element {
  if (element.t !== 'Header') return element
  const [level, attributes, text] = element.c
  const isBlank = (item: Element | undefined) => item?.t === 'Space' || item?.t === 'LineBreak'
  const line = mapLists(text, (list) =>
    list.flatMap((item, index): Element | readonly Element[] => {
      if (!isBlank(item)) return item
      return isBlank(list[index - 1]) ? [] : { t: 'Space' }
    }),
  )
  return { t: 'Header', c: [level, attributes, line] }
}

/**
 * Before a text that has no heading yet pandoc puts the title of the book. That is often the first heading, which would stand
 * twice in the contents, and all its links would lead to that text.
 */
function withOpening(document: DocumentTree): DocumentTree {
  const { blocks } = document
  const isChapter = (block: Element | undefined) => block?.t === 'Header' && block.c[0] === 1
  if (isChapter(blocks[0]) || !blocks.some(isChapter)) return document
  // One that the contents are too short for.
  const heading: Element = { t: 'Header', c: [6, [OPENING, [], []], []] }
  return { ...document, blocks: [{ t: 'Div', c: [NO_ATTRIBUTES, [heading]] }, ...blocks] }
}

/** Of a book on its own only the text of a link remains that leads to a file beside the document, or nowhere. */
function withReachableLinks(document: DocumentTree): DocumentTree {
  const headings = findAll(document.blocks, 'Header').map(({ c: [, [id]] }) => id)
  const named = (['Div', 'Span'] as const).flatMap((name) => findAll(document.blocks, name))
  const anchors = new Set([...headings, ...named.map(({ c: [[id]] }) => id)].map((id) => `#${id}`))
  return mapLists(document, (list) =>
    list.flatMap((element): Element | readonly Element[] => {
      if (element.t !== 'Link') return element
      const [attributes, text, [written, title]] = element.c
      const address = written.replace(/^(?=\/\/)/, 'https:')
      const isReachable = anchors.has(address) || /^[a-z][a-z\d+.-]+:/i.test(address)
      return isReachable ? { t: 'Link', c: [attributes, text, [address, title]] } : text
    }),
  )
}

function withMarkStyle(element: Element, target: 'docx' | 'odt'): Element | readonly Element[] {
  if (element.t !== 'Span' || !element.c[0][1].includes('mark')) return element
  if (target === 'docx') return { t: 'Span', c: [['', [], [['custom-style', MARK]]], element.c[1]] }
  const tag = (text: string): Element => ({ t: 'RawInline', c: ['opendocument', text] })
  return [tag(`<text:span text:style-name="${MARK}">`), ...element.c[1], tag('</text:span>')]
}

/** Code and formulas run from left to right in every text. */
function withDirection(element: Element, target: string): Element | readonly Element[] {
  if (element.t !== 'Code' && element.t !== 'Math' && element.t !== 'CodeBlock') return element
  // Characters that keep the direction inside from the text around it.
  if (target === 'odt')
    return element.t === 'Code' ? [{ t: 'Str', c: '\u2066' }, element, { t: 'Str', c: '\u2069' }] : element
  const attributes = ['', [], [['dir', 'ltr']]] as const
  return { t: element.t === 'CodeBlock' ? 'Div' : 'Span', c: [attributes, [element]] }
}

/** The page of a book cannot be scrolled: what is wider would be cut. */
const FITTING_PAGES = `
body { overflow-wrap: break-word; }
a { overflow-wrap: anywhere; }
pre, pre > code.sourceCode { white-space: pre-wrap !important; }
img { max-width: 100%; max-height: 95vh; object-fit: contain; }
`

const OPENING = 'opening-text'
const EMPTY_HEADING = new RegExp(`<section id="${OPENING}"[^<>]*>\\s*<h6[^<>]*></h6>\\s*</section>\\s*`)

type Rewrite = (text: string, isRightToLeft: boolean) => string

/** The files in an archive of each format, by the end of their path, and what has to change in them. */
const FINISHING: Readonly<Record<string, readonly (readonly [path: RegExp, Rewrite])[]>> = {
  docx: [[/^word\/document\.xml$/, finishedWord]],
  epub3: [
    [
      /\.xhtml$/,
      (text, isRightToLeft) =>
        withSingleAnchors(
          (isRightToLeft ? text.replace('<body', '<body dir="rtl"') : text).replace(EMPTY_HEADING, ''),
        ),
    ],
    [/\.css$/, (text) => text + FITTING_PAGES],
  ],
  odt: [
    [
      /^content\.xml$/,
      (text) => withFittingPictures(text, 'odt').replace('<office:automatic-styles>', `$&${MARK_STYLE}`),
    ],
    [/^styles\.xml$/, (text, isRightToLeft) => (isRightToLeft ? turnedStyles(text) : text)],
    [/^Formula-\d+\/content\.xml$/, withWriterFormula],
  ],
}

export function finished(file: Buffer, target: string, isRightToLeft: boolean): Buffer {
  if (target === 'latex') return Buffer.from(withProgram(withMarks(file.toString())))
  if (target === 'rtf') return Buffer.from(withFittingPictures(file.toString('latin1'), target), 'latin1')
  return (FINISHING[target] ?? []).reduce(
    (archive, [path, rewrite]) => withRewritten(archive, path, (text) => rewrite(text, isRightToLeft)),
    file,
  )
}

function finishedWord(text: string, isRightToLeft: boolean): string {
  const marked = withFittingPictures(text, 'docx')
    .replaceAll(`<w:rStyle w:val="${MARK}" />`, '<w:highlight w:val="yellow" />')
    // A tab is an element there.
    .replace(
      /(<w:t [^<>]*>)([^<]+)/g,
      (_, tag: string, words: string) => tag + words.replace(/\t|&#9;/g, `</w:t><w:tab />${tag}`),
    )
  return isRightToLeft ? marked.replace(/<w:tblStyle [^<>]*>/g, '$&<w:bidiVisual />') : marked
}

/** A text before the first heading gets the title above it, which can have the anchor of that heading. */
const withSingleAnchors = (text: string): string =>
  text.replace(
    /<section( id="[^"]+")(?= class="level1 unnumbered">)/,
    (tag: string, id: string, place: number) => (text.includes(id, place + tag.length) ? '<section' : tag),
  )

/** Pages set the direction of all that has none of its own, but not the side where lines begin. */
const turnedStyles = (text: string): string =>
  text
    .replace(/(?<=fo:text-align=")(?:start|left)/g, 'right')
    .replace(
      /<style:default-style style:family="paragraph">\s*<style:paragraph-properties /,
      '$&fo:text-align="right" ',
    )
    .replace(/(?<=<style:page-layout-properties [^<>]*style:writing-mode=")[^"]*/g, 'rl-tb')
    .replace(
      /<style:style [^<>]*style:name="Preformatted_20_Text"[^<>]*>\s*<style:paragraph-properties /,
      '$&style:writing-mode="lr-tb" fo:text-align="left" ',
    )
