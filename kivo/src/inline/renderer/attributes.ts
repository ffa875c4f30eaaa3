import createSanitizer from 'dompurify'

/** Only ever asked about single attributes: sanitising with a configuration would change its answers. */
const policy = createSanitizer()

/** Whether the HTML of a document may set the attribute. */
export const isAllowedAttribute = (tag: string, name: string, value: string): boolean =>
  policy.isValidAttribute(tag, name, value)

/** A link's target, or nothing when following it could run a program. */
export const safeHref = (href: string): string => (href && isAllowedAttribute('a', 'href', href) ? href : '')

/** Names that the engine gives to its own elements; a document that used them would be taken for the engine. */
export const isOwnName = (name: string): boolean => /^pk-/i.test(name)

/** Takes these names away from HTML that a document brings along. */
export function dropOwnNames(html: ParentNode): void {
  for (const element of html.querySelectorAll('[class], [id]')) {
    element.classList.remove(...[...element.classList].filter(isOwnName))
    if (isOwnName(element.id)) element.removeAttribute('id')
  }
}

/** An address as the page takes it. Escapes that are written in it stay as they are. */
export const encodeAddress = (address: string): string =>
  encodeURI(address.replace(/\p{Surrogate}/gu, '\ufffd')).replace(/%25(?=[\da-f]{2})/gi, '%')
