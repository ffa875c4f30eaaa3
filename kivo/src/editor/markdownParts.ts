import type { KivoOptions } from '../config/options'
import type { BlockState, CodeBlockMeta } from '../state/blockState'
import { MarkdownToState } from '../state/markdownToState'
import { joinSources } from '../state/sourceOfRecords'
import { holdsConflict } from '../utils/markdown/conflictMarks'

type FencedCodeMeta = Extract<CodeBlockMeta, { readonly type: 'fenced' }>

/** Characters in a part: what is read and built without anybody noticing a pause. */
const PART = 30_000

/** A blank line before a heading or plain text; a letter with a point or a parenthesis may be a list's marker. */
const BOUNDARY = /\n[ \t]*\n(?=#{1,6}[ \t]|\p{L}+(?![\p{L}.)]))/gu

/** A quote between two such lines is one only if the second is there. */
const FENCED_QUOTE = /^>>>[ \t]*$/m

/** So is a formula; without its end, the line that opens it is text. */
const FORMULA_LINE = /^ {0,3}\$\$?[ \t]*$/m

/** Anywhere in a document, the definition of a label such as "!note" makes links of the markers of alerts. */
const MARKER_DEFINITION = /!\p{L}+[\s>]*\]:/u

const mayOpenFormula = (block: BlockState): boolean =>
  block.name === 'paragraph' && FORMULA_LINE.test(block.text)

/** Whether the last block of a part has ended, and cannot go on behind the boundary. */
function isEnded(block: BlockState | undefined, part: string): boolean {
  switch (block?.name) {
    case 'paragraph':
    case 'atx-heading':
    case 'setext-heading':
    case 'thematic-break':
    case 'table':
    case 'bullet-list':
    case 'order-list':
    case 'task-list':
      return true
    case 'code-block':
      return block.meta.type !== 'fenced' || endsWithFence(part, block.meta, block.text)
    default:
      return false
  }
}

function endsWithFence(part: string, { fenceChar, fenceLength = 3 }: FencedCodeMeta, code: string): boolean {
  const lastLine = part.trimEnd().split('\n').at(-1)?.trim() ?? ''
  // Without code between them, the last fence may as well be the opening one.
  return code !== '' && lastLine === fenceChar.repeat(Math.max(fenceLength, lastLine.length))
}

/**
 * Reads a long Markdown text in parts, which together are the records of the whole. A part ends at a boundary that no
 * open block can swallow.
 */
export class MarkdownParts {
  /** Null for a text that has to be read at once: a short one, or one where a part would read otherwise on its own. */
  static of(markdown: string, options: KivoOptions): MarkdownParts | null {
    if (markdown.length < 2 * PART) return null
    if (options.githubAlerts && MARKER_DEFINITION.test(markdown)) return null
    return FENCED_QUOTE.test(markdown) || holdsConflict(markdown)
      ? null
      : new MarkdownParts(markdown, options)
  }

  /** Where the next part begins. */
  position = 0
  /** The HTML elements that are open there: a quote inside one is no alert. */
  private htmlParents: readonly string[] = []
  private last: BlockState | undefined

  private constructor(
    private readonly markdown: string,
    private readonly options: KivoOptions,
  ) {}

  /** The part of the text that is still to be read, from 1 to 0. */
  get remainder(): number {
    return 1 - this.position / this.markdown.length
  }

  /** The records of the next part. */
  read(): BlockState[] {
    const { markdown, position } = this
    const frontMatter = this.options.frontMatter && position === 0
    const reader = new MarkdownToState({ ...this.options, frontMatter })
    let size = PART
    for (;;) {
      const end = this.boundaryAfter(position + size)
      const part = markdown.slice(position, end)
      const htmlParents = [...this.htmlParents]
      const records = reader.generate(part, htmlParents)
      if (end === markdown.length || (isEnded(records.at(-1), part) && !records.some(mayOpenFormula))) {
        this.position = end
        this.htmlParents = htmlParents
        joinSources(this.last, records[0])
        this.last = records.at(-1)
        return records
      }
      size = 2 * (end - position)
    }
  }

  private boundaryAfter(start: number): number {
    BOUNDARY.lastIndex = start
    return BOUNDARY.test(this.markdown) ? BOUNDARY.lastIndex : this.markdown.length
  }
}

/** The records of a text, part by part if it is long, with where each part begins and ends. */
export function* partsOf(markdown: string, options: KivoOptions) {
  const parts = MarkdownParts.of(markdown, options)
  if (!parts)
    yield { records: new MarkdownToState(options).generate(markdown), start: 0, end: markdown.length }
  while (parts && parts.remainder > 0)
    yield { start: parts.position, records: parts.read(), end: parts.position }
}
