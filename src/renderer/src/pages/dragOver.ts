import { emitter } from '../bus'
import { useEditorStore } from '../store/editor'

/** Without further drag events for this long, the drag has left the window. */
const DRAG_END_MS = 300

/** Decides what may be dropped on the window; files are offered to the import dialog. */
export function watchDrags(): () => void {
  const editor = useEditorStore()
  let end: ReturnType<typeof setTimeout> | undefined

  const follow = (event: DragEvent) => {
    const { dataTransfer, target } = event
    const isOverDocument = target instanceof Element && target.closest('.pk-editor') !== null
    if (editor.currentFile?.readOnly && isOverDocument) {
      event.preventDefault()
      event.stopPropagation()
      if (dataTransfer) dataTransfer.dropEffect = 'none'
      return
    }
    if (!dataTransfer || dataTransfer.types.length === 0) return
    if (dataTransfer.types.includes('Files')) {
      const [item, ...others] = dataTransfer.items
      // A single image goes into the document.
      if (others.length > 0 || !item?.type.includes('image')) {
        event.preventDefault()
        clearTimeout(end)
        end = setTimeout(() => emitter.emit('importDialog', false), DRAG_END_MS)
        emitter.emit('importDialog', true)
      }
      dataTransfer.dropEffect = 'copy'
    } else if (!dataTransfer.types.includes('text/uri-list')) {
      event.stopPropagation()
      dataTransfer.dropEffect = 'none'
    }
  }
  window.addEventListener('dragover', follow)
  return () => {
    clearTimeout(end)
    window.removeEventListener('dragover', follow)
  }
}
