import { basename } from 'node:path'
import type { Desktop, DesktopWindow } from 'shell'
import { failingInWords } from '../filesystem/failureWords'
import { t } from '../i18n'

const CONFIRM_BUTTON_ID = 0
const CANCEL_BUTTON_ID = 1

/** Resolves to whether the item went to the trash; rejects when the user agreed but the system refused. */
export async function confirmAndTrashItem(
  { dialogs, system }: Pick<Desktop, 'dialogs' | 'system'>,
  window: DesktopWindow | null,
  path: string,
): Promise<boolean> {
  const { button } = await dialogs.showMessage(window, {
    type: 'warning',
    message: t('dialog.moveToTrash', { name: basename(path) }),
    buttons: [t('contextMenu.sideBar.moveToTrash'), t('dialog.cancel')],
    defaultButton: CANCEL_BUTTON_ID,
    cancelButton: CANCEL_BUTTON_ID,
  })
  if (button !== CONFIRM_BUTTON_ID) return false
  await failingInWords(system.moveToTrash(path))
  return true
}
