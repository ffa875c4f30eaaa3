/*
 * Shows a document's front matter as a `pre` element that wraps one Code block. `create` builds
 * this tree from a state record and `getState` reads it back, so the text lives in the content
 * block alone, while the metadata stays on this object.
 */
import type { FrontMatterMeta } from '../../config/blockKinds'
import { FRONT_MATTER_DELIMITERS } from '../../config/blockKinds'
import type { Engine } from '../../engine'
import type { FrontMatterState } from '../../state/blockState'
import { Block } from '../base/block'
import { Code } from '../commonMark/code/code'
import type { CodeBlockContent, SourceOwner } from '../content/codeBlockContent'

export class Frontmatter extends Block<Code> implements SourceOwner {
  static readonly blockName = 'frontmatter'

  static create(kivo: Engine, { text, meta }: FrontMatterState): Frontmatter {
    const frontMatter = new Frontmatter(kivo, meta)
    frontMatter.append(new Code(kivo, text, frontMatter))
    return frontMatter
  }

  constructor(
    kivo: Engine,
    readonly meta: FrontMatterMeta,
  ) {
    super(kivo, 'pre', 'pk-frontmatter')
    // The style in `meta` picks the pair of delimiters, which go into attributes of the element
    // and not into the text.
    const [start, end] = FRONT_MATTER_DELIMITERS[meta.style]
    this.domNode.setAttribute('frontMatterStart', start)
    this.domNode.setAttribute('frontMatterEnd', end)
  }

  get lang(): string {
    return this.meta.lang
  }

  override get content(): CodeBlockContent | null {
    // Two steps down, through the Code block to its content; null as long as `create` has not
    // appended the Code block.
    return this.firstChild?.firstChild ?? null
  }

  override getState(): FrontMatterState {
    return { name: 'frontmatter', text: this.content?.text ?? '', meta: this.meta }
  }
}
