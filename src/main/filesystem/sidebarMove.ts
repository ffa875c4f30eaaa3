import { lstat, realpath, stat } from 'node:fs/promises'
import path, { basename, dirname, isAbsolute, join, relative } from 'node:path'
import type { DesktopWindow, Dialogs } from 'shell'
import type { SidebarMove, SidebarMoveResult } from '#common/channels/project'
import { containsPath } from '#common/filesystem/paths'
import type { MessageKey } from '#common/i18n'
import { t } from '../i18n'
import { codedError, errorCode } from './errors'
import { failureInWords } from './failureWords'
import { renameWithoutReplacing, requireFree } from './transfer'

interface SidebarMoveOperations {
  /** The path of the project root that the request names. */
  readonly root: string
  /** Throws to refuse the move. */
  checkAvailable(source: string, destination: string): void
  /** Runs `write` while the open documents below `source` follow it. */
  move(source: string, destination: string, write: () => Promise<void>): Promise<void>
}

interface PreparedSidebarMove {
  readonly source: string
  readonly destination: string
  readonly isDirectory: boolean
  /** These two identify the item, whatever stands under its name later. */
  readonly device: bigint
  readonly inode: bigint
}

/** What the user reads for a failure of the file system. */
const FAILURE_TEXTS: Readonly<Record<string, MessageKey>> = {
  ENOENT: 'sideBar.move.missing',
  EACCES: 'sideBar.move.permission',
  EPERM: 'sideBar.move.permission',
  EEXIST: 'sideBar.move.conflict',
  ENOTEMPTY: 'sideBar.move.conflict',
  EXDEV: 'sideBar.move.crossDevice',
}

/**
 * Moves a file or folder into another folder of the same project root, after the user has agreed. Never rejects: a
 * failure is part of the result, in words for the user.
 */
export async function confirmAndMoveSidebarItem(
  dialogs: Dialogs,
  window: DesktopWindow,
  request: SidebarMove,
  operations: SidebarMoveOperations,
): Promise<SidebarMoveResult> {
  try {
    const prepared = await prepareSidebarMove(operations.root, request)
    const { source, destination } = prepared
    operations.checkAvailable(source, destination)
    if (!(await confirm(dialogs, window, request.source, prepared))) return { status: 'canceled' }
    await operations.move(source, destination, async () => {
      // The dialog may have been open for hours.
      const now = await prepareSidebarMove(operations.root, request)
      if (!isSameMove(now, prepared)) throw invalidTarget()
      operations.checkAvailable(source, destination)
      await renameWithoutReplacing(source, destination)
    })
    return { status: 'moved', destination }
  } catch (error) {
    const text = FAILURE_TEXTS[errorCode(error) ?? '']
    return { status: 'failed', message: text ? t(text) : failureInWords(error) }
  }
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
  return new Error(t('sideBar.move.invalidTarget'))
}

function isSameMove(a: PreparedSidebarMove, b: PreparedSidebarMove): boolean {
  return (
    a.source === b.source && a.destination === b.destination && a.device === b.device && a.inode === b.inode
  )
}

async function confirm(
  dialogs: Dialogs,
  window: DesktopWindow,
  source: string,
  { destination, isDirectory }: PreparedSidebarMove,
): Promise<boolean> {
  const detail = t('sideBar.move.detail', { source, destination })
  const { button } = await dialogs.showMessage(window, {
    type: 'question',
    message: t('sideBar.move.question', { name: basename(source) }),
    detail: isDirectory ? `${detail}\n${t('sideBar.move.directoryContents')}` : detail,
    buttons: [t('sideBar.move.confirm'), t('dialog.cancel')],
    defaultButton: 1,
    cancelButton: 1,
  })
  return button === 0
}
