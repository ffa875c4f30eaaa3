import { relative, sep } from 'node:path'
import { foldCase } from '#common/i18n'
import { namedBelow } from './arguments'

/** One name of a path, as the texts between its stars. */
type NamePattern = readonly string[]

/**
 * Selects the files that a search asked for. The search program could do that too, but files that it is told to include
 * are found even when they are hidden or ignored. "*" stands for any part of a name and "**" for any folders; every
 * other character, as people type it, stands for itself, however its accent is stored.
 */
export function inclusionTest(root: string, inclusions: readonly string[] = []): (path: string) => boolean {
  if (inclusions.length === 0) return () => true
  const globs = inclusions.map((glob) =>
    `**/${foldCase(namedBelow(root, glob))}`
      .split('/')
      .map((part) => (part === '**' ? '**' : part.split('*'))),
  )
  return (path) => {
    const names = foldCase(relative(root, path)).split(sep)
    return globs.some((glob) => reaches(glob, 0, names, 0))
  }
}

/** Also true for what lies in a folder that the glob names. */
function reaches(
  glob: readonly (NamePattern | '**')[],
  part: number,
  names: readonly string[],
  index: number,
): boolean {
  const pattern = glob[part]
  const name = names[index]
  if (pattern === undefined) return true
  if (name === undefined) return false
  if (pattern === '**') return reaches(glob, part + 1, names, index) || reaches(glob, part, names, index + 1)
  return isNamed(name, pattern) && reaches(glob, part + 1, names, index + 1)
}

function isNamed(name: string, [start = '', ...others]: NamePattern): boolean {
  const end = others.pop()
  if (end === undefined) return name === start
  if (!name.endsWith(end) || !name.startsWith(start)) return false
  let position = start.length
  for (const piece of others) {
    const found = name.indexOf(piece, position)
    if (found < 0) return false
    position = found + piece.length
  }
  return position + end.length <= name.length
}
