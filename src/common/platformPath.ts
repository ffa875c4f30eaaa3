/** The path functions of one platform, for pages, which have no module of the system's. */
export interface PlatformPath {
  readonly sep: string
  readonly delimiter: string
  basename(path: string, extension?: string): string
  dirname(path: string): string
  extname(path: string): string
  join(...paths: string[]): string
  resolve(...paths: string[]): string
  relative(from: string, to: string): string
  isAbsolute(path: string): boolean
  normalize(path: string): string
  parse(path: string): ParsedPath
  format(parts: Partial<ParsedPath>): string
}

export interface ParsedPath {
  readonly root: string
  readonly dir: string
  readonly base: string
  readonly ext: string
  readonly name: string
}

/**
 * What differs between the platforms as data; a few steps in createPlatformPath also ask
 * isWindows.
 */
interface PathSyntax {
  readonly sep: string
  readonly delimiter: string
  readonly separators: RegExp
  readRoot(path: string): Root
  isSame(a: string, b: string): boolean
}

/** The beginning of a path, which ".." never leaves. */
interface Root {
  /** A drive ("C:") or a share ("\\server\folder"). */
  readonly device: string
  readonly isAbsolute: boolean
  /** How much of the path it takes as it is written. */
  readonly length: number
}

const POSIX: PathSyntax = {
  sep: '/',
  delimiter: ':',
  separators: /\/+/,
  readRoot(path) {
    const isAbsolute = path.startsWith('/')
    return { device: '', isAbsolute, length: isAbsolute ? 1 : 0 }
  },
  isSame: (a, b) => a === b,
}

const WINDOWS: PathSyntax = {
  sep: '\\',
  delimiter: ';',
  separators: /[\\/]+/,
  readRoot(path) {
    // Tried before the drive pattern, which would take "\\server\share" for a plain path with a
    // leading separator. The device is rewritten with backslashes, but length counts the
    // characters as written, including one separator after the share.
    const share = /^[\\/]{2}([^\\/]+)[\\/]+([^\\/]+)[\\/]?/.exec(path)
    if (share) return { device: `\\\\${share[1]}\\${share[2]}`, isAbsolute: true, length: share[0].length }
    // Both groups are optional, so "C:a" gives the device "C:" with length 2 and is not absolute:
    // it counts from a folder on that drive.
    const [whole = '', device = '', separator] = /^([a-zA-Z]:)?([\\/])?/.exec(path) ?? []
    return { device, isAbsolute: separator !== undefined, length: whole.length }
  },
  isSame: (a, b) => a.toLowerCase() === b.toLowerCase(),
}

