/*
 * Hands two messages of the main process to the notification service, and opens the Pandoc address
 * once the promise of that notice is fulfilled; a rejection does nothing.
 */
import { defineStore } from 'pinia'
import { PANDOC_ADDRESS } from '#common/addresses'
import { subscribe } from '../bus'
import { t } from '../i18n'
import { type NoticeOptions, notification } from '../notification'

/** Shows the notices that the main process sends. */
export const useNotificationStore = defineStore('notification', () => {
  // The notice is spread last, so its own title and message replace the defaults.
  const show = (notice: NoticeOptions) =>
    notification.notify({
      title: t('notifications.defaultTitle'),
      message: t('notifications.defaultMessage'),
      ...notice,
    })

  return {
    listenForNotification() {
      subscribe('lv::show-notification', (notice) => void show(notice))
      subscribe('lv::pandoc-not-exists', (notice) => {
        show({ ...notice, showConfirm: true }).then(
          () => desktopBridge.shell.openExternal(PANDOC_ADDRESS),
          () => {},
        )
      })
    },
  }
})
