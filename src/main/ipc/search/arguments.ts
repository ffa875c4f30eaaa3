import * as paths from 'node:path'
import { basename, sep } from 'node:path'
import { hasMarkdownExtension, isChildOfDirectory, MARKDOWN_EXTENSIONS } from '#common/filesystem/paths'
import type { SearchOptions } from '#common/filesystem/search'
import type { FolderTraps } from '../../diskProgram/folderWatch'

/** What is larger cannot be opened either. */
const LARGEST_FILE = '64M'
/** A command line has an end. */
const MOST_LINKS = 500

/** Spares the program all other files. Its file types are case-sensitive. */
const ONLY_MARKDOWN = [
  ...MARKDOWN_EXTENSIONS.flatMap((extension) => [
    '--type-add',
    `writing:*.${extension.replace(/./g, (letter) => `[${letter}${letter.toUpperCase()}]`)}`,
  ]),
  '--type=writing',
]

/** The side bar does not look into these, so nobody knows their links and ignore files. */
const NOT_IN_PACKAGES = ['--glob', '!node_modules*']

/** What the search program is started with to look for a text below `root`. */
export function textSearchArguments(
  root: string,
  pattern: string,
  options: SearchOptions,
  traps: FolderTraps | null = null,
): string[] {
  const expressions = options.isRegexp ? [prepareExpression(pattern)] : formsOf(pattern, options)
  return [
    '--json',
    ...expressions.map((expression) => `--regexp=${expression}`),
    ...(options.isRegexp && expressions[0]?.includes('\\n') ? ['--multiline'] : []),
    options.isCaseSensitive ? '--case-sensitive' : '--ignore-case',
    ...(options.isWholeWord ? ['--word-regexp'] : []),
    '--max-filesize',
    String(options.maxFileSize || LARGEST_FILE),
    ...selectionArguments(options, traps),
    ...linkArguments(root, options, traps),
    ...exclusionGlobs(root, options.exclusions).flatMap((glob) => ['--iglob', `!${glob}`]),
    '--',
    options.file ?? root,
  ]
}

/**
 * Some programs write an accent as a character of its own, a blank that does not end a line, or a curved apostrophe. Turkish has a
 * capital for the "i" with a dot, and one for that without. Nobody sees the backslash that keeps a sign from being a mark.
 */
function formsOf(text: string, { isCaseSensitive }: SearchOptions): string[] {
  const forms = new Set([text, text.normalize('NFC'), text.normalize('NFD')])
  // Without a word around it, the very sign is meant.
  const apostrophe = /\p{L}/u.test(text) ? "['’]" : "'"
  return Array.from(forms, (form) => {
    const expression = form
      .replace(/[!-/:-@[-`{-~]/g, (sign, place: number) => {
        const literal = /[\\^$.*+?()[\]{}|]/.test(sign) ? `\\${sign}` : sign
        return place > 0 && sign !== '\\' ? `\\\\?${literal}` : literal
      })
      .replaceAll("'", apostrophe)
      .replaceAll(' ', '[ \u00a0\u202f]')
    return isCaseSensitive ? expression : expression.replace(/[iıIİ]/g, '[iıIİ]')
  })
}

/** What lists the files below `root`, each path closed by a zero, which no path can hold. */
export function fileSearchArguments(
  root: string,
  options: SearchOptions,
  traps: FolderTraps | null = null,
): string[] {
  return [
    '--files',
    '--null',
    ...selectionArguments(options, traps),
    ...linkArguments(root, options, traps),
    '--',
    root,
  ]
}

/**
 * The program knows no circle but a link to where it has just come from: among a dozen links to one another it would
 * never reach an end.
 */
function linkArguments(root: string, { followSymlinks }: SearchOptions, traps: FolderTraps | null): string[] {
  if (!followSymlinks || !traps || traps.links.length > MOST_LINKS) return []
  const links = traps.links.filter((link) => isChildOfDirectory(paths, root, link))
  const globs = links.map((link) => {
    const path = paths.relative(root, link).replaceAll(paths.sep, '/')
    return `!/${path.replace(/[\\*?[\]{}]/g, '\\$&')}`
  })
  return ['--follow', ...NOT_IN_PACKAGES, ...globs.flatMap((glob) => ['--glob', glob])]
}

/** Which files to look at. Of these, `inclusionTest` takes those that were asked for. */
function selectionArguments(
  { includeHidden, noIgnore, inclusions = [] }: SearchOptions,
  traps: FolderTraps | null,
): string[] {
  return [
    ...(noIgnore ? ['--no-ignore'] : [...NOT_IN_PACKAGES, ...ignoreFileArguments(traps)]),
    ...(inclusions.length > 0 && inclusions.every(hasMarkdownExtension) ? ONLY_MARKDOWN : []),
    // A file of a wanted type would be found although it is hidden.
    ...(includeHidden ? ['--hidden'] : ['--iglob', '!.*']),
  ]
}

/**
 * The program would wait at an ignore file that is a pipe, and take all memory for one that has no end. Those in the folders
 * of Git itself can be anywhere, so it reads none of these.
 */
function ignoreFileArguments(traps: FolderTraps | null): string[] {
  return [traps?.hasOrdinaryIgnoreFiles ? '--no-ignore-exclude' : '--no-ignore']
}

/** People who know JavaScript escape slashes; the program need not. */
const prepareExpression = (pattern: string): string =>
  pattern.replace(/\\(.)/gs, (escaped, character) => (character === '/' ? '/' : escaped))

/** Globs count from any folder below the root, and cover what lies in a folder that they name. */
function exclusionGlobs(root: string, globs: readonly string[] = []): string[] {
  return globs.filter(Boolean).flatMap((glob) => {
    const anywhere = `**/${namedBelow(root, glob)}`
    return [anywhere, `${anywhere}/**`]
  })
}

/** The glob as it counts from any folder below the root. It may begin with the name of the root itself. */
export function namedBelow(root: string, glob: string): string {
  const rootName = basename(root)
  const given = glob.replaceAll(sep, '/').replace(/\/$/, '')
  if (given === rootName) return '*'
  const inRoot = given.startsWith(`${rootName}/`) ? given.slice(rootName.length + 1) : given
  return inRoot.replace(/^\*\*\//, '')
}
