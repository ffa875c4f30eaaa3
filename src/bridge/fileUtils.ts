/*
 * Gives a page its file operations. Work on the disk goes to the main process as requests and
 * comes back as promises, while the checks for a parent folder and for a Markdown extension run in
 * the page and answer at once. `isSamePathSync` must answer at once too, so it compares the
 * strings first and blocks the page only if they leave the matter open.
 */
import type { FileUtils } from '#common/bridge/pageGlobals'
import { hasMarkdownExtension, isChildOfDirectory } from '#common/filesystem/paths'
import type { PlatformPath } from '#common/platformPath'
import type { ShellConnection } from './connection'

export function createFileUtils(
  shell: ShellConnection,
  path: PlatformPath,
  markdownInclusions: readonly string[],
): FileUtils {
  return {
    isFile: (path) => shell.request('lv::fs::is-file', path),
    isDirectory: (path) => shell.request('lv::fs::is-directory', path),
    pathExists: (path) => shell.request('lv::fs::path-exists', path),
    isExecutable: (path) => shell.request('lv::fs::is-executable', path),
    isImageFile: (path) => shell.request('lv::paths::is-image', path),
    stat: (path) => shell.request('lv::fs::stat', path),
    // One channel serves both forms: the encoding decides between text and bytes.
    readFile: <Content>(path: string, encoding?: string) =>
      shell.request('lv::fs::read-file', path, encoding) as Promise<Content>,
    readdir: (path) => shell.request('lv::fs::readdir', path),
    writeFile: (path, data) => shell.request('lv::fs::write-file', path, data),
    outputFile: (path, data) => shell.request('lv::fs::output-file', path, data),
    copy: (source, destination) => shell.request('lv::fs::copy', source, destination),
    move: (source, destination) => shell.request('lv::fs::move', source, destination),
    copyWithContentHash: (source, folder) => shell.request('lv::fs::copy-with-content-hash', source, folder),
    ensureDir: (path) => shell.request('lv::fs::ensure-dir', path),
    emptyDir: (path) => shell.request('lv::fs::empty-dir', path),
    unlink: (path) => shell.request('lv::fs::unlink', path),
    // Here `path` is the platform's path object from the outer function; in the closures above, a
    // parameter of the same name hides it.
    isChildOfDirectory: (folder, child) => isChildOfDirectory(path, folder, child),
    hasMarkdownExtension,
    isSamePathSync: (pathA, pathB, isNormalized) => isSamePath(shell, path, pathA, pathB, isNormalized),
    MARKDOWN_INCLUSIONS: markdownInclusions,
  }
}

/**
 * Runs the cheap tests first, so that only paths differing in nothing but case cost a blocking
 * question: `/a/B.md` and `/a/b.md` do, `/a/b.md` and `/a/c.md` do not.
 */
function isSamePath(
  shell: ShellConnection,
  { normalize }: PlatformPath,
  pathA: string,
  pathB: string,
  isNormalized = false,
): boolean {
  // An empty path names no file, so even two empty ones are not the same.
  if (!pathA || !pathB) return false
  const a = isNormalized ? pathA : normalize(pathA)
  const b = isNormalized ? pathB : normalize(pathB)
  if (a.length !== b.length) return false
  if (a === b) return true
  if (a.toLowerCase() !== b.toLowerCase()) return false
  try {
    // Whether case matters depends on the file system, which the strings cannot tell.
    return shell.requestBlocking('lv::paths::is-same-sync', a, b)
  } catch {
    // A failed question counts as a no, so the caller gets a boolean instead of an exception.
    return false
  }
}
