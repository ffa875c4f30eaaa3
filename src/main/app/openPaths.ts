import path from 'node:path'
import type { OpenFileOptions } from '#common/applicationState/protocol'
import { containsPath, isChildOfDirectory } from '#common/filesystem/paths'
import type { OptionsByPath, PathRequest } from '../applicationState/startup/pathRequest'
import { locateAtOnce } from '../filesystem'
import type { EditorWindow, WindowContent } from '../windows/editorWindow'
import type { WindowManager } from '../windows/windowManager'
import type { Accessor } from './accessor'

export type CreateEditorWindow = (content?: WindowContent) => EditorWindow

/**
 * Opens files and folders where they belong. What is open already is shown in its window and not opened again. The rest
 * goes into one window of its own with `inNewWindow`; else each folder gets a window with the files that lie in it, and
 * the other files the windows that suit them best.
 */
export function openPaths(
  services: Pick<Accessor, 'preferences' | 'windowManager'>,
  createWindow: CreateEditorWindow,
  requests: readonly PathRequest[],
  inNewWindow = false,
): Promise<void> {
  return services.windowManager.openings.run(() => open(services, createWindow, requests, inNewWindow))
}

async function open(
  { preferences, windowManager }: Pick<Accessor, 'preferences' | 'windowManager'>,
  createWindow: CreateEditorWindow,
  requests: readonly PathRequest[],
  inNewWindow: boolean,
): Promise<void> {
  const fileOptions = optionsByPath(requests)
  const files = await windowManager.showOpenFiles(pathsOf(requests, 'file'), fileOptions)
  const folders = pathsOf(requests, 'folder')
  if (inNewWindow) {
    if (requests.length === 0 || files.length + folders.length > 0) {
      createWithFolders(createWindow, outermost(folders), { files, fileOptions })
    }
    return
  }
  const newFolders = await showOpenFolders(windowManager, folders)
  if (preferences.getItem('openFilesInNewWindow')) {
    for (const file of files) createWindow({ files: [file], fileOptions })
    for (const folder of newFolders) createWindow({ rootDirectory: folder })
    return
  }
  const isFirstWindow = !windowManager.getActiveEditor()
  const { byFolder, others } = groupByFolder(newFolders, files, isFirstWindow)
  for (const { windowId, fileList } of await windowManager.findBestWindowToOpenIn(others)) {
    const editor = windowManager.getEditor(windowId)
    editor?.openTabsFromPaths(fileList, fileOptions)
    editor?.bringToFront()
    if (!editor) createWindow({ files: fileList, fileOptions })
  }
  for (const [rootDirectory, filesInside] of byFolder) {
    createWindow({ rootDirectory, files: filesInside, fileOptions })
  }
}

function pathsOf(requests: readonly PathRequest[], kind: 'file' | 'folder'): string[] {
  const wanted = requests.filter((request) => request.isDir === (kind === 'folder'))
  return [...new Set(wanted.map((request) => request.path))]
}

function optionsByPath(requests: readonly PathRequest[]): OptionsByPath {
  const entries = requests.map(({ path, allowMissing, readOnly }): [string, OpenFileOptions] => [
    path,
    { ...(allowMissing ? { allowMissing } : {}), ...(readOnly ? { readOnly } : {}) },
  ])
  return Object.fromEntries(entries)
}

/** Brings the windows forward that show one of the folders, and returns the folders that no window shows. */
async function showOpenFolders(windowManager: WindowManager, folders: readonly string[]): Promise<string[]> {
  const locations = await Promise.all(folders.map(locateAtOnce))
  return folders.filter((_, index) => {
    const key = locations[index]?.canonicalPath
    const showing = windowManager.editors.find(({ projectRoots }) =>
      projectRoots.roots.some((root) => root.key === key),
    )
    showing?.bringToFront()
    return !showing
  })
}

/** One window with all the folders; one that lies in another is there already. */
function createWithFolders(
  createWindow: CreateEditorWindow,
  [rootDirectory, ...further]: readonly string[],
  content: WindowContent,
): void {
  const editor = createWindow({ ...content, ...(rootDirectory ? { rootDirectory } : {}) })
  for (const folder of further) editor.addFolder(folder)
}

function outermost(folders: readonly string[]): string[] {
  return folders.filter(
    (folder) => !folders.some((other) => other !== folder && containsPath(path, other, folder)),
  )
}

/** While there is no window yet, all files join one folder: if possible one that holds some of them. */
function groupByFolder(
  folders: readonly string[],
  files: readonly string[],
  isFirstWindow: boolean,
): { byFolder: Map<string, readonly string[]>; others: readonly string[] } {
  const byFolder = new Map<string, readonly string[]>()
  let others = files
  for (const folder of folders) {
    const inside = others.filter((file) => isChildOfDirectory(path, folder, file))
    byFolder.set(folder, isFirstWindow && inside.length > 0 ? others : inside)
    others = isFirstWindow && inside.length > 0 ? [] : others.filter((file) => !inside.includes(file))
  }
  const [firstFolder] = folders
  if (isFirstWindow && firstFolder !== undefined && others.length > 0) {
    byFolder.set(firstFolder, others)
    others = []
  }
  return { byFolder, others }
}
