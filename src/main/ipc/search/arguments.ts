import { basename, sep } from 'node:path'
import type { SearchOptions } from '../../../common/filesystem/search'

/** What the search program is started with to look for a text below `root`. */
export function textSearchArguments(root: string, pattern: string, options: SearchOptions): string[] {
  const expression = options.isRegexp ? prepareExpression(pattern) : null
  return [
    '--json',
    ...(expression === null ? ['--fixed-strings'] : ['--regexp', expression]),
    ...(expression?.includes('\\n') ? ['--multiline'] : []),
    options.isCaseSensitive ? '--case-sensitive' : '--ignore-case',
    ...(options.isWholeWord ? ['--word-regexp'] : []),
    ...(options.followSymlinks ? ['--follow'] : []),
    ...(options.maxFileSize ? ['--max-filesize', String(options.maxFileSize)] : []),
    ...visibilityArguments(options),
    ...prepareGlobs(root, options.inclusions).flatMap((glob) => ['--iglob', glob]),
    ...prepareGlobs(root, options.exclusions).flatMap((glob) => ['--iglob', `!${glob}`]),
    '--',
    ...(expression === null ? [pattern] : []),
    root,
  ]
}

/** What lists the files below `root`, each path closed by a zero, which no path can hold. */
export function fileSearchArguments(root: string, options: SearchOptions): string[] {
  return [
    '--files',
    '--null',
    ...(options.followSymlinks ? ['--follow'] : []),
    ...visibilityArguments(options),
    ...prepareGlobs(root, options.inclusions).flatMap((glob) => ['--iglob', glob]),
    '--',
    root,
  ]
}

function visibilityArguments({ includeHidden, noIgnore }: SearchOptions): string[] {
  return [...(includeHidden ? ['--hidden'] : []), ...(noIgnore ? ['--no-ignore'] : [])]
}

/** People who know JavaScript escape slashes; the program need not. Two hyphens alone would be taken for an option. */
function prepareExpression(pattern: string): string {
  if (pattern === '--') return '\\-\\-'
  return pattern.replace(/\\(.)/gs, (escaped, character) => (character === '/' ? '/' : escaped))
}

/** Globs count from any folder below the root, and cover what lies in a folder that they name. */
function prepareGlobs(root: string, globs: readonly string[] = []): string[] {
  const rootName = basename(root)
  return globs.flatMap((given) => {
    const glob = given.replaceAll(sep, '/')
    if (!glob) return []
    if (glob === rootName) return ['**/*']
    const inRoot = glob.startsWith(`${rootName}/`) ? glob.slice(rootName.length + 1) : glob
    const trimmed = inRoot.replace(/\/$/, '')
    const anywhere = trimmed.startsWith('**/') ? trimmed : `**/${trimmed}`
    return anywhere.endsWith('/**') ? [anywhere] : [anywhere, `${anywhere}/**`]
  })
}
