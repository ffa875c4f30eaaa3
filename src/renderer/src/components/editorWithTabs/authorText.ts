import type { Kivo, ShelvedDocument } from 'kivo'
import { type DocumentText, documentText, isSameText } from '../../documentText/textPieces'

/** This many of a document's texts are remembered as their author wrote them. */
const GIVEN_TEXTS = 4

/**
 * The text of a document as its author wrote it. The engine writes Markdown in a way of its own: so this remembers what it
 * was given, and a document that the engine would write like one of those texts still has that very text.
 */
export class AuthorText {
  /** The document has been edited since its text was `markdown`. */
  isOutdated = false
  /** The texts that the engine was given, and how it writes them. Latest first: undoing leads back to these. */
  #given: readonly { readonly markdown: string; readonly written: DocumentText }[] = []

  constructor(
    private readonly engine: Kivo,
    public markdown: string,
  ) {}

  /** What the engine's document is as a text. */
  read(): DocumentText {
    const { engine, markdown } = this
    if (this.#given.length === 0)
      this.#given = [{ markdown, written: documentText(engine.getReadMarkdownPieces()) }]
    const written = documentText(engine.getMarkdownPieces())
    const given = this.#given.find((known) => isSameText(known.written, written))
    return given ? documentText([given.markdown]) : written
  }

  /** The engine's document is another one now, made from this text. */
  replace(markdown: string, change: () => void): void {
    if (this.#given.length === 0) this.remember()
    change()
    this.markdown = markdown
    this.isOutdated = false
    this.remember()
  }

  /** Notes how the engine writes the text, unless that has been edited. */
  remember(): void {
    if (this.isOutdated) return
    const written = documentText(this.engine.getMarkdownPieces())
    const others = this.#given.filter((given) => !isSameText(given.written, written))
    this.#given = [{ markdown: this.markdown, written }, ...others].slice(0, GIVEN_TEXTS)
  }

  /**
   * The engine has read the document anew under another syntax, from its author's text as far as that was not edited. What
   * the engine wrote of it before may not mean the same any more: then this is the text that does.
   */
  correction(): string | null {
    const { engine } = this
    const [source, written] = [engine.getSource(), engine.getMarkdown()]
    const rewrite = (markdown: string) => (markdown === source ? written : engine.rewrite(markdown))
    this.#given = this.#given.map(({ markdown }) => ({
      markdown,
      written: documentText([rewrite(markdown)]),
    }))
    return rewrite(this.markdown) === written ? null : source
  }

  /** The same for a document that is not shown. */
  correctionFor(document: ShelvedDocument): string | null {
    const { engine } = this
    const source = engine.getSource(document)
    return engine.rewrite(source) === engine.rewrite(this.markdown) ? null : source
  }
}
