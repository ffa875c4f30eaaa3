import { createHash } from 'node:crypto'
import { SerialQueue } from '@quirelle/primitives'
import type { Clipboard, ClipboardItem, Fetch, Messages, Page } from 'shell'
import type { ImageCopyOptions } from '#common/bridge/pageGlobals'
import { log } from '../utils/logger'
import { readClipboardImageSource } from './network/imageSource'

type ImageTarget = Pick<Clipboard, 'read' | 'write' | 'encodePng'>

interface ImageCopy {
  readonly ticket: number
  readonly owner: Page
  /** What was on the clipboard when the copy began; unknown until it has been read. */
  fingerprint: string | null
}

/**
 * Puts images on the clipboard. Making one ready takes a page time, and meanwhile the user may copy something else: an
 * image gets there only if its copy is still the newest and the clipboard holds what it held when the copy began.
 */
export class ImageClipboard {
  readonly #clipboard: ImageTarget
  #lastTicket = 0
  #active: ImageCopy | null = null
  #lastCopied: readonly [marker?: string, source?: string] = []
  readonly #writes = new SerialQueue()

  constructor(clipboard: ImageTarget) {
    this.#clipboard = clipboard
  }

  /**
   * Begins a copy and returns its ticket; null when a newer one has taken its place. With a `marker`, the clipboard
   * must still hold the HTML that the page has put there under it.
   */
  async begin(owner: Page, marker?: string, source?: string): Promise<number | null> {
    const copy = this.#activate(owner)
    this.#lastCopied = [marker, source]
    try {
      await this.#writes.settled()
      const items = await this.#clipboard.read()
      if (this.#active !== copy || (marker && !hasMarker(items, marker))) return null
      copy.fingerprint = fingerprintOf(items)
      return copy.ticket
    } finally {
      if (copy.fingerprint === null) this.#forget(copy)
    }
  }

  /** Whether an image on the clipboard comes from one of our windows. */
  isCopied(marker: string, source: string): boolean {
    return marker !== '' && this.#lastCopied[0] === marker && this.#lastCopied[1] === source
  }

  cancel(owner: Page, ticket: number): void {
    if (this.#active?.owner === owner && this.#active.ticket === ticket) this.#active = null
  }

  /** Resolves to whether the image, with its text and HTML, is on the clipboard. */
  async write(
    owner: Page,
    image: Uint8Array,
    { ticket, text, html }: ImageCopyOptions = {},
  ): Promise<boolean> {
    // Before the image is encoded, so that a copy begun meanwhile is the newer one.
    const unticketed = ticket === undefined ? this.#activate(owner) : null
    const png = await this.#clipboard.encodePng(image)
    if (!png) return false
    const copy = ticket === undefined ? unticketed : await this.#confirm(owner, ticket)
    if (!copy) return false
    return this.#writes.run(async () => {
      if (this.#active !== copy) return false
      try {
        await this.#clipboard.write({ png, text, html })
        return true
      } finally {
        this.#forget(copy)
      }
    })
  }

  /** The copy of that ticket, if nothing has come between. */
  async #confirm(owner: Page, ticket: number): Promise<ImageCopy | null> {
    const copy = this.#active
    if (copy?.ticket !== ticket || copy.owner !== owner || copy.fingerprint === null) return null
    await this.#writes.settled()
    if (this.#active !== copy) return null
    const isUnchanged = fingerprintOf(await this.#clipboard.read()) === copy.fingerprint
    return isUnchanged && this.#active === copy ? copy : null
  }

  #activate(owner: Page): ImageCopy {
    this.#lastTicket += 1
    this.#active = { ticket: this.#lastTicket, owner, fingerprint: null }
    return this.#active
  }

  #forget(copy: ImageCopy): void {
    if (this.#active === copy) this.#active = null
  }
}

export function registerImageClipboardHandlers(
  messages: Messages,
  images: ImageClipboard,
  fetch: Fetch,
): void {
  messages.handle('lv::clipboard::begin-image-copy', (sender, marker?: string, source?: string) =>
    images.begin(sender, marker, source).catch((error) => {
      log.error('clipboard.read failed:', error)
      return null
    }),
  )
  messages.handle('lv::clipboard::is-copied-image', (_, marker: string, source: string) =>
    images.isCopied(marker, source),
  )
  messages.handle('lv::clipboard::cancel-image-copy', (sender, ticket: number) =>
    images.cancel(sender, ticket),
  )
  messages.handle('lv::clipboard::read-image-source', (_, source: string) =>
    readClipboardImageSource(source, fetch),
  )
}

function hasMarker(items: readonly ClipboardItem[], marker: string): boolean {
  const html = items.map((item) => item.get('text/html')).find((found) => found !== undefined) ?? ''
  const text = typeof html === 'string' ? html : Buffer.from(html).toString()
  return text.includes(`data-quirelle-copy="${marker}"`)
}

function fingerprintOf(items: readonly ClipboardItem[]): string {
  const digest = createHash('sha256')
  for (const item of items) {
    for (const format of [...item.keys()].sort()) {
      digest
        .update(`${format}\0`)
        .update(item.get(format) ?? '')
        .update('\0')
    }
  }
  return digest.digest('hex')
}
