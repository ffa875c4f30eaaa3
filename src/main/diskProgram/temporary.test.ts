/*
 * Plays through a kill during a write and the cleaning at the next start, within one process and
 * on real folders.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { clearLeftovers, noteTemporariesIn, temporaryName, underTemporaryName } from './temporary'

test('what a kill leaves under a temporary name goes at the next start, and nothing else', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const [notes, documents] = [join(folder, 'temporary'), join(folder, 'documents')]
  mkdirSync(documents)
  // Has a temporary name but no note, so the cleaning must leave it alone.
  const foreign = temporaryName(documents)
  writeFileSync(foreign, '')
  noteTemporariesIn(folder)
  await underTemporaryName(documents, async () => {})
  // A write that ended normally has removed its note.
  expect(readdirSync(notes)).toEqual([])

  let left = ''
  const begun = new Promise<void>((resolve) => {
    void underTemporaryName(documents, (temporary) => {
      left = temporary
      // A folder with contents, so the cleaning has to remove recursively.
      mkdirSync(join(temporary, 'pictures'), { recursive: true })
      resolve()
      // Never settles, as if the process had been killed: the `finally` that removes the note is
      // not reached.
      return new Promise(() => {})
    })
  })
  await begun
  await clearLeftovers()
  expect([existsSync(left), existsSync(foreign), readdirSync(notes)]).toEqual([false, true, []])
})
