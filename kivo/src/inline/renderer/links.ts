/*
 * Draws the kinds of link token as lists of HTML elements. Each exported function cuts the token's
 * source range by offsets into marks, text and destination, in source order, and builds the pieces
 * through the drawing. The piece that can be followed goes through asLink, the one place that sets
 * the address, the title and the raw source on it. Whether the marks are hidden or in sight comes
 * from the class that the drawing gives for the range.
 */
import { CLASS_NAMES } from '../../config/classNames'
import { normalizeReferenceLabel } from '../references'
import type { AutoLinkToken, BareAutoLinkToken, LinkToken, ReferenceLinkToken } from '../token'
import { encodeAddress, safeHref } from './attributes'
import type { Drawing } from './drawing'
import { type Child, element, withoutSpellcheck } from './element'

/** Makes `shown` the part of a link that can be pointed at and followed. */
function asLink(shown: HTMLElement, href: string, raw: string, title = ''): HTMLElement {
  shown.setAttribute('href', safeHref(href))
  if (title) shown.title = title
  shown.dataset.raw = raw
  // Should the browser ever follow it by itself, then not in place of the editor.
  if (shown instanceof HTMLAnchorElement) shown.target = '_blank'
  else shown.role = 'link'
  return shown
}

/**
 * A link with a text is a span, so that the browser does nothing with it by itself. One without a text keeps
 * its marks in sight: there is nothing else to see.
 */
export function link(token: LinkToken, drawing: Drawing, children: Child[]): HTMLElement[] {
  const { range, anchor, href, title, raw } = token
  const { start, end } = range
  // The opening bracket takes one character, so this is the offset of the closing one. In
  // "[ab](x)" at 0 it is 3, the destination runs from 5 to 6, and the last mark from 6 to 7.
  const textEnd = start + 1 + anchor.length
  if (children.length === 0) {
    // In "[](x)" textEnd is 1: the marks are 0 to 3 and the last character, and the destination
    // between them becomes the anchor.
    const destination = element(
      'a',
      `${CLASS_NAMES.PK_NO_TEXT_LINK} ${CLASS_NAMES.PK_INLINE_RULE}`,
      drawing.source(textEnd + 2, end - 1),
    )
    return [
      drawing.mark(CLASS_NAMES.PK_GRAY, start, textEnd + 2),
      asLink(destination, href, raw, title),
      drawing.mark(CLASS_NAMES.PK_GRAY, end - 1, end),
    ]
  }
  const markClass = drawing.markClass(range)
  // A hidden link hides its destination as well; in sight, the destination has a class of its own,
  // apart from the brackets.
  const destinationClass = markClass === CLASS_NAMES.PK_HIDE ? markClass : CLASS_NAMES.PK_LINK_IN_BRACKET
  const text = element('span', `${CLASS_NAMES.PK_INLINE_RULE} ${CLASS_NAMES.PK_LINK}`, children)
  return [
    drawing.mark(markClass, start, start + 1),
    asLink(text, href, raw, title),
    drawing.mark(markClass, textEnd, textEnd + 2),
    withoutSpellcheck(drawing.mark(destinationClass, textEnd + 2, end - 1)),
    drawing.mark(markClass, end - 1, end),
  ]
}

/** `[text][label]`, `[label][]` or `[label]`. */
export function referenceLink(token: ReferenceLinkToken, drawing: Drawing, children: Child[]): HTMLElement[] {
  const { range, anchor, label, isFullLink, raw } = token
  const { start, end } = range
  const textEnd = start + 1 + anchor.length
  // The label is normalized as the lookup key. A label without a definition gives undefined, and
  // the text is then drawn as a plain span.
  const reference = drawing.settings.references.get(normalizeReferenceLabel(label))
  const text = withoutSpellcheck(
    element(
      reference?.href ? 'a' : 'span',
      `${CLASS_NAMES.PK_INLINE_RULE} ${CLASS_NAMES.PK_REFERENCE_LINK}`,
      children,
    ),
  )
  // A missing title arrives as undefined, so that asLink falls back to its empty default and sets
  // none.
  if (reference?.href) asLink(text, reference.href, raw, reference.title)

  const markClass = drawing.markClass(range)
  const opening = drawing.mark(markClass, start, start + 1)
  // One mark covers the rest, "]" as well as "][]": in "[a][]" it runs from 2 to 5.
  if (!isFullLink) return [opening, text, drawing.mark(markClass, textEnd, end)]
  const labelClass = markClass === CLASS_NAMES.PK_HIDE ? markClass : CLASS_NAMES.PK_REFERENCE_LABEL
  return [
    opening,
    text,
    drawing.mark(markClass, textEnd, textEnd + 2),
    drawing.mark(labelClass, textEnd + 2, end - 1),
    drawing.mark(markClass, end - 1, end),
  ]
}

/** An address between angle brackets. */
export function autoLink({ range, href, email, raw }: AutoLinkToken, drawing: Drawing): HTMLElement[] {
  const { start, end } = range
  const markClass = drawing.markClass(range)
  const address = element(
    'a',
    `${CLASS_NAMES.PK_INLINE_RULE} ${CLASS_NAMES.PK_AUTO_LINK}`,
    drawing.source(start + 1, end - 1),
  )
  // A token without an href holds an email address, which gets its scheme here.
  return [
    drawing.mark(markClass, start, start + 1),
    asLink(withoutSpellcheck(address), href ?? `mailto:${email}`, raw),
    drawing.mark(markClass, end - 1, end),
  ]
}

/** An address without any marks. */
export function bareAutoLink(
  { range, www, url, email, raw }: BareAutoLinkToken,
  drawing: Drawing,
): HTMLElement[] {
  const address = element(
    'a',
    `${CLASS_NAMES.PK_INLINE_RULE} ${CLASS_NAMES.PK_AUTO_LINK_EXTENSION}`,
    drawing.source(range.start, range.end),
  )
  // An email comes first, then a full url, and last a www address, which needs a scheme or the
  // browser would resolve it against the page.
  const href = email ? `mailto:${email}` : encodeAddress(url ?? `http://${www}`)
  return [asLink(withoutSpellcheck(address), href, raw)]
}
