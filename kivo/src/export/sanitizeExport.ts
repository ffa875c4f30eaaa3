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

/** The MathML next to a drawn formula is about to go, and its source with it. */
function preserveMathSource(node: Node): void {
  if (!(node instanceof Element) || !node.classList.contains('katex')) return
  const source = node.querySelector('annotation[encoding="application/x-tex"]')?.textContent
  if (source) node.setAttribute('aria-label', source)
}
