import { CLASS_NAMES } from '../config/classNames'

/**
 * A button that shows while the pointer is over its block would be read aloud before every text. Who cannot see it meets it
 * when it has the focus, or stays in sight because it folds something away.
 */
export function hideWhileUnseen(button: HTMLElement): void {
  button.ariaHidden = button.matches(`.${CLASS_NAMES.PK_FOLDED}, :focus`) ? null : 'true'
}

export function followFocus(button: HTMLElement): void {
  hideWhileUnseen(button)
  for (const change of ['focus', 'blur']) button.addEventListener(change, () => hideWhileUnseen(button))
}
