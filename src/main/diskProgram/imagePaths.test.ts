/*
 * Asks an `ImagePathCompletion` for names in a real temporary folder, as if `note.md` there were
 * being edited. The helper narrows the entries by the typed key, since the class itself returns
 * the whole folder.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { similarNames } from '../apart/similarNames'
import { ImagePathCompletion } from './imagePaths'

let folder: string
let completion: ImagePathCompletion
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  for (const name of ['assets', '$RECYCLE.BIN', 'shots']) mkdirSync(join(folder, name))
  // `.PNG` must count as an image despite its capitals, while `shot.txt` must never be offered.
  for (const name of ['shot.PNG', 'shot.txt', 'assets/a.svg']) writeFileSync(join(folder, name), '')
  completion = new ImagePathCompletion()
})
afterEach(() => {
  completion.close()
  rmSync(folder, { recursive: true, force: true })
})

async function complete(source: string) {
  const { entries, key } = await completion.complete(join(folder, 'note.md'), source)
  // A source that ends in a separator has an empty key, and then the listing stands unfiltered.
  return (key ? await similarNames(entries, key) : entries).map(({ file }) => file).sort()
}

test('offers folders and images that go on from what was typed', async () => {
  expect(await complete('sho')).toEqual(['shot.PNG', 'shots'])
  expect(await complete('./')).toEqual(['assets', 'shot.PNG', 'shots'])
  expect(await complete(join(folder, 'assets', 'a'))).toEqual(['a.svg'])
  expect(await complete('s'.repeat(20_000))).toEqual([])
  await expect(complete('missing/a')).rejects.toMatchObject({ code: 'ENOENT' })
})

test('knows at once what has been added', async () => {
  expect(await complete('assets/')).toEqual(['a.svg'])
  // The listing is cached by now. Only the watcher's event drops it, and that comes a little
  // later, hence the polling.
  writeFileSync(join(folder, 'assets', 'b.png'), '')
  await vi.waitFor(async () => expect(await complete('assets/')).toEqual(['a.svg', 'b.png']), 60_000)
})
