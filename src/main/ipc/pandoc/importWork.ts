import { isUtf8 } from 'node:buffer'
import type { Element } from '#common/pandocTree'
import { decodeHtml } from '../network/decodeHtml'
import { asBuffer, filesIn, withRewritten } from './archive'
import { withDrawnFormulas, withShownFormulas } from './importedFormulas'
import { withLinkedPictures, withMarkedPictures } from './linkedPictures'
import { withListsApart } from './listsApart'
import { olderTree } from './olderTree'
import { withPictureAddresses } from './pictures'
import { withPlainText } from './plainText'
import { withReadableParts } from './readableParts'
import { readableTex, withStraightMarks } from './readableTex'
import { type DocumentTree, type Metadata, plainText } from './tree'
import { unwrappedOpenDocument, unwrappedPage, unwrappedWord } from './unwrapped'
import { withoutWrappers } from './withoutWrappers'
import { withWholeItems, withWholeLists } from './wordLists'

/** Archives with their text in files that pandoc does not read whole. */
const UNWRAPPED: Readonly<Record<string, readonly [path: RegExp, unwrap: (xml: string) => string]>> = {
  '.docx': [/^word\/document\d*\.xml$/, unwrappedWord],
  '.odt': [/^content\.xml$/, unwrappedOpenDocument],
  '.epub': [/\.x?html?$/i, unwrappedPage],
}

/** More would take too long; pandoc reads it as it is. */
const LONGEST_TEXT = 64 * 1024 ** 2

/** The file with all its text where pandoc reads it; null for one that pandoc can read as it is. */
export function readableText(file: Uint8Array, extension: string): Uint8Array | null {
  const content = asBuffer(file)
  const unwrapped = UNWRAPPED[extension]
  if (unwrapped) {
    const [path, unwrap] = unwrapped
    const isWord = extension === '.docx'
    const relationships = isWord ? textIn(content, 'word/_rels/document.xml.rels') : ''
    const links = relationships.includes('TargetMode="External"') ? relationships : ''
    const numbering = isWord ? textIn(content, 'word/numbering.xml') : ''
    return withRewritten(
      content,
      path,
      (xml) => withWholeLists(unwrap(links ? withMarkedPictures(xml, links) : xml), numbering),
      LONGEST_TEXT,
    )
  }
  if (content.length > LONGEST_TEXT) return null
  if (extension !== '.html') return isUtf8(content) ? Buffer.from(readableTex(content.toString())) : null
  const page = isUtf8(content) ? content.toString() : decodeHtml(content, '', 'windows-1252')
  return Buffer.from(unwrappedPage(page))
}

function textIn(archive: Buffer, path: string): string {
  const file = filesIn(archive).get(path)
  return file && file.size <= LONGEST_TEXT ? (file.read()?.toString() ?? '') : ''
}

/** Where the comments of reviewers are, which pandoc leaves out, and how each begins. */
const COMMENTS: Readonly<Record<string, readonly [path: string, start: RegExp]>> = {
  '.docx': ['word/comments.xml', /<w:comment\s/g],
  '.odt': ['content.xml', /<office:annotation[\s>]/g],
}

export function countComments(file: Uint8Array, extension: string): number {
  const [path = '', start = /(?!)/g] = COMMENTS[extension] ?? []
  return textIn(asBuffer(file), path).match(start)?.length ?? 0
}

/** What people write about a page. The rest of its head speaks to browsers. */
const WRITTEN = ['title', 'subtitle', 'author', 'date', 'abstract', 'description', 'keywords']

/** What pandoc has read of a file, as it is to write it, with its pictures at these addresses. */
export function importedTree(read: string, pictures: ReadonlyMap<string, string>, extension: string): string {
  const addressed = withPictureAddresses(withLinkedPictures(JSON.parse(withStraightMarks(read))), pictures)
  const document = withListsApart(withoutWrappers(withDrawnFormulas(withWholeItems(addressed))))
  const shown = withShownFormulas(document, extension === '.odt')
  const meta = Object.fromEntries(
    Object.entries(shown.meta)
      .filter(([name, value]) => !isEmpty(value) && (extension !== '.html' || WRITTEN.includes(name)))
      .map(([name, value]) => [name, description(value)]),
  )
  const described = withFrontMatter({ ...shown, meta })
  return JSON.stringify(olderTree(withReadableParts(withPlainText(described))))
}

/** Pages that this editor has exported begin with that of their document. */
function withFrontMatter(document: DocumentTree): DocumentTree {
  const [first, ...blocks] = document.blocks
  if (first?.t !== 'CodeBlock' || !first.c[0][1].includes('front-matter')) return document
  const frontMatter: Element = { t: 'RawBlock', c: ['markdown', `---\n${first.c[1]}\n---\n`] }
  return { ...document, meta: {}, blocks: [frontMatter, ...blocks] }
}

const isEmpty = ({ c }: Metadata[string]): boolean => Array.isArray(c) && c.length === 0

const WORDS = ['Str', 'Space', 'SoftBreak']

/** Plain words as they are: in front matter, the backslashes that pandoc writes before signs would be part of a title. */
function description(value: Metadata[string]): Metadata[string] {
  if (value.t === 'MetaList') return { t: 'MetaList', c: value.c.map(description) }
  const isPlain = value.t === 'MetaInlines' && value.c.every(({ t }) => WORDS.includes(t))
  return isPlain ? { t: 'MetaInlines', c: [{ t: 'RawInline', c: ['markdown', plainText(value.c)] }] } : value
}
