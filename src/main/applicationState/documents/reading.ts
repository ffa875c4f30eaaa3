import { basename } from 'node:path'
import type { OpenFileOptions, SessionNotification } from '#common/applicationState/protocol'
import type { DocumentSnapshot, SaveFormat } from '#common/applicationState/records'
import type { LoadedMarkdownFile } from '#common/filesystem/markdownFile'
import { loadCliMarkdownFile, loadMarkdownFile } from '../../filesystem/markdown'
import { t } from '../../i18n'
import type { Preference } from '../../preferences'
import { createFileLocation, createStateId } from '../records/identity'

export type FilePreferences = Pick<Preference, 'getItem' | 'getPreferredEol'>

export interface ReadDocument {
  readonly document: DocumentSnapshot
  readonly markdown: string
  /** Saving the text would damage the file, so it is open for reading only. */
  readonly isLossy: boolean
}

export async function readDocument(
  preferences: FilePreferences,
  pathname: string,
  { allowMissing = false, readOnly }: OpenFileOptions = {},
  id = createStateId(),
): Promise<ReadDocument> {
  const reading = [
    preferences.getPreferredEol(),
    preferences.getItem('autoGuessEncoding'),
    preferences.getItem('trimTrailingNewline'),
    preferences.getItem('autoNormalizeLineEndings'),
  ] as const
  const file =
    allowMissing && !readOnly
      ? await loadCliMarkdownFile(pathname, preferences.getItem('defaultEncoding'), ...reading)
      : await loadMarkdownFile(pathname, ...reading)
  const { markdown, isLossy } = file
  const opensForReading = file.rawBaseline.exists && preferences.getItem('defaultOpenMode') === 'read'
  return {
    document: { ...documentOnDisk(id, file), readOnly: isLossy || (readOnly ?? opensForReading) },
    markdown,
    isLossy,
  }
}

/** A document as its file has it. */
export function documentOnDisk(id: string, file: LoadedMarkdownFile): DocumentSnapshot {
  const { rawBaseline } = file
  return {
    id,
    title: basename(file.pathname),
    resource: {
      kind: 'file',
      location: createFileLocation(file.pathname),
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

export function lossyNotice({ title }: DocumentSnapshot): SessionNotification {
  return { title, type: 'warning', message: t('session.undecodableBytes') }
}
