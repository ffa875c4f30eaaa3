import type { Config } from 'dompurify'
import { PREVIEW_SANITIZE_CONFIG } from '../../config/sanitizeConfig'
import { sanitizer } from '../sanitize'

const CONFIG = {
  ...PREVIEW_SANITIZE_CONFIG,
  ADD_TAGS: ['animate'],
  ADD_ATTR: ['calcmode', 'dominant-baseline', 'from', 'pointer-events', 'to'],
} satisfies Config

/** What makes edges flow. Other animations could give a link a new address. */
const ANIMATED = ['stroke-dashoffset', 'opacity']

const XLINK = 'http://www.w3.org/1999/xlink'

/** What a library has made of a document's source, safe to show. `id` becomes the drawing's, and begins all ids in it. */
export function sanitizeDrawing(markup: string, id: string): SVGSVGElement {
  const drawing = sanitizer.sanitize(markup, { ...CONFIG, RETURN_DOM_FRAGMENT: true })?.querySelector('svg')
  if (!drawing) throw new Error('Nothing was drawn')
  drawing.id = id
  prefixIds(drawing, `${id}-`)
  keepWebLinks(drawing)
  for (const animation of drawing.querySelectorAll('animate'))
    if (!ANIMATED.includes(animation.getAttribute('attributeName') ?? '')) animation.remove()
  return drawing
}

/** Of all other links only their content stays. */
export function keepWebLinks(drawing: Element): void {
  for (const link of drawing.querySelectorAll('a'))
    if (!/^(?:https?|mailto):/i.test(addressOf(link))) link.replaceWith(...link.childNodes)
}

const addressOf = (element: Element): string =>
  element.getAttribute('href') ?? element.getAttributeNS(XLINK, 'href') ?? ''

/** For libraries that use the same ids in each drawing, or those of the source. */
export function prefixIds(drawing: Element, prefix: string): void {
  for (const element of drawing.querySelectorAll('*')) {
    if (element.id) element.id = prefix + element.id
    for (const attribute of element.attributes) {
      const reference = attribute.localName === 'href' ? /^#/ : /url\(["']?[^"')]*#/
      if (reference.test(attribute.value))
        attribute.value = attribute.value.replace(reference, (start) => start + prefix)
    }
  }
}
