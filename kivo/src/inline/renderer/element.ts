export type Child = Node | string

/** Makes an element of the inline view. Strings become text, never markup. */
export function element(tagName: string, className: string, children: readonly Child[] = []): HTMLElement {
  const made = document.createElement(tagName)
  if (className) made.className = className
  for (const child of children)
    made.appendChild(typeof child === 'string' ? document.createTextNode(child) : child)
  return made
}

/** Text that is hidden by its size only would be read with the text that is seen, and take that apart. */
export function readAloud(made: HTMLElement, isSeen: boolean): HTMLElement {
  if (!isSeen) made.ariaHidden = 'true'
  return made
}

/** For text that is no prose: a spell checker would only mark it. */
export function withoutSpellcheck(made: HTMLElement): HTMLElement {
  made.spellcheck = false
  return made
}
