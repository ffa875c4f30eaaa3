import { t } from '../i18n'
import { notification } from '.'

/** Confirming the notice shows the file in its folder. With `linksMedia` the file needs its pictures beside it. */
export function notifyExported(filePath: string, linksMedia = false): void {
  const key = linksMedia ? 'store.editor.exportLinkedMediaMessage' : 'store.editor.exportSuccessMessage'
  notification
    .notify({
      title: t('store.editor.exportSuccessTitle'),
      message: t(key, { name: path.basename(filePath) }),
      showConfirm: true,
    })
    .then(
      () => desktopBridge.shell.showItemInFolder(filePath),
      () => {},
    )
}
