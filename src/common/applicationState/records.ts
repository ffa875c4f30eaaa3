/**
 * What the application remembers from one start to the next. Records are never changed: whoever changes something makes
 * a new record and shares the parts that stayed, so that whatever is derived from a part can be kept with it.
 *
 * Members whose name ends in `AtMs` are wall-clock times in milliseconds. Keys are SHA-256 digests in lower-case hex.
 */

/** `running` until a normal quit has completed: after a crash the file still says so. */
export type SessionLifecycle = 'running' | 'closed'

export interface ApplicationState {
  readonly schemaVersion: 1
  /** Grows by one with each write of the file. */
  readonly revision: number
  readonly updatedAtMs: number
  readonly session: SessionState
  readonly recentWorkspaces: readonly RecentWorkspace[]
  /** Null only while there are no recent workspaces. */
  readonly lastActiveWorkspaceId: string | null
  /** The layout of the last active window without project folders. */
  readonly recentEmptyWindowLayout: { readonly updatedAtMs: number; readonly layout: WindowLayout } | null
}

export interface SessionState {
  readonly id: string
  readonly lifecycle: SessionLifecycle
  readonly windows: readonly WindowSnapshot[]
  readonly activeWindowId: string | null
  /** The window whose closing left the session without any. */
  readonly lastWindow: WindowSnapshot | null
}

export interface WindowSnapshot {
  /** Kept over restarts: the window's recovery folder has this name. */
  readonly id: string
  readonly updatedAtMs: number
  readonly lastActivatedAtMs: number
  readonly workspace: WorkspaceDescriptor | null
  readonly layout: WindowLayout
  readonly projectView: ProjectViewState
  readonly geometry: WindowGeometry
  /** In tab order. */
  readonly documents: readonly DocumentSnapshot[]
  readonly activeDocumentId: string | null
}

export interface WindowGeometry {
  /** Where the window is when it is not maximised. */
  readonly normalBounds: {
    readonly x: number
    readonly y: number
    readonly width: number
    readonly height: number
  }
  readonly maximized: boolean
  readonly displayId: string | null
}

/** The project folders of a window. The id covers the set of folders, whatever their order. */
export interface WorkspaceDescriptor {
  readonly id: string
  readonly roots: readonly { readonly id: string; readonly location: FolderLocation }[]
}

export interface FolderLocation extends FileLocation {
  /** A disk is mounted at this very folder. Without it, another one stands there. */
  readonly needsDisk?: boolean
}

/** Two paths that reach the same file through a link have the same `key`. */
export interface FileLocation {
  /** Absolute, as the user reached it. */
  readonly path: string
  /** With every link resolved. */
  readonly canonicalPath: string
  readonly key: string
}

export interface WindowLayout {
  readonly sidebar: {
    readonly visible: boolean
    readonly activeView: 'files' | 'search'
    readonly preferredWidthPx: number
    readonly openedFiles: { readonly expanded: boolean; readonly preferredHeightPx: number }
  }
  readonly outline: {
    readonly visible: boolean
    readonly position: 'left' | 'right'
    readonly preferredWidthPx: number
  }
  readonly tabBar: { readonly visible: boolean }
  readonly modes: { readonly sourceCode: boolean; readonly focus: boolean; readonly typewriter: boolean }
}

export interface ProjectViewState {
  /** Folded folders, as paths relative to their root; the empty text is the root itself. */
  readonly roots: readonly { readonly rootId: string; readonly collapsedPaths: readonly string[] }[]
}

export interface DocumentSnapshot {
  /** The identity of one open document, over saves, moves and restarts. */
  readonly id: string
  readonly title: string
  readonly resource: DocumentResource
  readonly content: DocumentContentState
  readonly readOnly: boolean
  /** Only while its tab is empty and locked, since its disk does not respond: how the document comes back. */
  readonly returnsReadOnly?: boolean
  readonly saveFormat: SaveFormat
  readonly view: DocumentViewState | null
}

