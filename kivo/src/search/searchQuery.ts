import type { DEFAULT_SEARCH_OPTIONS } from '../config/constants'
import { alignToGraphemeClusters } from './graphemeClusters'

export type SearchOptions = typeof DEFAULT_SEARCH_OPTIONS

export type QueryOptions = Partial<Pick<SearchOptions, 'isCaseSensitive' | 'isWholeWord' | 'isRegexp'>>

/** What was found in a text. */
export interface TextMatch {
  readonly match: string
  /** The groups of the expression; undefined for one that took no part. */
  readonly subMatches: readonly (string | undefined)[]
  readonly index: number
}

/** Whether a text has the start and the end of its paragraph. */
export interface TextEdges {
  readonly hasStart?: boolean
  readonly hasEnd?: boolean
}

/** What is looked for, compiled once for all the texts of a document. */
export class SearchQuery {
  private readonly expressions = new Map<string, RegExp | null>()

  constructor(
    readonly value: string,
    readonly options: QueryOptions = {},
  ) {}

  isSame({ value, options }: SearchQuery): boolean {
    const names = ['isCaseSensitive', 'isWholeWord', 'isRegexp'] as const
    return this.value === value && names.every((name) => !this.options[name] === !options[name])
  }

  /**
   * The matches in a text, in order. A text that is a part of its paragraph may lack the start or the end, where "^" and
   * "$" of an expression hold.
   */
  matchString(text: string, { hasStart = true, hasEnd = true }: TextEdges = {}): readonly TextMatch[] {
    const { value, options } = this
    if (!value || !text) return []
    const { isRegexp = false } = options
    const expression = this.compile(isRegexp ? paragraphAnchors(value, hasStart, hasEnd) : value)
    if (!expression) return []
    const matches = Array.from(text.matchAll(expression), (result) => ({
      match: result[0],
      subMatches: result.slice(1),
      index: result.index,
    }))
    return alignToGraphemeClusters(text, matches, isRegexp)
  }

  private compile(pattern: string): RegExp | null {
    let expression = this.expressions.get(pattern)
    if (expression === undefined) {
      expression = createSearchRegExp(pattern, this.options)
      this.expressions.set(pattern, expression)
    }
    return expression
  }
}

/** Of these, a change has to take care: what is escaped, a choice of characters, and anchors. */
const PARTS_OF_EXPRESSION = /\\[\s\S]|\[(?:\\[\s\S]|[^\]\\])*\]?|[\^$]/g
const SYNTAX_CHARACTER = /[\\^$.*+?()[\]{}|/]/
const WORD_CHARACTER = '[_\\p{L}\\p{M}\\p{N}]'

/** The expression for a query; null when it has a mistake, as it often does while it is being typed. */
function createSearchRegExp(query: string, options: QueryOptions): RegExp | null {
  const flags = options.isCaseSensitive ? 'g' : 'gi'
  const wholeWord = (character: string): string => {
    const pattern = options.isRegexp ? withAllLetters(query, character) : patternOf(query, options)
    return options.isWholeWord ? `${wordEdge(character)}(?:${pattern})${wordEdge(character)}` : pattern
  }
  // The Unicode syntax refuses escapes that are not needed, such as that of a hyphen.
  return (
    compileOrNull(wholeWord(WORD_CHARACTER), `${flags}u`) ??
    (options.isRegexp ? compileOrNull(wholeWord(plainWordCharacter()), flags) : null)
  )
}

/**
 * Some programs write an accent as a character of its own, a blank that does not end a line, or a curved apostrophe. Turkish has a
 * capital for the "i" with a dot, and one for that without. Nobody sees the backslash that keeps a sign from being a mark.
 */
function patternOf(text: string, { isCaseSensitive }: QueryOptions): string {
  const forms = new Set([text, text.normalize('NFC'), text.normalize('NFD')])
  // Without a word around it, the very sign is meant.
  const apostrophe = /\p{L}/u.test(text) ? "['’]" : "'"
  const pattern = Array.from(forms, (form) =>
    form
      .replace(/[!-/:-@[-`{-~]/g, (sign, place: number) => {
        const literal = SYNTAX_CHARACTER.test(sign) ? `\\${sign}` : sign
        return place > 0 && sign !== '\\' ? `\\\\?${literal}` : literal
      })
      .replaceAll("'", apostrophe)
      .replaceAll(' ', '[ \u00a0\u202f]'),
  ).join('|')
  return isCaseSensitive ? pattern : pattern.replace(/[iıIİ]/g, '[iıIİ]')
}

/** Holds wherever it would not cut a word in two. */
const wordEdge = (character: string): string => `(?!(?<=${character})${character})`

/** What an expression calls a word has the letters of every language, not only those from a to z. */
function withAllLetters(query: string, character: string): string {
  const edge = `(?<!${character})(?=${character})|(?<=${character})(?!${character})`
  const parts = new Map([
    ['\\w', character],
    ['\\W', character.replace('[', '[^')],
    ['\\b', `(?:${edge})`],
    ['\\B', `(?!${edge})`],
  ])
  return query.replace(PARTS_OF_EXPRESSION, (part) =>
    part.startsWith('[')
      ? part.replace(/\\[\s\S]/g, (escaped) => (escaped === '\\w' ? character.slice(1, -1) : escaped))
      : (parts.get(part) ?? part),
  )
}

function compileOrNull(pattern: string, flags: string): RegExp | null {
  try {
    return new RegExp(pattern, flags)
  } catch {
    return null
  }
}

let plainClass = ''

/** The characters of words one by one, for the syntax that has no names for them. */
function plainWordCharacter(): string {
  if (plainClass) return plainClass
  const wordCharacter = new RegExp(WORD_CHARACTER, 'u')
  let ranges = ''
  let isInside = false
  for (let code = 0; code <= 0xffff; code++) {
    const isWord = wordCharacter.test(String.fromCharCode(code))
    if (isWord && !isInside) ranges += escapeCode(code)
    else if (!isWord && isInside) ranges += `-${escapeCode(code - 1)}`
    isInside = isWord
  }
  plainClass = `[${ranges}]`
  return plainClass
}

const escapeCode = (code: number): string => `\\u${code.toString(16).padStart(4, '0')}`

/** The anchors of an expression that has to stay away from an edge which is none of the paragraph's. */
function paragraphAnchors(query: string, hasStart: boolean, hasEnd: boolean): string {
  if (hasStart && hasEnd) return query
  return query.replace(PARTS_OF_EXPRESSION, (part) =>
    (part === '^' && !hasStart) || (part === '$' && !hasEnd) ? '(?!)' : part,
  )
}
