import { isOsx } from './platform'

const MODIFIERS: ReadonlySet<string> = new Set(['Shift', 'Control', 'Alt', 'AltGraph', 'Meta'])

/** By themselves these keys neither move the caret nor write. */
export const isModifier = ({ key }: KeyboardEvent): boolean => MODIFIERS.has(key)

export const isKeyboardEvent = (event: Event): event is KeyboardEvent => 'key' in event

/** The half of `rect` that the pointer is in: where a dragged block would go. */
export const verticalPositionInRect = (event: Pick<MouseEvent, 'clientY'>, rect: DOMRect): 'up' | 'down' =>
  event.clientY - rect.top > rect.height / 2 ? 'down' : 'up'

/** Neither the page nor any other listener acts on the key. */
export function takeKey(event: KeyboardEvent): void {
  event.preventDefault()
  event.stopPropagation()
}

/** A click that follows what it hits: the other buttons and keys are for the text. */
export const isModifierClick = ({ metaKey, ctrlKey }: MouseEvent): boolean => metaKey || ctrlKey

/** As Shift+Insert pastes, this cuts, which the browser asks for by an event. */
export const isCut = ({ key, shiftKey }: KeyboardEvent): boolean => !isOsx && shiftKey && key === 'Delete'
