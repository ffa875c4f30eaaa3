import { t } from '../../i18n'
import { log } from '../../log'
import type { TabNotification } from './documentState'
import type { Tabs } from './tabs'

export type NewTabNotification = Partial<TabNotification> & { readonly tabId: string; readonly msg: string }

/** The notices of the tabs. Each tab shows its first one; the others wait. */
export function createTabNotices({ findTab }: Tabs) {
  function pushTabNotification({ tabId, msg, ...notice }: NewTabNotification): void {
    const tab = findTab(tabId)
    if (!tab) {
      log.warn(t('store.editor.tabNotFound'))
      return
    }
    const { showConfirm = false, style = 'info', exclusiveType = '', action = () => {} } = notice
    const replaced = exclusiveType
      ? tab.notifications.findIndex((other) => other.exclusiveType === exclusiveType)
      : -1
    if (replaced >= 0) tab.notifications.splice(replaced, 1)
    tab.notifications.push({ msg, showConfirm, style, exclusiveType, action })
  }

  return { pushTabNotification }
}
