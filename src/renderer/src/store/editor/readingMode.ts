/*
 * Changes a tab between reading and editing through SET_READ_ONLY, which stops the tab's
 * auto-save, runs lock or unlock and hands a failure to rollBack. Both directions meet in
 * switchMode, where the main process answers before the tab and the view change. The tab's
 * modeChanging flag spans the whole course and holds off saves and a second switch.
 */
import { errorMessage } from '@quirelle/primitives'
import { subscribe } from '../../bus'
import { t } from '../../i18n'
import { log } from '../../log'
import { request } from '../../messages'
import { notification } from '../../notification'
import { scheduleWindowCheckpoint } from '../sessionActions'
import { applyReadOnly, prepareReading } from './documentMode'
import type { IFileState } from './documentState'
import type { createTabNotices } from './notices'
import type { createSaving } from './saving'
import type { Tabs } from './tabs'

/** Locks and unlocks tabs. The main process agrees first, so that no save is under way when a tab is locked. */
export function createReadingMode(
  { currentFile, findTab, flushActiveEditor }: Tabs,
  { cancelAutoSave, resumeAutoSave }: ReturnType<typeof createSaving>,
  { pushTabNotification }: ReturnType<typeof createTabNotices>,
) {
  const isCurrent = (tab: IFileState) => currentFile.value?.id === tab.id

  /** Resolves when the tab has the mode or has kept its own; never rejects. */
  async function SET_READ_ONLY(tabId: string, readOnly: boolean): Promise<void> {
    const tab = findTab(tabId)
    if (!tab || tab.modeChanging || tab.readOnly === readOnly) return
    // Set before the first await, so a second call made meanwhile ends at the check above.
    tab.modeChanging = true
    cancelAutoSave(tabId)
    try {
      await (readOnly ? lock(tab) : unlock(tab))
    } catch (error) {
      await rollBack(tab, error)
    } finally {
      tab.modeChanging = false
    }
  }

  async function lock(tab: IFileState): Promise<void> {
    if (isCurrent(tab)) {
      // This must come before the tab is read-only: text that arrives for a read-only tab is
      // dropped by LISTEN_FOR_CONTENT_CHANGE.
      flushActiveEditor()
      await prepareReading()
    }
    if ((await switchMode(tab, true)) && !tab.isSaved) showNotice(tab, t('readingMode.unsaved'))
  }

  async function unlock(tab: IFileState): Promise<void> {
    if (tab.pathname && !(await request('lv::confirm-editing', tab.pathname))) return
    if (!(await switchMode(tab, false))) return
    // The notice about unsaved changes no longer holds. It goes even when no new notice takes its
    // place below.
    tab.notifications = tab.notifications.filter(({ exclusiveType }) => exclusiveType !== 'reading_mode')
    if (resumeAutoSave(tab)) showNotice(tab, t('readingMode.resumed'))
  }

  /** False when the tab was closed meanwhile. */
  async function switchMode(tab: IFileState, readOnly: boolean): Promise<boolean> {
    await request('lv::set-document-read-only', tab.id, readOnly)
    // The tab may have been closed during the request; false then keeps lock and unlock from
    // showing a notice.
    if (!findTab(tab.id)) return false
    tab.readOnly = readOnly
    tab.isLockedByFile = false
    if (isCurrent(tab)) applyReadOnly(readOnly)
    scheduleWindowCheckpoint()
    return true
  }

  function showNotice(tab: IFileState, msg: string): void {
    pushTabNotification({ tabId: tab.id, msg, exclusiveType: 'reading_mode' })
  }

  async function rollBack(tab: IFileState, error: unknown): Promise<void> {
    // When the request failed, tab.readOnly still has the old mode, since switchMode sets it only
    // after the answer. View and main process are both brought back to it.
    if (isCurrent(tab)) applyReadOnly(tab.readOnly)
    // A second failure is only logged, so auto-save still resumes and the user still gets the
    // message.
    await request('lv::set-document-read-only', tab.id, tab.readOnly).catch(log.error)
    if (!tab.readOnly) resumeAutoSave(tab)
    void notification.notify({ title: t('readingMode.failed'), type: 'error', message: errorMessage(error) })
  }

  function toggle(): void {
    const tab = currentFile.value
    if (tab) desktopBridge.holdKeys(SET_READ_ONLY(tab.id, !tab.readOnly))
  }

  return {
    SET_READ_ONLY,

    LISTEN_FOR_READING_MODE() {
      subscribe('lv::toggle-read-only', toggle)
    },
  }
}
