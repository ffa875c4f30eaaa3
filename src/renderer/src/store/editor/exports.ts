import type { Ref } from 'vue'
import type { ExportContent, ExportFormat } from '#common/exports'
import { emitter, subscribe } from '../../bus'
import { send } from '../../messages'
import { notifyExported } from '../../notification/exportedNotice'
import { showProgress } from '../../notification/progress'
import { withoutPlaceholders } from './imagePlaceholders'
import type { Tabs } from './tabs'

/** A document as it was when its export began: another tab may be the current one by the time it ends. */
export interface ExportedDocument {
  readonly markdown: string
  readonly title: string
  /** Empty for a document without a file. */
  readonly pathname: string
}

/** Hands the current document to the main process, which writes or prints it. */
export function createExports(
  { currentFile, flushActiveEditor }: Tabs,
  documentTitle: Readonly<Ref<string>>,
) {
  /** With the last key press in it, from either view. */
  function takeDocumentForExport(): ExportedDocument | null {
    flushActiveEditor()
    const tab = currentFile.value
    return (
      tab && {
        markdown: withoutPlaceholders(tab.text).markdown,
        title: documentTitle.value,
        pathname: tab.pathname,
      }
    )
  }

  return {
    takeDocumentForExport,

    EXPORT({ title, pathname }: ExportedDocument, type: ExportFormat, content: ExportContent) {
      send('lv::response-export', { type, title, pathname, ...content })
    },

    PRINT_RESPONSE() {
      send('lv::response-print')
    },

    LISTEN_FOR_EXPORT_SUCCESS() {
      subscribe('lv::export-success', ({ filePath, linksMedia }) => notifyExported(filePath, linksMedia))
    },

    LISTEN_FOR_EXPORT_PROGRESS() {
      const ends: (() => void)[] = []
      subscribe('lv::export-working', (isWorking) => (isWorking ? ends.push(showProgress()) : ends.pop()?.()))
    },

    LISTEN_FOR_PRINT_SERVICE_CLEARUP() {
      subscribe('lv::print-service-clearup', () => emitter.emit('print-service-clearup'))
    },
  }
}
