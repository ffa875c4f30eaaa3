import type { Words } from '../words/words'

/** The records that the main side and the overlay exchange about menus and dialogs. */

/** An item as it is drawn. What is hidden is left out. */
export type DrawnItem = {
  /** Names the item; never used again in this process. */
  readonly key: number
  readonly type: 'normal' | 'check' | 'radio' | 'separator' | 'submenu'
  /** "&" stands before the access key. */
  readonly label: string
  readonly accelerator: string
  readonly enabled: boolean
  readonly checked: boolean
  readonly items: readonly DrawnItem[]
}

export type Point = {
  readonly x: number
  readonly y: number
}

export type DrawnMessage = {
  readonly type: 'none' | 'info' | 'question' | 'warning' | 'error'
  readonly title: string
  readonly message: string
  readonly detail: string
  readonly buttons: readonly string[]
  readonly defaultButton: number
  readonly cancelButton: number
  readonly checkbox: { readonly label: string; readonly checked: boolean } | null
  /** The box has a window of its own and fills it. */
  readonly isAlone: boolean
}

export type MessageAnswer = { readonly button: number; readonly checked: boolean }

export type DrawnChooser = {
  /** The prefix of the chooser's requests to the main side. */
  readonly channel: string
  readonly purpose: 'file' | 'files' | 'folder' | 'save'
  readonly title: string
  readonly buttonLabel: string
  readonly canCreateFolder: boolean
  readonly filters: readonly { readonly name: string; readonly extensions: readonly string[] }[]
  /** What a new name ends in, or empty. */
  readonly extension: string
  readonly places: readonly Place[]
  readonly start: Start
  readonly words: Words
  /** For sizes and dates. */
  readonly locale: string
  readonly isAlone: boolean
}

export type Place = {
  readonly name: string
  readonly path: string
  readonly kind: 'home' | 'desktop' | 'documents' | 'downloads' | 'pictures' | 'disk'
}

/** Where a chooser opens, and the file that it begins with. */
export type Start = { readonly folder: string; readonly name: string }

export type FolderEntry = { readonly name: string; readonly isFolder: boolean }

/** A part of a folder's entries, in the order in which the disk gives them. */
export type FolderPart = { readonly entries: readonly FolderEntry[]; readonly isLast: boolean }

/** An opened folder with its first entries. */
export type OpenedFolder = FolderPart & {
  readonly path: string
  /** The path as it stands before the names of the entries. */
  readonly prefix: string
  /** The folders from the root down to this one. */
  readonly steps: readonly { readonly name: string; readonly path: string }[]
}

/** Size in bytes and time of the last change in milliseconds; null for what has gone or cannot be read. */
export type FileDetails = { readonly size: number; readonly modified: number } | null

/** What a typed path means. */
export type TypedPath = {
  /** As it was typed; a name alone is put into the folder that is shown. */
  readonly path: string
  readonly kind: 'folder' | 'file' | 'broken link' | 'missing'
  readonly folderExists: boolean
}
