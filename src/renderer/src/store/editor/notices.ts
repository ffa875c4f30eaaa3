/*
 * Keeps the notices in the tab's own notifications array and changes it in place, so a notice's
 * position there is its turn to be shown.
 */
import { t } from '../../i18n'
import { log } from '../../log'
import type { TabNotification } from './documentState'
import type { Tabs } from './tabs'

type NewTabNotification = Partial<TabNotification> & { readonly tabId: string; readonly msg: string }

/** The notices of the tabs. Each tab shows its first one; the others wait. A failure never waits. */
export function createTabNotices({ findTab }: Tabs) {
  function pushTabNotification({ tabId, msg, ...notice }: NewTabNotification): void {
    const tab = findTab(tabId)
    if (!tab) {
      log.warn(t('store.editor.tabNotFound'))
      return
    }
    const { showConfirm = false, style = 'info', exclusiveType = '', action = () => {} } = notice
    // Notices without a type are stored with '' too, so searching for '' would throw out an
    // unrelated one.
    const replaced = exclusiveType
      ? tab.notifications.findIndex((other) => other.exclusiveType === exclusiveType)
      : -1
    // Removal comes first so that the length below is right: of three notices one goes, and the
    // new one lands at index 2.
    if (replaced >= 0) tab.notifications.splice(replaced, 1)
    const place = style === 'crit' ? 0 : tab.notifications.length
    tab.notifications.splice(place, 0, { msg, showConfirm, style, exclusiveType, action })
  }

  return { pushTabNotification }
}
