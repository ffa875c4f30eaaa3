import { BLOCKS, isKept, isSeen, textsIn, whiteSpaceOf } from './pastedWhiteSpace'

const SHOWN_AS_BLOCK = [
  '[style*="display: block"]',
  '[style*="display: flex"]',
  '[style*="display: grid"] > *',
]
  .map((shown) => `${shown}:not(${BLOCKS}, img, svg, br, input)`)
  .join()

/** Names as blocks what only a style makes one, such as the lines of a card. */
export function restoreBlocks(body: Element): void {
  for (const element of body.querySelectorAll(SHOWN_AS_BLOCK)) {
    const block = body.ownerDocument.createElement('div')
    element.replaceWith(block)
    block.append(element)
  }
}

/** Puts blanks around what a style shows beside other texts. */
export function restoreGaps(body: Element): void {
  for (const part of body.querySelectorAll('[style*="flex;"] > :not(pre *, br), [style*="float: right"]')) {
    part.before(' ')
    part.after(' ')
  }
}

/**
 * Line feeds in HTML are mostly source formatting. Those end lines that a style keeps; where no style tells, those that the plain
 * text has too.
 */
export function restoreLineBreaks(body: Element, text: string): void {
  const seen = withSeenLineFeeds(body, text)
  for (const node of textsIn(body)) {
    const whiteSpace = whiteSpaceOf(node)
    const isTold = whiteSpace !== '' || text !== ''
    if (!isTold || !node.data.includes('\n') || !isSeen(node) || node.parentElement?.closest('pre, code'))
      continue
    if (isKept(whiteSpace)) breakLines(node, node.data, whiteSpace !== 'pre-line')
    else breakLines(node, whiteSpace ? node.data.replaceAll('\n', ' ') : (seen.get(node) ?? ''), true)
  }
}

/**
 * The texts of a page with only those line feeds that stand between the same words in the plain text. The next line is set in
 * only if it is there, too.
 */
function withSeenLineFeeds(body: Element, text: string): ReadonlyMap<Text, string> {
  const seen = new Set<string>()
  for (const { 0: gap, index } of text.matchAll(GAP)) {
    const [before, after] = wordsAround(text, gap, index)
    seen.add(before + gap + after).add(`${before}\n${after}`)
  }
  const starts = new Map<Text, number>()
  let source = ''
  let block: Element | null | undefined = null
  for (const node of textsIn(body)) {
    const owner = node.parentElement?.closest(BLOCKS)
    if (owner !== block) source += ' '
    else if (node.previousSibling?.nodeName === 'BR') source += LINE_BREAK
    block = owner
    starts.set(node, source.length)
    source += node.nextSibling?.nodeName === 'BR' ? node.data + LINE_BREAK : node.data
  }
  const shown = source.replace(GAP, (gap, index: number) => {
    const [before, after] = wordsAround(source, gap, index)
    if (seen.has(before + gap + after)) return gap
    return (seen.has(`${before}\n${after}`) ? '\n' : '').padStart(gap.length)
  })
  return new Map(Array.from(starts, ([node, start]) => [node, shown.slice(start, start + node.length)]))
}

/** White space that ends a line. */
const GAP = /(?<!\s)(?=\s*\n)\s+/g

/** Stands for an element that ends a line, so that a line feed beside it does not end it once more. */
const LINE_BREAK = '\0'

/** So many letters tell one line from others. */
const WORD = 30

function wordsAround(text: string, gap: string, index: number): [before: string, after: string] {
  const end = index + gap.length
  const [before = ''] = /\S*$/.exec(text.slice(Math.max(0, index - WORD), index)) ?? []
  const [after = ''] = /^\S*/.exec(text.slice(end, end + WORD)) ?? []
  return [before, after]
}

/** Gives a text line breaks for its line feeds. They tell how far the next line is set in. */
function breakLines(text: Text, shown: string, isSetIn: boolean): void {
  const [first = '', ...lines] = shown.split('\n')
  if (first) text.before(first)
  for (const [index, line] of lines.entries()) {
    const lineBreak = text.ownerDocument.createElement('br')
    const words = line.trimStart()
    const isEmpty = !words && index < lines.length - 1
    lineBreak.dataset.indentation = isSetIn && !isEmpty ? line.slice(0, line.length - words.length) : ''
    text.before(lineBreak)
    if (words) text.before(words)
  }
  text.remove()
}
