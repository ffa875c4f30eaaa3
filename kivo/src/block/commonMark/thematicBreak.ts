/*
 * Keeps a thematic break as a `p` block with its marks as editable text in a content child, from
 * which the state is read back.
 */
import type { Engine } from '../../engine'
import type { ThematicBreakState } from '../../state/blockState'
import { Block } from '../base/block'
import { ThematicBreakContent } from '../content/thematicBreakContent'

export class ThematicBreak extends Block<ThematicBreakContent> {
  static readonly blockName = 'thematic-break'

  static create(kivo: Engine, state: ThematicBreakState): ThematicBreak {
    const rule = new ThematicBreak(kivo, 'p', 'pk-thematic-break')
    rule.append(new ThematicBreakContent(kivo, state.text))
    return rule
  }

  override getState(): ThematicBreakState {
    // The text falls back to empty when there is no content child.
    return { name: 'thematic-break', text: this.firstChild?.text ?? '' }
  }
}
