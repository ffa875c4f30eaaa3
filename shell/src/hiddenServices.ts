import type { ClipboardItem } from './clipboard'
import type { ColorScheme } from './desktop'

/**
 * What the shell's hidden page does for the main side: each is asked for by its name. A page can read the clipboard, see
 * the system's colours and decode pictures; the main process can do none of that.
 */
export interface HiddenServices {
  colorScheme(): ColorScheme
  /** The clipboard's items: their data by format. */
  readClipboard(): Promise<readonly ClipboardItem[]>
  writeClipboard(data: ReadonlyMap<string, string | Uint8Array>): Promise<void>
  /** Makes the page ready for a paste, which only the main side can bring about. */
  expectPaste(): void
  /** The paths of the files that were pasted then. */
  pastedFiles(): Promise<readonly string[]>
  /** Width, height, then red, green, blue and alpha of each pixel as one number with alpha highest. */
  decodeIcon(image: Uint8Array): Promise<readonly number[]>
}
