/*
 * Runs makeFolder on real temporary folders and, where mounting is possible, on tmpfs disks that
 * refuse new folders, checking the error code that comes out.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { makeFolder } from './folders'
import { canMount } from './testing/mounts'

const temporaryFolder = (): string => {
  const folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

test('a folder is made with those on the way to it, by several at once', async () => {
  const path = join(temporaryFolder(), 'a', 'b', 'c')
  // All three calls race for the same a, b and c; one rejection would fail the test.
  await Promise.all([makeFolder(path), makeFolder(path), makeFolder(join(path, 'd'))])
  expect(existsSync(join(path, 'd'))).toBe(true)
})

test.runIf(canMount).each([
  ['read-only', 'ro', 'EROFS'],
  ['full', 'nr_inodes=1', 'ENOSPC'],
])('on a %s disk, no folder is said to be missing', async (_, options, code) => {
  const disk = temporaryFolder()
  execFileSync('mount', ['-t', 'tmpfs', '-o', options, 'none', disk])
  // Finish hooks run last first, so the disk is unmounted before its mount point is deleted.
  onTestFinished(() => void execFileSync('umount', ['--lazy', disk]))
  // With nr_inodes=1 the disk's root uses up the only inode, so already 'pictures' fails; an
  // ENOENT from 'today' would hide that cause.
  await expect(makeFolder(join(disk, 'pictures', 'today'))).rejects.toMatchObject({ code })
})
