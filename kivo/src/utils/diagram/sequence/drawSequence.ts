import { LINE_DRAWING } from '../lineDrawing'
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

const SVG = 'http://www.w3.org/2000/svg'
const HEAD = 9

/** Draws a sequence diagram. Nothing in it has an id, so that any number of them can stand on a page. */
export function drawSequence(source: string, themeName = 'hand'): SVGElement {
  const diagram = parseSequence(source)
  const theme = sequenceTheme(themeName)
  const canvas = document.createElement('canvas').getContext('2d')
  if (canvas) canvas.font = theme.font
  const layout = layoutSequence(diagram, (line) => canvas?.measureText(line).width ?? 8 * line.length)
  return new SequenceDrawing(theme).draw(layout)
}

class SequenceDrawing {
  constructor(private readonly theme: SequenceTheme) {}

  draw({ width, height, title, participants, lifelines, arrows, notes }: SequenceLayout): SVGElement {
    const svg = shape('svg', {
      width,
      height,
      viewBox: `0 0 ${width} ${height}`,
      class: LINE_DRAWING,
      style: `font: ${this.theme.font}`,
    })
    if (title) {
      const name = shape('title', {})
      name.textContent = title.text
      svg.append(name, this.text(title, 'bold'))
    }
    svg.append(
      ...lifelines.map((points) => this.line(points)),
      ...participants.flatMap((frame) => this.frame(frame)),
      ...arrows.flatMap((arrow) => this.arrow(arrow)),
      ...notes.flatMap((frame) => this.frame(frame)),
    )
    return svg
  }

  private frame({ x, y, width, height, label }: Frame): SVGElement[] {
    const [right, bottom] = [x + width, y + height]
    const corners: Point[] = [
      [x, y],
      [right, y],
      [right, bottom],
      [x, bottom],
      [x, y],
    ]
    return [this.line(corners, { fill: '#ffffff' }), this.text(label)]
  }

  private arrow({ points, isDashed, head, label }: Arrow): SVGElement[] {
    const line = this.line(points, isDashed ? { 'stroke-dasharray': '6 3' } : {})
    return [line, ...this.head(points, head), this.text(label)]
  }

  private head(points: readonly Point[], head: Arrow['head']): SVGElement[] {
    const [[beforeX] = [0], [x, y] = [0, 0]] = points.slice(-2)
    const back = x > beforeX ? x - HEAD : x + HEAD
    const corners: Point[] = [
      [back, y - HEAD / 2],
      [x, y],
      [back, y + HEAD / 2],
    ]
    if (head === 'none') return []
    if (head === 'open') return [this.line(corners)]
    return [shape('path', { d: `M${corners.map((corner) => corner.join()).join('L')}Z`, fill: '#000000' })]
  }

  private line(points: readonly Point[], attributes: Record<string, string> = {}): SVGElement {
    return shape('path', {
      d: this.theme.path(points),
      fill: 'none',
      stroke: '#000000',
      'stroke-width': 1.5,
      ...attributes,
    })
  }

  private text({ text, x, y }: Label, weight = 'normal'): SVGElement {
    const label = shape('text', { fill: '#000000', 'font-weight': weight, 'text-anchor': 'middle' })
    for (const [index, line] of text.split('\n').entries()) {
      const span = shape('tspan', { x, y: y + index * LINE_HEIGHT, 'dominant-baseline': 'central' })
      span.textContent = line
      label.append(span)
    }
    return label
  }
}

function shape(name: string, attributes: Readonly<Record<string, string | number>>): SVGElement {
  const made = document.createElementNS(SVG, name)
  for (const [attribute, value] of Object.entries(attributes)) made.setAttribute(attribute, String(value))
  return made
}
