import createSanitizer from 'dompurify'
import { isOwnName } from '../../utils/sanitize'

/** Used only to check single attributes: sanitising with a configuration would change its results. */
const policy = createSanitizer()

/** Whether the HTML of a document may set the attribute. */
export const isAllowedAttribute = (tag: string, name: string, value: string): boolean =>
  policy.isValidAttribute(tag, name, value)

/** A link's target, or nothing when following it could run a program. */
export const safeHref = (href: string): string => (href && isAllowedAttribute('a', 'href', href) ? href : '')

/** They change how a text looks, and leave it in its line. */
const TEXT_PROPERTIES =
  /^(?:color|background-.+|font-.+|text-(?:align|transform|decoration-(?:line|style|color)|emphasis-.+)|(?:letter|word)-spacing|vertical-align|direction|unicode-bidi|display|float|(?:min-|max-)?width|opacity|visibility|ruby-.+|border-.+-(?:color|style|radius))$/
/** Around a part of a line these reach over the neighbouring lines, so they are kept small. */
const SPACING_PROPERTIES =
  /^(?:(?:padding|margin)-.+|border-(?!image).+-width|text-(?:decoration-thickness|underline-offset))$/
const SMALL_LENGTH = /^(?:(?:1?\d|20)(?:\.\d+)?p[xt]|(?:0\.\d+|[01])r?em|thin|medium|thick|auto|initial)$/

/** An element inside a line has no box that could clip it: it loses the styles with which it could cover others. */
export function keepInLine({ style, classList }: HTMLElement): void {
  for (const name of [...style]) {
    const isSmall = SPACING_PROPERTIES.test(name) && SMALL_LENGTH.test(style.getPropertyValue(name))
    if (!isSmall && !TEXT_PROPERTIES.test(name)) style.removeProperty(name)
  }
  // A class may be one of the application's, for a dialog or a mask.
  if (![...classList].every(isOwnName)) style.position = 'static'
}

/** An address as the browser takes it. Escapes that are written in it stay as they are. */
export const encodeAddress = (address: string): string =>
  encodeURI(address.replace(/\p{Surrogate}/gu, '\ufffd')).replace(/%25(?=[\da-f]{2})/gi, '%')
