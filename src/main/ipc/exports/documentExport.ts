/*
 * Writes a document that a page has prepared, either as text or printed to PDF, and tells the page
 * how it went. Both ways first ask for a destination, and a null path means that the user
 * cancelled: nothing is written and no success is reported. Failures of either way are caught in
 * `handleResponseForExport`, which logs them and shows them in the page. Plain printing shares
 * only the clear-up message, which takes the page out of its print view.
 */
import type { Desktop, Page, PdfOptions } from 'shell'
import { EXPORT_FORMATS, type ExportRequest, type PdfPageOptions } from '#common/exports'
import { unhurriedDisk } from '../../filesystem'
import { failureInWords } from '../../filesystem/failureWords'
import { log } from '../../utils/logger'
import { askForDestination, exportName } from './destination'

type TextRequest = Extract<ExportRequest, { readonly content: string }>
type PrintedRequest = Exclude<ExportRequest, TextRequest>

const PAPERS = ['A3', 'A4', 'A5', 'Legal', 'Letter', 'Tabloid'] as const

/** Writes what a page has prepared for an export, and reports the outcome to it. */
export async function handleResponseForExport(
  desktop: Desktop,
  page: Page,
  request: ExportRequest,
): Promise<void> {
  const { type } = request
  try {
    const filePath = await ('content' in request
      ? exportText(desktop, page, request)
      : exportPrinted(desktop, page, request))
    // Cancelling ends without a message of its own.
    if (filePath) page.push('lv::export-success', { type, filePath })
  } catch (error) {
    log.error('Error while exporting:', error)
    page.push('lv::show-notification', {
      title: 'Export failure',
      type: 'error',
      message: failureInWords(error),
    })
  }
}

/** Prints the page, which shows nothing but its document by now. */
export async function handleResponseForPrint(page: Page): Promise<void> {
  try {
    await page.print({ printBackground: true })
  } catch (error) {
    log.error('Error while printing:', error)
  } finally {
    // Sent after a failure too, or the page would stay in its print view.
    page.push('lv::print-service-clearup')
  }
}

async function exportText(desktop: Desktop, page: Page, request: TextRequest): Promise<string | null> {
  const path = await chooseDestination(desktop, page, request)
  if (path) await unhurriedDisk.writeFile(path, request.content)
  return path
}

async function exportPrinted(desktop: Desktop, page: Page, request: PrintedRequest): Promise<string | null> {
  let path: string | null
  let bytes: Uint8Array
  // The `finally` covers the dialog as well as the printing, so a cancelled, refused or failed
  // export also clears the view. Writing comes after it: the bytes are complete by then, and the
  // page need not wait for the disk.
  try {
    path = await chooseDestination(desktop, page, request)
    if (!path) return null
    bytes = await page.printToPdf(getPdfPageOptions(request.pageOptions))
  } finally {
    // Until it gets this, the page shows its print view.
    page.push('lv::print-service-clearup')
  }
  await unhurriedDisk.writeFile(path, bytes)
  return path
}

function chooseDestination(desktop: Desktop, page: Page, request: ExportRequest): Promise<string | null> {
  const format = EXPORT_FORMATS.find(({ id }) => id === request.type)
  if (!format) throw new Error(`Unknown export format: ${request.type}`)
  // Only `.md` is taken off: `note.md` gives `note`, while `notes.v2` keeps its ending.
  return askForDestination(desktop, page.window, request, exportName(request, '.md'), format)
}

export function getPdfPageOptions(options: PdfPageOptions = {}): PdfOptions {
  const { pageSize, pageSizeWidth: width, pageSizeHeight: height, isLandscape } = options
  // A custom size counts only when both measures are given and not zero. Otherwise the name is
  // looked up in `PAPERS`, where `custom` is not found, and `paper` is left out.
  const paper =
    pageSize === 'custom' && width && height ? { width, height } : PAPERS.find((name) => name === pageSize)
  return { printBackground: true, landscape: Boolean(isLandscape), ...(paper ? { paper } : {}) }
}
