/*
 * Computes where everything in a sequence diagram stands, in the units that measure returns, with
 * y growing downwards. The constructor settles the horizontal places first: box widths, then
 * columns that keep every least distance asked for by boxes, messages and notes. After that, place
 * walks down the steps with a running y and reads those columns for each frame and arrow. The
 * distances reserved in makeRoom must match the shapes built in note and arrow, or things would
 * overlap.
 */
import type { Message, Note, SequenceDiagram } from './parseSequence'

export type Point = readonly [x: number, y: number]

/** A text, with the middle of its first line. */
export interface Label {
  readonly text: string
  readonly x: number
  readonly y: number
}

/**
 * The corner x, y is the top left one, while the label carries the middle of its own first line.
 */
export interface Frame {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly label: Label
}

export interface Arrow extends Pick<Message, 'isDashed' | 'head'> {
  /** The corners of the line; the head stands at the last one. */
  readonly points: readonly Point[]
  readonly label: Label
}

export interface SequenceLayout {
  readonly width: number
  readonly height: number
  readonly title: Label | null
  /** The participants, above and below their lines. */
  readonly participants: readonly Frame[]
  readonly lifelines: readonly (readonly [top: Point, bottom: Point])[]
  readonly arrows: readonly Arrow[]
  readonly notes: readonly Frame[]
}

/**
 * The drawing spaces its lines by this too, so the heights reserved here fit what is drawn.
 */
export const LINE_HEIGHT = 20
const MARGIN = 10
const PADDING = 10
/** Between a text and the line that it stands on. */
const TEXT_GAP = 3
/** Between things that must not touch. */
const GAP = 20
/**
 * How far the line of a message to oneself goes to the right, and then down.
 */
const LOOP = { width: 30, height: 24 }

/** Finds the place of everything in a diagram. `measure` returns the width of a line of text. */
export const layoutSequence = (diagram: SequenceDiagram, measure: (line: string) => number): SequenceLayout =>
  new Layout(diagram, measure).place()

class Layout {
  private readonly halves: readonly number[]
  /** Where the lines of the participants stand, and how wide all of it is. */
  private readonly columns: { readonly width: number; readonly places: readonly number[] }

  constructor(
    private readonly diagram: SequenceDiagram,
    private readonly measure: (line: string) => number,
  ) {
    // Must come before placeColumns, which reads the halves.
    this.halves = diagram.participants.map(({ label }) => this.frameWidth(label) / 2)
    this.columns = this.placeColumns()
  }

  place(): SequenceLayout {
    const { title, participants, steps } = this.diagram
    const { width } = this.columns
    let y = MARGIN
    const titleLabel = title ? this.label(title, width / 2, y) : null
    if (title) y += heightOf(title) + GAP
    const above = this.participantRow(y)
    // All boxes of a row are equally high, so the first one speaks for them.
    const top = y + (above[0]?.height ?? 0)

    const arrows: Arrow[] = []
    const notes: Frame[] = []
    y = top
    for (const step of steps) {
      y += GAP
      if (step.kind === 'note') {
        const note = this.note(step, y)
        notes.push(note)
        y += note.height
      } else {
        const arrow = this.arrow(step, y)
        arrows.push(arrow)
        // The text of a loop stands beside it and may reach lower than its line: one line of text
        // ends at y + 20, above the loop's end at y + 24, but two lines end at y + 40.
        y = Math.max(arrow.points.at(-1)?.[1] ?? y, step.from === step.to ? y + heightOf(step.text) : y)
      }
    }
    y += GAP
    const below = this.participantRow(y)
    return {
      width,
      height: y + (below[0]?.height ?? 0) + MARGIN,
      title: titleLabel,
      participants: [...above, ...below],
      lifelines: participants.map((_, index) => [
        [this.middleOf(index), top],
        [this.middleOf(index), y],
      ]),
      arrows,
      notes,
    }
  }

  private middleOf(participant: number): number {
    return this.columns.places[participant] ?? 0
  }

  private textWidth(text: string): number {
    return Math.ceil(Math.max(...text.split('\n').map(this.measure)))
  }

  private frameWidth(text: string): number {
    return this.textWidth(text) + 2 * PADDING
  }

  private label(text: string, x: number, top: number): Label {
    return { text, x, y: top + LINE_HEIGHT / 2 }
  }

  private frame(text: string, x: number, y: number, width: number, height: number): Frame {
    return { x, y, width, height, label: this.label(text, x + width / 2, y + (height - heightOf(text)) / 2) }
  }

  private participantRow(y: number): Frame[] {
    const { participants } = this.diagram
    // The highest label decides for the whole row. A diagram from parseSequence has at least one
    // participant, so there is a number to choose from.
    const height = Math.max(...participants.map(({ label }) => frameHeight(label)))
    return participants.map(({ label }, index) => {
      const half = this.halves[index] ?? 0
      return this.frame(label, this.middleOf(index) - half, y, 2 * half, height)
    })
  }

