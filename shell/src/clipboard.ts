/** Data by format: "text/plain", "text/html", "image/png", "text/uri-list". */
export type ClipboardItem = ReadonlyMap<string, string | Uint8Array>

export interface Clipboard {
  readText(): Promise<string>
  writeText(text: string): Promise<void>
  read(): Promise<readonly ClipboardItem[]>
  /** Puts all formats on the clipboard as one item. */
  write(item: { readonly png?: Uint8Array; readonly text?: string; readonly html?: string }): Promise<void>
  /** Decodes an image and encodes it as PNG for `write`; null for bytes that are no image. */
  encodePng(image: Uint8Array): Promise<Uint8Array | null>
  /**
   * Offers other programs a text for their middle click, in place of what the page itself would give them as selected,
   * until something else is selected. Only on X11.
   */
  offerSelectedText(text: string): Promise<void>
  /**
   * Whether a word processor of this machine, which no web page can pass for, has put there what the clipboard holds. False
   * where the platform does not tell.
   */
  isFromWordProcessor(): Promise<boolean>
  /** Paths of copied files, where the platform provides them. */
  files(): Promise<readonly string[]>
}
