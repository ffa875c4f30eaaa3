import { type Ref, ref, watchEffect } from 'vue'

/** Whether a setting names a folder that is not there. The empty path names none. */
export function useIsFolderMissing(folder: () => string): Readonly<Ref<boolean>> {
  const isMissing = ref(false)
  watchEffect(async () => {
    const asked = folder()
    const exists = !asked || (await fileUtils.isDirectory(asked).catch(() => false))
    if (asked === folder()) isMissing.value = !exists
  })
  return isMissing
}
