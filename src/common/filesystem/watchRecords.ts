import type { LoadedMarkdownFile } from './markdownFile'

/** A Markdown file as the side bar shows it. */
export type WatchedFile = {
  readonly pathname: string
  readonly name: string
  readonly isFile: true
  readonly isDirectory: false
  readonly isMarkdown: true
  /** In milliseconds, as `mtimeMs`. */
  readonly birthTime: number
  readonly mtimeMs: number
}

/** What happened to an open document's file: one "lv::update-file" each. */
export type FileRecord =
  | { readonly type: 'add'; readonly change: WatchedFile & { readonly data: LoadedMarkdownFile } }
  | {
      readonly type: 'change'
      readonly change: {
        readonly pathname: string
        readonly data: LoadedMarkdownFile
        readonly mtimeMs: number
      }
    }
  /** The file is deleted, or out of reach with its disk. */
  | {
      readonly type: 'unlink'
      readonly change: { readonly pathname: string; readonly isDiskGone: boolean }
    }

export type WatchedFolder = {
  readonly pathname: string
  readonly name: string
  readonly isCollapsed: true
  readonly isDirectory: true
  readonly isFile: false
  readonly isMarkdown: false
  readonly folders: readonly []
  readonly files: readonly []
}

export type TreeRecord =
  | { readonly type: 'add'; readonly change: WatchedFile }
  | { readonly type: 'change'; readonly change: { readonly pathname: string; readonly mtimeMs: number } }
  | { readonly type: 'addDir'; readonly change: WatchedFolder }
  | { readonly type: 'unlink' | 'unlinkDir'; readonly change: { readonly pathname: string } }

/** What happened below a project root, in its order: the content of "lv::update-object-tree". */
export type TreeUpdate = {
  readonly rootKey?: string
  /** An update of an earlier watch of the same root comes too late. */
  readonly watchToken?: string
  readonly records: readonly TreeRecord[]
}
