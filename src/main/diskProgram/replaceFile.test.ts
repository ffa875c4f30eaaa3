/*
 * Checks that writing a file leaves either the complete new content or the old one, with
 * permissions, tags and links treated as promised and no temporary file left over. Each test has a
 * fresh folder. The file system modules are wrapped in spies that run the real functions, so a
 * test can bend a single call, such as the clock of a disk, and afterEach restores it.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
  watch,
  writeFileSync,
} from 'node:fs'
import { lstat, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { replaceFileSync } from './replaceFile'
import { writeFile } from './writeFile'

// Exports of a module cannot be spied on one by one, so the whole module is wrapped. Calls still
// reach the disk unless a test says otherwise.
vi.mock('node:fs', { spy: true })
vi.mock('node:fs/promises', { spy: true })

const hasAttributes = process.platform === 'linux' && spawnSync('setfattr', ['--version']).status === 0

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirelle-test-'))
})
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true, force: true })
})

describe('writing a file', () => {
  test('replaces it, keeps its permissions and leaves nothing beside it', async () => {
    const path = join(folder, 'note.md')
    writeFileSync(path, 'old')
    chmodSync(path, 0o600)
    await writeFile(path, 'new')
    expect(readFileSync(path, 'utf8')).toBe('new')
    expect(readdirSync(folder)).toEqual(['note.md'])
    if (process.platform !== 'win32') expect(statSync(path).mode & 0o777).toBe(0o600)
  })

  test.runIf(hasAttributes).each([
    ['however often it is written', 1],
    ['also on a disk whose clock counts seconds', 1000],
  ])('keeps its tags, %s', async (_, tickMs) => {
    // Rounds the change time down to whole ticks: with 1000, a time of 1234567 becomes 1234000.
    // Changes within one second then look simultaneous.
    for (const read of [lstat, stat])
      vi.mocked(read).mockImplementation(async (path) => {
        const stats = lstatSync(path)
        return Object.assign(stats, { ctimeMs: Math.floor(stats.ctimeMs / tickMs) * tickMs })
      })
    const path = join(folder, 'note.md')
    writeFileSync(path, 'old')
    const tag = (name: string) => execFileSync('setfattr', ['-n', 'user.xdg.tags', '-v', name, path])
    const tagOf = () =>
      execFileSync('getfattr', ['--absolute-names', '--only-values', '-n', 'user.xdg.tags', path], {
        encoding: 'utf8',
      })
    // A write that finds no attributes is remembered by rememberWithout. Two such writes come
    // first, so that the tag set afterwards must be noticed in spite of what is remembered.
    await writeFile(path, 'untagged')
    await writeFile(path, 'still untagged')
    // Nobody tags a file within the same tick of the disk's clock.
    await wait(20)
    tag('work')
    for (const text of ['new', 'newer', 'without watches']) {
      // The system can run out of watches; the tag has to survive without one too.
      if (text === 'without watches')
        vi.mocked(watch).mockImplementationOnce(() => {
          throw new Error('no watches left')
        })
      await writeFile(path, text)
      expect([readFileSync(path, 'utf8'), tagOf()]).toEqual([text, 'work'])
    }
  })

  test('makes missing folders', async () => {
    await writeFile(join(folder, 'a', 'b', 'page.pdf'), Buffer.from([0, 255]))
    expect(readFileSync(join(folder, 'a', 'b', 'page.pdf'))).toEqual(Buffer.from([0, 255]))
  })

  // The columns are where the link leads, the file known from opening, and what the link's target
  // holds afterwards. Only when the first two agree is the target written; otherwise the link
  // itself gives way to a file and the target stays as it was, or absent.
  test.each([
    ['the file that was opened through it', 'a.md', 'a.md', 'new'],
    ['that file, also when it has gone', 'gone.md', 'gone.md', 'new'],
    ['no other file', 'a.md', undefined, 'old'],
    ['no file that it leads to now', 'a.md', 'gone.md', 'old'],
    ['nothing that is not there', 'gone.md', undefined, null],
  ])('through a link reaches %s', async (_, target, opened, expected) => {
    const [link, file] = [join(folder, 'link.md'), join(folder, target)]
    writeFileSync(join(folder, 'a.md'), 'old')
    symlinkSync(target, link)
    // The opened file is compared as text with a fully resolved path, and the temporary folder may
    // itself be reached through a link.
    await writeFile(link, 'new', { openedFile: opened && join(realpathSync(folder), opened) })
    expect(existsSync(file) ? readFileSync(file, 'utf8') : null).toBe(expected)
    // This holds in both outcomes; the next line tells whether the link is still one.
    expect(readFileSync(link, 'utf8')).toBe('new')
    expect(lstatSync(link).isSymbolicLink()).toBe(expected === 'new')
  })

  test('takes a name as long as the system allows', async () => {
    // 252 letters and ".md" make 255, the usual limit, so a temporary name made by lengthening
    // this one would fail.
    const name = `${'n'.repeat(252)}.md`
    await writeFile(join(folder, name), 'text')
    expect(readdirSync(folder)).toEqual([name])
  })

  test('refuses a folder and leaves nothing behind', async () => {
    await expect(writeFile(folder, 'text')).rejects.toMatchObject({ code: 'EISDIR' })
    expect(readdirSync(folder)).toEqual([])
  })

  test.runIf(process.platform === 'linux')(
    'leaves the old file when the disk takes only a part',
    async () => {
      const path = join(folder, 'note.md')
      writeFileSync(path, 'old')
      await withFileSizeLimit(4096, async () => {
        const text = 'n'.repeat(10_000)
        // EFBIG is not among the codes after which replaceFile turns to writing in place, so the
        // error reaches the caller and the old file stays untouched.
        await expect(writeFile(path, text)).rejects.toMatchObject({ code: 'EFBIG' })
        expect(() => replaceFileSync(path, text)).toThrow('EFBIG')
      })
      expect(readFileSync(path, 'utf8')).toBe('old')
      expect(readdirSync(folder)).toEqual(['note.md'])
    },
  )
})

/** The system then takes the first bytes of a long write and refuses the rest, as a full disk does. */
async function withFileSizeLimit(bytes: number, work: () => Promise<void>): Promise<void> {
  // The colon after the value sets only the soft limit. The hard one stays, so the soft one can be
  // raised again.
  const setLimit = (limit: string) =>
    execFileSync('prlimit', [`--fsize=${limit}:`, '--pid', `${process.pid}`])
  const ignore = () => {}
  // Without a listener this signal ends the process. It has to be in place before the limit is
  // set, and is removed only after the limit is lifted.
  process.on('SIGXFSZ', ignore)
  setLimit(`${bytes}`)
  try {
    await work()
  } finally {
    setLimit('unlimited')
    process.off('SIGXFSZ', ignore)
  }
}
