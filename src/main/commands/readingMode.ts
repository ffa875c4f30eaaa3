/*
 * Answers pages that lock, unlock or forget a document, or ask whether editing may begin. Locks
 * are kept by `documentWrites` under the window's id and the document's, while the question about
 * editing depends on the file as it is on disk.
 */
import { basename } from 'node:path'
import type { Desktop, DesktopWindow } from 'shell'
import { documentWrites } from '../applicationState/documents/writeCoordinator'
import { disk } from '../filesystem'
import { t } from '../i18n'
import type { Preference } from '../preferences'

/** The main process's part in locking and unlocking documents. */
export function registerReadingModeRequests(
  { dialogs, messages }: Pick<Desktop, 'dialogs' | 'messages'>,
  preferences: Pick<Preference, 'getItem'>,
): void {
  messages.handle('lv::set-document-read-only', ({ window }, documentId, readOnly) => {
    // Types do not exist at run time, so what a page sends is checked before it changes a lock.
    if (typeof documentId !== 'string' || typeof readOnly !== 'boolean')
      throw new Error('Invalid document mode')
    return documentWrites.setReadOnly(window.id, documentId, readOnly)
  })
  messages.on('lv::forget-document', ({ window }, documentId) => documentWrites.forget(window.id, documentId))
  // The file is read again: a tab that was restored with a session does not know why it is locked.
  messages.handle('lv::confirm-editing', async ({ window }, pathname) => {
    const reading = { lineEnding: 'lf', autoGuessEncoding: preferences.getItem('autoGuessEncoding') } as const
    const read = await disk.readDocument(pathname, reading).catch(() => null)
    // A failed read gives null, and `!undefined` is true, so editing starts without a question.
    // Only a lossy file leads to the dialog.
    return !read?.file.isLossy || acceptsDamage(dialogs, window, pathname)
  })
}

async function acceptsDamage(
  dialogs: Desktop['dialogs'],
  window: DesktopWindow,
  pathname: string,
): Promise<boolean> {
  const { button } = await dialogs.showMessage(window, {
    type: 'warning',
    title: t('readingMode.title'),
    message: t('readingMode.damageMessage', { name: basename(pathname) }),
    detail: t('readingMode.damageDetail'),
    buttons: [t('dialog.cancel'), t('readingMode.editAnyway')],
    defaultButton: 0,
    cancelButton: 0,
  })
  // Button 0 is "cancel" and also the default, so only an explicit choice of button 1 unlocks the
  // file.
  return button === 1
}
