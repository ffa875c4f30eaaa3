/*
 * Turns the source of a sequence diagram into SVG markup, built as a string. The source is parsed,
 * laid out and then drawn, and the class at the end adds no places of its own except for arrow
 * heads and further lines of text. The theme's font is used both for measuring and in the style of
 * the drawing, so that the boxes fit their texts.
 */
import { escapeHTML } from '../../escape'
import { measureLine, writeElement } from '../svgText'
import {
  type Arrow,
  type Frame,
  type Label,
  LINE_HEIGHT,
  layoutSequence,
  type Point,
  type SequenceLayout,
} from './layoutSequence'
import { parseSequence } from './parseSequence'
import { type SequenceTheme, sequenceTheme } from './sequenceThemes'

/**
 * Both the length and the width of an arrow head.
 */
const HEAD = 9

/** Draws a sequence diagram, and returns its markup. */
export function drawSequence(source: string, themeName = 'hand'): string {
  const diagram = parseSequence(source)
  const theme = sequenceTheme(themeName)
  const layout = layoutSequence(diagram, (line) => measureLine(line, theme.font).width)
  return new SequenceDrawing(theme).draw(layout)
}

class SequenceDrawing {
  constructor(private readonly theme: SequenceTheme) {}

  draw({ width, height, title, participants, lifelines, arrows, notes }: SequenceLayout): string {
    // Later parts cover earlier ones: the white boxes hide the ends of the lifelines, and notes
    // lie over lifelines and arrows.
    const parts = [
      ...(title ? [writeElement('title', {}, escapeHTML(title.text)), this.text(title, 'bold')] : []),
      ...lifelines.map((points) => this.line(points)),
      ...participants.flatMap((frame) => this.frame(frame)),
      ...arrows.flatMap((arrow) => this.arrow(arrow)),
      ...notes.flatMap((frame) => this.frame(frame)),
    ]
    const viewBox = `0 0 ${width} ${height}`
    return writeElement('svg', { width, height, viewBox, style: `font: ${this.theme.font}` }, parts.join(''))
  }

  private frame({ x, y, width, height, label }: Frame): string[] {
    const [right, bottom] = [x + width, y + height]
    // The first corner comes again at the end, because the theme's path does not close itself.
    const corners: Point[] = [
      [x, y],
      [right, y],
      [right, bottom],
      [x, bottom],
      [x, y],
    ]
    return [this.line(corners, { fill: '#ffffff' }), this.text(label)]
  }

  private arrow({ points, isDashed, head, label }: Arrow): string[] {
    const line = this.line(points, isDashed ? { 'stroke-dasharray': '6 3' } : {})
    return [line, ...this.head(points, head), this.text(label)]
  }

  private head(points: readonly Point[], head: Arrow['head']): string[] {
    // The last section of the line gives the direction. An arrow from 50 to 200 has the back of
    // its head at 191; a loop that returns from 130 to 100 has it at 109.
    const [[beforeX] = [0], [x, y] = [0, 0]] = points.slice(-2)
    const back = x > beforeX ? x - HEAD : x + HEAD
    const corners: Point[] = [
      [back, y - HEAD / 2],
      [x, y],
      [back, y + HEAD / 2],
    ]
    if (head === 'none') return []
    if (head === 'open') return [this.line(corners)]
    return [
      writeElement('path', { d: `M${corners.map((corner) => corner.join()).join('L')}Z`, fill: '#000000' }),
    ]
  }

  /**
   * The given attributes come last, so a frame can replace the missing fill with white.
   */
  private line(points: readonly Point[], attributes: Record<string, string> = {}): string {
    return writeElement('path', {
      d: this.theme.path(points),
      fill: 'none',
      stroke: '#000000',
      'stroke-width': 1.5,
      ...attributes,
    })
  }

  private text({ text, x, y }: Label, weight = 'normal'): string {
    const lines = text.split('\n').map((line, index) => {
      // Each line has its own absolute place: with y at 20, the second line stands at 40.
      const place = { x, y: y + index * LINE_HEIGHT, 'dominant-baseline': 'central' }
      return writeElement('tspan', place, escapeHTML(line))
    })
    return writeElement(
      'text',
      { fill: '#000000', 'font-weight': weight, 'text-anchor': 'middle' },
      lines.join(''),
    )
  }
}
