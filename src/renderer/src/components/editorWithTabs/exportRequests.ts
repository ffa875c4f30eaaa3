import { subscribe } from '../../bus'
import { log } from '../../log'
import { useEditorStore } from '../../store/editor'
import { usePreferencesStore } from '../../store/preferences'
import { together } from '../../util'
import type { RenderedEditor } from './renderedEditor'

/** Exports the document as it is at the moment of the request. Only the engine's options are used. */
export function handleExports({ engine }: RenderedEditor): () => void {
  const takeJob = () => {
    const document = useEditorStore().takeDocumentForExport()
    const dir = usePreferencesStore().textDirection
    return document && { document, engine: { options: { ...engine.options } }, dir }
  }
  // What is typed next is the file's name.
  const holdKeys = (exported: Promise<void>) => desktopBridge.holdKeys(exported.catch(log.error))
  return together([
    subscribe('export', (options) => {
      const job = takeJob()
      if (job)
        holdKeys(
          import('../../services/export/handleExport').then(({ handleExport }) =>
            handleExport({ ...job, options }),
          ),
        )
    }),
    subscribe('lv::export-with-pandoc', (target) => {
      const job = takeJob()
      if (job)
        holdKeys(
          import('../../services/export/pandocExport').then(({ exportWithPandoc }) =>
            exportWithPandoc({ ...job, target }),
          ),
        )
    }),
  ])
}
