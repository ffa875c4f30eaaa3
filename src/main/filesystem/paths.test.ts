/*
 * Checks how links and paths are turned into files: where a link leads, which names are dangerous
 * or excluded, what kind of file a path reaches, and what it opens. The tests share one temporary
 * folder, filled before the first of them with files and symbolic links, so a name that stands for
 * a missing file must not be created by another test.
 */
import { linkSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { isDangerousExecutableFile } from '#common/filesystem/paths'
import { isDirectory2, isExecutableFile, isFile, isFile2, isMarkdownFile } from './files'
import { normalizeCliMarkdownPath, normalizeMarkdownPath } from './markdownPath'
import { isSamePathSync, pathExcluder, resolveLocalLinkTarget } from './paths'

let folder: string
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
  writeFileSync(join(folder, 'C#.md'), '')
  writeFileSync(join(folder, 'tool'), '', { mode: 0o755 })
  writeFileSync(join(folder, 'page.htm'), '')
  mkdirSync(join(folder, 'notes'))
  symlinkSync('C#.md', join(folder, 'linked'))
  symlinkSync('notes', join(folder, 'linked-notes'))
  // The target counts from `notes`, so this link reaches `C#.md` in two steps, by way of `linked`.
  symlinkSync('../linked', join(folder, 'notes', 'twice'))
  symlinkSync('missing.md', join(folder, 'dangling.md'))
  // A link to itself exists for `lstat`, but following it fails.
  symlinkSync('circle.md', join(folder, 'circle.md'))
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

// Only the link is decoded, not its folder, and the anchor stays encoded. A malformed escape
// leaves the whole name as it is, and a leading "#" starts no anchor.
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
])('the link %s in %s', (link, dirname, pathname, anchor) => {
  expect(resolveLocalLinkTarget(link, dirname)).toEqual({ pathname, anchor })
})

// Split at the sign, the link would lead to `C` with the anchor `.md`.
test('a "#" that belongs to an existing file stays in its name', () => {
  expect(resolveLocalLinkTarget('C#.md', folder)).toEqual({ pathname: join(folder, 'C#.md'), anchor: '' })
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
  // The last name holds a long run of blanks that is not at its end. A pattern that tried each
  // blank as the start of a trailing run would take about 5 billion steps.
  const harmless = ['note.md.', 'photo.png ', 'page.htm', 'README', '', `a${' '.repeat(100_000)}b`]
  expect(dangerous.filter((path) => !isDangerousExecutableFile(path))).toEqual([])
  expect(harmless.filter(isDangerousExecutableFile)).toEqual([])
})

// A pattern without a slash applies to the last name of the path, `**` also passes through folders
// with a leading dot, and an empty or broken pattern excludes nothing.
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

  test('links count where they may', () => {
    expect([isFile(at('linked')), isFile2(at('linked')), isDirectory2(at('linked-notes'))]).toEqual([
      false,
      true,
      true,
    ])
    // The target decides, not the name of the link: `linked` has no extension but leads to
    // Markdown, while `dangling.md` leads nowhere.
    expect([isMarkdownFile(at('linked')), isMarkdownFile(at('dangling.md'))]).toEqual([true, false])
  })

  test('what can be run', () => {
    // A folder usually has execute bits as well, but they only allow entering it.
    expect(['tool', 'page.htm', 'notes', 'missing'].map((name) => isExecutableFile(at(name)))).toEqual([
      true,
      process.platform === 'win32',
      false,
      false,
    ])
  })

  test('paths that differ in letter case are the same only when they reach one file', () => {
    writeFileSync(at('one.md'), '')
    expect(isSamePathSync(at('./one.md'), at('x/../one.md'))).toBe(true)
    expect(isSamePathSync(at('ONE.MD'), at('missing'))).toBe(false)
    // Elsewhere the disk may ignore letter case; `ONE.md` would then exist already, and the link
    // could not be made.
    if (process.platform !== 'linux') return
    expect(isSamePathSync(at('one.md'), at('ONE.md'))).toBe(false)
    linkSync(at('one.md'), at('ONE.md'))
    expect(isSamePathSync(at('one.md'), at('ONE.md'))).toBe(true)
  })

  test('what a path opens', () => {
    for (const name of ['linked', 'notes/twice'])
      expect(normalizeMarkdownPath(at(name))).toEqual({ isDir: false, path: at('C#.md') })
    expect(normalizeMarkdownPath(at('notes'))).toEqual({ isDir: true, path: at('notes') })
    expect(normalizeMarkdownPath(at('new note.md'))).toBeNull()
    expect(normalizeCliMarkdownPath(at('new note.md'))).toEqual({
      isDir: false,
      path: at('new note.md'),
      allowMissing: true,
    })
    // The last two exist as links, so they are not taken for documents to be made, although their
    // targets cannot be reached.
    for (const name of ['new.png', 'no/new.md', 'page.htm', 'dangling.md', 'circle.md'])
      expect(normalizeCliMarkdownPath(at(name))).toBeNull()
  })
})
