/*
 * Checks how paths are compared, excluded, resolved from links and sorted by what they open. The
 * link and exclusion tables mostly work on made-up paths, while the other tests share one
 * temporary folder with files, a subfolder and links. The tests for files and folders add to that
 * folder, so a new name must not clash with those that are expected to be missing.
 */
import { linkSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { isDangerousExecutableFile } from '#common/filesystem/paths'
import { isDirectory2, isExecutableFile, isFile, isFile2, isMarkdownFile } from './files'
import { normalizeCliMarkdownPath, normalizeMarkdownPath } from './markdownPath'
import { isSamePath, pathExcluder, resolveLocalLinkTarget } from './paths'

let folder: string
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  writeFileSync(join(folder, 'C#.md'), '')
  writeFileSync(join(folder, 'tool'), '', { mode: 0o755 })
  writeFileSync(join(folder, 'page.htm'), '')
  mkdirSync(join(folder, 'notes'))
  symlinkSync('C#.md', join(folder, 'linked'))
  symlinkSync('notes', join(folder, 'linked-notes'))
  // A chain: notes/twice leads to linked, and that to C#.md. A relative link counts from the
  // folder it lies in, hence the "../".
  symlinkSync('../linked', join(folder, 'notes', 'twice'))
  symlinkSync('missing.md', join(folder, 'dangling.md'))
  // A link to itself, which fails to resolve with an error other than that of a missing file.
  symlinkSync('circle.md', join(folder, 'circle.md'))
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

// Only the path of the link is decoded: the folder "/my%20docs" and the anchor keep their percent
// signs. A sequence that cannot be decoded leaves the path as written. In "#top" the "#" stands at
// index 0, which does not count as the start of an anchor.
test.each([
  ['other.md', '/n', '/n/other.md', ''],
  ['other.md#english-section', '/n', '/n/other.md', 'english-section'],
  ['my%20notes.md#%E4%B8%AD%E6%96%87', '/n', '/n/my notes.md', '%E4%B8%AD%E6%96%87'],
  ['/abs/a.md#section', '', '/abs/a.md', 'section'],
  ['bad%20name.md', '/my%20docs', '/my%20docs/bad name.md', ''],
  ['bad%zz.md', '/n', '/n/bad%zz.md', ''],
  ['%E0%A4%A.md', '/n', '/n/%E0%A4%A.md', ''],
  ['other.md#100%', '/n', '/n/other.md', '100%'],
  ['#top', '/n', '/n/#top', ''],
])('the link %s in %s', async (link, dirname, pathname, anchor) => {
  expect(await resolveLocalLinkTarget(link, dirname)).toEqual({ pathname, anchor })
})

test('a "#" that belongs to an existing file stays in its name', async () => {
  expect(await resolveLocalLinkTarget('C#.md', folder)).toEqual({
    pathname: join(folder, 'C#.md'),
    anchor: '',
  })
})

test('files that run something when they are opened', () => {
  const dangerous = [
    'C:\\x\\Update.VBE',
    '/tmp/run.VBS',
    'Foo.app',
    'update.bat.',
    'update.bat ',
    'payload.exe...',
  ]
  // The long run of blanks is not at the end of the name; a pattern that retries from each blank
  // would take quadratic time here.
  const harmless = ['note.md.', 'photo.png ', 'page.htm', 'README', '', `a${' '.repeat(100_000)}b`]
  // Filtering instead of asserting one by one makes a failure list the paths that were judged
  // wrongly.
  expect(dangerous.filter((path) => !isDangerousExecutableFile(path))).toEqual([])
  expect(harmless.filter(isDangerousExecutableFile)).toEqual([])
})

// "drafts" has no slash and is compared with the last part alone. The third case needs globs that
// also match names starting with a dot, here ".notes". The unusable patterns must neither throw
// nor exclude anything.
test.each([
  ['/a/b.tmp', ['*.tmp'], true],
  ['/a/drafts', ['drafts'], true],
  ['/a/.notes/drafts/b.md', ['**/drafts/**'], true],
  ['/a/b.md', ['*.tmp', '', '['], false],
  ['/a/b.md', [], false],
])('exclusion of %s by %j', (path, patterns, expected) => {
  expect(pathExcluder(patterns)(path)).toBe(expected)
})

describe('files and folders', () => {
  const at = (name: string) => join(folder, name)

  test('links count where they may', async () => {
    // The link to a file is no file for isFile but is one for isFile2, so the two are not
    // interchangeable.
    expect([
      await isFile(at('linked')),
      await isFile2(at('linked')),
      await isDirectory2(at('linked-notes')),
    ]).toEqual([false, true, true])
    expect([await isMarkdownFile(at('linked')), await isMarkdownFile(at('dangling.md'))]).toEqual([
      true,
      false,
    ])
  })

  test('what can be run', async () => {
    const names = ['tool', 'page.htm', 'notes', 'missing']
    expect(await Promise.all(names.map((name) => isExecutableFile(at(name))))).toEqual([
      true,
      process.platform === 'win32',
      false,
      false,
    ])
  })

  test('paths that differ in letter case are the same only when they reach one file', async () => {
    writeFileSync(at('one.md'), '')
    expect(await isSamePath(at('./one.md'), at('x/../one.md'))).toBe(true)
    // Lengths differ, so the answer is false before any file is looked at.
    expect(await isSamePath(at('ONE.MD'), at('missing'))).toBe(false)
    // Elsewhere the disk usually ignores letter case: ONE.md would already be one.md, and linkSync
    // would fail with EEXIST.
    if (process.platform !== 'linux') return
    expect(await isSamePath(at('one.md'), at('ONE.md'))).toBe(false)
    // A hard link gives both names the same device and inode, which is what isSameFile compares.
    linkSync(at('one.md'), at('ONE.md'))
    expect(await isSamePath(at('one.md'), at('ONE.md'))).toBe(true)
  })

  test('what a path opens', async () => {
    for (const name of ['linked', 'notes/twice'])
      expect(await normalizeMarkdownPath(at(name))).toEqual({ isDir: false, path: at('C#.md') })
    expect(await normalizeMarkdownPath(at('notes'))).toEqual({ isDir: true, path: at('notes') })
    expect(await normalizeMarkdownPath(at('new note.md'))).toBeNull()
    expect(await normalizeCliMarkdownPath(at('new note.md'))).toEqual({
      isDir: false,
      path: at('new note.md'),
      allowMissing: true,
    })
    // From the command line a missing note is accepted only with a Markdown name in an existing
    // folder. Null means there is nothing to open, while "refused" is for something that is there
    // but cannot be opened as Markdown, broken links included.
    for (const name of ['new.png', 'no/new.md']) expect(await normalizeCliMarkdownPath(at(name))).toBeNull()
    for (const name of ['page.htm', 'dangling.md', 'circle.md'])
      expect(await normalizeCliMarkdownPath(at(name))).toBe('refused')
  })
})
