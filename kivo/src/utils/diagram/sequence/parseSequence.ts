export interface Participant {
  /** How messages and notes call it. */
  readonly name: string
  readonly label: string
}

export interface Message {
  readonly kind: 'message'
  /** Positions among the participants. */
  readonly from: number
  readonly to: number
  readonly text: string
  readonly isDashed: boolean
  readonly head: 'none' | 'filled' | 'open'
}

export interface Note {
  readonly kind: 'note'
  readonly place: 'left' | 'right' | 'over'
  /** The first and the last participant that it belongs to. */
  readonly from: number
  readonly to: number
  readonly text: string
}

export interface SequenceDiagram {
  readonly title: string
  readonly participants: readonly Participant[]
  /** From top to bottom. */
  readonly steps: readonly (Message | Note)[]
}

const NAME = String.raw`("[^"]+"|[^\s"#:,>-](?:[^":,>-]*[^\s":,>-])?)`
const TITLE = /^title\s*:\s*(.*)$/i
const PARTICIPANT = /^participant\s+(\S.*?)(?:(?<!\s)\s+as\s+(\S+))?$/i
const NOTE = new RegExp(
  String.raw`^note\s+(left\s+of|right\s+of|over)\s+${NAME}(?:\s*,\s*${NAME})?\s*:\s*(.*)$`,
  'i',
)
const MESSAGE = new RegExp(String.raw`^${NAME}\s*(--?)(>{0,2})\s*${NAME}\s*(?::\s*(.*))?$`)

/**
 * Reads a diagram, a step a line:
 *
 * ```
 * Title: Order
 * participant Customer as C
 * C->Shop: "->" and "->>" are arrows, "-" is a line, and "--" dashes them
 * Note right of Shop: or "left of C", "over C", "over C, Shop"
 * ```
 */
export function parseSequence(source: string): SequenceDiagram {
  const participants: Participant[] = []
  const steps: (Message | Note)[] = []
  let title = ''

  const positionOf = (written = ''): number => {
    const name = unquoted(written)
    const position = participants.findIndex((participant) => participant.name === name)
    return position < 0 ? participants.push({ name, label: lines(name) }) - 1 : position
  }

  for (const [index, line] of source
    .split('\n')
    .map((text) => text.trim())
    .entries()) {
    if (!line || line.startsWith('#')) continue
    const [, titleText] = TITLE.exec(line) ?? []
    const [, participant, alias] = PARTICIPANT.exec(line) ?? []
    const note = NOTE.exec(line)
    // A hyphen in a declared name is no line between two participants.
    const message = participant && !/[:>]/.test(line) ? null : MESSAGE.exec(line)
    if (titleText !== undefined) {
      title = lines(titleText)
    } else if (note) {
      const [, place = '', first, last = first, text = ''] = note
      const [from = 0, to = 0] = [positionOf(first), positionOf(last)].sort((a, b) => a - b)
      steps.push({ kind: 'note', place: placeOf(place), from, to, text: lines(text) })
    } else if (message) {
      const [, from, stroke, head = '', to, text = ''] = message
      steps.push({
        kind: 'message',
        from: positionOf(from),
        to: positionOf(to),
        text: lines(text),
        isDashed: stroke === '--',
        head: head === '' ? 'none' : head === '>' ? 'filled' : 'open',
      })
    } else if (participant) {
      const label = unquoted(participant)
      const name = alias ?? label
      if (participants.every((known) => known.name !== name)) participants.push({ name, label: lines(label) })
    } else {
      throw new Error(`Line ${index + 1} is neither a message nor a note: ${line}`)
    }
  }
  if (participants.length === 0) throw new Error('The diagram has no participants')
  return { title, participants, steps }
}

const unquoted = (name: string): string => name.replace(/^"(.*)"$/, '$1')

/** A line break is written as "\n". */
const lines = (text: string): string => text.replaceAll('\\n', '\n')

function placeOf(words: string): Note['place'] {
  const [place = ''] = words.toLowerCase().split(/\s/)
  return place === 'left' || place === 'right' ? place : 'over'
}
