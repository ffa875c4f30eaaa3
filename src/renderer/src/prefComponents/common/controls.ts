import { type Directive, nextTick } from 'vue'

export interface SelectOption<Value> {
  readonly label: string
  readonly value: Value
}

/** The kit puts attributes that it does not know on a wrapper, where assistive technology does not look for them. */
export const vDescribedBy: Directive<HTMLElement, string | undefined> = (wrapper, { value }) => {
  const control = wrapper.querySelector('input, [role="slider"]')
  if (value) control?.setAttribute('aria-describedby', value)
  else control?.removeAttribute('aria-describedby')
}

/** A control that is disabled while its change is saved loses the focus. Gives it back, unless the user has moved on. */
export async function returnFocus(control: Element | null): Promise<void> {
  await nextTick()
  if (control instanceof HTMLElement && document.activeElement === document.body) control.focus()
}
