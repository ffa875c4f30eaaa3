import { errorMessage } from '@quirelle/primitives'
import { t } from '../../i18n'
import { request } from '../../messages'
import { notification } from '../../notification'
import { type IFileState, useEditorStore } from '../../store/editor'
import { usePreferencesStore } from '../../store/preferences'
import { useProjectStore } from '../../store/project'
import { type ImageInput, imagePathInText, moveImageToFolder, uploadImage } from './storeImage'

/** Stores an image where the preferences say, and returns the path or address to write into the current document. */
export async function imageAction({ src }: { readonly src: string }): Promise<string> {
  const tab = useEditorStore().currentFile
  if (!tab) return ''
  const { pathname } = tab
  const { relativeFolder, globalFolder } = imageFolders(tab)
  const image: ImageInput = dataURLToFile(src) ?? src
  const store = async () => {
    const isRelative =
      relativeFolder !== null &&
      (await request('lv::dialog::follow-picture-folder', relativeFolder, pathname))
    return moveImageToFolder(pathname, image, isRelative ? relativeFolder : globalFolder, isRelative)
  }

  switch (usePreferencesStore().imageInsertAction) {
    case 'upload':
      return patiently(uploadImage(pathname, image)).catch((error: unknown) => {
        void notification.notify({ title: 'Upload Image', type: 'warning', message: errorMessage(error) })
        return moveImageToFolder(pathname, image, globalFolder)
      })
    case 'folder':
      return store()
    case 'path':
      return typeof image === 'string' ? imagePathInText(pathname, image) : store()
    default:
      return ''
  }
}

/** Milliseconds without an answer until the user hears of it. A slow line can need longer, so the upload goes on. */
const PATIENCE = 60_000

/** How many uploads have taken longer. */
let overdue = 0

async function patiently(upload: Promise<string>): Promise<string> {
  const notice = {
    title: t('editor.imageUpload.waiting'),
    message: t('editor.imageUpload.waitingMessage'),
    type: 'warning',
    time: 0,
  } as const
  let isOverdue = false
  const timer = setTimeout(() => {
    isOverdue = true
    overdue += 1
    void notification.notify(notice)
  }, PATIENCE)
  try {
    return await upload
  } finally {
    clearTimeout(timer)
    if (isOverdue) overdue -= 1
    if (isOverdue && overdue === 0) notification.withdraw(notice)
  }
}

export const isOnDisk = (tab: IFileState): boolean => tab.pathname !== '' && !tab.isPendingCreation

/** There is a relative folder only where the user prefers one and the document has a place. */
function imageFolders(tab: IFileState): { relativeFolder: string | null; globalFolder: string } {
  const preferences = usePreferencesStore()
  const name = isOnDisk(tab) ? tab.filename.replace(/\.[^./]+$/, '') : ''
  // biome-ignore lint/suspicious/noTemplateCurlyInString: this is how the user writes the placeholder
  const withName = (template: string) => template.replaceAll('${filename}', () => name)
  const isRelative = isOnDisk(tab) && preferences.imagePreferRelativeDirectory
  return {
    relativeFolder: isRelative
      ? path.join(relativeBase(tab.pathname), withName(preferences.imageRelativeDirectoryName))
      : null,
    globalFolder: withName(preferences.imageFolderPath),
  }
}

function relativeBase(pathname: string): string {
  const root =
    usePreferencesStore().imageRelativeDirectoryBase !== 'file' && useProjectStore().ROOT_BASE(pathname)
  return root && fileUtils.isChildOfDirectory(root, pathname) ? root : path.dirname(pathname)
}

/** Null for every text but an image as a Base64 address. */
function dataURLToFile(url: string): File | null {
  const [start, subtype = ''] = /^data:image\/([a-z\d.+-]+);base64,(?=.)/is.exec(url) ?? []
  if (!start) return null
  const characters = atob(url.slice(start.length))
  const bytes = new Uint8Array(characters.length)
  for (let index = 0; index < bytes.length; index += 1) bytes[index] = characters.charCodeAt(index)
  const extension = subtype === 'svg+xml' ? 'svg' : subtype.replace('jpeg', 'jpg')
  return new File([bytes], `image.${extension}`, { type: `image/${subtype}` })
}

export function notifyImageFailure(error: unknown): void {
  void notification.notify({
    title: t('editor.imageDrop.failed'),
    type: 'error',
    message: errorMessage(error),
  })
}

export function notifyPicturesLeftOut(): void {
  void notification.notify({
    title: t('editor.paste.picturesLeftOut'),
    type: 'warning',
    message: t('editor.paste.copyPictures'),
  })
}

/** For those parts of the engine that go on silently when an image cannot be stored. */
export const reportedImageAction = (image: { readonly src: string }): Promise<string> =>
  imageAction(image).catch((error: unknown) => {
    notifyImageFailure(error)
    throw error
  })

/** What the engine's image tool needs of its host. */
export const imageToolOptions = {
  imageAction: reportedImageAction,
  imagePathPicker: () => useEditorStore().ASK_FOR_IMAGE_PATH(),
  async imagePathAutoComplete(src: string) {
    const entries = await useEditorStore().ASK_FOR_IMAGE_AUTO_PATH(src)
    return entries.map((entry) =>
      entry.type === 'directory'
        ? { ...entry, iconClass: 'icon-folder', text: `${entry.file}/` }
        : { ...entry, iconClass: 'icon-image', text: entry.file },
    )
  },
}
