import type { FileStatus, NamedBytes } from '../bridge/pageGlobals'

// What stands behind the bridge's `fileUtils`.

export interface Requests {
  'lv::fs::is-file'(path: string): boolean
  'lv::fs::is-directory'(path: string): boolean
  'lv::fs::is-executable'(path: string): boolean
  'lv::fs::path-exists'(path: string): boolean
  'lv::fs::stat'(path: string): FileStatus
  'lv::fs::readdir'(path: string): string[]
  /** Text where an encoding is given. */
  'lv::fs::read-file'(path: string, encoding?: string): string | Uint8Array
  'lv::fs::write-file'(path: string, data: string | Uint8Array): void
  'lv::fs::output-file'(path: string, data: string | Uint8Array): void
  'lv::fs::ensure-dir'(path: string): void
  'lv::fs::empty-dir'(path: string): void
  'lv::fs::unlink'(path: string): void
  'lv::fs::copy'(source: string, destination: string): void
  'lv::fs::copy-with-content-hash'(source: string | NamedBytes, folder: string): string
  'lv::fs::move'(source: string, destination: string): void
  /** Asks the user first; false when they declined. */
  'lv::fs-trash-item'(path: string): boolean
  /** Reads an open file anew, which `lv::update-file` then reports. False when its bytes are no text of that encoding. */
  'lv::read-file-as'(path: string, encoding: string): boolean
  'lv::paths::is-image'(path: string): boolean
}

export interface BlockingRequests {
  'lv::paths::is-same-sync'(a: string, b: string): boolean
}
