import type { DialogParent, Dialogs, MessageBox } from 'shell'
import { t } from '../i18n'

interface Question extends Pick<MessageBox, 'type' | 'message' | 'detail'> {
  /** What the button says that agrees. */
  readonly action: string
}

/** Asks before something that cannot be taken back, or may not be meant. Enter declines, as Escape does. */
export async function confirm(
  dialogs: Dialogs,
  parent: DialogParent,
  { action, ...question }: Question,
): Promise<boolean> {
  const { button } = await dialogs.showMessage(parent, {
    ...question,
    buttons: [action, t('dialog.cancel')],
    defaultButton: 1,
    cancelButton: 1,
  })
  return button === 0
}
