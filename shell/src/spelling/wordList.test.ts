/*
 * Checks the results of overlapping changes to a word list, and what they leave on disk.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { WordList } from './wordList'

test('own words survive in their file, also when they come at once', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'word-list-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'words.txt')
  const list = new WordList(() => file)
  expect(await Promise.all([list.add('zebra'), list.add('ähre'), list.add('zebra')])).toEqual([
    true,
    true,
    false,
  ])
  expect(await list.remove('nothing')).toBe(false)
  expect(await new WordList(() => file).words()).toEqual(['ähre', 'zebra'])
  // The file keeps the order of adding, while `words()` sorts: `ähre` comes before `zebra` only
  // there.
  expect(readFileSync(file, 'utf8')).toBe('zebra\nähre\n')
  // No temporary file may stay behind.
  expect(readdirSync(folder)).toEqual(['words.txt'])
})
