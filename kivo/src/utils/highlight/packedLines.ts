import type { CodeRun, ReadLine } from './codeLines'

/** Lines as they go from the worker to the page, which would need longer for thousands of objects than a key may take. */
export interface PackedLines {
  /** The classes of all runs, each once. */
  readonly classes: readonly string[]
  /** For each line whether it is open, and then for each of its runs the length and the place of its classes. */
  readonly lines: readonly (readonly number[])[]
}

export function packLines(lines: readonly ReadLine[]): PackedLines {
  const places = new Map<string, number>()
  const placeOf = (classes: string): number => {
    const place = places.get(classes) ?? places.size
    places.set(classes, place)
    return place
  }
  const packed = lines.map(({ isOpen, runs }) => [
    Number(isOpen),
    ...runs.flatMap(({ length, classes }) => [length, placeOf(classes)]),
  ])
  return { classes: [...places.keys()], lines: packed }
}

export const unpackLines = ({ classes, lines }: PackedLines): ReadLine[] =>
  lines.map((numbers) => {
    const runs: CodeRun[] = []
    let lineLength = 0
    for (let index = 1; index < numbers.length; index += 2) {
      const length = numbers[index] ?? 0
      runs.push({ length, classes: classes[numbers[index + 1] ?? 0] ?? '' })
      lineLength += length
    }
    return { length: lineLength, runs, isOpen: numbers[0] === 1 }
  })
