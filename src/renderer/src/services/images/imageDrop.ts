import { log } from '../../log'
import { request } from '../../messages'
import { useEditorStore } from '../../store/editor'
import { usePreferencesStore } from '../../store/preferences'
import { isOnDisk, notifyImageFailure } from './imageActions'

let isAsking = false

/**
 * A document without a file has no folder for its images: the user may save it first. Returns nothing when the drop
 * can go on at once, and else whether it is to go on.
 */
export function beforeImageDrop(): Promise<boolean> | undefined {
  const { currentFile: tab } = useEditorStore()
  const { imageInsertAction, imagePreferRelativeDirectory } = usePreferencesStore()
  if (!tab || imageInsertAction !== 'folder' || !imagePreferRelativeDirectory || isOnDisk(tab))
    return undefined
  if (isAsking || !takesImages(tab.id)) return Promise.resolve(false)
  isAsking = true
  return offerToSave(tab.id)
    .catch((error: unknown) => {
      log.error('Unable to prepare image drop:', error)
      notifyImageFailure(error)
      return false
    })
    .finally(() => {
      isAsking = false
    })
}

async function offerToSave(id: string): Promise<boolean> {
  if ((await request('lv::dialog::save-before-image')) && takesImages(id)) {
    const result = await useEditorStore().FILE_SAVE({ waitForResult: true })
    if (!result || result.status === 'failed') return false
  }
  return takesImages(id)
}

function takesImages(id: string): boolean {
  const { currentFile: tab } = useEditorStore()
  return tab?.id === id && !tab.readOnly && !tab.modeChanging
}
