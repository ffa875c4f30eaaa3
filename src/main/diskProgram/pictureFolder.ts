import { lstat, mkdir, readFile, writeFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { unescape as decode } from 'node:querystring'
import { errorCode } from '../filesystem/errors'
import { makeFolder } from './folders'

export interface Picture {
  /** As the document wrote it. */
  readonly address: string
  /** The extension for what is in it. */
  readonly type: string
  readonly bytes: Uint8Array
}

const PICTURE_EXTENSION = /^\.(?:png|jpe?g|gif|webp|bmp|tiff?|avif|heic|ico|emf|wmf|svg)$/i
/** Some formats lose the blanks of an address, others take "%20" for the name. */
const ORDINARY_FOLDER = /^[\p{L}\p{M}\p{N}_][\p{L}\p{M}\p{N}_.-]*$/u
const LONGEST_NAME = 60

/**
 * Puts a picture below a folder, as far as possible under the path that its document gives it, and returns its address
 * from there. Another file is never replaced, and no link followed: a document could name any.
 */
export async function storePicture(folder: string, { address, type, bytes }: Picture): Promise<string> {
  await makeFolder(folder)
  const isData = /^data:/i.test(address)
  const path = isData ? 'image' : decode(address.replace(/[?#].*/s, ''))
  const segments = path.split(/[\\/]+/).filter((segment) => segment !== '.')
  const { stem, extension } = pictureName(segments.pop() ?? '', type)
  const subfolder = await makeFolders(folder, segments)
  for (let count = 0; ; count++) {
    const name = `${subfolder}${stem}${count ? `-${count}` : ''}${extension}`
    if (await holds(join(folder, name), bytes)) return name
  }
}

/** Without characters that a format could take for its own. */
function pictureName(written: string, type: string): { stem: string; extension: string } {
  const extension = extname(written)
  const isPicture = PICTURE_EXTENSION.test(extension)
  const stem = (isPicture ? written.slice(0, -extension.length) : written)
    .replace(/[^\p{L}\p{M}\p{N}_.-]+/gu, '-')
    .replace(/^[-.]+/, '')
    .slice(0, LONGEST_NAME)
  return { stem: stem || 'image', extension: isPicture ? extension : `.${type}` }
}

/** Empty when the way there is not made of ordinary folders. */
async function makeFolders(folder: string, names: readonly string[]): Promise<string> {
  if (!names.every((name) => ORDINARY_FOLDER.test(name))) return ''
  let path = folder
  for (const name of names) {
    path = join(path, name)
    await mkdir(path).catch(ignoreExisting)
    if (!(await lstat(path)).isDirectory()) return ''
  }
  return names.map((name) => `${name}/`).join('')
}

/** Whether the file has this content, now or already. */
async function holds(path: string, bytes: Uint8Array): Promise<boolean> {
  try {
    await writeFile(path, bytes, { flag: 'wx' })
    return true
  } catch (error) {
    ignoreExisting(error)
  }
  const status = await lstat(path)
  return status.isFile() && status.size === bytes.length && (await readFile(path)).equals(bytes)
}

function ignoreExisting(error: unknown): void {
  if (errorCode(error) !== 'EEXIST') throw error
}