/** @param currentFolder what relative paths count from */
export function createPlatformPath(isWindows: boolean, currentFolder = ''): PlatformPath {
  const syntax = isWindows ? WINDOWS : POSIX
  const { sep, delimiter, separators, readRoot, isSame } = syntax

  const writeRoot = ({ device, isAbsolute }: Root) => device + (isAbsolute ? sep : '')
  const segmentsOf = (path: string) => path.slice(readRoot(path).length).split(separators).filter(Boolean)
  const isAbsolute = (path: string) => readRoot(path).isAbsolute

  const normalize = (path: string) => {
    const root = readRoot(path)
    const segments = collapse(segmentsOf(path), root.isAbsolute)
    // An empty result is written as "." unless the root stands for itself: "C:" becomes "C:.", but
    // "/" stays "/".
    const rest = segments.join(sep) || (root.isAbsolute ? '' : '.')
    // A separator at the end is kept, as in "/a/c/", unless it belongs to the root, which
    // writeRoot has already written.
    const trailing = rest && path.length > root.length && separators.test(path.slice(-1)) ? sep : ''
    return writeRoot(root) + rest + trailing
  }

  const join = (...paths: string[]) => {
    const parts = paths.filter(Boolean)
    const joined = parts.join(sep)
    // Only a first part that names a share makes one: "\" and "\a" do not become "\\a".
    const isShare = /^[\\/]{2}[^\\/]/.test(parts[0] ?? '')
    return normalize(isWindows && !isShare ? joined.replace(/^[\\/]{2,}/, sep) : joined)
  }

  const resolve = (...paths: string[]) => {
    let device = ''
    let isResolved = false
    let segments: string[] = []
    // Goes from the last path back to the current folder, since later paths win. Segments are put
    // in front until an absolute path is met. On Windows the search then goes on for a drive: for
    // "D:\a" and "\b", the "\b" settles the segments and "D:\a" gives only its drive, hence
    // "D:\b".
    for (const path of [currentFolder, ...paths].reverse()) {
      const root = readRoot(path)
      // A path on another drive or share has no part in the result.
      if (root.device && device && !isSame(root.device, device)) continue
      device ||= root.device
      if (!isResolved) segments = [...segmentsOf(path), ...segments]
      isResolved ||= root.isAbsolute
      if (isResolved && (device || !isWindows)) break
    }
    return writeRoot({ device, isAbsolute: true, length: 0 }) + collapse(segments, true).join(sep)
  }

  const relative = (from: string, to: string) => {
    const target = resolve(to)
    const start = resolve(from)
    // No chain of ".." leads from one drive or share to another, so the absolute target is the
    // answer.
    if (!isSame(readRoot(start).device, readRoot(target).device)) return target
    const up = segmentsOf(start)
    const down = segmentsOf(target)
    let common = 0
    while (common < up.length && common < down.length && isSame(up[common] ?? '', down[common] ?? ''))
      common += 1
    // One ".." for each folder left, then the way down: from "/a/b/c" to "/a/d" only "a" is
    // common, which gives "../../d". Equal paths give an empty string.
    return [...up.slice(common).map(() => '..'), ...down.slice(common)].join(sep)
  }

  const basename = (path: string, extension = '') => {
    const base =
      (isWindows ? path.replace(/^[a-zA-Z]:/, '') : path).split(separators).filter(Boolean).at(-1) ?? ''
    // A name that consists of the extension alone is kept whole, so ".md" without ".md" does not
    // become empty.
    return extension && base !== extension && base.endsWith(extension)
      ? base.slice(0, -extension.length)
      : base
  }

  const extname = (path: string) => extensionOf(basename(path))

  /** Everything before the last segment, as it is written. */
  const folderOf = (path: string) => {
    const { length } = readRoot(path)
    // The lookbehind lets a match begin only at the start of a run of separators, so a long run
    // inside the path is not tried again from each of its characters.
    const separatorsAtEnd = isWindows ? /(?<![\\/])[\\/]+$/ : /(?<!\/)\/+$/
    const nameAtEnd = isWindows ? /(?<![^\\/])[^\\/]+$/ : /(?<![^/])[^/]+$/
    const rest = path.slice(length).replace(separatorsAtEnd, '').replace(nameAtEnd, '')
    return path.slice(0, length) + rest.replace(separatorsAtEnd, '')
  }

  return {
    sep,
    delimiter,
    basename,
    extname,
    join,
    resolve,
    relative,
    isAbsolute,
    normalize,
    dirname: (path) => folderOf(path) || '.',
    parse(path) {
      const base = segmentsOf(path).at(-1) ?? ''
      const ext = extensionOf(base)
      const root = path.slice(0, readRoot(path).length)
      return { root, dir: folderOf(path), base, ext, name: ext ? base.slice(0, -ext.length) : base }
    },
    // A base wins over name and ext. When dir equals the root no separator is added, because "/"
    // already ends with one.
    format({ root = '', dir = root, base, name = '', ext = '' }) {
      const file = base ?? name + (ext && !ext.startsWith('.') ? `.${ext}` : ext)
      return dir && dir !== root ? dir + sep + file : dir + file
    },
  }
}

function extensionOf(base: string): string {
  // The dot must not come first, so ".hidden" has no extension. In ".." the last dot is at 1,
  // which is why that name is excluded by itself.
  const dot = base.lastIndexOf('.')
  return dot > 0 && base !== '..' ? base.slice(dot) : ''
}

/** Takes out "." and what ".." takes back; the root holds every ".." that would leave it. */
function collapse(segments: readonly string[], isAbsolute: boolean): string[] {
  const kept: string[] = []
  for (const segment of segments) {
    // A ".." removes only a real name before it. In a relative path it is kept when there is none:
    // "../a/.." becomes "..", because the second ".." takes back "a" and not the first "..".
    if (segment === '..' && kept.length > 0 && kept.at(-1) !== '..') kept.pop()
    else if (segment !== '.' && !(segment === '..' && isAbsolute)) kept.push(segment)
  }
  return kept
}
