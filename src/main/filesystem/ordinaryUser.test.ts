/*
 * Has a child process without administrator rights save files through `writeFile`, and checks
 * which way it wrote, what the file holds afterwards and whether its owner, rights and neighbours
 * are as before. The module is bundled once into a temporary folder, from which `save` loads it in
 * a fresh Node process. A test makes a file with `ownFile`, alters its circumstances, and compares
 * what `accessTo` reports before and after the save.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import {
  chmodSync,
  chownSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { build } from 'rolldown'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'

const isRoot = process.getuid?.() === 0
/**
 * Without the program the status is null, and the cases with access lists are skipped.
 */
const hasAccessLists = spawnSync('setfacl', ['--version']).status === 0
const NOBODY = 65534
const SOMEBODY_ELSE = 12345

let home: string
beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'quirelle-user-'))
  // `mkdtempSync` lets nobody but the owner in, yet the child must still read the bundle once it
  // has become another user.
  chmodSync(home, 0o755)
  const output = { file: join(home, 'writeFile.mjs'), format: 'esm' } as const
  await build({ input: join(import.meta.dirname, 'writeFile.ts'), platform: 'node', output })
})
afterAll(() => {
  // One case takes the write permission from a folder, whose contents an ordinary user could then
  // not delete.
  execFileSync('chmod', ['-R', 'u+w', home])
  rmSync(home, { recursive: true })
})

/** Permissions mean nothing to the administrator, so the saving process gives those rights up. Returns how it wrote. */
function save(path: string, { text = 'new', sizeLimit = 'unlimited' } = {}): string {
  // The groups go before the user, because afterwards the right to change them is lost. By default
  // SIGXFSZ ends a process; with a listener, the write fails with EFBIG instead.
  const script = `
    const { writeFile } = await import(${JSON.stringify(join(home, 'writeFile.mjs'))})
    if (process.getuid() === 0) process.setgroups([]), process.setgid(${NOBODY}), process.setuid(${NOBODY})
    process.on('SIGXFSZ', () => {})
    let way = 'replaced'
    const beforeOverwrite = async () => { way = 'in place' }
    console.log(await writeFile(...process.argv.slice(1), { beforeOverwrite }).then(() => way, ({ code }) => code))`
  const command = [process.execPath, '--input-type=module', '-e', script, path, text]
  // The word after the script becomes `$0`, so `"$@"` starts with the path of Node. `exec` keeps
  // the limit.
  const limited = ['-c', `ulimit -f ${sizeLimit}; exec "$@"`, 'sh', ...command]
  return execFileSync('sh', limited, { encoding: 'utf8', cwd: home }).trim()
}

function ownFile(): string {
  const folder = join(mkdtempSync(join(home, 'case-')), 'notes')
  chmodSync(dirname(folder), 0o755)
  mkdirSync(folder)
  const path = join(folder, 'note.md')
  writeFileSync(path, 'old and long', { mode: 0o640 })
  // The child must own the folder too, or it could not replace the file there.
  if (isRoot) for (const own of [folder, path]) chownSync(own, NOBODY, NOBODY)
  return path
}

function accessTo(path: string) {
  const { uid, gid, mode, nlink } = statSync(path)
  const list = hasAccessLists ? execFileSync('getfacl', ['-pn', path], { encoding: 'utf8' }) : ''
  // The names in the folder reveal a temporary file that was left behind.
  return { uid, gid, mode, nlink, list, beside: readdirSync(dirname(path)) }
}

const allow = (path: string, ...options: string[]) =>
  execFileSync('setfacl', [...options, '-m', `u:${SOMEBODY_ELSE}:rw`, path])

function giveAway(path: string): void {
  chownSync(path, SOMEBODY_ELSE, SOMEBODY_ELSE)
  chmodSync(path, 0o666)
}

function shareFolder(path: string): void {
  giveAway(path)
  // In a sticky folder only the owner of a file or of the folder may replace the file, so the
  // child must own neither.
  chownSync(dirname(path), 0, 0)
  chmodSync(dirname(path), 0o1777)
}

describe.runIf(process.platform !== 'win32')('an ordinary user', () => {
  // Only the administrator can make files of other people.
  test.for<[string, boolean, (path: string) => unknown, string]>([
    ['of their own', true, () => {}, 'replaced'],
    ['in a folder that is not writable', true, (path) => chmodSync(dirname(path), 0o555), 'in place'],
    ['with a second name', true, (path) => linkSync(path, `${path}.link`), 'in place'],
    ['of somebody else', isRoot, giveAway, 'in place'],
    ['of somebody else in a sticky folder', isRoot, shareFolder, 'in place'],
    ['of a group that they are not in', isRoot, (path) => chownSync(path, NOBODY, SOMEBODY_ELSE), 'in place'],
    ['with an access list', hasAccessLists, (path) => allow(path), 'in place'],
    ['in a folder that hands a list down', hasAccessLists, (path) => allow(dirname(path), '-d'), 'in place'],
  ])('saves a file %s, and changes nothing but its text', ([, isPossible, arrange, way], { skip }) => {
    skip(!isPossible)
    const path = ownFile()
    arrange(path)
    const access = accessTo(path)
    expect(save(path)).toBe(way)
    expect(readFileSync(path, 'utf8')).toBe('new')
    expect(accessTo(path)).toEqual(access)
  })

  test.each([
    ['is write-protected', (path: string) => chmodSync(path, 0o444), 'EACCES'],
    ['finds no room in its place', (path: string) => linkSync(path, `${path}.link`), 'EFBIG'],
  ])('keeps the old text of a file that %s', (_, arrange, code) => {
    const path = ownFile()
    arrange(path)
    // The second name makes the save go in place, where 10,000 bytes exceed 4 blocks of at most
    // 1024 bytes.
    expect(save(path, { text: 'n'.repeat(10_000), sizeLimit: '4' })).toBe(code)
    expect(readFileSync(path, 'utf8')).toBe('old and long')
  })
})
