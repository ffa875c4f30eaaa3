/*
 * Carries out the side bar's file commands: create, rename, trash, copy, cut and paste. Creating
 * and renaming take two steps: a begin function stores what the name is for and asks for an input,
 * then COMMIT_NAME_INPUT passes the typed name to the matching action. The selected item is shared
 * with the caller and may change during any await, so actions note what they work on first and
 * compare again afterwards. Failures on disk end in a notice instead of an exception.
 */
import { errorMessage } from '@quirelle/primitives'
import { computed, ref, type ShallowRef, shallowRef } from 'vue'
import type { MessageKey } from '#common/i18n'
import { emitter, subscribe } from '../../bus'
import { t } from '../../i18n'
import { request, send } from '../../messages'
import { type NotificationType, notification } from '../../notification'
import { together } from '../../util'
import { useEditorStore } from '../editor'
import { isFileName, keepMarkdownExtension } from '../editor/filePaths'
import type { ProjectTreeNode } from './treeCtrl'

type EntryType = 'file' | 'directory'

interface TreeClipboard {
  readonly type: 'copy' | 'cut'
  readonly src: string
  /**
   * Kept from the moment of copying, because the selection is usually another item by the time of
   * pasting, and freeCopyName has to know whether a dot begins an extension.
   */
  readonly isDirectory: boolean
}

const MOST_COPIES = 99

/** What the user does to the selected item of the tree. None of it changes the tree, which only follows the watcher. */
export function createFileActions(activeItem: ShallowRef<ProjectTreeNode | null>) {
  const editor = useEditorStore()
  /** Where a name for a new entry is being typed. */
  const createCache = shallowRef<{ readonly dirname: string; readonly type: EntryType } | null>(null)
  /** The path whose new name is being typed. */
  const renameCache = ref<string | null>(null)
  const isEditingName = computed(() => renameCache.value !== null || createCache.value !== null)
  const nameInputValue = ref('')
  /**
   * The last name was refused, or what it was for has gone, and nothing was chosen since: whoever types on does not mean the
   * document that is shown.
   */
  const isNameRefused = ref(false)
  const clipboard = shallowRef<TreeClipboard | null>(null)
  /** The path that a drag is moving. */
  const movingSource = ref<string | null>(null)

  function CLEAR_NAME_INPUT_STATE(): void {
    createCache.value = null
    renameCache.value = null
    nameInputValue.value = ''
  }

  function refuseName(chosen: ProjectTreeNode | null, titleKey: MessageKey, error: unknown): void {
    // `chosen` is the item that was selected when the name was committed. If the user has selected
    // another one since, the refusal is still reported but no longer marks the input.
    isNameRefused.value = activeItem.value === chosen
    reportFailure(titleKey, error)
  }

  async function COMMIT_NAME_INPUT(): Promise<void> {
    if (isEditingName.value) isNameRefused.value = false
    // A pending rename goes first. With nothing pending, CREATE_FILE_DIRECTORY returns at once, so
    // a stray commit does no harm.
    await (renameCache.value ? RENAME_IN_SIDEBAR : CREATE_FILE_DIRECTORY)(nameInputValue.value)
  }

  async function CREATE_FILE_DIRECTORY(typedName: string): Promise<void> {
    if (!createCache.value) return
    const { dirname, type } = createCache.value
    const chosen = activeItem.value
    // The target is read out before this and the state cleared before the first await, so a second
    // commit of the same input finds nothing to do. An empty name simply cancels.
    CLEAR_NAME_INPUT_STATE()
    if (!typedName) return
    try {
      requireNameInFolder(typedName)
      const isBare = type === 'file' && !fileUtils.hasMarkdownExtension(typedName)
      const name = isBare ? `${typedName}.md` : typedName
      const pathname = path.join(dirname, name)
      // Has to come before the write below, which puts an empty text at this path. The name is
      // checked with its extension: a typed "idea" is looked up as "idea.md".
      if (await fileUtils.pathExists(pathname)) throw new Error(t(`sideBar.errors.${type}Exists`, { name }))
      if (type === 'directory') {
        await fileUtils.ensureDir(pathname)
        emitter.emit('SIDEBAR::reveal-path', pathname)
        return
      }
      await fileUtils.outputFile(pathname, '')
      // The intent is set before the request goes out, so it is in place when the file is opened.
      editor.SET_OPEN_INTENT(pathname, true)
      send('lv::open-file', pathname, {})
    } catch (error) {
      refuseName(chosen, 'sideBar.errors.create', error)
    }
  }

  async function RENAME_IN_SIDEBAR(typedName: string): Promise<void> {
    const src = renameCache.value
    if (!src) return
    const chosen = activeItem.value
    CLEAR_NAME_INPUT_STATE()
    if (!typedName) return
    const oldName = path.basename(src)
    const isFolder = chosen?.pathname === src && chosen.isDirectory
    const name = isFolder ? typedName : keepMarkdownExtension(typedName, oldName)
    // An unchanged name ends here without an error, and the path is not moved onto itself.
    if (name === oldName) return
    try {
      if (!isFileName(typedName)) throw new Error(t('dialog.invalidFileName'))
      const dest = path.join(path.dirname(src), name)
      await fileUtils.move(src, dest)
      if (activeItem.value?.pathname === src) {
        // A shallowRef reacts only to a new object, so the item is replaced by a copy with the new
        // path. If the user has selected something else during the move, that selection stays.
        activeItem.value = { ...activeItem.value, pathname: dest, name: path.basename(dest) }
      }
      editor.RENAME_IF_NEEDED({ src, dest })
    } catch (error) {
      refuseName(chosen, 'sideBar.errors.rename', error)
    }
  }

  /** The selected folder, or the folder of the selected file. */
  function selectedFolder(): string | null {
    const item = activeItem.value
    return item && (item.isDirectory ? item.pathname : path.dirname(item.pathname))
  }

  function beginCreate(type: EntryType): void {
    const dirname = selectedFolder()
    if (!dirname) return
    CLEAR_NAME_INPUT_STATE()
    // Set before the event is sent, so that whoever shows the input finds the folder and the type.
    createCache.value = { dirname, type }
    emitter.emit('SIDEBAR::show-new-input')
  }

  function beginRename(pathname: string): void {
    createCache.value = null
    renameCache.value = pathname
    nameInputValue.value = path.basename(pathname)
    emitter.emit('SIDEBAR::show-rename-input')
  }

  async function trash(pathname: string): Promise<void> {
    try {
      const isTrashed = await request('lv::fs-trash-item', pathname)
      // An item that was not trashed stays selected, as does another one chosen while the request
      // was running.
      if (isTrashed && activeItem.value?.pathname === pathname) activeItem.value = null
    } catch (error) {
      reportFailure('sideBar.errors.delete', error)
    }
  }

  async function paste(): Promise<void> {
    const pasted = clipboard.value
    const folder = selectedFolder()
    if (!pasted || !folder) return
    const { type, src, isDirectory } = pasted
    const sameName = path.join(folder, path.basename(src))
    // path.join returns a normalized path, so the source is normalized too before the two are
    // compared. Copying "/a/notes.md" into "/a" needs a free name; cutting it there would change
    // nothing and gets a warning.
    const isOwnFolder = sameName === path.normalize(src)
    if (isOwnFolder && type === 'cut') {
      return notify('warning', 'sideBar.errors.pasteForbidden', t('sideBar.errors.samePlace'))
    }
    try {
      // With the folder "/a/x" copied and still selected, the target is "/a/x/x", which lies
      // inside the source and is refused.
      if (fileUtils.isChildOfDirectory(src, sameName)) throw new Error(t('sideBar.errors.intoItself'))
      const dest = isOwnFolder ? await freeCopyName(src, isDirectory) : sameName
      if (!dest) {
        const message = t('sideBar.errors.copyLimit', { count: MOST_COPIES })
        return notify('warning', 'sideBar.errors.tooManyCopies', message)
      }
      await (type === 'cut' ? fileUtils.move(src, dest) : fileUtils.copy(src, dest))
      // Something copied or cut while this was running is a different object and is kept. After a
      // failure or a warning the clipboard also stays, so the user can paste elsewhere.
      if (clipboard.value === pasted) clipboard.value = null
    } catch (error) {
      reportFailure('sideBar.errors.paste', error)
    }
  }

  function withSelection(act: (pathname: string) => unknown): void {
    if (activeItem.value) act(activeItem.value.pathname)
  }

  return {
    createCache,
    renameCache,
    nameInputValue,
    isNameRefused,
    clipboard,
    movingSource,
    isEditingName,
    CLEAR_NAME_INPUT_STATE,
    COMMIT_NAME_INPUT,
    CREATE_FILE_DIRECTORY,
    RENAME_IN_SIDEBAR,

    listenForFileActions: () =>
      together([
        subscribe('SIDEBAR::show-in-folder', () => withSelection(desktopBridge.shell.showItemInFolder)),
        subscribe('SIDEBAR::copy-path', () => withSelection(desktopBridge.clipboard.writeText)),
        subscribe('SIDEBAR::new', beginCreate),
        subscribe('SIDEBAR::rename', () => withSelection(beginRename)),
        subscribe('SIDEBAR::remove', () => withSelection(trash)),
        subscribe('SIDEBAR::copy-cut', (type) =>
          withSelection((src) => {
            clipboard.value = { type, src, isDirectory: activeItem.value?.isDirectory === true }
          }),
        ),
        subscribe('SIDEBAR::paste', paste),
      ]),
  }
}

