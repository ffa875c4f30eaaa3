import type { ClipboardItem } from '../clipboard'

/**
 * What the shell's script in a page does for the main side: each is asked for by its name. A page can reach the
 * clipboard, decode pictures and use the system's network settings; the main process cannot.
 */
export interface PageServices {
  /** The clipboard's items: their data by format. */
  readClipboard(): Promise<readonly ClipboardItem[]>
  writeClipboard(data: ReadonlyMap<string, string | Uint8Array>): Promise<void>
  /** Makes the page ready for a paste, which only the main side can bring about. */
  expectPaste(): void
  /** The paths of the files that were pasted then. */
  pastedFiles(): Promise<readonly string[]>
  /** Starts a request, which the main side intercepts. Resolves when its body can be read. */
  request(id: string, address: string): Promise<void>
  /** The next piece of the body; null at its end. */
  readResponse(id: string): Promise<Uint8Array | null>
  abortRequest(id: string): void
  /** Null for bytes that are no image. */
  encodePng(image: Uint8Array): Promise<Uint8Array | null>
  /** Does nothing: its reply shows that the page has had all earlier messages. */
  catchUp(): void
  /** Width, height, then red, green, blue and alpha of each pixel as one number with alpha highest. */
  decodeIcon(image: Uint8Array): Promise<readonly number[]>
}
