import { readdir } from 'node:fs/promises'
import { userInfo } from 'node:os'
import { basename, join, parse } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Desktop } from '../desktop'
import { onDisk } from '../diskTasks'
import type { Place, Start } from '../overlay/drawn'
import type { Words } from '../words/words'

const PATIENCE_MS = 2000

/** The folders and disks that a chooser offers at its side. What does not exist is left out. */
export async function findPlaces(desktop: Desktop, words: Words): Promise<Place[]> {
  const home = desktop.folder('home')
  const candidates: Place[] = [
    place('home', home),
    place('desktop', join(home, 'Desktop')),
    place('documents', desktop.folder('documents')),
    place('downloads', desktop.folder('downloads')),
    place('pictures', desktop.folder('pictures')),
    ...(await findDisks(home, words)),
  ]
  const exist = await Promise.all(candidates.map(({ path }) => isThere(path)))
  return candidates.filter(
    ({ path }, index) => exist[index] && candidates.findIndex((other) => other.path === path) === index,
  )
}

/** A disk that does not respond is not offered. */
async function isThere(path: string): Promise<boolean> {
  return (await inTime(onDisk().isFolder(path))) ?? false
}

/** Null when the disk does not respond. */
function inTime<Result>(answer: Promise<Result>): Promise<Result | null> {
  return Promise.race([answer.catch(() => null), wait(PATIENCE_MS, null, { ref: false })])
}

/** Where a chooser begins: at its default path, or else in the first of the other folders whose disk responds. */
export async function findStart(
  defaultPath: string,
  folders: readonly [string, ...string[]],
): Promise<Start> {
  const name = basename(defaultPath)
  const starts = [
    onDisk().startAt(defaultPath, folders[0]),
    ...folders.map(async (folder) => ({ ...(await onDisk().startAt('', folder)), name })),
  ].map(inTime)
  for (const start of starts) {
    const found = await start
    if (found) return found
  }
  return { folder: parse(folders[0]).root, name }
}

/** The system names its folders in the user's language. */
function place(kind: Place['kind'], path: string): Place {
  return { kind, path, name: basename(path) || path }
}

async function findDisks(home: string, words: Words): Promise<Place[]> {
  if (process.platform === 'win32') {
    return [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => place('disk', `${letter}:\\`))
  }
  const { username } = userInfo()
  const parents =
    process.platform === 'darwin' ? ['/Volumes'] : [`/media/${username}`, `/run/media/${username}`]
  const mounted = await Promise.all(
    parents.map(async (parent) => {
      const names = await readdir(parent).catch(() => [])
      return names.map((name) => place('disk', join(parent, name)))
    }),
  )
  return [{ kind: 'disk', path: parse(home).root, name: words.computer }, ...mounted.flat()]
}
