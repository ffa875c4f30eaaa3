/*
 * Exercises `DataCenter` against a real file in a temporary folder. Each test puts content on disk
 * first where it needs any, then constructs the store, since the constructor is what reads,
 * completes or refuses the file. Results are read back from disk as well as from the store, which
 * shows what was truly written.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EnvPaths } from '#common/envPaths'
import { mainEvents } from '../events'
import { DataCenter } from '.'

let folder: string
let path: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-data-'))
  path = join(folder, 'dataCenter.json')
  // Mutes console errors, as several cases provoke failures on purpose.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  rmSync(folder, { recursive: true })
  vi.restoreAllMocks()
})

const open = () => new DataCenter(new EnvPaths(folder, join))
const stored = () => JSON.parse(readFileSync(path, 'utf8'))

test('a new installation gets its file and its folder', () => {
  open()
  expect(stored()).toMatchObject({ currentUploader: 'picgo', imageFolderPath: join(folder, 'images') })
  expect(existsSync(join(folder, 'screenshot'))).toBe(true)
})

test('keeps unknown keys and announces what it stores', async () => {
  const announced = vi.fn()
  const unsubscribe = mainEvents.on('broadcast-user-data-changed', announced)
  const content = { imageFolderPath: '/custom', legacy: { kept: true }, currentUploader: 'github' }
  writeFileSync(path, JSON.stringify(content))
  const dataCenter = open()
  // 'github' is a retired uploader and gives way to the default, while the missing `webImages` is
  // filled in.
  expect(dataCenter.getAll()).toMatchObject({ ...content, currentUploader: 'picgo', webImages: [] })

  // The number breaks the schema and is rejected alone; `cliScript` is not in the schema, so it is
  // stored although the overall result is false.
  expect(await dataCenter.setItems({ imageFolderPath: 1, cliScript: '/up.sh' })).toBe(false)
  unsubscribe()
  expect(stored()).toMatchObject({ imageFolderPath: '/custom', legacy: { kept: true }, cliScript: '/up.sh' })
  // One call only: the rejected member must not be announced.
  expect(announced.mock.calls).toEqual([[{ cliScript: '/up.sh' }]])
})

test.each(['', '\0\0'])('a file that holds nothing but %j is written anew', async (content) => {
  writeFileSync(path, content)
  await open().setItem('imageFolderPath', '/custom')
  expect(stored()).toMatchObject({ currentUploader: 'picgo', imageFolderPath: '/custom' })
})

// The last case is valid JSON with a member of the wrong type, which makes the whole file unusable
// too.
test.each(['{broken', '[]', 'null', '{"imageFolderPath":123}'])(
  '%s is left alone, and its user is told',
  async (content) => {
    writeFileSync(path, content)
    const dataCenter = open()
    expect(dataCenter.problem).toContain(path)
    // Throws if the read-only defaults lack the array.
    dataCenter.getAll().webImages.concat('a')
    expect(dataCenter.getItem('screenshotFolderPath')).toBe(join(folder, 'screenshot'))
    // Resolves without storing anything, so the file must still hold exactly its first content.
    await dataCenter.setItem('imageFolderPath', '/other')
    expect(readFileSync(path, 'utf8')).toBe(content)
  },
)
