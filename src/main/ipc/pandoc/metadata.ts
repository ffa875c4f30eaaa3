import type { Element } from '#common/pandocTree'
import { log } from '../../utils/logger'
import { toTree } from '.'
import { type DocumentTree, type Metadata, mapLists, plainText } from './tree'

/** What only describes a document. Other names choose files that pandoc reads, or are code for the output. */
const DESCRIPTIONS = ['title', 'subtitle', 'author', 'date', 'lang', 'abstract', 'keywords']
const LANGUAGE = /^[a-z]{2,8}(?:-[a-z\d]{1,8})*$/i
/** A few lines of YAML can stand for gigabytes. */
const TIME_LIMIT = 10_000
const LONGEST_TREE = 1024 ** 2

const READER = 'markdown_strict-raw_html+yaml_metadata_block+tex_math_dollars+intraword_underscores'
/** What a description may have beside plain words. */
const MARKED = ['Emph', 'Strong', 'Math']

/**
 * An empty document of the installed pandoc, with what its front matter says of it and, where that is silent, with
 * `defaults`. A book's front matter may name a picture for the cover.
 */
export async function describedDocument(
  frontMatter: string,
  defaults: Readonly<Record<string, string>>,
): Promise<{ document: DocumentTree; cover: string }> {
  const text = frontMatter.trim() && `---\n${frontMatter}\n---\n`
  const read = await readYaml(text).catch((error) => {
    log.warn('The front matter cannot be read:', error)
    return readYaml('')
  })
  const meta = new Map<string, Metadata[string]>()
  for (const [name, value] of Object.entries(defaults))
    if (value) meta.set(name, { t: 'MetaInlines', c: wordsOf(value) })
  for (const name of DESCRIPTIONS) {
    const value = asText(read.meta[name])
    if (value && (name !== 'lang' || LANGUAGE.test(plainText(value)))) meta.set(name, value)
  }
  return {
    document: { ...read, meta: Object.fromEntries(meta), blocks: [] },
    cover: plainText(read.meta['cover-image']),
  }
}

async function readYaml(text: string): Promise<DocumentTree> {
  const limits = { timeLimit: TIME_LIMIT, longestOutput: LONGEST_TREE }
  return JSON.parse((await toTree(['-f', READER], { text, ...limits })).output)
}

function asText(value: Metadata[string] | undefined): Metadata[string] | undefined {
  switch (value?.t) {
    case 'MetaList':
      return { t: 'MetaList', c: value.c.flatMap((item) => asText(item) ?? []) }
    // An author with more than a name.
    case 'MetaMap':
      return asText(value.c.name)
    case 'MetaBlocks':
      return { t: 'MetaBlocks', c: value.c.map((block) => ({ t: 'Para', c: textOf(block) })) }
    default:
      return value && { t: 'MetaInlines', c: textOf(value) }
  }
}

function textOf(node: Metadata[string] | Element): readonly Element[] {
  if (node.t !== 'MetaInlines' && node.t !== 'Para') return wordsOf(node)
  return mapLists(node.c, (list) => list.flatMap((item) => (MARKED.includes(item.t) ? item : wordsOf(item))))
}

const wordsOf = (value: unknown): Element[] =>
  plainText(value)
    .split(/(\s+)/)
    .filter(Boolean)
    .map((part) => (part.trim() ? { t: 'Str', c: part } : { t: 'Space' }))
