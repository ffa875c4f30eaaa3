import { defineStore } from 'pinia'
import { PANDOC_ADDRESS } from '#common/addresses'
import { subscribe } from '../bus'
import { t } from '../i18n'
import { type NoticeOptions, notification } from '../notification'
import { useEditorStore } from './editor'

/** Shows the notices that the main process sends. */
export const useNotificationStore = defineStore('notification', () => {
  const editor = useEditorStore()

  const show = (notice: NoticeOptions) =>
    notification.notify({
      title: t('notifications.defaultTitle'),
      message: t('notifications.defaultMessage'),
      ...notice,
    })

  return {
    listenForNotification() {
      subscribe('lv::show-notification', (notice) => {
        // A file that the side bar asked for may be what failed: a click on it has to ask again.
        if (notice.type === 'error') editor.abandonSideBarOpen()
        void show(notice)
      })
      subscribe('lv::pandoc-not-exists', (notice) => {
        show({ ...notice, showConfirm: true }).then(
          () => desktopBridge.shell.openExternal(PANDOC_ADDRESS),
          () => {},
        )
      })
    },
  }
})
