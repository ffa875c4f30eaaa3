/*
 * Runs `ProjectRoots` on real folders in a temporary place, with effects that only write down what
 * they were asked, so that the order of calls can be compared. `beforeEach` gives each test new
 * folders, a new instance and an empty record. `watchFails` is read at each call, so a test can
 * turn the failure on and off midway.
 */
import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { ProjectRoots } from './projectRoots'

let folder: string
let roots: ProjectRoots
let happened: string[]
let watchFails: boolean
const at = (name: string) => join(folder, name)

beforeEach(() => {
  // The real path is needed because `note` and `listed` cut `folder` off by its length, while keys
  // have their links resolved: a temporary directory behind a link would shift the cut.
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'quirelle-roots-')))
  for (const name of ['a', 'a/inside', 'a-sibling', 'b']) mkdirSync(at(name))
  symlinkSync(at('a'), at('link'))
  writeFileSync(at('file'), '')
  happened = []
  watchFails = false
  const note = (what: string, path = '') => happened.push(`${what} ${path.slice(folder.length + 1)}`.trim())
  roots = new ProjectRoots({
    publish: ({ reason, targetKey }) => note(reason, targetKey),
    watch: ({ pathname }) => {
      if (watchFails) throw new Error('no watches left')
      note('watch', pathname)
    },
    unwatch: ({ pathname }) => note('unwatch', pathname),
    remember: (pathname) => note('remember', pathname),
  })
})
afterEach(() => rmSync(folder, { recursive: true }))

const listed = () => roots.roots.map(({ key, status }) => `${key.slice(folder.length + 1)} ${status}`)

test('adds folders that do not overlap, each published before it is watched', async () => {
  await roots.add(at('a'))
  await roots.add(at('a-sibling'))
  await roots.add(at('link'))
  expect(listed()).toEqual(['a loading', 'a-sibling loading'])
  expect(happened.slice(0, 3)).toEqual(['remember a', 'add a', 'watch a'])
  expect(happened.at(-1)).toBe('reveal a')

  for (const [name, message] of [
    ['a/inside', '"a" is open here already'],
    ['', 'is open here already'],
    ['file', 'Not a directory'],
    ['missing', 'ENOENT'],
  ] as const) {
    await expect(roots.add(at(name))).rejects.toThrow(message)
  }
  // Two folders added and one revealed make revision 3; the four refusals above published nothing.
  expect(roots.snapshot()).toMatchObject({ revision: 3, reason: 'restore' })
})

test('a folder replaces the others only when it can be used', async () => {
  await roots.add(at('a'))
  await expect(roots.add(at('missing'), true)).rejects.toThrow()
  // The new folder is resolved before the others are cleared, so a missing one leaves `a` watched.
  expect(happened).not.toContain('unwatch a')
  await roots.add(at('b'), true)
  expect(listed()).toEqual(['b loading'])
  expect(happened.slice(-4)).toEqual(['unwatch a', 'remember b', 'replace b', 'watch b'])
})

test('ignores what an older watch reports', async () => {
  await roots.add(at('a'))
  // Adding the folder again gives it a new token, so a report with this one no longer matches.
  const old = roots.roots[0]?.watchToken ?? ''
  roots.remove(at('a'))
  await roots.add(at('a'))
  roots.setStatus(at('a'), old, 'unavailable')
  expect(listed()).toEqual(['a loading'])
})

test('a folder that cannot be watched stays and can be tried again', async () => {
  watchFails = true
  await roots.add(at('a'))
  expect(roots.roots[0]).toMatchObject({ status: 'unavailable', error: 'no watches left' })
  watchFails = false
  expect(await roots.retry(at('a'))).toBe(true)
  expect(listed()).toEqual(['a loading'])
  expect(roots.roots[0]).not.toHaveProperty('error')
  // The path still leads to a folder, but through a link to `moved`, so it resolves to something
  // other than the root's key.
  renameSync(at('a'), at('moved'))
  symlinkSync(at('moved'), at('a'))
  await roots.retry(at('a'))
  expect(roots.roots[0]?.error).toBe('Folder location changed')
  expect(await roots.retry(at('b'))).toBe(false)
})

test('restored folders are watched when the page is ready, once', async () => {
  // `a/inside` is dropped because it overlaps `a`, while `missing/b` stays, since restoring does
  // not look at the disk.
  roots.restore(['a', 'missing/b', 'a/inside'].map((name) => ({ pathname: at(name), key: at(name) })))
  expect(listed()).toEqual(['a loading', 'missing/b loading'])
  expect(happened).toEqual(['restore'])
  roots.startRestored()
  roots.startRestored()
  expect(happened).toEqual(['restore', 'watch a', 'watch missing/b'])
})
