import '../../assets/styles/kit.css'
import { ElMessageBox } from 'element-plus/es/components/message-box/index'
import { t } from '../../i18n'

/** Whether the user wants to save the document before the image is stored. */
export function askToSave(): Promise<boolean> {
  return ElMessageBox.confirm(t('editor.imageDrop.saveMessage'), t('editor.imageDrop.saveTitle'), {
    confirmButtonText: t('dialog.save'),
    cancelButtonText: t('common.cancel'),
    closeOnClickModal: false,
    showClose: false,
  }).then(
    () => true,
    (reason: unknown) => {
      if (reason === 'cancel' || reason === 'close') return false
      throw reason
    },
  )
}
