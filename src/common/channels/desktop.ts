import type { FetchResult, ImageCopyOptions, SaveRequest } from '../bridge/pageGlobals'

// What lies outside the application: other programs, the clipboard, the network. The bridge's methods of the same names
// document the replies.

export interface Requests {
  'lv::shell::open-external'(address: string): boolean
  'lv::shell::open-path'(path: string): string
  'lv::clipboard::write-text'(text: string): boolean
  'lv::clipboard::read-text'(): string
  'lv::clipboard::guess-file-paths'(): readonly string[]
  'lv::clipboard::write-image'(png: Uint8Array, options?: ImageCopyOptions): boolean
  'lv::clipboard::begin-image-copy'(marker?: string, source?: string): number | null
  'lv::clipboard::is-copied-image'(marker: string, source: string): boolean
  'lv::clipboard::cancel-image-copy'(ticket: number): void
  'lv::clipboard::read-image-source'(source: string): FetchResult
  'lv::clipboard::read-pasted-picture'(source: string): string
  'lv::dialog::show-save'(request: SaveRequest): string | null
  /** Whether the user wants to save the document first, so that the image can be stored beside it. */
  'lv::dialog::save-before-image'(): boolean
  /** Whether images may go into a folder beside the document. Asks the user when a link leads it elsewhere. */
  'lv::dialog::follow-picture-folder'(folder: string, documentPath: string): boolean
  'lv::cmd::exists'(command: string): boolean
  'lv::fonts::list'(): string[]
  'lv::link::fetch-html'(address: string): string
  'lv::diagram::fetch-plantuml'(server: string, encoded: string, format: 'svg' | 'png'): FetchResult
}

export interface Messages {
  'lv::shell::show-item'(path: string): void
  /** What is selected in the document, for other programs' middle click. */
  'lv::clipboard::offer-selected-text'(text: string): void
}
