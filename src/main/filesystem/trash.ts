import { basename } from 'node:path'
import type { Desktop, DesktopWindow } from 'shell'
import { t } from '../i18n'
import { confirm } from '../utils/confirm'
import { failingInWords } from './failureWords'

/** Resolves to whether the item went to the trash; rejects when the user agreed but the system refused. */
export async function confirmAndTrashItem(
  { dialogs, system }: Pick<Desktop, 'dialogs' | 'system'>,
  window: DesktopWindow | null,
  path: string,
): Promise<boolean> {
  const isConfirmed = await confirm(dialogs, window, {
    type: 'warning',
    message: t('dialog.moveToTrash', { name: basename(path) }),
    action: t('contextMenu.sideBar.moveToTrash'),
  })
  if (!isConfirmed) return false
  await failingInWords(system.moveToTrash(path))
  return true
}