/** A new name may lead into a subfolder ("drafts/idea"), but never out of its folder or onto the folder itself. */
function requireNameInFolder(name: string): void {
  const parts = name.replaceAll(path.sep, '/').split('/')
  // Windows drops the blanks and dots at the end of a name.
  const noName = path.sep === '/' ? /^(\s*|\.{1,2})$/ : /^[.\s]*$/
  // "drafts/idea" passes as two names. "/idea", "a//b" and "drafts/" each contain an empty part,
  // and "../idea" a part that leads out of the folder, so they are refused.
  if (parts.some((part) => noName.test(part))) throw new Error(t('sideBar.errors.invalidName', { name }))
}

/** "notes (copy).md", then "notes (copy 2).md" and so on. */
async function freeCopyName(src: string, isFolder: boolean): Promise<string | null> {
  const { dir, base, name, ext } = path.parse(src)
  // A folder's dot belongs to its name: "v1.2" becomes "v1.2 (copy)", not "v1 (copy).2".
  const [stem, extension] = isFolder ? [base, ''] : [name, ext]
  // The first candidate has no number and the last is "(copy 99)". If all of them are taken the
  // result is null, which paste turns into a warning.
  for (let count = 1; count <= MOST_COPIES; count += 1) {
    const candidate = path.join(dir, `${stem} (copy${count > 1 ? ` ${count}` : ''})${extension}`)
    if (!(await fileUtils.pathExists(candidate))) return candidate
  }
  return null
}

function notify(type: NotificationType, titleKey: MessageKey, message: string): void {
  void notification.notify({ title: t(titleKey), type, message })
}

export function reportFailure(titleKey: MessageKey, error: unknown): void {
  // Unlike the warnings in paste, the message comes from the caught error, so the texts thrown
  // above reach the user as they are.
  notify('error', titleKey, errorMessage(error))
}
