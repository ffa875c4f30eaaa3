import { lstat, realpath, stat } from 'node:fs/promises'
import path, { basename, dirname, isAbsolute, join, relative } from 'node:path'
import type { SidebarMove } from '#common/channels/project'
import { containsPath } from '#common/filesystem/paths'
import { codedError } from '../filesystem/errors'
import { requireFree } from './transfer'

export interface PreparedSidebarMove {
  readonly source: string
  readonly destination: string
  readonly isDirectory: boolean
  /** These two identify the item, whatever stands under its name later. */
  readonly device: bigint
  readonly inode: bigint
}

/** Rejects unless the item is a real file or folder below the root and can go into the target folder as it is. */
export async function prepareSidebarMove(root: string, request: SidebarMove): Promise<PreparedSidebarMove> {
  const { source, targetDirectory } = request
  const areAbsolute = [root, source, targetDirectory].every(
    (one) => typeof one === 'string' && isAbsolute(one),
  )
  if (!areAbsolute) throw invalidTarget()
  const [realRoot, realSource, realTarget, item, ownTarget] = await Promise.all([
    realpath(root),
    realpath(source),
    realpath(targetDirectory),
    lstat(source, { bigint: true }),
    lstat(targetDirectory, { bigint: true }),
  ])
  const isRootTarget = relative(root, targetDirectory) === ''
  // The root itself may be a link; nothing below it may.
  const target = isRootTarget ? await stat(targetDirectory, { bigint: true }) : ownTarget
  const isReachedByLink = (given: string, real: string) => relative(root, given) !== relative(realRoot, real)
  const isAllowed =
    (item.isFile() || item.isDirectory()) &&
    target.isDirectory() &&
    !isReachedByLink(source, realSource) &&
    !isReachedByLink(targetDirectory, realTarget) &&
    realSource !== realRoot &&
    containsPath(path, realRoot, realSource) &&
    containsPath(path, realRoot, realTarget) &&
    !containsPath(path, realSource, realTarget) &&
    dirname(realSource) !== realTarget
  if (!isAllowed) throw invalidTarget()
  if (item.dev !== target.dev) throw codedError('EXDEV', 'The target folder is on another volume')
  const destination = join(realTarget, basename(source))
  await requireFree(destination)
  return {
    source: realSource,
    destination,
    isDirectory: item.isDirectory(),
    device: item.dev,
    inode: item.ino,
  }
}

function invalidTarget(): Error {
  return codedError('ETARGET', 'The item cannot go there')
}
