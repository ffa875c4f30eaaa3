import { FRONT_MATTER_DELIMITERS } from '../config/blockKinds'
import { withoutBreakMark } from '../inline/oneLine'
import { blankEnd, trimBlankStart } from '../utils/markdown/blanks'
import { definitionsIn, isReferenceDefinition } from '../utils/markdown/referenceDefinition'
import type {
  CodeBlockState,
  DiagramState,
  FrontMatterState,
  MathBlockState,
  ParagraphState,
  SetextHeadingState,
} from './blockState'
import { asText, type FancyPlace } from './textLines'

/** The text without the blank lines below it. */
function withoutBlankLines(text: string): string {
  const end = text.indexOf('\n', blankEnd(text))
  return end < 0 ? text : text.slice(0, end)
}

/** The text without the blank lines below it, and without the mark that broke its last line above them. */
function withoutEmptyLines(text: string): string {
  const lines = withoutBlankLines(text)
  return (lines.length < text.length && withoutBreakMark(lines)) || lines
}

/**
 * What is saved of a paragraph's text: blanks before it would make code of it, or move the list item that it begins. A
 * definition keeps its own.
 */
export const savedText = (text: string): string =>
  withoutEmptyLines(isReferenceDefinition(text) ? text : trimBlankStart(text))

export const paragraphToMarkdown = ({ text }: ParagraphState, place?: FancyPlace): string =>
  asText(savedText(text), place)

/**
 * Leaves out what would undo the heading: a blank line would part it from its underline, and indentation could make code of
 * it. A link definition at its start gets a backslash. Without any text, the heading is written with "#" marks.
 */
export function setextHeadingToMarkdown(
  { text, meta, syntax }: SetextHeadingState,
  place?: FancyPlace,
): string {
  const lines = withoutEmptyLines(text)
    .split('\n')
    .filter((line) => /[^ \t]/.test(line))
  if (lines.length === 0) return `${'#'.repeat(meta.level)} `
  const title = lines.join('\n').replace(/^(?: {4}| {0,3}\t)[ \t]*/, '')
  const marked = definitionsIn(title).length > 0 ? title.replace('[', '\\[') : title
  return `${asText(marked, place)}\n${syntax.underline}`
}

const SHORTEST_FENCE = 3

/** Lines that would close a fence of their length. How far a tab indents them depends on where the code stands. */
const CLOSING_LINES = {
  '`': /^(?: {0,3}| *\t[ \t]*)`{3,}[ \t]*$/gm,
  '~': /^(?: {0,3}| *\t[ \t]*)~{3,}[ \t]*$/gm,
} as const

/** A fence that no line of `text` closes. */
function fenceAround(text: string, character: '`' | '~' = '`', length = SHORTEST_FENCE): string {
  const lines = text.match(CLOSING_LINES[character]) ?? []
  return character.repeat(lines.reduce((longest, line) => Math.max(longest, line.trim().length + 1), length))
}

const fenced = (fence: string, info: string, text: string) => `${fence}${info}\n${text}\n${fence}`

export const codeToMarkdown = (state: CodeBlockState): string => writtenCode(state).join('')

/**
 * Indents each line of code. The pattern has no `^`, which would also match behind characters that end no line in Markdown.
 */
const indented = (text: string): string => text.replace(/(?<![^\n])(?=[^\n])/g, '    ')

/** A code as written, and what stands above and below it. */
export function writtenCode(state: CodeBlockState): readonly [above: string, text: string, below: string] {
  const { meta, text } = state
  if (meta.type !== 'fenced') {
    const lines = withoutBlankLines(text.replace(/^(?:[ \t]*\n)+/, ''))
    return ['', meta.type === 'indented' ? indented(lines) : lines, '']
  }
  const { lang, fenceChar, fenceLength } = meta
  const character = fenceChar === '~' || lang.includes('`') ? '~' : '`'
  const line = fenceAround(text, character, fenceLength)
  // An info string that begins like the fence would lengthen it.
  return [`${line}${lang.startsWith(character) ? ' ' : ''}${lang}\n`, text, `\n${line}`]
}

export const diagramToMarkdown = ({ meta, text }: DiagramState): string =>
  fenced(fenceAround(text), meta.meta ? `${meta.type} ${meta.meta}` : meta.type, text)

export function mathToMarkdown({ meta, text }: MathBlockState): string {
  // Indentation means nothing to TeX, and keeps the line from ending the formula.
  const formula = text.trim().replace(/^ {0,3}(?=\$\$)/gm, '    ')
  return meta.mathStyle === 'gfm' ? fenced(fenceAround(formula), 'math', formula) : fenced('$$', '', formula)
}

export function frontMatterToMarkdown({ meta, text }: FrontMatterState): string {
  const [opening, closing] = FRONT_MATTER_DELIMITERS[meta.style]
  return `${opening}\n${text.replace(/^\s*\n/, '')}\n${closing}`
}
