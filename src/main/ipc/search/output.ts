import {
  EXCERPT_REACH,
  type FileMatches,
  type SearchMatch,
  type TextPosition,
} from '#common/filesystem/search'
import { log } from '../../utils/logger'

/** In bytes. A message holds its line and all matches there, of which one letter can have millions. */
const LONGEST_PIECE = 32 * 1024 ** 2

/**
 * Cuts a stream of bytes at a separator. A piece, and a character in it, may come in several chunks. Of an overlong piece only
 * the start is kept.
 */
export class Splitter {
  readonly #separator: number
  readonly #onPiece: (piece: Buffer) => void
  #unfinished: Buffer[] = []
  #length = 0

  constructor(separator: string, onPiece: (piece: Buffer) => void) {
    this.#separator = separator.charCodeAt(0)
    this.#onPiece = onPiece
  }

  push(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(this.#separator); end >= 0; end = chunk.indexOf(this.#separator, start)) {
      this.#keep(chunk.subarray(start, end))
      start = end + 1
      this.end()
    }
    if (start < chunk.length) this.#keep(chunk.subarray(start))
  }

  #keep(part: Buffer): void {
    if (this.#length < LONGEST_PIECE) this.#unfinished.push(part)
    this.#length += part.length
  }

  /** Hands over what no separator has closed. */
  end(): void {
    const piece = Buffer.concat(this.#unfinished)
    this.#unfinished = []
    this.#length = 0
    if (piece.length > 0) this.#onPiece(piece)
  }
}

/** Text, or Base64 where the bytes are not valid UTF-8. */
type Field = { readonly text: string } | { readonly bytes: string }

type Message =
  | { readonly type: 'begin'; readonly data: { readonly path: Field } }
  | { readonly type: 'match'; readonly data: MatchData }
  | { readonly type: 'end'; readonly data: { readonly stats: { readonly matches: number } } }
  | { readonly type: 'context' | 'summary' }

interface MatchData {
  readonly lines: Field
  /** Of the first line, counting from 1. */
  readonly line_number: number
  /** `start` and `end` count bytes in `lines`. */
  readonly submatches: readonly { readonly match: Field; readonly start: number; readonly end: number }[]
}

const MATCH = '{"type":"match"'

/**
 * Reads the messages of a text search, and hands over each file when it is complete, with its first `mostMatches`
 * matches.
 */
export function createMatchReader(
  onFile: (file: FileMatches) => void,
  mostMatches = Number.POSITIVE_INFINITY,
): (line: Buffer) => void {
  let file: { readonly filePath: string; readonly matches: SearchMatch[] } | null = null
  return (line) => {
    const wanted = mostMatches - (file?.matches.length ?? 0)
    const isMatch = line.toString('latin1', 0, MATCH.length) === MATCH
    if (isMatch && wanted <= 0) return
    const text = isMatch ? withSubmatches(line, wanted) : line.toString()
    const message = text ? parse(text) : null
    if (message?.type === 'begin') file = { filePath: textOf(message.data.path), matches: [] }
    if (message?.type === 'match') file?.matches.push(...readMatches(message.data))
    if (message?.type === 'end' && file) {
      onFile({ ...file, matchCount: message.data.stats.matches })
      file = null
    }
  }
}

/** The message of a match up to the last of its first submatches: there can be thousands, and its end may be missing. */
function withSubmatches(message: Buffer, count: number): string {
  let end = 0
  for (let found = 0; found < count; found += 1) {
    // Quotes in a text are escaped, so this is never part of one.
    const next = message.indexOf('"end":', end)
    const close = next < 0 ? -1 : message.indexOf('}', next)
    if (close < 0) break
    end = close
  }
  return end === 0 ? '' : `${message.toString('utf8', 0, end)}}]}}`
}

function parse(line: string): Message | null {
  try {
    return JSON.parse(line)
  } catch (error) {
    log.warn('Failed to parse ripgrep output line:', line, error)
    return null
  }
}

function readMatches({ lines, line_number: lineNumber, submatches }: MatchData): SearchMatch[] {
  const text = textOf(lines)
  const rows = text.split('\n')
  const toCharacters = characterCounter(lines, text)
  return submatches.map(({ match, start, end }) => {
    const from = positionIn(rows, toCharacters(start))
    const to = positionIn(rows, toCharacters(end))
    const lineText = rows.slice(from[0], to[0] + 1).join('\n')
    const lineTextStart = Math.max(0, from[1] - EXCERPT_REACH)
    return {
      matchText: textOf(match).slice(0, EXCERPT_REACH),
      lineText: lineText.slice(lineTextStart, from[1] + EXCERPT_REACH).replace(/\n$/, ''),
      lineTextStart,
      range: [inFile(from, lineNumber), inFile(to, lineNumber)],
      leadingContextLines: [],
      trailingContextLines: [],
    }
  })
}

function inFile([row, column]: TextPosition, lineNumber: number): TextPosition {
  return [row + lineNumber - 1, column]
}

/** Turns offsets in bytes, asked for in rising order, into offsets in UTF-16 units. */
function characterCounter(lines: Field, text: string): (byte: number) => number {
  const bytes = bytesOf(lines)
  if (bytes.length === text.length) return (byte) => byte
  let lastByte = 0
  let characters = 0
  return (byte) => {
    characters += bytes.toString('utf8', lastByte, byte).length
    lastByte = byte
    return characters
  }
}

function positionIn(lines: readonly string[], offset: number): TextPosition {
  let start = 0
  for (const [row, { length }] of lines.entries()) {
    if (offset <= start + length) return [row, offset - start]
    start += length + 1
  }
  return [lines.length - 1, lines.at(-1)?.length ?? 0]
}

function textOf(field: Field): string {
  return 'text' in field ? field.text : bytesOf(field).toString()
}

function bytesOf(field: Field): Buffer {
  return 'text' in field ? Buffer.from(field.text) : Buffer.from(field.bytes, 'base64')
}
