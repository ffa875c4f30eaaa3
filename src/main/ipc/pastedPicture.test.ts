/*
 * Runs readPastedPicture on real files in a fresh folder below the system's temporary one, made
 * once and removed at the end, with a stub clipboard whose answer each call can set.
 */
import { copyFileSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readPastedPicture } from './pastedPicture'

const LOGO = join(import.meta.dirname, '..', '..', '..', 'static', 'logo-96px.png')

let folder: string
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  copyFileSync(LOGO, join(folder, 'a b.png'))
  // Named like a picture but holding plain text, so only a look at its content can refuse it.
  writeFileSync(join(folder, 'secret.png'), 'password')
  // Lies in the temporary folder, yet realpath leads to LOGO outside it.
  symlinkSync(LOGO, join(folder, 'link.png'))
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const read = (path: string, isFromWordProcessor = true) =>
  readPastedPicture(pathToFileURL(path).href, { isFromWordProcessor: async () => isFromWordProcessor }, fetch)

test('the pictures of a word processor are read, and nothing that a page could want', async () => {
  const picture = join(folder, 'a b.png')
  expect(await read(picture)).toMatch(/^data:image\/png;base64,iVBOR/)
  const refused = [LOGO, join(folder, 'link.png'), join(folder, 'secret.png'), join(folder, 'none.png')]
  expect(await Promise.all([read(picture, false), ...refused.map((path) => read(path))])).toEqual(
    Array(5).fill(''),
  )
})
