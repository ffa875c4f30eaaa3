/*
 * Runs `readTemporaryPicture` on real files: a PNG in a new temporary folder comes back as a data
 * address, while the logo in its own place, a link to it, text named like a picture and a missing
 * file each give an empty string.
 */
import { copyFileSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readTemporaryPicture } from './pictures'

const LOGO = join(import.meta.dirname, '..', '..', '..', 'static', 'logo-96px.png')

let folder: string
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  copyFileSync(LOGO, join(folder, 'a b.png'))
  writeFileSync(join(folder, 'secret.png'), 'password')
  // The link lies in the right folder, but its real path is the logo's, and that one counts.
  symlinkSync(LOGO, join(folder, 'link.png'))
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('nothing but pictures is read as a temporary one, and none from elsewhere', async () => {
  expect(await readTemporaryPicture(join(folder, 'a b.png'))).toMatch(/^data:image\/png;base64,iVBOR/)
  const others = [LOGO, ...['link.png', 'secret.png', 'none.png'].map((name) => join(folder, name))]
  expect(await Promise.all(others.map(readTemporaryPicture))).toEqual(['', '', '', ''])
})
