import type { ImagePathEntry } from '#common/channels/images'
import { hasMarkdownExtension } from '#common/filesystem/paths'
import { emitter, subscribe } from '../../bus'
import { log } from '../../log'
import { listen, request, send } from '../../messages'
import { getUniqueId, isWindows } from '../../util'
import type { IFileState } from './documentState'
import type { createSaving } from './saving'
import type { Tabs } from './tabs'

/** Where the current document's file is, and where its images are. The tab follows when the main process has moved it. */
export function createFilePaths(
  { currentFile, flushActiveEditor, UPDATE_CURRENT_FILE }: Tabs,
  { FILE_SAVE, FILE_SAVE_AS }: ReturnType<typeof createSaving>,
) {
  /** A document without a file is saved instead, which asks for its name and place. */
  function withFile(act: (tab: IFileState) => void): void {
    const tab = currentFile.value
    if (!tab?.pathname) return void FILE_SAVE()
    if (tab.isPendingCreation) return void FILE_SAVE_AS()
    flushActiveEditor()
    act(tab)
  }

  /** What is typed next is meant for the file in its new place: a command would still offer the old name. */
  const follow = (moved: Promise<void>) => desktopBridge.holdKeys(moved.catch(log.error))

  const RESPONSE_FOR_RENAME = () => withFile(() => emitter.emit('rename'))
  const MOVE_FILE_TO = () => withFile(({ id }) => follow(request('lv::response-file-move-to', { id })))

  return {
    RESPONSE_FOR_RENAME,
    MOVE_FILE_TO,

    RENAME_FILE(tab: IFileState) {
      UPDATE_CURRENT_FILE(tab)
      RESPONSE_FOR_RENAME()
    },

    RENAME(newName: string, tab = currentFile.value) {
      if (!tab) return
      const name = keepMarkdownExtension(newName, tab.filename)
      if (name === tab.filename) return
      follow(request('lv::rename', { id: tab.id, newPathname: path.join(path.dirname(tab.pathname), name) }))
    },

    /** The image that the user chooses, or the empty text. */
    ASK_FOR_IMAGE_PATH: () => request('lv::ask-for-image-path'),

    /** The folders and images that go on from a typed path. */
    async ASK_FOR_IMAGE_AUTO_PATH(src: string): Promise<readonly ImagePathEntry[]> {
      const pathname = currentFile.value?.pathname
      if (!pathname) return []
      const id = getUniqueId()
      return new Promise((resolve) => {
        const stop = listen(`lv::response-of-image-path-${id}`, (entries) => {
          stop()
          resolve(entries)
        })
        send('lv::ask-for-image-auto-path', { pathname, src, id })
      })
    },

    LISTEN_FOR_RENAME() {
      subscribe('lv::editor-rename-file', RESPONSE_FOR_RENAME)
    },

    LISTEN_FOR_MOVE_TO() {
      subscribe('lv::editor-move-file', MOVE_FILE_TO)
    },
  }
}

/** Whether an entry can be renamed to it: anything but a name would move it out of its folder. */
export const isFileName = (text: string): boolean =>
  !['', '.', '..'].includes(text.trim()) && !(isWindows ? /[\\/]/ : /\//).test(text)

/** A Markdown file stays one, or the side bar would lose it: a new name without such an extension gets the old one. */
export function keepMarkdownExtension(newName: string, oldName: string): string {
  const isLost = hasMarkdownExtension(oldName) && !hasMarkdownExtension(newName)
  return isLost ? newName + path.extname(oldName) : newName
}
