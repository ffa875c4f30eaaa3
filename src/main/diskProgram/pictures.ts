import { realpath } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { sep } from 'node:path'
import { HEAD_LENGTH, imageType } from '../filesystem/imageType'
import { openOrdinaryFile } from './ordinaryFile'

/** What pages show, as the second part of its MIME type. */
const SHOWN: Readonly<Record<string, string>> = {
  png: 'png',
  jpg: 'jpeg',
  gif: 'gif',
  webp: 'webp',
  svg: 'svg+xml',
}

/** The whole file, or only its head when that is no picture's; null when there is no such file. */
export async function readPicture(path: string): Promise<Buffer | null> {
  try {
    const file = await openOrdinaryFile(path)
    try {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_LENGTH))
      const head = buffer.subarray(0, bytesRead)
      return imageType(head) ? Buffer.concat([head, await file.readFile()]) : head
    } finally {
      await file.close()
    }
  } catch {
    return null
  }
}

/**
 * How programs for Windows and Java begin, and the files that start one. Linux goes by that where a name says nothing, and some of
 * its desktops whatever the name says.
 */
const PROGRAM =
  /^(?:MZ|L\0{3}.{3}\0{5}\xc0|PK.{28}[ -\xf7]+\xfe\xca|.{0,256}?(?:<jnlp|\[InternetShortcut|Desktop Entry\]))/s
/** The same for packages of Debian, Red Hat, Snap, macOS, Flatpak and AppImage. */
const PACKAGE =
  /^(?:!<arch>\ndebian|\xed\xab\xee\xdb|hsqs|sqsh|xar!|flatpak\0|xdg-app\0|.{0,256}?\[Flatpak Re[fp]|\x7fELF.{4}AI)/s

/** What the system may run or install, judged by how it begins; null for every other file. */
export async function readHarmfulKind(path: string): Promise<'program' | 'package' | null> {
  const content = await readPicture(path)
  const head = content?.toString('latin1', 0, HEAD_LENGTH) ?? ''
  if (PROGRAM.test(head)) return 'program'
  return PACKAGE.test(head) ? 'package' : null
}

/** A picture in the folder for temporary files as a data address; empty for every other file. */
export async function readTemporaryPicture(path: string): Promise<string> {
  const real = await realpath(path).catch(() => '')
  if (!real.startsWith((await realpath(tmpdir())) + sep)) return ''
  const picture = await readPicture(real)
  const type = picture && SHOWN[imageType(picture) ?? '']
  return type ? `data:image/${type};base64,${picture.toString('base64')}` : ''
}
