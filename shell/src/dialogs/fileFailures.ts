/*
 * Turns a file system error into a sentence for the user, picked by its code, with one general
 * wording for codes the table lacks.
 */
import { basename } from 'node:path'
import type { Words } from '../words/words'

const REASONS: Readonly<Record<string, keyof Words>> = {
  ENOENT: 'gone',
  ENOTDIR: 'notAFolder',
  EACCES: 'noPermission',
  EPERM: 'noPermission',
  EEXIST: 'nameTaken',
  EROFS: 'readOnlyDisk',
  ENOSPC: 'diskFull',
  ENAMETOOLONG: 'nameTooLong',
  EINVAL: 'unusableName',
  ESILENT: 'diskSilent',
  ELOOP: 'linkCircle',
}

/** Describes a file system error in plain words. */
export function explainFailure(
  { code = '', path = '', message }: NodeJS.ErrnoException,
  words: Words,
): string {
  // The root has an empty base name, so the path itself is shown.
  const name = basename(path) || path
  const text = words[REASONS[code] ?? 'cannotRead']
  // Functions as replacements keep a `$&` in a file name literal.
  return text.replace('{name}', () => name).replace('{reason}', () => message)
}
