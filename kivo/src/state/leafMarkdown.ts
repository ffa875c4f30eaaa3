import type {
  CodeBlockState,
  DiagramState,
  FrontMatterState,
  MathBlockState,
  ParagraphState,
  SetextHeadingState,
} from './blockState'

/** Blanks before the text would make code of it, or move the list item that it begins. A definition keeps its own. */
export const paragraphToMarkdown = ({ text }: ParagraphState): string =>
  /^ {1,3}\[/.test(text) ? text : text.replace(/^[ \t\n]+/, '')

/** A blank line would part the heading from its underline. Without any text, only the other kind of heading can be written. */
export function setextHeadingToMarkdown({ text, meta, syntax }: SetextHeadingState): string {
  const lines = text.split('\n').filter((line) => /[^ \t]/.test(line))
  return lines.length > 0 ? [...lines, syntax.underline].join('\n') : '#'.repeat(meta.level)
}

const SHORTEST_FENCE = 3

/** Lines that would close a fence of their length. How far a tab indents them depends on where the code stands. */
const CLOSING_LINES = {
  '`': /^(?: {0,3}|[ \t]*\t[ \t]*)`{3,}[ \t]*$/gm,
  '~': /^(?: {0,3}|[ \t]*\t[ \t]*)~{3,}[ \t]*$/gm,
} as const

/** A fence that no line of `text` closes. */
function fenceAround(text: string, character: '`' | '~' = '`', length = SHORTEST_FENCE): string {
  const lines = text.match(CLOSING_LINES[character]) ?? []
  return character.repeat(lines.reduce((longest, line) => Math.max(longest, line.trim().length + 1), length))
}

const fenced = (fence: string, info: string, text: string) => `${fence}${info}\n${text}\n${fence}`

export function codeToMarkdown({ meta, text }: CodeBlockState): string {
  if (meta.type === 'indented') return text.replace(/^(?=[^\n])/gm, '    ')
  const { lang, fenceLength } = meta
  const character = meta.fenceChar === '~' || lang.includes('`') ? '~' : '`'
  // An info string that begins like the fence would lengthen it.
  return fenced(
    fenceAround(text, character, fenceLength),
    lang.startsWith(character) ? ` ${lang}` : lang,
    text,
  )
}

export const diagramToMarkdown = ({ meta, text }: DiagramState): string =>
  fenced(fenceAround(text), meta.meta ? `${meta.type} ${meta.meta}` : meta.type, text)

export function mathToMarkdown({ meta, text }: MathBlockState): string {
  // Indentation means nothing to TeX, and keeps the line from closing a block.
  const formula = text.replace(/^ {0,3}(?=\$\$[ \t]*$)/gm, '    ')
  return meta.mathStyle === 'gfm' ? fenced(fenceAround(formula), 'math', formula) : fenced('$$', '', formula)
}

const FRONT_MATTER_DELIMITERS = {
  '-': ['---', '---'],
  '+': ['+++', '+++'],
  ';': [';;;', ';;;'],
  '{': ['{', '}'],
} as const

export function frontMatterToMarkdown({ meta, text }: FrontMatterState): string {
  const [opening, closing] = FRONT_MATTER_DELIMITERS[meta.style]
  return `${opening}\n${text}\n${closing}`
}
