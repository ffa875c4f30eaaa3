import { errorMessage } from '@quirelle/primitives'
import type { MessageKey } from '#common/i18n'
import { t } from '../i18n'
import { log } from '../utils/logger'
import { errorCode } from './errors'

const KEYS: Readonly<Record<string, MessageKey>> = {
  EACCES: 'fileFailure.noPermission',
  EPERM: 'fileFailure.noPermission',
  ENOENT: 'fileFailure.missing',
  ENOTDIR: 'fileFailure.folderIsFile',
  EEXIST: 'sideBar.move.conflict',
  EINSIDE: 'sideBar.errors.intoItself',
  EISDIR: 'fileFailure.isFolder',
  EROFS: 'fileFailure.readOnlyDisk',
  ENOSPC: 'fileFailure.diskFull',
  EDQUOT: 'fileFailure.diskFull',
  EFBIG: 'fileFailure.tooLarge',
  ERR_FS_FILE_TOO_LARGE: 'fileFailure.tooLarge',
  ERR_STRING_TOO_LONG: 'fileFailure.tooLarge',
  ENAMETOOLONG: 'fileFailure.nameTooLong',
  EBUSY: 'fileFailure.inUse',
  EIO: 'fileFailure.diskFailed',
  ESTALE: 'fileFailure.diskFailed',
  ENOTCONN: 'fileFailure.diskFailed',
  ENODEV: 'fileFailure.diskFailed',
  ESILENT: 'fileFailure.diskSilent',
  ELOOP: 'fileFailure.linkCircle',
  ENXIO: 'fileFailure.noFile',
  EMFILE: 'fileFailure.tooManyOpen',
  ENFILE: 'fileFailure.tooManyOpen',
  ENEWER: 'fileFailure.newerVersion',
  EDAMAGED: 'fileFailure.damaged',
}

/** Why a file could not be read or written, for the user: the common reasons in plain words, others as they come. */
export function failureInWords(error: unknown): string {
  const key = KEYS[errorCode(error) ?? '']
  // Whoever encodes a text may have no catalogue.
  return key
    ? t(key)
    : errorMessage(error).replace('Change Encoding', () => t('commands.file.changeEncoding'))
}

/** For an operation that a page asked for: only the message of a failure reaches the page, which shows it. */
export async function failingInWords<Result>(operation: Promise<Result>): Promise<Result> {
  try {
    return await operation
  } catch (error) {
    log.warn('A file operation failed:', error)
    throw new Error(failureInWords(error), { cause: error })
  }
}
