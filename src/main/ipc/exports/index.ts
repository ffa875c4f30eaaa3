/*
 * Connects the pages' three replies, for an export, a print and a pandoc export, with their
 * handlers, which report to the page that sent the message; only printing does without the
 * desktop.
 */
import type { Desktop } from 'shell'
import type { ExportRequest, PandocExportRequest } from '#common/exports'
import { handleResponseForExport, handleResponseForPrint } from './documentExport'
import { handlePandocExport } from './pandocExport'

export function registerExportHandlers(desktop: Desktop): void {
  const { messages } = desktop
  messages.on('lv::response-export', (page, request: ExportRequest) =>
    handleResponseForExport(desktop, page, request),
  )
  messages.on('lv::response-print', (page) => handleResponseForPrint(page))
  messages.on('lv::response-pandoc-export', (page, request: PandocExportRequest) =>
    handlePandocExport(desktop, page, request),
  )
}
