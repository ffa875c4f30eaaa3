import { execFileSync, spawnSync } from 'node:child_process'
import {
  chmodSync,
  chownSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'

/** Permissions mean nothing to the administrator, whose tests save as `NOBODY`. */
export const isRoot = process.getuid?.() === 0
export const NOBODY = 65534
const SOMEBODY_ELSE = 12345
const hasAccessLists = spawnSync('setfacl', ['--version']).status === 0
const NO_OTHERS = isRoot ? '' : 'Only the administrator can make files of other people'
const NO_LISTS = hasAccessLists ? '' : 'setfacl is not installed'

/** Each case names what this machine lacks to set it up, if anything, and how its file is written. */
export const FILE_CASES: readonly (readonly [
  name: string,
  lack: string,
  arrange: (path: string) => unknown,
  way: string,
])[] = [
  ['of their own', '', () => {}, 'replaced'],
  ['in a folder that is not writable', '', (path) => chmodSync(dirname(path), 0o555), 'in place'],
  ['with a second name', '', (path) => linkSync(path, `${path}.link`), 'in place'],
  ['of somebody else', NO_OTHERS, giveAway, 'in place'],
  ['of somebody else in a sticky folder', NO_OTHERS, shareFolder, 'in place'],
  [
    'of a group that they are not in',
    NO_OTHERS,
    (path) => chownSync(path, NOBODY, SOMEBODY_ELSE),
    'in place',
  ],
  ['with an access list', NO_LISTS, (path) => allow(path), 'in place'],
  ['in a folder that hands a list down', NO_LISTS, (path) => allow(dirname(path), '-d'), 'in place'],
]

/** A new file of the ordinary user, in a folder of its own below `home`. */
export function ownFile(home: string, name = 'note.md'): string {
  const folder = join(mkdtempSync(join(home, 'case-')), 'notes')
  chmodSync(dirname(folder), 0o755)
  mkdirSync(folder)
  const path = join(folder, name)
  writeFileSync(path, 'old and long', { mode: 0o640 })
  if (isRoot) for (const own of [folder, path]) chownSync(own, NOBODY, NOBODY)
  return path
}

/** What a save must leave as it is. */
export function accessTo(path: string) {
  const { uid, gid, mode, nlink } = statSync(path)
  const list = hasAccessLists ? execFileSync('getfacl', ['-pn', path], { encoding: 'utf8' }) : ''
  return { uid, gid, mode, nlink, list, beside: readdirSync(dirname(path)) }
}

function allow(path: string, ...options: string[]): void {
  execFileSync('setfacl', [...options, '-m', `u:${SOMEBODY_ELSE}:rw`, path])
}

function giveAway(path: string): void {
  chownSync(path, SOMEBODY_ELSE, SOMEBODY_ELSE)
  chmodSync(path, 0o666)
}

function shareFolder(path: string): void {
  giveAway(path)
  chownSync(dirname(path), 0, 0)
  chmodSync(dirname(path), 0o1777)
}
