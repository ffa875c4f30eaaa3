/*
 * Connects the engine's pictures with the rest of the application. The options answer the engine
 * when it needs an image stored, pasted or copied; receiveImages carries images and their progress
 * between the engine, the store and the bus; viewMedia sends pictures and diagrams to the viewer.
 * The last two return a function that undoes their subscriptions.
 */
import type { KivoOptions } from 'kivo'
import { watch } from 'vue'
import { emitter, subscribe } from '../../bus'
import {
  imageAction,
  notifyImageFailure,
  notifyPicturesLeftOut,
  reportedImageAction,
} from '../../services/images/imageActions'
import { beforeImageDrop } from '../../services/images/imageDrop'
import { useEditorStore } from '../../store/editor'
import { addPlaceholder } from '../../store/editor/imagePlaceholders'
import { scheduleWindowCheckpoint } from '../../store/sessionActions'
import { isMac, together } from '../../util'
import type { RenderedEditor } from './renderedEditor'

/**
 * The import runs on first use, and later calls get the same module.
 */
const loadClipboard = () => import('../../util/clipboard')

/** How the engine has images stored and copied. */
export const imageOptions: Partial<KivoOptions> = {
  imageAction,
  beforeImageDrop,
  // An empty string is the answer when the bridge does not confirm that the marker and the address
  // belong to a copied image.
  async clipboardImageAction({ src, marker }) {
    if (!(await desktopBridge.clipboard.isCopiedImage(marker, src))) return ''
    const { clipboardImagePath } = await loadClipboard()
    return reportedImageAction({ src: clipboardImagePath(src) })
  },
  async pastedPictureAction(src) {
    const picture = await desktopBridge.clipboard.readPastedPicture(src)
    return picture && reportedImageAction({ src: picture })
  },
  // Hands over a function and not the picture, so the PNG is read only when copyImageToClipboard
  // asks for it.
  async clipboardWriteImage(image) {
    const { copyImageToClipboard, readImagePng } = await loadClipboard()
    return copyImageToClipboard(() => readImagePng(image.src), image)
  },
}

export function receiveImages(editor: RenderedEditor): () => void {
  const { engine } = editor
  const { tabs } = useEditorStore()
  const folders = () => new Map(tabs.map(({ id, pathname }) => [id, pathname && path.dirname(pathname)]))
  return together([
    subscribe('invalidate-image-cache', () => editor.reloadImages()),
    // The addresses of a document that is moved count from its new place.
    watch(folders, (now, before) => {
      // The map is new at each run, so this is also reached when a tab is opened or a file
      // renamed. Only a known tab with another folder counts: /old/a.md to /new/a.md does,
      // /old/a.md to /old/b.md does not.
      const isMoved = [...now].some(([id, folder]) => before.has(id) && before.get(id) !== folder)
      if (isMoved) editor.reloadImages()
    }),
    engine.on('image-drop-error', notifyImageFailure),
    engine.on('pictures-left-out', notifyPicturesLeftOut),
    engine.on('image-storing', addPlaceholder),
    engine.on('image-stored', (image) => {
      // The record is brought up to date before others hear of the image and before the checkpoint
      // is scheduled.
      addPlaceholder(image)
      emitter.emit('image-stored', image)
      scheduleWindowCheckpoint()
    }),
    editor.command('screenshot-captured', (file) => {
      if (file) void engine.pasteImage(file)
    }),
  ])
}

/** Opens images and diagrams in the viewer, and closes it when their document leaves the view. */
export function viewMedia({ engine }: RenderedEditor): () => void {
  const store = useEditorStore()
  const showImage = (url: string) => emitter.emit('show-media', { kind: 'image', url })
  // Follows the events on the bus, so it also knows of media shown from elsewhere. Closing emits
  // null, which comes back through the subscription and makes a second close do nothing.
  let mayBeOpen = false
  const close = () => {
    if (mayBeOpen) emitter.emit('show-media', null)
  }

  return together([
    engine.on('preview-image', ({ data }) => showImage(data)),
    engine.on('format-click', (click) => {
      if (click.formatType === 'image' && (isMac ? click.event.metaKey : click.event.ctrlKey))
        showImage(click.data)
    }),
    engine.on('preview-diagram', ({ label, ...diagram }) => {
      // Read at the click, so the viewer gets the themes and the server that are set at that
      // moment.
      const { mermaidTheme, vegaTheme, plantumlServer, sequenceTheme } = engine.options
      const source = { ...diagram, mermaidTheme, vegaTheme, plantumlServer, sequenceTheme }
      emitter.emit('show-media', { kind: 'diagram', source, label: label ?? '' })
    }),
    subscribe('show-media', (media) => {
      mayBeOpen = media !== null
    }),
    watch([() => store.currentFile, () => store.isSourceMode], close),
    close,
  ])
}
