/*
 * Runs `copyFileWithContentHash` on real files, with a new temporary folder for each test and
 * `images` in it as the output folder. The tests cover the name a copy gets, names that are
 * already taken, and a source that cannot be read.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { copyFileWithContentHash } from './hashedCopy'

let folder: string
let images: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  images = join(folder, 'images')
  mkdirSync(images)
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('copies are named by their bytes', async () => {
  writeFileSync(join(folder, 'a.png'), 'shot')
  writeFileSync(join(folder, 'b.png'), 'shot')
  const copy = await copyFileWithContentHash(join(folder, 'a.png'), images)
  // The same inode later shows that equal bytes left the first copy in place instead of putting a
  // new file over it.
  const inode = statSync(copy).ino
  expect(copy).toBe(join(images, '8faccbbfbfdbc1c6d9469046f154150d10625304.png'))
  expect(await copyFileWithContentHash(join(folder, 'b.png'), images)).toBe(copy)
  expect(statSync(copy).ino).toBe(inode)

  writeFileSync(join(folder, 'a.png'), 'another shot')
  await copyFileWithContentHash(join(folder, 'a.png'), images)
  expect(readdirSync(images)).toHaveLength(2)
  expect(readFileSync(copy, 'utf8')).toBe('shot')
})

test('a copy neither trusts nor replaces what has its name', async () => {
  const name = '8faccbbfbfdbc1c6d9469046f154150d10625304'
  writeFileSync(join(folder, 'thesis'), 'mine')
  symlinkSync(join(folder, 'thesis'), join(images, `${name}.png`))
  // Nothing makes `profile`, so this link leads nowhere. Writing through it would create that
  // file, which the last check would notice.
  symlinkSync(join(folder, 'profile'), join(images, `${name}-1.png`))
  writeFileSync(join(images, `${name}-2.png`), 'painted over')
  const shot = { data: Buffer.from('shot'), name: 'a.png' }
  // The first round passes three taken names and ends at `-3`. The second finds its own bytes
  // there and drops its temporary file.
  for (const _ of ['first', 'again'])
    expect(await copyFileWithContentHash(shot, images)).toBe(join(images, `${name}-3.png`))
  expect(readFileSync(join(folder, 'thesis'), 'utf8')).toBe('mine')
  expect(readdirSync(folder).sort()).toEqual(['images', 'thesis'])
})

test('a failed copy leaves nothing', async () => {
  await expect(copyFileWithContentHash(join(folder, 'missing.png'), images)).rejects.toMatchObject({
    code: 'ENOENT',
  })
  expect(readdirSync(images)).toEqual([])
})
