export type TextField = HTMLInputElement | HTMLTextAreaElement

/** Returns the tree in which the browser draws a form field's text. */
export type OpenField = (field: TextField) => Promise<ShadowRoot | null>

/** Fields for other things than prose are left alone: addresses, passwords, what is searched for. */
export function isTextField(target: unknown): target is TextField {
  return (
    target instanceof HTMLTextAreaElement || (target instanceof HTMLInputElement && target.type === 'text')
  )
}

/** The element that holds the text in a field's tree, beside its placeholder and buttons. */
export function textElementIn(tree: ShadowRoot | null): HTMLElement | null {
  const elements = [...(tree?.querySelectorAll('div') ?? [])]
  return (
    elements.find(
      (element) => getComputedStyle(element).getPropertyValue('-webkit-user-modify') !== 'read-only',
    ) ?? null
  )
}
