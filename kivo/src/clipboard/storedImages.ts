import { Format } from '../block/content/formattedText'
import { withAttributes } from '../block/formatting/inlineImage'
import type { Engine } from '../engine'
import { tokenEvents } from '../inline/projections'
import type { HtmlTagToken, ImageToken } from '../inline/token'
import { isImageToken } from '../inline/token'
import { recordChanges } from '../state/recordChanges'
import { cellText } from '../state/tableToMarkdown'
import { escapeHTML } from '../utils/escape'
import { encodeDescription, getImageSrc, imageToMarkdown } from '../utils/image'
import { replaceLater } from './lateChange'
import { escapeLabel } from './pageTitle'
import type { Records } from './recordTree'

export interface NewImage {
  readonly src: string
  readonly alt?: string
}

/** An image that the host has stored. */
interface StoredImage extends NewImage {
  /** The name under which it stands in the document until then. */
  readonly id: string
  /** The step of the history that put it there. */
  readonly step: number | undefined
}

interface Place {
  readonly content: Format
  readonly token: ImageToken | HtmlTagToken
}

/**
 * New images stand in the document at once, while the host still stores them. When it has, they get their address, wherever
 * they are by then; an image that is gone gets it when an undo brings it back.
 */
export class StoredImages {
  /** Stored images whose placeholder may still come back. */
  private missed: readonly StoredImage[] = []
  /** The document in which they were not found. */
  private searched: Records = []

  constructor(private readonly kivo: Engine) {
    kivo.eventCenter.on('selection-change', ({ docChanged }: { docChanged: boolean }) => {
      if (docChanged && this.missed.length > 0) requestAnimationFrame(() => this.finishMissed())
    })
  }

  /** `insert` puts the Markdown of the images into the document, in one step. The promise ends when all are stored. */
  async add(added: readonly NewImage[], insert: (markdown: readonly string[]) => void): Promise<void> {
    const { kivo } = this
    const { imageAction } = kivo.options
    const images = added.map(({ src, alt = '' }) => ({ src, alt: escapeLabel(alt) }))
    const write = (descriptions: readonly string[]): void =>
      insert(images.map(({ src }, index) => imageToMarkdown({ src, alt: descriptions[index] ?? '' })))
    if (!imageAction) {
      kivo.transact(() => write(images.map(({ alt }) => alt)))
      return
    }
    let failures = 0
    let inserted: Records | undefined
    let isUntouched = false
    await this.upload(images, write, (index) => {
      inserted ??= kivo.editor.transactions.candidateState
      const { src = '', alt = '' } = added[index] ?? {}
      return imageAction({ src, alt, title: '' }).catch((error: unknown) => {
        kivo.eventCenter.emit('image-drop-error', error)
        failures++
        isUntouched = kivo.editor.transactions.candidateState === inserted
        return ''
      })
    })
    // The document is as it was; redo brings the images back with their own sources.
    if (isUntouched && failures === images.length) kivo.editor.undo()
  }

  /**
   * `write` puts the images into the document, with the descriptions that it is given; `store` returns the source to write
   * for one in the end, or nothing to keep the image's own.
   */
  async upload(
    added: readonly Required<NewImage>[],
    write: (descriptions: readonly string[]) => void,
    store: (index: number) => Promise<string>,
  ): Promise<void> {
    const { kivo } = this
    const { images } = kivo.editor.inlineEngine
    const ids = added.map(() => images.startUpload())
    kivo.editor.transactions.flush()
    kivo.editor.history.cutoff()
    kivo.transact(() => write(ids))
    const step = kivo.editor.history.lastStep
    const places = ids.map((id) => this.find(id))
    for (const [index, { alt }] of added.entries()) {
      const [id, place] = [ids[index], places[index]]
      if (!place) continue
      this.report('image-storing', place, `![${id}]`, `![${encodeDescription(alt)}]`)
      // An image that is resized or aligned becomes a tag.
      this.report('image-storing', place, `alt="${id}"`, `alt="${escapeHTML(alt)}"`)
    }
    const sources: string[] = []
    // The host may have a question to the user: one at a time.
    for (const index of added.keys()) sources.push(await store(index))
    for (const [index, { src, alt }] of added.entries()) {
      const [id = '', stored = '', place] = [ids[index], sources[index], places[index]]
      images.endUpload(id)
      // What looks like an escape or the end of an address may be part of a file's name. Only the host knows.
      const preview = /[%#?]/.test(src) ? '' : getImageSrc(src).src
      const address = getImageSrc(stored).src
      if (address && preview && address !== preview) images.setPreview(address, preview)
      const image = { id, step, alt, src: stored || src }
      // Its document may be one that the host has put aside.
      if (!this.finish(image) && place)
        this.report('image-stored', place, place.token.raw, sourceOf(image, place))
    }
  }

  /** Only what has changed since the last search can have brought them back. */
  private finishMissed(): void {
    const { missed, searched } = this
    this.searched = this.kivo.editor.transactions.candidateState
    const changed = JSON.stringify([...recordChanges(searched, this.searched)].map(({ after }) => after))
    this.missed = missed.filter(({ id }) => !changed.includes(id))
    for (const image of missed) if (changed.includes(image.id)) this.finish(image)
  }

  /** Returns false when the image is not in the document. */
  private finish(image: StoredImage): boolean {
    const { kivo } = this
    const place = this.find(image.id)
    // A host that has made the editor inert edits the text elsewhere, and may bring it back with the placeholder.
    if (!place || kivo.domNode.inert) {
      this.missed = [...this.missed, image]
      this.searched = kivo.editor.transactions.candidateState
    }
    if (!place) return false
    const { content, token } = place
    const text = sourceOf(image, place)
    const isSelected = kivo.editor.selection.selectedImageIn(content)?.start === token.range.start
    // The image gets its address even if reading mode was switched on meanwhile.
    kivo.runDocumentUpdate(() => replaceLater(content, token.range, text, image.step))
    const stored = isSelected && content.parse().find(({ range }) => range.start === token.range.start)
    if (stored) kivo.editor.selection.selectImage({ block: content, token: stored })
    this.report('image-stored', place, token.raw, text)
    return true
  }

  /** The host gets both texts as they are written in the document's Markdown. */
  private report(
    event: 'image-storing' | 'image-stored',
    { content }: Place,
    before: string,
    after: string,
  ): void {
    const written = (text: string) => (content.blockName === 'table.cell.content' ? cellText({ text }) : text)
    this.kivo.eventCenter.emit(event, { placeholder: written(before), markdown: written(after) })
  }

  private find(id: string): Place | null {
    for (const content of this.kivo.editor.scrollPage?.descendants() ?? []) {
      if (!(content instanceof Format) || !content.text.includes(id)) continue
      for (const { token } of tokenEvents(content.parse()))
        if (isImageToken(token) && token.attrs.alt === id) return { content, token }
    }
    return null
  }
}

function sourceOf({ src, alt = '' }: NewImage, { token }: Place): string {
  return token.type === 'image'
    ? imageToMarkdown({ src, alt, title: token.attrs.title })
    : withAttributes(token.raw, { src, alt })
}
