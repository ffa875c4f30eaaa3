/*
 * Builds a CodeMirror Markdown language that also recognises TeX formulas and front matter. The
 * chosen syntaxes select rows of the delimiter table; the inline parser tries these rows where it
 * meets a `$` or a backslash, while block parsers take `$$` lines and a leading `---` section.
 * Both kinds of formula pass their content through one tokenizer, which marks commands, comments,
 * numbers and brackets. Built languages are kept in a map and shared between callers.
 */
import { markdown } from '@codemirror/lang-markdown'
import type { Language } from '@codemirror/language'
import { Tag, tags } from '@lezer/highlight'
import {
  type BlockContext,
  type BlockParser,
  type Element,
  GFM,
  type InlineContext,
  type InlineParser,
  type MarkdownConfig,
} from '@lezer/markdown'

/** Which ways of writing a formula there are, by the names of the preferences. */
export interface MathSyntaxes {
  readonly texMathDollars: boolean
  readonly texMathGfm: boolean
  readonly texMathSingleBackslash: boolean
  readonly texMathDoubleBackslash: boolean
}

export const mathTags = { inline: Tag.define(), block: Tag.define(), mark: Tag.define() }

interface Delimiters {
  readonly syntax: keyof MathSyntaxes
  readonly node: 'InlineMath' | 'DisplayMath'
  readonly open: string
  readonly close: string
}

/** Where two begin alike, the longer one comes first. */
const DELIMITERS: readonly Delimiters[] = [
  { syntax: 'texMathGfm', node: 'InlineMath', open: '$`', close: '`$' },
  { syntax: 'texMathDollars', node: 'DisplayMath', open: '$$', close: '$$' },
  { syntax: 'texMathDollars', node: 'InlineMath', open: '$', close: '$' },
  { syntax: 'texMathDoubleBackslash', node: 'InlineMath', open: '\\\\(', close: '\\\\)' },
  { syntax: 'texMathDoubleBackslash', node: 'DisplayMath', open: '\\\\[', close: '\\\\]' },
  { syntax: 'texMathSingleBackslash', node: 'InlineMath', open: '\\(', close: '\\)' },
  { syntax: 'texMathSingleBackslash', node: 'DisplayMath', open: '\\[', close: '\\]' },
]

const BACKSLASH = 0x5c
const DOLLAR = 0x24
/** A paragraph full of openers that nothing closes must not take quadratic time. */
const LONGEST_FORMULA = 5000

/**
 * A backslash takes the next character with it, so `\%` is a command and starts no comment. What
 * matches outside the three groups counts as a bracket, `^`, `_` and `&` included.
 */
const TEX_TOKEN = /(\\(?:[a-z]+|.))|(%.*)|(\d+(?:\.\d+)?)|[{}[\]^_&]/gi

const NODES: MarkdownConfig = {
  defineNodes: [
    { name: 'InlineMath', style: { 'InlineMath/...': mathTags.inline } },
    { name: 'DisplayMath', style: { 'DisplayMath/...': mathTags.block } },
    { name: 'MathBlock', block: true, style: { 'MathBlock/...': mathTags.block } },
    { name: 'MathMark', style: mathTags.mark },
    { name: 'TexCommand', style: tags.keyword },
    { name: 'TexComment', style: tags.comment },
    { name: 'TexNumber', style: tags.number },
    { name: 'TexBracket', style: tags.bracket },
    { name: 'FrontMatter', block: true, style: tags.documentMeta },
  ],
}

const languages = new Map<string, Language>()

/** Markdown with tables, task lists, front matter and TeX. The same syntaxes give the same language. */
export function markdownMath(syntaxes: MathSyntaxes): Language {
  const delimiters = DELIMITERS.filter(({ syntax }) => syntaxes[syntax])
  // The openers differ from row to row, so their list names the chosen set; `texMathDollars` alone
  // gives `$$,$`.
  const key = delimiters.map(({ open }) => open).join()
  const math: MarkdownConfig = {
    parseInline: [inlineMath(delimiters)],
    parseBlock: syntaxes.texMathDollars ? [frontMatter, mathBlock] : [frontMatter],
  }
  const language = languages.get(key) ?? markdown({ extensions: [GFM, NODES, math] }).language
  languages.set(key, language)
  return language
}

