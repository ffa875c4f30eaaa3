import {
  existsSync,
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
import { basename, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { copyWithoutReplacing, moveFile, moveWithoutReplacing } from './transfer'

const flushed = vi.hoisted((): string[] => [])
vi.mock('node:fs/promises', async (load) => {
  const fs = await load<typeof import('node:fs/promises')>()
  const open: typeof fs.open = async (path, ...how) => {
    const file = await fs.open(path, ...how)
    const sync = file.sync.bind(file)
    file.sync = async () => {
      await sync()
      flushed.push(basename(String(path)))
    }
    return file
  }
  const rm: typeof fs.rm = async (path, ...how) => {
    await fs.rm(path, ...how)
    flushed.push(`no ${basename(String(path))}`)
  }
  return { ...fs, open, rm }
})

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  mkdirSync(join(folder, 'notes', 'deep'), { recursive: true })
  writeFileSync(join(folder, 'notes', 'deep', 'a.md'), 'a')
  mkdirSync(join(folder, 'empty'))
  writeFileSync(join(folder, 'a.md'), 'first')
  writeFileSync(join(folder, 'b.md'), 'second')
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test.each([
  ['move', moveWithoutReplacing],
  ['copy', copyWithoutReplacing],
])('%s never replaces anything', async (name, transfer) => {
  const before = readdirSync(folder, { recursive: true }).sort()
  const conflicts = [
    ['a.md', 'b.md'],
    ['a.md', 'empty'],
    ['notes', 'empty'],
    ['notes', 'a.md'],
  ] as const
  for (const [from, to] of conflicts) {
    await expect(transfer(join(folder, from), join(folder, to))).rejects.toMatchObject({ code: 'EEXIST' })
  }
  await expect(transfer(join(folder, 'notes'), join(folder, 'notes', 'deep', 'x'))).rejects.toThrow()
  expect(readdirSync(folder, { recursive: true }).sort()).toEqual(before)
  expect(readFileSync(join(folder, 'b.md'), 'utf8')).toBe('second')

  await transfer(join(folder, 'notes'), join(folder, 'new'))
  await transfer(join(folder, 'a.md'), join(folder, 'c.md'))
  expect(readFileSync(join(folder, 'new', 'deep', 'a.md'), 'utf8')).toBe('a')
  expect(readFileSync(join(folder, 'c.md'), 'utf8')).toBe('first')
  expect(existsSync(join(folder, 'a.md'))).toBe(name === 'copy')
})

test('a folder is not copied into itself by way of a link', async () => {
  symlinkSync(join(folder, 'notes', 'deep'), join(folder, 'link'), 'junction')
  const copy = copyWithoutReplacing(join(folder, 'notes'), join(folder, 'link', 'notes'))
  await expect(copy).rejects.toMatchObject({ code: 'EINSIDE' })
  expect(readdirSync(join(folder, 'notes', 'deep'))).toEqual(['a.md'])
})

const hasOtherDisk = existsSync('/dev/shm') && statSync('/dev/shm').dev !== statSync(tmpdir()).dev

test.runIf(hasOtherDisk).each([
  ['notes', moveWithoutReplacing, ['a.md', 'deep']],
  ['a.md', moveFile, []],
])('%s is safe on another disk before it goes here', async (name, move, within) => {
  const elsewhere = mkdtempSync('/dev/shm/quirelle-test-')
  try {
    flushed.length = 0
    await move(join(folder, name), join(elsewhere, name))
    const copy = expect.stringMatching(/\.tmp$/)
    expect(flushed).toEqual([...within, copy, basename(elsewhere), `no ${name}`])
  } finally {
    rmSync(elsewhere, { recursive: true })
  }
})
