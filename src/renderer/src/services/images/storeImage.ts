import type { NamedBytes } from '#common/bridge/pageGlobals'

/** A path or an address, or the picture itself. */
export type ImageInput = string | File

/**
 * Puts an image into a folder under a name made from its content, and returns the path to write into the document:
 * with `isRelative` from the document's folder. A text that names no image file is returned as it is.
 */
export async function moveImageToFolder(
  documentPath: string,
  image: ImageInput,
  folder: string,
  isRelative = false,
): Promise<string> {
  const documentFolder = path.dirname(documentPath)
  const stored =
    typeof image === 'string'
      ? await copyImage(path.resolve(documentFolder, image), folder)
      : await storeCopy(await namedBytes(image), folder)
  if (stored === null) return String(image)
  return inText(
    isRelative && documentPath ? path.relative(documentFolder, stored).replaceAll(path.sep, '/') : stored,
  )
}

/** A path to write into the document. What names no file is an address, or written for a text already. */
export async function imagePathInText(documentPath: string, image: string): Promise<string> {
  const isFile = await fileUtils.isImageFile(path.resolve(path.dirname(documentPath), image))
  return isFile ? inText(image) : image
}

/** In a document, "%" begins an escape. */
const inText = (file: string): string => file.replaceAll('%', '%25')

async function copyImage(source: string, folder: string): Promise<string | null> {
  if (!(await fileUtils.isImageFile(source))) return null
  const inPlace = path.join(folder, path.basename(source))
  if (fileUtils.isSamePathSync(inPlace, source)) return inPlace
  return storeCopy(source, folder)
}

async function storeCopy(image: string | NamedBytes, folder: string): Promise<string> {
  await fileUtils.ensureDir(folder)
  return fileUtils.copyWithContentHash(image, folder)
}

const namedBytes = async (image: File): Promise<NamedBytes> => ({
  data: new Uint8Array(await image.arrayBuffer()),
  name: image.name,
})

/** Returns the image's new address. The main process knows which uploader the user has chosen. */
export async function uploadImage(pathname: string, image: ImageInput): Promise<string> {
  if (typeof image === 'string') return uploader.uploadImage({ pathname, image, isPath: true })
  return uploader.uploadImage({ pathname, image: await namedBytes(image), isPath: false })
}

export const isFileExecutable = (file: string): Promise<boolean> => fileUtils.isExecutable(file)
