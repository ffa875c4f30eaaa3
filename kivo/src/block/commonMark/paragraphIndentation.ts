import { MarkdownToState } from '../../state/markdownToState'
import { CODE_INDENT, indentationWidth, removeIndent } from '../../utils/indentation'
import { Block } from '../base/block'
import { createBlock } from '../base/blockTypes'
import type { Content } from '../base/content'
import { type Place, selectBetween } from '../base/selectBetween'

/** Maps offsets of the old text to the new one. */
type Moves = Map<Content, (offset: number) => Place>

/** The texts of paragraphs, and the blocks that they have become. */
interface Conversion {
  readonly texts: ReadonlyMap<Content, string>
  readonly blocks: readonly Block[]
}

interface Selected {
  readonly anchor: Place
  readonly focus: Place
}

/** What has just become code, by the text in which its selection begins. */
const converted = new WeakMap<
  Content,
  {
    readonly conversions: readonly Conversion[]
    readonly before: Selected
    readonly after: Selected
    readonly shown: string
  }
>()

/**
 * Paragraphs that begin with indented lines read as code: they become code blocks, neighbours one together. `contents` are
 * the texts of neighbouring paragraphs, in which the selection lies.
 */
export function convertIndentedParagraphs(contents: readonly Content[], before: Selected): void {
  const moves: Moves = new Map()
  const conversions = runsOfCode(contents).map((run) => convertToCode(run, moves))
  if (moves.size === 0) return
  const moved = ({ block, offset }: Place): Place => moves.get(block)?.(offset) ?? { block, offset }
  const after = { anchor: moved(before.anchor), focus: moved(before.focus) }
  selectBetween(after.anchor, after.focus)
  converted.set(after.anchor.block, { conversions, before, after, shown: statesOf(conversions) })
}

const statesOf = (conversions: readonly Conversion[]): string =>
  JSON.stringify(conversions.map(({ blocks }) => blocks.map((block) => block.getState())))

const isSamePlace = (a: Place, b: Place): boolean => a.block === b.block && a.offset === b.offset

/** Makes the indented paragraphs again of code that has just come from them, and selects what was selected; true when it did. */
export function restoreIndentedParagraphs({ anchor, focus }: Selected): boolean {
  const made = converted.get(anchor.block)
  const isUntouched =
    made &&
    isSamePlace(anchor, made.after.anchor) &&
    isSamePlace(focus, made.after.focus) &&
    statesOf(made.conversions) === made.shown
  if (!isUntouched) return false
  const contents = new Map<Content, Content | null>()
  for (const { texts, blocks } of made.conversions) {
    const [first] = blocks
    for (const [content, text] of texts) {
      const paragraph = createBlock(content.kivo, { name: 'paragraph', text })
      if (first) first.parent?.insertBefore(paragraph, first)
      contents.set(content, paragraph.content)
    }
    for (const block of blocks) block.remove()
  }
  const again = ({ block, offset }: Place): Place => ({ block: contents.get(block) ?? block, offset })
  selectBetween(again(made.before.anchor), again(made.before.focus))
  return true
}

/** Neighbouring paragraphs that read as one piece of code; what follows other lines is a piece of its own. */
function runsOfCode(contents: readonly Content[]): Content[][] {
  const runs: Content[][] = []
  let run: Content[] | null = null
  for (const content of contents) {
    const code = codeIn(content.text)
    if (code === null) {
      run = null
      continue
    }
    if (!run) {
      run = []
      runs.push(run)
    }
    run.push(content)
    if (code !== content.text) run = null
  }
  return runs
}

/** The indented lines at the start of a text; null when there are none. */
function codeIn(text: string): string | null {
  const lines = text.split('\n')
  const end = lines.findIndex((line) => !isCode(line))
  if (end === 0) return null
  return end < 0 ? text : lines.slice(0, end).join('\n')
}

function isCode(line: string): boolean {
  const indentation = /^[ \t]*/.exec(line)?.[0] ?? ''
  return indentation !== line && indentationWidth(indentation) >= CODE_INDENT
}

const unindented = (text: string): string =>
  text
    .split('\n')
    .map((line) => removeIndent(line, CODE_INDENT))
    .join('\n')

/** Makes one code block of paragraphs. Below the code of the last one, other lines may follow: they are read anew. */
function convertToCode(contents: readonly Content[], moves: Moves): Conversion {
  const paragraphs = contents.map(({ parent }) => parent).filter((parent) => parent instanceof Block)
  const texts = new Map(contents.map((content) => [content, content.text]))
  const [first] = paragraphs
  if (!first) return { texts, blocks: [] }
  const { kivo, parent } = first
  const codes = contents.map(({ text }) => codeIn(text) ?? '')
  const rest = (contents.at(-1)?.text ?? '').slice((codes.at(-1) ?? '').length + 1)

  const code = createBlock(kivo, {
    name: 'code-block',
    meta: { type: 'indented', lang: '' },
    text: codes.map(unindented).join('\n\n'),
  })
  const below = rest ? new MarkdownToState({ ...kivo.options, frontMatter: false }).generate(rest) : []
  const blocks = [code, ...below.map((state) => createBlock(kivo, state))]
  for (const block of blocks) parent?.insertBefore(block, first)
  for (const paragraph of paragraphs) paragraph.remove()

  let start = 0
  for (const [index, content] of contents.entries()) {
    const { text } = content
    const source = codes[index] ?? ''
    const codeStart = start
    moves.set(content, (offset) => {
      const isInCode = offset <= source.length
      const block = isInCode ? code.content : blocks[1]?.firstContentInDescendant()
      if (!block) return { block: content, offset }
      return isInCode
        ? { block, offset: codeStart + unindented(text.slice(0, offset)).length }
        : { block, offset: offset - source.length - 1 }
    })
    start += unindented(source).length + 2
  }
  return { texts, blocks }
}
