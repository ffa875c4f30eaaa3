import { isEndlessPicture } from '@quirelle/drawings'

/**
 * Takes away each picture that stands in the source itself and would stop the window, whatever shows it. All others are
 * loaded, and so the host can judge them.
 */
export function refuseEndlessPictures(element: Element): void {
  for (const name of element.getAttributeNames()) {
    const value = element.getAttribute(name) ?? ''
    if (name === 'style') refuseInStyle(styleOf(element))
    // Nobody offers a choice of such drawings.
    else if (name === 'srcset' ? /data:[^\s,]*svg/i.test(value) : isEndlessPicture(value))
      element.removeAttribute(name)
    else if (element instanceof SVGElement && /url\(|\\/i.test(value) && holdsEndless(name, value))
      element.removeAttribute(name)
  }
}

const styleOf = (element: Element): CSSStyleDeclaration =>
  element instanceof HTMLElement || element instanceof SVGElement ? element.style : new Option().style

function refuseInStyle(style: CSSStyleDeclaration): void {
  for (const name of [...style]) {
    const value = style.getPropertyValue(name)
    // Of a property of its own the browser keeps the text as it was written.
    const isEndless = name.startsWith('--')
      ? /url\(|["'\\]/i.test(value)
      : Array.from(value.matchAll(/"((?:[^"\\]|\\.)*)"/g), ([, text = '']) => text).some((text) =>
          isEndlessPicture(withoutEscapes(text)),
        )
    if (isEndless) style.removeProperty(name)
  }
}

/** Whether an attribute of a drawing, which is read like a style, has such a picture. */
function holdsEndless(name: string, value: string): boolean {
  const { style } = new Option()
  style.setProperty(name, value)
  const { length } = style
  refuseInStyle(style)
  return style.length < length
}

const withoutEscapes = (text: string): string =>
  text.replace(/\\(?:([\da-f]{1,6})\s?|(.))/gi, (_, code: string | undefined, character: string) =>
    code ? String.fromCharCode(Number.parseInt(code, 16)) : character,
  )
