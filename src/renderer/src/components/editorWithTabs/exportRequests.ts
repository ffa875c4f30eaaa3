import { subscribe } from '../../bus'
import { log } from '../../log'
import { useEditorStore } from '../../store/editor'
import { usePreferencesStore } from '../../store/preferences'
import type { RenderedEditor } from './renderedEditor'

/** Exports the document as it is at the moment of the request. Only the engine's options are used. */
export function handleExports({ engine }: RenderedEditor): () => void {
  return subscribe('export', (options) => {
    const document = useEditorStore().takeDocumentForExport()
    if (!document) return
    const job = {
      options,
      document,
      engine: { options: { ...engine.options } },
      dir: usePreferencesStore().textDirection,
    }
    const exported = import('../../services/export/handleExport').then(({ handleExport }) =>
      handleExport(job),
    )
    // What is typed next is the file's name.
    desktopBridge.holdKeys(exported.catch(log.error))
  })
}
