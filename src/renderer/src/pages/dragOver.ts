import { isImageDrag } from 'kivo'
import { emitter } from '../bus'
import { send } from '../messages'
import { useEditorStore } from '../store/editor'

/** Without further drag events for this long, the drag has left the window. */
const DRAG_END_MS = 300

/** Decides what may be dropped on the window. Files can be dropped anywhere while the import dialog invites them. */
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
      // A single image goes into the document, which has taken the event then.
      if (event.defaultPrevented) return
      event.preventDefault()
      const isImage = isImageDrag(dataTransfer)
      dataTransfer.dropEffect = isImage ? 'none' : 'copy'
      if (isImage) return
      clearTimeout(end)
      end = setTimeout(() => emitter.emit('importDialog', false), DRAG_END_MS)
      emitter.emit('importDialog', true)
    } else if (!dataTransfer.types.includes('text/uri-list')) {
      event.stopPropagation()
      dataTransfer.dropEffect = 'none'
    }
  }
  const drop = (event: DragEvent) => {
    const { dataTransfer, target } = event
    // The source view leaves files to the window, too, but has to keep their text out of its own.
    const isTaken = event.defaultPrevented && !(target instanceof Element && target.closest('.cm-editor'))
    if (isTaken || !dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    send(
      'lv::window::drop',
      Array.from(dataTransfer.files, (file) => desktopBridge.fileDrop.getPathForFile(file)),
    )
  }
  // A drop can follow as soon as the pointer has entered an element.
  window.addEventListener('dragenter', follow)
  window.addEventListener('dragover', follow)
  window.addEventListener('drop', drop)
  return () => {
    clearTimeout(end)
    window.removeEventListener('dragenter', follow)
    window.removeEventListener('dragover', follow)
    window.removeEventListener('drop', drop)
  }
}
