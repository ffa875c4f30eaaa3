import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RecentDocument } from '#common/channels/menus'
import { locationOf } from '../applicationState/records/identity'
import { RecentDocumentsStore } from './recentDocuments'

/** The requests made to a disk that never responds. */
const unanswered = vi.hoisted((): string[] => [])

vi.mock('../filesystem/diskProcess', () => import('../filesystem/testing/localDisk'))
vi.mock('node:fs/promises', async (original) => {
  const files = await original<typeof import('node:fs/promises')>()
  const stat = (path: string) =>
    path.includes('dead-disk') ? new Promise(() => unanswered.push(path)) : files.stat(path)
  return { ...files, stat }
})

let folder: string
let store: RecentDocumentsStore
const at = (name: string) => join(folder, name)
const listed = (documents: readonly RecentDocument[]) =>
  documents.map(({ pathname, isDirectory }) => relative(folder, pathname) + (isDirectory ? '/' : ''))
const stored = () =>
  JSON.parse(readFileSync(at('recent.json'), 'utf8')).map((path: string) => relative(folder, path))
const begin = (...names: string[]) => writeFileSync(at('recent.json'), JSON.stringify(names.map(at)))

beforeEach(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'quirelle-recent-')))
  mkdirSync(at('chapter'))
  for (const name of ['a.md', 'b.md', 'chapter2.md', 'chapter/c.md']) writeFileSync(at(name), '')
  store = new RecentDocumentsStore(at('recent.json'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('the newest comes first and stands once, also over a damaged file', async () => {
  writeFileSync(at('recent.json'), '{"')
  for (const name of ['a.md', 'b.md', 'chapter']) void store.add(at(name))
  expect(listed(await store.add(at('a.md')))).toEqual(['a.md', 'chapter/', 'b.md'])
  await store.remove(at('chapter'))
  expect(stored()).toEqual(['a.md', 'b.md'])
})

test('a deleted file leaves the list; one whose folder is away waits for it', async () => {
  begin('gone.md', 'unmounted/d.md', 'a.md')
  expect(listed(await store.read())).toEqual(['a.md'])
  expect(stored()).toEqual(['unmounted/d.md', 'a.md'])
})

test('entries follow a folder that is moved', async () => {
  begin('chapter', 'chapter/c.md', 'chapter2.md')
  const move = { source: locationOf(at('chapter')), destination: locationOf(at('archive')) }
  renameSync(at('chapter'), at('archive'))
  expect(listed(await store.relocate(move))).toEqual(['archive/', 'archive/c.md', 'chapter2.md'])
})

test('a dead disk keeps its entries and is asked no more than twice', async () => {
  const dead = ['one/a.md', 'one/b.md', 'two/a.md', 'three/a.md'].map((name) => `dead-disk/${name}`)
  begin('a.md', ...dead)
  expect(listed(await store.read())).toEqual(['a.md'])
  expect(listed(await store.add(at('b.md')))).toEqual(['b.md', 'a.md'])
  expect(unanswered).toHaveLength(2)
  expect(stored()).toEqual(['b.md', 'a.md', ...dead])
})
