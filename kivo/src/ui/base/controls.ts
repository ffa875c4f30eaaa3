import { type Child, element } from '../../inline/renderer/element'
import { type IconName, renderIcon } from './icons'

export const iconWrapper = (icon: HTMLElement): HTMLElement => element('span', 'icon-wrapper', [icon])

/** Makes an element clickable, with its role and name for a screen reader. */
export function control(made: HTMLElement, role: string, label: string, run: () => void): HTMLElement {
  made.role = role
  made.ariaLabel = label
  made.addEventListener('click', run)
  return made
}

export interface ToolButton {
  /** The button's classes. */
  readonly type: string
  readonly icon: IconName
  readonly label: string
  /** What shows while the pointer rests on it; by default the label. */
  readonly tooltip?: string
  /** Given for a button that is on or off. */
  readonly isActive?: boolean
  run(): void
}

export function toolButton({ type, icon, label, tooltip = label, isActive, run }: ToolButton): HTMLElement {
  const button = control(element('li', `item ${type}`, [iconWrapper(renderIcon(icon))]), 'button', label, run)
  if (tooltip) button.title = tooltip
  if (isActive !== undefined) markPressed(button, isActive)
  return button
}

export function markPressed(button: HTMLElement, isPressed: boolean): void {
  button.classList.toggle('active', isPressed)
  button.ariaPressed = String(isPressed)
}

export const toolbar = (label: string, buttons: readonly Child[]): HTMLElement =>
  group('toolbar', label, element('ul', 'pk-toolbar', buttons))

export const menu = (label: string, entries: readonly Child[]): HTMLElement =>
  group('menu', label, element('ul', 'pk-menu', entries))

export function group(role: string, label: string, made: HTMLElement): HTMLElement {
  made.role = role
  made.ariaLabel = label
  return made
}

/** The keys of an entry; nothing for one without. */
export function shortcutHint(hint: string): HTMLElement[] {
  if (!hint) return []
  const made = element('span', 'short-cut', [hint])
  made.title = hint
  return [made]
}

/** The parts of a tooltip, each on its line. */
export const lines = (...parts: readonly string[]): string => parts.filter(Boolean).join('\n')

/** A button with a text, which Tab reaches. */
export function textButton(className: string, text: string, run: () => void): HTMLElement {
  const button = element('button', className, [text])
  button.setAttribute('type', 'button')
  button.addEventListener('click', run)
  return button
}

export function textField(className: string, label: string): HTMLInputElement {
  const field = document.createElement('input')
  field.className = className
  field.ariaLabel = label
  field.spellcheck = false
  field.autocomplete = 'off'
  return field
}
