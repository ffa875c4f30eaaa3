import { escapeHTML } from '../escape'
import { measureLine, writeElement } from './svgText'

/**
 * The library of the flowcharts puts its drawing together in a page, and a worker has none. These are the parts of one that
 * it needs: elements that can be written, and that know how much room a text takes.
 */
export class DrawnElement {
  readonly style: Record<string, string> = {}
  readonly attributes = new Map<string, string>()
  readonly children: DrawnElement[] = []
  parentNode: DrawnElement | null = null

  constructor(
    public tagName: string,
    private readonly text = '',
  ) {}

  get firstChild(): DrawnElement | null {
    return this.children[0] ?? null
  }

  get id(): string {
    return this.getAttribute('id')
  }

  set id(id: string) {
    this.setAttribute('id', id)
  }

  getAttribute(name: string): string {
    return this.attributes.get(name) ?? ''
  }

  setAttribute(name: string, value: unknown): void {
    this.attributes.set(name, String(value))
  }

  /** The library has one other namespace. */
  setAttributeNS(_: string, name: string, value: unknown): void {
    this.setAttribute(`xlink:${name}`, value)
  }

  appendChild(child: DrawnElement): void {
    this.insertBefore(child, null)
  }

  insertBefore(child: DrawnElement, next: DrawnElement | null): void {
    child.parentNode?.removeChild(child)
    this.children.splice(next ? this.children.indexOf(next) : this.children.length, 0, child)
    child.parentNode = this
  }

  removeChild(child: DrawnElement): void {
    this.children.splice(this.children.indexOf(child), 1)
    child.parentNode = null
  }

  getElementsByTagName(name: string): DrawnElement[] {
    return this.descendants().filter(({ tagName }) => tagName === name)
  }

  descendants(): DrawnElement[] {
    return this.children.flatMap((child) => [child, ...child.descendants()])
  }

  /** What a click would call in a page. Nobody clicks here. */
  addEventListener(): void {}

  getScreenCTM(): object {
    return { e: 0, f: 0 }
  }

  /** The library computes where its shapes are, and asks for texts only. Their lines stand in elements of their own. */
  getBBox(): { x: number; y: number; width: number; height: number } {
    const font = `${this.getAttribute('font-size')} ${this.getAttribute('font-family')}`
    let baseline = Number(this.getAttribute('y'))
    let [width, top, bottom] = [0, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
    for (const line of this.children) {
      const size = measureLine(line.textContent.replace(/\s+/g, ' ').trim(), font)
      baseline += Number(line.getAttribute('dy'))
      width = Math.max(width, size.width)
      top = Math.min(top, baseline - Math.round(size.fontBoundingBoxAscent))
      bottom = Math.max(bottom, baseline + Math.round(size.fontBoundingBoxDescent))
    }
    const before = { start: 0, middle: width / 2, end: width }[this.getAttribute('text-anchor')] ?? 0
    return { x: Number(this.getAttribute('x')) - before, y: top, width, height: bottom - top }
  }

  get textContent(): string {
    return this.text + this.children.map(({ textContent }) => textContent).join('')
  }

  toString(): string {
    return this.tagName === '#text'
      ? escapeHTML(this.text)
      : writeElement(this.tagName, Object.fromEntries(this.attributes), this.children.join(''))
  }
}

/** Here the drawing comes to stand. */
export const body = new DrawnElement('div')
const create = (name: string) => new DrawnElement(name)

/** The size of a text's letters, or a colour as numbers. */
function computedValue({ style, parentNode }: DrawnElement, property: string): string {
  if (property === 'font-size') return parentNode?.getAttribute(property) ?? ''
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (context && style.color) context.fillStyle = style.color
  return String(context?.fillStyle)
}

export const page = {
  body,
  documentElement: body,
  readyState: 'complete',
  // The library writes references within a drawing without the page's address for browsers that call themselves so.
  documentMode: 10,
  implementation: { hasFeature: () => true },
  defaultView: {
    getComputedStyle: (element: DrawnElement) => ({
      getPropertyValue: (property: string) => computedValue(element, property),
    }),
  },
  createElement: create,
  createElementNS: (_: string, name: string) => create(name),
  createTextNode: (text: string) => new DrawnElement('#text', text),
  getElementById: (id: string) => body.descendants().find((element) => element.id === id) ?? null,
}

Object.assign(self, { window: self, document: page })
