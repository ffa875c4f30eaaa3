import type { FileMatches, SearchMatch, TextPosition } from '#common/filesystem/search'
import { log } from '../../utils/logger'

/**
 * Every match carries its line. An embedded image is one line of megabytes with thousands of matches: as many of them are
 * reported as fit in here.
 */
const TEXT_LIMIT = 1_000_000

/** Cuts a stream of bytes at a separator. A piece, and a character in it, may come in several chunks. */
export class Splitter {
  readonly #separator: number
  readonly #onPiece: (piece: Buffer) => void
  #unfinished: Buffer[] = []

  constructor(separator: string, onPiece: (piece: Buffer) => void) {
    this.#separator = separator.charCodeAt(0)
    this.#onPiece = onPiece
  }

  push(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(this.#separator); end >= 0; end = chunk.indexOf(this.#separator, start)) {
      this.#unfinished.push(chunk.subarray(start, end))
      start = end + 1
      this.end()
    }
    if (start < chunk.length) this.#unfinished.push(chunk.subarray(start))
  }

  /** Hands over what no separator has closed. */
  end(): void {
    const piece = Buffer.concat(this.#unfinished)
    this.#unfinished = []
    if (piece.length > 0) this.#onPiece(piece)
  }
}

/** Text, or Base64 where the bytes are not valid UTF-8. */
type Field = { readonly text: string } | { readonly bytes: string }

type Message =
  | { readonly type: 'begin'; readonly data: { readonly path: Field } }
  | { readonly type: 'match'; readonly data: MatchData }
  | { readonly type: 'end' }
  | { readonly type: 'context' | 'summary' }

interface MatchData {
  readonly lines: Field
  /** Of the first line, counting from 1. */
  readonly line_number: number
  /** `start` and `end` count bytes in `lines`. */
  readonly submatches: readonly { readonly match: Field; readonly start: number; readonly end: number }[]
}

/** Reads the messages of a text search, and hands over each file when it is complete. */
export function createMatchReader(onFile: (file: FileMatches) => void): (line: Buffer) => void {
  let file: { readonly filePath: string; readonly matches: SearchMatch[] } | null = null
  return (line) => {
    const message = parse(line)
    if (message?.type === 'begin') file = { filePath: textOf(message.data.path), matches: [] }
    if (message?.type === 'match') file?.matches.push(...readMatches(message.data))
    if (message?.type === 'end' && file) {
      onFile(file)
      file = null
    }
  }
}

function parse(line: Buffer): Message | null {
  try {
    return JSON.parse(line.toString())
  } catch (error) {
    log.warn('Failed to parse ripgrep output line:', line.toString(), error)
    return null
  }
}

function readMatches({ lines, line_number: lineNumber, submatches }: MatchData): SearchMatch[] {
  const text = textOf(lines)
  const rows = text.split('\n')
  const toCharacters = characterCounter(lines, text)
  const reported = Math.max(1, Math.floor(TEXT_LIMIT / text.length))
  return submatches.slice(0, reported).map(({ match, start, end }) => {
    const from = positionIn(rows, toCharacters(start))
    const to = positionIn(rows, toCharacters(end))
    const lineText = rows.slice(from[0], to[0] + 1).join('\n')
    return {
      matchText: textOf(match),
      lineText: lineText.endsWith('\n') ? lineText.slice(0, -1) : lineText,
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
