import type { BlockName } from '../block/base/blockName'
import type { KivoOptions } from '../config/options'
import { DEFAULT_FEATURES } from '../config/options'
import { findBareLinks } from './autoLinks'
import type { InlineFeatures } from './markedLeaves'
import { parseReferenceDefinition } from './references'
import { InlineScanner } from './scanner'
import type {
  BlockPrefixToken,
  HeadingTailToken,
  InlineLabels,
  InlineToken,
  ReferenceDefinitionToken,
} from './token'
import { buildTree } from './tree'

export type BlockProfile =
  'paragraph' | 'atx-heading' | 'setext-heading' | 'thematic-break' | 'table-cell' | 'inline'

/** These may begin with syntax of their own: a paragraph in which a heading or a fence is being typed, for one. */
const WITH_PREFIX: ReadonlySet<BlockProfile> = new Set(['paragraph', 'atx-heading', 'thematic-break'])

const PROFILE_OF_BLOCK: Partial<Record<BlockName, BlockProfile>> = {
  'paragraph.content': 'paragraph',
  'atxheading.content': 'atx-heading',
  'setextheading.content': 'setext-heading',
  'table.cell.content': 'table-cell',
  'thematicbreak.content': 'thematic-break',
}

/** The profile for the text of a content block. */
export const profileForBlock = (blockName: BlockName): BlockProfile => PROFILE_OF_BLOCK[blockName] ?? 'inline'

interface ParseInlineSettings {
  readonly profile?: BlockProfile
  /** The document's reference definitions: brackets are a reference only when their label is among them. */
  readonly labels?: InlineLabels
  readonly options?: Partial<KivoOptions>
}

const NO_LABELS: InlineLabels = new Map()

/** The inline Markdown of a block's text as a tree of tokens. Every text has one. */
export function parseInline(
  src: string,
  { profile = 'paragraph', labels = NO_LABELS, options = {} }: ParseInlineSettings = {},
): InlineToken[] {
  const features = resolveInlineFeatures(options)
  const prefix = WITH_PREFIX.has(profile) ? readPrefix(src, features) : null
  const start = prefix?.range.end ?? 0
  const tail = prefix?.type === 'header' ? readHeadingTail(src, start) : null

  const scanner = new InlineScanner(src, tail?.range.start ?? src.length, labels, features)
  scanner.scan(start)
  const { tokens, runs } = scanner
  if (prefix) tokens.unshift(prefix)
  if (tail) tokens.push(tail)
  return buildTree({ text: src, start: 0, end: src.length, tokens, runs }, findBareLinks(src))
}

function resolveInlineFeatures(options: Partial<InlineFeatures>): InlineFeatures {
  return {
    cjkEmphasis: options.cjkEmphasis ?? DEFAULT_FEATURES.cjkEmphasis,
    superSubScript: options.superSubScript ?? DEFAULT_FEATURES.superSubScript,
    footnote: options.footnote ?? DEFAULT_FEATURES.footnote,
    texMathDollars: options.texMathDollars ?? DEFAULT_FEATURES.texMathDollars,
    texMathGfm: options.texMathGfm ?? DEFAULT_FEATURES.texMathGfm,
    texMathSingleBackslash: options.texMathSingleBackslash ?? DEFAULT_FEATURES.texMathSingleBackslash,
    texMathDoubleBackslash: options.texMathDoubleBackslash ?? DEFAULT_FEATURES.texMathDoubleBackslash,
    highlightSyntax: options.highlightSyntax ?? DEFAULT_FEATURES.highlightSyntax,
    inlineDiff: options.inlineDiff ?? DEFAULT_FEATURES.inlineDiff,
  }
}

/** What opens a block, in marker and content. But for a heading's, it is the whole text. */
const PREFIXES = [
  ['header', /^( {0,3}#{1,6}(?:([ \t]+)|$))/],
  ['hr', /^(\*{3,}|-{3,}|_{3,})$/],
  ['code_fence', /^(`{3,})([^`]*)$/],
  ['code_fence', /^(~{3,})([^\n]*)$/],
  ['multiple_math', /^(\$\$)$/],
] as const

function readPrefix(
  src: string,
  { texMathDollars }: InlineFeatures,
): BlockPrefixToken | ReferenceDefinitionToken | null {
  for (const [type, pattern] of PREFIXES) {
    if (type === 'multiple_math' && !texMathDollars) continue
    const match = pattern.exec(src)
    if (!match) continue
    const [raw, marker = '', content = ''] = match
    return { type, raw, range: { start: 0, end: raw.length }, marker, content, backlash: '' }
  }
  const definition = parseReferenceDefinition(src)
  return (
    definition && {
      type: 'reference_definition',
      range: { start: 0, end: definition.raw.length },
      ...definition,
    }
  )
}

/** The closing "#" run of a heading whose text starts at `start`. */
function readHeadingTail(src: string, start: number): HeadingTailToken | null {
  let end = src.length
  while (end > start && isWhitespace(src[end - 1])) end--
  let hashes = end
  while (hashes > start && src[hashes - 1] === '#') hashes--
  let tail = hashes
  while (tail > start && isWhitespace(src[tail - 1])) tail--
  if (hashes === end || (tail === hashes && tail > start)) return null
  const raw = src.slice(tail, end)
  return { type: 'tail_header', raw, range: { start: tail, end }, marker: raw }
}

const isWhitespace = (character = ''): boolean => /\s/.test(character)
