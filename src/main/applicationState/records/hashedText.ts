import { contentSha256 } from '../../filesystem/contentHash'

/** A text and its hash, which is computed when it is first asked for and never again. */
export class HashedText {
  #sha256: string | null = null

  constructor(readonly markdown: string) {}

  get sha256(): string {
    this.#sha256 ??= contentSha256(this.markdown)
    return this.#sha256
  }
}
