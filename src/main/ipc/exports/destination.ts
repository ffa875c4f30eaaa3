import { basename, dirname, extname, join, resolve } from 'node:path'
import type { Desktop, DesktopWindow } from 'shell'
import { disk } from '../../filesystem'
import { t } from '../../i18n'

interface ExportedDocument {
  /** Empty for an unsaved document. */
  readonly pathname: string
  readonly title: string
}

/** A name for the export, without an extension. Only `droppedExtension` is taken off, or any when it is not given. */
export function exportName({ pathname, title }: ExportedDocument, droppedExtension?: string): string {
  return sanitizeFilename(pathname ? basename(pathname, droppedExtension ?? extname(pathname)) : title)
}

/** Replaces what some system does not allow in a file's name. */
export function sanitizeFilename(name: string): string {
  return name.replace(/[/\\:*?"<>|]/g, '-').trim() || 'Untitled'
}

/**
 * Asks where to export to. The path has the format's extension, and the user has agreed to replace what is there. Null
 * when they have not. Rejects when it is the exported document itself.
 */
export async function askForDestination(
  desktop: Pick<Desktop, 'dialogs' | 'folder'>,
  window: DesktopWindow,
  { pathname }: ExportedDocument,
  name: string,
  format: { readonly label: string; readonly extension: string },
): Promise<string | null> {
  const start = pathname ? dirname(pathname) : desktop.folder('documents')
  const chosen = await desktop.dialogs.showSave(window, {
    defaultPath: join(start, name + format.extension),
    filters: [{ name: format.label, extensions: [format.extension.slice(1)] }],
    extension: format.extension,
  })
  if (chosen) await assertExportDestination(pathname, chosen)
  return chosen
}

async function assertExportDestination(source: string, destination: string): Promise<void> {
  if (!source) return
  if (resolve(source) === resolve(destination) || (await isDocument(source, destination))) {
    throw new Error(t('readingMode.exportSource'))
  }
}

/** A file that responds is no document whose disk does not. */
async function isDocument(source: string, existing: string): Promise<boolean> {
  return (await disk.exists(existing)) && disk.isSameFile(source, existing).catch(() => false)
}
