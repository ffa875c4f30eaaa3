import type { Engine, Path } from '../../../engine'
import { Block } from '../../base/block'
import { Parent } from '../../base/parent'
import type { CodeBlockContent, SourceOwner } from '../../content/codeBlockContent'
import { Code } from './code'
import type { Preview } from './preview'

/** Holds the source of a previewed block, which is out of sight while the caret is elsewhere. */
class SourceContainer extends Parent<Code> {
  static readonly blockName = 'source-container'

  override get path(): Path {
    return this.parent?.path ?? []
  }
}

/** A block that shows what its source means, and the source itself while the caret is in it. */
export abstract class PreviewedBlock extends Block<SourceContainer> implements SourceOwner {
  abstract readonly lang: string

  constructor(
    kivo: Engine,
    kind: 'html' | 'math' | 'diagram',
    text: string,
    private readonly preview: Preview,
  ) {
    super(kivo, 'figure', `pk-${kind}-block`)
    const container = new SourceContainer(kivo, 'pre', `pk-${kind}-container`)
    container.append(new Code(kivo, text, this))
    this.appendAttachment(preview)
    this.append(container)
  }

  override get content(): CodeBlockContent | null {
    return this.firstChild?.firstChild?.firstChild ?? null
  }

  override get active(): boolean {
    return super.active
  }

  override set active(active: boolean) {
    super.active = active
    if (!this.active) this.preview.rest()
  }

  showSource(text: string): void {
    this.preview.follow(text)
  }

  protected get text(): string {
    return this.content?.text ?? ''
  }
}
