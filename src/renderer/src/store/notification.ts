import { defineStore } from 'pinia'
import { t } from '../i18n'
import { listen } from '../messages'
import { notification } from '../services/notification'
import { useEditorStore } from './editor'

/** Shows what the main process has to say. */
export const useNotificationStore = defineStore('notification', () => {
  const editor = useEditorStore()

  return {
    listenForNotification() {
      listen('lv::show-notification', (notice) => {
        // A file that the side bar asked for may be what failed: a click on it has to ask again.
        if (notice.type === 'error') editor.SETTLE_SIDEBAR_OPEN()
        void notification.notify({
          title: t('notifications.defaultTitle'),
          message: t('notifications.defaultMessage'),
          ...notice,
        })
      })
    },
  }
})
