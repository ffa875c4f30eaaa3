import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { readTemporaryPicture } from './pictures'

const LOGO = join(import.meta.dirname, '..', '..', '..', 'static', 'logo-96px.png')

let folder: string
let temporary: string
beforeAll(() => {
  folder = mkdtempSync(join(realpathSync(tmpdir()), 'quirelle-test-'))
  temporary = join(folder, 'temporary')
  mkdirSync(temporary)
  copyFileSync(LOGO, join(folder, 'mine.png'))
  copyFileSync(LOGO, join(temporary, 'a b.png'))
  writeFileSync(join(temporary, 'secret.png'), 'password')
  symlinkSync(join(folder, 'mine.png'), join(temporary, 'link.png'))
  // tmpdir() reads TMPDIR on Unix and TEMP on Windows, at each call.
  vi.stubEnv('TMPDIR', temporary)
  vi.stubEnv('TEMP', temporary)
})
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

test('nothing but pictures is read as a temporary one, and none from elsewhere', async () => {
  expect(await readTemporaryPicture(join(temporary, 'a b.png'))).toMatch(/^data:image\/png;base64,iVBOR/)
  // In order: outside by "..", outside through a link, text under a picture's name, and missing.
  const others = ['../mine.png', 'link.png', 'secret.png', 'none.png'].map((name) => join(temporary, name))
  expect(await Promise.all(others.map(readTemporaryPicture))).toEqual(['', '', '', ''])
})
