import { readFileSync } from 'node:fs'
import { SourceMap } from 'node:module'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { buildFolder } from '../places'

/** What the addresses of built scripts begin with, in the stack traces of Node and of the browser. */
const BUILT = `${pathToFileURL(buildFolder)}/`

/** A script, its line and its column. */
const PLACE = /^((?:[\w-]+\/)+[\w.-]+\.js):(\d+):(\d+)/

/** To read a map takes a tenth of a second, and an error may come with every key. */
const known = new Map<string, string>()

/** Puts the place in the source for each place in a built script. */
export function withSourceNames(text: string): string {
  const [start = '', ...rest] = text.split(BUILT)
  const maps = new Map<string, SourceMap>()
  const named = rest.map((part) => {
    const [place, script = '', line, column] = PLACE.exec(part) ?? []
    if (!place) return BUILT + part
    const source = known.get(place) ?? sourceOf(script, Number(line), Number(column), maps)
    if (!source) return BUILT + part
    known.set(place, source)
    return source + part.slice(place.length)
  })
  return start + named.join('')
}

function sourceOf(script: string, line: number, column: number, maps: Map<string, SourceMap>): string | null {
  try {
    const map =
      maps.get(script) ?? new SourceMap(JSON.parse(readFileSync(join(buildFolder, `${script}.map`), 'utf8')))
    maps.set(script, map)
    const entry = map.findEntry(line - 1, column - 1)
    // The build folder lies in that of the sources.
    return 'originalSource' in entry
      ? `${entry.originalSource.replace(/^(?:\.\.\/)+/, '')}:${entry.originalLine + 1}:${entry.originalColumn + 1}`
      : null
  } catch {
    return null
  }
}
