/*
 * Checks that findStart passes over a disk that never answers and still keeps the file name.
 */
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { carryOutDiskTasksWith, diskTasks } from '../diskTasks'
import { findStart } from './places'

// The tasks are shared by the whole module and would otherwise stay replaced.
afterEach(() => carryOutDiskTasksWith(diskTasks))

test('a chooser keeps the name, and starts in the first folder whose disk responds', async () => {
  // Never settles, so only the time limit in findStart gets past it.
  const silent = new Promise<never>(() => {})
  const startAt: typeof diskTasks.startAt = (path = '', fallback) =>
    (path || fallback).startsWith('/far') ? silent : diskTasks.startAt(path, fallback)
  carryOutDiskTasksWith({ ...diskTasks, startAt })
  const folder = tmpdir()
  const start = await findStart('/far/notes/a.md', ['/far', folder, '/'])
  expect(start).toEqual({ folder, name: 'a.md' })
  expect(await findStart(join(folder, 'b.md'), ['/far'])).toEqual({ folder, name: 'b.md' })
})
