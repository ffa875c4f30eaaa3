import { basename } from 'node:path'
import type { OpenFileOptions, SessionNotification } from '#common/applicationState/protocol'
import type { DocumentSnapshot, FileLocation, SaveFormat } from '#common/applicationState/records'
import type { LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { disk } from '../../filesystem'
import { failureInWords } from '../../filesystem/failureWords'
import type { MarkdownReading } from '../../filesystem/markdown'
import { getCurrentLanguage, t } from '../../i18n'
import type { Preference } from '../../preferences'
import { createStateId } from '../records/identity'

export type FilePreferences = Pick<Preference, 'getItem' | 'getPreferredEol'>

export interface ReadDocument {
  readonly document: DocumentSnapshot
  readonly markdown: string
  /** Saving the text would damage the file, so it is open for reading only. */
  readonly isLossy: boolean
}

/** What is known of a document from the last session. */
interface KnownFile {
  readonly id?: string
  readonly mountPoint?: string | undefined
  readonly reader?: Pick<typeof disk, 'readDocument'>
}

export async function readDocument(
  preferences: FilePreferences,
  pathname: string,
  { allowMissing = false, readOnly }: OpenFileOptions = {},
  { id = createStateId(), mountPoint, reader = disk }: KnownFile = {},
): Promise<ReadDocument> {
  const { file, location } = await reader.readDocument(pathname, {
    ...markdownReading(preferences),
    mountPoint,
    ...(allowMissing && !readOnly && { newFileEncoding: preferences.getItem('defaultEncoding') }),
  })
  const { markdown, isLossy } = file
  const opensForReading = file.rawBaseline.exists && preferences.getItem('defaultOpenMode') === 'read'
  return {
    document: { ...documentOnDisk(id, file, location), readOnly: isLossy || (readOnly ?? opensForReading) },
    markdown,
    isLossy,
  }
}

/** How the user wants files to be read. */
export function markdownReading(preferences: FilePreferences): MarkdownReading {
  return {
    lineEnding: preferences.getPreferredEol(),
    autoGuessEncoding: preferences.getItem('autoGuessEncoding'),
    trimTrailingNewline: preferences.getItem('trimTrailingNewline'),
    autoNormalizeLineEndings: preferences.getItem('autoNormalizeLineEndings'),
    language: getCurrentLanguage(),
  }
}

/** Characters that texts hardly have: controls, and codes without a character, which data read as UTF-16 gives. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the ones to count
const DATA = /[\0-\x08\x0e-\x1a\x1c-\x1f\p{Cn}\p{Co}]/gu
const SAMPLE_LENGTH = 64 * 1024
/** Of compressed data one character in ten is such a one, of programs more. */
const DATA_SHARE = 0.05

/** Whether what was read for a text is a program, a picture or other data, which the page could take minutes to draw. */
export function isData(markdown: string): boolean {
  const sample = markdown.slice(0, SAMPLE_LENGTH)
  return (sample.match(DATA)?.length ?? 0) > sample.length * DATA_SHARE
}

/** A document as its file has it. */
export function documentOnDisk(
  id: string,
  file: LoadedMarkdownFile,
  location: FileLocation,
): DocumentSnapshot {
  const { rawBaseline } = file
  return {
    id,
    title: basename(file.pathname),
    resource: {
      kind: 'file',
      location,
      pendingCreation: file.isPendingCreation ?? false,
    },
    content: rawBaseline.exists ? { kind: 'disk', baseline: rawBaseline } : { kind: 'empty' },
    readOnly: false,
    saveFormat: saveFormatOf(file),
    view: null,
  }
}

function saveFormatOf({
  encoding,
  lineEnding,
  adjustLineEndingOnSave,
  trimTrailingNewline,
}: LoadedMarkdownFile): SaveFormat {
  return { encoding, lineEnding, adjustLineEndingOnSave, trimTrailingNewline }
}

/** An untitled document, unsaved from the start when it comes with a text. */
export function blankDocument(
  preferences: FilePreferences,
  title = 'Untitled-1',
  markdown = '',
): DocumentSnapshot {
  const lineEnding = preferences.getPreferredEol()
  return {
    id: createStateId(),
    title,
    resource: { kind: 'untitled' },
    content: markdown ? { kind: 'recovery', contentRevision: 1 } : { kind: 'empty' },
    readOnly: false,
    saveFormat: {
      encoding: { encoding: preferences.getItem('defaultEncoding'), isBom: false },
      lineEnding,
      adjustLineEndingOnSave: lineEnding === 'crlf',
      trimTrailingNewline: preferences.getItem('trimTrailingNewline'),
    },
    view: null,
  }
}

export function openingFailure(name: string, error: unknown): SessionNotification {
  return { title: t('session.openFailed', { name }), type: 'error', message: failureInWords(error) }
}

export function lossyNotice({ title }: DocumentSnapshot): SessionNotification {
  return { title, type: 'warning', message: t('session.undecodableBytes') }
}
