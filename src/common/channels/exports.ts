import type { ExportRequest, ExportType, PandocExportRequest } from '../exports'
import type { Notice } from './application'

export interface Requests {
  /** Where pandoc is installed; null when it is not. */
  'lv::pandoc::command'(): { readonly command: string | null }
}

export interface Messages {
  'lv::response-export'(request: ExportRequest): void
  /** The page shows its print view, until it receives "lv::print-service-clearup". */
  'lv::response-print'(): void
  'lv::response-pandoc-export'(request: PandocExportRequest): void
}

export interface Pushes {
  'lv::show-export-dialog'(type: ExportType): void
  'lv::export-success'(result: ExportSuccess): void
  /** A conversion has begun, or has ended. */
  'lv::export-working'(isWorking: boolean): void
  'lv::print-service-clearup'(): void
  'lv::pandoc-not-exists'(notice: Notice): void
  'lv::export-with-pandoc'(formatId: string): void
}

export interface ExportSuccess {
  /** The id of the format. */
  readonly type: string
  readonly filePath: string
  /** The file refers to its images and does not contain them. */
  readonly linksMedia?: boolean
}
