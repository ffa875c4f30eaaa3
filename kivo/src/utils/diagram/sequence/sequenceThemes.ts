import type { Point } from './layoutSequence'

/** How lines and letters of a diagram look. */
export interface SequenceTheme {
  readonly font: string
  /** The path of a line through its corners. */
  path(points: readonly Point[]): string
}

const SIMPLE: SequenceTheme = {
  font: '14px "Helvetica Neue", Arial, "Noto Sans", sans-serif',
  path: (points) => `M${points.map((point) => point.join()).join('L')}`,
}

/** Lines that a hand has drawn: each bends a little, and always in the same way. */
const HAND: SequenceTheme = {
  font: '15px "Comic Neue", "Comic Sans MS", "Segoe Print", "Bradley Hand", cursive',
  path: (points) =>
    points
      .map(([x, y], index) => {
        const [beforeX, beforeY] = points[index - 1] ?? [x, y]
        if (index === 0) return `M${x},${y}`
        const length = Math.hypot(x - beforeX, y - beforeY) || 1
        const bend = Math.min(4, length / 40) * Math.sin(x * 12.9 + y * 78.2 + length)
        const along = 0.35 + 0.3 * Math.abs(Math.sin(x + 3 * y))
        const middleX = beforeX + (x - beforeX) * along - ((y - beforeY) / length) * bend
        const middleY = beforeY + (y - beforeY) * along + ((x - beforeX) / length) * bend
        return `Q${middleX.toFixed(1)},${middleY.toFixed(1)} ${x},${y}`
      })
      .join(''),
}

export const sequenceTheme = (name: string): SequenceTheme => (name === 'simple' ? SIMPLE : HAND)
