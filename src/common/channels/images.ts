import type { UploadRequest } from '../bridge/pageGlobals'

export interface Requests {
  /** The image file that the user chose, or the empty text. */
  'lv::ask-for-image-path'(): string
  'lv::uploader::upload'(request: UploadRequest): string
}

export interface Messages {
  /** The reply is the push whose name ends with `id`. */
  'lv::ask-for-image-auto-path'(request: ImagePathRequest): void
  'lv::make-screenshot'(): void
}

export interface Pushes {
  [reply: `lv::response-of-image-path-${string}`]: (entries: readonly ImagePathEntry[]) => void
  /** The path is empty when the user took none. */
  'lv::screenshot-captured'(path: string): void
}

export interface ImagePathRequest {
  /** Of the document, from whose folder `src` counts. */
  readonly pathname: string
  readonly src: string
  readonly id: string
}

export type ImagePathEntry = { readonly file: string; readonly type: 'directory' | 'image' }
