import type Prism from 'prismjs'
import { highlighterFor } from './highlighter'

/** A stretch of code in one colour. */
export interface CodeRun {
  readonly length: number
  /** The classes of the elements around it, one element a line, from the outside in. */
  readonly classes: string
}

/** A line of code with the line feed that ends it. It knows lengths only: the text is the document's. */
export interface CodeLine {
  readonly length: number
  readonly runs: readonly CodeRun[]
}

/** A line as it was read. */
interface ReadLine extends CodeLine {
  /** Whether something that began before, such as a comment, goes on behind the line. */
  readonly isOpen: boolean
}

type Tokens = (string | Prism.Token)[]

/** The lines of a text in no colour. */
export const plainLines = (code: string): CodeLine[] =>
  splitLines(code, [{ length: code.length, classes: '' }])

/** Cuts the runs of a text at its line feeds. */
export function splitLines(code: string, runs: readonly CodeRun[]): CodeLine[] {
  const lines = new LineWriter()
  let start = 0
  for (const { length, classes } of runs) {
    lines.add(code.slice(start, start + length), classes)
    start += length
  }
  return lines.end()
}

export const isSameLine = (a: CodeLine, b: CodeLine): boolean =>
  a.length === b.length &&
  a.runs.length === b.runs.length &&
  a.runs.every(({ length, classes }, index) => {
    const other = b.runs[index]
    return other?.length === length && other.classes === classes
  })

/** The lines of code in the colours of its language, whose grammar is loaded. */
export function readLines(code: string, language: string): ReadLine[] {
  const lines = new LineWriter()
  const write = (content: Prism.TokenStream, around: string): void => {
    if (typeof content === 'string') lines.add(content, around)
    else if (Array.isArray(content)) for (const token of content) write(token, around)
    else {
      write(content.content, classesWithin(around, content))
    }
  }
  for (const token of tokenize(code, language)) {
    if (typeof token !== 'string') lines.holdOpen(token.length)
    write(token, '')
  }
  return lines.end()
}

/** A long code has hundreds of thousands of runs, but few colours: equal ones share their string. */
const knownClasses = new Map<string, Map<string, string>>()

function classesWithin(around: string, { type, alias }: Prism.Token): string {
  const key = alias ? [type, alias].flat().join(' ') : type
  const within = knownClasses.get(around) ?? new Map<string, string>()
  knownClasses.set(around, within)
  const classes = within.get(key) ?? `${around && `${around}\n`}token ${key}`
  within.set(key, classes)
  return classes
}

/** Some grammars do a part of their work in hooks around the reading. */
function tokenize(code: string, language: string): Tokens {
  const highlighter = highlighterFor(language)
  if (!highlighter) return [code]
  const { prism, grammar } = highlighter
  const environment: { code: string; language: string; grammar: Prism.Grammar; tokens: Tokens } = {
    code,
    language,
    grammar,
    tokens: [],
  }
  prism.hooks.run('before-tokenize', environment)
  environment.tokens = prism.tokenize(environment.code, grammar)
  prism.hooks.run('after-tokenize', environment)
  return environment.tokens
}

/** Puts lines together from stretches of text that know nothing of them. */
class LineWriter {
  private readonly lines: ReadLine[] = []
  private runs: { length: number; classes: string }[] = []
  private lineLength = 0
  private position = 0
  private openUntil = 0

  /** What is written next belongs together for this many characters. */
  holdOpen(length: number): void {
    this.openUntil = this.position + length
  }

  add(text: string, classes: string): void {
    for (let start = 0; start < text.length; ) {
      const end = text.indexOf('\n', start) + 1 || text.length
      const length = end - start
      const last = this.runs.at(-1)
      if (last?.classes === classes) last.length += length
      else if (last) this.runs.push({ length, classes })
      // An array that grows takes room for many more runs than one, and long code is mostly lines of one run.
      else this.runs = [{ length, classes }]
      this.lineLength += length
      this.position += length
      if (text[end - 1] === '\n') this.endLine()
      start = end
    }
  }

  end(): ReadLine[] {
    if (this.runs.length > 0) this.endLine()
    return this.lines
  }

  private endLine(): void {
    this.lines.push({ length: this.lineLength, runs: this.runs, isOpen: this.position < this.openUntil })
    this.runs = []
    this.lineLength = 0
  }
}
