import type { DocumentHistory, Kivo, PausedTyping, SelectionState, ShelvedDocument } from 'kivo'
import type { BlockPlace } from '#common/applicationState/records'

/** A document's text as the store has it. */
export interface ShownText {
  markdown: string
  /** The document has been edited since. */
  isOutdated: boolean
}

/** How a document was left when another one took its place. It is restored that way while its text is the same. */
export interface LeftDocument {
  readonly text: ShownText
  /** Missing while nothing was ever changed. */
  readonly history?: DocumentHistory | undefined
  /** By which its blocks were read. */
  readonly syntax: Kivo['syntax']
  readonly folds: ReturnType<Kivo['getHeadingFoldState']>
  readonly selection: SelectionState | null
  /** What was being typed. */
  readonly typing: PausedTyping | null
  readonly scrollTop: number
  readonly topBlock: BlockPlace | null
  /** How far below the upper edge of the view the caret stood, unless the top block was nearer to the view. */
  readonly caretPlace: number | null
}

/** This many long documents keep their blocks while another one is shown. */
const SHELVED_DOCUMENTS = 2

/** The documents that the rendered view has shown, by their tabs. */
export class LeftDocuments {
  readonly #documents = new Map<string, LeftDocument>()
  /** Of those that were left last, latest first. */
  #shelf: { readonly left: LeftDocument; readonly document: ShelvedDocument }[] = []

  get(id: string | null): LeftDocument | undefined {
    return this.#documents.get(id ?? '')
  }

  set(id: string, left: LeftDocument): void {
    this.#documents.set(id, left)
  }

  delete(id: string | null): void {
    this.#documents.delete(id ?? '')
  }

  shelve(left: LeftDocument, document: ShelvedDocument): void {
    this.#shelf.unshift({ left, document })
    this.#tidyShelf()
  }

  /** The document with its blocks, if they were kept. They can be used once. */
  takeFromShelf(left: LeftDocument): ShelvedDocument | undefined {
    const entry = this.#shelf.find((other) => other.left === left)
    this.#shelf = this.#shelf.filter((other) => other !== entry)
    return entry?.document
  }

  /** The engine draws other blocks from now on. */
  clearShelf(): void {
    this.#shelf = []
  }

  /** Forgets the documents that are not among `ids`. */
  prune(ids: ReadonlySet<string>): void {
    for (const id of this.#documents.keys()) if (!ids.has(id)) this.#documents.delete(id)
    this.#tidyShelf()
  }

  #tidyShelf(): void {
    const known = new Set(this.#documents.values())
    this.#shelf = this.#shelf.filter(({ left }) => known.has(left)).slice(0, SHELVED_DOCUMENTS)
  }
}
