import { isAnyListState } from '../state/blockState'
import { trimBlankEnd, trimBlankStart, trimBlanks } from '../utils/markdown/blanks'
import { definitionsIn } from '../utils/markdown/referenceDefinition'
import { withoutLineEnd } from './listItems'
import { paragraph, type Records, withText } from './recordTree'

/** What stays of a text on both sides of a paste. */
interface Surroundings {
  readonly head: string
  readonly tail: string
}

/**
 * The blocks of pasted Markdown, with the blanks and line feeds at its edges. They mean nothing in a document of its own,
 * but beside other text they keep words, lines and paragraphs apart.
 */
export function withEdges(
  source: string,
  { head, tail }: Surroundings,
  read: (markdown: string) => Records,
): Records {
  const isInLine = head !== '' || tail !== ''
  // A link definition gets a line of its own, where its indentation would make text of it.
  const markdown = isInLine && definitionsIn(source).length > 0 ? trimBlankStart(source) : source
  const start = markdown.length - trimBlankStart(markdown).length
  const body = trimBlanks(markdown)
  const [before, after] = [markdown.slice(0, start), markdown.slice(start + body.length)]
  // Within a line, an indentation makes no code.
  if (isInLine && before && !markdown.includes('\n')) return [paragraph(markdown)]

  const bare = isInLine && /[ \t]$/.test(before) ? read(body + after) : []
  const blocks = bare[0]?.name === 'paragraph' ? [...bare] : [...read(markdown)]
  const first = blocks[0]
  // Beside other words, what begins with a number or a sign is no item or quote, unless it would be one if it were typed.
  const hasSign = first !== undefined && (isAnyListState(first) || first.name === 'block-quote')
  if (isInLine && hasSign && !markdown.includes('\n')) return [paragraph(markdown)]
  const beginsLine = head === '' || lineFeeds(before) > 0
  if (head && lineFeeds(before) > (first?.name === 'paragraph' ? 1 : 0)) blocks.unshift(paragraph())
  else if (head && first?.name === 'paragraph')
    blocks[0] = withText(first, before + trimBlankStart(first.text))

  const last = blocks.at(-1)
  if (last?.name !== 'paragraph') {
    // Where nothing stands behind the caret, the end of the last line is there already.
    if (!tail) return withoutLineEnd(blocks)
    return beginsLine && lineFeeds(after) > 0 ? [...withoutLineEnd(blocks), paragraph()] : blocks
  }
  // A paragraph that came with the break above it has that below, where it is put in front of another one.
  if (tail && Math.max(lineFeeds(after), head ? 0 : lineFeeds(before)) > 1) return [...blocks, paragraph()]
  // Copied blocks always end with a line feed, which is dropped; after a single paragraph, or before a blank, it was selected.
  const isSelected = blocks.length === 1 || /\n +$/.test(after)
  const end =
    tail && isSelected ? after.replace(/\n +$/, '\n') : after.replace(/(?=\n)(?<=(?:^|\S)[^\S\n]*)\n\s*$/, '')
  const text = trimBlankEnd(last.text) + end
  return text === last.text ? blocks : blocks.with(-1, withText(last, text))
}

/** Whether the end of the last line was selected, too: after several lines, one line feed tells nothing of it. */
export function endsWithLine(source: string): boolean {
  const body = trimBlankEnd(source)
  return lineFeeds(source.slice(body.length)) > (trimBlankStart(body).includes('\n') ? 1 : 0)
}

const lineFeeds = (blanks: string): number => blanks.split('\n').length - 1
