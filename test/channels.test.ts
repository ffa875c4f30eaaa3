/*
 * Searches the source as plain text for names that are declared but never listened to. The names
 * are cut out of the declarations with regular expressions, then looked for in the code that
 * should handle them. Names without a match are compared with an empty list, so a failure shows
 * which they are.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'

// The compiler checks that every name is declared, but not that it has a listener.

function sourceOf(...folders: string[]): string {
  // Tests and testing folders are left out, so a listener there does not count.
  return folders
    .map((folder) => join(import.meta.dirname, '..', 'src', folder))
    .flatMap((folder) =>
      readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name)),
    )
    .filter((path) => /\.(ts|vue)$/.test(path) && !/\.test\.ts$|[\\/]testing[\\/]/.test(path))
    .map((path) => readFileSync(path, 'utf8'))
    .join('\n')
}

function declared(...kinds: string[]): string[] {
  // Relies on the layout: an interface ends at a brace in the first column, and its names stand in
  // quotes, two spaces in, before a bracket.
  const maps = sourceOf('common/channels').matchAll(/^export interface (\w+) \{\n(.*?)^\}/gms)
  const names = [...maps].flatMap(([, kind = '', body = '']) =>
    kinds.includes(kind) ? [...body.matchAll(/^ {2}'([^']+)'\(/gm)].map(([, name = '']) => name) : [],
  )
  // If the pattern stopped matching, an empty list would let the tests pass.
  expect(names.length).toBeGreaterThan(0)
  return names
}

test('every push has a listener in a page', () => {
  const pages = sourceOf('renderer', 'bridge')
  const unheard = declared('Pushes').filter(
    (name) => !new RegExp(`\\b(subscribe|listen|on)\\(\\s*'${name}'`).test(pages),
  )
  expect(unheard).toEqual([])
})

test('every message and request has a handler in the main process', () => {
  const main = sourceOf('main')
  // A quoted name followed by a colon counts too, as in a map of handlers.
  const unhandled = declared('Messages', 'Requests', 'BlockingRequests').filter(
    (name) => !new RegExp(`\\.(on|handle|handleBlocking)\\(\\s*'${name}'|'${name}':`).test(main),
  )
  expect(unhandled).toEqual([])
})

test('every store listens to its events', () => {
  // Without a match the set is empty, which the next check catches.
  const names = new Set(
    sourceOf('renderer/src/store', 'renderer/src/commands').match(/\b(LISTEN_\w+|listenForNotification)\b/g),
  )
  expect(names.size).toBeGreaterThan(0)
  const pages = sourceOf('renderer')
  // The dot and the bracket ask for a call, so a declaration alone is not enough.
  expect([...names].filter((name) => !pages.includes(`.${name}(`))).toEqual([])
})

test('every bus event has a listener', () => {
  const pages = sourceOf('renderer')
  // The first group of body cuts out the declaration, that of name each name in it. Both sources
  // must yield at least one.
  const namesIn = (source: string, body: RegExp, name: RegExp): (string | undefined)[] => {
    const names = [...(body.exec(source)?.[1] ?? '').matchAll(name)].map(([, found]) => found)
    expect(names.length).toBeGreaterThan(0)
    return names
  }
  const names = [
    ...namesIn(pages, /^export interface BusEvents [^{]*\{\n(.*?)^\}/ms, /^ {2}'?([\w:-]+?)'?: /gm),
    ...namesIn(sourceOf('common/channels'), /^export type EditAction =\n(.*?)\n\n/ms, /'(\w+)'/g),
  ]
  const unheard = names.filter(
    (name) => !new RegExp(`\\b(subscribe|loadedOn|command)\\(\\s*'${name}'`).test(pages),
  )
  expect(unheard).toEqual([])
})
