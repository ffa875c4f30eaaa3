/*
 * Wraps a preferences update so that a caller can show that it is running or has failed, and hands
 * on the new record once it is persisted.
 */
import { ref } from 'vue'
import type { Preferences } from '#common/preferences/schema'
import type { PreferenceUpdateResult } from '#common/types/preferences'
import { log } from '../../log'
import { returnFocus } from '../common/controls'

export type UpdatePreferences = (patch: Partial<Preferences>) => Promise<PreferenceUpdateResult>

/** For settings that are shown only once they are on disk. One save runs at a time; a second is dropped. */
export function useConfirmedSave(update: UpdatePreferences, onPersisted: (record: Preferences) => void) {
  const isBusy = ref(false)
  const hasFailed = ref(false)

  async function save(patch: Partial<Preferences>): Promise<void> {
    if (isBusy.value) return
    // Remembered before `isBusy` changes, because a control that is disabled meanwhile loses the
    // focus.
    const focused = document.activeElement
    isBusy.value = true
    hasFailed.value = false
    try {
      const result = await update(patch)
      // A status other than `persisted` counts as a failure, just as a thrown error does.
      if (result.status === 'persisted') onPersisted(result.preferences)
      else hasFailed.value = true
    } catch (error) {
      log.error('The preferences could not be saved', error)
      hasFailed.value = true
    }
    // Busy ends before the focus goes back, since a disabled control could not take it.
    isBusy.value = false
    await returnFocus(focused)
  }

  return { isBusy, hasFailed, save }
}
