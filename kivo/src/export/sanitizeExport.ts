import type { UponSanitizeAttributeHook } from 'dompurify'
import { EXPORT_SANITIZE_CONFIG } from '../config/sanitizeConfig'
import { resolveExportImageSrc } from '../utils/image'
import { sanitize, sanitizer } from '../utils/sanitize'

/**
 * Makes the HTML of an export safe. Images are found from wherever it is put, and formulas keep their source as a name for
 * those who cannot see them.
 */
export function sanitizeExportHtml(html: string, folder: string): string {
  const resolveImageSrc: UponSanitizeAttributeHook = (element, attribute) => {
    if (element.nodeName.toLowerCase() === 'img' && attribute.attrName === 'src')
      attribute.attrValue = resolveExportImageSrc(attribute.attrValue, folder)
  }
  sanitizer.addHook('uponSanitizeAttribute', resolveImageSrc)
  sanitizer.addHook('uponSanitizeElement', preserveMathSource)
  try {
    return sanitize(html, EXPORT_SANITIZE_CONFIG, false)
  } finally {
    sanitizer.removeHook('uponSanitizeAttribute', resolveImageSrc)
    sanitizer.removeHook('uponSanitizeElement', preserveMathSource)
  }
}

const MOVING_PROPERTIES = ['position', 'transform', 'translate', 'scale', 'rotate']

/** A block whose styles move something gets a frame that nothing leaves. The other blocks keep their margins as they are. */
export function keepInPlace(article: HTMLElement): void {
  const styled = [...article.querySelectorAll<HTMLElement>('[style]:not(.katex *)')]
  const moved = styled.filter(({ style }) => MOVING_PROPERTIES.some((name) => style.getPropertyValue(name)))
  for (const block of new Set(
    moved.flatMap((element) => element.closest('article:not(article *) > *') ?? []),
  )) {
    const frame = article.ownerDocument.createElement('div')
    frame.style.contain = 'paint'
    block.replaceWith(frame)
    frame.append(block)
  }
}

/** The MathML next to a drawn formula is about to go, and its source with it. */
function preserveMathSource(node: Node): void {
  if (!(node instanceof Element) || !node.classList.contains('katex')) return
  const source = node.querySelector('annotation[encoding="application/x-tex"]')?.textContent
  if (source) node.setAttribute('aria-label', source)
}
