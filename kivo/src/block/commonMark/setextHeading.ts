/*
 * Builds an `h1` to `h6` style element from a heading's level, with its text in a content child
 * and its underline kept apart in `syntax`. Changing the underline through the setter also records
 * an operation, while `followProperties` only takes over what a state says.
 */
import type { Engine } from '../../engine'
import type { BlockState, SetextHeadingState } from '../../state/blockState'
import { Block } from '../base/block'
import { SetextHeadingContent } from '../content/setextHeadingContent'
import { HeadingCopyLink } from './headingCopyLink'

/** A heading underlined with "=" or "-" marks, which are no part of its text. */
export class SetextHeading extends Block<SetextHeadingContent> {
  static readonly blockName = 'setext-heading'

  static create(kivo: Engine, state: SetextHeadingState): SetextHeading {
    const heading = new SetextHeading(kivo, state)
    heading.append(new SetextHeadingContent(kivo, state.text))
    return heading
  }

  readonly meta: SetextHeadingState['meta']
  private syntax: SetextHeadingState['syntax']

  constructor(kivo: Engine, { meta, syntax }: Pick<SetextHeadingState, 'meta' | 'syntax'>) {
    // The level fixes the tag, so level 2 gives `h2`.
    super(kivo, `h${meta.level}`, 'pk-setext-heading')
    this.meta = meta
    this.syntax = syntax
    this.appendAttachment(new HeadingCopyLink(kivo))
  }

  override getState(): SetextHeadingState {
    const { meta, syntax } = this
    return { name: 'setext-heading', meta, text: this.firstChild?.text ?? '', syntax }
  }

  get underline(): string {
    return this.syntax.underline
  }

  set underline(underline: string) {
    const { underline: before } = this.syntax
    // Without leave to mutate, neither the field nor the document state changes.
    if (!this.kivo.canMutate) return
    this.syntax = { underline }
    // The operation takes both the old and the new underline, which is why the old one is read
    // before `syntax` is replaced.
    this.transactions.replaceOperation([...this.path, 'syntax', 'underline'], before, underline)
  }

  protected override followProperties(state: BlockState): boolean {
    // The element's tag can't change later, so a state of another level is refused.
    if (state.name !== 'setext-heading' || state.meta.level !== this.meta.level) return false
    this.syntax = state.syntax
    return true
  }
}
