import type { ClipboardItem } from '../clipboard'

/**
 * What the shell's script in a page does for the main side: each is asked for by its name. A page can reach the
 * clipboard and decode pictures; the main process can do neither.
 */
export interface PageServices {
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
