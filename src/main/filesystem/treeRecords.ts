/*
 * Turns the events of a watched folder into the records its page receives. The event's type
 * decides how much goes along: a new file or folder brings a full entry, a change only the path
 * and the modification time, everything else the path alone.
 */
import { basename } from 'node:path'
import type { TreeRecord, WatchedFile, WatchedFolder } from '#common/filesystem/watchRecords'
import type { FolderEvent } from '../diskProgram/folderWatch'

/** What happened in a watched folder, as its page learns of it. */
export function treeRecord(event: FolderEvent): TreeRecord {
  const pathname = event.path
  switch (event.type) {
    case 'add':
      return { type: event.type, change: watchedFile(pathname, event.stats) }
    case 'change':
      return { type: event.type, change: { pathname, mtimeMs: event.stats.mtimeMs } }
    case 'addDir':
      return { type: event.type, change: watchedFolder(pathname) }
    default:
      return { type: event.type, change: { pathname } }
  }
}

/**
 * Calls the file Markdown without a look at its name, so callers have to pass nothing else.
 */
export function watchedFile(
  pathname: string,
  { birthtimeMs, mtimeMs }: { readonly birthtimeMs: number; readonly mtimeMs: number },
): WatchedFile {
  return {
    pathname,
    name: basename(pathname),
    isFile: true,
    isDirectory: false,
    isMarkdown: true,
    birthTime: birthtimeMs,
    mtimeMs,
  }
}

function watchedFolder(pathname: string): WatchedFolder {
  return {
    pathname,
    name: basename(pathname),
    isCollapsed: true,
    isDirectory: true,
    isFile: false,
    isMarkdown: false,
    folders: [],
    files: [],
  }
}
