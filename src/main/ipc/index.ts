import type { Desktop } from 'shell'
import { registerBootInfo } from './bootInfo'
import { registerCmdHandlers } from './commands'
import { registerDialogHandlers } from './dialogs'
import { registerExportHandlers } from './exports'
import type { FileOperations } from './files'
import { registerFsHandlers, registerPathHandlers } from './files'
import { registerRipgrepHandlers } from './folderSearch'
import { registerFontsHandlers } from './fonts'
import { ImageClipboard, registerImageClipboardHandlers } from './imageClipboard'
import { registerImagePathHandler } from './imagePaths'
import { registerDiagramHandlers } from './network/diagrams'
import { registerLinkHtmlHandler } from './network/linkHtml'
import { registerShellHandlers } from './shell'
import { registerI18nHandlers } from './translations'
import { registerUploaderHandlers } from './upload'
import type { UploaderSettings } from './upload/uploaders'
import { registerWindowHandlers } from './windowControls'

/** What the services read of the user's settings, each time anew. Asked only when a page asks. */
interface ServiceSettings {
  /** The server that draws PlantUML diagrams; empty for the usual one. */
  plantumlServer(): string
  uploader(): UploaderSettings
}

/**
 * Everything that pages can ask of the main process and that belongs to no window. Called once, before the first page.
 * The returned function releases what the services keep for pages.
 */
export function registerSandboxIpcHandlers(
  desktop: Desktop,
  operations: FileOperations,
  settings: ServiceSettings,
): () => void {
  const { messages, fetch } = desktop
  const images = new ImageClipboard(desktop.clipboard)
  registerBootInfo(desktop)
  registerFsHandlers(desktop, operations)
  registerPathHandlers(messages)
  registerRipgrepHandlers(messages, operations)
  registerUploaderHandlers(messages, settings.uploader)
  registerFontsHandlers(messages)
  registerShellHandlers(desktop, images)
  registerWindowHandlers(desktop)
  registerCmdHandlers(messages)
  registerI18nHandlers(messages)
  registerDialogHandlers(desktop)
  registerDiagramHandlers(messages, settings.plantumlServer, fetch)
  registerLinkHtmlHandler(messages, fetch)
  registerImageClipboardHandlers(messages, images, fetch)
  registerExportHandlers(desktop)
  return registerImagePathHandler(messages)
}
