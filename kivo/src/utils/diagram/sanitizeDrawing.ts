import type { Config } from 'dompurify'
import { PREVIEW_SANITIZE_CONFIG } from '../../config/sanitizeConfig'
import { sanitizer } from '../sanitize'

const CONFIG = {
  ...PREVIEW_SANITIZE_CONFIG,
  ADD_TAGS: ['animate'],
  // All styles stand at the elements themselves.
  FORBID_ATTR: [...PREVIEW_SANITIZE_CONFIG.FORBID_ATTR, 'class'],
  ADD_ATTR: ['calcmode', 'dominant-baseline', 'from', 'pointer-events', 'to', 'xlink:show'],
} satisfies Config

/** What makes edges flow. Other animations could give a link a new address. */
const ANIMATED = ['stroke-dashoffset', 'opacity']

const XLINK = 'http://www.w3.org/1999/xlink'

/** Attributes that name something to load or to go to. */
const ADDRESSES = ['background', 'href', 'poster', 'src', 'srcset']
/** All others can be read as a style, but for these. */
const TEXTS = /^(?:alt|aria-.+|class|d|id|role|title|xmlns.*)$/
/** In a style, only a function has something loaded. None of these does; the empty name is a bracket. */
const HARMLESS =
  /^(?:|(?:rgb|hsl)a?|hwb|(?:ok)?(?:lab|lch)|color(?:-mix)?|light-dark|var|calc|clamp|min|max|matrix|(?:translate|rotate|scale|skew)[xy]?|(?:linear|radial|conic)-gradient|blur|drop-shadow)$/i

/**
 * What a library has made of a document's source, safe to show. `id` becomes the drawing's, and begins all ids in it. Links
 * and pictures stay if their address stands in the source as it is, which `isInSource` tells: one that was put together
 * could pass something on. Nothing else leads out of the drawing.
 */
export function sanitizeDrawing(
  markup: string,
  id: string,
  isInSource: (address: string) => boolean,
): SVGSVGElement {
  const drawing = sanitizer.sanitize(markup, { ...CONFIG, RETURN_DOM_FRAGMENT: true })?.querySelector('svg')
  if (!drawing) throw new Error('Nothing was drawn')
  drawing.id = id
  prefixIds(drawing, `${id}-`)
  for (const element of [drawing, ...drawing.querySelectorAll('*')])
    for (const attribute of [...element.attributes])
      if (!staysWithin(attribute) && !(namesAddress(attribute) && isInSource(attribute.value)))
        element.removeAttributeNode(attribute)
  for (const link of drawing.querySelectorAll('a'))
    if (!/^(?:https?|mailto):/i.test(addressOf(link))) link.replaceWith(...link.childNodes)
  for (const picture of drawing.querySelectorAll('image, img')) if (!addressOf(picture)) picture.remove()
  for (const animation of drawing.querySelectorAll('animate'))
    if (!ANIMATED.includes(animation.getAttribute('attributeName') ?? '')) animation.remove()
  return drawing
}

/** Of a link or a picture. */
const namesAddress = ({ localName, ownerElement }: Attr): boolean =>
  ownerElement?.matches(localName === 'href' ? 'a, image' : 'img') === true &&
  /^(?:href|src)$/.test(localName)

/** Whether the browser asks for nothing outside the drawing because of an attribute. */
function staysWithin({ name, localName, value }: Attr): boolean {
  if (ADDRESSES.includes(localName)) return localName === 'href' && /^(?:#|data:image\/)/i.test(value)
  if (TEXTS.test(name)) return true
  // With a backslash, any name can be written in other letters.
  return (
    !value.includes('\\') &&
    Array.from(value.matchAll(/([\w-]*)\(\s*["']?(#?)/g)).every(([, called = '', hash]) =>
      /^url$/i.test(called) ? hash : HARMLESS.test(called),
    )
  )
}

const addressOf = (element: Element): string =>
  element.getAttribute(element.matches('img') ? 'src' : 'href') ?? element.getAttributeNS(XLINK, 'href') ?? ''

/** For libraries that use the same ids in each drawing, or those of the source. */
function prefixIds(drawing: Element, prefix: string): void {
  for (const element of drawing.querySelectorAll('*')) {
    if (element.id) element.id = prefix + element.id
    for (const attribute of element.attributes) {
      const reference = attribute.localName === 'href' ? /^#/ : /url\(["']?[^"')]*#/
      if (reference.test(attribute.value))
        attribute.value = attribute.value.replace(reference, (start) => start + prefix)
    }
  }
}
