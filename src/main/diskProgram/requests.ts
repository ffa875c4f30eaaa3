/*
 * Gathers the disk functions into one object, whose exported type describes what callers can ask
 * for. Four groups are spread first, so an entry named after them wins over one of the same name.
 * The others pass a function on as it is or wrap it. Completing and forgetting image paths work on
 * one shared `ImagePathCompletion`.
 */
import { diskTasks } from 'shell/diskTasks'
import { isMountPoint, readDocument, versionAt, writeDocument } from './documents'
import * as files from './files'
import * as folders from './folders'
import { isEndlessDrawing } from './foreignWork'
import { copyFileWithContentHash } from './hashedCopy'
import { ImagePathCompletion } from './imagePaths'
import { locate, locateEntry } from './location'
import { normalizeCliMarkdownPath, normalizeMarkdownPath } from './markdownPath'
import { readMarker, removeMarker, writeMarker } from './markersElsewhere'
import { requireOrdinaryFile } from './ordinaryFile'
import { isSameFile, isSamePath, normalizeAndResolvePath, resolveLocalLinkTarget } from './paths'
import { storePicture } from './pictureFolder'
import { readHarmfulKind, readPicture, readTemporaryPicture } from './pictures'
import { replaceFile } from './replaceFile'
import { isOnTrustedServer } from './servers'
import { prepareSidebarMove } from './sidebarMove'
import { readStatus } from './status'
import { clearLeftovers, makeTemporaryFolder, removeTemporaryFolder } from './temporary'
import * as transfer from './transfer'
import { writeFile } from './writeFile'

const imagePaths = new ImagePathCompletion()

/** What the main process can ask of the process that touches disks. Values travel as copies. */
export const requests = {
  ...diskTasks,
  ...files,
  ...folders,
  ...transfer,
  clearLeftovers,
  completeImagePath: (documentPath: string, source: string) => imagePaths.complete(documentPath, source),
  copyFileWithContentHash,
  forgetImagePaths: () => imagePaths.close(),
  isEndless: isEndlessDrawing,
  isMountPoint,
  isSameFile,
  isSamePath,
  locate,
  locateEntry,
  makeTemporaryFolder,
  normalizeAndResolvePath,
  normalizeCliMarkdownPath,
  normalizeMarkdownPath,
  prepareSidebarMove,
  readDocument,
  readHarmfulKind,
  readMarker,
  readPicture,
  readStatus,
  readTemporaryPicture,
  removeMarker,
  removeTemporaryFolder,
  requireOrdinaryFile,
  // Two arguments are passed on and no others, so callers can set nothing beyond path and content.
  replaceFile: (path: string, content: string | Uint8Array) => replaceFile(path, content),
  resolveLocalLinkTarget,
  shownSize: async (address: string) =>
    isOnTrustedServer(address) ? diskTasks.shownSize(address, isEndlessDrawing) : 0,
  storePicture,
  versionAt,
  writeDocument,
  writeMarker,
  writeFile: (path: string, content: string | Uint8Array) => writeFile(path, content),
}

export type DiskRequests = typeof requests
