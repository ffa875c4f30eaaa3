import type { Engine } from '../../engine'
import type { BlockState } from '../../state/blockState'
import { MarkdownToState } from '../../state/markdownToState'
import { CODE_INDENT, indentationWidth, removeIndent } from '../../utils/indentation'
import { createBlock } from '../base/blockTypes'
import type { TreeNode } from '../base/treeNode'
import { CodeBlock } from '../commonMark/codeBlock/codeBlock'
import type { Format } from '../content/formattedText'
import { rememberDivided } from '../writing/takenBack'

const indentationOf = (line: string): string => /^[ \t]*/.exec(line)?.[0] ?? ''

const isSetIn = (line: string): boolean => indentationWidth(indentationOf(line)) >= CODE_INDENT

/** The first line of a box, a tab, a note, an explanation or what a template fills in. */
const TITLE = /^[ \t]*(?:!!!|\?{3}|===|\[\^|:[ \t:]|\{[{%])/m

/**
 * Enter has put `below` under a text that ends in `head`. Where its lines are set in as far as code, other programs take them for
 * the body of a box, a tab or a note: there it stays only if it is set in, too, and so is read as code. True when it has become
 * that.
 */
export function keepSetIn(below: Format, head: string): boolean {
  const { text, kivo, block } = below
  if (!TITLE.test(head)) return false
  const above = head.includes('\n') ? indentationOf(head.slice(head.lastIndexOf('\n') + 1)) : ''
  const isInside = isSetIn(above)
  const [first = '', ...others] = text.split('\n')
  const end = others.findIndex((line) => !isSetIn(line))
  const lines = end < 0 ? others : others.slice(0, end)
  const isAtEnd = others.length === 0 && isIndentedCode(block.next)
  if (first.trim() ? !isInside : lines.length === 0 && !(isInside && isAtEnd)) return false

  // In an item, they may be set in further than code has to be.
  const margin = removeIndent(isInside ? above : indentationOf(lines[0] ?? ''), CODE_INDENT)
  const code = createBlock(kivo, {
    name: 'code-block',
    meta: { type: 'indented', lang: '' },
    text: [margin + first, ...lines.map((line) => removeIndent(line, CODE_INDENT))].join('\n'),
  })
  const rest = others.slice(lines.length).join('\n')
  const blocks = [code, ...(rest ? statesOf(rest, kivo).map((state) => createBlock(kivo, state)) : [])]
  for (const made of blocks) block.parent?.insertBefore(made, block)
  block.remove()
  code.content?.setCursor(margin.length, margin.length, true)
  if (code.content) rememberDivided(code.content, blocks, { name: 'paragraph', text }, 0, true)
  return true
}

/**
 * The blocks as which lines below the code are read. A text among them keeps the blanks before its first line, which the
 * reader leaves out.
 */
function statesOf(lines: string, { options }: Engine): BlockState[] {
  const [first, ...others] = new MarkdownToState({ ...options, frontMatter: false }).generate(lines)
  if (!first) return []
  return [
    first.name === 'paragraph' ? { ...first, text: indentationOf(lines) + first.text } : first,
    ...others,
  ]
}

const isIndentedCode = (node: TreeNode | null): boolean =>
  node instanceof CodeBlock && node.meta.type === 'indented'
