import type { Engine } from '../engine'
import type { InlineLabels } from '../inline/token'

/** Keeps references as their definitions say, when those change, come or go anywhere in the document. */
export class ReferenceUpdates {
  /** The definitions that the drawn texts follow. */
  private followed: InlineLabels = new Map()

  constructor(private readonly kivo: Engine) {
    kivo.eventCenter.on('json-change', () => this.update())
  }

  /** Whether an edit that is still to be committed has changed definitions. */
  get areChanged(): boolean {
    return this.kivo.editor.inlineEngine.collectReferenceDefinitions() !== this.followed
  }

  /** All texts have been drawn anew. */
  reset(): void {
    this.followed = this.kivo.editor.inlineEngine.collectReferenceDefinitions()
  }

  /** Draws the texts anew whose references stand for something else by now. */
  update(): void {
    const { followed: before } = this
    this.reset()
    if (this.followed === before) return
    const changed = [...new Set([...before.keys(), ...this.followed.keys()])].filter((label) => {
      const [old, current] = [before.get(label), this.followed.get(label)]
      return old?.href !== current?.href || old?.title !== current?.title
    })
    if (changed.length > 0) this.kivo.editor.scrollPage?.updateRefLinkAndImage(...changed)
  }
}
