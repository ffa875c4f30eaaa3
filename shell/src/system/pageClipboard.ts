/*
 * Carries out clipboard work by asking the hidden page, and turns to the X11 display for two
 * things: offering selected text and recognising a word processor's format. Both are fetched
 * through functions at each call, so nothing is asked of them before it is needed. Reading and
 * writing text go through the general `read` and `write`.
 */
import type { Clipboard, ClipboardItem } from '../clipboard'
import type { HiddenPage } from '../window/hiddenPage'
import type { X11Display } from '../x11/display'

/** A page can offer HTML and even RTF, but no name of its own choice. */
const WRITER_FORMAT = 'application/x-openoffice-embed-source-xml;windows_formatname="Star Embed Source (XML)"'

/** The system's clipboard, reached through the shell's hidden page. */
export class PageClipboard implements Clipboard {
  readonly #page: () => Promise<HiddenPage>
  /**
   * Gives null where there is no X11 display. Selected text is then not offered, and nothing
   * counts as coming from a word processor.
   */
  readonly #display: () => X11Display | null

  constructor(page: () => Promise<HiddenPage>, display: () => X11Display | null) {
    this.#page = page
    this.#display = display
  }

  async readText(): Promise<string> {
    const items = await this.read()
    // Takes the first item whose plain text is a string; items that hold it in another form are
    // passed over.
    const text = items.map((item) => item.get('text/plain')).find((part) => typeof part === 'string')
    return text ?? ''
  }

  async writeText(text: string): Promise<void> {
    await this.write({ text })
  }

  async read(): Promise<readonly ClipboardItem[]> {
    const items = await (await this.#page()).ask('readClipboard')
    // An empty clipboard is read as one item of no format.
    return items.filter(({ size }) => size > 0)
  }

  async write({ png, text, html }: Parameters<Clipboard['write']>[0]): Promise<void> {
    const data = new Map<string, string | Uint8Array>()
    if (png) data.set('image/png', png)
    // Compared with undefined, so that an empty text is still written.
    if (text !== undefined) data.set('text/plain', text)
    if (html !== undefined) data.set('text/html', html)
    await (await this.#page()).ask('writeClipboard', data)
  }

  async encodePng(image: Uint8Array): Promise<Uint8Array | null> {
    return (await this.#page()).ask('encodePng', image)
  }

  async offerSelectedText(text: string): Promise<void> {
    this.#display()?.selectedText.offer(text)
  }

  async isFromWordProcessor(): Promise<boolean> {
    return (await this.#display()?.clipboardOffers(WRITER_FORMAT)) ?? false
  }

  async files(): Promise<readonly string[]> {
    return (await this.#page()).copiedFiles()
  }
}