export type DocumentResource =
  | { readonly kind: 'untitled' }
  | {
      readonly kind: 'file'
      readonly location: FileLocation
      /** The file is made by the first save. */
      readonly pendingCreation: boolean
    }

/** Where a document's text is: nowhere yet, in its recovery record, or in its file. */
export type DocumentContentState =
  | { readonly kind: 'empty' }
  | { readonly kind: 'recovery'; readonly contentRevision: number }
  | { readonly kind: 'disk'; readonly baseline: ExistingFile }

/** How a text becomes bytes. */
export interface SaveFormat {
  readonly encoding: { readonly encoding: string; readonly isBom: boolean }
  readonly lineEnding: 'lf' | 'crlf'
  readonly adjustLineEndingOnSave: boolean
  readonly trimTrailingNewline: 0 | 1 | 2 | 3
}

export interface ExistingFile {
  readonly exists: true
  readonly sizeBytes: number
  readonly mtimeMs: number
  readonly rawSha256: string
  /** Of its disk. Earlier versions did not store it. */
  readonly mountPoint?: string
}

/** What was last seen on disk. */
export type DiskBaseline = { readonly exists: false } | ExistingFile

export interface DocumentViewState {
  /** Of the text on which the view was taken. Another text is searched for what stood around the caret, and at the top. */
  readonly contentSha256: string
  readonly sourceSelection: SourceSelection | null
  readonly kivoSelection: KivoSelection | null
  readonly sourceScrollTopPx: number
  readonly renderedScrollTopPx: number
  /** More exact than the scroll position: after a start, the heights of the blocks above the view are guesses. */
  readonly renderedTopBlock?: BlockPlace
  readonly aroundCaret?: TextPlace
  readonly aroundTopBlock?: TextPlace
  readonly collapsedOutlineKeys: readonly string[]
}

/** A block, and how far below the upper edge of the view it begins, or what `within` stands for. */
export interface BlockPlace {
  /** Of the top-level block. */
  readonly index: number
  /** The steps from there, from child to child, if that one fills the view. */
  readonly inside?: readonly number[]
  /** In a long text, the letter at the upper edge; in the preview of HTML, the steps to the element there. */
  readonly within?: { readonly offset: number } | { readonly steps: readonly number[] }
  readonly topPx: number
}

/** A place by the text on both sides of it. */
export interface TextPlace {
  readonly before: string
  readonly after: string
}

export interface SourcePosition {
  readonly line: number
  readonly ch: number
}

export interface SourceSelection {
  readonly anchor: SourcePosition
  readonly focus: SourcePosition
}

export type BlockPath = readonly (number | string)[]

/** The rendered editor's selection. It may carry more members than these; they are kept. */
export type KivoSelection =
  | {
      readonly kind: 'text'
      readonly anchor: { readonly path: BlockPath; readonly offset: number }
      readonly focus: { readonly path: BlockPath; readonly offset: number }
    }
  | {
      readonly kind: 'image'
      readonly path: BlockPath
      readonly range: { readonly start: number; readonly end: number }
      readonly raw: string
    }
  | {
      readonly kind: 'table'
      readonly tablePath: BlockPath
      readonly anchor: { readonly row: number; readonly column: number }
      readonly focus: { readonly row: number; readonly column: number }
    }

/** A template for opening a workspace again. It names saved files only and holds no text. */
export interface RecentWorkspace {
  readonly workspace: WorkspaceDescriptor
  readonly updatedAtMs: number
  readonly sourceWindowId: string
  readonly layout: WindowLayout
  readonly projectView: ProjectViewState
  readonly files: readonly RecentFile[]
  readonly activeFileKey: string | null
}

export interface RecentFile {
  readonly location: FileLocation
  readonly readOnly: boolean
  readonly saveFormat: SaveFormat
  readonly view: DocumentViewState | null
}

export const STATE_LIMITS = {
  recentWorkspaces: 50,
  filesPerRecentWorkspace: 100,
  collapsedPathsPerRoot: 2000,
  collapsedOutlineKeysPerDocument: 2000,
} as const