  private note({ place, from, to, text }: Note, y: number): Frame {
    const least = this.frameWidth(text)
    const [start, end] = [this.middleOf(from), this.middleOf(to)]
    // A note over two participants sticks out by GAP on both sides. With columns at 100 and 300
    // and a short text, it is 240 wide and starts at 80. The parser sorts from and to, so the
    // difference is not negative.
    const width = from === to ? least : Math.max(least, end - start + 2 * GAP)
    const x =
      place === 'left'
        ? start - PADDING - width
        : place === 'right'
          ? end + PADDING
          : (start + end - width) / 2
    return this.frame(text, x, y, width, frameHeight(text))
  }

  private arrow({ from, to, text, isDashed, head }: Message, y: number): Arrow {
    const [start, end] = [this.middleOf(from), this.middleOf(to)]
    if (from !== to) {
      // The text stands above the line: with one line of text, the arrow runs at y + 23.
      const line = y + heightOf(text) + TEXT_GAP
      const label = this.label(text, (start + end) / 2, y)
      return {
        isDashed,
        head,
        label,
        points: [
          [start, line],
          [end, line],
        ],
      }
    }
    const right = start + LOOP.width
    const bottom = y + LOOP.height
    return {
      isDashed,
      head,
      label: this.label(text, right + PADDING + this.textWidth(text) / 2, y),
      points: [
        [start, y],
        [right, y],
        [right, bottom],
        [start, bottom],
      ],
    }
  }

  /** Puts the participants as close to each other as what stands between them allows. */
  private placeColumns(): { width: number; places: number[] } {
    const { participants, steps, title } = this.diagram
    // Also the index of the right edge, which is treated as one more column; the left edge is -1.
    const end = participants.length
    /** For each column, its least distance from those on its left. */
    const gaps = Array.from({ length: end + 1 }, () => new Map<number, number>())
    const keepApart = (from: number, to: number, distance: number): void => {
      // Several steps can concern the same two columns, and the widest one decides. A negative
      // distance counts as 0.
      gaps[to]?.set(from, Math.max(gaps[to].get(from) ?? 0, distance))
    }
    for (const [index, half] of this.halves.entries()) {
      keepApart(index - 1, index, half + (this.halves[index - 1] ?? 0) + GAP)
      if (index === end - 1) keepApart(index, end, half + MARGIN)
    }
    for (const step of steps) this.makeRoom(step, keepApart)

    const places: number[] = []
    // Each distance starts at a column further left, whose place is already known; the left edge
    // has none and counts as 0. Take halves of 30 and 40 and a message 100 wide between them: the
    // columns stand at 50 and 190, as 140 for the message beats 90 for the boxes, and the right
    // edge at 240.
    for (const distances of gaps)
      places.push(Math.max(...[...distances].map(([from, distance]) => (places[from] ?? 0) + distance)))
    const width = places.pop() ?? 0
    // A title wider than the columns widens the drawing on both sides: one of 300 over a width of
    // 240 adds 80, and each column moves by 40.
    const rest = Math.max(0, this.textWidth(title) + 2 * MARGIN - width)
    return { width: width + rest, places: places.map((place) => place + rest / 2) }
  }

  /** Between its participants, or beside the one that it concerns; the edges count as participants. */
  private makeRoom(
    step: Message | Note,
    keepApart: (from: number, to: number, distance: number) => void,
  ): void {
    // A message may run from right to left, but distances are kept from left to right.
    const [first, last] = [Math.min(step.from, step.to), Math.max(step.from, step.to)]
    if (step.kind === 'message') {
      const width = this.textWidth(step.text)
      if (first !== last) keepApart(first, last, width + 2 * GAP)
      else keepApart(first, first + 1, LOOP.width + PADDING + width + GAP)
      return
    }
    const width = this.frameWidth(step.text)
    if (first !== last) {
      // The note reaches GAP beyond both columns, so that much less is needed between them.
      keepApart(first, last, width - 2 * GAP)
      return
    }
    const beside = width + PADDING + MARGIN
    const over = width / 2 + MARGIN
    // A note over a participant needs half its width on both sides, so neither of these two
    // conditions excludes it.
    if (step.place !== 'right') keepApart(first - 1, first, step.place === 'left' ? beside : over)
    if (step.place !== 'left') keepApart(first, first + 1, step.place === 'right' ? beside : over)
  }
}

/**
 * An empty text takes no height in an arrow, while a frame keeps room for one line.
 */
const heightOf = (text: string): number => (text ? text.split('\n').length * LINE_HEIGHT : 0)
const frameHeight = (text: string): number => Math.max(heightOf(text), LINE_HEIGHT) + 2 * PADDING
