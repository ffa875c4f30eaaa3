import type { FileDetails, FolderPart, OpenedFolder, TypedPath } from '../../overlay/drawn'

/** What a chooser can ask of the disk. Failures carry a text for the user. */
export interface FileAccess {
  open(path: string): Promise<OpenedFolder>
  /** The next part of the folder that was opened last. */
  next(): Promise<FolderPart>
  details(folder: string, names: readonly string[]): Promise<readonly FileDetails[]>
  interpret(typed: string, folder: string): Promise<TypedPath>
  complete(typed: string, folder: string, withFiles: boolean): Promise<readonly string[]>
  createFolder(parent: string, name: string): Promise<string>
}
