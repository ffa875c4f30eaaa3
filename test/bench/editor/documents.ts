import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { MIDDLE } from './page'

/** Real READMEs in a row, those of the installed packages, in sizes from a long note to a long book. */
export function makeDocuments(packages: string): Record<'100 KB' | '1 MB' | '5 MB', string> {
  const all = readmesBelow(packages).join('\n\n')
  if (all.length < 1e6) throw new Error(`Too few READMEs below ${packages}: install the packages first`)
  return { '100 KB': cut(all, 1e5), '1 MB': cut(all, 1e6), '5 MB': cut(Array(5).fill(all).join('\n\n'), 5e6) }
}

function readmesBelow(packages: string): string[] {
  const folders = readdirSync(packages)
    .filter((name) => !name.startsWith('.'))
    .flatMap((name) =>
      name.startsWith('@') ? readdirSync(join(packages, name)).map((inner) => join(name, inner)) : [name],
    )
  return folders.flatMap((folder) => {
    const path = join(packages, folder)
    const name = readdirSync(path, { withFileTypes: true }).find((entry) => /^readme\.md$/i.test(entry.name))
    return name ? [readFileSync(join(path, name.name), 'utf8').replace(/\r\n?/g, '\n').trim()] : []
  })
}

/** About `size` characters, whole up to a heading, with the benchmark's paragraph in the middle. */
function cut(text: string, size: number): string {
  const middle = headingAfter(text, size / 2)
  return `${text.slice(0, middle)}${MIDDLE}\n\n${text.slice(middle, headingAfter(text, size))}`
}

/** Where the next heading starts that stands in no fenced code. */
function headingAfter(text: string, position: number): number {
  let fence = ''
  let offset = 0
  for (const line of text.split('\n')) {
    const [, marks = '', info = ''] = /^ {0,3}(`{3,}|~{3,})(.*)/.exec(line) ?? []
    if (!fence) fence = marks
    else if (marks.startsWith(fence) && !info.trim()) fence = ''
    if (!fence && offset >= position && /^#{1,3} /.test(line)) return offset
    offset += line.length + 1
  }
  return text.length
}
