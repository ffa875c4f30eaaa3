/*
 * Finds a text both in a built script and in its source, and checks that a stack trace naming the
 * first place comes out naming the second. It reads the build folder, so a build with source maps
 * has to exist before the tests run.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import { applicationFolder, buildFolder } from '../places'
import { withSourceNames } from './sourceNames'

/** Where a text stands that only one script of a folder has. */
function placeOf(text: string, folder: string): string {
  for (const name of readdirSync(folder).filter((file) => file.endsWith('.js'))) {
    const lines = readFileSync(join(folder, name), 'utf8').split('\n')
    const row = lines.findIndex((line) => line.includes(text))
    // Stack traces count lines and columns from one, the array and `indexOf` from zero.
    if (row >= 0)
      return `${pathToFileURL(join(folder, name))}:${row + 1}:${(lines[row] ?? '').indexOf(text) + 1}`
  }
  throw new Error(`No script in ${folder} has "${text}"`)
}

test.each([
  ['the main process', 'main', 'Starting the desktop', 'src/main/index.ts'],
  ['the process for disks', 'main', 'Unknown request ', 'src/main/diskProgram/index.ts'],
  ['a page', 'pages/assets', 'No user data path is given.', 'src/renderer/src/bootstrap.ts'],
])('a stack trace of %s names the source', (_, folder, text, source) => {
  const lines = readFileSync(join(applicationFolder, source), 'utf8').split('\n')
  const row = lines.findIndex((line) => line.includes(text)) + 1
  const trace = `Error: a\n    at b (${placeOf(text, join(buildFolder, folder))})\n    at c (node:internal:1:2)`
  // The column of the first frame is cut off, so only file and line are compared. The frame inside
  // Node must stay as it was.
  expect(withSourceNames(trace).replace(/:\d+\)\n/, ')\n')).toBe(
    `Error: a\n    at b (${source}:${row})\n    at c (node:internal:1:2)`,
  )
})