function inlineMath(delimiters: readonly Delimiters[]): InlineParser {
  return {
    name: 'Math',
    before: 'Escape',
    // Runs ahead of `Escape`, which would take `\(` for an escaped bracket. A pair that finds no
    // closer leaves the turn to the next one; -1 leaves the character to the other parsers.
    parse(context, next, start) {
      if (next !== DOLLAR && next !== BACKSLASH) return -1
      const text = context.slice(start, Math.min(context.end, start + LONGEST_FORMULA))
      for (const pair of delimiters) {
        const length = text.startsWith(pair.open) ? formulaLength(text.slice(pair.open.length), pair) : 0
        if (length > 0) return context.addElement(formula(context, pair, start, length))
      }
      return -1
    },
  }
}

/** How much of the text behind an opener stands before its closer; 0 when it opens nothing. */
function formulaLength(text: string, { close }: Delimiters): number {
  // A backslash skips the character behind it, so for `$a\$b$` the index goes 0, 1, 3, 4 and the
  // length is 4. The closer is tested before the skip, which lets `\)` close although it begins
  // with a backslash.
  let end = 0
  while (end < text.length && !text.startsWith(close, end)) end += text[end] === '\\' ? 2 : 1
  if (end >= text.length) return 0
  // Amounts of money stay prose.
  const isProse = close === '$' && /\s/.test(text.charAt(0) + text.charAt(end - 1))
  // `$5 and $6` fails on the space before the second dollar, `$x$1` on the digit behind it.
  return isProse || (close === '$' && /\d/.test(text.charAt(end + 1))) ? 0 : end
}

/**
 * For `$x*y*z$` at 2 the content runs from 3 to 8 and the node from 2 to 9.
 */
function formula(context: InlineContext, { node, open, close }: Delimiters, start: number, length: number) {
  const from = start + open.length
  const to = from + length
  return context.elt(node, start, to + close.length, [
    context.elt('MathMark', start, from),
    ...texTokens(context, context.slice(from, to), from),
    context.elt('MathMark', to, to + close.length),
  ])
}

function texTokens(context: InlineContext | BlockContext, tex: string, start: number): Element[] {
  return Array.from(tex.matchAll(TEX_TOKEN), ({ 0: token, 1: command, 2: comment, 3: number, index }) => {
    const name = command ? 'TexCommand' : comment ? 'TexComment' : number ? 'TexNumber' : 'TexBracket'
    return context.elt(name, start + index, start + index + token.length)
  })
}

/** Between two lines of "$$" a line may begin with what would be a list elsewhere. As in TeX, a blank line ends it. */
const mathBlock: BlockParser = {
  name: 'MathBlock',
  before: 'FencedCode',
  endLeaf: (_, line) => line.text.slice(line.pos).trimEnd() === '$$',
  parse(context, line) {
    const rest = () => line.text.slice(line.pos).trimEnd()
    if (rest() !== '$$') return false
    const start = context.lineStart + line.pos
    const children = [context.elt('MathMark', start, start + 2)]
    let end = start + 2
    // Ends at a closing `$$`, a blank line or the end of the document; what was read until then is
    // a block even without a closer.
    while (context.nextLine() && rest()) {
      const from = context.lineStart + line.pos
      end = from + rest().length
      // Marks of an enclosing block, such as the `>` of a quote, stand before the text, so they go
      // in first to keep the children in order.
      children.push(...line.markers)
      if (rest() === '$$') {
        children.push(context.elt('MathMark', from, end))
        // Steps past the closer, which would otherwise open another block.
        context.nextLine()
        break
      }
      children.push(...texTokens(context, rest(), from))
    }
    context.addElement(context.elt('MathBlock', start, end, children))
    return true
  },
}

/** Without this, its last key would look like a heading. */
const frontMatter: BlockParser = {
  name: 'FrontMatter',
  before: 'HorizontalRule',
  parse(context, line) {
    if (context.lineStart > 0 || !/^---[ \t]*$/.test(line.text)) return false
    // `a: 1` or a bare `title:` counts as a key, `a:1` does not; without a key the `---` is left
    // to the parsers behind.
    if (!/^["']?[\p{L}\w$@][\p{L}\w$@ ./-]*["']?:(?:\s|$)/u.test(context.peekLine())) return false
    let isOpen = true
    // `nextLine` is called before `isOpen` is tested, so the loop also steps past the closing line
    // and `prevLineEnd` is the end of that line.
    while (context.nextLine() && isOpen) isOpen = !/^(?:---|\.{3})\s*$/.test(line.text)
    context.addElement(context.elt('FrontMatter', 0, context.prevLineEnd()))
    return true
  },
}
