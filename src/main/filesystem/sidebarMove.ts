import { basename } from 'node:path'
import type { DesktopWindow, Dialogs } from 'shell'
import type { SidebarMove, SidebarMoveResult } from '#common/channels/project'
import type { MessageKey } from '#common/i18n'
import type { PreparedSidebarMove } from '../diskProgram/sidebarMove'
import { t } from '../i18n'
import { confirm } from '../utils/confirm'
import { disk } from '.'
import { codedError, errorCode } from './errors'
import { failureInWords } from './failureWords'

interface SidebarMoveOperations {
  /** The path of the project root that the request names. */
  readonly root: string
  /** Throws to refuse the move. */
  checkAvailable(source: string, destination: string): void
  /** Runs `write` while the open documents below `source` follow it. */
  move(source: string, destination: string, write: () => Promise<void>): Promise<void>
}

/** What the user reads for a failure of the file system. */
const FAILURE_TEXTS: Readonly<Record<string, MessageKey>> = {
  ENOENT: 'sideBar.move.missing',
  EACCES: 'sideBar.move.permission',
  EPERM: 'sideBar.move.permission',
  EEXIST: 'sideBar.move.conflict',
  ENOTEMPTY: 'sideBar.move.conflict',
  EXDEV: 'sideBar.move.crossDevice',
  ETARGET: 'sideBar.move.invalidTarget',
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
    const prepared = await disk.prepareSidebarMove(operations.root, request)
    const { source, destination } = prepared
    operations.checkAvailable(source, destination)
    if (!(await confirmMove(dialogs, window, request.source, prepared))) return { status: 'canceled' }
    await operations.move(source, destination, async () => {
      // The dialog may have been open for hours.
      const now = await disk.prepareSidebarMove(operations.root, request)
      if (!isSameMove(now, prepared)) throw codedError('ETARGET', 'Something else stands there now')
      operations.checkAvailable(source, destination)
      await disk.renameWithoutReplacing(source, destination)
    })
    return { status: 'moved', destination }
  } catch (error) {
    const text = FAILURE_TEXTS[errorCode(error) ?? '']
    return { status: 'failed', message: text ? t(text) : failureInWords(error) }
  }
}

function isSameMove(a: PreparedSidebarMove, b: PreparedSidebarMove): boolean {
  return (
    a.source === b.source && a.destination === b.destination && a.device === b.device && a.inode === b.inode
  )
}

function confirmMove(
  dialogs: Dialogs,
  window: DesktopWindow,
  source: string,
  { destination, isDirectory }: PreparedSidebarMove,
): Promise<boolean> {
  const detail = t('sideBar.move.detail', { source, destination })
  return confirm(dialogs, window, {
    type: 'question',
    message: t('sideBar.move.question', { name: basename(source) }),
    detail: isDirectory ? `${detail}\n${t('sideBar.move.directoryContents')}` : detail,
    action: t('sideBar.move.confirm'),
  })
}
