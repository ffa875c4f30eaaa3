import { watch } from 'vue'
import { useEditorStore } from '../store/editor'

/** The title of the window names its document, and marks it while it is not saved. */
export function followTitle(): () => void {
  const editor = useEditorStore()
  return watch(
    () => {
      const { currentFile } = editor
      return currentFile ? `${currentFile.isSaved ? '' : '● '}${currentFile.filename} – Quirelle` : 'Quirelle'
    },
    (title) => {
      document.title = title
    },
    { immediate: true },
  )
}
