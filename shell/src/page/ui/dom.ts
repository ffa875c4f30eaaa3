const SVG = 'http://www.w3.org/2000/svg'

export type Build = <Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  attributes?: Readonly<Record<string, string>>,
  ...content: readonly (Node | string)[]
) => HTMLElementTagNameMap[Name]

/** Makes elements of one document. What is given as text stays text. */
export function builderOf(document: Document): Build {
  return (name, attributes = {}, ...content) => {
    const element = document.createElement(name)
    for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value)
    element.append(...content)
    return element
  }
}

/** A picture drawn with lines in the colour of the text, on a field of 16 by 16. */
export function icon(document: Document, path: string, size = 16): SVGSVGElement {
  const picture = document.createElementNS(SVG, 'svg')
  picture.setAttribute('viewBox', '0 0 16 16')
  picture.setAttribute('width', String(size))
  picture.setAttribute('height', String(size))
  picture.setAttribute('aria-hidden', 'true')
  const line = document.createElementNS(SVG, 'path')
  line.setAttribute('d', path)
  picture.append(line)
  return picture
}

/** `instanceof` would fail for an element of another frame. */
export function canFocus(element: Element | null): element is HTMLElement {
  return element !== null && 'focus' in element
}
